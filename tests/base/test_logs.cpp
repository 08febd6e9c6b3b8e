/*
 * Writes real log files and reads them back: a log that rolls over, an optional one that cannot be
 * written, the record of unhandled failures and the log of a run. The last test guards other files
 * of the user, because a run may replace a file only if its name and kind fit a log.
 */
#include "base/file_system.h"
#include "base/logged_run.h"
#include "base/logs.h"
#include "base/path_map.h"
#include "base/registry.h"
#include "base/text_files.h"
#include "support/scripted_user.h"
#include "support/stored_temp_dir.h"
#include "support/test_report.h"

#include <gtest/gtest.h>

TEST(Logs, RollOverAndKeepOnlyTheNewest)
{
    QTemporaryDir folder;
    TVakLog log;
    log.Directory = PathMap::FromNative(folder.path()) + u"\\Log"_s;
    log.Prefix = u"Access"_s;
    log.MaxSizeKB = 1;
    log.MaxFiles = 3;
    const QDir native(folder.filePath(u"Log"_s));
    ASSERT_TRUE(native.mkpath(u"."_s));
    // With a limit of 1 KB these files of 2 KB are full, so the first write has to open another.
    // Their ages run from six hours down to two.
    for (int i = 0; i < 5; ++i) { // full ones, older by the hour
        QFile old(native.filePath(u"Access_2020010%1_000000.log"_s.arg(i + 1)));
        ASSERT_TRUE(old.open(QIODevice::ReadWrite));
        old.write(QByteArray(2048, 'x'));
        old.setFileTime(QDateTime::currentDateTime().addSecs(-3600 * (6 - i)), QFileDevice::FileModificationTime);
    }
    QFile other(native.filePath(u"Other_20200101_000000.log"_s));
    ASSERT_TRUE(other.open(QIODevice::WriteOnly));

    log.Write(u"gesperrt: größer"_s, mlError);
    log.Write(u"----------"_s);
    // Five old files and the new one make six, so the three oldest go. The file with the other
    // prefix is neither counted nor deleted.
    EXPECT_EQ(log.ListLogFiles().size(), 3);
    EXPECT_TRUE(other.exists());
    TUnicodeFileReader reader(log.GetNewestLogFile());
    EXPECT_TRUE(reader.ReadLine().endsWith(u"] [E] gesperrt: größer"_s));
    EXPECT_EQ(reader.ReadLine(), u"----------"_s);
}

TEST(Logs, OptionalOnesHoldNobodyUp)
{
    // No answer is scripted here: the write must fail quietly, without throwing.
    const ScriptedUser nobody;
    TVakLog log;
    log.Directory = u"Z:\\proc\\Log"_s;
    log.IsOptional = true;
    EXPECT_NO_THROW(log.Write(u"text"_s));
}

TEST(Logs, UnhandledFailuresAreKeptWithTheirOrigin)
{
    EXPECT_FALSE(LogAndShowException(CVException(QString())));
    EXPECT_TRUE(LogAndShowException(CVException(u"größer"_s)));
    EXPECT_TRUE(LogAndShowException(std::runtime_error("foreign")));
    TUnicodeFileReader reader(GetPersonalFolder() + u"\\QVDFail.log"_s);
    QStringList lines;
    while (!reader.Eof())
        lines += reader.ReadLine();
    // Not found is -1, and 0 would mean that nothing precedes the message, so both fail.
    const qsizetype message = lines.indexOf(u"größer"_s);
    ASSERT_GT(message, 0);
    EXPECT_GT(lines.indexOf(u"---"_s), message + 4); // the stack trace between them
    EXPECT_GT(lines.indexOf(u"foreign"_s), message);
}

// A catalogue names its log itself, and can be a stranger's.
TEST(Logs, OfACatalogueReplaceOnlyLogs)
{
    const StoredTempDir dir;
    for (const auto name : {"a.LOG"_L1, "a.txt"_L1, ".profile"_L1, "letter.odt"_L1})
        dir.Write(name);
    ASSERT_TRUE(QFile::link(dir.Native(".profile"), dir.Native("link.log")));
    // The target does not exist, so writing through this link would create it. The name of the
    // link alone looks harmless.
    ASSERT_TRUE(QFile::link(dir.Native(".xsessionrc"), dir.Native("free.log")));
    for (const auto &[name, replaced] :
         {std::pair("a.LOG"_L1, true), std::pair("new.log"_L1, true), std::pair("a.txt"_L1, false),
          std::pair(".xsessionrc"_L1, false), std::pair(".profile"_L1, false), std::pair("letter.odt"_L1, false),
          std::pair("link.log"_L1, false), std::pair("free.log"_L1, false)}) {
        EXPECT_EQ(FindLogProblem({.fileName = dir.Path(name)}).isEmpty(), replaced) << name.data();
        TestReport report;
        LoggedRun(report, {.fileName = dir.Path(name)}, false).Message(u"done"_s);
        // A refused log costs one extra message, the reason, before the run's own.
        EXPECT_EQ(report.messages.size(), replaced ? 1 : 2) << name.data(); // and the run goes on
        EXPECT_EQ(dir.Read(name).contains("done"), replaced) << name.data();
    }
    TestReport report;
    // A file name given by the job itself is exempt from the rule, so even the letter is
    // overwritten.
    LoggedRun(report, {.fileName = dir.Path("letter.odt"), .isOfJob = true}, false).Message(u"done"_s);
    EXPECT_TRUE(dir.Read("letter.odt").contains("done"));
    // Without a message the run leaves the file alone, and the text of the earlier run survives.
    const LoggedRun idle(report, {.fileName = dir.Path("a.LOG")}, false);
    EXPECT_TRUE(dir.Read("a.LOG").contains("done"));
}
