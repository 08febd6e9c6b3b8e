/*
 * Checks how automation jobs treat the names of files they are given: ExpandFileNames completes
 * relative ones from the current folder, and JobLog writes to the log that the third text of
 * ImportDocumentation names. The log tests use links, a pipe and a redirected standard output. In
 * them JobLog is created first and Complete then adds the lines.
 */
#include "hostlink/automation_jobs.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/text_files.h"
#include "support/stored_temp_dir.h"

#include <fcntl.h>
#include <unistd.h>

// As everywhere on a command line; only the texts that name files change.
TEST(AutomationJobs, NameFilesFromTheCurrentFolder)
{
    const QString here = QDir::currentPath();
    // Texts and expanded match by position. A relative name gets the current folder, so ../log
    // ends in its parent, and in <a.xls|/b.csv> only a.xls changes. Names that start with a drive
    // or with %UPDATES% stay as they are.
    const struct {
        QByteArray job;
        QStringList texts;
        QStringList expanded;
    } cases[] = {
        {"ExportCDByStruct",
         {u"medium"_s, u"HL.20"_s, {}, u"1"_s, u"KAT"_s, u"../log"_s},
         {here + u"/medium"_s, u"HL.20"_s, {}, u"1"_s, u"KAT"_s, QFileInfo(here).path() + u"/log"_s}},
        {"ImportDocumentation", {u"<a.xls|/b.csv>"_s, {}}, {u'<' + here + u"/a.xls|/b.csv>"_s, {}}},
        {"CreateUpdate",
         {u"C:\\m\\Vak.cvk"_s, {}, {}, u"%UPDATES%/new"_s},
         {u"C:\\m\\Vak.cvk"_s, {}, {}, u"%UPDATES%/new"_s}},
    };
    for (const auto &[job, texts, expanded] : cases)
        EXPECT_EQ(ExpandFileNames(*FindAutomationJob(job), texts), expanded);
}

// As an administrator has them: the device of standard output, and a log that always has the same name.
TEST(AutomationJobs, WriteLogsThroughLinks)
{
    const StoredTempDir folder;
    folder.Write(u"2026"_s, "former");
    ASSERT_EQ(mkfifo(qPrintable(folder.Native(u"device"_s)), 0600), 0);
    // Opened before the log, since opening a pipe for writing waits for a reader. O_NONBLOCK lets
    // the reader itself open without a writer.
    const int reader = open(qPrintable(folder.Native(u"device"_s)), O_RDONLY | O_NONBLOCK);
    for (const QString &target : {u"2026"_s, u"device"_s}) {
        const QString link = folder.Native(target + u".log"_s);
        ASSERT_TRUE(QFile::link(folder.Native(target), link));
        const JobLog log(*FindAutomationJob("ImportDocumentation"), {{}, {}, link});
        // The log must be written through the link; replacing the link by a new file would leave
        // its target with the former text.
        EXPECT_TRUE(QFileInfo(link).isSymLink()) << qPrintable(target);
        log.Complete({u"new"_s});
    }
    EXPECT_EQ(ReadTextLines(folder.Path(u"2026"_s)), QStringList(u"new"_s));
    char text[100];
    // The bytes have waited in the pipe because the reader stayed open. Just their number is
    // compared.
    EXPECT_EQ(read(reader, text, sizeof(text)), EncodeTextFile(u"new\r\n"_s, ekUtf16Le).size());
    close(reader);
    // A colleague can put a link beside the catalogue that they share.
    folder.Write(u"catalogue/Vak.cvk"_s);
    const QString link = folder.Native(u"catalogue/import.log"_s);
    ASSERT_TRUE(QFile::link(folder.Native(u"2026"_s), link));
    // Beside a catalogue the link is refused already when the log is created, so its target keeps
    // the text of the first round.
    EXPECT_THROW(JobLog(*FindAutomationJob("ImportDocumentation"), {{}, {}, link}), EFCreateError);
    EXPECT_EQ(ReadTextLines(folder.Path(u"2026"_s)), QStringList(u"new"_s));
}

// As under cron, where the output of all nights goes into one file.
TEST(AutomationJobs, WriteLogsBehindWhatStandardOutputHas)
{
    const StoredTempDir folder;
    folder.Write(u"nights"_s, "former\n");
    const int file = open(qPrintable(folder.Native(u"nights"_s)), O_WRONLY | O_APPEND);
    // Text still in the buffer would otherwise be written into the file once the descriptor is
    // exchanged.
    fflush(stdout);
    const int terminal = dup(STDOUT_FILENO);
    dup2(file, STDOUT_FILENO);
    const QStringList texts = {{}, {}, u"/dev/stdout"_s};
    const JobLog log(*FindAutomationJob("ImportDocumentation"), texts);
    WriteStringToFile(PathMap::FromNative(texts.last()), "whole\n");
    log.Complete({u"line"_s});
    // Restored before the check, so that a failure message goes to the terminal and not into the
    // file.
    dup2(terminal, STDOUT_FILENO);
    close(terminal);
    close(file);
    // Each writer continues behind the one before. Opening /dev/stdout anew must neither empty the
    // file nor start at its beginning.
    EXPECT_EQ(folder.Read(u"nights"_s), "former\nwhole\nline\r\n");
}
