#include "media/cd/user_entries.h"

#include "base/file_system.h"
#include "base/installation_keys.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "config/program_settings.h"
#include "dbbackends/database_settings.h"
#include "media/cd/media_creator.h"

namespace
{
const QString projectFile = u"\\Vak.cvk"_s;

// The other tables hold details of these.
const std::pair<QString, QString> countedTables[] = {{u"BESTELL"_s, u"!!Teile in Warenkörben"_s},
                                                     {u"BEST_H"_s, u"!!Angaben zu Bestellungen"_s},
                                                     {u"ORDERTAB"_s, u"!!Angebote"_s},
                                                     {u"ADDRESS"_s, u"!!Adressen"_s},
                                                     {u"NOTIZ"_s, u"!!Notizen"_s},
                                                     {u"USERSETTINGS"_s, u"!!Einstellungen von Benutzern"_s}};

void RemoveFolder(const QString &folder)
{
    if (DeleteDirectoryTree(folder, true) != 0)
        throw EFCreateError(folder);
}
} // namespace

std::unique_ptr<UserEntries> UserEntries::Find(const QString &mediumFolder)
{
    try {
        return std::make_unique<UserEntries>(IsMediumUnfinished(mediumFolder) ? GetAsideFolder(mediumFolder)
                                                                              : mediumFolder);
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

// As a small catalogue with the keys and the password of the medium.
void UserEntries::SetAside()
{
    const QString folder = GetAsideFolder(m_folder);
    const QString newFolder = folder + u".neu"_s; // until it is whole
    RemoveFolder(newFolder);
    CopyFileWithProgress(m_folder + projectFile, newFolder + projectFile);
    const QString keys = PathMap::FromNative(InstallationKeys::GetPublishedFile(PathMap::ToNative(m_folder)));
    if (IsExistingFile(keys))
        CopyFileWithProgress(keys, newFolder + u'\\' + UniExtractFileName(keys));
    TVakConfigExe config;
    config.SetMainConfigFile(newFolder + projectFile, true);
    for (const auto &setting : {Settings::h2DataFolder, Settings::h2LocalFolder})
        config.Write(setting, newFolder + "\\Data"_L1);
    TVakCopyToDb copy(config);
    if (!copy.CreateDatabase())
        throw EFCreateError(newFolder);
    copy.StartTransaction();
    CopyTo(copy);
    copy.CommitTransaction();
    copy.Close();
    RemoveFolder(folder);
    if (!UniRenameFile(newFolder, folder))
        throw EFCreateError(folder);
}

void UserEntries::DeleteAside(const QString &mediumFolder)
{
    RemoveFolder(GetAsideFolder(mediumFolder));
}
