#include "media/updates/update_creator.h"

#include "base/ciphers.h"
#include "base/file_system.h"
#include "base/host_services.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "base/zip_archive.h"
#include "db/database_setup.h"
#include "db/record_filter.h"
#include "import/price_import.h"
#include "media/cd/media_content.h"
#include "media/cd/media_creator.h"
#include "media/cd/medium_folder.h"
#include "media/copy/customer_worker.h"
#include "media/updates/program_updates.h"
#include "media/updates/update_plan.h"
#include "media/updates/update_report.h"
#include "media/updates/update_server.h"
#include "media/xml/xml_copy.h"

#include <QScopedValueRollback>
#include <QTemporaryDir>

namespace
{
// The place where one update is put together; nobody else can reach it. Those of its documents lie beside it: see
// CopySettings::documentsByLanguage.
class BuildFolder
{
public:
    BuildFolder()
    {
        if (!m_root.isValid() || !UniForceDirectories(m_path))
            throw EFolderCreateError(PathMap::FromNative(m_root.filePath({})));
        HostServices::Current().SetHostGlobalValue(u"UpdateBuildPath"_s, PathMap::ToNative(m_path));
    }
    ~BuildFolder() { HostServices::Current().SetHostGlobalValue(u"UpdateBuildPath"_s, {}); }
    Q_DISABLE_COPY_MOVE(BuildFolder)

    QMap<QString, QString> GetLanguageFolders() const
    {
        QMap<QString, QString> folders;
        for (const QString &folder : FindFoldersByMode(UniExtractFileDir(m_path), FullTopOnly)) {
            if (folder.startsWith(m_path + u'_'))
                folders.insert(folder.mid(m_path.size() + 1), folder);
        }
        return folders;
    }

    const QString &GetPath() const { return m_path; }

private:
    const QTemporaryDir m_root{QDir::tempPath() + "/QVD-Update-XXXXXX"_L1};
    const QString m_path = PathMap::FromNative(m_root.filePath(u"update"_s));
};

void MakeUpdateArchive(const QString &folder, const QStringList &files, const QString &archiveName, RunReport &report)
{
    UniForceDirectories(UniExtractFileDir(archiveName));
    const auto archive = ZipArchive::Create(archiveName);
    for (const QString &file : files)
        archive->AddFile(QString(file).replace(u'\\', u'/'), folder + u'\\' + file);
    archive->Finish(report);
}

QString GetArchive(const TVakUpdates &updates, TVakUpdateItem &update)
{
    return updates.GetFolder() + u'\\' + update.GetZipFileName();
}

// The documents of an update have one archive for each language, in a folder named after that of the update.
QString GetDocumentArchive(const QString &updateArchive, const QString &language)
{
    return StripFileExtension(updateArchive) + u'\\' + language + u".zip"_s;
}

// Lies beside the archive of an update while a job makes it, locked. One that nobody holds is that of a killed job.
class JobNote
{
public:
    explicit JobNote(const QString &archive) : m_file(FileOf(archive)), m_lock(FileLock::TryLock(m_file, kind))
    {
        if (m_lock) // else another job deletes it just now
            WriteStringToFile(m_file, {});
    }
    ~JobNote()
    {
        if (!m_lock)
            return;
        UniDeleteFile(m_file);
        FileLock::DeleteCompanion(m_file);
    }
    Q_DISABLE_COPY_MOVE(JobNote)

    static bool IsAbandoned(const QString &archive)
    {
        const QString file = FileOf(archive);
        return IsExistingFile(file) && !FileLock::IsLocked(file);
    }

private:
    static constexpr FileLock::Kind kind = FileLock::Exclusive;
    static QString FileOf(const QString &archive)
    {
        return UniExtractFileDir(archive) + u"\\."_s + UniExtractFileName(archive) + u".job"_s;
    }

    const QString m_file;
    const std::unique_ptr<FileLock> m_lock;
};

// Where updates have a fixed order, one that never becomes available keeps away all that follow.
void DeleteAbandonedUpdates(TVakUpdates &updates)
{
    for (int i = updates.Count() - 1; i >= 0; --i) {
        TVakUpdateItem &update = updates.Items(i);
        const QString archive = GetArchive(updates, update);
        if (!JobNote::IsAbandoned(archive))
            continue;
        const JobNote note(archive); // goes with it
        if (!update.Verfuegbar)
            updates.Delete(i);
    }
}

// A row that nobody can install, in place of another one or only made for a build.
void DeleteUnlessInstallable(TVakUpdates &updates, const QString &number)
{
    const int index = updates.IndexOfUpdNr(number);
    if (index < 0 || updates.CanBeInstalled(updates.Items(index)))
        return;
    updates.Delete(index);
    updates.Save();
}

// An update holds what its receivers have, but for single nodes that the author has chosen.
void LimitToReference(MediaOrder &order, TVakConfig &reference, TVakConfig &source)
{
    const QString &madeAs = GetExportTypeKey(GetLastExportType(reference));
    order.allMaterials = reference.Read(Settings::mediaAllMaterials.Of(madeAs));
    order.withoutPrices = !reference.Read(Settings::mediumHasPrices);
    const QList<VersionedKey> nodes = ReadStrukturRootNodes(reference);
    const bool isOfPart = GetCataloguePart(reference) != "0"_L1;
    const bool lacksRest = isOfPart && !nodes.contains({catalogueRoot});
    const bool isLimited = order.nodes.isEmpty()
                               ? isOfPart || order.start.GetPart() == "0"_L1
                               : HoldAllMachines(order.nodes) || (lacksRest && order.nodes.contains({catalogueRoot}));
    if (!isLimited)
        return;
    order.nodes = nodes;
    order.start.LoadFromConfig(reference, source.GetDokuLanguage());
}
} // namespace

TVakStandardUpdateCreator::TVakStandardUpdateCreator(const UpdateOrder &order, TVakDbs &source, RunReport &report,
                                                     TPluginApiWrapper *wrapper)
    : m_report(report, order.medium.log, source.GetConfig().GetTimeStampLogFile()), m_order(order), m_source(source),
      m_config(source.GetConfig()), m_wrapper(wrapper)
{
}

bool TVakStandardUpdateCreator::BuildUpdate(TVakUpdates &updates, int index)
{
    const QString stars(54, u'*');
    TVakUpdateItem &update = updates.Items(index); // others can change the list, and its place there, meanwhile
    const QString former = update.UpdNr;
    bool isPublished = false;
    try {
        const QScopedValueRollback variant(m_config.ReadVariant, m_order.medium.variant);
        isPublished = Publish(updates, index);
    } catch (const std::exception &e) {
        m_report.Message(GetExceptionTextW(e), mlError);
        m_report.Message(stars);
        m_report.Message(TranslateWideText(u"!!Export abgebrochen"_s));
    }
    m_report.Message(stars);
    if (isPublished) {
        m_report.Message(TranslateWideText(u"!!Referenz-CD:"_s) + u' ' + PathMap::ToNative(m_order.reference));
        if (update.Typ == UpdateTypes::data && update.ExtCols.value(2) != "0"_L1)
            m_report.Message(TranslateWideText(u"!!Dieses Update bekommt nur, wer denselben Teil des Katalogs hat wie "
                                               "die Referenz-CD."_s));
        m_report.Message(WideFormatText(TranslateWideText(u"!!Downloadarchiv befindet unter %s"_s),
                                        {PathMap::ToNative(GetArchive(updates, update))}));
        m_report.Message(TranslateWideText(u"!!Export für die Aktualisierung abgeschlossen!"_s), mlNormal, true);
    } else {
        m_report.Message(TranslateWideText(u"!!Fehler oder Abbruch durch Benutzer"_s), mlError, true);
    }
    m_report.Message(stars);
    if (update.UpdNr != former)
        DeleteUnlessInstallable(updates, update.UpdNr);
    return isPublished;
}

bool TVakStandardUpdateCreator::Publish(TVakUpdates &updates, int index)
{
    TVakUpdateItem &update = updates.Items(index);
    const QString former = update.UpdNr;
    if (!IsExistingFile(m_order.reference)) {
        m_report.Message(
            WideFormatText(TranslateWideText(u"!!Datei %s nicht gefunden!"_s), {PathMap::ToNative(m_order.reference)}),
            mlError);
        return false;
    }
    TVakConfigExe reference;
    reference.SetMainConfigFile(m_order.reference, true);
    LimitToReference(m_order.medium, reference, m_config);
    updates.MakeNewest(index, reference.Read(Settings::installedUpdates));
    if (const QString identifier = reference.Read(Settings::catalogueIdentifier); !identifier.isEmpty())
        update.Katalogkennung = identifier;
    const QString begin = ContentTime::Next(m_source, reference.Read(Settings::mediumSettingsTime));
    WarnOfMissingUpdates(updates, update, reference);
    // The receivers have the keys of their medium; the author's can have changed since, as with a new computer.
    const CatalogueFileKey key(GetReferenceFolder(), CatalogueFileKey::ForWriting);
    const BuildFolder folder;
    QStringList files;
    QStringList extraColumns;
    const QString archive = GetArchive(updates, update);
    for (const QString &place : {archive, StripFileExtension(archive)}) { // others can write into the list, too
        if (!PathMap::IsInside(updates.GetFolder(), place))
            throw CVException(PathMap::ToNative(place) + u": "_s +
                              TranslateText(u"!!Der Name führt aus dem Zielordner hinaus"_s));
    }
    MediaOrder medium = m_order.medium;
    medium.targetFolder = folder.GetPath();
    medium.identifier = update.Katalogkennung;
    if (update.Typ == UpdateTypes::program) {
        files = CollectProgramUpdate(medium, m_order.reference, m_source, m_report);
        if (NeedsAdminRights(files, m_config))
            extraColumns << u"NeedAdmin=True"_s;
    } else if (update.Typ == UpdateTypes::configuration) {
        files = CollectConfigUpdate(medium, m_order.reference, m_source, m_report);
    } else if (update.Typ == UpdateTypes::data && ExportChanges(folder.GetPath(), update)) {
        extraColumns = BuildDocumentPackages(folder.GetLanguageFolders(), archive);
        files = ListUpdateFiles(folder.GetPath());
    }
    if (files.isEmpty() || m_report.Cancelled())
        return false;
    if (update.Typ == UpdateTypes::data) {
        extraColumns.resize(2);
        extraColumns << GetCataloguePart(reference);
    }
    PackUpdate(folder.GetPath(), files, archive);
    update.ExtCols = extraColumns;
    update.ContentTime = begin;
    updates.SetShowZipSize(m_config.Read(Settings::updateSizes));
    updates.MarkAvailable(updates.IndexOfUpdNr(update.UpdNr));
    if (update.UpdNr != former)
        DeleteUnlessInstallable(updates, former);
    return !HasUpdateServer(m_config) || SendUpdate(updates, updates.IndexOfUpdNr(update.UpdNr), m_config, m_report);
}

// An update has what differs from the reference, so that must be what its receivers have.
void TVakStandardUpdateCreator::WarnOfMissingUpdates(const TVakUpdates &updates, const TVakUpdateItem &update,
                                                     TVakConfig &reference)
{
    const auto warn = [&](const QString &text, const UpdateState &state, bool withPrices) {
        const QStringList missing = FindMissingUpdates(updates, state, update, withPrices);
        if (!missing.isEmpty())
            m_report.Message(WideFormatText(TranslateWideText(text), {missing.join(u", "_s)}), mlWarning);
    };
    const bool withPrices = HasPrices(m_order.medium, m_config);
    UpdateState state = ReadUpdateState(reference);
    warn(u"!!Der Referenz-CD fehlen Updates: %s. Was Sie danach gelöscht oder zurückgesetzt haben, behalten die "
         "Empfänger. Bringen Sie die Referenz-CD zuerst mit \"Import Update in Referenz-CD\" auf deren Stand."_s,
         state, withPrices);
    if (update.Typ != UpdateTypes::data || !withPrices)
        return;
    state.installed.clear();
    state.contentTime = {{UpdateTypes::data, ContentTime::always},
                         {UpdateTypes::configuration, ContentTime::always},
                         {UpdateTypes::prices, ReadPriceTime(m_source)}};
    warn(u"!!Die Preise aus diesen Updates stehen nicht im Katalog selbst: %s. Ein Datenupdate kann deshalb die "
         "früheren zurückbringen. Importieren Sie die Preisliste auch hier."_s,
         state, true);
}

// Returns what the list tells of them: their languages and sizes.
QStringList TVakStandardUpdateCreator::BuildDocumentPackages(const QMap<QString, QString> &folders,
                                                             const QString &updateArchive)
{
    if (folders.isEmpty())
        return {};
    m_report.Message(TranslateWideText(u"!!Updatepakete für Dokumentation werden erstellt"_s));
    QStringList sizes;
    for (auto folder = folders.begin(); folder != folders.end(); ++folder) {
        m_report.Message(
            Indented(WideFormatText(TranslateWideText(u"!!Updatepaket für %s wird erstellt"_s), {folder.key()})));
        const QString archive = GetDocumentArchive(updateArchive, folder.key());
        MakeUpdateArchive(folder.value(), ListUpdateFiles(folder.value()), archive, m_report);
        sizes << TVakUpdates::FormatZipSize(QueryFileSize(archive));
    }
    return {folders.keys().join(u','), sizes.join(u',')};
}

void TVakStandardUpdateCreator::PackUpdate(const QString &folder, const QStringList &files, const QString &archive)
{
    const bool isReplaced = IsExistingFile(archive);
    m_report.Message(TranslateWideText(u"!!Aktualisierungsdateien werden gepackt"_s));
    MakeUpdateArchive(folder, files, archive, m_report);
    if (isReplaced)
        m_report.Message(TranslateWideText(u"!!vorhandene Aktualisierungsarchiv wurden gelöscht"_s));
    m_report.Message(TranslateWideText(u"!!Packen beendet"_s) + u" ("_s + FormatFileSize(QueryFileSize(archive)) +
                     u')');
}

// Data updates

// Exports what differs from the reference into the folder, with the report for its receivers.
bool TVakStandardUpdateCreator::ExportChanges(const QString &folder, TVakUpdateItem &update)
{
    CheckMediumIsComplete(UniExtractFileDir(m_order.reference));
    TVakConfigExe config;
    config.SetMainConfigFile(m_order.reference, true);
    if (!config.Read(Settings::updatesEnabled)) {
        m_report.Message(TranslateWideText(u"!!Update nicht erstellbar da für das Referenzprojekt der Update Manager "
                                           "nicht aktiviert wurde"_s),
                         mlError);
        return false;
    }
    if (!CheckTableStructures(config)) {
        m_report.Message(TranslateWideText(u"!!Update wegen geänderter Datenbankstruktur nicht erstellbar"_s), mlError);
        return false;
    }
    TVakDbsExe reference;
    reference.SetConfig(&config);
    reference.SetConnected(true);
    if (!reference.TableExists(RowTable)) {
        m_report.Message(TranslateWideText(u"!!Der Referenzkatalog hat keine Daten"_s), mlError);
        return false;
    }
    if (m_order.filter == umOrgDB)
        reference.GetFilter().LoadFromConfig(config, m_wrapper, u"DATABASE\\SNRFilterExpSettings"_s);
    const TVakFilter &filter = m_order.filter == umNormal ? m_source.GetFilter() : reference.GetFilter();
    if (!CheckContent(m_order.medium, m_source, filter, m_report))
        return false;

    const MediaOrder &medium = m_order.medium;
    TVakViewerStartPoint receivers;
    receivers.LoadFromConfig(config, {});
    const QString password = ReadDatabasePassword(reference);
    TVakCopyToXML target(m_source, {.folder = folder,
                                    .password = password,
                                    .compress = !password.isEmpty() && m_config.Read(Settings::updateProtection) > 0});
    const CopySettings settings{.source = m_source,
                                .target = target,
                                .reference = &reference,
                                .wrapper = m_wrapper,
                                .filter = m_order.filter,
                                .variant = medium.variant,
                                .password = password,
                                .allMaterials = medium.allMaterials,
                                .documents = receivers.DokuEnabled || HasStrukturRootNodes(config),
                                .prices = HasPrices(medium, m_config),
                                .copyFullText = true,
                                .updateFullText = medium.updateFullText};
    CopySelection selection(medium.nodes, medium.start);
    // Other media of the whole catalogue begin with its structure, and need it to open new machines.
    if (medium.nodes.isEmpty() && medium.start.GetPart() == "0"_L1 && HasStructure(m_source))
        selection.nodes << VersionedKey{u"0"_s};
    if (!CreateCopyWorker(settings, selection)->Execute())
        return false;
    if (m_config.Read(Settings::updateReport))
        WriteReport(folder, password, update);
    return true;
}

std::unique_ptr<TVakCopyDBWorker> TVakStandardUpdateCreator::CreateCopyWorker(const CopySettings &settings,
                                                                              const CopySelection &selection)
{
    return std::make_unique<TVakCopyDBWorker>(settings, selection, m_report);
}

// Native.
QString TVakStandardUpdateCreator::GetReferenceFolder() const
{
    return PathMap::ToNative(UniExtractFileDir(m_order.reference));
}

// The rows of other tables would not fit into those of the receivers.
bool TVakStandardUpdateCreator::CheckTableStructures(TVakConfig &reference)
{
    const auto former = reference.GetDataBaseDescription();
    QStringList changed;
    const auto description = m_config.GetDataBaseDescription();
    for (const TVakDataBaseTable &table : *description) {
        if (IsInUpdates(table, m_config) && !table.SameDefinition(former->FindTable(table.name), true))
            changed << u"  "_s + table.GetDisplayText() +
                           (table.IsUserTable() ? QString() : u" ("_s + table.name + u')');
    }
    if (!changed.isEmpty())
        changed.prepend(TranslateWideText(u"!!Geänderte Tabellenkonfiguration für folgenden Tabellen erkannt"_s));
    for (const QString &line : std::as_const(changed))
        m_report.Message(line);
    return changed.isEmpty();
}

// An update without it is still one.
void TVakStandardUpdateCreator::WriteReport(const QString &folder, const QString &password, TVakUpdateItem &update)
{
    const QString name = u'\\' + updateReportFile;
    const QString ownFolder = m_config.GetCatalogUserDirectory() + u"\\Report"_s;
    try {
        const CatalogueFileKey key(GetReferenceFolder(), CatalogueFileKey::ForAll);
        const UpdateReportPage page = CollectUpdateReport(m_source, folder, password, update, m_report);
        WriteUpdateReportPage(m_config, folder + name, page);
        // The folder of the update is gone when the author wants to read it.
        UniForceDirectories(ownFolder);
        WriteUpdateReportPage(m_config, ownFolder + name, page);
        m_reportFile = ownFolder + name;
        m_report.Message(TranslateWideText(u"!!Updatereport erstellt"_s));
    } catch (const std::exception &e) {
        m_report.Message(GetExceptionTextW(e), mlWarning);
        m_report.Message(TranslateWideText(u"!!Es konnte kein Updatereport erstellt werden!"_s));
    }
}

// The customer's updates

std::unique_ptr<TVakCopyDBWorker> TBrannokUpdateCreator::CreateCopyWorker(const CopySettings &settings,
                                                                          const CopySelection &selection)
{
    CopySettings ownSettings = settings;
    ownSettings.documentsByLanguage = true;
    return std::make_unique<TBrannokCopyDBWorker>(u"UpdateCD"_s, ownSettings, selection, m_report);
}

bool RunUpdateBatch(TVakDbs &source, const QStringList &texts, RunReport &report)
{
    UpdateOrder order = LoadUpdateOrder(source.GetConfig(), {});
    order.reference = PathMap::FromNative(texts.at(0));
    order.filter = umOrgDB; // what the medium leaves out does not come with its updates
    order.medium.nodes = ReadNodeList(texts.at(1).isEmpty() ? u"0"_s : texts.at(1), texts.at(2));
    order.medium.log = {
        .fileName = PathMap::FromNative(texts.at(4)), .isUnicode = true, .marksLines = true, .isOfJob = true};
    if (!HasStructure(source))
        throw CVException(u"Cannot start CD-Export in struct mode. Probably no struct information is available."_s);
    const QStringList contained = ReadInstalledUpdates(order.reference);
    TVakUpdates updates;
    updates.Catalogue = &source;
    updates.Folder = PathMap::FromNative(texts.at(3));
    updates.LoadToEdit();
    DeleteAbandonedUpdates(updates);
    TVakUpdateItem &update = updates.Add(contained);
    update.Verfuegbar = false;
    updates.Save(); // or somebody else could take the number, and with it the name of the archive
    const QString number = update.UpdNr;
    const JobNote note(GetArchive(updates, update));
    const FilterForMedia filter(source);
    const bool isBuilt =
        TBrannokUpdateCreator(order, source, report).BuildUpdate(updates, updates.IndexOfUpdNr(number));
    DeleteUnlessInstallable(updates, number);
    return isBuilt;
}
