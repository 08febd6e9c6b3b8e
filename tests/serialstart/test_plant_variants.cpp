/*
 * Exercises the list of plants that is kept in the configuration and written out as catalogue
 * files, and after that the dialog for customer settings. The plant tests start from two plants in
 * memory: SaveAndLoad takes them through the configuration, Export writes one of them to a file,
 * and a second TVakConfigExe opens that file to see what a reader of it would find. Export reuses
 * one file name, so a later export replaces what an earlier check has read. The last two tests
 * need no plants and work on the sample fixture directly.
 */
#include "serialstart/plant_variants.h"

#include "base/installation_keys.h"
#include "config/login_infos.h"
#include "config/medium_identity.h"
#include "serialstart/customer_settings.h"
#include "support/modal_window.h"
#include "support/sample_forms.h"
#include "support/scripted_user.h"
#include "ui/data_grid.h"

#include <QtTest/QTest>

namespace
{
// Plant 0 is Ulm and plant 1 is Graz/Nord. The "\\Elem0" keys, the indexes given to Export and
// Ulm() all rest on that order, and a plant added by a test gets index 2. The constructor saves
// nothing, so a test that needs the stored plants has to call SaveAndLoad first.
struct PlantVariants : SampleForms {
    PlantVariants()
    {
        // The two plants differ in database type, which lets a test see that the settings of one
        // don't reach the export of the other. The slash in the second name can't stand in a file
        // name; HaveFilesOfTheirOwn expects Graz_Nord.cvk for it.
        AddPlant(u"Ulm"_s, u"ADOMSSQL"_s, {{serverName, u"SRV-ULM"_s}, {useNativeClient, u"1"_s}});
        AddPlant(u"Graz/Nord"_s, u"MySQLNative"_s, {{serverName, u"db.graz"_s}, {server_Port, u"3307"_s}});
    }

    TBrannokDBConfigItem &AddPlant(const QString &name, const QString &type,
                                   const QMap<TDBConfigureValue, QString> &values)
    {
        // The cast holds as long as the list creates its items as TBrannokDBConfigItem. The
        // returned reference is to the item in the list, so changes made through it count without
        // adding it again.
        auto &plant = static_cast<TBrannokDBConfigItem &>(plants.AddItem());
        plant.Werk = name;
        plant.DatabaseType = type;
        for (auto value = values.cbegin(); value != values.cend(); ++value)
            plant.DbSettings[value.key()] = value.value();
        return plant;
    }
    // Replaces what is in memory by what was stored, so a check after it covers both directions.
    // Tests get the plant again through Ulm() afterwards instead of holding a reference across the
    // load.
    void SaveAndLoad()
    {
        plants.SaveToConfig(config, Settings::plantVariantsKey);
        plants.LoadFromConfig(config, Settings::plantVariantsKey);
    }
    QString Export(int index)
    {
        const QString fileName = catalogue.folder.Path(u"Export.cvk"_s);
        // An ASSERT can't be used in a function that returns a value, so the name is handed back
        // even if writing has failed, and the test goes on to its own checks.
        EXPECT_TRUE(plants.WriteVariantFile(fileName, index));
        return fileName;
    }
    TBrannokDBConfigItem &Ulm() { return plants.GetItem(0); }

    TBrannokDBConfigList plants;
    ScriptedUser user;
};
} // namespace

TEST_F(PlantVariants, KeepPasswordsEnciphered)
{
    Ulm().LoginUser = u"viewer"_s;
    // The é lies outside ASCII, so the round trip also shows that enciphering keeps such
    // characters.
    Ulm().LoginPassword = u"gehéim"_s;
    SaveAndLoad();
    EXPECT_EQ(Ulm().LoginPassword, u"gehéim"_s);
    const QString key = Settings::plantVariantsKey + "\\Elem0\\LoginInfo\\Password"_L1;
    // Looks for the plain ASCII beginning of the password. Comparing with the whole word would
    // miss a text that was merely stored with another encoding of the é.
    EXPECT_FALSE(config.ReadString(key).contains(u"geh"_s));

    // As they were stored before.
    config.DeleteKey(key);
    // Plain text has to be accepted when loading, or passwords stored in that form would be lost.
    config.WriteString(key, u"offen"_s);
    config.WriteInteger(Settings::plantVariantsKey + "\\Elem0\\ApplicationType"_L1, 7);
    plants.LoadFromConfig(config, Settings::plantVariantsKey);
    EXPECT_EQ(Ulm().LoginPassword, u"offen"_s);
    EXPECT_EQ(Ulm().GetCellText(5, {}), u"ORVEN"_s);
    // Saving again is what turns the plain text into the enciphered form: the key no longer holds
    // "offen", while the plant still yields it.
    SaveAndLoad();
    EXPECT_NE(config.ReadString(key), u"offen"_s);
    EXPECT_EQ(Ulm().LoginPassword, u"offen"_s);
}

// The export must hold what a reader needs, which is the database of its plant, the login, the key
// and the kind of catalogue, and must leave out the other plants, the download address and the
// upload passwords.
TEST_F(PlantVariants, GetCataloguesWithTheirDatabaseAlone)
{
    Ulm().LoginAuto = true;
    Ulm().LoginUser = u"viewer"_s;
    Ulm().LoginPassword = u"geheim"_s;
    Ulm().CDKey = u"ULM-1"_s;
    Ulm().ApplicationType = TBrannokDBConfigItem::Training;
    SaveAndLoad();
    // The name of the other plant is put below a variant as well, so the search for "Graz" in the
    // exported file also covers lists of plants that are stored there.
    config.WriteString(u"Variants\\Messe\\"_s + Settings::plantVariantsKey + "\\Elem0\\Werk"_L1, u"Graz/Nord"_s);
    config.WriteString(u"USER\\Update\\Download\\Http\\URL"_s, u"http://author"_s);
    const QString upload = u"USER\\Update\\Upload\\Ftp\\"_s;
    config.WriteString(upload + "Server"_L1, u"ftp.maker"_s);
    // The password is written to the main settings and to the variant, as both have to lose it.
    // The server beside it is expected to stay.
    for (const QString &key : {upload, "Variants\\Messe\\"_L1 + upload})
        config.WriteEncryptedString(key + "Password"_L1, u"publish"_s);

    TVakConfigExe exported;
    exported.SetMainConfigFile(Export(0), true);
    EXPECT_EQ(exported.GetDataBaseType(), u"ADOMSSQL"_s);
    EXPECT_EQ(exported.ReadString(u"DATABASE\\ADOMSSQL\\DataSource"_s), u"SRV-ULM"_s);
    EXPECT_TRUE(exported.ReadBool(u"DATABASE\\ADOMSSQL\\UseNativeClient"_s, false));
    QString name, password;
    bool useNTSecurity = true;
    EXPECT_TRUE(ReadLoginInfos(exported, u"ADOMSSQL"_s, name, password, useNTSecurity));
    EXPECT_EQ(name + u'/' + password, u"viewer/geheim"_s);
    EXPECT_FALSE(exported.KeyExists(u"DATABASE\\H2Database"_s));
    EXPECT_FALSE(exported.KeyExists(u"USER\\Update\\Download\\Http"_s));
    EXPECT_EQ(exported.ReadString(upload + "Server"_L1), u"ftp.maker"_s);
    for (const QString &key : {upload, "Variants\\Messe\\"_L1 + upload})
        EXPECT_FALSE(exported.KeyExists(key + "Password"_L1));
    EXPECT_EQ(exported.ReadString(u"VIEWER\\Kennung"_s), u"ULM-1"_s);
    EXPECT_EQ(exported.Read(Settings::dvdKind), DvdKind::Training);
    // The training type of the plant shows in two places: in the kind of catalogue and in the
    // image, which is taken from the setting for the training picture.
    EXPECT_EQ(exported.ReadString(u"Custom\\Image"_s), config.ReadString(Settings::trainingPicture.key));
    // Searching the bytes of the file finds a value under whatever key it was left. The search
    // heeds case, so "db.graz" is listed besides "Graz". The login password was readable above,
    // yet must not appear in plain.
    const QByteArray text = catalogue.folder.Read(u"Export.cvk"_s);
    for (const char *secret : {"Graz", "db.graz", "geheim", "http://author"})
        EXPECT_FALSE(text.contains(secret)) << secret;

    // The same object is pointed at the file that was just overwritten with plant 1. The list
    // comparison heeds order and admits no further key, and the port given as the text "3307" is
    // read back as a number.
    exported.SetMainConfigFile(Export(1), true);
    EXPECT_EQ(exported.ReadSubKeys(u"DATABASE\\MySQLNative"_s),
              (QStringList{u"LoginInfo"_s, u"Host"_s, u"Port"_s, u"Database"_s, u"SupportTransactions"_s,
                           u"MaxTransactionRows"_s}));
    EXPECT_EQ(exported.ReadInteger(u"DATABASE\\MySQLNative\\Port"_s, 0), 3307);
    EXPECT_FALSE(exported.KeyExists(u"DATABASE\\ADOMSSQL"_s));
}

// A file written to another folder must still lead to the documents and the picture of the
// original catalogue, so paths can't be taken over as if they were relative to the new place.
TEST_F(PlantVariants, FindTheFilesOfTheCatalogueFromElsewhere)
{
    const QString logo = u"VIEWER\\Logos\\Start"_s;
    config.SetPdfPath(catalogue.folder.Path(u"documents"_s));
    config.WriteFileName(logo, catalogue.folder.Write(u"start.png"_s));
    SaveAndLoad();
    const StoredTempDir elsewhere;
    ASSERT_TRUE(plants.WriteVariantFile(elsewhere.Path(u"Export.cvk"_s), 0));
    TVakConfigExe exported;
    exported.SetMainConfigFile(elsewhere.Path(u"Export.cvk"_s), true);
    EXPECT_EQ(exported.GetPdfPath(), catalogue.folder.Path(u"documents"_s));
    EXPECT_EQ(exported.ReadFileName(logo), catalogue.folder.Path(u"start.png"_s));
    EXPECT_EQ(exported.Read(Settings::catalogueIdentifier), Ulm().CDKey);
}

// The login in an exported file must be readable without the keys of the computer that wrote it.
// One file lies in a subfolder and one directly in the catalogue folder, and writing them must not
// create a key file there either.
TEST_F(PlantVariants, LogInViewersOnOtherComputers)
{
    Ulm().LoginAuto = true;
    Ulm().LoginUser = u"viewer"_s;
    Ulm().LoginPassword = u"geheim"_s;
    SaveAndLoad();
    QDir(catalogue.folder.Native()).mkdir(u"Werke"_s);
    const QString fileName = catalogue.folder.Path(u"Werke\\Ulm.cvk"_s);
    ASSERT_TRUE(plants.WriteVariantFile(fileName, 0));
    const QString besideAuthor = Export(0);
    EXPECT_EQ(QDir(catalogue.folder.Native()).entryList({u"*.keys"_s}), QStringList());

    // Plays the other computer: keys are now looked for in a folder that this test has put nothing
    // into.
    InstallationKeys::SetFolder(catalogue.folder.Native(u"other"_s));
    // The folder applies beyond this test, so the guard puts it back on every way out of the
    // function.
    const auto restore = qScopeGuard([] { InstallationKeys::SetFolder(PathMap::DataFolder()); });
    TVakConfigExe exported;
    for (const QString &file : {fileName, besideAuthor}) {
        exported.SetMainConfigFile(file, true);
        QString name, password;
        bool useNTSecurity = true;
        EXPECT_TRUE(ReadLoginInfos(exported, u"ADOMSSQL"_s, name, password, useNTSecurity));
        EXPECT_EQ(password, u"geheim"_s) << qPrintable(file);
    }
}

TEST_F(PlantVariants, NeverDamageOtherCatalogues)
{
    SaveAndLoad();
    // A plant of this type is refused by a plain false and leaves no file behind. Writing onto the
    // open catalogue, as tried below, throws instead.
    AddPlant(u"Lokal"_s, u"H2Database"_s, {});
    EXPECT_FALSE(plants.WriteVariantFile(catalogue.folder.Path(u"Lokal.cvk"_s), 2));
    EXPECT_FALSE(QFile::exists(catalogue.folder.Native(u"Lokal.cvk"_s)));

    // The same file is named in three ways: by its path, in capitals and through a link. Comparing
    // the path texts alone would let the last two through and overwrite the project.
    const QString project = config.GetMainConfigFile();
    const QString link = catalogue.folder.Path(u"Link.cvk"_s);
    ASSERT_TRUE(QFile::link(PathMap::ToNative(project), PathMap::ToNative(link)));
    for (const QString &fileName : {project, UpperCaseText(project), link})
        EXPECT_THROW(plants.WriteVariantFile(fileName, 0), CVException) << fileName.toStdString();
    EXPECT_EQ(TVakConfigExe().SetMainConfigFile(project, true), true);
    EXPECT_EQ(config.GetDataBaseType(), u"H2Database"_s);
}

TEST_F(PlantVariants, HaveFilesOfTheirOwn)
{
    // Names clash when they lead to the same file, not just when they are equal: "ULM" differs
    // from "Ulm" in case alone, and "graz:nord" from "Graz/Nord" in case and in a character that
    // file names can't hold.
    for (const QString &name : {u"Ulm"_s, u"ULM"_s, u"graz:nord"_s})
        EXPECT_FALSE(plants.IsUniquePlantName(name));
    // The script runs in this order: a taken name, the complaint, then giving up at the repeated
    // question. AddItem has put the plant into the list by then, so it is deleted afterwards in
    // spite of the cancelled edit.
    user.Enter(u"ULM"_s);
    user.Expect(u"existiert schon"_s);
    user.Enter(std::nullopt);
    EXPECT_FALSE(plants.EditItem(plants.AddItem(), owner));
    plants.Delete(2);

    SaveAndLoad();
    // The list form is a temporary that lives until the handler has returned, so the handler must
    // not leave anything behind that still uses it.
    const auto exportAll = [this] { plants.ExtraActions[2].Handler(*std::make_unique<TBaseFormListEdit>(&owner), -1); };
    QDir(catalogue.folder.Native()).mkdir(u"Werke"_s);
    // The folder is entered with a trailing backslash, and LastExportPath keeps it without one,
    // also after saving and loading.
    user.Enter(catalogue.folder.Path(u"Werke\\"_s));
    exportAll();
    EXPECT_EQ(QDir(catalogue.folder.Native(u"Werke"_s)).entryList({u"*.cvk"_s}),
              (QStringList{u"Graz_Nord.cvk"_s, u"Ulm.cvk"_s}));
    SaveAndLoad();
    EXPECT_EQ(plants.LastExportPath, catalogue.folder.Path(u"Werke"_s));
    // AddPlant doesn't go through the dialog and its check for names, so the clash has to be found
    // by the export itself, which names both plants. No folder is scripted for this call.
    AddPlant(u"ulm"_s, u"ADOMSSQL"_s, {}); // of a catalogue from before
    user.Expect(u"\"Ulm\" und \"ulm\""_s);
    exportAll();
}

TEST_F(PlantVariants, AreChangedByTheOkOfTheirDialog)
{
    config.SetPelmarIstRunning(true);
    // Each handler is set before the click that opens its dialog, because that click doesn't
    // return until the dialog is closed. The plant dialog opens the settings, and these open the
    // login; both inner dialogs end with OK, so the outer button alone decides.
    const auto edit = [&](const QString &button) {
        WhenModal([button](QDialog &dialog) {
            EXPECT_FALSE(Find<QRadioButton>(dialog, u"H2Database"_s).isEnabled());
            WhenModal([](QDialog &settings) {
                auto &server = Find<QComboBox>(settings, u"edtDataSource"_s);
                EXPECT_EQ(server.currentText(), u"SRV-ULM"_s);
                EXPECT_TRUE(Find<QCheckBox>(settings, u"cbxUseNativeClient"_s).isChecked());
                server.setEditText(u"SRV-2"_s);
                WhenModal([](QDialog &login) {
                    Find<QLineEdit>(login, u"EditUser"_s).setText(u"viewer"_s);
                    Find<QPushButton>(login, u"btnOk"_s).click();
                });
                Find<QPushButton>(settings, u"ButtonLoginInfos"_s).click();
                Find<QPushButton>(settings, u"btnOk"_s).click();
            });
            Find<QPushButton>(dialog, u"btnSettings"_s).click();
            Find<QPushButton>(dialog, button).click();
        });
        return plants.EditItem(Ulm(), owner);
    };
    // Cancelling the outer dialog also drops what the inner ones had confirmed: server and empty
    // user still join to "SRV-ULM". The second run starts by finding that server again.
    EXPECT_FALSE(edit(u"btnAbbrechen"_s));
    EXPECT_EQ(Ulm().DbSettings[serverName] + Ulm().LoginUser, u"SRV-ULM"_s);
    EXPECT_TRUE(edit(u"btnOk"_s));
    EXPECT_EQ(Ulm().DbSettings[serverName] + Ulm().LoginUser, u"SRV-2viewer"_s);
    EXPECT_TRUE(Ulm().LoginAuto) << "the viewer would ask for it";
}

TEST_F(SampleForms, CustomerSettingsAreStoredByTheirDialog)
{
    const QString structure = u"Plugin\\BrannokStart\\General\\"_s;
    config.DeleteKey(structure + "EngineListTyps"_L1);
    // With the list deleted and this single value present, the dialog has to start with one entry,
    // MASCHINE.
    config.WriteString(structure + "EngineListTyp"_L1, u"MASCHINE"_s);
    config.WriteString(u"Plugin\\BrannokStart\\DokuInPartsList\\MaschineListType"_s, u"gone"_s);
    WhenModal([](QDialog &dialog) {
        auto &types = Find<QListWidget>(dialog, u"lbxMaschEbeneType"_s);
        auto &type = Find<QComboBox>(dialog, u"ComboBoxMaschEbeneType"_s);
        auto &add = Find<QPushButton>(dialog, u"btnAdd"_s);
        EXPECT_EQ(types.count(), 1);
        type.setEditText(u"MASCHINE"_s);
        EXPECT_FALSE(add.isEnabled()) << "is there already";
        for (const QString &name : {u"A"_s, u"B"_s}) {
            type.setEditText(name);
            add.click();
        }
        // The list is MASCHINE, A, B here. Deleting row 1 removes A and selects B, which the next
        // "Delete" then removes, leaving MASCHINE with B still in the edit field.
        types.setCurrentRow(1);
        Find<QPushButton>(dialog, u"btnDelete"_s).click();
        EXPECT_EQ(types.currentItem()->text(), u"B"_s);
        type.setEditText(u"B"_s);
        Find<QPushButton>(dialog, u"btnDelete"_s).click();
        EXPECT_TRUE(add.isEnabled()); // "Apply" takes it
        Find<QComboBox>(dialog, u"cbxFallbackLanguage"_s).setCurrentIndex(0);
        Find<QComboBox>(dialog, u"cbxMachineLevel"_s).setCurrentIndex(0);
        Find<QPushButton>(dialog, u"btnUebernehmen"_s).click();
        // This deletion comes after "Apply" and is discarded, so the stored list stays MASCHINE,
        // B.
        Find<QPushButton>(dialog, u"btnDelete"_s).click();
        ScriptedUser user; // is asked for what came after the last "Apply"
        user.Expect(u"Sollen die Änderungen verworfen werden?"_s, mbYes);
        Find<QPushButton>(dialog, u"btnAbbrechen"_s).click();
    });
    ShowBrannokConfiguration(&owner);
    EXPECT_EQ(config.ReadStringList(structure + "EngineListTyps"_L1), (QStringList{u"MASCHINE"_s, u"B"_s}));
    // The default "-" tells a key that holds an empty text from one that is missing: the first
    // entry of the box must overwrite "gone" with an empty text.
    EXPECT_EQ(config.ReadString(u"Plugin\\BrannokStart\\DokuInPartsList\\MaschineListType"_s, u"-"_s), QString());
    TVakFilter filter;
    filter.LoadFromConfig(config, nullptr);
    EXPECT_EQ(config.ReadString(structure + "FallbackLanguage"_L1), filter.NameAt(0));
}

TEST_F(SampleForms, CustomerSettingsThatWereNotTouchedStayAsOthersHaveStoredThem)
{
    const QString types = u"Plugin\\BrannokStart\\General\\EngineListTyps"_s;
    const QString substitutions = u"Plugin\\BrannokStart\\PartsSearch\\SearchInSubst"_s;
    // The opposite of the stored value, so the write below is sure to change something.
    const bool others = !config.ReadBool(substitutions, false);
    WhenModal([&](QDialog &dialog) {
        // These writes happen while the dialog is already open. Storing every field on OK would
        // put its older values over them, so just the level touched here may be written.
        config.WriteStringList(types, {u"A"_s, u"B"_s});
        config.WriteBool(substitutions, others);
        Find<QComboBox>(dialog, u"cbxMachineLevel"_s).setCurrentIndex(0);
        Find<QPushButton>(dialog, u"btnOk"_s).click();
    });
    ShowBrannokConfiguration(&owner);
    EXPECT_EQ(config.ReadStringList(types), (QStringList{u"A"_s, u"B"_s}));
    EXPECT_EQ(config.ReadBool(substitutions, false), others);
}
