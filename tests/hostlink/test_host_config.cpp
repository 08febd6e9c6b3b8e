/*
 * Checks that settings reached through a callback behave like the settings themselves.
 * AskEverything puts the same questions to a TVakConfigExe directly and to a TVakConfigDll whose
 * calls go through CallConfig to the object given to OfferConfig. That object has to be open and
 * offered before the first question. Further tests cover exceptions of the callback and texts that
 * do not fit its buffers or contain a zero character.
 */
#include "host/library/config_functions.h"
#include "hostlink/answers.h"
#include "hostlink/host_config.h"
#include "support/scripted_user.h"
#include "support/stored_temp_dir.h"

namespace
{
// Writes, reads, deletes and lists settings below one key. Some questions have the same name, such
// as keys, and are told apart by their order. The folder must be the one of this config: full file
// names are compared with it here and noted as true or false, as two runs have different folders.
Answers AskEverything(TVakConfig &config, const StoredTempDir &folder)
{
    Answers answers;
    // Has letters beyond ASCII, a character of two UTF-16 units and the signs that markup
    // reserves, each of which a conversion on the way could damage.
    const QString text = u"Größe 😀 \"<&>\""_s;
    const QString key = u"VIEWER\\Test"_s;
    config.BeginCache();
    config.WriteString(key + u"\\Text"_s, text);
    config.WriteString(key + u"\\Long"_s, QString(200'000, u'x'));
    config.WriteInteger(key + u"\\Integer"_s, -12);
    config.WriteBool(key + u"\\Bool"_s, true);
    config.WriteFloat(key + u"\\Float"_s, 1.5);
    // The empty entry in the middle must survive, so the answer has two separators in a row. The
    // empty list below must come back with size 0, not with one empty text.
    config.WriteStringList(key + u"\\List"_s, {text, u""_s, u"b"_s});
    config.WriteStringList(key + u"\\Empty"_s, {});
    config.WriteAttribute(key + u"\\Text"_s, u"Name"_s, text);
    // Set on the key itself but asked for at Text below it, so the answer depends on looking up
    // the path.
    config.WriteBoolAttribute(key, u"On"_s, true);
    config.WriteFileName(key + u"\\File"_s, folder.Path(u"Data\\a.txt"_s));
    config.WriteRawData(key + u"\\Raw"_s, cvInteger, u"7"_s);
    config.WriteFont(key, {.name = u"Arial"_s, .size = 11});
    config.EndCache();

    answers.Add("text", config.ReadString(key + u"\\Text"_s));
    answers.Add("long", config.ReadString(key + u"\\Long"_s).size());
    answers.Add("integer", config.ReadInteger(key + u"\\Integer"_s, 1));
    answers.Add("bool", config.ReadBool(key + u"\\Bool"_s, false));
    answers.Add("float", config.ReadFloat(key + u"\\Float"_s, 0));
    answers.Add("list", config.ReadStringList(key + u"\\List"_s));
    answers.Add("empty list", config.ReadStringList(key + u"\\Empty"_s).size());
    answers.Add("attribute", config.ReadAttribute(key + u"\\Text"_s, u"Name"_s));
    answers.Add("attributes", config.ReadAttributeList(key + u"\\Text"_s));
    answers.Add("on path", config.HasAttributeOnPath(key + u"\\Text"_s, u"On"_s, u"1"_s));
    answers.Add("not on path", config.HasAttributeOnPath(key + u"\\Text"_s, u"On"_s, u"0"_s));
    // Compared as plain text between two folders, so what is stored must not depend on the folder.
    answers.Add("stored file name", config.ReadString(key + u"\\File"_s));
    answers.Add("file name", config.ReadFileName(key + u"\\File"_s) == folder.Path(u"Data\\a.txt"_s));
    int type = -1;
    QString value;
    answers.Add("raw", config.ReadRawData(key + u"\\Raw"_s, type, value));
    // The value that was read serves as the question, so text and type are both in one line.
    answers.Add(value.toLatin1(), type);
    answers.Add("no raw", config.ReadRawData(key + u"\\None"_s, type, value));
    answers.Add("font", config.ReadFont(key).size);

    // What is not there, or no number
    answers.Add("default text", config.ReadString(key + u"\\None"_s, text));
    answers.Add("default integer", config.ReadInteger(key + u"\\None"_s, 5));
    answers.Add("no integer", config.ReadInteger(key + u"\\Text"_s, 5));
    answers.Add("default bool", config.ReadBool(key + u"\\None"_s, true));
    answers.Add("default float", config.ReadFloat(key + u"\\None"_s, 2.5));
    answers.Add("exists", config.KeyExists(key + u"\\Text"_s));
    answers.Add("does not exist", config.KeyExists(key + u"\\None"_s));

    config.DeleteKey(key + u"\\Long"_s);
    config.DeleteAttribute(key + u"\\Text"_s, u"Name"_s);
    config.WriteSubKeys(key + u"\\Sub"_s, {u"b"_s, u"a"_s});
    // Gives the recursive list a second level. The plain list after DeleteSubKeys then shows what
    // is left below the key.
    config.WriteString(key + u"\\Sub\\a\\c"_s, u"1"_s);
    answers.Add("keys", config.ReadSubKeysRecursive(key));
    config.DeleteSubKeys(key + u"\\Sub"_s);
    answers.Add("attributes", config.ReadAttributeList(key + u"\\Text"_s));
    answers.Add("keys", config.ReadSubKeys(key));

    answers.Add("main file", config.GetMainConfigFile() == folder.Path(u"äč.cvk"_s));
    answers.Add("file of key", config.GetFileNameForKey(key) == folder.Path(u"äč.cvk"_s));
    answers.Add("files", config.HasFiles());
    answers.Add("read only", config.IsReadOnly(true));
    answers.Add("authoring", config.GetPelmarIstRunning());
    answers.Add("version", config.ReadVersion());
    answers.Add("user folder", config.GetUserDirectory());
    // Comes last because it changes which settings files take part.
    answers.Add("disabled", config.SetFileDisabled(u"USER"_s, true));
    return answers;
}
} // namespace

TEST(HostConfig, AnswersAsTheSettingsThemselves)
{
    const auto open = [](TVakConfigExe &config, const StoredTempDir &folder) {
        config.SetMainConfigFile(folder.Path(u"äč.cvk"_s), true);
        config.SetPelmarIstRunning(true);
    };
    StoredTempDir directFolder;
    TVakConfigExe direct;
    open(direct, directFolder);
    const Answers expected = AskEverything(direct, directFolder);
    // Two objects that both lost the long text would still agree, so the expected answers are
    // checked for it first.
    EXPECT_TRUE(expected.Lines().contains(u"long: 200000"_s));

    StoredTempDir folder;
    TVakConfigExe hostConfig;
    open(hostConfig, folder);
    OfferConfig(hostConfig);
    TVakConfigDll config;
    config.SetDllCallBackFunction(CallConfig);
    AskEverything(config, folder).ExpectSame(expected);

    // Either side learns that the other has changed the description.
    const auto known = config.GetDataBaseDescription();
    hostConfig.ResetCaches(true);
    config.CheckChangeId();
    EXPECT_NE(config.GetDataBaseDescription(), known);
    const auto hostKnown = hostConfig.GetDataBaseDescription();
    config.ResetCaches(true);
    EXPECT_NE(hostConfig.GetDataBaseDescription(), hostKnown);
}

TEST(HostConfig, PassesTheHostsFailuresOn)
{
    TVakConfigDll config;
    config.SetDllCallBackFunction(
        [](qint32, const char *, char *, char *) -> qint32 { throw std::runtime_error("voll: ü"); });
    try {
        config.WriteString(u"VIEWER\\A"_s, u"1"_s);
        FAIL();
    } catch (const CVException &e) {
        EXPECT_EQ(e.Message(), u"voll: ü"_s);
    }
    EXPECT_THROW(config.SetMainConfigFile(u"C:\\a.cvk"_s, true), CVException);
}

TEST(HostConfig, RefusesWhatItCouldHandOverOnlyInPart)
{
    StoredTempDir folder;
    TVakConfigExe hostConfig;
    hostConfig.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
    OfferConfig(hostConfig);
    TVakConfigDll config;
    config.SetDllCallBackFunction(CallConfig);

    const QString key = u"VIEWER\\A"_s;
    // One place less than the capacity is the longest text that passes, which leaves room for the
    // closing zero. One more x is refused, and so is a list of this text, as a list needs more
    // than its entries.
    const QString longest(HostConfigCapacity - 1, u'x');
    config.WriteString(key, longest);
    EXPECT_EQ(config.ReadString(key), longest);
    EXPECT_THROW(config.WriteString(key, longest + u'x'), CVException);
    EXPECT_THROW(config.WriteStringList(key, {longest}), CVException);
    // A text handed over as char * ends at its first zero, so only the a would arrive. Refusing it
    // keeps the setting from being cut silently.
    const QString withZero = u"a"_s + QChar() + u'b';
    EXPECT_THROW(config.WriteString(key, withZero), CVException);
    EXPECT_THROW(config.WriteStringList(key, {withZero}), CVException);
    EXPECT_THROW(config.WriteAttribute(key, u"n"_s, withZero), CVException);
    // None of the refused calls may have changed the value.
    EXPECT_EQ(config.ReadString(key), longest);

    // Written on the host's side, where the limit does not apply. The limit counts bytes, not
    // characters: 200,000 letters x pass in the first test, but ä takes two bytes in UTF-8.
    // Reading must fail rather than return a part.
    hostConfig.WriteString(key, QString(200'000, u'ä')); // 400,000 bytes
    EXPECT_THROW(config.ReadString(key), CVException);
    int type = 0;
    QString value;
    EXPECT_THROW(config.ReadRawData(key, type, value), CVException);
}
