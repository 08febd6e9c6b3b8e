/*
 * Tests how AppLoop shares the thread of the user interface between idle work, posted calls and
 * input, and how ProgramLauncher starts, watches and stops programs. Real event loops, timers and
 * shell processes are used, so the waiting times have to fit each other. Calls are often posted
 * first and then served by ProcessMessages or Run, which places them inside the run under test.
 */
#include "base/app_loop.h"
#include "base/program_launcher.h"
#include "base/user_interaction.h"

#include <QApplication>
#include <QPushButton>
#include <QTest>
#include <gtest/gtest.h>
#include <thread>

namespace
{
// Serves events as a running program does, idle work included.
void RunLoop(int ms)
{
    QEventLoop loop;
    QTimer::singleShot(ms, &loop, &QEventLoop::quit);
    loop.exec();
}
} // namespace

TEST(AppLoop, RunsIdleWorkWhenEventsAreDone)
{
    int slicesLeft = 3, calls = 0;
    auto context = std::make_unique<QObject>();
    AppLoop::AddIdleHandler(context.get(), [&] {
        ++calls;
        // Three slices return true, true and false as slicesLeft goes from 3 to 0. The first
        // condition keeps it at 0 when the handler is woken again.
        return slicesLeft > 0 && --slicesLeft > 0;
    });
    RunLoop(50);
    EXPECT_EQ(slicesLeft, 0);
    EXPECT_LT(calls, 20) << "idle work must not keep itself busy";

    calls = 0;
    AppLoop::WakeIdle();
    // WaitUntil serves events but no idle handlers, so the condition stays false until the time is
    // up. The plain loop below then makes up for it.
    EXPECT_FALSE(AppLoop::WaitUntil([&] { return calls > 0; }, 30)) << "idle work rests in a long run";
    RunLoop(10);
    EXPECT_GT(calls, 0);

    // The handler ends with its context, so waking has nothing left to call.
    context.reset();
    calls = 0;
    AppLoop::WakeIdle();
    RunLoop(10);
    EXPECT_EQ(calls, 0);
}

TEST(AppLoop, EndsAnIdleHandlerThatFails)
{
    QObject context;
    int calls = 0;
    AppLoop::AddIdleHandler(&context, [&]() -> bool {
        ++calls;
        throw CVException(u"(expected message of a test)"_s);
    });
    RunLoop(10);
    AppLoop::WakeIdle();
    RunLoop(10);
    // Waking does not call the handler a second time: the exception has removed it.
    EXPECT_EQ(calls, 1);
}

TEST(AppLoop, BringsCallsOfWorkersToTheUserInterface)
{
    auto gone = std::make_unique<QObject>();
    QObject context;
    const QThread *callThread = nullptr;
    std::thread([&] {
        AppLoop::Post(gone.get(), [] { ADD_FAILURE(); });
        AppLoop::Post(&context, [&] { callThread = QThread::currentThread(); });
        AppLoop::ProcessMessages(); // does nothing here
    }).join();
    // The worker has finished, but nothing has served its posts yet. The call for the destroyed
    // object must be dropped, and the other one must still be waiting.
    gone.reset();
    EXPECT_EQ(callThread, nullptr);
    EXPECT_TRUE(AppLoop::WaitUntil([&] { return callThread != nullptr; }, 5000));
    EXPECT_EQ(callThread, QThread::currentThread());
}

TEST(AppLoop, LetsOnlyTheDialogOfARunTakeInput)
{
    QWidget mainWindow;
    QPushButton start(&mainWindow);
    QWidget dialog;
    QPushButton cancel(&dialog);
    int started = 0, cancelled = 0;
    QObject::connect(&start, &QPushButton::clicked, [&] { ++started; });
    QObject::connect(&cancel, &QPushButton::clicked, [&] { ++cancelled; });
    mainWindow.show();
    dialog.show();

    const auto clickBoth = [&] {
        QTest::mouseClick(&start, Qt::LeftButton);
        QTest::mouseClick(&cancel, Qt::LeftButton);
    };
    // Posted, so that both clicks happen while ProcessMessages serves the dialog; only the one on
    // its own button may count.
    AppLoop::Post(&dialog, clickBoth);
    AppLoop::ProcessMessages(&dialog);
    EXPECT_EQ(started, 0);
    EXPECT_EQ(cancelled, 1);
    AppLoop::Post(&dialog, [&] { mainWindow.windowHandle()->close(); }); // as the window's own button does
    AppLoop::ProcessMessages(&dialog);
    EXPECT_TRUE(mainWindow.isVisible());

    // A question that comes up during the run has to be answered, wherever it belongs.
    AppLoop::Post(&dialog, [&] {
        QEventLoop question;
        QTimer::singleShot(0, &question, [&] {
            QTest::mouseClick(&start, Qt::LeftButton);
            question.quit();
        });
        // The question lets the click on start through, which makes started 1. The nested run then
        // belongs to mainWindow, so clickBoth raises started to 2 while cancelled stays at 1.
        question.exec();
        // Nested runs have dialogs of their own.
        AppLoop::Post(&mainWindow, clickBoth);
        AppLoop::ProcessMessages(&mainWindow);
    });
    AppLoop::ProcessMessages(&dialog);
    EXPECT_EQ(started, 2);
    EXPECT_EQ(cancelled, 1);

    // With no run active, both windows take input again.
    clickBoth();
    EXPECT_EQ(started, 3);
    EXPECT_EQ(cancelled, 2);
}

TEST(ProgramLauncher, RunsProgramsWithTheirArgumentsAsTheyAre)
{
    QTemporaryDir folder;
    // Quotes, a variable and a star: one more round of shell parsing on the way would change this
    // text.
    const QString argument = u"a b\"; echo $HOME 'x' *"_s;
    // The "sh" after the script becomes $0, so the argument arrives as $1. Error output is
    // expected in the same result, after the normal output.
    const auto result = ProgramLauncher::Run(
        u"sh"_s, {u"-c"_s, u"printf '%s|' \"$1\" \"$PWD\"; echo error >&2; exit 3"_s, u"sh"_s, argument},
        folder.path());
    EXPECT_EQ(result.exitCode, 3);
    EXPECT_FALSE(result.aborted);
    EXPECT_EQ(QString::fromUtf8(result.output), argument + u'|' + folder.path() + u"|error\n"_s);
    // An end by a signal is reported as a shell does it: 128 + 9 = 137.
    EXPECT_EQ(ProgramLauncher::Run(u"sh"_s, {u"-c"_s, u"kill -9 $$"_s}).exitCode, 137);
}

TEST(ProgramLauncher, NoticesAnEndWhileEventsAreServed)
{
    // Keeps this thread busy for 50 ms, while the program needs only about 20, so its end falls
    // into the time when events are served.
    AppLoop::Post(qApp, [] { QThread::msleep(50); });
    const auto result = ProgramLauncher::Run(u"sh"_s, {u"-c"_s, u"sleep 0.02; exit 3"_s}, {}, {}, 5000);
    EXPECT_EQ(result.exitCode, 3);
}

TEST(ProgramLauncher, StopsAProgramWithAllThatItStarted)
{
    QTemporaryDir folder;
    // The inner shell runs in the background and would create the file after 0.3 s. Stopping just
    // the outer shell would leave it alive.
    const QStringList arguments = {u"-c"_s, u"sh -c 'sleep 0.3; touch alive' & wait"_s};
    EXPECT_TRUE(ProgramLauncher::Run(u"sh"_s, arguments, folder.path(), {}, 50).aborted);
    int asked = 0;
    // The callback is asked repeatedly, and its second answer stops the program.
    EXPECT_TRUE(ProgramLauncher::Run(u"sh"_s, arguments, folder.path(), [&] { return ++asked == 2; }).aborted);
    // Longer than the 0.3 s, so a survivor would have created the file by now.
    QThread::msleep(400);
    EXPECT_FALSE(QFile::exists(folder.filePath(u"alive"_s)));
}

TEST(ProgramLauncher, SaysWhyAProgramCannotStart)
{
    QTemporaryDir folder;
    QFile text(folder.filePath(u"Text"_s));
    ASSERT_TRUE(text.open(QIODevice::WriteOnly) && text.write("no program"));
    text.close();
    const auto errorOf = [](const QString &program, const QString &workDir = {}) {
        int code = 0;
        try {
            ProgramLauncher::Run(program, {}, workDir);
        } catch (const EProgramStartError &e) {
            code = e.ErrorCode();
            EXPECT_TRUE(e.Message().contains(program));
        }
        return code;
    };
    EXPECT_EQ(errorOf(u"no-such-program"_s), ENOENT);
    EXPECT_EQ(errorOf(text.fileName()), EACCES);
    // Here the program is fine, but the working folder is a file.
    EXPECT_EQ(errorOf(u"sh"_s, text.fileName()), ENOTDIR);
    // Now executable, yet neither a binary nor a script with an interpreter line, so the start
    // fails for its format.
    text.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    EXPECT_EQ(errorOf(text.fileName()), ENOEXEC);
    EXPECT_THROW(ProgramLauncher::StartDetached(text.fileName(), {}), EProgramStartError);
}

TEST(ProgramLauncher, SplitsParametersAsProgramsDo)
{
    // Backslashes are special only before a quote: two of them and a quote give one backslash and
    // end the quoted part, while those before "server" both stay. An empty pair of quotes is an
    // argument, and an open quote reaches to the end.
    const std::pair<QString, QStringList> cases[] = {
        {u"  a  b\tc "_s, {u"a"_s, u"b"_s, u"c"_s}},
        {u"-o=\"C:\\My Files\\a.txt\" \"\""_s, {u"-o=C:\\My Files\\a.txt"_s, u""_s}},
        {u"\"C:\\Data\\\\\" \\\"x\\\" \\\\server\\a"_s, {u"C:\\Data\\"_s, u"\"x\""_s, u"\\\\server\\a"_s}},
        {u"\"open end"_s, {u"open end"_s}},
        {u" "_s, {}},
    };
    for (const auto &[text, arguments] : cases)
        EXPECT_EQ(ProgramLauncher::SplitArguments(text), arguments) << qPrintable(text);
}
