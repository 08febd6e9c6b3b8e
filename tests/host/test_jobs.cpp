/*
 * Runs the program's unattended jobs and checks two things that a batch can see: the exit code and
 * the log file. Tables list a job with its arguments, the code and a text that the log must
 * contain, and loops work through them. In the first table the cases are independent, in the last
 * one the steps build on each other. Failures are provoked by missing input, unknown nodes, a
 * read-only database folder and a program file without its companions.
 */
#include "host/run_program.h"
#include "support/read_only_folder.h"

#include "base/path_map.h"
#include "base/text_files.h"

#include <QProcess>
#include <QTemporaryDir>

namespace
{
// Gives "<missing>" when there is no file, so a table can also demand that a job wrote no log.
QString ReadLog(const QString &file)
{
    return QFile::exists(file) ? ReadTextLines(PathMap::FromNative(file)).join(u'\n') : u"<missing>"_s;
}
} // namespace

// Batches start them; nobody is there to press a button.
TEST(Jobs, EndWithAnExitCodeAndALog)
{
    const QTemporaryDir data, folder;
    const QString log = folder.filePath(u"job.log"_s);
    const QString missing = folder.filePath(u"missing.xlsx"_s);
    // The log path is the last argument of a job. /dev/null is not a folder, so no medium can be
    // created beneath it. The last case differs from an earlier one in the case of its letters:
    // such a name is not accepted, and no log appears.
    const struct {
        QStringList job;
        int exitCode;
        QString logged;
    } cases[] = {
        {{u"GenerateStruct"_s, u"ja"_s, u"0"_s, {}, log}, 0, u"was made. Warnings: 0"_s},
        {{u"ExportCDByStruct"_s, u"/dev/null/medium"_s, u"HL.20"_s, {}, {}, u"KAT"_s, log}, 1, u"[E] "_s},
        {{u"ImportProductStruture"_s, missing, missing, log}, 1, u"[E] File not found"_s},
        {{u"ImportDocumentation"_s, missing, missing, log}, 1, u"The import failed"_s},
        {{u"ImportUpdateRefCD"_s, folder.path(), missing, log}, 1, u"[E] "_s},
        {{u"importdocumentation"_s, missing, missing, log}, 1, u"<missing>"_s},
    };
    for (const auto &[job, exitCode, logged] : cases) {
        // An empty argument is put in after the name: {GenerateStruct, ja, ...} becomes
        // {GenerateStruct, "", ja, ...}.
        EXPECT_EQ(RunJob(QStringList{job[0], {}} + job.mid(1), data.path()).exitCode, exitCode) << qPrintable(job[0]);
        EXPECT_TRUE(ReadLog(log).contains(logged)) << qPrintable(job[0] + u": "_s + ReadLog(log));
        // A failed import must not leave behind the file that it looked for.
        EXPECT_FALSE(QFile::exists(missing)) << qPrintable(job[0]);
        // Otherwise the next case could read this log, and "<missing>" would never be found.
        QFile::remove(log);
    }

    const QString generate = u"job GenerateStruct 1 0 \"\" "_s + log;
    // This success with a writable folder shows that the failure below comes from the write
    // protection.
    EXPECT_EQ(RunProgram({u"--authoring"_s}, generate, data.path()).exitCode, 0);
    const ReadOnlyFolder database(data.filePath(u"cataloghost/sample/Data"_s));
    if (!database)
        GTEST_SKIP() << "mounting is not allowed here";
    EXPECT_EQ(RunProgram({u"--authoring"_s}, generate, data.path()).exitCode, 1);
    // The log lies outside the protected folder, so the error can still be written.
    EXPECT_TRUE(ReadLog(log).contains(u"[E] "_s)) << qPrintable(ReadLog(log));
}

// As after an update that was cut off.
TEST(Jobs, EndWhenPartsOfTheProgramAreMissing)
{
    const QTemporaryDir folder;
    const QString program = folder.filePath(u"cataloghost"_s);
    const QString log = folder.filePath(u"job.log"_s);
    // The program file is copied alone into an empty folder. It is started directly below, as this
    // copy has to run.
    ASSERT_TRUE(QFile::copy(QStringLiteral(BUILD_DIR "/bin/cataloghost"), program));
    QProcess job;
    job.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    job.start(program, {u"--job"_s, u"GenerateStruct"_s, {}, u"1"_s, u"0"_s, {}, log});
    // Returns false after five minutes, for instance when the job shows a message and waits for a
    // button.
    EXPECT_TRUE(job.waitForFinished(300'000)) << "it waits for somebody";
    EXPECT_EQ(job.exitCode(), 1);
    EXPECT_TRUE(ReadLog(log).startsWith(u"[E] "_s)) << qPrintable(ReadLog(log));
}

TEST(Jobs, PublishACatalogueAndKeepItUpToDate)
{
    const QTemporaryDir data, folder;
    const QString medium = folder.filePath(u"medium"_s);
    const QString updates = folder.filePath(u"updates"_s);
    const QString log = folder.filePath(u"job.log"_s);
    Answers({u"--authoring"_s}, u"config VIEWER\\MitUpdate True"_s, data.path());
    // Export makes the medium, CreateUpdate compares with its Vak.cvk and fills the updates
    // folder, and ImportUpdateRefCD unpacks from there. The same import again finds nothing to do
    // and ends with 1. The failed export in between must leave the medium usable, or the later
    // steps break.
    const struct {
        QStringList job;
        int exitCode;
        QString logged;
    } steps[] = {
        {{u"ExportCDByStruct"_s, {}, medium, u"HL.20"_s, {}, {}, u"KAT"_s, log}, 0, u"published successfully"_s},
        {{u"ExportCDByStruct"_s, {}, medium, u"HL.99"_s, {}, {}, u"KAT"_s, log}, 1, u"no node \"HL.99\""_s}, // keeps it
        {{u"CreateUpdate"_s, {}, medium + u"/Vak.cvk"_s, u"HL.99"_s, {}, updates, log}, 1, u"no node \"HL.99\""_s},
        {{u"CreateUpdate"_s, {}, medium + u"/Vak.cvk"_s, u"HL.20"_s, {}, updates, log},
         0,
         u"update has been created"_s},
        {{u"CreateUpdate"_s, medium + u"/none.cvk"_s, {}, {}, {}, {}, log}, 1, u"[E] The catalogue cannot be opened"_s},
        {{u"ImportUpdateRefCD"_s, {}, updates, medium + u"/Vak.cvk"_s, log}, 0, u"unpacked"_s},
        {{u"ImportUpdateRefCD"_s, {}, updates, medium + u"/Vak.cvk"_s, log}, 1, u"nothing to do"_s},
        {{u"ImportUpdateRefCD"_s, {}, updates + u"/none"_s, medium + u"/Vak.cvk"_s, log},
         1,
         u"No updates are available."_s},
    };
    for (const auto &[job, exitCode, logged] : steps) {
        // Stops at the first wrong exit code, because later steps need the results of earlier
        // ones.
        ASSERT_EQ(RunJob(job, data.path()).exitCode, exitCode) << qPrintable(job[0] + u": "_s + ReadLog(log));
        EXPECT_TRUE(ReadLog(log).contains(logged)) << qPrintable(job[0] + u": "_s + ReadLog(log));
    }
    // contains() would also accept a message that was logged twice.
    EXPECT_EQ(ReadLog(log).count(steps[std::size(steps) - 1].logged), 1);
}
