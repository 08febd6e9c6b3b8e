#include "media/updates/forms/update_wizard.h"

#include "media/forms/media_selection.h"
#include "media/forms/viewer_panel.h"
#include "media/transfer/forms/connection_form.h"
#include "serialstart/export_options.h"
#include "ui/choice_edits.h"
#include "ui/data_grid.h"
#include "ui/date_edits.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/grid_commands.h"
#include "ui/tool_bars.h"
#include "ui/value_edits.h"
#include "ui/wizard_form.h"

#include "base/file_system.h"
#include "base/logged_run.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/program_launcher.h"
#include "base/translation.h"
#include "media/updates/update_creator.h"
#include "media/updates/update_editing.h"
#include "media/updates/update_server.h"

#include <QButtonGroup>
#include <QGroupBox>
#include <QHeaderView>
#include <QLabel>
#include <QRadioButton>
#include <QScopedValueRollback>

namespace
{
enum ListColumn {
    NumberColumn,
    CatalogColumn,
    DateColumn,
    DescriptionColumn,
    FileColumn,
    AvailableColumn,
    TypeColumn,
    SizeColumn
};

QString GetAvailableText(bool isAvailable)
{
    return TranslateText(isAvailable ? u"!!Ja"_s : u"!!Nein"_s);
}

QGroupBox *NewGroup(const QString &name, const QString &caption, std::initializer_list<QWidget *> content)
{
    auto *box = Named(name, new QGroupBox(caption));
    auto *layout = new QVBoxLayout(box);
    for (QWidget *widget : content)
        layout->addWidget(widget);
    return box;
}

class TFormUpdateDlg : public WizardForm
{
public:
    explicit TFormUpdateDlg(QObject *owner);

    void ShowPage(int page) override;
    bool CheckPage() override;
    void FilterChanged(QObject *sender) override;

protected:
    bool IsPageNeeded(int page) const override;
    void UpdateButtons() override;
    void SaveSettings() override { Save(); }
    void Run() override;
    bool ConfirmCancel() override;

private:
    enum Page { ListPage, StartPage, SelectionPage, SettingsPage, RunPage };

    QWidget *NewListPage();
    QWidget *NewSettingsPage();
    void LoadSettings(const QString &variant);
    UpdateOrder GetOrder() const;
    bool ConfirmFolder();
    bool Save();
    bool SaveUpdates();
    bool CheckSettingsPage();

    void LoadUpdates();
    void ShowUpdates() { m_list->SetRowCount(m_updates.Count()); }
    QString GetCellText(int row, int column) const;
    QWidget *NewEditor(QWidget *parent, int column) const;
    void TakeText(int row, int column, const QString &text);
    void NewUpdate();
    void DeleteUpdate();
    // For those that are not built here, and when the server could not be reached.
    void SendSelected();
    bool ShowServerSettings();
    // That of the selected update; empty without one.
    QString GetUpdateType() const;

    TVakUpdates m_updates;
    bool m_hasChanges = false; // in the list, since it was read or stored
    QStringList m_unsent;      // the numbers whose change the server does not know
    PathEdit *const m_folder;
    DataGrid *const m_list;
    QLabel *const m_published;
    QLabel *const m_unavailable;
    TFormDlgExportStartOpt *const m_startOptions;
    TMakeCDSelections *const m_selections;
    QGroupBox *m_logBox = nullptr;
    PathEdit *const m_logFile;
    PathEdit *const m_reference;
    QGroupBox *m_filterBox = nullptr;
    QButtonGroup *const m_filter;
    QGroupBox *m_viewerBox = nullptr;
    TFormDlgSelectViewerPanel *const m_viewer;
    TCVButtonPanel *const m_listButtons; // instead of the wizard's, where there is nothing to build
    bool m_isSending = false;            // and not building
};

TFormUpdateDlg::TFormUpdateDlg(QObject *owner)
    : WizardForm(owner), m_folder(Named(u"edDir_Download"_s, new PathEdit(PathEdit::Folder))),
      m_list(Named(u"GridUpdate"_s, new DataGrid)), m_published(Named(u"lbPublished"_s, new QLabel)),
      m_unavailable(Named(u"lbUnavailable"_s, new QLabel)), m_startOptions(new TFormDlgExportStartOpt(this)),
      m_selections(new TMakeCDSelections(*this, *m_startOptions)),
      m_logFile(Named(u"FilenameEditLogdatei"_s, new PathEdit(PathEdit::File))),
      m_reference(Named(u"edtOrgCD"_s, new PathEdit(PathEdit::File))), m_filter(new QButtonGroup(this)),
      m_viewer(new TFormDlgSelectViewerPanel(this)),
      m_listButtons(Named(u"DialogButtons"_s, new TCVButtonPanel(dsDialog, {btOK, btAbbrechen})))
{
    setObjectName(u"FormUpdateDlg"_s);
    setWindowTitle(u"!!Update Manager..."_s);
    AddPage(u"tshHeaderdatei"_s, u"!!Update auswählen"_s, NewListPage());
    AddPage(u"tshHauptauswahl"_s, u"!!Wie soll die Aktualisierung gestartet werden?"_s, NewPageOf(*m_startOptions));
    AddPage(u"tshActSelection"_s, u"!!Wählen Sie den gewünschten Knoten"_s, m_selections);
    AddPage(u"tshMethode"_s, u"!!Wählen Sie den Updatemodus"_s, NewSettingsPage());
    AddRunPage(u"tshExport"_s, u"!!Export läuft..."_s, u"lbxMeldung"_s, u"lbProgress"_s);
    layout()->addWidget(m_listButtons);
    PrepareLayout();
    ResizeToText(150, 32);

    m_startOptions->OnConfigChange = [this] { LoadSettings(m_startOptions->GetSelectedVariant()); };
    m_startOptions->OnFilterChange = [this] { m_selections->RefreshSelection(); };
    m_listButtons->OnClickOk = [this] {
        if (Save() && m_unsent.isEmpty())
            accept();
    };
    Buttons().OnClickStarten = [this] {
        if (CheckPage() && Save())
            StartRun();
    };
    TVakConfig &config = GetConfig();
    m_startOptions->SetFilterCaption(u"!!Aktueller Atelion-Filter"_s); // an update can have another one, see below
    m_startOptions->LoadOptions(u"PELMAR\\Update"_s, false);
    m_startOptions->SelectVariant(config.Read(Settings::updateVariant));
    LoadSettings(m_startOptions->GetSelectedVariant());
    m_updates.Catalogue = &GetDbs();
    m_folder->SetValue(ReadUpdateFolder(config));
    LoadUpdates();
    AskBeforeLoss([this] { return m_hasChanges; });
    ShowPage(ListPage);
}

QWidget *TFormUpdateDlg::NewListPage()
{
    QStringList captions = GetUpdateListCaptions();
    const QList<int> widths = {15, 17, 11, 20, 20, 9, 6, 14};
    QList<TListViewColDesc> columns;
    for (int column = 0; column < captions.size(); ++column)
        columns << TListViewColDesc{captions[column], widths[column]};
    columns[SizeColumn].visible = GetConfig().Read(Settings::updateSizes);
    m_list->SetMultiSelect(false);
    m_list->SetEmptyText(TranslateText(u"!!Hier gibt es noch keine Updates."_s));
    m_list->SetColumns(columns);
    m_list->horizontalHeader()->setStretchLastSection(false);
    m_list->horizontalHeader()->setSectionResizeMode(DescriptionColumn, QHeaderView::Stretch);
    m_list->OnCellText = [this](int row, int column) { return GetCellText(row, column); };
    m_list->OnEdit = [this](int row, int column, const QString &text) { TakeText(row, column, text); };
    m_list->OnSelect = [this] { UpdateButtons(); };
    for (const int column : {CatalogColumn, DateColumn, DescriptionColumn, AvailableColumn})
        m_list->SetEditor(column, [this](QWidget *parent, int, int column) { return NewEditor(parent, column); });

    auto *menu = new QMenu(m_list);
    m_list->SetPopupMenu(menu);
    const auto add = [&](const QString &name, const QString &caption, const QString &picture, auto run,
                         const QKeySequence &key = {}) {
        Named(name, AddListCommand(*m_list, caption, run, key))->setIcon(GetNamedPicture(picture).Icon());
    };
    add(
        u"miNew"_s, u"!!Neues Update..."_s, u"ImgNew"_s, [this] { NewUpdate(); }, Qt::Key_Insert);
    add(
        u"miDelete"_s, u"!!Löschen"_s, u"ImgDelete"_s, [this] { DeleteUpdate(); }, Qt::CTRL | Qt::Key_Delete);
    menu->addSeparator();
    add(u"miSend"_s, u"!!Update an den Server senden"_s, u"ImgTransferOutgoing"_s, [this] { SendSelected(); });
    add(u"miServer"_s, u"!!Konfiguration Upload..."_s, u"ImgSettings_32"_s, [this] { ShowServerSettings(); });
    auto *toolBar = Named(u"ToolBar"_s, new TCVEditToolBar);
    toolBar->BuildFromMenu(menu);
    toolBar->SetShowCaptions(true);
    m_folder->OnExit = [this] { LoadUpdates(); };

    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->addWidget(NewGroup(u"gbxDownload"_s, u"!!Server - Downloadverzeichnis"_s, {m_folder}));
    layout->addWidget(toolBar);
    layout->addWidget(m_list, 1);
    m_published->setText(
        u"!!Dieses Update ist veröffentlicht und bleibt, wie es ist. \"Weiter\" erstellt ein neues."_s);
    m_unavailable->setText(u"!!Niemand kann dieses Update installieren, solange bei \"Verfügbar\" Nein steht."_s);
    for (QLabel *hint : {m_published, m_unavailable}) {
        hint->setWordWrap(true);
        layout->addWidget(hint);
    }
    return page;
}

QWidget *TFormUpdateDlg::NewSettingsPage()
{
    m_logFile->SetDialog({.filter = u"!!Alle Dateien(*.*)|*.*"_s});
    m_logBox = NewGroup(u"gbxLog"_s, u"!!Logdatei"_s, {m_logFile});
    m_logBox->setCheckable(true);
    connect(m_logBox, &QGroupBox::toggled, this, Guarded([this](bool isWritten) {
                if (!isWritten)
                    m_logFile->SetValue({});
                else if (m_logFile->GetValue().isEmpty())
                    m_logFile->SetValue(GetConfig().ExpandRelativePath(u"Log\\Update.log"_s));
            }));

    m_reference->SetDialog({.filter = u"!!Corvane-Katalog (*.cvk)|*.cvk|Alle Dateien (*.*)|*.*"_s});
    auto *caption = new QLabel(u"!!Pfad zur exportierten CD"_s);
    caption->setBuddy(m_reference);

    m_filterBox = NewGroup(u"gbxFilter"_s, u"!!Filter"_s, {});
    for (const auto &[mode, text] :
         {std::pair(umIgnore, u"!!Ignorieren"_s), std::pair(umNormal, u"!!Aktueller Atelion-Filter"_s),
          std::pair(umOrgDB, u"!!Filter der exportierten CD"_s)}) {
        auto *button = Named(u"Filter"_s + QString::number(mode), new QRadioButton(text));
        m_filter->addButton(button, mode);
        m_filterBox->layout()->addWidget(button);
    }
    m_viewerBox = NewGroup(u"gbxViewer"_s, u"!!Viewer"_s, {NewPageOf(*m_viewer)});

    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->addWidget(m_logBox);
    layout->addWidget(NewGroup(u"gbxOrgCD"_s, u"!!Exportierte CD"_s, {caption, m_reference}));
    layout->addWidget(m_filterBox);
    layout->addWidget(m_viewerBox);
    layout->addStretch();
    return page;
}

// The settings

void TFormUpdateDlg::LoadSettings(const QString &variant)
{
    TVakConfig &config = GetConfig();
    const UpdateOrder order = LoadUpdateOrder(config, variant);
    const QScopedValueRollback readVariant(config.ReadVariant, variant);
    TVakConfigExe everything;               // that the reference has, until the author chooses less
    everything.SetFileForKey({}, {}, true); // in memory
    everything.CopyFrom(config, u"DATABASE\\Doku"_s);
    WriteStrukturRootNodes(everything, {{u"0"_s}});
    m_selections->LoadSettings(everything);
    m_viewer->OfferCDViewerModes(true);
    m_viewer->LoadViewerSetting(Settings::cdViewerKey);
    m_reference->SetValue(order.reference);
    m_filter->button(order.filter)->setChecked(true);
    m_logFile->SetValue(order.medium.log.fileName);
    m_logBox->setChecked(!order.medium.log.fileName.isEmpty());
}

UpdateOrder TFormUpdateDlg::GetOrder() const
{
    UpdateOrder order = LoadUpdateOrder(GetConfig(), m_startOptions->GetSelectedVariant());
    order.reference = m_reference->GetValue();
    order.filter = UpdateMode(m_filter->checkedId());
    order.medium.cdViewer = m_viewer->GetViewerProgram();
    order.medium.log.fileName = m_logFile->GetValue();
    m_selections->GetCurrent().ApplyTo(order.medium);
    return order;
}

// To be called before anything is written there. Programs also come from the folder of the viewer.
bool TFormUpdateDlg::ConfirmFolder()
{
    const QString named = StripTrailingDelimiters(ReadUpdateFolder(GetConfig()), true);
    QList<PathChoice> choices = {{u"!!Server - Downloadverzeichnis"_s, m_updates.GetFolder(), named}};
    if (GetUpdateType() == UpdateTypes::program)
        choices << m_viewer->GetChoice(u"!!Viewer"_s);
    return ConfirmPaths(choices);
}

// False when the list has no place, which the user then knows.
bool TFormUpdateDlg::Save()
{
    LoadUpdates(); // the folder may be another one
    if (!m_updates.Folder.isEmpty() && !ConfirmFolder())
        return false;
    TVakConfig &config = GetConfig();
    if (!config.IsReadOnly(false)) {
        const UpdateOrder order = GetOrder();
        ConfigCache cache(config);
        config.WriteFileName(Settings::updateFolderKey, m_updates.Folder);
        config.Write(Settings::updateVariant, order.medium.variant);
        SaveUpdateOrder(order, config);
        const QScopedValueRollback writeVariant(config.WriteVariant, order.medium.variant);
        m_viewer->SaveViewerSetting(Settings::cdViewerKey);
        cache.Finish();
    }
    const QString folder = m_updates.GetFolder();
    if (!folder.isEmpty() && UniForceDirectories(folder))
        return SaveUpdates();
    ShowErrorMessage(folder.isEmpty() ? TranslateText(u"!!Serververzeichnis nicht angegeben"_s)
                                      : TranslateText(u"!!Serververzeichnis nicht gefunden"_s) + "\r\n"_L1 +
                                            TranslateText(u"!!Bitte geben Sie ein Verzeichnis an."_s));
    ShowPage(ListPage);
    m_folder->setFocus();
    return false;
}

// Others can have deleted some of the list, also the selected one.
bool TFormUpdateDlg::SaveUpdates()
{
    const int row = m_list->GetSelectedRow();
    const TVakUpdateItem *selected = row < 0 ? nullptr : &m_updates.Items(row); // its number can change
    SaveAndRelease(m_updates, GetDbs());
    m_hasChanges = false;
    if (!m_isSending)
        TellServer(m_updates, m_unsent, GetConfig());
    ShowUpdates();
    int newRow = m_updates.Count() - 1;
    while (newRow >= 0 && &m_updates.Items(newRow) != selected)
        --newRow;
    if (newRow >= 0)
        m_list->SelectRow(newRow);
    if (newRow >= 0 || row < 0)
        return true;
    ShowErrorMessage(TranslateText(u"!!Der Datensatz wurde inzwischen gelöscht"_s));
    ShowPage(ListPage);
    return false;
}

void TFormUpdateDlg::FilterChanged(QObject *)
{
    m_startOptions->RefreshFilterState();
    m_selections->RefreshSelection();
}

// The list

// That of the folder, unless it is there already. One that cannot be read must not be replaced, so its folder is not
// taken.
void TFormUpdateDlg::LoadUpdates()
{
    m_list->EndEditing();
    const QString folder = m_folder->GetValue();
    if (folder == m_updates.Folder)
        return;
    m_updates.Folder = folder;
    m_hasChanges = false;
    m_unsent.clear();
    QString problem;
    try {
        m_updates.LoadToEdit();
    } catch (const std::exception &e) {
        problem = GetExceptionTextW(e);
    }
    if (!problem.isEmpty()) {
        m_updates.Clear();
        m_updates.Folder.clear();
        m_folder->SetValue({});
    }
    ShowUpdates();
    if (m_updates.Count() > 0)
        m_list->SelectRow(m_updates.Count() - 1);
    UpdateButtons();
    if (!problem.isEmpty())
        ShowErrorMessage(problem);
}

QString TFormUpdateDlg::GetUpdateType() const
{
    const int row = m_list->GetSelectedRow();
    return row < 0 || row >= m_updates.Count() ? QString() : m_updates.Items(row).Typ;
}

QString TFormUpdateDlg::GetCellText(int row, int column) const
{
    TVakUpdateItem &update = m_updates.Items(row);
    switch (column) {
    case NumberColumn:
        return update.UpdNr;
    case CatalogColumn:
        return update.Katalogkennung;
    case DateColumn:
        return QLocale().toString(FromDateTime(update.Datum).date(), ShortDateFormat());
    case DescriptionColumn:
        return update.Beschreibung;
    case FileColumn:
        return update.GetZipFileName();
    case AvailableColumn:
        return GetAvailableText(update.Verfuegbar);
    case TypeColumn:
        return update.Typ;
    default:
        return update.Groesse;
    }
}

QWidget *TFormUpdateDlg::NewEditor(QWidget *parent, int column) const
{
    if (column == DateColumn)
        return new TCVDateEdit(parent); // in the computer's form, as the cell shows it
    if (column == AvailableColumn) {
        auto *choice = new QComboBox(parent);
        choice->addItems({GetAvailableText(true), GetAvailableText(false)});
        return choice;
    }
    return new TextFieldEdit(parent);
}

void TFormUpdateDlg::TakeText(int row, int column, const QString &text)
{
    TVakUpdateItem &update = m_updates.Items(row);
    switch (column) {
    case CatalogColumn:
        update.Katalogkennung = text;
        break;
    case DateColumn:
        if (!IsCompactDate(text))
            throw CVException(TranslateText(u"!!Kein Datum"_s));
        update.Datum = CompactDateToDateTime(text);
        break;
    case DescriptionColumn:
        update.Beschreibung = text;
        break;
    case AvailableColumn:
        if (!ConfirmAvailability(m_updates, row, text == GetAvailableText(true)))
            return;
        update.Verfuegbar = text == GetAvailableText(true);
        m_unsent << update.UpdNr;
        UpdateButtons();
        break;
    }
    m_hasChanges = true;
}

void TFormUpdateDlg::NewUpdate()
{
    LoadUpdates();
    if (m_updates.Folder.isEmpty()) {
        ShowErrorMessage(TranslateText(u"!!Serververzeichnis nicht angegeben"_s));
        m_folder->setFocus();
        return;
    }
    if (!ConfirmFolder())
        return;
    m_updates.MergeOthersChanges();
    ShowUpdates();
    if (AddUpdate(m_updates, GetDbs())) {
        m_hasChanges = true;
        ShowUpdates();
        m_list->SelectRow(m_updates.Count() - 1);
    }
    UpdateButtons();
}

void TFormUpdateDlg::DeleteUpdate()
{
    const QString shown = m_updates.Folder;
    LoadUpdates();
    if (m_updates.Folder != shown) // nobody has seen this list yet
        return;
    const int row = m_list->GetSelectedRow();
    if (row < 0 || !ConfirmDeletion(m_updates, row, GetConfig()))
        return;
    m_unsent << m_updates.Items(row).UpdNr;
    m_updates.Delete(row);
    m_hasChanges = true;
    ShowUpdates();
    UpdateButtons();
}

bool TFormUpdateDlg::ShowServerSettings()
{
    return ShowConnectionConfig(this, TranslateText(u"!!Konfiguration Upload..."_s),
                                {.rootKey = updateConnectionKey, .kind = umUpload});
}

void TFormUpdateDlg::SendSelected()
{
    const QScopedValueRollback sending(m_isSending, true);
    if (!Save() || (!HasUpdateServer(GetConfig()) && !ShowServerSettings()))
        return;
    StartRun();
}

// The way through the pages

void TFormUpdateDlg::ShowPage(int page)
{
    const QString type = GetUpdateType();
    m_filterBox->setVisible(type == UpdateTypes::data);
    m_viewerBox->setVisible(type == UpdateTypes::program);
    WizardForm::ShowPage(page);
}

bool TFormUpdateDlg::IsPageNeeded(int page) const
{
    const bool hasData = GetUpdateType() == UpdateTypes::data; // else neither content nor filter matters
    switch (page) {
    case StartPage:
        return hasData ? m_startOptions->HasOptions() : !GetConfig().GetVariants().isEmpty();
    case SelectionPage:
        return hasData;
    default:
        return true;
    }
}

void TFormUpdateDlg::UpdateButtons()
{
    const int row = m_list->GetSelectedRow();
    const bool isSelected = row >= 0 && row < m_updates.Count();
    const bool canBeBuilt = isSelected && m_updates.Items(row).IsBuilt();
    m_startOptions->SetStartTypesVisible(GetUpdateType() == UpdateTypes::data);
    WizardForm::UpdateButtons();
    Buttons().setVisible(canBeBuilt || GetPage() != ListPage);
    m_listButtons->setVisible(!canBeBuilt && GetPage() == ListPage);
    m_published->setVisible(canBeBuilt && m_updates.IsPublished(row));
    m_unavailable->setVisible(isSelected && !canBeBuilt && !m_updates.Items(row).Verfuegbar);
    Buttons().GetButton(btUebernehmen)->setEnabled(!GetConfig().IsReadOnly(false) && GetPage() != SelectionPage);
}

bool TFormUpdateDlg::CheckPage()
{
    QString problem;
    switch (GetPage()) {
    case ListPage:
        LoadUpdates();
        return true;
    case SelectionPage:
    case SettingsPage: // another reference can have what is gone
        if (IsPageNeeded(SelectionPage) && !m_selections->GetCurrent().Validate(problem))
            ShowErrorMessage(problem);
        return problem.isEmpty() && (GetPage() == SelectionPage || CheckSettingsPage());
    default:
        return true;
    }
}

bool TFormUpdateDlg::CheckSettingsPage()
{
    const auto refuse = [](PathEdit *edit, const QString &problem) {
        ShowErrorMessage(problem);
        edit->setFocus();
        return false;
    };
    const QString logProblem = m_logBox->isChecked() ? FindLogProblem({.fileName = m_logFile->GetValue()}) : QString();
    if (!logProblem.isEmpty())
        return refuse(m_logFile, logProblem);
    if (!IsExistingFile(m_reference->GetValue()))
        return refuse(m_reference, TranslateText(u"!!Bitte wählen Sie einen gültigen Dateinamen"_s));
    return true;
}

// The run

void TFormUpdateDlg::Run()
{
    if (m_isSending) {
        const bool isSent = SendUpdate(m_updates, m_list->GetSelectedRow(), GetConfig(), *this, m_unsent);
        Message(TranslateText(isSent ? u"!!Update wurde gesendet"_s : u"!!Fehler oder Abbruch durch Benutzer"_s),
                isSent ? mlNormal : mlError, true);
        return;
    }
    TBrannokUpdateCreator creator(GetOrder(), GetDbs(), *this);
    const bool isPublished = creator.BuildUpdate(m_updates, m_list->GetSelectedRow());
    if (WasCancelled())
        TVakForm::reject(); // the run is over
    else if (isPublished && !creator.GetReportFile().isEmpty())
        ProgramLauncher::OpenDocument(creator.GetReportFile());
}

bool TFormUpdateDlg::ConfirmCancel()
{
    return ConfirmLoss(TranslateText(u"!!Wollen Sie die Update-Erstellung wirklich abbrechen?"_s));
}
} // namespace

void ShowUpdateDialog(QObject *owner)
{
    TFormUpdateDlg(owner).ShowModal();
}
