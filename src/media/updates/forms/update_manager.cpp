/*
 * Lists the updates of a catalogue, lets the user choose among them and installs the choice.
 * CheckForUpdates builds a new importer and selection, fetches the list and fills the grid; Start
 * takes over what others have installed meanwhile and then drives the importer, whose callbacks
 * move the bars and fill the status tree. The selection holds the rows and m_shownRows maps grid
 * rows to them, so hiding and sorting leave the selection alone. Window messages are processed
 * during long work, which is why m_fetching and m_isRunning guard against a second start and
 * against closing too early.
 */
#include "media/updates/forms/update_manager.h"

#include "base/app_loop.h"
#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/program_starter.h"
#include "base/system_environment.h"
#include "base/translation.h"
#include "dbbackends/native_database.h"
#include "media/transfer/forms/connection_form.h"
#include "media/transfer/forms/database_in_use.h"
#include "media/updates/forms/update_log.h"
#include "media/updates/forms/update_status.h"
#include "ui/data_grid.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/progress_dialogs.h"
#include "ui/run_log.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QSplitter>
#include <QStackedWidget>

namespace
{
const Setting<bool> hidesInstalled{u"PELMAR\\Update\\HideInstalledUpdates"_s, false};

const QString onlyFullInstallation = u"!!Update nur bei Vollinstallation möglich"_s;

// What tells the program that it was started to install updates, and that it is to start again afterwards.
const QString updateSwitch = u"UPDATE:"_s;
// Added by RestartAsAdministrator and taken out again by RestartAsUser. Its own value lets it be
// told from an update switch that the caller gave.
const QString updateByHand = u"-UPDATE:MAN"_s;
const QString restartSwitch = u"RESTARTAFTERUPDATE"_s;

// Has to match the order of the columns in NewUpdatesBox.
enum GridCell { StatusCell, NumberCell, CatalogueCell, DateCell, DescriptionCell, ArchiveCell };

// The program's own, in which it is told to open the same catalogue again.
QStringList GetParameters(const QString &projectFile)
{
    QStringList parameters = QCoreApplication::arguments().mid(1);
    for (QString &parameter : parameters) {
        // Skips the first character, so that -OPENCONFIG and /OPENCONFIG both match. The whole
        // parameter then gives way to the plain path of the project file.
        if (parameter.mid(1).compare("OPENCONFIG"_L1, Qt::CaseInsensitive) == 0)
            parameter = projectFile;
    }
    return parameters;
}

QString CellText(const TVakUpdateItem &update, int column, bool withSize)
{
    switch (column) {
    case NumberCell:
        return update.UpdNr;
    case CatalogueCell:
        return update.Katalogkennung;
    case DateCell:
        return FromDateTime(update.Datum).toString(ShortDateFormat());
    case DescriptionCell:
        return withSize ? update.Groesse + u' ' + update.Beschreibung : update.Beschreibung;
    case ArchiveCell:
        return update.Zipdatei;
    // StatusCell comes here: it has no text, since OnCellStyle fills it with a check mark or a
    // picture.
    default:
        return {};
    }
}
} // namespace

TFormUpdateManagerNew::TFormUpdateManagerNew(QObject *owner)
    : TVakForm(owner), m_title(new TCVTitle(u"!!Aktualisierung"_s)),
      m_updateMarks(Named(u"cbUpdateMarks"_s, new QCheckBox(u"!!Markiere aktualisierte Daten"_s))),
      m_grid(Named(u"GridUpdate"_s, new DataGrid)), m_status(new QStackedWidget),
      m_messages(Named(u"lbxMeldung"_s, new TCVRunLog)), m_tree(Named(u"tree"_s, new UpdateStatusTree)),
      m_progress(Named(u"PanelProgress"_s, new QWidget)), m_step(Named(u"lblStep"_s, new QLabel)),
      m_current(Named(u"ProgressAktuell"_s, new TCVProgressBar)),
      m_overall(Named(u"ProgressGesamt"_s, new TCVProgressBar)),
      m_buttons(new TCVButtonPanel(dsWizard, {btSchliessen, btStarten}))
{
    setObjectName(u"FormUpdateManagerNew"_s);
    setWindowTitle(u"!!Aktualisierung..."_s);
    m_buttons->OnClickStarten = [this] { Start(); };
    m_buttons->OnClickEnde = [this] { Stop(); };
    m_buttons->AddCustomButton(u"btnCheckUpdate"_s, u"!!Auf Updates prüfen"_s, [this] { CheckForUpdates(); });
    m_buttons->AddCustomButton(u"btnConfigDownload"_s, u"!!Konfiguration Download"_s, [this] { ConfigureDownload(); });
    m_buttons->SetCustomButtonsLeft(true);

    auto *panel = new QWidget;
    QVBoxLayout *content = LayOutDialog(panel, m_title, m_buttons);
    auto *splitter = new QSplitter(Qt::Vertical);
    splitter->setChildrenCollapsible(false);
    splitter->addWidget(NewUpdatesBox());
    splitter->addWidget(NewStatusBox());
    content->addWidget(m_updateMarks);
    content->addWidget(splitter, 1);
    SetMainPanel(panel);
    PrepareLayout();
    ResizeToText(140, 38);
    // Neither importer nor selection exists before the first search, so this and RefreshSelection
    // have to cope with null. CanStart is false until then.
    ShowRunning(false);
    RefreshSelection();
}

TFormUpdateManagerNew::~TFormUpdateManagerNew() = default;

QWidget *TFormUpdateManagerNew::NewUpdatesBox()
{
    // Has to bring at least five texts, in the order of the cells from NumberCell to ArchiveCell.
    QStringList captions = GetUpdateListCaptions();
    m_grid->SetColumns({{u"!!Status"_s, 10},
                        {captions[0], 15},
                        {captions[1], 18},
                        {captions[2], 12},
                        {captions[3], 20},
                        {captions[4], 24}});
    m_grid->horizontalHeader()->setStretchLastSection(false);
    m_grid->horizontalHeader()->setSectionResizeMode(DescriptionCell, QHeaderView::Stretch);
    m_grid->OnCellText = [this](int row, int column) {
        // A grid row is not a row of the selection: if rows 0 and 1 are hidden, grid row 0 stands
        // for row 2.
        return CellText(m_selection->GetRows()[size_t(m_shownRows[size_t(row)])].update, column, m_showsSizes);
    };
    m_grid->OnCellStyle = [this](int row, int column, CellStyle &style) {
        if (column != StatusCell)
            return;
        const UpdateSelection::Row &shown = m_selection->GetRows()[size_t(m_shownRows[size_t(row)])];
        // A row that leaves a choice gets a check box. The others get a picture, which tells
        // installed updates from those that cannot be chosen.
        if (shown.canBeChosen)
            style.check = shown.isChosen ? Qt::Checked : Qt::Unchecked;
        else
            style.picture = GetNamedPicture(shown.isInstalled ? u"ImgBoolTrue"_s : u"ImgCancel"_s);
        style.enabled = !shown.isFixed;
    };
    m_grid->OnCheck = [this](int row, int) {
        m_selection->Toggle(m_shownRows[size_t(row)]);
        RefreshSelection();
    };
    m_grid->SetSortable([this](const std::vector<int> &order) {
        // The order names present grid rows in their new sequence: rows {2, 5, 7} with order {2,
        // 0, 1} become {7, 2, 5}. The result is built aside because the old list is still being
        // read.
        std::vector<int> rows;
        for (const int row : order)
            rows.push_back(m_shownRows[size_t(row)]);
        m_shownRows = std::move(rows);
    });
    auto *box = new QGroupBox(u"!!Installierte bzw. verfügbare Updates"_s);
    (new QVBoxLayout(box))->addWidget(m_grid);
    return box;
}

QWidget *TFormUpdateManagerNew::NewStatusBox()
{
    m_status->addWidget(m_messages);
    m_status->addWidget(m_tree);
    m_step->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred); // it changes all the time
    auto *current = new QLabel(u"!!Fortschritt aktuell"_s);
    auto *overall = new QLabel(u"!!Fortschritt gesamt"_s);
    auto *bars = new QGridLayout(m_progress);
    bars->setContentsMargins({});
    bars->addWidget(m_step, 0, 0, 1, 2);
    bars->addWidget(current, 1, 0);
    bars->addWidget(m_current, 1, 1);
    bars->addWidget(overall, 2, 0);
    bars->addWidget(m_overall, 2, 1);
    bars->setColumnStretch(1, 1);
    auto *box = new QGroupBox(u"!!Status"_s);
    auto *layout = new QVBoxLayout(box);
    layout->addWidget(m_status, 1);
    layout->addWidget(m_progress);
    return box;
}

void TFormUpdateManagerNew::EmbedInto(QWidget *parent)
{
    TVakForm::EmbedInto(parent);
    // Whoever embeds the form has to offer starting and stopping himself, see OnCanStartChanged. A
    // null parent brings the parts back.
    for (QWidget *ownPart : std::initializer_list<QWidget *>{m_title, m_buttons, m_updateMarks})
        ownPart->setVisible(!parent);
}

void TFormUpdateManagerNew::showEvent(QShowEvent *event)
{
    TVakForm::showEvent(event);
    // The flag is set in the same step as it is read, so only the first showing posts a search. A
    // batch run calls CheckForUpdates on its own.
    if (std::exchange(m_wasShown, true) || Batch)
        return;
    // Once the window can be seen: the server may take its time.
    AppLoop::Post(this, [this] { CheckForUpdates(); });
}

void TFormUpdateManagerNew::InitImporter()
{
    m_importer = std::make_unique<TBrannokUpdateImporter>(GetDbs(), *this);
    m_importer->Batch = Batch;
    m_importer->OnUpdateStarted = [this](const QString &update) {
        // Stop asks a second question during this step.
        m_isBuildingIndex = update == TVakStandardUpdateImporter::searchIndexStep;
        m_tree->BeginUpdate(update);
    };
    m_importer->OnUpdateFinished = [this](const QString &) {
        m_isBuildingIndex = false;
        m_tree->EndUpdate();
        // Marks each finished update at once, so the list shows the progress of a run with several
        // of them.
        m_selection->MarkInstalled();
        m_grid->Refresh();
    };
    m_importer->OnOverallProgress = [this](int position, int max) { m_overall->ShowPosition(position, max); };
    // Built on the importer, so the two are replaced together. ClearUpdateList then empties the
    // grid, whose callbacks read the selection.
    m_selection = std::make_unique<UpdateSelection>(*m_importer, GetConfig());
    // While the form is embedded, its main panel has another parent, and the box stays hidden.
    m_updateMarks->setVisible(GetMainPanel()->parentWidget() == this && GetConfig().Read(userChoosesUpdateMarks));
    m_updateMarks->setChecked(IsUpdateMarksEnabled(GetConfig()));
    ClearUpdateList();
}

void TFormUpdateManagerNew::ClearUpdateList()
{
    // The grid loses its rows first, because its callbacks look up m_shownRows and the selection
    // and must not be asked for rows that are gone.
    m_grid->SetRowCount(0);
    m_shownRows.clear();
    if (m_selection)
        m_selection->Clear();
    m_messages->clear();
    // ShowMessage goes by the visible widget, so messages run into the list again from here.
    m_status->setCurrentWidget(m_messages);
    RefreshSelection();
}

bool TFormUpdateManagerNew::CanStart() const
{
    return !m_isRunning && m_selection && !m_selection->GetChosenNumbers().isEmpty();
}

void TFormUpdateManagerNew::RefreshSelection()
{
    // Start and RunUpdates decide by the kinds that the importer keeps, so these have to follow
    // each change of the choice.
    if (m_selection)
        m_importer->ComputeSelectedKinds(m_selection->GetChosenNumbers());
    QPushButton *start = m_buttons->GetButton(btStarten);
    const bool couldStart = start->isEnabled();
    start->setEnabled(CanStart());
    // The owner hears of it only when the state of the button flips, not at each tick.
    if (couldStart != start->isEnabled() && OnCanStartChanged)
        OnCanStartChanged();
}

// The list

void TFormUpdateManagerNew::CheckForUpdates()
{
    // Messages are processed while the list is fetched, so a click could lead here again. A second
    // importer would then replace the one still at work.
    if (m_fetching.isValid())
        return;
    Restart();
    InitImporter();
    const bool isFetched = LoadUpdateList();
    // Set by reject when the user closed the window during the fetch. Closing had to wait until
    // the importer had returned.
    if (m_closesAfterwards) {
        reject();
        return;
    }
    // Offered only when the fetch itself failed: not after a cancel, not when a folder was given
    // already, and not in a batch run, where nobody could answer.
    if (!isFetched && !WasCancelled() && OfflineFolder.isEmpty() && !Batch)
        SearchOffline();
    RefreshSelection();
    if (!IsUpdateAllowed())
        Tell(TranslateWideText(onlyFullInstallation));
}

// A server may be slow; meanwhile the user can cancel or close the window.
UpdateListState TFormUpdateManagerNew::FetchUpdateList()
{
    // Serves as a flag and as a clock: while valid it says that a fetch is under way, and
    // ShowPosition reads from it how long that has lasted.
    m_fetching.start();
    // Needed when the fetch throws, too: with m_fetching still valid, CheckForUpdates would turn
    // back at once from then on.
    const auto end = qScopeGuard([this] {
        m_fetching.invalidate();
        ShowRunning(false);
    });
    m_importer->OfflineFolder = OfflineFolder;
    AddLine(TranslateWideText(u"!!Updates werden gesucht..."_s), mlNormal);
    return m_importer->FetchUpdateList();
}

// False when there is no list where the catalogue gets its updates.
bool TFormUpdateManagerNew::LoadUpdateList()
{
    const UpdateListState state = FetchUpdateList();
    if (state == UpdateListState::Read && FillUpdateList())
        CheckRights();
    // A list that was read but has no rows still counts as found, so the offline search is not
    // offered for it.
    return state != UpdateListState::NotFetched;
}

bool TFormUpdateManagerNew::FillUpdateList()
{
    const QString noUpdates = m_selection->GetNoUpdateMessage(); // without a choice it names what the list offers
    ClearUpdateList();
    m_selection->Load();
    m_showsSizes = GetConfig().Read(Settings::updateSizes);
    const bool hides = !Batch && GetConfig().Read(hidesInstalled);
    const std::vector<UpdateSelection::Row> &rows = m_selection->GetRows();
    for (size_t row = 0; row < rows.size(); ++row) {
        if (!hides || !rows[row].isInstalled)
            m_shownRows.push_back(int(row));
    }
    // Only now that m_shownRows is filled, since each cell looks up its row there.
    m_grid->SetRowCount(int(m_shownRows.size()));
    m_grid->SortAgain();
    // Searched after the sorting, which rearranges m_shownRows; otherwise the selected grid row
    // could belong to another update.
    const auto next = std::ranges::find_if(m_shownRows, [&](int row) { return rows[size_t(row)].canBeChosen; });
    if (next != m_shownRows.end()) // in a long list the new ones are the last
        m_grid->SelectRow(int(next - m_shownRows.begin()));
    // Also the case when all updates are installed and the setting hides these. The false then
    // spares the check of rights.
    if (m_shownRows.empty())
        Tell(noUpdates);
    return !m_shownRows.empty();
}

// For those who got their updates on a medium.
void TFormUpdateManagerNew::SearchOffline()
{
    QString fileName;
    const FileRequest request = {.filter = u"update.txt|update.txt"_s, .defaultExt = u"txt"_s};
    if (AskYesNo(TranslateWideText(u"!!Wollen Sie die Updates offline suchen?"_s)) != mbYes ||
        !UserInteraction::Current().ChooseFile(request, fileName))
        return;
    OfflineFolder = UniExtractFileDir(fileName) + u'\\';
    // The folder counts for this one load and is forgotten on every way out. Later searches go by
    // the stored connection, which is why that is changed below.
    const auto forget = qScopeGuard([this] { OfflineFolder.clear(); });
    if (!LoadUpdateList() || m_shownRows.empty())
        return;
    TConnectionConfig connection;
    // Loaded first, so that only the protocol and the folder change and the other connection data
    // are kept.
    connection.LoadFromConfig(GetConfig(), updateConnectionKey, umDownload);
    connection.Protocol = wpFile;
    connection.FileFolder = OfflineFolder;
    connection.SaveToConfig(GetConfig(), updateConnectionKey, umDownload);
}

void TFormUpdateManagerNew::ConfigureDownload()
{
    if (m_fetching.isValid() ||
        !ShowConnectionConfig(this, u"!!Konfiguration Aktualisierung..."_s, {.rootKey = updateConnectionKey}))
        return;
    // Taken before CheckForUpdates replaces the selection, and put into the new one afterwards.
    const QStringList chosen = m_selection->GetChosenNumbers();
    CheckForUpdates();
    m_selection->Choose(chosen);
    m_grid->Refresh();
    RefreshSelection();
}

// Rights

bool TFormUpdateManagerNew::IsUpdateAllowed()
{
    // A viewer may not update a catalogue whose configuration is marked for import; the authoring
    // program may.
    return GetConfig().GetPelmarIstRunning() || !GetConfig().UpdateImportConfig;
}

void TFormUpdateManagerNew::CheckRights()
{
    // Both are needed: rights on the catalogue, and an administrator where the selection asks for
    // one.
    if (CanInstallUpdates(GetDbs()) && (IsUserAdmin() || !m_selection->NeedsAdministrator()))
        return;
    // Before the question, so that it holds whatever the answer is, and also if the restart fails.
    m_selection->Forbid();
    m_grid->Refresh();
    const QString question =
        TranslateWideText(
            u"!!Zum Einspielen von Updates ist es nötig die Anwendung mit Adminrechten neu zustarten."_s) +
        u"\r\n"_s + TranslateWideText(u"!!Wollen sie fortfahren?"_s);
    // Starting again can only help a user who is not yet administrator and whose system can raise
    // his rights. A batch run has nobody to ask.
    if (IsUserAdmin() || !IsUacEnabled() || Batch)
        Tell(TranslateWideText(u"!!Updates können wegen fehlender Schreibrechte nicht eingespielt werden!"_s) +
                 u"\r\n"_s + TranslateWideText(u"!!Bitte informieren Sie ihren Administrator."_s),
             mlError);
    else if (AskYesNo(question) == mbYes)
        RestartAsAdministrator();
}

void TFormUpdateManagerNew::RestartAsAdministrator()
{
    QStringList parameters = GetParameters(GetConfig().GetMainConfigFile());
    // An update switch that is already there is passed on as it is. The restart switch added below
    // makes the new program go back to the user's own in reject.
    if (!HasCommandLineSwitch(updateSwitch))
        parameters << updateByHand;
    parameters << u'-' + restartSwitch;
    // With the verb runas, Windows asks for administrator rights. If the start fails, this program
    // stays open and tells so.
    if (ShellExecuteVerb(GetApplicationExeName(), u"runas"_s, parameters))
        CloseProgram();
    else
        Tell(TranslateWideText(u"!!Fehler bei Start der Anwendung mit Adminrechten!"_s), mlError);
}

// The administrator's program ends with the updates; the user goes on with his own.
bool TFormUpdateManagerNew::RestartAsUser()
{
    QStringList parameters = QCoreApplication::arguments().mid(1);
    // Takes out just what RestartAsAdministrator added. updateByHand is compared with its dash,
    // the restart switch without the first character because its constant has none.
    parameters.removeIf([](const QString &parameter) {
        return parameter.compare(updateByHand, Qt::CaseInsensitive) == 0 ||
               parameter.mid(1).compare(restartSwitch, Qt::CaseInsensitive) == 0;
    });
    const bool isStarted = StartForCaller(GetApplicationExeName(), parameters);
    if (!isStarted)
        Tell(TranslateWideText(u"!!Fehler bei Neustart des Viewers"_s), mlError);
    return isStarted;
}

void TFormUpdateManagerNew::CloseProgram()
{
    // The caller of CheckUpdatesAtStart would otherwise be told to reload a catalogue in a program
    // that is about to end.
    m_isReloadNeeded = false;
    done(Rejected);
    // Queued, so that the main window closes after the calls of this form have returned and not in
    // the midst of them.
    if (QWidget *window = GetMainWindow())
        QMetaObject::invokeMethod(window, &QWidget::close, Qt::QueuedConnection);
}

void TFormUpdateManagerNew::reject()
{
    if (m_isRunning || m_fetching.isValid()) {
        // During a fetch or a run the importer is still at work further up the call stack, so the
        // form only asks it to stop. After a fetch CheckForUpdates completes the closing; after a
        // run the window stays open.
        m_closesAfterwards = m_fetching.isValid();
        Stop();
        return;
    }
    SaveUpdateMarks();
    // The last condition starts the user's program, so it has to be the last. If that start fails,
    // the window just closes in the normal way.
    if (HasCommandLineSwitch(restartSwitch) && m_selection && m_selection->NeedsAdministrator() && RestartAsUser())
        CloseProgram();
    else
        TVakForm::reject();
}

void TFormUpdateManagerNew::SaveUpdateMarks()
{
    // A hidden box offered no choice, so there is nothing to save. isVisibleTo looks at the box
    // within the form and does not depend on whether the form itself is on screen.
    if (!m_updateMarks->isVisibleTo(this) || IsUpdateMarksEnabled(GetConfig()) == m_updateMarks->isChecked())
        return;
    GetConfig().Write(userUpdateMarks, m_updateMarks->isChecked());
    m_isMarksChanged = true;
}

// The run

void TFormUpdateManagerNew::Start()
{
    if (!IsUpdateAllowed()) {
        Tell(TranslateWideText(onlyFullInstallation));
        return;
    }
    Restart();
    m_messages->clear();
    if (!m_selection || CheckDatabaseInUse(*this))
        return;
    // Read before TakeOverInstalled changes the choice: the message is for a choice that others
    // have emptied. If nothing was chosen to begin with, the run goes on and RunUpdates reports
    // that.
    if (const bool isChosen = CanStart(); !TakeOverInstalled() && isChosen) {
        Tell(TranslateWideText(u"!!Die gewählten Updates wurden inzwischen von einem anderen Programm installiert."_s));
        return;
    }
    ShowRunning(true);
    const auto end = qScopeGuard([this] {
        ShowRunning(false);
        RefreshSelection();
    });
    SaveUpdateMarks();
    const SelectedKinds kinds = m_importer->GetSelectedKinds();
    // A choice of nothing but ukSync skips the updates. Mixed with other kinds, the sync step
    // comes after them, and only if the user has not cancelled.
    if (kinds != SelectedKinds(ukSync))
        RunUpdates();
    if (kinds.testFlag(ukSync) && !Cancelled())
        m_importer->RunSyncStep();
    if (m_importer->IsProgramUpdateStarted() && !GetConfig().GetPelmarIstRunning())
        CloseProgram();
}

// The window can have been open for days while others installed updates. False when none of the chosen ones is left.
bool TFormUpdateManagerNew::TakeOverInstalled()
{
    // A copy, since ReadState renews the list that the next line compares with.
    const QStringList installed = m_importer->GetState().installed;
    m_importer->ReadState();
    // Stays true once it is set, so a later run without changes does not take back the need to
    // reload.
    m_isReloadNeeded = m_isReloadNeeded || installed != m_importer->GetState().installed;
    m_selection->MarkInstalled();
    m_grid->Refresh();
    RefreshSelection();
    return CanStart();
}

void TFormUpdateManagerNew::RunUpdates()
{
    // Checked before anything is installed, so that a wrong order stops the run as a whole.
    if (const QString problem = m_selection->FindOrderProblem(); !problem.isEmpty()) {
        Abort(problem);
        return;
    }
    const QString endsProgram =
        TranslateWideText(u"!!Um ein Programmupdate durchzuführen ist es nötig, dass die Anwendung sich beendet."_s);
    const bool isViewer = !GetConfig().GetPelmarIstRunning();
    if (isViewer && !Batch && m_importer->GetSelectedKinds().testFlag(ukProgram) &&
        AskYesNo(endsProgram + u"\r\n"_s + TranslateWideText(u"!!Wollen sie fortfahren?"_s)) != mbYes) {
        // Without a box, because the user has just answered a question with the same text.
        Abort(endsProgram, false);
        return;
    }
    const QStringList numbers = m_selection->GetChosenNumbers();
    if (numbers.isEmpty()) {
        Abort(TranslateWideText(u"!!Keine Aktualisierung gewählt!"_s));
        return;
    }
    m_tree->clear();
    // Has to come before the importer runs: ShowMessage writes into the tree only while the tree
    // is the visible widget.
    m_status->setCurrentWidget(m_tree);
    m_tree->AddMessage(TranslateWideText(u"!!Aktualisierung gestartet!"_s), mlNormal, true);
    m_importer->OfflineFolder = OfflineFolder;
    // Writes the log on every way out from here, so a cancelled or failed run leaves one too. An
    // empty name means that no log is wanted.
    const auto keepLog = qScopeGuard(Guarded([this] {
        if (const QString file = GetLogFile(); !file.isEmpty())
            SaveTreeToXml(*m_tree, file);
    }));
    m_importer->RunUpdates(numbers);
    m_isReloadNeeded = m_isReloadNeeded || m_importer->IsDataChanged();
}

QString TFormUpdateManagerNew::GetLogFile() const
{
    if (GetConfig().GetPelmarIstRunning())
        return LogFileName;
    // One file for each run: a start at 14:07:09 gives a name that ends in T140709update.xml, so
    // earlier logs stay.
    const QString time = QDateTime::currentDateTime().toString(u"yyyyMMdd'T'HHmmss"_s);
    return m_importer->GetImportFolder() + u'\\' + UpdateLogFolder + u'\\' + time + u"update.xml"_s;
}

void TFormUpdateManagerNew::Stop()
{
    // A fetch installs nothing, so it ends without a question.
    if (m_fetching.isValid()) {
        Cancel();
        return;
    }
    if (!m_isRunning ||
        !ConfirmLoss(TranslateWideText(u"!!Wollen Sie die Katalogaktualisierung wirklich abbrechen?"_s)))
        return;
    const QString isSlower = TranslateWideText(u"!!Möchten Sie die Erstellung des Suchindexes wirklich abbrechen?"_s) +
                             u"\r\n"_s +
                             TranslateWideText(u"!!Dies hat Auswirkungen auf die Suchgeschwindigkeit im Katalog."_s);
    // While the search index is being built, the user has to confirm twice, since a missing index
    // slows down the search in the catalogue.
    if (!m_isBuildingIndex || ConfirmLoss(isSlower))
        Cancel();
}

// CheckForUpdates must have run before, as it makes the selection and the importer used here.
bool TFormUpdateManagerNew::InstallAll()
{
    m_selection->ChooseAll();
    RefreshSelection();
    // Kept from before the run, to be compared afterwards with what is installed. The result is
    // true only if none of them is missing.
    const QStringList numbers = m_selection->GetChosenNumbers();
    if (numbers.isEmpty()) {
        // Whatever else prevents it was told before.
        const bool areInstalled = std::ranges::all_of(m_selection->GetRows(), &UpdateSelection::Row::isInstalled);
        // The test above also holds for a list without rows, so the count keeps an empty list from
        // being reported as done.
        if (areInstalled && m_importer->GetUpdates().Count() > 0)
            ShowInfoMessage(TranslateText(u"!!Es gab nichts zu tun."_s));
        return false;
    }
    Start();
    return std::ranges::all_of(
        numbers, [this](const QString &number) { return m_importer->GetState().installed.contains(number); });
}

void TFormUpdateManagerNew::ShowRunning(bool isRunning)
{
    // Set first, because CanStart below reads it.
    m_isRunning = isRunning;
    // A fetch shows the stop button but no bars; these belong to a real run.
    m_progress->setVisible(isRunning && !m_fetching.isValid());
    m_step->clear();
    m_current->ShowPosition(0, 0);
    m_overall->ShowPosition(0, 0);
    m_buttons->SetButtonVisible(btEnde, isRunning);
    m_buttons->SetButtonVisible(btSchliessen, !isRunning);
    m_buttons->GetButton(btStarten)->setEnabled(CanStart());
    for (const QString &name : {u"btnCheckUpdate"_s, u"btnConfigDownload"_s})
        m_buttons->GetCustomButton(name)->setEnabled(!isRunning);
    m_grid->setEnabled(!isRunning);
}

void TFormUpdateManagerNew::ShowPosition(const QString &text, qint64 position, qint64 max)
{
    constexpr int briefMs = 300; // most servers answer before anybody could cancel
    // A fetch that takes 200 ms leaves the window as it is, and a longer one switches it to the
    // running state, which brings the stop button. That happens once, as m_isRunning is true from
    // then on.
    if (m_fetching.isValid() && !m_isRunning && m_fetching.hasExpired(briefMs))
        ShowRunning(true);
    m_step->setText(text);
    m_current->ShowPosition(position, max);
    // Repaints the window and lets clicks through, so that Stop can be reached during the work. It
    // is the window of the panel and not this form, because an embedded panel lies in that of its
    // host.
    AppLoop::ProcessMessages(GetMainPanel()->window());
}

// Messages

void TFormUpdateManagerNew::ShowMessage(const QString &text, TMessageLogType type, bool highlight)
{
    if (m_status->currentWidget() != m_tree) {
        AddLine(text, type);
        return;
    }
    if (Batch && type == mlError)
        ShowErrorMessage(text); // to whoever started the job
    m_tree->AddMessage(text, type, highlight);
}

void TFormUpdateManagerNew::Abort(const QString &text, bool withBox)
{
    // The tree may still show an earlier run, and the reason for the abort would not be seen
    // behind it.
    m_status->setCurrentWidget(m_messages);
    AddLine(text, mlError);
    AddLine(TranslateWideText(u"!!Abbruch!"_s), mlError);
    if (withBox && !Batch)
        ShowErrorMessage(text);
}

void TFormUpdateManagerNew::Tell(const QString &text, TMessageLogType type)
{
    if (Batch)
        AddLine(text, type);
    else if (type == mlError)
        ShowErrorMessage(text);
    else
        ShowInfoMessage(text);
}

void TFormUpdateManagerNew::AddLine(const QString &line, TMessageLogType type)
{
    // Folds line breaks into spaces, so that each message takes one line. The dialog below gets
    // the text unchanged.
    m_messages->Add(line.simplified(), type);
    if (Batch && (type == mlError || type == mlWarning)) // nobody sees the window, but the job's log gets them
        MessageDialogOwned(line, type == mlError ? mtError : mtWarning, {mbOK}, mbOK);
}

// Entries

UpdateCheckResult CheckUpdatesAtStart(QObject *owner)
{
    TFormUpdateManagerNew form(owner);
    // The search starts by itself when the window is first shown, and the flags are final once it
    // has closed.
    form.ShowModal();
    return {.reload = form.IsReloadNeeded(), .marksChanged = form.IsMarksChanged()};
}

bool RunBatchUpdate(QObject *owner, const QString &updateFolder, const QString &projectFile, const QString &logFile)
{
    if (!IsExistingFile(projectFile)) // otherwise an empty catalogue would be made
        throw EFOpenError(projectFile, ENOENT);
    TVakConfigExe config;
    // Makes the run count as one of the authoring program: LogFileName is used for the log, and no
    // question about ending the program comes up.
    config.SetPelmarIstRunning(true);
    config.SetMainConfigFile(projectFile, true);
    TVakDbsExe database;
    database.SetConfig(&config);
    database.SetConnected(true);
    // Declared after the configuration and the database, so it is destroyed before them and its
    // pointers to both stay valid.
    TFormUpdateManagerNew form(owner);
    form.SetConfig(&config);
    form.SetDbs(&database);
    // Before the form is shown, as showEvent would otherwise post a search of its own.
    form.Batch = true;
    form.OfflineFolder = updateFolder;
    form.LogFileName = logFile;
    form.ShowStayOnTop();
    form.CheckForUpdates();
    return form.InstallAll();
}

#include "moc_update_manager.cpp"
