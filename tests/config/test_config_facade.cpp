/*
 * Tests the configuration through its public face: variants, changes by other programs, languages,
 * encrypted values, defaults and typed settings. Each test starts with a configuration file of its
 * own in a temporary folder and mostly writes a key and reads it back. Some tests open a second
 * configuration object on the same file or copy a branch to another file, to see what crosses
 * between them. The translation language and the folders for the registry and the installation
 * keys are set outside the configuration object, so they have to be handled with care between
 * tests.
 */
#include "config/config_facade.h"

#include "base/installation_keys.h"
#include "base/registry_store.h"
#include "base/translation.h"
#include "support/scripted_user.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

namespace
{
class ConfigFacade : public testing::Test
{
protected:
    ConfigFacade()
    {
        // The process id is part of the name, so test programs that run side by side do not share
        // this folder.
        RegistryStore::SetFolder(QDir::tempPath() + u"/catalogue-test-registry-%1"_s.arg(getpid()));
        InstallationKeys::SetFolder(QDir::tempPath() + u"/catalogue-test-registry-%1"_s.arg(getpid()));
        config.SetMainConfigFile(folder.Path(u"catalogue.cvk"_s), true);
    }

    StoredTempDir folder;
    TVakConfigExe config;
};
} // namespace

TEST_F(ConfigFacade, VariantsCoverOnlyWhatIsValidInThem)
{
    config.WriteString(u"VIEWER\\X"_s, u"base"_s);
    // While a write variant is set, the same key is written below Variants\A and the base value
    // stays untouched. The read variant is separate, which is why the first read still gives the
    // base value.
    config.WriteVariant = u"A"_s;
    config.WriteString(u"VIEWER\\X"_s, u"variant"_s);
    config.WriteVariant.clear();
    EXPECT_EQ(config.ReadString(u"VIEWER\\X"_s), u"base"_s);
    config.ReadVariant = u"A"_s;
    EXPECT_EQ(config.ReadString(u"VIEWER\\X"_s), u"variant"_s);
    // Neither the variant nor the base has this key, so the default of the caller is used.
    EXPECT_EQ(config.ReadString(u"VIEWER\\Y"_s, u"default"_s), u"default"_s);
    config.ReadVariant.clear();

    // This key has no counterpart among the base keys, while X has one. Pruning removes the first
    // and keeps the second.
    config.WriteString(u"Variants\\A\\VIEWER\\Old"_s, u"not valid"_s);
    config.PruneVariantKeys(u"Variants\\A"_s);
    EXPECT_FALSE(config.KeyExists(u"Variants\\A\\VIEWER\\Old"_s));
    EXPECT_TRUE(config.KeyExists(u"Variants\\A\\VIEWER\\X"_s));
}

TEST_F(ConfigFacade, NoticesWhatOtherProgramsChange)
{
    TVakConfigExe other;
    other.SetMainConfigFile(config.GetMainConfigFile(), true);
    const auto known = config.GetDataBaseDescription();
    // As long as nothing changes, the same description is handed out again instead of being built
    // anew.
    EXPECT_EQ(config.GetDataBaseDescription(), known);

    other.AddVariant(u"A"_s);
    other.WriteString(u"Variants\\A\\X"_s, u"1"_s);
    // The other object has written to the file in the meantime. Adding B must build on that state,
    // or A and its key would be lost with this save.
    config.AddVariant(u"B"_s);
    EXPECT_EQ(config.GetVariants(), QStringList({u"A"_s, u"B"_s}));
    EXPECT_EQ(config.ReadString(u"Variants\\A\\X"_s), u"1"_s);

    const QString lengthKey = u"DATABASE\\TABLES\\MAT\\Felder\\M_MATNR\\Size"_s;
    other.WriteInteger(lengthKey, 77);
    config.RefreshDom(); // else it looks once a second
    EXPECT_EQ(config.GetDataBaseDescription()->FindField(u"MAT"_s, u"M_MATNR"_s)->GetSize(), 77);
    // The change from outside has renewed the description. A write by this object to an unrelated
    // key must not do so again.
    const auto renewed = config.GetDataBaseDescription();
    config.WriteString(u"VIEWER\\Own"_s, u"1"_s);
    EXPECT_EQ(config.GetDataBaseDescription(), renewed) << "its own changes cost nothing";
}

TEST_F(ConfigFacade, LanguagesFallBackToWhatIsConfigured)
{
    // A stored language is used if it is configured. Otherwise EN is taken where it is offered, as
    // for "es", and else the first configured one, as with FR and IT. With nothing configured the
    // result is DE, even if FR is stored.
    const struct {
        QStringList configured;
        QString stored;
        QString expected;
    } cases[] = {
        {{}, u"FR"_s, u"DE"_s},
        {{u"FR"_s, u"IT"_s}, u"DE"_s, u"FR"_s},
        {{u"DE"_s, u"EN"_s, u"FR"_s}, u"es"_s, u"EN"_s},
        {{u"DE"_s, u"FR"_s}, u"FR"_s, u"FR"_s},
    };
    for (const auto &c : cases) {
        config.WriteStringList(u"VIEWER\\LANGUAGES"_s, c.configured);
        config.WriteString(u"USER\\ViewerSprache"_s, c.stored);
        EXPECT_EQ(config.GetViewerLanguage(), c.expected);
        // The translation of the program has to follow the language of the viewer, without a call
        // of its own.
        EXPECT_EQ(GetTranslationLanguage(), c.expected);
    }
    // The translation language outlives the configuration object, so it is put back for the tests
    // that follow.
    SetTranslationLanguage(u"DE"_s);
}

TEST_F(ConfigFacade, TextsInSeveralLanguagesLoseOnlyEmptyOnes)
{
    config.WriteStringList(u"VIEWER\\LANGUAGES"_s, {u"DE"_s, u"EN"_s, u"FR"_s});
    TVakMultiSprache texts;
    texts.SetText(u"DE"_s, u"Pumpe"_s);
    texts.SetText(u"EN"_s, {});
    config.WriteMultiSprache(u"VIEWER\\ProgName"_s, texts);
    // The empty English text gets no key, so that reading can fall back to a default for it.
    EXPECT_EQ(config.ReadSubKeys(u"VIEWER\\ProgName"_s), QStringList{u"DE"_s});
    TVakMultiSprache read;
    config.ReadMultiSprache(u"VIEWER\\ProgName"_s, read, u"!!Unbenannt"_s);
    EXPECT_EQ(read.GetText(u"DE"_s), u"Pumpe"_s);
    // French has no text and gets the default, without the two marks in front of it. The German
    // text is not affected.
    EXPECT_EQ(read.GetText(u"FR"_s), u"Unbenannt"_s);
}

TEST_F(ConfigFacade, SecretsComeBackAndAreNotReadableInTheFile)
{
    const QString key = u"DATABASE\\H2Database\\Password"_s;
    // Both methods have to give back what was written, including letters outside ASCII.
    for (const int version : {0, 1}) {
        for (const QString &secret : {u"geheim ß"_s, QString()}) {
            config.WriteEncryptedString(key, secret, version);
            EXPECT_EQ(config.ReadEncryptedString(key), secret) << version;
            // An empty text is contained in every text, so the check is limited to secrets that
            // have a length.
            EXPECT_FALSE(secret.size() && config.ReadString(key).contains(secret));
        }
    }
    EXPECT_THROW(config.WriteEncryptedString(key, u"x"_s, 2), CVException);
    EXPECT_EQ(config.ReadEncryptedString(key), QString());
    EXPECT_EQ(config.ReadEncryptedString(u"DATABASE\\None"_s, u"default"_s), u"default"_s);

    // Without a given method, the version of the database decides: up to 4.1 here it is 0, from
    // 4.2 on it is 1. The method is kept as an attribute of the key, so reading does not depend on
    // the current version.
    for (const auto &[databaseVersion, method] : {std::pair{4.1, 0}, {4.2, 1}}) {
        config.SetDataBaseVersion(databaseVersion);
        config.WriteEncryptedString(key, u"x"_s);
        EXPECT_EQ(config.ReadIntegerAttribute(key, u"Version"_s, -1), method);
    }
}

TEST_F(ConfigFacade, WhoeverHasTheFileCanUseItsPasswords)
{
    const QStringList keys = {u"VIEWER\\Old0"_s, u"VIEWER\\Old1"_s};
    for (const int version : {0, 1})
        config.WriteEncryptedString(keys[version], u"brot"_s, version);
    // From here on the keys of another installation apply. Both files must still give their
    // passwords, so these may not depend on the keys that were in place when they were written.
    InstallationKeys::SetFolder(folder.Native(u"colleague"_s));
    TVakConfigExe copy;
    copy.SetMainConfigFile(folder.Path(u"copy.cvk"_s), true);
    copy.CopyFrom(config, u"VIEWER"_s);
    for (const QString &key : keys) {
        EXPECT_EQ(config.ReadEncryptedString(key), u"brot"_s);
        EXPECT_EQ(copy.ReadEncryptedString(key), u"brot"_s);
    }
}

TEST_F(ConfigFacade, ProgramSettingsHaveTheirDefaults)
{
    EXPECT_EQ(config.GetDataBaseVersion(), 5.9);
    EXPECT_EQ(config.GetDataBaseType(), u"H2Database"_s);
    EXPECT_EQ(config.GetPictureHeight(1), 32);
    EXPECT_EQ(config.GetPictureHeight(0), 64);
    config.WriteString(u"VIEWER\\Kennung"_s, u"A/B:C"_s);
    config.WriteStringList(u"VIEWER\\AuxCdIdentifier"_s, {u"X"_s, u"Y"_s});
    // Characters such as the slash and the colon become underscores. The additional identifiers
    // follow, each on its own line, because they are asked for here.
    EXPECT_EQ(config.GetKennung(true), u"A_B_C\r\nX\r\nY"_s);
    EXPECT_EQ(config.ExpandRelativePath(u"C:\\x"_s), u"C:\\x"_s);
    // A relative path starts at the folder of the main configuration file, and an absolute one is
    // left as it is.
    EXPECT_EQ(config.ExpandRelativePath(u"docs\\a.pdf"_s), folder.Path(u"docs"_s) + u"\\a.pdf"_s);
}

TEST_F(ConfigFacade, DeclaredSettingsKnowTheirKeyTypeAndDefault)
{
    enum class Paper { A4, A3 };
    // Reads before it writes, so every key used with it has to be new. The value should differ
    // from the default, or the second check would also pass if nothing had been written.
    const auto expectComesBack = [&](const auto &setting, const auto &value) {
        EXPECT_EQ(config.Read(setting), setting.defaultValue) << setting.key.toStdString();
        config.Write(setting, value);
        EXPECT_EQ(config.Read(setting), value) << setting.key.toStdString();
    };
    expectComesBack(Setting<bool>{u"P\\Bool"_s, true}, false);
    expectComesBack(Setting<int>{u"P\\Integer"_s, 5}, -7);
    // The value written is 0 in the enumeration and the default is 1. A stored zero must not be
    // taken for a missing value, just like the false above.
    expectComesBack(Setting<Paper>{u"P\\Enum"_s, Paper::A3}, Paper::A4);
    // Both numbers have an exact binary form, so they can be compared without a tolerance.
    expectComesBack(Setting<double>{u"P\\Float"_s, 2.5}, 0.125);
    expectComesBack(Setting<QString>{u"P\\Text"_s, u"Auftrag"_s}, u"ä"_s);
    expectComesBack(Setting<QStringList>{u"P\\List"_s, {u"DE"_s}}, QStringList{u"EN"_s, u"FR"_s});
    expectComesBack(Setting<FilePath>{u"P\\File"_s}, folder.Path(u"logo.png"_s));
    // A file below the configuration's folder is stored relative to it and read back as a full
    // path, so the folder can be moved as a whole.
    EXPECT_EQ(config.ReadString(u"P\\File"_s), u"logo.png"_s);

    // The setting names just the last part of its key, and the group is added for each use.
    // Writing the width of one column leaves the other at the default of 30.
    const Setting<int> width{u"Width"_s, 30}; // of each column
    config.Write(width.Of(u"P\\Column2"_s), 50);
    EXPECT_EQ(config.Read(width.Of(u"P\\Column1"_s)), 30);
    EXPECT_EQ(config.Read(width.Of(u"P\\Column2"_s)), 50);
}
