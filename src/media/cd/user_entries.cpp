/*
 * Saves what users have entered in a medium while that medium is made anew. The old data are moved
 * to a folder beside it, from which a small catalogue with the user tables alone can be made, and
 * the rows are copied into the new medium later. Three folders take part, told apart by their
 * endings: the finished small catalogue, the one still being made and the complete former data. An
 * object stands for one such folder, and an empty summary means that it has nothing to copy.
 */
#include "media/cd/user_entries.h"

#include "base/file_system.h"
#include "base/installation_keys.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "config/program_settings.h"
#include "dbbackends/database_settings.h"
#include "dbbackends/h2_user_tables.h"
#include "media/copy/copy_records.h"

namespace
{
const QString projectFile = u"\\Vak.cvk"_s;
const QString dataFolder = u"\\Data"_s;

// The other tables hold details of these.
const std::pair<QString, QString> countedTables[] = {{u"BESTELL"_s, u"!!Teile in Warenkörben"_s},
                                                     {u"BEST_H"_s, u"!!Angaben zu Bestellungen"_s},
                                                     {u"ORDERTAB"_s, u"!!Angebote"_s},
                                                     {u"ADDRESS"_s, u"!!Adressen"_s},
                                                     {u"NOTIZ"_s, u"!!Notizen"_s},
                                                     {u"USERSETTINGS"_s, u"!!Einstellungen von Benutzern"_s}};

// Until they are whole.
const QString newAside = u".neu"_s;
// With all data of the former medium.
const QString formerData = u".alt"_s;

void RemoveFolder(const QString &folder)
{
    if (DeleteDirectoryTree(folder, true) != 0)
        throw EFCreateError(folder);
}

bool HasData(const QString &folder)
{
    return UniDirectoryExists(folder + dataFolder);
}

void RenameFolder(const QString &folder, const QString &newName)
{
    if (!UniRenameFile(folder, newName))
        throw EFCreateError(newName);
}

// The settings of a catalogue with its keys and password, for data that lie below them.
void CopySettingsTo(const QString &target, const QString &folder)
{
    // What an interrupted run has left here must not mix with the new files.
    RemoveFolder(target);
    CopyFileWithProgress(folder + projectFile, target + projectFile);
    const QString keys = PathMap::FromNative(InstallationKeys::GetPublishedFile(PathMap::ToNative(folder)));
    if (IsExistingFile(keys))
        CopyFileWithProgress(keys, target + u'\\' + UniExtractFileName(keys));
    TVakConfigExe config;
    config.SetMainConfigFile(target + projectFile, true);
    // The copied project file can still name the data folder of its origin. The constructor
    // accepts only data that lie in the folder's own place, so without this it would find no
    // entries.
    for (const auto &setting : {Settings::h2DataFolder, Settings::h2LocalFolder})
        config.Write(setting, target + dataFolder);
}
} // namespace

std::unique_ptr<UserEntries> UserEntries::Find(const QString &mediumFolder)
{
    try {
        const QString aside = GetAsideFolder(mediumFolder);
        // Data set aside by a run that did not finish come before those of the medium, which may
        // be new and still without entries. The small catalogue has precedence over the full
        // former data.
        for (const QString &folder : {aside, aside + formerData}) {
            if (HasData(folder))
                return std::make_unique<UserEntries>(folder);
        }
        return std::make_unique<UserEntries>(mediumFolder);
    } catch (const std::exception &e) {
        throw CVException(
            TranslateWideText(u"!!Was Benutzer im bisherigen Medium eingegeben haben, ist nicht lesbar:"_s) + u' ' +
            GetExceptionTextW(e));
    }
}

UserEntries::UserEntries(const QString &folder) : m_folder(folder)
{
    if (!IsExistingFile(folder + projectFile))
        return;
    m_config.SetMainConfigFile(folder + projectFile, true);
    // Others work on the data of the catalogue itself.
    const QString data = m_config.Read(Settings::h2DataFolder);
    // Returning here leaves the summary empty, and AddTo and CopyTo then do nothing. Only a local
    // database in the folder's own place goes on.
    if (m_config.GetDataBaseType() != Settings::databaseType.defaultValue || m_config.Read(Settings::h2OnServer) ||
        PathMap::ToNative(data) != PathMap::ToNative(folder + dataFolder) || !UniDirectoryExists(data))
        return;
    m_database.SetConfig(&m_config);
    m_database.SetConnected(true);
    QStringList parts;
    for (const auto &[table, caption] : countedTables) {
        const int count = m_database.TableExists(table) ? m_database.GetTableRecordCount(table) : 0;
        // Empty tables are left out: 3 addresses, 12 notes and nothing else give two parts, joined
        // by a comma. If all counted tables are empty, so is the summary.
        if (count > 0)
            parts << TranslateWideText(caption) + u": "_s + QString::number(count);
    }
    m_summary = parts.join(u", "_s);
}

void UserEntries::AddTo(TVakCopyToDb &medium)
{
    if (m_summary.isEmpty())
        return;
    medium.Open();
    medium.StartTransaction();
    CopyRows(medium);
    medium.CommitTransaction();
    H2UserTables::CopyReceived(m_database, medium.GetDatabase());
    medium.Close();
}

void UserEntries::CopyRows(IVakDbCopy &target)
{
    const auto description = target.GetConfig().GetDataBaseDescription();
    RecordCopier rows({.source = m_database, .target = target, .filter = umIgnore}, RunReport::None());
    for (const QString &table : TablesOfUsers) {
        // A table that the target's description does not have is skipped, not an error.
        if (description->HasTable(table))
            rows.CopyTable(table);
    }
}

QString UserEntries::GetFormerFolder(const QString &mediumFolder)
{
    return GetAsideFolder(mediumFolder) + formerData;
}

void UserEntries::MoveDataAside(const QString &mediumFolder)
{
    const QString former = GetFormerFolder(mediumFolder);
    // Data that are already aside are older entries still to be rescued, so they are never
    // replaced by those of the medium.
    if (HasData(GetAsideFolder(mediumFolder)) || HasData(former) || !HasData(mediumFolder) ||
        !IsExistingFile(mediumFolder + projectFile))
        return;
    // The settings are copied before the data move. After a kill in between, the folder has no
    // data yet and Find passes over it; after an exception the guard clears it away.
    auto putBack = qScopeGuard([&] { MoveDataBack(mediumFolder); });
    CopySettingsTo(former, mediumFolder);
    TVakDbsDataBaseH2::MoveFiles(mediumFolder + dataFolder, former + dataFolder);
    putBack.dismiss();
}

bool UserEntries::MoveDataBack(const QString &mediumFolder)
{
    const QString former = GetFormerFolder(mediumFolder);
    // If the rename fails, the folder is not deleted, for it then holds the only copy. Without
    // data there, nothing has to return and the result is true.
    if (HasData(former) && !UniRenameFile(former + dataFolder, mediumFolder + dataFolder))
        return false;
    DeleteDirectoryTree(former, true);
    return true;
}

void UserEntries::KeepAside(const QString &mediumFolder)
{
    const QString former = GetFormerFolder(mediumFolder);
    // A small catalogue that exists is kept as it is. If making one raises, the former data stay,
    // as they are removed only after it.
    if (!HasData(GetAsideFolder(mediumFolder)))
        UserEntries(former).CopyTo(GetAsideFolder(mediumFolder));
    RemoveFolder(former);
}

// As a small catalogue, for the data can be large.
void UserEntries::CopyTo(const QString &folder)
{
    if (m_summary.isEmpty())
        return;
    // All is written under another name and renamed at the end, so that Find, which does not look
    // at this name, cannot meet a half copied catalogue.
    const QString newFolder = folder + newAside;
    CopySettingsTo(newFolder, m_folder);
    TVakConfigExe config;
    config.SetMainConfigFile(newFolder + projectFile, true);
    TVakCopyToDb copy(config);
    if (!copy.CreateDatabase())
        throw EFCreateError(newFolder);
    copy.StartTransaction();
    CopyRows(copy);
    copy.CommitTransaction();
    H2UserTables::CopyReceived(m_database, copy.GetDatabase());
    copy.Close();
    RemoveFolder(folder);
    RenameFolder(newFolder, folder);
}

void UserEntries::DeleteAside(const QString &mediumFolder)
{
    for (const QString &folder : ListAsideFolders(mediumFolder))
        RemoveFolder(folder);
}

QStringList UserEntries::ListAsideFolders(const QString &mediumFolder)
{
    const QString aside = GetAsideFolder(mediumFolder);
    // The order counts for DeleteAside: the small catalogue goes last. If it went first and the
    // run ended there, Find would fall back to the former data.
    return {aside + newAside, aside + formerData, aside};
}
