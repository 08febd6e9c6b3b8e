/*
 * Checks what the program learns from its system: file kinds, processes, time zone, user, error
 * texts, command line, and properties of Qt objects by name. Much of this is state of the whole
 * process, so the tests set the registry folder, TZ or errno right before the question and move
 * the registry folder and TZ away from the test value afterwards. Where a test needs another
 * process, it starts a renamed copy of sleep or this test program itself.
 */
#include "base/file_types.h"
#include "base/path_map.h"
#include "base/program_starter.h"
#include "base/property_access.h"
#include "base/registry.h"
#include "base/system_environment.h"

#include <QLineEdit>
#include <gtest/gtest.h>

TEST(SystemEnvironment, KnowsFilesByTheirExtension)
{
    EXPECT_TRUE(IsSvgFileExt(u".svgz"_s) && IsSvgFileExt(u"SVG"_s) && IsGearFileExt(u"svg"_s));
    // An empty extension, the beginning of a known one and a lone dot are no match.
    EXPECT_FALSE(IsSvgFileExt({}) || IsSvgFileExt(u"SV"_s) || IsSvgFileExt(u"."_s));

    QTemporaryDir folder;
    // An empty registry of its own makes the answers independent of the computer. The last line of
    // the test leads back to the usual folder.
    RegistryStore::SetFolder(folder.path());
    const auto registerWord = [](const QString &version) {
        RegWriteText(RegistryStore::ClassesRoot, u"Word.Application\\CurVer"_s, {}, u"Word.Application."_s + version);
    };
    // With no Word registered docx is accepted. Version 11 then takes it away, and version 12
    // brings it back.
    EXPECT_TRUE(IsWordFileExt(u"docx"_s));
    registerWord(u"11"_s);
    EXPECT_TRUE(IsWordFileExt(u".doc"_s) && !IsWordFileExt(u"docx"_s));
    registerWord(u"12"_s);
    EXPECT_TRUE(IsWordFileExt(u"docx"_s) && !IsWordFileExt(u"rtf"_s));
    // A server that is not registered has version 0.
    EXPECT_EQ(GetComServerVersion(u"Excel.Application"_s), 0);
    EXPECT_TRUE(IsIEVersionAtLeast(u"5.0"_s));
    RegistryStore::SetFolder(PathMap::DataFolder() + u"/registry"_s);
}

TEST(SystemEnvironment, FindsAndEndsProcesses)
{
    QTemporaryDir folder;
    // A name of its own keeps other sleeping processes out of the result. It has 16 letters, one
    // more than Linux keeps in the short name of a process, so a search by that name alone would
    // miss it.
    const QString program = folder.filePath(u"CatalogueSleeper"_s);
    ASSERT_TRUE(QFile::copy(QStandardPaths::findExecutable(u"sleep"_s), program));
    const int id = int(ProgramLauncher::StartDetached(program, {u"60"_s}));
    EXPECT_EQ(FindProcessIdsByExeName(u"catalogueSLEEPER"_s), QList<int>{id});
    EXPECT_EQ(FindProcessIdsByExeName(PathMap::FromNative(program)), QList<int>{id});
    EXPECT_TRUE(TerminateProcessById(id));
    EXPECT_FALSE(TerminateProcessById(0)) << "would end this program and its parent";
    EXPECT_FALSE(TerminateProcessById(-1)) << "would end everything";
}

TEST(SystemEnvironment, TellsTimeZoneUserAndErrors)
{
    const QByteArray zone = qgetenv("TZ");
    qputenv("TZ", "Asia/Kolkata"); // has no daylight saving time
    // Kolkata is 330 minutes ahead of UTC. The bias is negative to the east and counted in days,
    // so it is -330 / 1440, about -0.229.
    EXPECT_DOUBLE_EQ(TimeZoneBiasDays(), -330 / 1440.0);
    qputenv("TZ", zone);

    EXPECT_FALSE(GetLoginUserName(false).isEmpty());
    // The long form puts something and a backslash before the name. The part in front depends on
    // the computer and is left open.
    EXPECT_TRUE(GetLoginUserName(true, true).endsWith(u'\\' + GetLoginUserName(false)));
    EXPECT_TRUE(FindProcessIdsByExeName(ModuleFileNameAnsi()).contains(getpid()));

    // LastErrorText depends on errno, which nearly any call may change, so it is set directly
    // before each question.
    errno = 0;
    EXPECT_EQ(LastErrorText(), u""_s);
    errno = ENOENT;
    EXPECT_EQ(LastErrorText(), u"\r\nMessage: "_s + qt_error_string(ENOENT) + u", ErrorCode = 0x00000002"_s);
    EXPECT_EQ(SysErrorText(ENOENT), qt_error_string(ENOENT) + u" (2)"_s);
    EXPECT_EQ(SysErrorText(99999), u""_s);
}

TEST(SystemEnvironment, ReadsSwitchesOfTheCommandLine)
{
    // Only a program of its own has parameters to choose.
    const QString self = QCoreApplication::applicationFilePath();
    // This branch runs in the child that the test starts below. The switch tells the two apart and
    // keeps the child from starting another.
    if (QCoreApplication::arguments().contains(u"-DEBUGMODE"_s)) {
        // The beginning of a switch is enough and case does not matter: "debug" finds -DEBUGMODE.
        // The path /home/a.cvk is not taken for a switch "home".
        EXPECT_TRUE(HasCommandLineSwitch(u"debug"_s) && HasCommandLineSwitch(u"update:"_s));
        EXPECT_FALSE(HasCommandLineSwitch(u"home"_s) || HasCommandLineSwitch(u"plain"_s));
        // The text of the command line must be quoted so that splitting gives back the same
        // arguments, without the program name.
        EXPECT_EQ(ProgramLauncher::SplitArguments(CommandLineText()), QCoreApplication::arguments().mid(1));
        return;
    }
    // The filter limits the child to this test. The later arguments are hard to quote: blanks,
    // quotes, an empty one, and a backslash at the end or before a quote.
    const QStringList arguments = {u"--gtest_filter=*ReadsSwitches*"_s,
                                   u"-DEBUGMODE"_s,
                                   u"/Update:man"_s,
                                   u"/home/a.cvk"_s,
                                   u"plain"_s,
                                   u"a b"_s,
                                   u"a.cvk\" --script=b \""_s,
                                   {},
                                   u"c d\\"_s,
                                   u"e\\\"f"_s,
                                   u"g\\h"_s};
    const auto result = ProgramLauncher::Run(self, arguments);
    // A failed expectation in the child gives an exit code other than 0, and its output is then
    // shown here.
    EXPECT_EQ(result.exitCode, 0) << result.output.constData();
}

TEST(PropertyAccess, SetsOnlyWhatFits)
{
    QLineEdit edit;
    SetStringPropByName(&edit, "text", u"Größe"_s);
    // Set after the text, the limit cuts "Größe" to "Grö".
    SetOrdPropByName(&edit, "maxLength", 3);
    SetOrdPropByName(&edit, "echoMode", QLineEdit::Password);
    // A number does not fit a text property and is ignored, like an unknown property or a null
    // object below. Reading such a property as a number gives -1.
    SetOrdPropByName(&edit, "text", 5);
    SetBoolPropByName(&edit, "readOnly", true);
    SetBoolPropByName(&edit, "noSuchProperty", true);
    SetStringPropByName(nullptr, "text", {});
    EXPECT_EQ(edit.text(), u"Grö"_s);
    EXPECT_TRUE(edit.isReadOnly());
    EXPECT_EQ(GetOrdPropByName(&edit, "echoMode"), int(QLineEdit::Password));
    EXPECT_EQ(GetOrdPropByName(&edit, "text"), -1);
    EXPECT_EQ(GetOrdPropByName(&edit, "noSuchProperty"), -1);

    // Bit n stands for the enum value n: 0b101 has the bits 0 and 2, which are Normal and
    // Password.
    EXPECT_EQ(SetToText<QLineEdit::EchoMode>(0b101), "Normal,Password");
    EXPECT_EQ(SetToText<QLineEdit::EchoMode>(0), "");
    EXPECT_TRUE(DispatchHasMethod(&edit, u"clear"_s));
    EXPECT_FALSE(DispatchHasMethod(&edit, u"Clear"_s) || DispatchHasMethod(nullptr, u"clear"_s));
}
