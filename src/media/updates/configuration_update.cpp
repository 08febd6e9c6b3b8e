#include "media/updates/configuration_update.h"

#include "base/file_system.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "config/medium_files.h"
#include "config/program_settings.h"
#include "db/database_setup.h"
#include "db/table_xml.h"
#include "dbbackends/native_database.h"
#include "media/updates/update_plan.h"
#include "search/fulltext_index.h"

namespace
{
const QStringList authorSections = {
    u"DATABASE"_s,  u"VIEWER"_s,    u"PELMAR\\Update"_s,        u"USER"_s,   u"INSTALL"_s,
    u"Global"_s,    u"QUOTATION"_s, u"HELPFILES\\QUOTATION"_s,  u"Custom"_s, u"PRINT"_s,
    u"PRINTUSER"_s, u"Plugin"_s,    u"PELMAR\\IMPORT\\Preise"_s}; // how price updates are read

// Within them, what the installation keeps.
QStringList InstallationKeysOf(TVakConfig &installed)
{
    return {Settings::databaseType.key,
            u"DATABASE\\"_s + installed.Read(Settings::databaseType),
            Settings::fulltextPasswordKey,
            Settings::mediumStart.key,
            Settings::updatesFixed.key,
            u"PELMAR\\Update\\CopyFilterMode"_s,
            u"PELMAR\\Update\\CryptionMode"_s,
            Settings::installedUpdates.key,
            Settings::missingPackages.key,
            Settings::mediumHasPrices.key,
            Settings::pdfFolder.key,
            Settings::fulltextFolder.key,
            u"DATABASE\\Rootknoten"_s, // what is on the medium, and by what its data were chosen
            u"DATABASE\\SNRFilterExpSettings"_s};
}

// A copy of a project file, in the folder of the catalogue: file names mean there what they mean in its own.
class ProjectCopy
{
public:
    ProjectCopy(const UpdateTarget &target, const QString &source, const QString &fileName) : m_fileName(fileName)
    {
        target.CopyFile(source, m_fileName);
        Config.SetMainConfigFile(m_fileName, true);
    }
    ~ProjectCopy()
    {
        Config.SetMainConfigFile({}, false);
        UniDeleteFile(m_fileName);
        FileLock::DeleteCompanion(m_fileName);
    }
    Q_DISABLE_COPY_MOVE(ProjectCopy)

    TVakConfigExe Config;

private:
    const QString m_fileName;
};

void CopyFiles(const QString &source, const UpdateTarget &target, const QString &folder, RunReport &report)
{
    QStringList files;
    FindFilesToList(files, source, u"*.*"_s, false, true);
    RemoveListEntriesByFileName(files, {u"thumbs.db"_s, u"pspspbrwsw.jbf"_s, u"vak.cvk"_s});
    for (const QString &file : files)
        target.CopyFile(source + u'\\' + file, folder + u'\\' + file, report);
}

// The one that is installed with the sections of the other.
void MergeConfiguration(TVakConfig &installed, TVakConfig &received, TVakConfig &merged)
{
    ConfigCache cache(merged);
    for (const QString &section : authorSections)
        merged.CopyFrom(received, section);
    for (const QString &key : InstallationKeysOf(installed)) {
        merged.DeleteKey(key);
        if (installed.KeyExists(key))
            merged.CopyFrom(installed, key);
    }
    cache.Finish();
}

// False when the user does not want values to be cut.
bool UpdateDatabaseStructure(TVakConfig &config, double oldVersion, bool unattended, RunReport &report)
{
    TVakDbsExe database;
    database.SetConfig(&config);
    database.SetConnected(true);
    const auto description = config.GetDataBaseDescription();
    const auto isChanged = [&](const TVakDataBaseTable &table) {
        return !IsTableUpToDate(database, table.name) || !IndexesMatchDescription(database, table.name, true);
    };
    if (std::ranges::any_of(*description, isChanged))
        report.Message(TranslateWideText(u"!!Aktualisierung der Datenbankstruktur wird durchgeführt"_s));
    // All of them: a former run can have been ended when a table was changed and its rows were not back.
    return std::ranges::all_of(*description, [&](const TVakDataBaseTable &table) {
        return ConvertTable(database, table.name, !unattended, {}, oldVersion);
    });
}
} // namespace

bool UpdateConfiguration(TVakConfig &config, const QString &folder, bool unattended, RunReport &report)
{
    TVakConfigExe installed;
    installed.SetMainConfigFile(config.GetMainConfigFile(), true);
    const QString projectFile = installed.GetMainConfigFile();
    const QString receivedFile = folder + u"\\Vak.cvk"_s;
    const UpdateTarget target(config);
    std::optional<ProjectCopy> received;
    if (IsExistingFile(receivedFile))
        received.emplace(target, receivedFile, projectFile + u".received"_s);
    // Updates of programs also have such a file, with hardly anything in it.
    if (!received || !received->Config.KeyExists(u"DATABASE"_s)) {
        report.Message(TranslateWideText(u"!!Konfigurationsdatei zum aktualisieren fehlt!"_s), mlError);
        return false;
    }
    ProjectCopy merged(target, projectFile, projectFile + u".new"_s);
    MergeConfiguration(installed, received->Config, merged.Config);

    CopyFiles(folder, target, UniExtractFileDir(projectFile), report);
    if (HasOwnData(installed) &&
        !UpdateDatabaseStructure(merged.Config, installed.GetDataBaseVersion(), unattended, report))
        return false;
    const ConfigCache source(merged.Config); // nothing can fail half way
    ConfigCache cache(installed);
    for (const QString &section : authorSections)
        installed.CopyFrom(merged.Config, section);
    cache.Finish();
    ConfigCache(config).Finish(); // it reads the new file now and not only after a while
    config.NotifyChanged();
    return true;
}
