/*
 * Brings a catalogue up to date from a server or an offline folder. FetchUpdateList reads the
 * list, the installed numbers and the folders; RunUpdates relies on all of them and so has to come
 * later. It takes the wanted updates one by one: download, unpack, import by kind, record.
 * m_updates, m_state and m_wanted are shared by these steps and can change during a run, because
 * other programs may install updates in the same catalogue. Two locks, one on the user's import
 * folder and one beside the configuration file, keep such programs apart. A program update ends
 * the loop, and its updater process is started last.
 */
#include "media/updates/update_importer.h"

#include "base/app_loop.h"
#include "base/ciphers.h"
#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "base/zip_archive.h"
#include "catalog/viewer_start.h"
#include "config/medium_files.h"
#include "config/trusted_servers.h"
#include "db/database_setup.h"
#include "db/edit_bracket.h"
#include "dbbackends/database_settings.h"
#include "import/price_import.h"
#include "media/updates/configuration_update.h"
#include "media/updates/program_updater.h"
#include "media/updates/update_report.h"
#include "search/fulltext_transfer.h"
#include "search/index_build.h"

#include <QScopedValueRollback>
#include <QTemporaryDir>

namespace
{
// One attempt covers download and unpacking together, so a damaged archive is fetched anew as
// well.
constexpr int downloadAttempts = 6;

// Named values of the customer's code that keeps the last update itself, beside the catalogue.
const QString lastUpdateValue = u"LastUpdateNumber"_s;
const QString savesUpdateValue = u"SaveUpdateInDB"_s;

// A type that is not in the table gives the empty set. Such an update adds nothing to
// m_selectedKinds, and ImportContent ends in its default branch with false.
SelectedKinds KindOf(const TVakUpdateItem &update)
{
    static const QHash<QString, SelectedKind> kinds{
        {UpdateTypes::data, ukData},           {UpdateTypes::prices, ukPrices},
        {UpdateTypes::sync, ukSync},           {UpdateTypes::program, ukProgram},
        {UpdateTypes::documents, ukDocuments}, {UpdateTypes::configuration, ukConfiguration}};
    const auto kind = kinds.constFind(update.Typ);
    return kind == kinds.cend() ? SelectedKinds() : *kind;
}

// The numbers and archives of a list come from outside and become names of files that are written and deleted.
void CheckNames(const TVakUpdateItem &update, const QString &archive, const QString &folder)
{
    // Names of nothing but dots and blanks are refused, since they lead to the folder itself or
    // its parent: ".." becomes empty when the dots are removed, while "1.2" becomes "12" and
    // passes.
    const auto isFileName = [](const QString &name) {
        return HasOnlyAllowedFileNameChars(name) && !QString(name).remove(u'.').trimmed().isEmpty();
    };
    // The number names the folder that is emptied before unpacking, so it must not be that of the
    // logs, in whatever case it is written. The archive may have folders in its name; its last
    // part must be a file name, and the whole path must stay inside the import folder.
    if (!isFileName(update.UpdNr) || update.UpdNr.compare(UpdateLogFolder, Qt::CaseInsensitive) == 0 ||
        !isFileName(UniExtractFileName(archive)) || !PathMap::IsInside(folder, folder + u'\\' + archive)) {
        throw CVException(
            WideFormatText(TranslateWideText(u"!!Das Update \"%s\" hat einen ungültigen Namen"_s), {update.UpdNr}));
    }
}

void Unzip(const QString &fileName, const QString &folder, bool withPrograms, RunReport &report)
{
    // Programs are only let through for the kinds that need them; UnpackArchive passes true for
    // program and configuration updates.
    UnpackOptions options{.allowToRun = withPrograms};
    // The smaller limit counts: with 2 GB free and a higher default, unpacking may take 2 GB.
    options.maxTotalSize = std::min(GetFreeSpace(folder), options.maxTotalSize);
    if (ZipArchive::Open(fileName)->ExtractTo(folder, report, options) == 0)
        throw CVException(TranslateWideText(u"!!Das Archiv ist leer"_s));
}
} // namespace

// Shared by all importers and set from outside. While it is empty, RunUpdates shows no reports.
std::function<void(TVakDbs &, const QString &, const QStringList &)> TVakStandardUpdateImporter::ShowReports;

TVakStandardUpdateImporter::TVakStandardUpdateImporter(TVakDbs &database, RunReport &report, TPluginApiWrapper *hooks)
    : m_database(database), m_config(database.GetConfig()), m_hooks(hooks), m_report(report, {}, false)
{
    m_webClient.WithProgressDlg = false;
    m_webClient.OnFileDone = [this](int) { Tell(u"!!Download erfolgreich"_s); };
    m_webClient.OnError = [this](int code, const QString &message) {
        constexpr int firstStatus = 100; // of a web server; smaller codes mean nothing to people
        constexpr int fileError = 2, notFound = 404;
        // Empty means that the file is simply not there, anything else that the transfer failed.
        // FetchUpdateList chooses its message by this, and RunUpdates decides whether a document
        // package is noted as missing: after 404 it is, after 500 it is not, so it counts as a
        // passing problem.
        m_transferProblem = code == fileError || code == notFound ? QString() : message;
        // The code is put in front only when it is one of a web server and the message lacks it:
        // 503 with "Service Unavailable" gets the prefix, "Error 503" does not, and code 7 never
        // does.
        const bool isNamed = code < firstStatus || message.contains(QString::number(code));
        const QString prefix =
            isNamed ? QString() : TranslateWideText(u"!!Fehler-Statuscode: "_s) + QString::number(code) + u' ';
        m_report.Message(prefix + message, mlError);
    };
    // Batch is read when a certificate arrives, not here, so it can still be set after
    // construction.
    m_webClient.OnSSLAuth = [this](const ServerCertificate &certificate) {
        return IsTrusted(certificate, m_config, !Batch);
    };
}

TVakStandardUpdateImporter::~TVakStandardUpdateImporter() = default;

void TVakStandardUpdateImporter::Tell(const QString &markedText, TMessageLogType type)
{
    m_report.Message(TranslateWideText(markedText), type);
}

void TVakStandardUpdateImporter::ForwardMessages(const QStringList &messages, TMessageLogType type)
{
    for (const QString &message : messages)
        m_report.Message(message, type);
}

// Without hooks each value is empty, which callers take as not set.
QString TVakStandardUpdateImporter::GetNamedValue(const QString &name) const
{
    return m_hooks ? m_hooks->GetNamedValue(name) : QString();
}

// The server

void TVakStandardUpdateImporter::Connect()
{
    // The order decides who wins: first the stored connection, then the proxy of the hooks, which
    // replaces all five proxy fields even with empty values, and last the offline folder, which
    // replaces the protocol whatever came before.
    TConnectionConfig &connection = m_webClient.ConnectionConfig;
    connection.LoadFromConfig(m_config, updateConnectionKey, umDownload);
    if (m_hooks && m_hooks->ProvidesUpdateDownload()) {
        ConnectionProxy &proxy = connection.HttpProxy;
        proxy.WithProxy = TextToBool(GetNamedValue(u"ApiUpdateDownloadWithHttpProxy"_s));
        proxy.Host = GetNamedValue(u"ApiUpdateDownloadProxyHost"_s);
        proxy.Port = GetNamedValue(u"ApiUpdateDownloadProxyPort"_s);
        proxy.UserId = GetNamedValue(u"ApiUpdateDownloadProxyUser"_s);
        proxy.Password = GetNamedValue(u"ApiUpdateDownloadProxyPassword"_s);
    }
    if (!OfflineFolder.isEmpty()) {
        connection.Protocol = wpFile;
        connection.FileFolder = OfflineFolder;
    }
}

// What an earlier run has left under that name must not be taken for the file.
bool TVakStandardUpdateImporter::Download(const QString &name, const QString &target)
{
    UniDeleteFile(target);
    // Otherwise the problem of an earlier transfer would be taken for one of this file.
    m_transferProblem.clear();
    m_webClient.ClearJobs();
    m_webClient.DownloadFolder = UniExtractFileDir(target);
    m_webClient.AddJob(name, UniExtractFileName(target));
    // A successful run is not enough; the file must also be there, as the callers open it next.
    return m_webClient.RunJobs(m_report) && IsExistingFile(target);
}

// The list

UpdateListState TVakStandardUpdateImporter::FetchUpdateList()
{
    // The folders set here are also those of RunUpdates, which does not compute them itself.
    m_report.Restart();
    m_importFolder = m_config.GetCatalogUserDirectory() + u"\\Import"_s;
    m_documentFolder = StripTrailingDelimiters(m_config.GetPdfPath());
    UniForceDirectories(m_importFolder);
    m_selectedKinds = {};
    Connect();
    const UpdateListState state = ReadList();
    // Cancelling is asked first, because a cancelled download also ends as NotFetched and would
    // otherwise be reported as a missing list.
    if (state == UpdateListState::NotFetched && m_report.Cancelled())
        Tell(u"!!Abbruch durch Benutzer!"_s);
    else if (state == UpdateListState::NotFetched)
        ShowListMessage(m_transferProblem.isEmpty() ? u"!!Keine Aktualisierung vorhanden!"_s : m_transferProblem);
    else if (state == UpdateListState::WrongFormat)
        ShowListMessage(u"!!Updatedatei hat falsches Format!"_s);
    if (state != UpdateListState::Read)
        return state;
    // All available updates count here, also installed ones. ComputeSelectedKinds narrows this
    // down to the numbers that are chosen.
    for (int i = 0; i < m_updates.Count(); ++i) {
        if (const TVakUpdateItem &update = m_updates.Items(i); update.Verfuegbar)
            m_selectedKinds |= KindOf(update);
    }
    // Synchronisation runs at once when no data, prices or program are available beside it;
    // documents and configuration do not hold it back. RunUpdates skips updates of this type.
    if (m_selectedKinds.testFlag(ukSync) && !(m_selectedKinds & (ukData | ukPrices | ukProgram)))
        RunSyncStep();
    return state;
}

UpdateListState TVakStandardUpdateImporter::ReadList()
{
    m_updates.Clear();
    const QTemporaryDir folder; // other programs of this user may fetch another list at the same time
    if (!folder.isValid())
        throw EFolderCreateError(PathMap::FromNative(QDir::tempPath()));
    m_updates.Folder = PathMap::FromNative(folder.path());
    constexpr int listSeconds = 30; // people wait for it
    // Both limits only hold for the small list. They are restored on leaving, so that the archives
    // downloaded later with the same client get the usual ones.
    const QScopedValueRollback limit(m_webClient.TimeoutSeconds, listSeconds);
    const QScopedValueRollback sizeLimit(m_webClient.MaxSize, maxShortAnswer);
    if (!Download(u"update.txt"_s, m_updates.Folder + u"\\update.txt"_s))
        return UpdateListState::NotFetched;
    // The list must be loaded before this method returns, since the temporary folder is deleted
    // then. AfterListDownload is also called for a list that cannot be read, but not when none was
    // fetched.
    const bool isRead = LoadUpdateList();
    AfterListDownload();
    return isRead ? UpdateListState::Read : UpdateListState::WrongFormat;
}

bool TVakStandardUpdateImporter::LoadUpdateList()
{
    // The state is read together with each list, so that both fit when CompleteList fetches the
    // list again in the middle of a run.
    ReadState();
    try {
        return m_updates.Load();
    } catch (const std::exception &e) {
        m_report.Message(GetExceptionTextW(e), mlError);
        return false;
    }
}

void TVakStandardUpdateImporter::ReadState()
{
    const ConfigCache cache(m_config); // begins with what is in the file
    m_state = ReadUpdateState(m_config);
    // When the customer's code keeps the last update, its number replaces the whole list from the
    // configuration, and m_state then holds just this one.
    if (const QString last = GetNamedValue(lastUpdateValue); !last.isEmpty() && KeepsLastUpdate())
        m_state.installed = {last};
}

void TVakStandardUpdateImporter::ShowListMessage(const QString &markedText)
{
    if (Batch)
        Tell(markedText, mlError);
    else
        ShowErrorMessage(TranslateWideText(markedText));
}

bool TVakStandardUpdateImporter::KeepsLastUpdate() const
{
    return TextToBool(GetNamedValue(savesUpdateValue));
}

// Documents depend on the order of the list: hasData tells whether the nearest update before them
// that is no package is installed. If it is, a package that is not yet installed is offered by
// itself; if it is not, the package is left out here, as WantPackages adds it along with its data.
QStringList TVakStandardUpdateImporter::GetApplicableUpdates()
{
    const QString last = KeepsLastUpdate() ? GetNamedValue(lastUpdateValue) : QString();
    QStringList numbers;
    bool hasData = false; // whose documents follow; they only need to be chosen when it came without them
    for (int i = 0; i < m_updates.Count(); ++i) {
        const TVakUpdateItem &update = m_updates.Items(i);
        const bool isPackage = update.Typ == UpdateTypes::documents;
        if (!isPackage)
            hasData = m_state.Has(update);
        // The numbers are compared as texts, which fits their order as long as they have the same
        // length: "0099" comes before "0100".
        if (m_state.Accepts(update) && (last.isEmpty() || update.UpdNr > last) &&
            (!isPackage || (hasData && !m_state.Has(update))))
            numbers << update.UpdNr;
    }
    return numbers;
}

// Replaces what FetchUpdateList has found. Numbers that are not in the list or not available add
// nothing. Whether ukProgram is among the kinds later decides if installed data sets
// m_dataChanged.
void TVakStandardUpdateImporter::ComputeSelectedKinds(const QStringList &numbers)
{
    m_selectedKinds = {};
    for (const QString &number : numbers) {
        const int index = m_updates.IndexOfUpdNr(number);
        if (index >= 0 && m_updates.Items(index).Verfuegbar)
            m_selectedKinds |= KindOf(m_updates.Items(index));
    }
}

void TVakStandardUpdateImporter::RunSyncStep()
{
    constexpr int syncCommand = 3;
    Tell(u"!!Synchronisation wird gestartet..."_s);
    if (m_hooks)
        m_hooks->ExecuteCommand(syncCommand, 0);
    Tell(u"!!Aktualisierung abgeschlossen"_s);
}

// The run

void TVakStandardUpdateImporter::RunUpdates(const QStringList &numbers)
{
    m_report.Restart();
    Connect();
    // An author brings media up to date that can have other keys than his catalogue.
    const CatalogueFileKey key(PathMap::ToNative(UniExtractFileDir(m_config.GetMainConfigFile())),
                               CatalogueFileKey::ForAll);
    m_needsSearchIndex = false;
    // WantPackages looks for the data updates in m_wanted, so this has to be filled first.
    m_wanted = numbers;
    WantPackages();
    QStringList done;
    bool isComplete = true;
    // The next update is searched anew after each one, as InstallUpdate can reload m_updates and
    // add replaced updates to m_wanted. An index from before would then point to something else.
    int index = FindNextUpdate(m_updates, m_state, m_wanted);
    for (; index >= 0 && isComplete && !m_programUpdateStarted; index = FindNextUpdate(m_updates, m_state, m_wanted)) {
        // A copy, because CompleteList may clear and refill the list while this update is being
        // installed.
        const TVakUpdateItem update = m_updates.Items(index);
        // Taken out before the attempt, so that a failing or skipped update is not found again and
        // the loop comes to an end.
        m_wanted.removeAll(update.UpdNr);
        if (update.Typ == UpdateTypes::sync)
            continue;
        done << update.UpdNr;
        isComplete = InstallUpdate(update);
        if (!isComplete && !m_report.Cancelled() && update.Typ == UpdateTypes::documents) {
            // One that the server lacks must not keep away what follows.
            m_report.Message(WideFormatText(TranslateWideText(u"!!Dem Katalog fehlen weiterhin die Dokumente %s."_s),
                                            {update.UpdNr}),
                             mlWarning);
            // Packages are noted only when the last transfer left no problem behind. After a
            // broken connection the package is not remembered as missing.
            if (m_transferProblem.isEmpty())
                NoteAsMissing(update.UpdNr);
            isComplete = true;
        }
        isComplete = isComplete && !m_report.Cancelled();
    }
    // Built once for all data updates of the run, and also when a later update has failed, since
    // the rows of the earlier ones are already in the database.
    if (m_needsSearchIndex && !m_report.Cancelled())
        BuildSearchIndex();
    if (!isComplete)
        m_report.LogFramed(TranslateWideText(u"!!Abbruch!"_s), mlError);
    else if (ShowReports && !Batch && m_config.Read(Settings::updateReport))
        ShowReportsOf(done);
    // The updater comes last, when index and reports are done. Afterwards the flag tells whether
    // its process was really started.
    if (m_programUpdateStarted)
        m_programUpdateStarted = StartProgramUpdaterProcess(m_config, m_report);
}

// It can still be chosen and comes with the next update, but nobody is told of it at each start.
void TVakStandardUpdateImporter::NoteAsMissing(const QString &number)
{
    QStringList missing = m_config.Read(Settings::missingPackages);
    // A number is stored once, and a write-protected configuration is left alone, so the run goes
    // on without the note.
    if (missing.contains(number) || m_config.IsReadOnly(false))
        return;
    m_config.Write(Settings::missingPackages, missing << number);
}

// The updates are installed, whatever happens to their reports.
void TVakStandardUpdateImporter::ShowReportsOf(const QStringList &numbers)
{
    try {
        ShowReports(m_database, m_importFolder, numbers);
    } catch (const std::exception &e) {
        m_report.Message(GetExceptionTextW(e), mlWarning);
    }
}

// Documents come with their data. Those that the server lacked before can be there by now.
void TVakStandardUpdateImporter::WantPackages()
{
    const QStringList missing = m_config.Read(Settings::missingPackages);
    for (int i = 0; i < m_updates.Count(); ++i) {
        const TVakUpdateItem &update = m_updates.Items(i);
        // The number of a package is that of its data with two more characters: "0100-1" without
        // the last two is "0100", so choosing 0100 brings it along. A number that was chosen
        // anyway can get in twice; RunUpdates removes both at once.
        if (update.Typ == UpdateTypes::documents &&
            (m_wanted.contains(update.UpdNr.chopped(2)) || missing.contains(update.UpdNr)))
            m_wanted << update.UpdNr;
    }
}

bool TVakStandardUpdateImporter::InstallUpdate(TVakUpdateItem update)
{
    if (OnUpdateStarted)
        OnUpdateStarted(update.UpdNr);
    // Exceptions end here as a message and false, so that OnUpdateFinished follows each
    // OnUpdateStarted. For all but documents, false ends the run.
    bool isInstalled = false;
    try {
        const QString name = update.GetZipFileName().replace(u'/', u'\\');
        CheckNames(update, name, m_importFolder);
        // The updater gets the rights to write it; nobody else could record the update.
        if (update.Typ != UpdateTypes::program && m_config.IsReadOnly(false))
            throw CVException(TranslateWideText(u"!!Die Projekt-Konfigurationsdatei ist scheibgeschützt!"_s));
        // This lock protects the archive and the unpacked folder, which have the same names in
        // each program of this user. ImportInTurn takes the one of the catalogue while this is
        // held; keep that order, or two programs could wait for each other.
        const auto folderTurn = WaitForTurn(m_importFolder + u"\\update"_s); // all programs of this user have it
        // Asked after the wait, because the program that held the lock may have installed this
        // very update.
        isInstalled = folderTurn && (IsInstalledMeanwhile(update) || FetchAndImport(update, name));
    } catch (const std::exception &e) {
        m_report.Message(GetExceptionTextW(e), mlError);
    }
    if (OnUpdateFinished)
        OnUpdateFinished(update.UpdNr);
    return isInstalled;
}

// What was unpacked goes afterwards, but for the report of the changes: the user can still look at it.
bool TVakStandardUpdateImporter::FetchAndImport(const TVakUpdateItem &update, const QString &name)
{
    const QString archive = m_importFolder + u'\\' + UniExtractFileName(name);
    const QString folder = m_importFolder + u'\\' + update.UpdNr;
    bool isInstalled = false;
    const auto tidyUp = qScopeGuard([&] {
        UniDeleteFile(archive);
        DeleteUnpackedFolder(folder, isInstalled);
    });
    // The result has to be in the variable before the method returns: the guard reads it to decide
    // whether the reports stay or the whole folder goes.
    isInstalled = DownloadAndUnpack(update, archive, folder) && ImportInTurn(update, folder);
    return isInstalled;
}

bool TVakStandardUpdateImporter::DownloadAndUnpack(const TVakUpdateItem &update, const QString &archive,
                                                   const QString &folder)
{
    for (int attempt = 1; !m_report.Cancelled(); ++attempt) {
        if (FetchArchive(update, archive, folder)) {
            Tell(u"!!Datei erfolgreich heruntergeladen und entpackt"_s);
            return true;
        }
        // Attempts 1 to 5 announce a repetition; the sixth, or a cancelled one, goes straight to
        // the final message.
        if (attempt == downloadAttempts || m_report.Cancelled())
            break;
        Tell(u"!!Fehler beim Download und Entpacken der ZIP-Datei. Der Vorgang wird wiederholt."_s, mlError);
    }
    Tell(u"!!Datei konnte nicht heruntergeladen und entpackt werden."_s, mlError);
    return false;
}

bool TVakStandardUpdateImporter::FetchArchive(const TVakUpdateItem &update, const QString &archive,
                                              const QString &folder)
{
    const QString &name = update.Zipdatei;
    m_report.Message(WideFormatText(TranslateWideText(u"!!Download von \"%s\" gestartet"_s), {name}));
    if (!Download(name, archive))
        return false;
    // Remembered before the deletion, only for the choice of the message. The folder is emptied so
    // that files of an earlier attempt are not imported with the new ones.
    const bool isOld = UniDirectoryExists(folder);
    DeleteDirectory(folder, true);
    const bool isMade = UniForceDirectories(folder);
    const QString message = !isMade ? u"!!Verzeichnis %s konnte nicht angelegt werden"_s
                            : isOld ? u"!!Inhalt von Verzeichnis %s wurde gelöscht"_s
                                    : u"!!Verzeichnis %s angelegt"_s;
    m_report.Message(WideFormatText(TranslateWideText(message), {PathMap::ToNative(folder)}),
                     isMade ? mlNormal : mlError);
    if (!isMade)
        return false;
    return UnpackArchive(update, archive, folder);
}

bool TVakStandardUpdateImporter::UnpackArchive(const TVakUpdateItem &update, const QString &archive,
                                               const QString &folder)
{
    const WaitCursor cursor;
    Tell(u"!!Dateien werden entpackt"_s);
    QStringList messages;
    // The hooks see the archive before anything is unpacked. A refusal counts as a failed attempt,
    // so the archive is downloaded again until the attempts are used up.
    const bool isAccepted = !m_hooks || m_hooks->BeforeUpdateImport(archive, messages);
    ForwardMessages(messages, mlError);
    if (!isAccepted)
        return false;
    // Errors become false instead of leaving the method, so that DownloadAndUnpack can try again
    // with a new download.
    try {
        // Prices also come as the table itself.
        if (update.Typ == UpdateTypes::prices && UpperCaseText(UniExtractFileExt(archive)) != ".ZIP"_L1)
            CopyFileWithProgress(archive, folder, m_report);
        else
            Unzip(archive, folder, bool(KindOf(update) & (ukProgram | ukConfiguration)), m_report);
    } catch (const std::exception &e) {
        m_report.Message(WideFormatText(TranslateWideText(u"!!Fehler beim Entpacken: %s"_s), {GetExceptionTextW(e)}),
                         mlError);
        return false;
    }
    m_report.Message(WideFormatText(TranslateWideText(u"!!Archiv %s entpackt!"_s), {UniExtractFileName(archive)}));
    return true;
}

// Null when the run is cancelled.
std::unique_ptr<FileLock> TVakStandardUpdateImporter::WaitForTurn(const QString &file)
{
    constexpr int unattendedMs = 3'600'000; // a window of the other program may wait for an answer
    std::unique_ptr<FileLock> turn = FileLock::TryLock(file, FileLock::Exclusive);
    if (turn)
        return turn;
    const QString isBusy = TranslateWideText(u"!!Ein anderes Programm installiert gerade Updates in diesem Katalog."_s);
    m_report.Message(isBusy);
    // Cancelling ends the wait too; turn is still null then, and this is what the callers get.
    const auto tryAgain = [&] {
        turn = FileLock::TryLock(file, FileLock::Exclusive);
        return turn || m_report.Cancelled();
    };
    // Unattended runs give up after 3,600,000 ms, which is one hour. The exception is caught in
    // InstallUpdate and ends the run there.
    if (!AppLoop::WaitUntil(tryAgain, Batch ? unattendedMs : -1))
        throw CVException(isBusy);
    return turn;
}

// Several can use a catalogue. One that was chosen long ago must not undo what others have installed since.
bool TVakStandardUpdateImporter::IsInstalledMeanwhile(const TVakUpdateItem &update)
{
    // Read again from the file, as m_state may be as old as the list.
    ReadState();
    if (!m_state.Has(update))
        return false;
    Tell(u"!!Ein anderes Programm hat dieses Update inzwischen installiert."_s);
    // The data has changed for this program too, though another one has written it.
    m_dataChanged |= !m_selectedKinds.testFlag(ukProgram);
    return true;
}

// Lists of former versions only tell the day of an update. On that of the medium its files tell more.
bool TVakStandardUpdateImporter::CameWithMedium(const TVakUpdateItem &update, const QString &folder)
{
    if (!update.ContentTime.isEmpty() || !(KindOf(update) & (ukData | ukProgram | ukConfiguration)))
        return false;
    QStringList files;
    FindFilesToList(files, folder, u"*.*"_s, true, true);
    QDateTime built;
    // The newest file stands for the whole update. Without files the time stays invalid and the
    // update is imported. A time equal to that of the medium counts as contained, a later one does
    // not.
    for (const QString &file : std::as_const(files))
        built = std::max(built, QFileInfo(PathMap::ToNative(file)).lastModified());
    if (!built.isValid() || ContentTime::Of(built) > m_state.contentTime.value(update.Typ))
        return false;
    // The beginning of the number finds the update itself and its packages: "0100" matches "0100"
    // and "0100-1". ImportInTurn therefore records nothing more in this case.
    for (int i = 0; i < m_updates.Count(); ++i) { // with its documents
        if (const QString number = m_updates.Items(i).UpdNr; number.startsWith(update.UpdNr))
            RecordInstalledUpdate(number);
    }
    return true;
}

// Others can have installed updates since that this list does not know yet. They must come behind this one.
void TVakStandardUpdateImporter::CompleteList()
{
    // Only whole numbers are looked up; installed entries of another form do not cause a new
    // download.
    const bool isComplete = std::ranges::all_of(m_state.installed, [this](const QString &number) {
        return !IsIntegerText(number) || m_updates.IndexOfUpdNr(number) >= 0;
    });
    // This replaces m_updates and m_state. ForgetReplacedUpdates needs the complete list to find
    // all updates that are newer than the one to be installed.
    if (!isComplete && ReadList() != UpdateListState::Read)
        throw CVException(TranslateWideText(u"!!Updatedatei hat falsches Format!"_s));
}

// Who has left out an update and installs it later would keep its data in place of newer ones. These have to come once
// more, and leave the list before that, so that they are offered again when the run breaks off.
void TVakStandardUpdateImporter::ForgetReplacedUpdates(const TVakUpdateItem &update)
{
    const QStringList numbers = FindReplacedUpdates(m_updates, m_state, update);
    if (numbers.isEmpty())
        return;
    // If 12 is installed and 11 is added later, 12 leaves the stored list here and joins m_wanted,
    // from which RunUpdates takes it after 11.
    m_state.installed.removeIf([&](const QString &number) { return numbers.contains(number); });
    WriteUpdateList(m_config, m_state.installed);
    m_wanted += numbers;
    m_report.Message(WideFormatText(TranslateWideText(u"!!Danach kommen neuere Updates noch einmal: %s"_s),
                                    {numbers.join(u", "_s)}));
}

bool TVakStandardUpdateImporter::ImportInTurn(const TVakUpdateItem &update, const QString &folder)
{
    // Beside the configuration file, so it also stops other users of this catalogue, whose import
    // folders differ. It is held until the import is recorded.
    const auto turn = WaitForTurn(m_config.GetMainConfigFile() + u".update"_s);
    if (!turn)
        return false;
    // Asked a second time, since another user can have installed it during the download; the first
    // check was only protected against programs of the same user.
    if (IsInstalledMeanwhile(update))
        return true;
    // Has to come before ForgetReplacedUpdates: an update that the medium already contains must
    // not take newer ones out of the list.
    if (CameWithMedium(update, folder)) {
        Tell(u"!!Der Katalog enthält dieses Update bereits."_s);
        return true;
    }
    CompleteList();
    ForgetReplacedUpdates(update);
    return ImportUpdate(update, folder);
}

bool TVakStandardUpdateImporter::ImportUpdate(const TVakUpdateItem &update, const QString &folder)
{
    using Hook = bool (TPluginApiWrapper::*)(const QString &, QStringList &);
    // The answer of a hook only sets the level of its messages; it does not stop the import.
    const auto tellHooks = [&](Hook hook) {
        if (!m_hooks)
            return;
        QStringList messages;
        const bool isGood = (m_hooks->*hook)(folder, messages);
        ForwardMessages(messages, isGood ? mlNormal : mlWarning);
    };
    // Called with the files unpacked but nothing imported yet, whatever the name says.
    // AfterUpdateFinished follows only when the import has succeeded.
    tellHooks(&TPluginApiWrapper::AfterUpdateImport);
    if (!ImportContent(update, folder))
        return false;
    // The program that replaces the files records the update when it has done so.
    if (!m_programUpdateStarted)
        RecordInstalledUpdate(update.UpdNr);
    tellHooks(&TPluginApiWrapper::AfterUpdateFinished);
    return true;
}

bool TVakStandardUpdateImporter::ImportContent(const TVakUpdateItem &update, const QString &folder)
{
    // Collects the places that this update will write to. They are checked before the switch, so
    // that an exception comes while the catalogue is still unchanged.
    QStringList written;
    if (KindOf(update) & (ukData | ukPrices | ukConfiguration) && HasOwnData(m_config))
        written << m_config.Read(Settings::h2DataFolder) << m_config.GetLocalDataBaseFolder();
    if (KindOf(update) == ukData)
        written << m_config.Read(Settings::fulltextFolder);
    if (KindOf(update) & (ukData | ukDocuments) && UniDirectoryExists(folder + u"\\Doku"_s))
        written << m_documentFolder;
    CheckPlacesOfUpdates(m_config, written);
    // KindOf gives one kind or none, so comparing with single values is enough.
    switch (KindOf(update)) {
    case ukData:
        return ImportDataUpdate(folder);
    case ukPrices:
        return ImportPriceUpdate(folder, update.ExtCols.value(0));
    case ukProgram:
        return ImportProgramUpdate(update, folder);
    case ukConfiguration:
        return UpdateConfiguration(m_config, folder, Batch, m_report);
    case ukDocuments:
        return ImportDocumentPackage(update, folder);
    default:
        return false;
    }
}

void TVakStandardUpdateImporter::RecordInstalledUpdate(const QString &number)
{
    QStringList installed = m_state.installed;
    if (!installed.contains(number)) {
        installed << number;
        // The value can only be "1" when there are hooks, as GetNamedValue is empty without them;
        // hence no check of m_hooks. The customer's code then keeps the number, and the stored
        // list shrinks to it.
        if (GetNamedValue(savesUpdateValue) == "1"_L1) {
            m_hooks->SetNamedValue(lastUpdateValue, number);
            installed = {number};
        }
    }
    WriteUpdateList(m_config, installed);
    // Set after writing, so that m_state does not claim an update whose recording has thrown.
    m_state.installed = installed;
}

void TVakStandardUpdateImporter::DeleteUnpackedFolder(const QString &folder, bool keepReport)
{
    // Without reports, or after a failed import, the whole folder goes. Otherwise only report
    // files directly in it stay; subfolders are deleted.
    const QStringList kept = keepReport ? ListReportFiles(folder) : QStringList();
    if (kept.isEmpty()) {
        DeleteDirectory(folder, true);
        return;
    }
    EnumerateDirectory(folder + u'\\', u"*.*"_s, [&](const QString &, const QFileInfo &entry) {
        const QString path = folder + u'\\' + entry.fileName();
        if (entry.isDir())
            DeleteDirectory(path, true);
        else if (!kept.contains(entry.fileName(), Qt::CaseInsensitive))
            UniDeleteFile(path);
        return true;
    });
    // The list of reports tells by it when the update was installed.
    SetFileAgeByName(folder + u'\\' + updateReportFile, DosDateTime(QDateTime::currentDateTime()));
}

// A failure is only reported. The updates stay installed and recorded, and the run does not count
// as broken off because of it. The step uses the same callbacks as an update, with searchIndexStep
// in place of a number.
void TVakStandardUpdateImporter::BuildSearchIndex()
{
    if (OnUpdateStarted)
        OnUpdateStarted(searchIndexStep);
    Tell(u"!!Suchindex erzeugen..."_s);
    try {
        if (CreateSearchIndexes(m_database, false, ibAlways, m_report))
            Tell(u"!!Suchindex wurde erzeugt"_s);
        else
            Tell(u"!!Suchindex wurde nicht erzeugt"_s, mlError);
    } catch (const std::exception &e) {
        m_report.Message(
            WideFormatText(TranslateWideText(u"!!Fehler bei der Indexerstellung: %s"_s), {GetExceptionTextW(e)}),
            mlError);
    }
    if (OnUpdateFinished)
        OnUpdateFinished(searchIndexStep);
}

// What the updates bring

bool TVakStandardUpdateImporter::ImportDataUpdate(const QString &folder)
{
    const WaitCursor cursor;
    Tell(u"!!Starte Import!"_s);
    try {
        if (!m_database.TableExists(RowTable))
            throw CVException(TranslateWideText(u"!!Die Datenbank des Katalogs fehlt oder ist leer."_s));
        if (!ImportTables(folder))
            return false;
        // The update brings the author's configuration along; it is read here only for the prices
        // chosen in it.
        TVakConfigExe author;
        author.SetMainConfigFile(folder + u"\\update.cvk"_s, false);
        OfferStoredPrices(m_database, m_report, ReadChosenPrices(author));
        // These rows stay, also when the update has to be repeated for its texts.
        m_dataChanged |= !m_selectedKinds.testFlag(ukProgram);
        // Added to the former value, so that a later update cannot cancel the index that an
        // earlier one needs.
        m_needsSearchIndex |= IsSearchIndexAutoInvalidate(m_config);
        TVakMergeLuceneWorker texts;
        texts.TargetPath = m_config.Read(Settings::fulltextFolder);
        texts.SourcePath = folder + u"\\Lucene"_s;
        texts.Password = m_config.ReadEncryptedString(Settings::fulltextPasswordKey);
        texts.External = m_config.Read(Settings::fulltextOwnProcess);
        // The texts are merged after the tables have been committed. If this fails, the update is
        // not recorded and comes again as a whole, tables included.
        if (texts.Run(m_report))
            return true;
        Tell(u"!!Fehler beim Datenupdate"_s, mlError);
    } catch (const std::exception &e) {
        m_report.Message(WideFormatText(TranslateWideText(u"!!Fehler beim Datenupdate: %s"_s), {GetExceptionTextW(e)}),
                         mlError);
    }
    return false;
}

// All tables or none. False when the run was cancelled.
bool TVakStandardUpdateImporter::ImportTables(const QString &folder)
{
    const auto description = m_config.GetDataBaseDescription();
    const QString password = ReadDatabasePassword(m_database);
    // Declared before the transaction and so destroyed after it: an import that breaks off is
    // rolled back while bulk writing is still on.
    const BulkWriting bulk(m_database, true);
    DbTransaction transaction(m_database);
    // With the rows that it was made of.
    InvalidateSearchIndexes(m_database);
    const int count = description->TableCount();
    for (int i = 0; i < count; ++i) {
        const QString table = description->GetTable(i).name;
        // Others of the catalogue have them. This one can have got price lists.
        if (table == "PREISE"_L1 && !m_config.Read(Settings::mediumHasPrices) &&
            m_database.GetTableRecordCount(table) == 0)
            continue;
        // Media that begin with the parts lists are without it. Some rows would hide the rest of the catalogue.
        if (table == StructureTable && !HasStrukturRootNodes(m_config) && !m_config.GetPelmarIstRunning())
            continue;
        const auto importer = CreateTableImporter(password);
        // Leaving here skips the commit, which undoes the tables imported so far as well as the
        // invalidated indexes.
        if (!importer->Import(table, folder) || m_report.Cancelled())
            return false;
        // Skipped tables report nothing, so the progress can jump: with 20 tables and the fifth
        // left out, 4 of 20 is followed by 6 of 20.
        if (OnOverallProgress)
            OnOverallProgress(i + 1, count);
    }
    transaction.Commit();
    return true;
}

std::unique_ptr<TImportXMLToTable> TVakStandardUpdateImporter::CreateTableImporter(const QString &password)
{
    return std::make_unique<TImportXMLToTable>(m_database, password, m_report);
}

bool TVakStandardUpdateImporter::ImportPriceUpdate(const QString &folder, const QString &format)
{
    // The first file found is taken as the price list; an empty folder is a failure.
    const QStringList files = ListFilesInDirectory(folder);
    if (files.isEmpty()) {
        Tell(u"!!Fehler beim Preisupdate"_s, mlError);
        return false;
    }
    KeptMessages kept(m_report, true);
    const bool isStored = RunPriceImport(m_database, files.first(), format, m_importFolder + u"\\price.log"_s, kept);
    // The prefix has four characters: "[E] Row 7" becomes "Row 7", while a text without a bracket
    // in front stays whole.
    for (const QString &problem : kept.Take())
        m_report.Message(problem.mid(problem.startsWith(u'[') ? 4 : 0), mlWarning); // without the "[E] " of that log
    Tell(isStored ? u"!!Preisupdate erfolgreich"_s : u"!!Fehler beim Preisupdate"_s, isStored ? mlNormal : mlError);
    m_dataChanged |= isStored && !m_selectedKinds.testFlag(ukProgram);
    return isStored;
}

bool TVakStandardUpdateImporter::ImportProgramUpdate(const TVakUpdateItem &update, const QString &folder)
{
    // Copied files are complete at once, so ImportUpdate records the update itself. Otherwise they
    // are only prepared, and the flag leaves the recording to the updater and ends the loop of
    // RunUpdates. It is set after the preparation, so that an exception there does not lead to a
    // start.
    if (m_config.GetPelmarIstRunning()) {
        CopyProgramFiles(m_config, folder, m_report);
    } else {
        PrepareProgramUpdater(m_config, folder, update.UpdNr, m_report);
        m_programUpdateStarted = true;
    }
    return true;
}
