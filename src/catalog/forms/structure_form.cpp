/*
 * Runs a structure creator from a wizard with a settings page and a run page. The settings are
 * loaded from the configuration, turned into StructureOptions and passed to the creator, which
 * reports its progress back to the form. With each report the preview takes over the new entries
 * from the creator's tree. The same form serves an unattended run, which starts itself, asks no
 * questions about lost machines, leaves the stored settings alone and closes the form when it
 * ends.
 */
#include "catalog/forms/structure_form.h"

#include "catalog/forms/module_tree.h"
#include "ui/choice_edits.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/setting_edits.h"
#include "ui/value_edits.h"
#include "ui/wizard_form.h"

#include "base/app_loop.h"
#include "base/file_system.h"
#include "base/logged_run.h"
#include "base/text_files.h"
#include "base/translation.h"
#include "catalog/schematics.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>

namespace
{
// Shows a structure while it is built.
class StructurePreview : public DataTree
{
public:
    // Selecting an entry hands the view over to the user: from then on Update and Finish still add
    // entries but no longer open, close or scroll. Items below a closed entry are created only
    // when it is opened.
    StructurePreview()
    {
        OnSelect = [this] { m_isWatched = true; };
        OnExpand = [this](DataTreeItem &item) { ShowNewEntries(&item, item.Get<Entry>()->source.children); };
    }

    // Opens the way to the newest entry until the user looks at others.
    void Update(const TStructurCreatorNodeObject::List &entries)
    {
        ShowNewEntries(nullptr, entries);
        if (entries.empty() || m_isWatched)
            return;
        QList<DataTreeItem *> way;
        // Follows the last entry of each level down to the deepest one. Expanding an item creates
        // the items below it, so it has to happen before the loop asks for the last child. An item
        // without children ends the loop.
        for (DataTreeItem *item = TopItem(topLevelItemCount() - 1); item; item = item->Child(item->childCount() - 1)) {
            way << item;
            item->setExpanded(true);
        }
        // Closes what was opened for the previous way and is no longer on the new one. If the way
        // was B, B2 and B3 has been added below B, the new way is B, B3: B stays open and B2 is
        // closed.
        for (DataTreeItem *item : std::exchange(m_way, way))
            item->setExpanded(way.contains(item));
        scrollToItem(way.last());
    }
    // As it is to be read: each root with what lies in it.
    void Finish(const TStructurCreatorNodeObject::List &entries)
    {
        ShowNewEntries(nullptr, entries);
        if (m_isWatched)
            return;
        // Closes only what Update had opened. The list is emptied at the same time, so a second
        // call finds nothing to close.
        for (DataTreeItem *item : std::exchange(m_way, {}))
            item->setExpanded(false);
        if (!entries.empty())
            TopItem(0)->setExpanded(true);
        scrollToTop();
    }

private:
    // Refers to the entry of the creator and does not copy it. The creator's tree must therefore
    // stay alive for as long as items can be opened, and an entry must not move in memory while
    // the tree grows.
    struct Entry : TreeItemData {
        explicit Entry(const TStructurCreatorNodeObject &entry) : source(entry) {}
        const TStructurCreatorNodeObject &source;
    };

    // Only the last entry that is shown can have got more since.
    void ShowNewEntries(DataTreeItem *parent, const TStructurCreatorNodeObject::List &entries)
    {
        // Entries are only appended, so the items already shown match the first entries by index.
        // With 3 items shown and 5 entries the loop starts at index 2: it looks into the third
        // again, as it may have got children, and then adds the fourth and fifth.
        const auto count = size_t(parent ? parent->childCount() : topLevelItemCount());
        for (size_t i = count > 0 ? count - 1 : 0; i < entries.size(); ++i) {
            const TStructurCreatorNodeObject &entry = *entries[i];
            DataTreeItem *item = i >= count ? Add(parent, entry.caption, {}, std::make_unique<Entry>(entry))
                                 : parent   ? parent->Child(int(i))
                                            : TopItem(int(i));
            // An open item is brought up to date at once. A closed one without items is merely
            // marked as having something below it, and OnExpand fills it later. A closed one that
            // has items already is left alone until it is opened.
            if (item->isExpanded())
                ShowNewEntries(item, entry.children);
            else if (item->childCount() == 0)
                item->SetLazy(!entry.children.empty());
        }
    }

    QList<DataTreeItem *> m_way; // that is open without the user's doing
    bool m_isWatched = false;    // the user has chosen an entry
};

// The wizard for both ways of running. Whether m_givenStart has a value tells them apart: it is
// set only by RunUnattended and then replaces the selection in the tree.
class TFormStructurGenerator : public WizardForm
{
public:
    TFormStructurGenerator(QObject *owner, StructurCreatorFactory creator, const QString &optionKey);

    // Starts by itself when the form is shown, and closes it.
    bool RunUnattended(bool createDocuRoot, const VersionedKey &startModule);

protected:
    bool CheckPage() override;
    bool CanStart() const override;
    void SaveSettings() override;
    void Run() override;
    void ShowPosition(const QString &text, qint64 position, qint64 max) override;
    void ShowMessage(const QString &text, TMessageLogType type, bool highlight) override;

private:
    QWidget *NewSettingsPage();
    QComboBox *NewLinkList(const QString &name, const QString &key);
    QCheckBox *NewBox(const QString &name, const QString &caption, const QString &key, bool defaultValue);
    void LoadSettings();
    StructureOptions GetOptions() const;

    const StructurCreatorFactory m_newCreator;
    // Has to stay above the two settings that follow, because their initialisers read it and
    // members are initialised in the order of their declaration.
    const QString m_optionKey;
    // Some keys have no "\\" before their last part, and stay so.
    const Setting<QString> m_startNumber{m_optionKey + u"\\RootNode\\KVari"_s, u"0"_s};
    const Setting<QString> m_startVersion{m_optionKey + u"\\RootNode\\KVer"_s};
    SettingEdits m_settings;
    std::optional<VersionedKey> m_givenStart; // of an unattended run
    std::optional<LoggedRun> m_run;
    // Works with the object in m_run. Being declared after it, the creator is destroyed first and
    // does not outlive the run it reports to.
    std::unique_ptr<TVakStructurCreator> m_creator;
    // Stays false when the run throws, which is how an unattended run learns of the failure.
    bool m_isWritten = false;

    TFormVakTreeView *const m_startNode;
    QCheckBox *m_deleteOld;
    QCheckBox *m_root;
    QCheckBox *m_docuRoot;
    QComboBox *m_documents;
    QGroupBox *m_diagramGroup;
    QCheckBox *m_diagramRoot;
    QComboBox *m_diagrams;
    QCheckBox *m_writeLog;
    PathEdit *m_logFileEdit;
    StructurePreview *const m_preview;
};

// The order matters: the settings page creates the controls that LoadSettings fills. The selection
// handler is attached only after that, so selecting the stored start node does not update the
// buttons of a wizard that has no page shown yet.
TFormStructurGenerator::TFormStructurGenerator(QObject *owner, StructurCreatorFactory creator, const QString &optionKey)
    : WizardForm(owner), m_newCreator(creator), m_optionKey(optionKey), m_startNode(new TFormVakTreeView(this)),
      m_preview(Named(u"TreeView"_s, new StructurePreview))
{
    setObjectName(u"FormStructurGenerator"_s);
    setWindowTitle(u"!!Struktur erzeugen"_s);
    AddPage(u"Settings"_s, u"!!Struktur erzeugen"_s, NewSettingsPage());
    AddRunPage(u"Create"_s, u"!!Struktur erzeugen"_s, u"lbxMain"_s, u"lblMessage"_s, m_preview);
    PrepareLayout();
    ResizeToText(140, 34);
    LoadSettings();
    m_startNode->OnSelectionChanged = [this] { UpdateButtons(); };
    ShowPage(0);
}

QWidget *TFormStructurGenerator::NewSettingsPage()
{
    auto *page = new QWidget;
    auto *startPanel = Named(u"pnlStartNode"_s, new QWidget);
    m_startNode->EmbedInto(startPanel);
    auto *start = new QVBoxLayout;
    start->addWidget(new QLabel(u"!!Startknoten:"_s));
    start->addWidget(startPanel, 1);

    // Puts the boxes below each other in a titled group and adds the list of links as a labelled
    // last row; a null link leaves that row out.
    const auto newGroup = [](const QString &caption, std::initializer_list<QWidget *> boxes, QComboBox *link) {
        auto *group = new QGroupBox(caption);
        auto *layout = new QFormLayout(group);
        for (QWidget *box : boxes)
            layout->addRow(box);
        if (link)
            layout->addRow(u"!!Knoten zuordnen:"_s, link);
        return group;
    };
    // The key is appended to m_optionKey as it stands. With the option key X this box is stored
    // under X\DeleteOld, the next one under XCreateWithRoot. Adding the separator there would lose
    // the values users have stored.
    m_deleteOld = NewBox(u"cbxDelete"_s, u"!!Struktur löschen"_s, u"\\DeleteOld"_s, true);
    m_root = NewBox(u"cb_root"_s, u"!!Erzeuge Rootknoten"_s, u"CreateWithRoot"_s, true);
    m_docuRoot = NewBox(u"cb_DokuRoot"_s, u"!!Erzeuge Hauptknoten"_s, u"CreateWithDocuRoot"_s, false);
    m_documents = NewLinkList(u"cbxDokuOption"_s, u"CreateDocuOptions"_s);
    m_diagramRoot = NewBox(u"cb_EDocuRoot"_s, u"!!Erzeuge Hauptknoten"_s, u"CreateWithEDocuRoot"_s, false);
    m_diagrams = NewLinkList(u"cbxEDocuOption"_s, u"CreateEDocuOptions"_s);
    m_diagramGroup = newGroup(u"!!Schaltpläne"_s, {m_diagramRoot}, m_diagrams);
    m_diagramGroup->setObjectName(u"gb_EDocu"_s);

    m_writeLog = NewBox(u"CheckBoxLogdatei"_s, u"!!Logdatei"_s, u"\\WriteLog"_s, false);
    m_logFileEdit = Named(u"FilenameEditLogdatei"_s, new PathEdit(PathEdit::File));
    m_logFileEdit->SetDialog({.filter = u"!!Alle Dateien(*.*)|*.*"_s});
    m_settings.Add(Setting<FilePath>{m_optionKey + u"\\LogDateiName"_s,
                                     GetConfig().ExpandRelativePath(u"Log\\StructCreate.log"_s)},
                   m_logFileEdit);
    // Covers only later clicks; the state after loading is set in LoadSettings.
    connect(m_writeLog, &QCheckBox::toggled, m_logFileEdit, &QWidget::setEnabled);

    auto *groups = new QVBoxLayout;
    groups->addWidget(newGroup(u"!!Allgemeine Einstellungen"_s, {m_deleteOld, m_root}, nullptr));
    groups->addWidget(newGroup(u"!!Dokumentation"_s, {m_docuRoot}, m_documents));
    groups->addWidget(m_diagramGroup);
    groups->addWidget(m_writeLog);
    groups->addWidget(m_logFileEdit);
    groups->addStretch();
    auto *layout = new QHBoxLayout(page);
    layout->addLayout(start, 1);
    layout->addLayout(groups);
    return page;
}

QComboBox *TFormStructurGenerator::NewLinkList(const QString &name, const QString &key)
{
    auto *list = new DropDownList;
    list->setObjectName(name);
    list->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    // In the order of StructureLink.
    for (const QString &text :
         {u"!!Kein Eintrag"_s, u"!!Hauptknoten verwenden"_s, u"!!Knoten mit identischer Nummer verwenden"_s})
        list->addItem(TranslateText(text));
    // The index in the list is the stored value, and GetOptions casts it back to StructureLink.
    // Inserting or moving a text without changing the enumeration would give stored settings
    // another meaning.
    m_settings.Add(Setting<StructureLink>{m_optionKey + key}, list);
    return list;
}

QCheckBox *TFormStructurGenerator::NewBox(const QString &name, const QString &caption, const QString &key,
                                          bool defaultValue)
{
    auto *box = new QCheckBox(caption);
    box->setObjectName(name);
    m_settings.Add(Setting<bool>{m_optionKey + key, defaultValue}, box);
    return box;
}

void TFormStructurGenerator::LoadSettings()
{
    TVakConfig &config = GetConfig();
    m_settings.Load(config);
    // Set directly, because toggled is emitted only on a change: if the box is off and the stored
    // value is off too, no signal comes and the path would stay enabled.
    m_logFileEdit->setEnabled(m_writeLog->isChecked());
    m_diagramGroup->setVisible(IsEDocuSupported(config));
    // The tree needs its root before an assembly can be selected in it.
    m_startNode->SetRoot({u"0"_s}, u"!!Gesamter Katalog"_s);
    // The stored start node may no longer exist in the catalogue. SelectModule then changes
    // nothing, and the root of the whole catalogue is selected instead.
    if (!m_startNode->SelectModule({config.Read(m_startNumber), config.Read(m_startVersion)}))
        m_startNode->SelectModule({u"0"_s});
}

void TFormStructurGenerator::SaveSettings()
{
    TVakConfig &config = GetConfig();
    // The start node is not among m_settings, as it comes from a tree and not from an edit
    // control, so its number and version are written separately.
    const VersionedKey start = m_startNode->GetSelectedModule();
    ConfigCache cache(config);
    m_settings.Store(config);
    config.Write(m_startNumber, start.number);
    config.Write(m_startVersion, start.version);
    cache.Finish();
}

// Used both for the check before the start and for the run itself, so that the warning about lost
// entries is based on the options that are then carried out.
StructureOptions TFormStructurGenerator::GetOptions() const
{
    return {.startModule = m_givenStart.value_or(m_startNode->GetSelectedModule()),
            .deleteOld = m_deleteOld->isChecked(),
            .createWithRoot = m_root->isChecked(),
            .createWithDocuRoot = m_docuRoot->isChecked(),
            .createWithEDocuRoot = m_diagramRoot->isChecked(),
            .documents = StructureLink(m_documents->currentIndex()),
            .diagrams = StructureLink(m_diagrams->currentIndex())};
}

// An unattended run brings its own start node and does not depend on a selection in the tree.
bool TFormStructurGenerator::CanStart() const
{
    return WizardForm::CanStart() && (m_givenStart || !m_startNode->GetSelectedModule().IsEmpty());
}

bool TFormStructurGenerator::CheckPage()
{
    // The log file is examined only when one is to be written; a bad path does not matter while
    // the box is off.
    const QString logProblem =
        m_writeLog->isChecked() ? FindLogProblem({.fileName = m_logFileEdit->GetValue()}) : QString();
    if (!logProblem.isEmpty()) {
        m_logFileEdit->setFocus();
        ShowErrorMessage(logProblem);
        return false;
    }
    // Determined before anything is changed, so the user can still go back. Without lost entries
    // there is no question, and otherwise only Yes lets the wizard continue; No is the default
    // button.
    const QStringList lost = DescribeLostEntries(GetDbs(), GetOptions());
    const QString question = u"!!Mit diesen Einstellungen verschwinden Einträge aus der Navigation. Fortfahren?"_s;
    return lost.isEmpty() ||
           MessageDialogWithLines(TranslateText(question), lost, mtWarning, {mbYes, mbNo}, mbNo) == mbYes;
}

void TFormStructurGenerator::Run()
{
    // In an unattended run the start node and the main node box come from the caller. Saving them
    // would overwrite what the user chose last.
    if (!m_givenStart)
        SaveSettings();
    // An unattended run writes no log file here, even if the stored settings ask for one. Its
    // lines are marked instead.
    const RunLog log = {.fileName = !m_givenStart && m_writeLog->isChecked() ? m_logFileEdit->GetValue() : QString(),
                        .isUnicode = GetConfig().IsUnicodeLogFile(),
                        .marksLines = m_givenStart.has_value()};
    // The run must exist before the creator, which gets a reference to it.
    m_run.emplace(*this, log, true);
    m_creator = m_newCreator(GetDbs(), GetVisObject(), *m_run);
    // Asks during the run, once the creator knows which machines the new structure no longer
    // reaches; the answer is returned to it. An unattended run sets no handler, since nobody may
    // be there to answer.
    if (!m_givenStart) {
        m_creator->OnMachinesLost = [](const QStringList &machines) {
            const QString question =
                u"!!Zu diesen Maschinen führt die neue Struktur nicht mehr, obwohl es sie noch gibt. Fortfahren?"_s;
            return MessageDialogWithLines(TranslateText(question), machines, mtWarning, {mbYes, mbNo}, mbNo) == mbYes;
        };
    }
    // The result is kept in a member, since the wizard's Run returns nothing. If Execute throws,
    // the preview is not finished either and stays as the last Update left it.
    m_isWritten = m_creator->Execute(m_optionKey, GetOptions());
    m_preview->Finish(m_creator->GetTree());
}

// All options except the start node and the main node of the documentation are those stored in the
// configuration, which the constructor has loaded.
bool TFormStructurGenerator::RunUnattended(bool createDocuRoot, const VersionedKey &startModule)
{
    m_givenStart = startModule;
    m_docuRoot->setChecked(createDocuRoot);
    setWindowFlag(Qt::WindowStaysOnTopHint);
    // The start is queued before the form is shown, because ShowModal returns only once the form
    // is closed. The queued call then runs while the form is visible, and its done ends ShowModal.
    AppLoop::Post(this, [this] {
        // The exception must not leave the queued call, or done would not be reached and the form
        // would stay open with nobody to close it.
        try {
            StartRun();
        } catch (const std::exception &) {
            // The log says it.
        }
        done(m_isWritten ? Accepted : Rejected);
    });
    return ShowModal();
}

// Reads the tree from m_creator, so it may be called only after Run has created it. The preview is
// updated first, so text and tree show the same state.
void TFormStructurGenerator::ShowPosition(const QString &text, qint64 position, qint64 max)
{
    m_preview->Update(m_creator->GetTree());
    WizardForm::ShowPosition(text, position, max);
}

void TFormStructurGenerator::ShowMessage(const QString &text, TMessageLogType type, bool highlight)
{
    WizardForm::ShowMessage(text, type, highlight);
    if (m_givenStart) // whoever started the job gets errors, too
        RunReport::ShowMessage(text, type, highlight);
}
} // namespace

// The form is a temporary that lives until ShowModal returns; the creator and its tree go with it.
void ShowStructureGenerator(QObject *owner, StructurCreatorFactory creator, const QString &optionKey)
{
    TFormStructurGenerator(owner, creator, optionKey).ShowModal();
}

bool RunStructureGenerator(QObject *owner, StructurCreatorFactory creator, const QString &optionKey,
                           bool createDocuRoot, const VersionedKey &startModule, const QString &listFile)
{
    TFormStructurGenerator form(owner, creator, optionKey);
    const bool isWritten = form.RunUnattended(createDocuRoot, startModule);
    // The list is saved whether or not the structure was written, so that the caller can also read
    // why a run failed. The lines come from the form, which therefore has to outlive the run.
    if (!listFile.isEmpty())
        SaveTextToFile(listFile, form.GetLog().join("\r\n"_L1), ekUtf16Le);
    return isWritten;
}
