/*
 * Keeps the list of plants in the configuration of the project and exports, for one plant or for
 * all, a copy of the project file that uses the plant's own database. LoadFromConfig and
 * SaveToConfig of an item use the same keys, with the names of the database settings taken from
 * dbValues. Both exports end in WriteVariantFile, which changes a temporary copy step by step and
 * puts it in place only when it is complete. The table exportedTypes decides which types of
 * database can be exported and where their settings go.
 */
#include "serialstart/plant_variants.h"

#include "serialstart/plant_dialogs.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "config/login_infos.h"
#include "config/medium_identity.h"
#include "config/program_settings.h"
#include "db/model/database_types.h"
#include "dbbackends/database_settings.h"
#include "search/fulltext_index.h"
#include "ui/message_dialogs.h"

#include <QTemporaryDir>

namespace
{
// A plant holds all its database settings as text; the kind tells WriteDbValue in which form one
// goes into an exported file.
enum class DbValueKind { Text, Boolean, Integer };

// Indexed by TDBConfigureValue, so the rows must keep the order of that enumeration. The names are
// keys in saved configurations: one that is spelled differently no longer finds its stored value.
const struct {
    QString name;
    DbValueKind kind;
} dbValues[DBConfigureValueCount] = {
    {u"serverMode"_s, DbValueKind::Boolean},
    {u"dataPath"_s, DbValueKind::Text},
    {u"localPath"_s, DbValueKind::Text},
    {u"serverName"_s, DbValueKind::Text},
    {u"server_Port"_s, DbValueKind::Integer},
    {u"serverDatabase"_s, DbValueKind::Text},
    {u"serverTableSpace"_s, DbValueKind::Text},
    {u"serverAlias"_s, DbValueKind::Text},
    {u"supportTransactions"_s, DbValueKind::Boolean},
    {u"maxTransactionRows"_s, DbValueKind::Integer},
    {u"netWorkLibrary"_s, DbValueKind::Text},
    {u"useWindowsAuthentification"_s, DbValueKind::Boolean},
    {u"useSnapShotIsolation"_s, DbValueKind::Boolean},
    {u"useCLOBS"_s, DbValueKind::Boolean},
    {u"useDeleteInsteadOfUpdate"_s, DbValueKind::Boolean},
    {u"useNativeClient"_s, DbValueKind::Boolean},
    {u"useNVarcharMax"_s, DbValueKind::Boolean},
};

// The settings of the types of database that catalogues can be exported for.
using DbOptions = std::vector<std::pair<TDBConfigureValue, QString>>;
// Pairs each setting of a plant with its key in the exported catalogue. A type that is not listed
// cannot be exported. maxTransactionRows is left out because WriteDatabase writes it for every
// type.
const std::map<QString, DbOptions> exportedTypes = {
    {u"ADOMSSQL"_s,
     {{serverName, Settings::msSqlServer.key},
      {serverDatabase, Settings::msSqlDatabase.key},
      {netWorkLibrary, Settings::msSqlNetwork.key},
      {useWindowsAuthentification, Settings::msSqlSystemLogin.key},
      {useSnapShotIsolation, Settings::msSqlSnapshots.key},
      {useNativeClient, Settings::msSqlNativeClient.key},
      {useNVarcharMax, Settings::msSqlMaxTypes.key}}},
    {u"MySQLNative"_s,
     {{serverName, Settings::mySqlHost.key},
      {server_Port, Settings::mySqlPort.key},
      {serverDatabase, Settings::mySqlDatabase.key},
      {supportTransactions, Settings::mySqlTransactions.key}}},
    {u"OracleNative"_s,
     {{serverTableSpace, Settings::oracleOwner.key},
      {serverAlias, Settings::oracleAlias.key},
      {useCLOBS, Settings::oracleClobs.key},
      {useDeleteInsteadOfUpdate, Settings::oracleInsertsForUpdate.key}}},
};

void WriteDbValue(TVakConfig &config, const QString &key, TDBConfigureValue value, const QString &text)
{
    // The text "3306" is written as the number 3306. Text that is no number, an empty one
    // included, becomes 0, which is what toInt returns for it.
    switch (dbValues[value].kind) {
    case DbValueKind::Text:
        return config.WriteString(key, text);
    case DbValueKind::Boolean:
        return config.WriteBool(key, TextToBool(text));
    case DbValueKind::Integer:
        return config.WriteInteger(key, text.toInt());
    }
}

// Also where a variant of the configuration has settings of its own.
void DeleteEverywhere(TVakConfig &config, const QString &key)
{
    config.DeleteKey(key);
    config.DeleteKeyInAllVariants(key);
}

void WriteDatabase(TVakConfig &target, const TBrannokDBConfigItem &plant, const DbOptions &options)
{
    // The settings of all types go first, so that the exported file does not keep those of the
    // project's own database. This has to come before the writing, because the plant's type is
    // among them.
    for (const DatabaseType &type : AllDatabaseTypes())
        DeleteEverywhere(target, "DATABASE\\"_L1 + type.id);
    target.Write(Settings::databaseType, plant.DatabaseType);
    const QString key = "DATABASE\\"_L1 + plant.DatabaseType;
    WriteLoginInfos(target, plant.DatabaseType, plant.LoginAuto, plant.LoginUser, plant.LoginPassword,
                    plant.UseNTSecurity);
    for (const auto &[value, setting] : options)
        WriteDbValue(target, setting, value, plant.DbSettings[value]);
    // Lies below the key of the chosen type, so it is written here and not through the table. An
    // empty setting gives 0.
    target.Write(Settings::maxTransactionRows.Of(key), plant.DbSettings[maxTransactionRows].toInt());
}

void WriteUpdates(TVakConfig &target, const TBrannokDBConfigItem &plant)
{
    target.Write(Settings::updatesEnabled, plant.UseUpdateManager);
    // Without updates the whole download branch goes, so that no address taken over from the
    // project stays behind.
    if (plant.UseUpdateManager)
        target.WriteString(u"USER\\Update\\Download\\Http\\URL"_s, plant.UpdateURL);
    else
        target.DeleteSubKeys(u"USER\\Update\\Download"_s);
}

// Relative names mean something in the folder of the project file alone. What is a file there is named as a whole, and
// so are these folders.
void KeepPlaces(TVakConfig &project, TVakConfig &target)
{
    static const QStringList folders = {Settings::pdfFolder.key, Settings::fulltextFolder.key,
                                        u"PELMAR\\IMPORT\\DokuExcel\\PDFPfad"_s};
    // Compares the end of the key, so that the same setting below a longer path is found as well.
    const auto isFolder = [](const QString &key) {
        return std::ranges::any_of(folders, [&](const QString &folder) { return key.endsWith(folder); });
    };
    const QString place = UniExtractFileDir(project.GetMainConfigFile());
    // A missing key would give the default of the new place, so the project's value is written
    // out. This happens before the loop, which completes it if it is relative.
    if (!target.KeyExists(Settings::fulltextFolder.key)) // it has its usual place there
        target.WriteString(Settings::fulltextFolder.key, project.Read(Settings::fulltextFolder));
    for (const QString &key : target.ReadSubKeysRecursive({})) {
        const QString name = target.ReadString(key);
        const QString path = place + u'\\' + name;
        // With the project in C:\Kat, logo.png becomes C:\Kat\logo.png if that file exists, while
        // a value that names no file there stays as it is. The listed folders are completed
        // without that test, so they need not exist yet. Empty values and full paths are left
        // alone.
        if (!name.isEmpty() && !IsFullPathName(name) && (isFolder(key) || IsExistingFile(path)))
            target.WriteString(key, path);
    }
}

QString FileNameOf(const QString &plant)
{
    // Two plant names can become equal once invalid characters are replaced. That is why
    // IsUniquePlantName and HaveDifferentFiles compare file names and not the names of the plants.
    return ReplaceInvalidFileNameChars(plant) + ".cvk"_L1;
}

bool IsSamePlace(const QString &a, const QString &b)
{
    // Compares what lies on the disk and not the spelling of the paths. If the first place does
    // not exist, the answer is false.
    const FileStamp file = FileStamp::Of(a);
    return file.Exists() && file == FileStamp::Of(b);
}

void ShowExportError()
{
    ShowErrorBox(TranslateText(u"!!Fehler beim Speichern."_s));
}
} // namespace

void TBrannokDBConfigItem::LoadFromConfig(TVakConfig &config, const QString &key)
{
    Werk = config.ReadString(key + "\\Werk"_L1);
    DatabaseType = config.ReadString(key + "\\TYP"_L1, u"ADOMSSQL"_s);
    LoginAuto = config.ReadBool(key + "\\LoginInfo\\Auto"_L1, false);
    LoginUser = config.ReadString(key + "\\LoginInfo\\User"_L1);
    // Older ones are not enciphered.
    const QString password = key + "\\LoginInfo\\Password"_L1;
    // The attribute Version tells the two forms apart. SaveToConfig writes the enciphered form
    // alone, so a plain password is converted when the plant is next saved.
    LoginPassword = config.ReadAttribute(password, u"Version"_s).isEmpty() ? config.ReadString(password)
                                                                           : config.ReadEncryptedString(password);
    UseNTSecurity = config.ReadBool(key + "\\LoginInfo\\UseNTSecurity"_L1, false);
    for (int i = 0; i < DBConfigureValueCount; ++i)
        DbSettings[i] = config.ReadString(key + u'\\' + dbValues[i].name);
    UseUpdateManager = config.ReadBool(key + "\\UseUpdateManager"_L1, false);
    UpdateURL = config.ReadString(key + "\\UpdateURL"_L1);
    CDKey = config.ReadString(key + "\\CDKey"_L1);
    ApplicationType = config.ReadInteger(key + "\\ApplicationType"_L1, Documentation);
    // WriteVariantFile casts this number to DvdKind, so one outside the known range must not get
    // through.
    if (ApplicationType < Documentation || ApplicationType > Neither)
        ApplicationType = Documentation;
}

void TBrannokDBConfigItem::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteString(key + "\\Werk"_L1, Werk);
    config.WriteString(key + "\\TYP"_L1, DatabaseType);
    config.WriteBool(key + "\\LoginInfo\\Auto"_L1, LoginAuto);
    config.WriteString(key + "\\LoginInfo\\User"_L1, LoginUser);
    config.WriteEncryptedString(key + "\\LoginInfo\\Password"_L1, LoginPassword, 1);
    config.WriteBool(key + "\\LoginInfo\\UseNTSecurity"_L1, UseNTSecurity);
    for (int i = 0; i < DBConfigureValueCount; ++i) {
        const QString valueKey = key + u'\\' + dbValues[i].name;
        // Deleting instead of skipping also removes what an earlier save left there.
        // LoadFromConfig reads a missing key as empty text again.
        if (DbSettings[i].isEmpty())
            config.DeleteKey(valueKey);
        else
            config.WriteString(valueKey, DbSettings[i]);
    }
    config.WriteBool(key + "\\UseUpdateManager"_L1, UseUpdateManager);
    config.WriteString(key + "\\UpdateURL"_L1, UpdateURL);
    config.WriteString(key + "\\CDKey"_L1, CDKey);
    config.WriteInteger(key + "\\ApplicationType"_L1, ApplicationType);
}

QString TBrannokDBConfigItem::GetCellText(int column, const QString &) const
{
    // Types of database name their place differently: the settings for OracleNative are an alias
    // and a table space, where the others have a server and a database. Whichever is filled in
    // appears in the shared column.
    const auto firstOf = [this](TDBConfigureValue a, TDBConfigureValue b) {
        return DbSettings[a].isEmpty() ? DbSettings[b] : DbSettings[a];
    };
    switch (column) {
    case 0:
        return Werk;
    case 1:
        return firstOf(serverName, serverAlias);
    case 2:
        return firstOf(serverDatabase, serverTableSpace);
    case 3:
        return TranslateText(UseUpdateManager ? u"!!Ja"_s : u"!!Nein"_s);
    case 4:
        return CDKey;
    default:
        // The order is that of the radio buttons in the dialog for further settings. A number
        // without an entry gives an empty cell, since value() does not fail outside the list.
        return QStringList{u"ORVEN"_s, u"KELDRIN"_s}.value(ApplicationType);
    }
}

TBrannokDBConfigList::TBrannokDBConfigList()
{
    // The first two actions work on the row they are given, the third on the whole list. The
    // callbacks hold a pointer to this list, so they stay bound to it even when the actions are
    // copied.
    ExtraActions = {
        {true, u"!!Sonstige Einstellungen"_s, u"ImgPreferences"_s,
         [this](TBaseFormListEdit &editor, int row) { return EditVariantExtras(GetItem(row), &editor); }},
        {true, u"!!Variante exportieren"_s, u"ImgExportDatabase"_s,
         [this](TBaseFormListEdit &, int row) { ExportVariant(row); }},
        {false, u"!!Alle Varianten exportieren"_s, u"ImgExportDatabase"_s,
         [this](TBaseFormListEdit &, int) { ExportAllVariants(); }},
    };
}

void TBrannokDBConfigList::LoadFromConfig(TVakConfig &config, const QString &key)
{
    TConfigList::LoadFromConfig(config, key);
    LastExportPath = config.ReadAttribute(key, u"LastExportPath"_s);
    // Until a folder has been chosen, exports start in the folder of the project file.
    if (LastExportPath.isEmpty())
        LastExportPath = UniExtractFileDir(config.GetMainConfigFile());
}

void TBrannokDBConfigList::SaveToConfig(TVakConfig &config, const QString &key) const
{
    ConfigCache bracket(config);
    TConfigList::SaveToConfig(config, key);
    config.WriteAttribute(key, u"LastExportPath"_s, LastExportPath);
    bracket.Finish();
}

QList<TListViewColDesc> TBrannokDBConfigList::GetColumns() const
{
    // The order is that of the column numbers in GetCellText: Werk is column 0, and CD-Typ is
    // column 5, which its default case serves.
    return {{u"!!Werk"_s, 15},    {u"!!Server"_s, 20},         {u"!!Datenbank"_s, 20},
            {u"!!Updates"_s, 10}, {u"!!Katalogkennung"_s, 20}, {u"!!CD-Typ"_s, 10}};
}

bool TBrannokDBConfigList::EditItem(TConfigItem &item, TVakForm &owner)
{
    return EditPlantDatabase(static_cast<TBrannokDBConfigItem &>(item), *this, &owner);
}

bool TBrannokDBConfigList::IsUniquePlantName(const QString &name) const
{
    for (int i = 0; i < GetCount(); ++i) {
        // Capital and small letters count as equal, so Nord is refused when NORD exists: both
        // would be written to the same file on Windows. The name is compared with all plants of
        // the list, so this is a test for new names.
        if (UpperCaseText(FileNameOf(GetItem(i).Werk)) == UpperCaseText(FileNameOf(name)))
            return false;
    }
    return true;
}

void TBrannokDBConfigList::ExportVariant(int index) const
{
    // Tested before the dialog opens, so that nobody chooses a file for a plant that cannot be
    // exported.
    if (!exportedTypes.contains(GetItem(index).DatabaseType))
        return ShowExportError();
    // First the name that the dialog proposes, then the one that was chosen in it.
    QString fileName = FileNameOf(GetItem(index).Werk);
    if (ExecuteSaveFileDialog(u".cvk"_s, TranslateText(u"!!Corvane-Katalog (*.cvk)|*.cvk|Alle Dateien (*.*)|*.*"_s),
                              LastExportPath, {}, fileName))
        WriteVariantFile(fileName, index);
}

void TBrannokDBConfigList::ExportAllVariants()
{
    QString folder = LastExportPath;
    // Name clashes are looked for before the folder is asked for, because one export would
    // overwrite another from the same run. Giving up in the dialog ends the export without a
    // message.
    if (!HaveDifferentFiles() || !UserInteraction::Current().ChooseFolder({}, folder))
        return;
    LastExportPath = StripTrailingDelimiters(folder);
    // Written at once, so the folder is remembered even if the list itself is not saved
    // afterwards.
    Config->WriteAttribute(Settings::plantVariantsKey, u"LastExportPath"_s, LastExportPath);
    const auto report =
        UserInteraction::Current().StartProgress(TranslateText(u"!!Konfigurationen erstellen"_s), false, false);
    report->Step({}, GetCount());
    for (int i = 0; i < GetCount(); ++i) {
        const QString fileName = LastExportPath + u'\\' + FileNameOf(GetItem(i).Werk);
        report->Position(i, [&] { return ShortenMiddle50(PathMap::ToNative(fileName)); });
        UserInteraction::Current().UpdateMainFormNow();
        // The first plant with a type that cannot be exported ends the run. Files written before
        // it stay, and later plants get none.
        if (!WriteVariantFile(fileName, i))
            return ShowExportError();
    }
    report->Position(GetCount());
}

// Those that were entered long ago may not.
bool TBrannokDBConfigList::HaveDifferentFiles() const
{
    QHash<QString, QString> plants;
    for (int i = 0; i < GetCount(); ++i) {
        const QString &plant = GetItem(i).Werk;
        // A file name that is new in the hash starts with an empty text, which means that no plant
        // has taken it yet. With Nord and NORD the second one finds Nord under NORD.CVK, and the
        // message names both.
        QString &other = plants[UpperCaseText(FileNameOf(plant))];
        if (!other.isEmpty()) {
            ShowErrorMessage(WideFormatText(
                TranslateText(u"!!Die Kataloge der Werke \"%s\" und \"%s\" hätten denselben Dateinamen."_s),
                {other, plant}));
            return false;
        }
        other = plant;
    }
    return true;
}

bool TBrannokDBConfigList::WriteVariantFile(const QString &fileName, int index) const
{
    const TBrannokDBConfigItem &plant = GetItem(index);
    const auto options = exportedTypes.find(plant.DatabaseType);
    // Tested before any file is touched. This is the only case that returns false; the project
    // file as target raises an exception.
    if (options == exportedTypes.end())
        return false;
    const QString project = Config->GetMainConfigFile();
    // Compared on the disk, so that another spelling of the project's path is recognised too.
    if (IsSamePlace(project, fileName))
        throw CVException(TranslateText(u"!!Der geöffnete Katalog kann nicht überschrieben werden."_s) + "\r\n"_L1 +
                          PathMap::ToNative(fileName));

    // Changed apart: a file with the plant's name never holds another database.
    const QTemporaryDir folder;
    // The temporary folder is deleted with the copy when this function ends, also through an
    // exception. PathMap turns Qt's path into the form that the program's own file functions take.
    const QString copy = PathMap::FromNative(folder.filePath(u"Katalog.cvk"_s));
    QByteArray content;
    ReadFileToString(project, content);
    WriteStringToFile(copy, content);
    {
        // Lives in a block of its own, so that the configuration is done with the copy before its
        // content is read back below.
        TVakConfigExe target;
        target.SetMainConfigFile(copy, true);
        ConfigCache bracket(target);
        // The list holds the logins of all plants, and a file for one plant must not carry those
        // of the others.
        DeleteEverywhere(target, Settings::plantVariantsKey);
        for (const QString &key : target.ReadSubKeysRecursive({})) { // who reads it may not publish
            if (key.contains("USER\\Update\\Upload\\"_L1) && key.endsWith("Password"_L1))
                target.DeleteKey(key);
        }
        WriteDatabase(target, plant, options->second);
        WriteUpdates(target, plant);
        // The picture is read from the project and takes the place of three images in the copy.
        if (plant.ApplicationType == TBrannokDBConfigItem::Training) {
            const QString picture = Config->ReadString(Settings::trainingPicture.key);
            for (const auto key : {"VIEWER\\Logos\\Start"_L1, "Custom\\Image"_L1, "Custom\\ImageAbout"_L1})
                target.WriteString(key, picture);
        }
        // The cast takes over the number unchanged, so the values of ApplicationType and DvdKind
        // have to correspond.
        target.Write(Settings::dvdKind, DvdKind(plant.ApplicationType));
        target.Write(Settings::hasIdentifier, !plant.CDKey.isEmpty());
        target.Write(Settings::catalogueIdentifier, plant.CDKey);
        // In the project's own folder relative names keep their meaning. Elsewhere they are
        // completed last, after all other values are written, so that the picture set above is
        // covered as well.
        if (!IsSamePlace(UniExtractFileDir(project), UniExtractFileDir(fileName)))
            KeepPlaces(*Config, target);
        // Comes after the last change and before the copy is read back.
        bracket.Finish();
    }
    ReadFileToString(copy, content);
    // Nothing has touched the target until now, so an error in an earlier step leaves an existing
    // file there as it was.
    ReplaceAtomically(fileName, content);
    return true;
}
