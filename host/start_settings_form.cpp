/*
 * Builds the dialog that edits how the viewer starts, and moves its values between the widgets and
 * the configuration. The options pane selects the configuration variant and the start type, and
 * the start type selects the page shown beside it. Load fills the pages from the selected variant;
 * Store checks the input, writes it to that variant and closes the dialog.
 */
#include "host/start_settings_form.h"

#include "base/translation.h"
#include "catalog/viewer_start.h"
#include "serialstart/export_options.h"
#include "serialstart/start_nodes.h"
#include "serialstart/structure_tree.h"
#include "ui/dialog_frame.h"
#include "ui/message_dialogs.h"

#include <QScopedValueRollback>
#include <QStackedWidget>

namespace
{
// The values double as page indexes and as the order in which the start types are added, so all
// three must change together.
enum StartType { PartsList, Structure };
const QString exportKey = u"PELMAR\\Export\\CD"_s;
} // namespace

StartSettingsForm::StartSettingsForm(QObject *owner)
    : TVakForm(owner), m_options(new TFormDlgExportStartOpt(this)), m_places(new TFormSelectStartNodePanel(this)),
      m_structure(new TVakStructTreeView(this)), m_pages(new QStackedWidget)
{
    setObjectName(u"StartSettingsForm"_s);
    setWindowTitle(u"!!Start des Viewers"_s);
    auto *options = new QWidget;
    m_options->EmbedInto(options);
    // The order sets the page indexes: m_places becomes 0, PartsList, and m_structure 1,
    // Structure.
    for (TVakForm *form : std::initializer_list<TVakForm *>{m_places, m_structure}) {
        auto *page = new QWidget;
        form->EmbedInto(page);
        m_pages->addWidget(page);
    }
    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    buttons->OnClickOk = [this] { Store(); };
    auto *content = new QHBoxLayout;
    content->addWidget(options, 1);
    content->addWidget(m_pages, 2);
    LayOutDialog(this, new TCVTitle(u"!!Wie soll der Katalog gestartet werden?"_s), buttons)->addLayout(content);
    PrepareLayout();
    ResizeToText(130, 36);

    m_options->AddStartTyp(u"!!direkt mit der Stückliste"_s);
    m_options->AddStartTyp(u"!!über die Katalogstruktur"_s);
    m_options->SetStartTypEnabled(Structure, HasStructure());
    m_options->LoadOptions(exportKey, false);
    m_options->OnStartTypChange = [this] { ShowStartType(); };
    m_options->OnConfigChange = [this] { Load(); };
    m_options->OnFilterChange = [this] {
        // Taken before the tree is reloaded, so that the selection can be shown again afterwards.
        const QList<VersionedKey> nodes = m_structure->GetSelectedNodes();
        m_structure->LoadStructure();
        m_structure->ShowRootNodes(nodes);
    };
    m_structure->SetMultiSelectOptionVisible(true);
    m_structure->LoadStructure();
    Load();
}

bool StartSettingsForm::HasStructure() const
{
    // Looks for node 0 in the structure table; without it the structure start type is disabled.
    return GetDbs().RecordExists(u"STRUKT"_s, {u"S_KNOTEN"_s, u"S_VER"_s}, {u"0"_s, QString()});
}

bool StartSettingsForm::UsesStructure() const
{
    return m_options->GetStartTyp() == Structure;
}

void StartSettingsForm::Load()
{
    TVakConfig &config = GetConfig();
    // Reads below use the selected variant; the previous one returns when the function ends, even
    // by an exception.
    const QScopedValueRollback variant(config.ReadVariant, m_options->GetSelectedVariant());
    const QList<VersionedKey> nodes = ReadStrukturRootNodes(config);
    m_places->LoadFromConfig();
    m_structure->SetMultiSelect(config.Read(Settings::severalRootNodes));
    m_structure->ShowRootNodes(nodes);
    // The start type is derived from the stored nodes: none means PartsList, one or more mean
    // Structure.
    m_options->SetStartTyp(nodes.isEmpty() ? PartsList : Structure);
    // Called directly, so the page fits even if SetStartTyp does not report a change.
    ShowStartType();
}

void StartSettingsForm::ShowStartType()
{
    m_pages->setCurrentIndex(m_options->GetStartTyp());
}

void StartSettingsForm::Store()
{
    QString message;
    if (!UsesStructure() && !m_places->Validate(message)) {
        ShowErrorMessage(message);
        return;
    }
    // For a parts list start the list is empty, and writing it below is what makes Load choose
    // PartsList next time.
    const QList<VersionedKey> nodes = UsesStructure() ? m_structure->GetSelectedNodes() : QList<VersionedKey>();
    if (UsesStructure() && nodes.isEmpty()) {
        ShowErrorMessage(TranslateText(u"!!Es wurde keine Selektion eines Knotens durchgeführt!"_s));
        return;
    }
    TVakConfig &config = GetConfig();
    const QScopedValueRollback readVariant(config.ReadVariant, m_options->GetSelectedVariant());
    const QScopedValueRollback writeVariant(config.WriteVariant, m_options->GetSelectedVariant());
    // Declared after the rollbacks, so it is destroyed before the variants change back.
    ConfigCache cache(config);
    m_places->SaveToConfig();
    WriteStrukturRootNodes(config, nodes);
    // A parts list start leaves the stored multiple selection setting as it was.
    if (UsesStructure())
        config.Write(Settings::severalRootNodes, m_structure->GetMultiSelect());
    cache.Finish();
    accept();
}
