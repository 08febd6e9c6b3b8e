/*
 * Makes a medium with its viewers, configuration, documents, data and converted drawings. ExportCD
 * turns exceptions into messages and logs the outcome, RunSteps checks the order and locks the
 * target, and MakeBeside lets MakeParts build everything in a separate folder that is exchanged
 * for the former medium at the end. During that time m_order.targetFolder names the new folder,
 * while m_folder stays the final one. The steps share the medium's configuration through its file,
 * which each opens anew, so one must have finished writing before the next begins. Their order is
 * fixed, as later steps work on what earlier ones left.
 */
#include "media/cd/media_creator.h"

#include "catalogprint/orders/order_tables.h"

#include "base/ciphers.h"
#include "base/file_system.h"
#include "base/installation_keys.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/text_files.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "config/medium_files.h"
#include "config/medium_identity.h"
#include "config/program_settings.h"
#include "config/user_folder.h"
#include "config/viewer_programs.h"
#include "db/content_time.h"
#include "db/edit_bracket.h"
#include "dbbackends/database_settings.h"
#include "import/price_import.h"
#include "media/cd/media_config.h"
#include "media/cd/media_content.h"
#include "media/cd/medium_folder.h"
#include "media/cd/tablet_viewer.h"
#include "search/fulltext_transfer.h"
#include "search/index_build.h"

namespace
{
const QString mediumData = u"\\Data"_s;

void ShowStep(RunReport &report, const QString &text, const QString &title)
{
    report.Message(TranslateWideText(text));
    UserInteraction::Current().ShowMinimizedTitle(TranslateWideText(title));
}

// A folder that does not exist counts as deleted.
bool DeleteFolder(const QString &folder)
{
    return !UniDirectoryExists(folder) || DeleteDirectoryTree(folder, true) == 0;
}

// The configuration of a medium that is there, or begins empty.
class MediaConfig : public TVakConfigExe
{
public:
    explicit MediaConfig(const QString &fileName) { SetMainConfigFile(fileName, true); }
};

// All media of a catalogue have the same, whoever makes them, and so take the same updates. The first one stays.
QByteArray GetFileKey(TVakDbs &source)
{
    const QString name = u"MediaFileKey"_s;
    if (const QString key = source.ReadKeyValue(name); !key.isEmpty())
        return QByteArray::fromHex(key.toLatin1());
    // Offers the key of this installation to the catalogue. The insertion may fail, so its success
    // is not what counts: the value is read again below. If somebody else was first, theirs is
    // used, and if nothing could be stored, this one serves for the medium.
    const QByteArray own = InstallationKeys::Instance().Get(InstallationKeys::FileKey);
    try {
        source.InsertRecord(u"KEYVALUE"_s, {{u"KV_KEY"_s, name}, {u"KV_VALUE"_s, QString::fromLatin1(own.toHex())}},
                            nullptr);
    } catch (const std::exception &) { // somebody else was first, or this author may only read
    }
    const QString stored = source.ReadKeyValue(name);
    return stored.isEmpty() ? own : QByteArray::fromHex(stored.toLatin1());
}

// The whole catalogue, as long as none is chosen.
QString GetPartOfReference(TVakConfig &config, const QString &variant)
{
    // The setting that names the reference is read in the variant of the medium, while the
    // reference itself is a configuration of its own.
    const QScopedValueRollback readVariant(config.ReadVariant, variant);
    TVakConfigExe reference;
    const QString file = config.Read(Settings::updateReference);
    // A file that is there but cannot be opened as a configuration is treated like no reference.
    const bool isThere = IsExistingFile(file) && reference.SetMainConfigFile(file, false);
    return isThere ? GetCataloguePart(reference) : u"0"_s;
}
} // namespace

void DeleteFormerConfiguration(const QString &folder)
{
    DeleteFileQuiet(folder + "\\Vak.~cvk"_L1);
}

// m_folder is taken once and stays the final place, whereas the folder in m_order changes while
// the medium is made. The log needs m_config, which must therefore be initialised before m_report.
TVakStandardCDCreator::TVakStandardCDCreator(const MediaOrder &order, TVakDbs &source, RunReport &report,
                                             TPluginApiWrapper *wrapper)
    : m_order(order), m_folder(order.targetFolder), m_source(source), m_config(source.GetConfig()), m_wrapper(wrapper),
      m_report(report, order.log, m_config.GetTimeStampLogFile())
{
}

// The run

bool TVakStandardCDCreator::ExportCD()
{
    const auto restoreTitle = qScopeGuard([] { UserInteraction::Current().ShowMinimizedTitle({}); });
    bool isComplete = false;
    // Every exception of the steps ends here as an error in the log, so that LogOutcome runs in
    // each case and can tell what has become of the former medium.
    try {
        isComplete = RunSteps();
    } catch (const std::exception &e) {
        m_report.Message(GetExceptionTextW(e), mlError);
    }
    LogOutcome(isComplete);
    return isComplete;
}

bool TVakStandardCDCreator::RunSteps()
{
    // Asked before anything is written or deleted, because LogOutcome needs to know what was there
    // at the beginning.
    m_hasFormerMedium = IsMedium(m_order.targetFolder);
    if (const QString problem = FindFolderProblem(m_order, m_config); !problem.isEmpty()) {
        m_report.Message(problem, mlError);
        return false;
    }
    const TMakeCDExportTypesDef &type = m_order.GetType();
    // These checks come before the folder is made and the former medium touched, so an order that
    // fails here leaves the target as it was. The first failure ends the chain.
    if (!CheckContent(m_order, m_source, m_source.GetFilter(), m_report) ||
        (type.hasCDViewer && !CheckViewer(m_order.cdViewer)) ||
        (type.hasTabletViewer && !CheckViewer(m_order.tabletViewer)))
        return false;
    QStringList differences;
    // Differences are reported as errors but do not stop the run.
    m_source.CheckDatabaseStructure(&differences, false, m_report);
    for (const QString &difference : std::as_const(differences))
        m_report.Message(difference, mlError);

    const QString &folder = m_order.targetFolder;
    if (!UniForceDirectories(folder)) {
        m_report.Message(WideFormatText(TranslateWideText(u"!!Verzeichnis %s konnte nicht angelegt werden"_s),
                                        {PathMap::ToNative(folder)}),
                         mlError);
        return false;
    }
    const QString note = GetUnfinishedNote(folder);
    // The lock is held until this function returns and keeps a second run out of the same folder.
    const auto turn = FileLock::TryLock(note, FileLock::Exclusive);
    if (!turn) {
        m_report.Message(
            TranslateWideText(u"!!Ein anderes Programm erstellt gerade ein Medium in diesem Verzeichnis"_s), mlError);
        return false;
    }
    // Declared after the lock, so it runs before the lock is released.
    const auto tidyUp = qScopeGuard([&] { FileLock::DeleteCompanion(note); });
    // Taken before any data are read. A change that somebody makes during the copying is thus not
    // taken for one that the medium surely has.
    m_begin = ContentTime::Next(m_source);
    // Otherwise the former medium stays until the new one is whole, which needs room for both.
    // What an interrupted run left is not worth keeping.
    if (m_order.deletesFormer || IsMediumUnfinished(folder))
        NewMedium::DeleteFormer(folder, ListMediumParts(m_order));
    return MakeBeside();
}

bool TVakStandardCDCreator::MakeParts()
{
    // The viewers come first, then the configuration, which the tablet viewer, the documents and
    // the database need. The drawings are converted last, by the viewer that now lies in the
    // medium. Cancelling is asked after each step, so it also counts if the last one succeeded.
    for (const auto step : {&TVakStandardCDCreator::CopyViewerFiles, &TVakStandardCDCreator::CopyConfiguration,
                            &TVakStandardCDCreator::PrepareTabletViewer, &TVakStandardCDCreator::CopyUserDocumentation,
                            &TVakStandardCDCreator::CreateDatabase, &TVakStandardCDCreator::ConvertDrawings}) {
        if (!(this->*step)() || m_report.Cancelled())
            return false;
    }
    return true;
}

bool TVakStandardCDCreator::MakeBeside()
{
    // Must be a copy: the member that it comes from changes below.
    const QString folder = m_order.targetFolder;
    NewMedium medium(folder);
    // Not all who write into it can say why they failed.
    const auto look = qScopeGuard([&] {
        constexpr qint64 nearlyNothing = 1 << 20;
        m_hadNoRoom = GetFreeSpace(medium.GetFolder()) < nearlyNothing;
    });
    // From here on all steps write to the new folder without knowing it. The order gets its folder
    // back when this function ends, before LogOutcome names it.
    const QScopedValueRollback place(m_order.targetFolder, medium.GetFolder());
    if (!MakeParts())
        return false;
    QStringList parts = ListMediumParts(m_order) << u"\\Vak.cvk"_s; // which can be protected from its users
    // The new medium has no splash.jpg then, but the former one may, and it has to be among the
    // parts to be exchanged.
    if (IsExistingFile(medium.GetFolder() + "\\splash.png"_L1))     // see PrepareTabletViewer
        parts << u"\\splash.jpg"_s;
    // Up to here a former medium that was not deleted at the start is still complete, so a failed
    // or cancelled step does it no harm.
    if (!medium.Exchange(parts, m_report))
        return false;
    DeleteFormerConfiguration(folder);
    for (const auto &[name, newName] : medium.GetRenamed())
        m_report.Message(WideFormatText(TranslateWideText(u"!!%s gehörte zu keinem Medium und heißt jetzt %s"_s),
                                        {PathMap::ToNative(name), UniExtractFileName(newName)}),
                         mlWarning);
    return true;
}

// True when the disk was full beside a former medium that is still whole, so that deleting it
// first could help. m_hadNoRoom covers writers that fail without giving the reason.
bool TVakStandardCDCreator::NeedsRoomOfFormer() const
{
    return m_hasFormerMedium && (m_hadNoRoom || m_report.WasDiskFull()) && !IsMediumUnfinished(m_folder);
}

void TVakStandardCDCreator::LogOutcome(bool isComplete)
{
    const QString stars(54, u'*');
    const int errors = GetErrorCount();
    const int warnings = GetWarningCount();
    m_report.Message(stars);
    // Counts come before success: a complete medium with one warning is logged as finished with 0
    // errors and 1 warning, not as successful.
    if (errors > 0 || warnings > 0)
        m_report.Message(WideFormatText(TranslateWideText(u"!!Publizieren Katalog wurde mit %d Fehlern und %d "
                                                          "Warnungen beendet"_s),
                                        {errors, warnings}),
                         mlNormal, true);
    else if (isComplete)
        m_report.Message(TranslateWideText(u"!!Publizieren Katalog war erfolgreich"_s), mlNormal, true);
    else
        m_report.Message(TranslateWideText(u"!!Publizieren Katalog mit Fehlern beendet"_s));
    // Tells one thing at most: where the data lie, that the folder holds an unfinished medium, or
    // that there was no room beside the former one.
    if (isComplete)
        m_report.Message(TranslateWideText(u"!!Die Daten liegen im Verzeichnis:"_s) + u' ' +
                         PathMap::ToNative(m_order.targetFolder));
    else if (IsMediumUnfinished(m_order.targetFolder))
        m_report.Message(GetUnfinishedText());
    else if (NeedsRoomOfFormer())
        m_report.Message(
            TranslateWideText(u"!!Auf dem Datenträger ist kein Platz für das neue Medium neben dem bisherigen."_s));
    // An unfinished medium can no longer be the former one, so the promise is made just when it is
    // still whole.
    if (!isComplete && m_hasFormerMedium && !IsMediumUnfinished(m_order.targetFolder))
        m_report.Message(TranslateWideText(u"!!Das bisherige Medium bleibt, wie es war."_s));
    if (isComplete && m_order.GetType().copiesData && m_order.GetType().hasCDViewer)
        m_report.Message(TranslateWideText(u"!!Was Benutzer in diesem Medium eintragen, kommt in dieses Verzeichnis. "
                                           "Löschen Sie es, bevor Sie das Medium an andere weitergeben:"_s) +
                         u' ' + PathMap::ToNative(m_order.targetFolder + UserFolder::sharedEntries));
    // Start.txt is there but the package with the program is not, so the users are told where it
    // should have come from: the folder of the chosen viewer.
    if (isComplete && IsExistingFile(m_order.targetFolder + "\\Start.txt"_L1) &&
        !IsExistingFile(m_order.targetFolder + programPackage))
        m_report.Message(TranslateWideText(u"!!Wer das Programm noch nicht hat, kann dieses Medium nicht öffnen, denn "
                                           "neben dem Viewer fehlt:"_s) +
                         u' ' + PathMap::ToNative(UniExtractFileDir(m_order.cdViewer) + programPackage));
    m_report.Message(stars);
}

// The viewers

bool TVakStandardCDCreator::CheckViewer(const QString &program)
{
    if (!IsExistingFile(program)) {
        m_report.Message(TranslateWideText(u"!!Viewer nicht im angegebenen Verzeichnis gefunden!"_s), mlError);
        m_report.Message(TranslateWideText(u"!!Bitte überprüfen Sie Ihre Angaben im Viewerverzeichnis"_s));
        return false;
    }
    // The order can come from a project file that somebody else has written. Its programs are
    // accepted if they were chosen on this computer; otherwise the message shows where the path
    // really leads after following links.
    if (IsChosenPath(program))
        return true;
    m_report.Message(
        WideFormatText(TranslateWideText(u"!!Die Projektdatei nennt den Viewer %s, aber Sie haben ihn auf diesem "
                                         "Computer noch nicht selbst gewählt. Bestätigen Sie ihn einmal in \"Katalog "
                                         "erstellen...\", auf der Seite \"Pfade auswählen...\"."_s),
                       {PathMap::FollowLinks(program)}),
        mlError);
    return false;
}

bool TVakStandardCDCreator::CopyViewerFiles()
{
    const TMakeCDExportTypesDef &type = m_order.GetType();
    // A viewer can be taken from another medium, with which its users work.
    const QStringList always = {u"thumbs.db"_s, u"pspspbrwsw.jbf"_s, UserFolder::sharedEntries.sliced(1)};
    QStringList installer;
    // A medium that works on the catalogue's own data is not installed, so these files stay
    // behind.
    if (!type.copiesData)
        installer = {u"Install.exe"_s,   u"Install_lang_*.dll"_s, u"CvUninstall.exe"_s,
                     u"TS_Update.exe"_s, u"AutoStart.exe"_s,      u"AUTORUN.INF"_s,
                     u"SetupIcon.ico"_s, u"Backuplist.txt"_s,     u"Blacklist.txt"_s};
    // A viewer that the type does not have counts as copied. If the first one fails, the second is
    // not tried.
    return (!type.hasCDViewer ||
            CopyViewer(m_order.cdViewer, always + installer, u"!!Viewerdateien werden kopiert"_s)) &&
           (!type.hasTabletViewer ||
            CopyViewer(m_order.tabletViewer, always, u"!!Tablet Viewerdateien werden kopiert"_s));
}

bool TVakStandardCDCreator::CopyViewer(const QString &program, QStringList exclusions, const QString &startText)
{
    // Checked again right before copying, as RunSteps did it earlier and the file can have gone
    // since.
    if (!CheckViewer(program))
        return false;
    m_report.Message(TranslateWideText(startText));
    const bool isJavaViewer = IsJavaViewerFile(program);
    if (isJavaViewer || IsTabletCatalogueFile(program)) {
        // What they write while they run, and what only servers need.
        exclusions << u"log.txt"_s << u"logs"_s << u"javaviewer.log"_s << u"imageCache"_s << u"appstatus.txt"_s;
        // Copied data lie in the local default database. Without them the medium goes on using the
        // catalogue's database, which can need these drivers.
        if (m_order.GetType().copiesData)
            exclusions << u"lib\\ojdbc.jar"_s << u"lib\\sqljdbc.jar"_s << u"lib\\sqljdbc_auth.dll"_s;
        if (isJavaViewer)
            exclusions << u"META-INF"_s << u"RESOURCES\\help\\online"_s << u"RESOURCES\\help\\tablet"_s << u"WEB-INF"_s
                       << tabletViewerConfigName << u"RAVovodi.exe"_s << u"splash.jpg"_s
                       << u"startImagesPreConversion.bat"_s;
        // Emptied first, so that libraries already there do not stay among those of this viewer.
        for (const auto libraries : {"\\lib"_L1, "\\rt"_L1})
            DeleteFolder(m_order.targetFolder + libraries);
    }
    // Without a delimiter at the end, cutting this length off a file leaves a path that begins
    // with one: C:\Viewer and C:\Viewer\lib\a.jar give \lib\a.jar, which can be appended to
    // m_folder below.
    const QString source = StripTrailingDelimiters(UniExtractFileDir(program));
    QStringList outdated, leftBehind;
    TCVPathCopy copy;
    copy.Caption = TranslateWideText(u"!!Kopieren"_s);
    copy.ExcludedFolders = exclusions;
    const bool isFormerDeleted = IsMediumUnfinished(m_folder);
    // Decides for each file. Plug-ins that are too old are kept out and remembered for the report.
    copy.Accepts = [&](const QString &file) {
        if (IsOldPluginDll(file)) {
            outdated << file;
            return false;
        }
        if (!GoesWithViewer(m_config, source, file, leftBehind, m_report))
            return false;
        // Deletes the counterpart in the final folder, not in the new one, and just when that
        // folder holds an unfinished medium. A whole former medium is not touched here.
        if (isFormerDeleted) // else it would need room until the new one is whole
            DeleteFileQuiet(m_folder + file.sliced(source.size()));
        return true;
    };
    const bool allCopied = copy.Execute(source, m_order.targetFolder, m_report);
    // Names the old plug-ins of the viewer's folder and those that lie in the final folder
    // already, even if the copying failed.
    ReportOutdatedPlugins(outdated + ListOldPluginDlls(m_folder));
    return allCopied;
}

void TVakStandardCDCreator::ReportOutdatedPlugins(const QStringList &files)
{
    if (files.isEmpty())
        return;
    m_report.Message(TranslateWideText(u"!!Folgende Plug-ins sind zu alt und werden nicht mehr verwendet:"_s),
                     mlWarning);
    for (const QString &file : files)
        m_report.Message(QString(5, u' ') + PathMap::ToNative(file));
    m_report.Message(TranslateWideText(u"!!Bitte löschen Sie diese aus dem angegebenen Verzeichnis."_s));
}

bool TVakStandardCDCreator::PrepareTabletViewer()
{
    if (!m_order.GetType().hasTabletViewer)
        return true;
    // Without a variant of its own the tablet viewer uses that of the medium.
    const QString &variant = m_order.tabletVariant.isEmpty() ? m_order.variant : m_order.tabletVariant;
    const QScopedValueRollback readVariant(m_config.ReadVariant, variant);
    const QString &folder = m_order.targetFolder;
    WriteTabletViewerConfig(m_config, UniExtractFileDir(m_order.tabletViewer) + u'\\' + tabletViewerConfigName,
                            folder + u'\\' + tabletViewerConfigName, UniExtractFileName(GetConfigFile()), variant);
    QString splash;
    ExportSplashImage(m_config, folder + "\\splash.png"_L1, splash);
    // The text stays empty when no picture was exported; a splash.jpg is then kept. MakeBeside
    // later recognises the other case by splash.png.
    if (!splash.isEmpty())
        DeleteFileQuiet(folder + "\\splash.jpg"_L1);
    return true;
}

bool TVakStandardCDCreator::ConvertDrawings()
{
    if (!m_order.GetType().hasTabletViewer || !m_order.convertDrawings)
        return true;
    m_report.Message(
        TranslateWideText(u"!!Konvertierung aller Zeichnungen für den Tablet Katalog Offline wird gestartet..."_s));
    const QString logFile = m_order.targetFolder + "\\ImagesPreConversion.log"_L1;
    // The viewer in the medium does the work, not the one that it was copied from.
    const QString viewer = m_order.targetFolder + u'\\' + UniExtractFileName(m_order.tabletViewer);
    // A converter that lies beside it must have come with it: the folder can lie in a stranger's catalogue.
    if (const QString converter = GetPreConversionProgram(viewer);
        converter != viewer &&
        !IsExistingFile(UniExtractFileDir(m_order.tabletViewer) + u'\\' + UniExtractFileName(converter)))
        DeleteFileQuiet(converter);
    // The conversion asks through the function whether the user has cancelled.
    const bool isDone =
        RunImagesPreConversion(viewer, m_config.GetViewerLanguage(), logFile, [this] { return m_report.Cancelled(); });
    // The log is taken into the report, even after a failure, and does not stay on the medium.
    if (IsExistingFile(logFile)) {
        for (const QString &line : ReadTextLines(logFile))
            m_report.Message(line);
        DeleteFileQuiet(logFile);
    }
    return isDone;
}

// The configuration

bool TVakStandardCDCreator::CopyConfiguration()
{
    ShowStep(m_report, u"!!Konfiguration wird kopiert"_s, u"!!Konfiguration:"_s);
    const QScopedValueRollback readVariant(m_config.ReadVariant, m_order.variant);
    // The new configuration must begin empty, or settings from an earlier file would mix with the
    // copied ones. The exception ends the run with a message in ExportCD.
    if (IsExistingFile(GetConfigFile()) && !UniDeleteFile(GetConfigFile()))
        throw EFCreateError(GetConfigFile());
    // Registered for the folder in which the medium is being made, which is not the final one yet.
    InstallationKeys::Instance().Publish(PathMap::ToNative(m_order.targetFolder), GetFileKey(m_source));
    MediaConfig target(GetConfigFile());
    ConfigCache cache(target);
    WriteMediaConfiguration(m_order, m_source, target, m_report);
    // The cached settings have to be finished before the splash data are written from them and
    // before the next step opens the file.
    cache.Finish();
    const QString language = GetTranslationLanguage();
    target.WriteSplashIni(); // takes the medium's for all texts
    SetTranslationLanguage(language);
    return CopyPluginData();
}

bool TVakStandardCDCreator::CopyPluginData()
{
    // Without plug-ins there is nothing to do, which counts as success.
    if (!m_wrapper)
        return true;
    ShowStep(m_report, u"!!Plug-in-Daten kopieren"_s, u"!!Plug-in-Daten kopieren"_s);
    QStringList problems;
    const bool isDone = m_wrapper->CopyPluginDataToCD(m_order.targetFolder, problems);
    // Logged in both cases, since plug-ins can have problems without failing.
    m_report.LogWarnings(problems);
    if (!isDone)
        m_report.Message(TranslateWideText(u"!!Abbruch wegen Fehler"_s));
    return isDone;
}

bool TVakStandardCDCreator::CopyUserDocumentation()
{
    const QScopedValueRollback readVariant(m_config.ReadVariant, m_order.variant);
    MediaConfig target(GetConfigFile());
    CopyUserDocuments(m_order.targetFolder, m_config, target, m_report);
    // Documents that are missing or cannot be copied are reported by CopyUserDocuments and do not
    // stop the medium.
    return true;
}

bool TVakStandardCDCreator::CopyExtInstallerConfig()
{
    ShowStep(m_report, u"!!Konfiguration wird kopiert"_s, u"!!Konfiguration:"_s);
    const QScopedValueRollback readVariant(m_config.ReadVariant, m_order.variant);
    MediaConfig target(GetConfigFile());
    ConfigCache cache(target);
    // Copies the branch as the catalogue has it; the next call then replaces the list by one with
    // the programs' places on the medium.
    target.CopyFrom(m_config, u"INSTALL\\ExtInstaller"_s);
    CopyExternalInstallers(m_order.targetFolder, m_config, target, m_report);
    cache.Finish();
    return true;
}

bool TVakStandardCDCreator::WriteDatabaseConfiguration()
{
    MediaConfig target(GetConfigFile());
    ConfigCache cache(target);
    WriteDatabaseSettings(m_order, target);
    cache.Finish();
    return true;
}

// The data

bool TVakStandardCDCreator::CreateDatabase()
{
    // Stays in scope to the end, so that it covers the copying and the settings written after it.
    const CatalogueFileKey key(PathMap::ToNative(m_order.targetFolder), CatalogueFileKey::ForWriting);
    const bool isDone = m_order.GetType().copiesData ? CopyData() : UseSourceData();
    // Opened after the data are done, because both ways above write to the same file through
    // objects of their own.
    MediaConfig target(GetConfigFile());
    target.Write(Settings::mediumStart, m_order.GetType().cdStart);
    target.DeleteKey(Settings::installedUpdates.key);
    WriteContentTimes(target);
    // What follows are hints for the author. They do not change the result, which was settled
    // above.
    try {
        const bool takesUpdates = m_order.GetType().copiesData && target.Read(Settings::updatesEnabled);
        // Updates fit when medium and reference cover the same part. Without a reference the part
        // is 0, so a medium of the whole catalogue gives no message.
        if (takesUpdates && GetCataloguePart(target) != GetPartOfReference(m_config, m_order.variant))
            m_report.Message(
                TranslateWideText(u"!!Updates der Daten bekommt dieses Medium nur von einer Referenz-CD mit demselben "
                                  "Teil des Katalogs, und frühere Medien nur von einer mit ihrem."_s));
        // The first test asks whether a function is set at all; without one, the check is left
        // out.
        if (takesUpdates && HasUnsentChanges && HasUnsentChanges(m_source, target))
            m_report.Message(TranslateWideText(u"!!Der Katalog wurde nach dem letzten Update geändert. Wer ein "
                                               "früheres Medium behält, bekommt das nur, wenn Sie es als Update "
                                               "veröffentlichen, bevor dieses Medium zur Referenz-CD wird."_s),
                             mlWarning);
    } catch (const std::exception &e) { // the medium needs no reminder
        m_report.Message(GetExceptionTextW(e), mlWarning);
    }
    return isDone;
}

void TVakStandardCDCreator::WriteContentTimes(TVakConfig &target)
{
    const TMakeCDExportTypesDef &type = m_order.GetType();
    QString prices;
    if (HasPrices(m_order, m_config)) {
        // The times are compared as text. An empty one sorts first and stays empty, which the next
        // line handles. A price time later than the start is cut to the start, as later prices are
        // not surely in the copy.
        prices = std::min(ReadPriceTime(m_source), m_begin);
        // Prices without a known time count as being from the start of the run. An empty price
        // table keeps the empty time, just like a medium without prices.
        if (prices.isEmpty() && m_source.GetTableRecordCount(u"PREISE"_s) > 0)
            prices = m_begin;
    }
    // A medium that works on the catalogue's own data has no copy that could become old, so data
    // and prices get the constant instead of a time.
    target.Write(Settings::mediumDataTime, type.copiesData ? m_begin : ContentTime::always);
    target.Write(Settings::mediumPricesTime, type.copiesData ? prices : ContentTime::always);
    target.Write(Settings::mediumSettingsTime, m_begin);
    target.Write(Settings::mediumProgramTime, type.hasCDViewer ? m_begin : QString());
}

// The medium works on the catalogue's own data, but has an index of its own.
bool TVakStandardCDCreator::UseSourceData()
{
    const QScopedValueRollback readVariant(m_config.ReadVariant, m_order.variant);
    MediaConfig target(GetConfigFile());
    ConfigCache cache(target);
    // The folders matter to the default database type alone. For another one, the settings that
    // CopyConfiguration has copied already lead to the data.
    if (m_config.GetDataBaseType() == Settings::databaseType.defaultValue) {
        target.Write(Settings::h2DataFolder, m_config.Read(Settings::h2DataFolder));
        target.Write(Settings::h2LocalFolder, m_config.GetLocalDataBaseFolder());
    }
    target.SetPdfPath(m_config.GetPdfPath());
    const QString index = m_order.targetFolder + "\\Lucene"_L1;
    target.Write(Settings::fulltextFolder, index);
    cache.Finish();
    // A catalogue without an index gives a medium without one. One that lies there would belong to
    // other data, so it is deleted, and failing to do so fails the step.
    if (!IndexExists(m_config.Read(Settings::fulltextFolder)))
        return DeleteFolder(index);
    TVakCopyLuceneWorker worker(m_config); // the folder can hold anything else
    worker.TargetFolder = index;
    worker.Password = m_config.ReadEncryptedString(Settings::fulltextPasswordKey);
    return worker.Run(m_report);
}

bool TVakStandardCDCreator::CopyData()
{
    // Has to come before the target is opened, which then finds its database type and folders in
    // the file.
    WriteDatabaseConfiguration();
    MediaConfig target(GetConfigFile());
    target.SetFileForKey(u"DATABASE\\H2Database\\Verzeichnis"_s, {}, true); // in memory
    for (const auto &setting : {Settings::h2DataFolder, Settings::h2LocalFolder})
        target.Write(setting, m_order.targetFolder + mediumData);
    TVakCopyToDb copy(target);
    if (target.Read(Settings::quotationSystem)) // nobody can add them to a medium
        DescribeOrderTables(target, copy.GetDatabase());
    if (m_wrapper)
        m_wrapper->AcceptCDFile({});
    // Asked once for both the setting and the copying, so that the medium does not claim prices
    // that it lacks.
    const bool hasPrices = HasPrices(m_order, m_config);
    target.Write(Settings::mediumHasPrices, hasPrices);
    const CopySettings settings{.source = m_source,
                                .target = copy,
                                .wrapper = m_wrapper,
                                .variant = m_order.variant,
                                .password = m_order.password,
                                .allMaterials = m_order.allMaterials,
                                .prices = hasPrices,
                                .copyFullText = true,
                                .updateFullText = m_order.updateFullText};
    // The settings and the selection live until Execute has returned, and the worker goes at the
    // end of the same statement. It chooses by the nodes and the start point of the order.
    if (!CreateCopyWorker(settings, {m_order.nodes, m_order.start})->Execute())
        return false;
    // Without automatic invalidation no search index is built, and the copied data are enough for
    // success.
    return !IsSearchIndexAutoInvalidate(target) || BuildSearchIndex(copy);
}

bool TVakStandardCDCreator::BuildSearchIndex(TVakCopyToDb &copy)
{
    m_report.Message(TranslateWideText(u"!!Suchindex erzeugen..."_s));
    TVakDbs &database = copy.GetDatabase();
    database.SetConnected(true);
    // Disconnects on every way out, also if building the index throws.
    const auto disconnect = qScopeGuard([&] { database.SetConnected(false); });
    const bool isBuilt = CreateSearchIndexes(database, true, ibAlways, m_report);
    m_report.Message(
        TranslateWideText(isBuilt ? u"!!Suchindex wurde erzeugt"_s : u"!!Suchindex wurde nicht erzeugt"_s));
    return isBuilt;
}

std::unique_ptr<TVakCopyDBWorker> TVakStandardCDCreator::CreateCopyWorker(const CopySettings &settings,
                                                                          const CopySelection &selection)
{
    return std::make_unique<TVakCopyDBWorker>(settings, selection, m_report);
}
