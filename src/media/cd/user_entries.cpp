#include "media/cd/user_entries.h"

#include "base/file_system.h"
#include "base/installation_keys.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "config/program_settings.h"
#include "dbbackends/database_settings.h"
#include "dbbackends/h2_backend.h"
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

void RenameFolder(const QString &folder, const QString &newName)
{
    if (!UniRenameFile(folder, newName))
        throw EFCreateError(newName);
}

// The settings of a catalogue with its keys and password, for data that lie below them.
void CopySettingsTo(const QString &target, const QString &folder)
{
    RemoveFolder(target);
    CopyFileWithProgress(folder + projectFile, target + projectFile);
    const QString keys = PathMap::FromNative(InstallationKeys::GetPublishedFile(PathMap::ToNative(folder)));
    if (IsExistingFile(keys))
        CopyFileWithProgress(keys, target + u'\\' + UniExtractFileName(keys));
    TVakConfigExe config;
    config.SetMainConfigFile(target + projectFile, true);
    for (const auto &setting : {Settings::h2DataFolder, Settings::h2LocalFolder})
        config.Write(setting, target + dataFolder);
}
} // namespace

std::unique_ptr<UserEntries> UserEntries::Find(const QString &mediumFolder)
{
    try {
        const QString aside = GetAsideFolder(mediumFolder);
        for (const QString &folder : {aside, aside + formerData}) {
            if (UniDirectoryExists(folder + dataFolder))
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
    if (m_config.GetDataBaseType() != Settings::databaseType.defaultValue || m_config.Read(Settings::h2OnServer) ||
        !PathMap::IsInside(folder, data) || !UniDirectoryExists(data))
        return;
    m_database.SetConfig(&m_config);
    m_database.SetConnected(true);
    QStringList parts;
    for (const auto &[table, caption] : countedTables) {
        const int count = m_database.TableExists(table) ? m_database.GetTableRecordCount(table) : 0;
        if (count > 0)
            parts << TranslateWideText(caption) + u": "_s + QString::number(count);
    }
    m_summary = parts.join(u", "_s);
}

void UserEntries::CopyTo(IVakDbCopy &target)
{
    if (m_summary.isEmpty())
        return;
    const auto description = target.GetConfig().GetDataBaseDescription();
    RecordCopier rows({.source = m_database, .target = target, .filter = umIgnore}, RunReport::None());
    for (const QString &table : TablesOfUsers) {
        if (description->HasTable(table))
            rows.CopyTable(table);
    }
}

void UserEntries::TakeData(const QString &mediumFolder, bool areKept)
{
    const QString data = mediumFolder + dataFolder;
    const QString aside = GetAsideFolder(mediumFolder);
    const QString former = aside + formerData;
    const auto hasData = [](const QString &folder) { return UniDirectoryExists(folder + dataFolder); };
    auto putBack = qScopeGuard([&] {
        UniRenameFile(former + dataFolder, data);
        if (hasData(mediumFolder))
            DeleteDirectoryTree(former, true);
        DeleteDirectoryTree(aside + newAside, true);
    });
    if (hasData(aside) || hasData(former) || !hasData(mediumFolder)) {
        putBack.dismiss();
    } else {
        CopySettingsTo(former, mediumFolder);
        TVakDbsDataBaseH2::MoveFiles(data, former + dataFolder);
    }
    if (areKept && !hasData(aside))
        UserEntries(former).CopyTo(aside);
    putBack.dismiss();
    RemoveFolder(former);
    if (!areKept)
        RemoveFolder(aside);
}

// As a small catalogue, for the data can be large.
void UserEntries::CopyTo(const QString &folder)
{
    if (m_summary.isEmpty())
        return;
    const QString newFolder = folder + newAside;
    CopySettingsTo(newFolder, m_folder);
    TVakConfigExe config;
    config.SetMainConfigFile(newFolder + projectFile, true);
    TVakCopyToDb copy(config);
    if (!copy.CreateDatabase())
        throw EFCreateError(newFolder);
    copy.StartTransaction();
    CopyTo(copy);
    copy.CommitTransaction();
    copy.Close();
    RemoveFolder(folder);
    RenameFolder(newFolder, folder);
}

void UserEntries::DeleteAside(const QString &mediumFolder)
{
    for (const QString &kind : {newAside, formerData, QString()})
        RemoveFolder(GetAsideFolder(mediumFolder) + kind);
}
