/*
 * Checks TVakConfigNat and TVakConfigExe, which spread the keys over several files, and how the
 * file of the user follows a project. A test sets the main file first, then lets MakeUserCfg find
 * or create the user's file and attaches it to USER with SetFileForKey. Until then keys below USER
 * go into the project, which is how tests play the maker; afterwards they go to the user.
 * CompareAndUpdateUserCfg brings later changes of the maker over without touching what the user
 * has chosen.
 */
#include "config/config_store.h"

#include "base/file_system.h"
#include "base/registry.h"
#include "base/wide_text.h"
#include "config/config_facade.h"
#include "config/config_file.h"
#include "config/order_settings.h"
#include "config/program_settings.h"
#include "config/user_folder.h"
#include "config/user_settings.h"
#include "support/scripted_user.h"
#include "support/stored_temp_dir.h"

#include <QTest>

struct ConfigStore : testing::Test, StoredTempDir {
};

TEST_F(ConfigStore, RoutesKeysByTheLongestPrefix)
{
    TVakConfigNat config;
    EXPECT_THROW(config.ReadString(u"A"_s), CVException);
    ASSERT_TRUE(config.SetMainConfigFile(Path(u"main.cvk"_s), true));
    ASSERT_TRUE(config.SetFileForKey(u"USER"_s, Path(u"user.cfg"_s), true));
    ASSERT_TRUE(config.SetFileForKey(u"USER\\Plugin"_s, Path(u"plugin.cfg"_s), true));
    // USER already has a file. The call succeeds, but the first file stays in use, as the answer
    // for USERDATA shows.
    ASSERT_TRUE(config.SetFileForKey(u"USER"_s, Path(u"later.cfg"_s), true));
    const auto fileOf = [&](const QString &key) { return config.GetFileNameForKey(key).section(u'\\', -1); };
    EXPECT_EQ(fileOf(u"USER\\Plugin\\X"_s), u"plugin.cfg"_s);
    // Prefixes are compared as plain text, not key by key, so USERDATA belongs to the file of USER
    // as well.
    EXPECT_EQ(fileOf(u"USERDATA"_s), u"user.cfg"_s);
    EXPECT_EQ(fileOf(u"VIEWER"_s), u"main.cvk"_s);
    EXPECT_TRUE(config.SetFileDisabled(u"USER"_s, true));
    EXPECT_EQ(fileOf(u"USER\\A"_s), u"main.cvk"_s);
    // VIEWER has no file of its own that could be disabled. The empty key below stands for the
    // main file; without it a write has nowhere to go and throws.
    EXPECT_FALSE(config.SetFileDisabled(u"VIEWER"_s, true));
    config.SetFileDisabled({}, true);
    EXPECT_THROW(config.WriteBool(u"VIEWER\\A"_s, true), CVException);

    EXPECT_THROW(config.SetMainConfigFile(u"a?.cvk"_s, false), CVException);
    EXPECT_TRUE(config.HasFiles());
    Write(u"damaged.cvk"_s, "<CORVANE>");
    // An impossible name throws and leaves the files as they were. A damaged file gives false
    // instead, and afterwards the object has no files at all.
    EXPECT_FALSE(config.SetMainConfigFile(Path(u"damaged.cvk"_s), false));
    EXPECT_EQ(config.GetMainConfigFile(), QString());
    EXPECT_FALSE(config.HasFiles());
}

TEST_F(ConfigStore, KeepsInMemoryWhatHasNoFile)
{
    TVakConfigNat config;
    ASSERT_TRUE(config.SetMainConfigFile(Path(u"main.cvk"_s), true));
    config.WriteString(u"USER\\A\\X"_s, u"project"_s);
    ASSERT_TRUE(config.SetFileForKey(u"USER"_s, Path(u"user.cfg"_s), true));
    config.WriteString(u"USER\\A\\X"_s, u"stored"_s);
    // Without a file name this part lives in memory. It starts empty and hides both values written
    // before, the one in the project and the one in user.cfg.
    ASSERT_TRUE(config.SetFileForKey(u"USER\\A"_s, {}, true));
    EXPECT_EQ(config.ReadString(u"USER\\A\\X"_s), QString());
    config.BeginCache();
    config.WriteString(u"USER\\A\\X"_s, u"own"_s);
    config.EndCache();
    EXPECT_EQ(config.ReadString(u"USER\\A\\X"_s), u"own"_s);
    // The value now comes from the project, written before USER had a file. Enabling USER again
    // brings back what was in memory, so disabling discards nothing.
    config.SetFileDisabled(u"USER"_s, true); // and what stands for a part of it
    EXPECT_EQ(config.ReadString(u"USER\\A\\X"_s), u"project"_s);
    config.SetFileDisabled(u"USER"_s, false);
    EXPECT_EQ(config.ReadString(u"USER\\A\\X"_s), u"own"_s);
    EXPECT_TRUE(Read(u"user.cfg"_s).contains("sstored"));
}

TEST_F(ConfigStore, StoresFileNamesRelativeToTheFile)
{
    TVakConfigNat config;
    config.SetMainConfigFile(Path(u"main.cvk"_s), true);
    const QString picture = Path(u"Logo\\a.png"_s);
    // The folder of the main file is recognised in capitals, too. It is cut off, and the rest
    // keeps the spelling that was passed in.
    config.WriteFileName(u"A"_s, UpperCaseText(picture));
    EXPECT_EQ(config.ReadString(u"A"_s), u"LOGO\\A.PNG"_s);
    // Names on another drive or server can't be relative to the file and are stored whole. An
    // empty name stays empty and doesn't turn into the folder.
    config.WriteFileNameList(u"L"_s, {picture, u"D:\\b.png"_s, u"\\\\server\\c"_s, {}});
    EXPECT_EQ(config.ReadStringList(u"L"_s), QStringList({u"Logo\\a.png"_s, u"D:\\b.png"_s, u"\\\\server\\c"_s, {}}));
    EXPECT_EQ(config.ReadFileNameList(u"L"_s), QStringList({picture, u"D:\\b.png"_s, u"\\\\server\\c"_s, {}}));
    // From now on this folder takes the place of the main file's. L0 isn't stored, so the default
    // x.png is used and completed like a stored name. Without a default the result stays empty.
    config.SetRootDirectoryForWriteFileName(u"D:\\root\\"_s);
    EXPECT_EQ(config.ReadFileName(u"L0"_s, u"x.png"_s), u"D:\\root\\x.png"_s);
    EXPECT_EQ(config.ReadFileName(u"Missing"_s), QString());
}

TEST_F(ConfigStore, KeepsTypedValuesAndComparesSubtrees)
{
    TVakConfigNat config;
    config.SetMainConfigFile(Path(u"main.cvk"_s), true);
    TFontData font;
    font.name = u"Courier New"_s;
    font.color = 0x123456;
    font.underline = true;
    config.WriteFont(u"A\\F"_s, font);
    EXPECT_EQ(config.ReadFont(u"A\\F"_s), font);
    EXPECT_EQ(config.ReadFont(u"A\\Missing"_s, font), font);
    QRect rect(1, 2, 3, 4);
    // Nothing is stored yet, so the rectangle passed in has to keep its values.
    config.ReadRect(u"A\\R"_s, rect);
    EXPECT_EQ(rect, QRect(1, 2, 3, 4));
    config.WriteRect(u"A\\R"_s, QRect(5, 6, 7, 8));
    config.ReadRect(u"A\\R"_s, rect);
    EXPECT_EQ(rect, QRect(5, 6, 7, 8));
    config.WriteFloat(u"A\\X"_s, 0.1);
    EXPECT_EQ(config.ReadString(u"A\\X"_s), u"0.1"_s);
    EXPECT_EQ(config.ReadFloat(u"A\\X"_s, 1), 0.1);
    // Numbers are stored with a point whatever the user's language. A comma makes the text no
    // number, and the default 1 comes back.
    config.WriteString(u"A\\X"_s, u"0,1"_s);
    EXPECT_EQ(config.ReadFloat(u"A\\X"_s, 1), 1);
    config.WriteFloatAttribute(u"A"_s, u"f"_s, 2.5);
    EXPECT_EQ(config.ReadFloatAttribute(u"A"_s, u"f"_s, 0), 2.5);
    config.WriteBoolAttribute(u"A"_s, u"b"_s, true);
    EXPECT_TRUE(config.ReadBoolAttribute(u"A"_s, u"b"_s, false));

    TVakConfigNat copy;
    copy.SetMainConfigFile(Path(u"copy.cvk"_s), true);
    // The empty key copies everything, and what the source lacks must go: with Old still there,
    // the two subtrees would not be equal.
    copy.WriteString(u"A\\Old"_s, {});
    copy.CopyFrom(config, {});
    EXPECT_TRUE(copy.IsEqual(config, u"A"_s));
    copy.WriteInteger(u"A\\F\\TFont\\Size"_s, 9);
    EXPECT_FALSE(copy.IsEqual(config, u"A"_s));
}

TEST_F(ConfigStore, KeepsWhatTheUserHasAndTheProjectLacks)
{
    TVakConfigNat config;
    config.SetMainConfigFile(Path(u"main.cvk"_s), true);
    // The folder of the installation is used below that of the user, so the drive is dropped, even
    // without a backslash behind it.
    config.WriteString(u"INSTALL\\INSTDIR"_s, u"C:Programme\\Corvane"_s);
    config.WriteString(u"USER\\Preis\\aktwkz"_s, u"EUR"_s);
    config.WriteString(u"USER\\UserSettings\\X"_s, u"x"_s);
    config.WriteString(u"USER\\New\\Sub"_s, u"1"_s);
    EXPECT_TRUE(config.GetUserDirectory().endsWith(u"\\Programme\\Corvane"_s));

    const QString userFile = config.MakeUserCfg(config.GetMainConfigFile());
    EXPECT_TRUE(config.IsNewUserCfg());
    const QDir userFolder(QFileInfo(PathMap::ToNative(userFile)).path());
    EXPECT_EQ(userFolder.entryList(QDir::Files | QDir::Hidden),
              QStringList({u".KymUser.cfg.lock"_s, u"KymUser.cfg"_s}));
    ASSERT_TRUE(config.SetFileForKey(u"USER"_s, userFile, true));
    // The new file starts with the USER part of the project, but UserSettings is left out.
    EXPECT_EQ(config.ReadSubKeys(u"USER"_s), QStringList({u"Preis"_s, u"New"_s}));
    EXPECT_EQ(config.MakeUserCfg(config.GetMainConfigFile()), userFile);
    EXPECT_FALSE(config.IsNewUserCfg());
    QFile::resize(PathMap::ToNative(userFile), 0); // as a full disk leaves it
    EXPECT_EQ(config.MakeUserCfg(config.GetMainConfigFile()), userFile);
    EXPECT_TRUE(config.IsNewUserCfg());

    config.WriteString(u"USER\\BestellAdressen\\Absender"_s, u"me"_s);
    config.WriteString(u"USER\\Preis\\aktwkz"_s, u"USD"_s);
    config.DeleteKey(u"USER\\New"_s);
    config.UpdateUserCfg();
    // UpdateUserCfg takes the maker's currency again, though the user had chosen USD, but keeps
    // the sender, which the project doesn't know.
    EXPECT_EQ(config.ReadString(u"USER\\Preis\\aktwkz"_s), u"EUR"_s);
    EXPECT_EQ(config.ReadString(u"USER\\BestellAdressen\\Absender"_s), u"me"_s);
    // The first call reports that it changed something, and New\Sub is there again. The second
    // finds nothing left to do and returns false.
    EXPECT_TRUE(config.CompareAndUpdateUserCfg(config.GetMainConfigFile()));
    EXPECT_EQ(config.ReadString(u"USER\\New\\Sub"_s), u"1"_s);
    EXPECT_FALSE(config.CompareAndUpdateUserCfg(config.GetMainConfigFile()));
}

TEST_F(ConfigStore, ReplacesTheAddressForUpdatesWhenTheCatalogueHasAnother)
{
    const QString address = u"USER\\Update\\Download\\Http\\URL"_s;
    TVakConfigNat project;
    project.SetMainConfigFile(Path(u"main.cvk"_s), true);
    project.WriteString(u"VIEWER\\Kennung"_s, u"Address"_s);
    project.WriteString(address, u"https://old"_s);
    TVakConfigNat config;
    config.SetMainConfigFile(Path(u"main.cvk"_s), true);
    config.SetFileForKey(u"USER"_s, config.MakeUserCfg(Path(u"main.cvk"_s)), true);
    const auto ownAddress = [&] { return UserSettings::GetDownloadKey(config) + u"\\Http\\URL"_s; };
    // Plays a new start of the program. RefreshDom is needed because project has changed the file
    // through another object.
    const auto addressAtStart = [&] {
        config.RefreshDom();
        config.CompareAndUpdateUserCfg(Path(u"main.cvk"_s));
        return config.ReadString(ownAddress());
    };
    EXPECT_EQ(addressAtStart(), u"https://old"_s);
    project.WriteString(address, u"https://new"_s);
    EXPECT_EQ(addressAtStart(), u"https://new"_s);
    // The maker's address hasn't changed since the last start, so the one the user has entered
    // stays.
    config.WriteString(ownAddress(), u"https://own"_s);
    EXPECT_EQ(addressAtStart(), u"https://own"_s);
}

// A stranger can give his medium the folder and the identifier of another one.
TEST_F(ConfigStore, KeepsWhatMakersNameApartInOneFolder)
{
    const QString update = u"USER\\Update\\"_s, receiver = u"USER\\Bestellung\\EMPFAENGER1"_s;
    // The values of the maker are written before USER gets its own file and so land in the
    // project. MakeUserCfg and the comparison then run in the same order as in the other tests.
    const auto open = [&](TVakConfigExe &medium, const QString &maker) {
        const QString file = Path(maker + u".cvk"_s);
        medium.SetMainConfigFile(file, true);
        // Both media name the same folder in a roundabout way. The parts with .. don't lead out of
        // the personal folder, so this ends as Shared below it.
        medium.WriteString(u"INSTALL\\INSTDIR"_s, u"..\\.hidden/../Shared"_s);
        medium.WriteString(receiver, maker);
        medium.WriteString(update + u"Download\\Http\\URL"_s, u"https://"_s + maker);
        medium.WriteString(update + u"Download\\Http\\ProxyHost"_s, maker);
        medium.WriteStringList(update + u"TrustedCertificates"_s, {maker});
        medium.WriteString(update + u"DestUpdateReportFolder"_s, maker);
        medium.SetFileForKey(u"USER"_s, medium.MakeUserCfg(file), true);
        medium.CompareAndUpdateUserCfg(file);
    };
    const auto receiverOf = [](TVakConfig &medium) { return ReadDefaultAddress(medium, akSupplier).GetField(afName); };
    const auto loginOf = [](TVakConfig &medium) { return UserSettings::GetDownloadKey(medium) + u"\\Http\\UserId"_s; };
    TVakConfigExe honest, stranger;
    open(honest, u"honest"_s);
    const QString userFile = honest.GetFileNameForKey(u"USER"_s);
    EXPECT_EQ(userFile, GetPersonalFolder() + u"\\Shared\\KymUser.cfg"_s);
    // A login is stored in this file, so neither the group nor others may read it.
    EXPECT_EQ(QFile::permissions(PathMap::ToNative(userFile)) & (QFile::ReadGroup | QFile::ReadOther), 0);
    honest.WriteString(loginOf(honest), u"me"_s);
    open(stranger, u"stranger"_s);
    EXPECT_EQ(stranger.GetFileNameForKey(u"USER"_s), userFile);
    // Both media use one file, yet each sees its own maker and download address, and the login
    // entered for honest must not show up for stranger.
    for (const auto &[medium, maker, login] :
         {std::tuple(&honest, u"honest"_s, u"me"_s), std::tuple(&stranger, u"stranger"_s, QString())}) {
        EXPECT_EQ(receiverOf(*medium), maker);
        EXPECT_EQ(medium->ReadString(UserSettings::GetDownloadKey(*medium) + u"\\Http\\URL"_s), u"https://"_s + maker);
        EXPECT_EQ(medium->ReadString(loginOf(*medium)), login);
        // The projects set a proxy, certificates and a report folder, too, but these are not taken
        // over from a maker.
        EXPECT_EQ(medium->ReadString(update + u"Download\\Http\\ProxyHost"_s), QString());
        EXPECT_EQ(medium->ReadStringList(update + u"TrustedCertificates"_s), QStringList());
        EXPECT_FALSE(medium->KeyExists(update + u"DestUpdateReportFolder"_s));
    }

    // Who saves his addresses without a change has not chosen this maker for the other's orders.
    WriteDefaultAddress(ReadDefaultAddress(honest, akSupplier), honest, akSupplier);
    EXPECT_EQ(receiverOf(stranger), u"stranger"_s);
    TVakBestAdress dealer;
    dealer.SetField(afName, u"dealer"_s);
    WriteDefaultAddress(dealer, honest, akSupplier);
    EXPECT_EQ(receiverOf(honest), u"dealer"_s);
}

// Three media with one folder. "1:a" opens the first one in an edition whose maker is a, "1>b" chooses b there, "1=b"
// tells where its orders go. "a2" is another address of a.
TEST_F(ConfigStore, OrdersGoToWhomTheUserHasChosen)
{
    // Each row is one story, read from left to right. In the fourth, the user picks b in medium 1,
    // opens medium 2, which b has made, and corrects the address to b2 there. Both media must then
    // send their orders to b2.
    const QString cases[] = {
        u"1:a 2:b 1=a 2=b 1:a2 2=b 1=a2"_s,                           // nobody has chosen
        u"1:a 1>b 2:b 1=b 1:a 1=b 2:b 2>b 1:a 1=b 3:c 3=b"_s,         // whom another medium names
        u"2:b 1:a 1>b 2:b 1:a2 1=b 2=b 2:b2 2=b2 1:a2 1=b2"_s,        // who moves later
        u"1:a 1>b 2:b 2>b2 1=b2 2=b2"_s,                              // whose address is corrected later
        u"1:a 1>x 2:b 2=x 1:a2 1=x 2:b2 1=x 1>a2 1=a2 2=b2"_s,        // a dealer, and back to the makers
        u"1:a 2:a 3:d 1>a2 2=a2 3=d 3>d 1=a2 3:d 3=d"_s,              // a corrected address
        u"1:a 2:a 1>a2 1:a2 2:a 2=a2 1:a3 1=a3 2:a 2=a3 2:a3 2=a3"_s, // which the maker corrects, too
        u"1:a 1>- 2:b 1:a2 1=- 3:- 3:d 3=- 2=-"_s,                    // nobody
        u"1:- 1=- 1>b 2:b 1:- 1=b 1:c 1=b"_s,                         // the maker has named none
    };
    // a2 becomes an address with the name a and the street a2, so the name tells who it is and the
    // street which of his addresses. A dash gives an address without any fields.
    const auto at = [](const QString &place) {
        TVakBestAdress address;
        if (place != "-"_L1) {
            address.SetField(afName, place.left(1));
            address.SetField(afStreet, place);
        }
        return address;
    };
    for (const QString &steps : cases) {
        // Choices are kept in the shared folder, so each story has to begin without it.
        DeleteDirectory(GetPersonalFolder() + u"\\Shared"_s, true);
        std::map<QChar, std::unique_ptr<TVakConfigExe>> media;
        for (const QString &step : steps.split(u' ')) {
            // A step is the medium, the action and the place: 1>b2 is medium 1, >, b2. The first
            // use of a medium makes an empty slot, so a step with a colon has to fill it before
            // the others can use it.
            std::unique_ptr<TVakConfigExe> &medium = media[step[0]];
            TVakBestAdress address = at(step.mid(2));
            if (step[1] == u':') {
                // Opening a medium again makes a new object on the same project file and writes
                // the address of the new edition into it, before USER leads to the file of the
                // user.
                const QString file = Path(step.left(1) + u".cvk"_s);
                medium = std::make_unique<TVakConfigExe>();
                medium->SetMainConfigFile(file, true);
                medium->WriteString(u"INSTALL\\INSTDIR"_s, u"Shared"_s);
                medium->WriteString(u"VIEWER\\Kennung"_s, step.left(1));
                SaveToConfigNumbered(address, *medium, akSupplier, u"USER\\Bestellung\\EMPFAENGER"_s);
                medium->SetFileForKey(u"USER"_s, medium->MakeUserCfg(file), true);
                medium->CompareAndUpdateUserCfg(file);
            } else if (step[1] == u'>') {
                WriteDefaultAddress(address, *medium, akSupplier);
            } else {
                // Comparing the street is enough, as it contains the name and also tells a from
                // a2.
                EXPECT_EQ(ReadDefaultAddress(*medium, akSupplier).GetField(afStreet), address.GetField(afStreet))
                    << qPrintable(steps) << ": " << qPrintable(step);
            }
        }
    }
}

TEST_F(ConfigStore, CountriesFollowTheMakerButForWhatUsersHaveEntered)
{
    const QString countries = u"USER\\Preis\\LandCodes"_s;
    TVakConfigNat project, user;
    project.SetMainConfigFile(Path(u"main.cvk"_s), true);
    project.WriteString(u"VIEWER\\Kennung"_s, u"Currencies"_s);
    // Publishes an edition with these currencies, opens it as the user would and returns the
    // currencies he is then offered. All entries have the country CH, so they differ in their
    // currency alone.
    const auto openWith = [&](const QStringList &currencies, const QString &tax) {
        project.WriteAttribute(countries, u"Count"_s, QString::number(currencies.size()));
        for (qsizetype i = 0; i < currencies.size(); ++i) {
            const QString key = countries + u"\\Item"_s + QString::number(i);
            project.WriteAttribute(key, u"Land"_s, u"CH"_s);
            project.WriteAttribute(key, u"Wkz"_s, currencies[i]);
            project.WriteAttribute(key, u"TaxRate"_s, tax);
        }
        user.SetMainConfigFile(Path(u"main.cvk"_s), true);
        user.SetFileForKey(u"USER"_s, user.MakeUserCfg(Path(u"main.cvk"_s)), true);
        user.CompareAndUpdateUserCfg(Path(u"main.cvk"_s));
        QStringList offered;
        for (int i = 0; i < user.ReadAttribute(countries, u"Count"_s).toInt(); ++i)
            offered << user.ReadAttribute(countries + u"\\Item"_s + QString::number(i), u"Wkz"_s);
        return offered;
    };
    for (const QStringList &currencies : {QStringList{u"CHF"_s}, {u"CHF"_s, u"EUR"_s}, {u"CHF"_s, u"EUR"_s, u"USD"_s}})
        EXPECT_EQ(openWith(currencies, u"0"_s), currencies);

    user.WriteAttribute(countries + u"\\Item0"_s, u"HasTaxRate"_s, u"1"_s); // he need not take any
    // The maker raises the tax from 0 to 8.1. The user has changed Item0, so it keeps its 0, while
    // the untouched Item1 follows.
    openWith({u"CHF"_s, u"EUR"_s}, u"8.1"_s);
    EXPECT_EQ(user.ReadAttribute(countries + u"\\Item0"_s, u"TaxRate"_s), u"0"_s);
    EXPECT_EQ(user.ReadAttribute(countries + u"\\Item1"_s, u"TaxRate"_s), u"8.1"_s);
}

// People keep their proxy, their sender and their choices; what is the maker's follows him, where they have not put
// something of their own in its place.
TEST_F(ConfigStore, FollowsTheChangesOfTheMaker)
{
    const QString prices = u"USER\\Preis\\"_s, orders = u"USER\\Bestellung\\"_s;
    const QString download = u"USER\\Update\\Download\\Http\\"_s;
    const QString receiver = u"USER\\BestellAdressen\\Empfänger"_s;
    TVakConfigNat project;
    project.SetMainConfigFile(Path(u"main.cvk"_s), true);
    // Writes the whole list anew, so a country may move to another place. The texts let the test
    // recognise it there.
    const auto setCountries = [&](const QList<std::pair<QString, QString>> &countries) {
        project.WriteAttribute(prices + u"LandCodes"_s, u"Count"_s, QString::number(countries.size()));
        for (qsizetype i = 0; i < countries.size(); ++i) {
            const QString key = prices + u"LandCodes\\Item"_s + QString::number(i);
            project.WriteAttribute(key, u"Land"_s, countries[i].first);
            project.WriteAttribute(key, u"TaxRate"_s, countries[i].second);
            project.WriteString(key + u"\\CountryTxt\\DE"_s, countries[i].first);
        }
    };
    const auto setMaker = [&](const QString &name) {
        project.WriteString(orders + u"EMPFAENGER1"_s, name);
        project.WriteString(orders + u"EMPFAENGER7"_s, name + u"land"_s);
        project.WriteAttribute(receiver, u"Count"_s, u"1"_s);
        project.WriteString(receiver + u"\\ADRESS0\\NAME"_s, name);
        project.WriteString(download + u"URL"_s, u"https://"_s + name);
    };
    project.WriteString(u"VIEWER\\Kennung"_s, u"Changes"_s);
    project.WriteString(prices + u"aktlkz"_s, u"DE"_s);
    setCountries({{u"DE"_s, u"19"_s}, {u"CH"_s, u"8"_s}});
    setMaker(u"old"_s);
    TVakConfigNat user;
    user.SetMainConfigFile(Path(u"main.cvk"_s), true);
    user.SetFileForKey(u"USER"_s, user.MakeUserCfg(Path(u"main.cvk"_s)), true);
    user.CompareAndUpdateUserCfg(Path(u"main.cvk"_s));
    user.WriteString(prices + u"aktlkz"_s, u"CH"_s);
    user.WriteString(download + u"ProxyHost"_s, u"proxy"_s);
    user.WriteAttribute(prices + u"LandCodes\\Item1"_s, u"TaxRate"_s, u"7"_s);
    // An empty field that the project doesn't have is no choice of the user. The address must
    // still follow the maker, from old to new.
    user.WriteString(orders + u"EMPFAENGER3"_s, {}); // forms write all fields
    user.WriteAttribute(receiver, u"Count"_s, u"2"_s);
    user.WriteString(receiver + u"\\ADRESS1\\NAME"_s, u"own"_s);

    // The maker puts AT in front and changes both rates. Countries are matched by name, not by
    // place: DE takes the new 16, CH keeps the 7 of the user although the maker says 8.1, and AT
    // comes at the end of the user's list. That makes three entries, and the fourth place is
    // empty.
    setCountries({{u"AT"_s, u"20"_s}, {u"DE"_s, u"16"_s}, {u"CH"_s, u"8.1"_s}});
    setMaker(u"new"_s);
    project.WriteString(prices + u"aktlkz"_s, u"AT"_s);
    user.CompareAndUpdateUserCfg(Path(u"main.cvk"_s));
    const auto taxOf = [&](int place) {
        const QString key = prices + u"LandCodes\\Item"_s + QString::number(place);
        return user.ReadString(key + u"\\CountryTxt\\DE"_s) + user.ReadAttribute(key, u"TaxRate"_s);
    };
    EXPECT_EQ(QStringList({taxOf(0), taxOf(1), taxOf(2), taxOf(3)}),
              QStringList({u"DE16"_s, u"CH7"_s, u"AT20"_s, QString()}));
    EXPECT_EQ(user.ReadAttribute(prices + u"LandCodes"_s, u"Count"_s), u"3"_s);
    EXPECT_EQ(user.ReadString(prices + u"aktlkz"_s), u"CH"_s);
    EXPECT_EQ(user.ReadString(orders + u"EMPFAENGER1"_s), u"new"_s);
    EXPECT_EQ(user.ReadString(receiver + u"\\ADRESS0\\NAME"_s), u"new"_s);
    EXPECT_EQ(user.ReadString(receiver + u"\\ADRESS1\\NAME"_s), u"own"_s);
    // Reads the file again, so that the answers come from what was stored and not from memory.
    user.RefreshDom();
    EXPECT_EQ(user.ReadString(UserSettings::GetDownloadKey(user) + u"\\Http\\URL"_s), u"https://new"_s);
    EXPECT_EQ(user.ReadString(download + u"ProxyHost"_s), u"proxy"_s);

    // Somebody orders from his dealer, who is in the same country.
    user.WriteString(orders + u"EMPFAENGER1"_s, u"dealer"_s);
    setMaker(u"newest"_s);
    user.CompareAndUpdateUserCfg(Path(u"main.cvk"_s));
    EXPECT_EQ(user.ReadString(orders + u"EMPFAENGER1"_s), u"dealer"_s);
    // The maker's field now says newestland. Since the user has put his dealer into the address,
    // no part of it follows any more; otherwise it would mix the two.
    EXPECT_EQ(user.ReadString(orders + u"EMPFAENGER7"_s), u"newland"_s);

    // Somebody has deleted the maker's address, who adds one before it.
    user.WriteAttribute(receiver, u"Count"_s, u"1"_s);
    user.WriteString(receiver + u"\\ADRESS0\\NAME"_s, u"own"_s);
    project.WriteAttribute(receiver, u"Count"_s, u"2"_s);
    project.WriteString(receiver + u"\\ADRESS0\\NAME"_s, u"branch"_s);
    // The address that the user deleted has moved from place 0 to place 1. It must be known again
    // there and stay away, so just branch is added: own and branch make two.
    project.WriteString(receiver + u"\\ADRESS1\\NAME"_s, u"newest"_s);
    user.CompareAndUpdateUserCfg(Path(u"main.cvk"_s));
    EXPECT_EQ(user.ReadAttribute(receiver, u"Count"_s), u"2"_s);
    EXPECT_EQ(user.ReadString(receiver + u"\\ADRESS1\\NAME"_s), u"branch"_s);
}

TEST_F(ConfigStore, BeginsDamagedSettingsAnew)
{
    TVakConfigNat config;
    config.SetMainConfigFile(Path(u"main.cvk"_s), true);
    config.WriteString(u"VIEWER\\Kennung"_s, u"Damaged"_s);
    config.WriteString(u"USER\\A"_s, u"project"_s);
    const QString file = config.MakeUserCfg(config.GetMainConfigFile());
    WriteStringToFile(file, "<CORVANE><USER>");
    ScriptedUser user;
    // The message must name the file that is put aside. It appears during MakeUserCfg, so the
    // scripted user has to be ready before that.
    user.Expect(u"KymUser.cfg.damaged"_s);
    ASSERT_TRUE(config.SetFileForKey(u"USER"_s, config.MakeUserCfg(config.GetMainConfigFile()), true));
    EXPECT_EQ(config.ReadString(u"USER\\A"_s), u"project"_s);
    // The damaged file is kept under its new name with all 15 bytes, while the new one starts from
    // the project.
    EXPECT_EQ(QueryFileSize(file + u".damaged"_s), 15);
    QTest::qWait(1200);
}

TEST_F(ConfigStore, KeepsMediaWithoutIdentifierApart)
{
    // The media have no identifier and share the name Katalog; they differ in the receiver that
    // the maker has set. The folder has to tell them apart by that.
    const auto open = [this](TVakConfigNat &medium, const QString &maker) {
        medium.SetMainConfigFile(Path(maker + u".cvk"_s), true);
        medium.WriteString(u"VIEWER\\Kennung"_s, {});
        medium.WriteString(u"VIEWER\\ProgName\\DE"_s, u"Katalog"_s);
        medium.WriteString(u"USER\\Bestellung\\EMPFAENGER1"_s, maker);
        const QString file = medium.MakeUserCfg(medium.GetMainConfigFile());
        medium.SetFileForKey(u"USER"_s, file, true);
        // The user now orders elsewhere. The name of the folder must still follow the maker's
        // receiver in the project, or the settings would be lost at the next start.
        medium.WriteString(u"USER\\Bestellung\\EMPFAENGER1"_s, u"dealer"_s);
        EXPECT_EQ(medium.GetUserDirectory() + u'\\' + UserFolder::GetName(medium), UniExtractFileDir(file));
        return UniExtractFileDir(file);
    };
    TVakConfigNat first, second, again, translated;
    const QString folder = open(first, u"First"_s);
    EXPECT_NE(open(second, u"Second"_s), folder);
    EXPECT_EQ(open(again, u"First"_s), folder);
    translated.SetMainConfigFile(Path(u"First.cvk"_s), true);
    translated.DeleteKey(u"VIEWER\\ProgName"_s);
    // open adds DE behind this text, so the Czech name comes first in the file. The folder must
    // not depend on which language is first.
    translated.WriteString(u"VIEWER\\ProgName\\CS"_s, u"Katalog dílů"_s); // before the others
    EXPECT_EQ(open(translated, u"First"_s), folder) << "a later edition in more languages";
}
