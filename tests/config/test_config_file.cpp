/*
 * Puts TVakConfigXMLFast to work on real files in a temporary folder: typed values, two objects or
 * processes on one file, bracketed changes, unusable files, backups and copied subtrees. Path
 * gives the names that AssignFile takes, while Native, Read and Write reach the same files past
 * the object. A file has to be assigned before keys are used. Where something must have reached
 * the disk, another object or the raw bytes are asked, because the writing object could answer
 * from its own memory.
 */
#include "config/config_file.h"

#include "config/config_native.h"
#include "support/stored_temp_dir.h"

#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

struct ConfigFile : testing::Test, StoredTempDir {
};

TEST_F(ConfigFile, ReadsBackWhatItWrote)
{
    const QStringList items = {u"a|b"_s, u"#1"_s, u"#007C"_s, {}, u"ü#"_s};
    const QList<QRect> rects = {QRect(1, 2, 30, 40), QRect(-5, 0, 0, 7)};
    TVakConfigXMLFast writer;
    writer.AssignFile(Path(u"a.cvk"_s));
    writer.WriteString(u"S"_s, u" two\u00A0 \r\n"_s);
    writer.WriteInteger(u"I"_s, -12);
    writer.WriteBool(u"B"_s, true);
    writer.WriteStringList(u"L"_s, items);
    writer.WriteStringList(u"Empty"_s, {});
    writer.WriteStringList(u"One"_s, {QString()});
    writer.WriteRects(u"R"_s, rects);
    writer.WriteVersion(1.2);

    TVakConfigXMLFast reader;
    reader.AssignFile(Path(u"a.cvk"_s));
    for (TVakConfigXMLFast *config : {&writer, &reader}) {
        EXPECT_EQ(config->ReadString(u"S"_s), u" two\u00A0"_s); // blanks at the end are lost
        EXPECT_EQ(config->ReadInteger(u"I"_s, 0), -12);
        EXPECT_EQ(config->ReadInteger(u"S"_s, 3), 3);
        EXPECT_EQ(config->ReadString(u"I"_s, u"other type"_s), u"other type"_s);
        EXPECT_TRUE(config->ReadBool(u"B"_s, false));
        EXPECT_FALSE(config->ReadBool(u"Missing"_s, false));
        EXPECT_EQ(config->ReadStringList(u"L"_s), items);
        EXPECT_EQ(config->ReadStringList(u"Empty"_s), QStringList());
        EXPECT_EQ(config->ReadStringList(u"One"_s), QStringList(QString()));
        EXPECT_EQ(config->ReadRects(u"R"_s), rects);
        EXPECT_EQ(config->ReadVersion(), 1.2);
        int type = -1;
        QString value;
        EXPECT_TRUE(config->ReadRawData(u"B"_s, type, value));
        EXPECT_EQ(type, cvBoolean);
        EXPECT_EQ(value, u"True"_s);
    }
    EXPECT_THROW(writer.WriteRawData(u"S"_s, 4, {}), CVException);
    // The list starts with l, each item with s, and | separates them. Inside an item | and #
    // become # and four hexadecimal digits: a|b is stored as sa#007Cb and #007C as s#0023007C, so
    // text that looks like an escape comes back unchanged. The empty item is a bare s.
    EXPECT_TRUE(Read(u"a.cvk"_s).contains("<L>lsa#007Cb|s#00231|s#0023007C|s|s\xC3\xBC#0023</L>"));
}

// Each of the programs has read the file before the other one changes it.
TEST_F(ConfigFile, KeepsTheChangesOfOtherPrograms)
{
    TVakConfigXMLFast first;
    first.AssignFile(Path(u"a.cvk"_s));
    first.WriteString(u"A"_s, u"1"_s);
    first.WriteSubKeys(u"List"_s, {u"X"_s, u"Y"_s});
    TVakConfigXMLFast second;
    second.AssignFile(Path(u"a.cvk"_s));

    first.WriteString(u"B"_s, u"first"_s);
    // second loaded the file before B was in it. Saving that old copy without A would drop B, so
    // the deletion has to be applied to what the file holds now.
    second.DeleteKey(u"A"_s);
    {
        ConfigCache cache(first);
        first.WriteString(u"C"_s, u"first"_s);
        first.WriteSubKeys(u"List"_s, {u"Y"_s, u"Z"_s});
        second.WriteString(u"D"_s, u"second"_s);
        // second saves C after first has written it, yet first wins, since its bracket reaches the
        // file at Finish. D is no part of the bracket and survives.
        second.WriteString(u"C"_s, u"second"_s);
        second.WriteString(u"List\\Q"_s, {});
        EXPECT_EQ(first.ReadString(u"C"_s), u"first"_s);
        first.RefreshDom();
        EXPECT_EQ(first.ReadString(u"C"_s), u"first"_s); // not lost by reading the file inside the bracket
        cache.Finish();
    }
    TVakConfigXMLFast last;
    last.AssignFile(Path(u"a.cvk"_s));
    EXPECT_FALSE(last.KeyExists(u"A"_s));
    EXPECT_EQ(last.ReadString(u"B"_s), u"first"_s);
    EXPECT_EQ(last.ReadString(u"C"_s), u"first"_s);
    EXPECT_EQ(last.ReadString(u"D"_s), u"second"_s);
    EXPECT_EQ(last.ReadSubKeys(u"List"_s), QStringList({u"Y"_s, u"Z"_s}));
}

TEST_F(ConfigFile, BracketsArriveWhole)
{
    TVakConfigXMLFast first;
    first.AssignFile(Path(u"a.cvk"_s));
    first.WriteInteger(u"Method"_s, 1);
    TVakConfigXMLFast second;
    second.AssignFile(Path(u"a.cvk"_s));
    {
        ConfigCache cache(first);
        first.WriteString(u"Text"_s, u"first"_s);
        first.WriteInteger(u"Method"_s, 1); // as it is
        // Had first skipped its write of 1 as no change, this 2 would stay, and the file would mix
        // Text of one program with Method of the other.
        second.WriteInteger(u"Method"_s, 2);
        cache.Finish();
    }
    EXPECT_EQ(first.ReadInteger(u"Method"_s, 0), 1);
}

TEST_F(ConfigFile, NeverSavesOverAFileThatItCannotRead)
{
    QStringList shown;
    // The hook is global and the lambda refers to a local list, so the previous function has to be
    // put back before the test ends.
    const auto before = std::exchange(ShowXmlErrors, [&](const QStringList &errors) { shown += errors; });
    TVakConfigXMLFast config;
    config.AssignFile(Path(u"a.cvk"_s));
    config.WriteString(u"A"_s, u"1"_s);
    // Without its last ten bytes the file lacks a complete closing tag and can't be parsed, though
    // config still holds the good content in memory.
    const QByteArray damaged = Read(u"a.cvk"_s).chopped(10);
    Write(u"a.cvk"_s, damaged);
    EXPECT_THROW(config.WriteString(u"B"_s, u"2"_s), CVException);
    EXPECT_THROW(config.DeleteKey(u"A"_s), CVException);
    EXPECT_THROW(config.BeginCache(), CVException);
    EXPECT_THROW(TVakConfigXMLFast().AssignFile(Path(u"a.cvk"_s)), CVException);
    EXPECT_EQ(Read(u"a.cvk"_s), damaged);
    EXPECT_EQ(shown.size(), 2); // once for each object
    EXPECT_TRUE(shown.value(0).contains(u"Zeile 4"_s)) << shown.value(0).toStdString();
    ShowXmlErrors = before;
}

TEST_F(ConfigFile, ShowsOnlyWhatIsInTheFile)
{
    TVakConfigXMLFast config;
    config.AssignFile(Path(u"a.cvk"_s));
    config.WriteString(u"A"_s, u"old"_s);
    QFile::setPermissions(Native(u"a.cvk"_s), QFile::ReadOwner);
    EXPECT_TRUE(config.IsReadOnly());
    // The write doesn't throw, but it must not change the value in memory either, or the program
    // would show a setting that is gone at the next start. The same holds for the bracket below.
    config.WriteString(u"A"_s, u"new"_s);
    EXPECT_EQ(config.ReadString(u"A"_s), u"old"_s);
    config.BeginCache();
    config.WriteString(u"A"_s, u"new"_s);
    config.EndCache();
    EXPECT_EQ(config.ReadString(u"A"_s), u"old"_s);

    TVakConfigXMLFast homeless;
    homeless.AssignFile(Path(u"missing\\a.cvk"_s));
    EXPECT_THROW(homeless.WriteString(u"A"_s, u"new"_s), CVException);
    EXPECT_THROW(homeless.ReadString(u"A"_s), CVException);
}

TEST_F(ConfigFile, KeepsABackupOfProjects)
{
    TVakConfigXMLFast config;
    config.AssignFile(Path(u"a.CVK"_s));
    config.WriteString(u"A"_s, u"small"_s);
    EXPECT_FALSE(QFile::exists(Native(u"a.~cvk"_s)));
    // The long value makes the file large, and the next write shrinks it by 597 characters. The
    // content from before that step is what the backup has to keep.
    config.WriteString(u"A"_s, QString(600, u'x'));
    const QByteArray content = Read(u"a.CVK"_s);
    config.WriteString(u"A"_s, u"new"_s);
    EXPECT_EQ(Read(u"a.~cvk"_s), content);
    EXPECT_EQ(config.ReadString(u"A"_s), u"new"_s);
    // Nor is the backup lost when somebody deletes what he writes anew.
    config.BeginCache();
    config.DeleteKey(u"A"_s);
    config.WriteString(u"A"_s, u"new"_s);
    config.EndCache();
    EXPECT_EQ(Read(u"a.~cvk"_s), content);

    // A file that has gone is written again.
    QFile::remove(Native(u"a.CVK"_s));
    config.WriteString(u"B"_s, u"2"_s);
    EXPECT_TRUE(Read(u"a.CVK"_s).contains("snew"));
}

TEST_F(ConfigFile, CopiesSubtreesAndExtractsTexts)
{
    TVakConfigXMLFast source;
    source.AssignFile(Path(u"source.cvk"_s));
    source.WriteAttribute(u"T\\Title"_s, u"CVSP"_s, u"ML"_s);
    source.WriteString(u"T\\Title\\DE"_s, u"Welle"_s);
    source.WriteSubKeys(u"T\\Names"_s, {u"Empty"_s});
    TVakConfigXMLFast target;
    target.AssignFile(Path(u"target.cvk"_s));
    target.WriteString(u"T\\Old"_s, u"x"_s);
    target.WriteString(u"T"_s, u"own"_s);
    // The copy replaces the old subtree, so T\Old goes and the valueless Names\Empty comes along.
    // T keeps its own text, as the source has none there.
    target.CopyFrom(source, u"T"_s);
    EXPECT_EQ(target.ReadSubKeysRecursive(u"T"_s),
              QStringList({u"Title"_s, u"Title\\DE"_s, u"Names"_s, u"Names\\Empty"_s}));
    EXPECT_EQ(target.ReadString(u"T"_s), u"own"_s);
    EXPECT_EQ(target.ReadAttributeList(u"T\\Title"_s), QStringList(u"CVSP|ML"_s));

    const QStringList lines = target.ExtractTexte({u"DE"_s, u"EN"_s});
    ASSERT_EQ(lines.size(), 2);
    // CVSP was the sole attribute after copying, so ExtractTexte has added the GUID. The second
    // call has to reuse it, or its lines would differ from the first ones.
    const QString id = target.ReadAttribute(u"T\\Title"_s, u"GUID"_s);
    EXPECT_EQ(id.size(), 32);
    EXPECT_EQ(lines[0], u"T\\Title:"_s + id + u"\tDE\tWelle"_s);
    EXPECT_EQ(target.ExtractTexte({u"DE"_s, u"EN"_s}), lines);
    EXPECT_EQ(target.ExtractTexte({}).size(), 36);
}

// A file that may be written but not replaced, in a folder of somebody else. Root may do everything, so another user
// tries.
TEST_F(ConfigFile, IsReadOnlyWhenOnlyItsFolderIs)
{
    TVakConfigXMLFast config;
    config.AssignFile(Path(u"a.cvk"_s));
    config.WriteString(u"A"_s, u"old"_s);
    chmod(qPrintable(Native(u"a.cvk"_s)), 0666);
    // 0555 lets nobody but root create files in the folder. 01777 lets everybody, but the sticky
    // bit keeps strangers from replacing the files of others. The file itself is writable, so the
    // folder alone decides.
    for (const mode_t mode : {0555, 01777}) {
        chmod(qPrintable(Native()), mode);
        const pid_t program = fork();
        if (program == 0) {
            // The change of user can't be undone, so it happens in a child process. Run as root,
            // the child becomes user 65534; otherwise it stays the owner.
            const bool isOther = geteuid() == 0 && setresuid(65534, 65534, 65534) == 0;
            if (!isOther && mode == 01777)
                _exit(0); // the owner may replace it there
            TVakConfigXMLFast other;
            other.AssignFile(Path(u"a.cvk"_s));
            other.WriteString(u"A"_s, u"new"_s);
            _exit(other.IsReadOnly() && other.ReadString(u"A"_s) == "old"_L1 ? 0 : 1);
        }
        int status = -1;
        waitpid(program, &status, 0);
        EXPECT_EQ(status, 0) << std::oct << mode;
    }
    chmod(qPrintable(Native()), 0700);
}

// Two programs write into one file and are killed at random moments. What they had reported as saved must be there.
TEST_F(ConfigFile, LosesNothingWhenProgramsAreKilled)
{
    const QString fileName = Path(u"a.cvk"_s);
    std::array<int, 2> saved = {};
    // Slow machines get longer rounds until enough was saved.
    for (int round = 0; round < 50 || saved[0] + saved[1] < 50; ++round) {
        int reports[2];
        ASSERT_EQ(pipe(reports), 0);
        std::array<pid_t, 2> programs;
        for (int program = 0; program < 2; ++program) {
            programs[program] = fork();
            if (programs[program] == 0) {
                TVakConfigXMLFast config;
                config.AssignFile(fileName);
                for (int i = saved[program] + 1;; ++i) {
                    ConfigCache cache(config);
                    // The keys repeat after 100 numbers, so 101 overwrites K1. Last is saved in
                    // the same bracket and tells which numbers the keys must show.
                    config.WriteInteger(u"P%1\\K%2"_s.arg(program).arg(i % 100), i);
                    config.WriteInteger(u"P%1\\Last"_s.arg(program), i);
                    cache.Finish();
                    // Reported after Finish, so a number in the pipe counts as saved. So few bytes
                    // go into a pipe in one piece, and the reports of both programs don't mix.
                    const int report[] = {program, i};
                    if (write(reports[1], report, sizeof report) != sizeof report)
                        _exit(1);
                }
            }
        }
        // Otherwise the parent's own copy of the writing end would keep read waiting after both
        // children are dead.
        close(reports[1]);
        QThread::usleep(QRandomGenerator::global()->bounded(2000, 20000) + 500 * round);
        for (const pid_t program : programs) {
            kill(program, SIGKILL);
            waitpid(program, nullptr, 0);
        }
        int report[2];
        while (read(reports[0], report, sizeof report) == sizeof report)
            saved[report[0]] = report[1];
        close(reports[0]);

        TVakConfigXMLFast config;
        ASSERT_NO_THROW(config.AssignFile(fileName));
        for (int program = 0; program < 2; ++program) {
            const int last = config.ReadInteger(u"P%1\\Last"_s.arg(program), 0);
            // last may be ahead of the report, as a program can be killed between Finish and
            // write, but not behind it. With last at 250, the loop expects 151 to 199 in K51 to
            // K99 and 200 to 250 in K0 to K50.
            ASSERT_GE(last, saved[program]);
            for (int i = std::max(1, last - 99); i <= last; ++i)
                ASSERT_EQ(config.ReadInteger(u"P%1\\K%2"_s.arg(program).arg(i % 100), 0), i);
            saved[program] = last;
        }
    }
}
