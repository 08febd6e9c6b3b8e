/*
 * Checks the registry that is kept in JSON files, through RegistryStore itself, the Reg functions
 * and TCVInstRegistry. The fixture points the shared store at an empty folder for each test, so no
 * keys are left from the one before, and a test can write CurrentUser.json itself to act as
 * another program. Values must keep their type and be found in any letter case, and a damaged file
 * must be kept.
 */
#include "base/app_loop.h"
#include "base/path_map.h"
#include "base/registry.h"
#include "base/shared_file.h"
#include "base/streams.h"

#include "support/scripted_user.h"

#include <gtest/gtest.h>

namespace
{
constexpr RegRoot user = RegistryStore::CurrentUser;

class Registry : public testing::Test
{
protected:
    Registry() { RegistryStore::SetFolder(folder.path()); }
    // The store outlives the fixture, so it is sent back to its usual place before the temporary
    // folder is deleted.
    ~Registry() override { RegistryStore::SetFolder(PathMap::DataFolder() + u"/registry"_s); }

    QTemporaryDir folder;
    RegistryStore &store = RegistryStore::Instance();
};
} // namespace

TEST_F(Registry, KeepsTypedValuesWhateverTheCase)
{
    // Values that are easily lost in a text file: quotes and line ends, a number too large for a
    // signed 32-bit integer, a list with an empty entry, bytes that are no valid UTF-8, and empty
    // text. Each replaces the one before, whatever its type.
    const QVariant values[] = {u"Größe \\ \"1\"\r\n"_s, 0xFFFFFFFFu, QStringList({u"A"_s, u""_s}),
                               QByteArray("\0\xFF", 2), u""_s};
    for (const QVariant &value : values) {
        store.Write(user, u"Software\\Größe\\Sub"_s, u"Name"_s, value);
        EXPECT_EQ(store.Read(user, u"SOFTWARE\\GRÖßE\\sub"_s, u"NAME"_s), value);
    }
    EXPECT_EQ(store.SubKeys(user, u"software"_s), QStringList{u"Größe"_s});
    EXPECT_EQ(store.ValueNames(user, u"Software\\Größe\\Sub"_s), QStringList{u"Name"_s});
    EXPECT_FALSE(store.KeyExists(RegistryStore::LocalMachine, u"Software"_s));

    // GrößeNext only begins with the name of the deleted key and must stay, while Sub goes with
    // its parent.
    store.CreateKey(user, u"Software\\GrößeNext"_s);
    EXPECT_TRUE(store.DeleteKey(user, u"software\\größe"_s));
    EXPECT_EQ(store.SubKeys(user, u"Software"_s), QStringList{u"GrößeNext"_s});
    EXPECT_FALSE(store.DeleteValue(user, u"Software\\Größe\\Sub"_s, u"Name"_s));
}

TEST_F(Registry, SeesWhatOtherProgramsWrite)
{
    const QString fileName = folder.filePath(u"CurrentUser.json"_s);
    for (const QString &value : {u"1"_s, u"2"_s}) {
        ReplaceAtomically(fileName, "{\"Key\": {\"Name\": \""_ba + value.toLatin1() + "\"}}");
        QFile file(fileName);
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        // Both contents have the same length, so the size cannot show the change. Times set an
        // hour apart differ however coarsely the file system keeps them.
        file.setFileTime(QDateTime(QDate(2024, 1, 1), QTime(value.toInt(), 0)), QFile::FileModificationTime);
        for (int again = 0; again < 2; ++again)
            EXPECT_EQ(store.Read(user, u"Key"_s, u"Name"_s), QVariant(value));
    }
    store.Write(user, u"Key"_s, u"Name"_s, u"3"_s);
    EXPECT_EQ(store.Read(user, u"Key"_s, u"Name"_s), QVariant(u"3"_s));
}

TEST_F(Registry, PutsADamagedFileAside)
{
    store.Write(user, u"Key"_s, u"Name"_s, u"Value"_s);
    const QString fileName = folder.filePath(u"CurrentUser.json"_s);
    // The text breaks off within a name. Reading must then find no value, and after the next write
    // these exact bytes must lie in the .damaged file beside a working new one.
    ReplaceAtomically(fileName, "{\"Key\": {\"Na");
    EXPECT_FALSE(store.Read(user, u"Key"_s, u"Name"_s));
    ScriptedUser people;
    people.Expect(fileName + u".damaged"_s);
    store.Write(user, u"Key"_s, u"Name"_s, u"Other"_s);
    EXPECT_EQ(store.Read(user, u"Key"_s, u"Name"_s), u"Other"_s);
    EXPECT_EQ(OpenFileForReading(fileName + u".damaged"_s)->readAll(), "{\"Key\": {\"Na");
    EXPECT_TRUE(AppLoop::WaitUntil([&] { return !people.shown.isEmpty(); }, 10'000));
}

TEST_F(Registry, TellsMissingValuesFromThoseOfAnotherType)
{
    const QString key = u"\\Software\\X"_s;
    // The key does not exist yet, so this call throws, while RegWriteText creates it from the same
    // arguments.
    EXPECT_THROW(RegWriteValueText(user, key, u"Text"_s, u"5"_s), CVException);
    RegWriteText(user, key, u"Text"_s, u"5"_s);
    store.Write(user, u"Software\\X"_s, u"Number"_s, 7u);
    store.Write(user, u"Software\\X"_s, u"List"_s, QStringList({u"A"_s, u"B"_s}));

    EXPECT_EQ(RegReadText(user, u"Software\\X"_s, {}), u""_s);
    EXPECT_EQ(RegReadTextDef(user, key, u"Text"_s, u"default"_s), u"5"_s);
    EXPECT_EQ(RegReadTextDef(user, key, u"Missing"_s, u"default"_s), u"default"_s);
    try {
        // The default stands in only for a missing value; a number where text is expected throws.
        RegReadTextDef(user, key, u"Number"_s, u"default"_s);
        ADD_FAILURE();
    } catch (const CVException &e) {
        EXPECT_EQ(e.Message(), u"Unable to open key \"\\Software\\X\\Number\" for read"_s);
    }
    EXPECT_EQ(RegReadNumberDef(user, key, u"Number"_s, 1), 7u);
    // Neither function turns the text 5 into a number: this one gives 0, RegReadDoubleWordDef the
    // default.
    EXPECT_EQ(RegReadNumberDef(user, key, u"Text"_s, 1), 0u);
    EXPECT_EQ(RegReadNumberDef(user, key, u"Missing"_s, 1), 1u);
    EXPECT_EQ(RegReadDoubleWordDef(user, key, u"Text"_s, 1), 1u);

    QStringList list;
    // Unlike the calls above, this one does not find a key written with a leading backslash.
    EXPECT_FALSE(RegReadMultiText(user, key, u"List"_s, list));
    EXPECT_TRUE(RegReadMultiText(user, u"software\\x"_s, u"List"_s, list));
    EXPECT_EQ(list, QStringList({u"A"_s, u"B"_s}));

    // Index 2 finds what was written for the current user. Here a value of another type gives the
    // default and does not throw.
    EXPECT_EQ(RegReadStringByRoot(2, key, u"Text"_s, u"default"_s), u"5"_s);
    EXPECT_EQ(RegReadStringByRoot(4, key, u"Text"_s, u"default"_s), u"default"_s);
    EXPECT_EQ(RegReadStringByRoot(2, key, u"Number"_s, u"default"_s), u"default"_s);
}

TEST_F(Registry, OpensKeysRelativeToTheCurrentOne)
{
    TCVInstRegistry registry;
    EXPECT_FALSE(registry.OpenKey(u"Software"_s, false));
    EXPECT_TRUE(registry.OpenKey(u"\\Software"_s, true));
    // Without a leading backslash a name counts from the open key, so this opens Software\Corvane,
    // and a later Software is looked for below that and not found.
    EXPECT_TRUE(registry.OpenKey(u"Corvane"_s, true));
    EXPECT_EQ(registry.CurrentPath(), u"Software\\Corvane"_s);
    EXPECT_FALSE(registry.KeyExistsForRead(u"Software"_s));
    EXPECT_TRUE(registry.KeyExistsForRead(u"\\Software\\Corvane"_s));
    SetRootKeyByIndex(registry, 4);
    EXPECT_FALSE(registry.KeyExistsForRead(u"Software\\Corvane"_s));
}

TEST_F(Registry, TakesThePersonalFolderFromTheSystemOrTheInstallation)
{
    // Hides the fixture's folder and holds a stored path, which needs ToNative before it can be
    // looked up on disk.
    const QString folder = GetPersonalFolder();
    EXPECT_FALSE(folder.isEmpty() || folder.endsWith(u'\\'));
    EXPECT_TRUE(QFileInfo(PathMap::ToNative(folder)).isDir());

    const QString key = u"SOFTWARE\\Corvane\\Viewer\\CVPersonalDir"_s;
    // Asked three times, with the value missing, empty and set: an empty one counts as missing,
    // and false as the second argument passes over even a set one.
    EXPECT_EQ(ReadPersonalDirSetting(folder, true), folder);
    RegWriteText(user, key, u"PersonalDir"_s, {});
    EXPECT_EQ(ReadPersonalDirSetting(folder, true), folder);
    RegWriteText(user, key, u"PersonalDir"_s, u"D:\\Own"_s);
    EXPECT_EQ(ReadPersonalDirSetting(folder, true), u"D:\\Own"_s);
    EXPECT_EQ(ReadPersonalDirSetting(folder, false), folder);

    // PersonalDir still says D:\Own, which must not show here.
    EXPECT_EQ(GetPersonalFolderFromRegistry(u"C:\\Work"_s), u"C:\\Personal"_s);
}
