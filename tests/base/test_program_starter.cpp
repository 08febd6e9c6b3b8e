/*
 * Runs real shell programs through the starter and checks which signals come, in which order and
 * with which codes. The fixture notes them in signalled, and Run turns the event loop until the
 * finished signal arrives. Where a system tool such as pkexec or xdg-open is needed, a test puts a
 * script or link of that name into its folder, sets the folder in front of PATH and restores PATH
 * afterwards. The later tests cover administrator rights, waiting for programs and which documents
 * may be opened.
 */
#include "base/app_loop.h"
#include "base/path_map.h"
#include "base/program_starter.h"
#include "support/scripted_user.h"

#include <gtest/gtest.h>
#include <unistd.h>

namespace
{
class ProgramStarter : public testing::Test
{
protected:
    ProgramStarter()
    {
        QObject::connect(&starter, &TCVStartExtPrg::OnAppStarted, [this] { signalled << u"started"_s; });
        QObject::connect(&starter, &TCVStartExtPrg::OnProgress, [this] { progressed = true; });
        QObject::connect(&starter, &TCVStartExtPrg::OnError, [this](quint32 code, const QString &text) {
            signalled << u"error %1"_s.arg(code);
            errorText = text;
        });
        QObject::connect(&starter, &TCVStartExtPrg::OnAppFinished,
                         [this](quint32 code) { signalled << u"finished %1"_s.arg(code); });
    }

    // Starts a shell command and returns the signals of its run.
    QStringList Run(const QString &command, TProcessOptions options)
    {
        starter.SetAppPathAndName(PathMap::FromNative(u"/bin/sh"_s));
        starter.SetCmdLine({u"-c"_s, command});
        starter.SetWaitOptions(options);
        return Run();
    }
    QStringList Run()
    {
        signalled.clear();
        // Start must return before the first signal, so whoever calls it can finish its own work
        // before it hears of the run.
        starter.Start();
        EXPECT_TRUE(signalled.isEmpty());
        // The finished signal comes last, even when nothing could be started, so it ends the wait.
        // If it never comes, the list is returned without it after a minute and the caller's
        // comparison fails.
        AppLoop::WaitUntil([&] { return !signalled.isEmpty() && signalled.last().startsWith(u"finished"_s); }, 60'000);
        return signalled;
    }

    QTemporaryDir folder;
    TCVStartExtPrg starter;
    QStringList signalled;
    QString errorText;
    bool progressed = false;
};
} // namespace

TEST_F(ProgramStarter, ReportsHowAProgramEnds)
{
    // Without poNoteExit the program's own code is not passed on: exit 3 is reported as error 259
    // and finished 0, and no progress is signalled.
    EXPECT_EQ(Run(u"exit 3"_s, {}), QStringList({u"started"_s, u"error 259"_s, u"finished 0"_s}));
    EXPECT_FALSE(progressed);
    EXPECT_EQ(Run(u"sleep 0.05; exit 2"_s, poNoteExit), QStringList({u"started"_s, u"error 2"_s, u"finished 2"_s}));
    EXPECT_TRUE(progressed);
    // Code 2 is also what a missing file gives, so the empty text is what tells a program's own
    // exit 2 from it.
    EXPECT_EQ(errorText, u""_s) << "only a missing file is reported as one";
    EXPECT_EQ(Run(u"exit 0"_s, poNoteExit | poForceExit),
              QStringList({u"started"_s, u"error 0"_s, u"finished 50001"_s}));
    // The shell kills itself here and so leaves no exit code; both signals carry 50002 in its
    // place.
    EXPECT_EQ(Run(u"kill -9 $$"_s, poNoteExit), QStringList({u"started"_s, u"error 50002"_s, u"finished 50002"_s}));
    EXPECT_EQ(errorText, u"Fehler oder Abbruch durch Benutzer"_s);
}

TEST_F(ProgramStarter, ReportsWhatCannotStart)
{
    const QString path = PathMap::FromNative(folder.path());
    starter.SetAppPath(path + u"\\\\"_s);
    starter.SetAppFilename(u"tool"_s);
    EXPECT_EQ(starter.GetAppPathAndName(), path + u"\\tool"_s);
    EXPECT_EQ(Run(), QStringList({u"error 2"_s, u"finished 0"_s}));
    EXPECT_EQ(errorText, u"Datei nicht gefunden:"_s + path + u"\\tool"_s);

    // QFile creates the file without the right to execute it. It is now found but cannot run,
    // which must give another code than a missing file.
    QFile file(folder.filePath(u"tool"_s));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    EXPECT_EQ(Run(), QStringList({u"error 50003"_s, u"finished 0"_s}));
    EXPECT_FALSE(errorText.isEmpty());
}

TEST_F(ProgramStarter, StopsWithoutSignals)
{
    const QString command = u"cd '%1' && touch started && sleep 0.2 && touch ended"_s.arg(folder.path());
    // The order matters: only the file started is removed between the rounds, so an ended left
    // behind by poNoteExit would make the run with poForceExit look as if it had not been stopped.
    for (const auto option : {poForceExit, poNoteExit}) {
        QFile::remove(folder.filePath(u"started"_s));
        starter.SetAppPathAndName(PathMap::FromNative(u"/bin/sh"_s));
        starter.SetCmdLine({u"-c"_s, command});
        starter.SetWaitOptions(option);
        starter.Start();
        // A running program keeps its command line, so this call must change nothing until the run
        // is over.
        starter.SetCmdLine({});
        EXPECT_TRUE(starter.IsActive() && !starter.GetCmdLine().isEmpty());
        EXPECT_TRUE(AppLoop::WaitUntil([&] { return QFile::exists(folder.filePath(u"started"_s)); }, 60'000));
        // Drops the signals of the start, so the list shows only what comes during and after Stop.
        signalled.clear();
        starter.Stop();
        EXPECT_FALSE(starter.IsActive());
        const bool ended = AppLoop::WaitUntil([&] { return QFile::exists(folder.filePath(u"ended"_s)); }, 400);
        EXPECT_EQ(ended, option == poNoteExit);
        EXPECT_EQ(signalled, QStringList());
    }
}

TEST_F(ProgramStarter, StartsWithAdministratorRightsOnceTheyAreConfirmed)
{
    // Stands for the system's question, which also turns into the program.
    QFile question(folder.filePath(u"pkexec"_s));
    ASSERT_TRUE(question.open(QIODevice::WriteOnly));
    // With a file named refuse in the working folder the script ends with 126, the code pkexec
    // gives when its question is dismissed. Otherwise exec puts the program in the script's own
    // process, as pkexec does.
    question.write("#!/bin/sh\nsleep 0.05\n[ -e refuse ] && exit 126\nexec \"$@\"\n");
    // Linux does not run a file that is still open for writing, so it has to be closed before the
    // first start.
    question.close();
    question.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", QFile::encodeName(folder.path()) + ':' + path);

    const QStringList arguments = {u"-c"_s, u"sleep 0.1; touch done"_s};
    EXPECT_TRUE(ShellExecuteVerb(u"/bin/sh"_s, u"runas"_s, arguments, folder.path()));
    EXPECT_TRUE(AppLoop::WaitUntil([&] { return QFile::exists(folder.filePath(u"done"_s)); }, 60'000));
    ASSERT_TRUE(QFile(folder.filePath(u"refuse"_s)).open(QIODevice::WriteOnly));
    EXPECT_FALSE(ShellExecuteVerb(u"/bin/sh"_s, u"runas"_s, arguments, folder.path()));
    qputenv("PATH", path);
}

TEST_F(ProgramStarter, GivesAdministratorRightsBack)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only the administrator has rights to give back";
    // QTemporaryDir lets only its owner in, but the programs below run as another user and must
    // write here.
    QFile::setPermissions(folder.path(), QFile::Permissions(0x7777));
    // Through this variable pkexec tells a program which user called it, here 65534.
    qputenv("PKEXEC_UID", "65534");
    // The number is written to new and then renamed, so user appears only with its full content
    // and the wait cannot end on an empty file.
    const QString tellUser = u"id -u > %1/new; mv %1/new %1/user"_s.arg(folder.path());
    QFile browser(folder.filePath(u"xdg-open"_s));
    ASSERT_TRUE(browser.open(QIODevice::WriteOnly));
    browser.write("#!/bin/sh\n" + tellUser.toUtf8());
    browser.close();
    browser.setPermissions(QFile::Permissions(0x5555));
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", QFile::encodeName(folder.path()) + ':' + path);
    QFile user(folder.filePath(u"user"_s));
    // One round starts a program directly, the other opens a document through the script named
    // xdg-open. The file user is removed after each, so the second cannot pass on the result of
    // the first.
    for (const bool isDocument : {false, true}) {
        EXPECT_TRUE(isDocument ? ProgramLauncher::OpenDocument(folder.path())
                               : StartForCaller(u"/bin/sh"_s, {u"-c"_s, tellUser}));
        EXPECT_TRUE(AppLoop::WaitUntil([&] { return user.exists(); }, 60'000));
        EXPECT_TRUE(user.open(QIODevice::ReadOnly));
        EXPECT_EQ(user.readAll(), "65534\n");
        user.remove();
    }
    qputenv("PATH", path);
    qunsetenv("PKEXEC_UID");
}

TEST_F(ProgramStarter, OpensProgramsAndWaitsForThem)
{
    EXPECT_TRUE(ShellOpenFile(u"/bin/sh"_s, {u"-c"_s, u"touch opened"_s}, folder.path()));
    EXPECT_TRUE(AppLoop::WaitUntil([&] { return QFile::exists(folder.filePath(u"opened"_s)); }, 60'000));
    EXPECT_FALSE(ShellOpenFile(folder.filePath(u"missing.pdf"_s)));

    EXPECT_EQ(StartProcessAndWait(u"sh"_s, {u"-c"_s, u"exit 4"_s}), 4);
    // A callback that returns true ends the wait, and 259 comes back in place of an exit code.
    EXPECT_EQ(StartProcessAndWait(u"sleep"_s, {u"60"_s}, [] { return true; }), 259);
    try {
        StartProcess(u"no-such-program"_s, {}, {}, u"%s: %d"_s);
        ADD_FAILURE();
    } catch (const CVException &e) {
        EXPECT_EQ(e.Message(), u"no-such-program: 2"_s);
    }
}

// A catalogue can be a stranger's, and what it calls a manual can be anything.
TEST_F(ProgramStarter, DocumentsStartNoPrograms)
{
    const auto open = [&](const QString &name, const QByteArray &content) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
        file.close();
        return ProgramLauncher::OpenDocument(PathMap::FromNative(file.fileName()));
    };
    // Hides the fixture's starter within this test.
    const QByteArray starter = "[Desktop Entry]\nType=Application\nExec=touch started\n";
    // The text is split because E is a hexadecimal digit too and would otherwise be read as part
    // of \x7F.
    const QByteArray program = "\x7F"
                               "ELF\x02\x01\x01" +
                               QByteArray(9, '\0') + "\x02\0\x3E\0"_ba;
    // Name and content each suffice for a refusal: a.py holds nothing but a 1, while Handbuch has
    // no extension and Anleitung.pdf has a harmless one. Letter case must not help either, as in
    // a.EXE and a.Bat.
    for (const auto &[name, content] :
         {std::pair(u"a.desktop"_s, starter), std::pair(u"Handbuch"_s, starter), std::pair(u"a.sh"_s, "echo"_ba),
          std::pair(u"b"_s, "#!/bin/sh\necho"_ba), std::pair(u"a.py"_s, "1"_ba), std::pair(u"a.jar"_s, "PK\3\4"_ba),
          std::pair(u"a.deb"_s, "!<arch>\n"_ba), std::pair(u"a.rpm"_s, "x"_ba), std::pair(u"a.EXE"_s, "MZ"_ba),
          std::pair(u"a.Bat"_s, "dir"_ba), std::pair(u"a.AppImage"_s, program),
          std::pair(u"Anleitung.pdf"_s, program)}) {
        try {
            open(name, content);
            ADD_FAILURE() << qPrintable(name);
        } catch (const CVException &e) {
            EXPECT_TRUE(e.Message().contains(u"Programme starten kann:"_s) &&
                        e.Message().endsWith(folder.filePath(name)))
                << qPrintable(e.Message());
        }
    }
    for (const QString &address : {u"ssh://host"_s, u"javascript:alert(1)"_s})
        EXPECT_THROW(ProgramLauncher::OpenDocument(address), CVException) << qPrintable(address);

    // Nobody is asked about these.
    for (const auto name :
         {"a.pdf", "a.doc", "a.docx", "a.docm", "a.xls", "a.xlsm", "a.ods",  "a.ppt", "a.html", "a.mht",
          "a.chm", "a.eml", "a.txt",  "a.log",  "a.md",  "a.csv",  "a.xml",  "a.ps",  "a.rtf",  "a.zip",
          "a.rar", "a.7z",  "a.vsd",  "a.vsdx", "a.dwg", "a.dxf",  "a.stp",  "a.stl", "a.svg",  "a.tiff",
          "a.mp4", "a.wav", "a.epub", "a.hlp",  "a.odt", "a.xps",  "a.json", "README"})
        EXPECT_TRUE(open(QLatin1String(name), "Text\n")) << name;
    for (const auto name : {"a.jt", "a.xv3", "a.ISOZ", "a.smg", "a.ivf"}) // which the system does not know
        EXPECT_TRUE(open(QLatin1String(name), "\x01\x02\x03")) << name;
    EXPECT_TRUE(open(u"b.txt"_s, "use strict rules\n")); // which looks like a script
    EXPECT_TRUE(open(u"a.msg"_s, "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1" + QByteArray(500, '\0')));
    ScriptedUser user;
    // The answer has to be laid ready before the call that asks. OpenDocument returns true after a
    // no as well, so declining does not count as a failure.
    user.Expect(u"ungewöhnlich: XVL."_s, mbNo);
    EXPECT_TRUE(open(u"a.xvl"_s, "\x01\x02\x03"_ba));
    user.Expect(u"a.xvl"_s, mbYes);
    EXPECT_TRUE(open(u"a.xvl"_s, "\x01\x02\x03"_ba));

    const QByteArray path = qgetenv("PATH");
    // This xdg-open starts but always fails, which shows only after it has ended. The message is
    // therefore waited for, and the result of open is left unchecked.
    QFile::link(u"/bin/false"_s, folder.filePath(u"xdg-open"_s));
    qputenv("PATH", QFile::encodeName(folder.path()) + ':' + path);
    user.Expect(u"fehlt ein Programm"_s);
    open(u"a.dwg"_s, "Text\n"_ba);
    EXPECT_TRUE(AppLoop::WaitUntil([&] { return user.shown.last().endsWith(folder.filePath(u"a.dwg"_s)); }, 60'000));
    qputenv("PATH", path);
}
