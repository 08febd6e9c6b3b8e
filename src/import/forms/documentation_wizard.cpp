/*
 * Builds the wizard that gathers files, enumerations and options for the documentation import and
 * turns them into a DocumentationImportOrder. The constructor makes the edits first, then the
 * pages that hold them, and loads the stored settings last. From there the base class drives the
 * form: it calls CheckPage before a page is left behind and MakeOrder both for the check and for
 * the run, so what is imported is read from the edits at that moment and kept nowhere else.
 */
#include "import/forms/documentation_wizard.h"

#include "import/documentation_import.h"
#include "import/forms/import_wizard.h"

#include "base/translation.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>

namespace
{
class TFormImportDocumentation : public TVakImportWizardForm
{
public:
    explicit TFormImportDocumentation(QObject *owner);

    bool CheckPage() override;

protected:
    std::unique_ptr<ImportOrder> MakeOrder() const override;

private:
    QWidget *NewFilesPage();
    QComboBox *NewEnumerationBox(const QString &name, const Setting<QString> &setting);
    QCheckBox *NewOptionBox(const QString &name, const QString &caption, const Setting<bool> &setting);
    DocumentationOptions GetOptions() const;

    // Both refer into the base's std::list, whose elements stay in place when further sources are
    // added.
    ImportSource &m_uses;
    ImportSource &m_serviceInfos;
    QComboBox *const m_plants;
    QComboBox *const m_series;
    QComboBox *const m_documentTypes;
    QCheckBox *const m_externalView;
    QCheckBox *const m_onlyKnownDocuments;
    QCheckBox *const m_deleteAllChapters;
};

// The boxes are made among the initialisers because they are const pointers. That works since the
// base, with its SettingEdits, is complete by then.
TFormImportDocumentation::TFormImportDocumentation(QObject *owner)
    : TVakImportWizardForm(owner), m_uses(AddSource(u"edtImportFiles"_s, ::Settings::documentationFiles)),
      m_serviceInfos(AddSource(u"edtTEISEI"_s, ::Settings::serviceInfoFiles, false)),
      m_plants(NewEnumerationBox(u"cbxEnumWerk"_s, ::Settings::documentationPlants)),
      m_series(NewEnumerationBox(u"cbxEnumBaureihe"_s, ::Settings::documentationSeries)),
      m_documentTypes(NewEnumerationBox(u"cbxEnumDokumentenart"_s, ::Settings::documentationTypes)),
      m_externalView(NewOptionBox(u"cbxExtView"_s, u"!!Externe Anzeige"_s, ::Settings::documentsOpenOutside)),
      m_onlyKnownDocuments(NewOptionBox(u"cbxCreateOnlyWithDocId"_s,
                                        u"!!Kapiteleintrag nur anlegen wenn Dokumentennummer vorhanden"_s,
                                        ::Settings::onlyKnownDocuments)),
      m_deleteAllChapters(NewOptionBox(u"cbxDeleteAllCapters"_s, u"!!Vorhandene Kapitelstruktur löschen"_s,
                                       ::Settings::deleteAllChapters))
{
    setObjectName(u"FormImportDocumentation"_s);
    setWindowTitle(u"!!Dokumentation zu Geräten"_s);
    AddFilesPage(u"tshDateiwahl"_s, NewFilesPage());
    // Only m_uses gets a format page. The files of service information are read with the same text
    // options, which MakeOrder copies.
    AddFormatPage(m_uses, u"tshAsciiTxt"_s);
    AddRunPages();
    PrepareLayout();
    ResizeToText(110, 36);
    // Has to follow the pages: a source's format is loaded only once AddFormatPage has set it, and
    // the log settings are registered while the files page is built.
    LoadSettings();
    ShowPage(0);
}

// Makes a box and binds it to its setting in one step, so that LoadSettings and SaveSettings cover
// it without further code. The names are filled in here, before a stored choice is loaded.
QComboBox *TFormImportDocumentation::NewEnumerationBox(const QString &name, const Setting<QString> &setting)
{
    auto *box = new QComboBox;
    box->setObjectName(name);
    box->addItems(GetDbs().GetEnumNames());
    Settings().Add(setting, box);
    return box;
}

QCheckBox *TFormImportDocumentation::NewOptionBox(const QString &name, const QString &caption,
                                                  const Setting<bool> &setting)
{
    auto *box = new QCheckBox(caption);
    box->setObjectName(name);
    Settings().Add(setting, box);
    return box;
}

// Gives the boxes from the initialisers their place and, through the layouts, their parent. A new
// box has to be added here as well, or no widget would own it.
QWidget *TFormImportDocumentation::NewFilesPage()
{
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    AddFileList(*layout, u"!!Navigationsstruktur:"_s, m_uses);
    AddFileList(*layout, u"!!Technik-/Serviceinfos:"_s, m_serviceInfos);
    auto *enumerations = new QGroupBox(u"!!Textmapping über Aufzählungstypen"_s);
    auto *enumerationsLayout = new QFormLayout(enumerations);
    enumerationsLayout->addRow(u"!!Werk:"_s, m_plants);
    enumerationsLayout->addRow(u"!!Baureihe"_s, m_series);
    enumerationsLayout->addRow(u"!!Dokumentenart"_s, m_documentTypes);
    auto *others = new QGroupBox(u"!!Sonstige Einstellungen"_s);
    auto *othersLayout = new QVBoxLayout(others);
    for (QCheckBox *box : {m_externalView, m_onlyKnownDocuments, m_deleteAllChapters})
        othersLayout->addWidget(box);
    auto *groups = new QHBoxLayout;
    groups->addWidget(enumerations, 1);
    groups->addWidget(others, 1);
    layout->addLayout(groups);
    // Needed even though the log is off by default, because the base asks this box whether to log
    // whenever it makes an order.
    layout->addWidget(NewLogBox(u"GbLogfile"_s, u"FneLogFile"_s,
                                {::Settings::documentationImportKey + u"\\WithLog"_s, false},
                                {::Settings::documentationImportKey + u"\\LogFile"_s,
                                 GetConfig().ExpandRelativePath(u"Log\\ImportProductDocumentation.log"_s)}));
    return page;
}

bool TFormImportDocumentation::CheckPage()
{
    if (!TVakImportWizardForm::CheckPage())
        return false;
    // The base lets pages other than the files page pass, so the enumerations are checked on those
    // too.
    const QString problem = FindEnumerationProblem(GetDbs(), GetOptions());
    if (!problem.isEmpty())
        ShowErrorMessage(problem);
    return problem.isEmpty();
}

DocumentationOptions TFormImportDocumentation::GetOptions() const
{
    return {.plants = m_plants->currentText(),
            .series = m_series->currentText(),
            .documentTypes = m_documentTypes->currentText(),
            .isExternalView = m_externalView->isChecked(),
            .onlyKnownDocuments = m_onlyKnownDocuments->isChecked(),
            .deletesAllChapters = m_deleteAllChapters->isChecked()};
}

std::unique_ptr<ImportOrder> TFormImportDocumentation::MakeOrder() const
{
    auto order = std::make_unique<DocumentationImportOrder>();
    order->uses = GetTable(m_uses);
    order->serviceInfos = GetTable(m_serviceInfos);
    // Without a format page GetTable leaves the text options of this table at their defaults, so
    // those of the uses take their place.
    order->serviceInfos.textOptions = order->uses.textOptions;
    order->options = GetOptions();
    return order;
}
} // namespace

void ShowDeviceDocumentationImport(QObject *owner)
{
    TFormImportDocumentation form(owner);
    // The answer is not used, so the wizard opens in either case. Run asks again and saves the
    // settings only when the configuration can be written.
    form.GetConfig().IsReadOnly(true);
    form.ShowModal();
}
