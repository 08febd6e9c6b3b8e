/*
 * The test starts its own program a second time, with one of the disabled FulltextWriter tests,
 * which writes round after round into an index and prints a line after each. FulltextKills reads
 * these lines, kills the program at a random moment and then examines the index that is left. It
 * must hold the texts of one single round, be sound for Lucene and accept a further merge. Both
 * sides meet in the working directory, which the parent sets to its own test folder.
 */
#include "base/app_loop.h"
#include "base/file_system.h"
#include "search/fulltext_transfer.h"

#include "search/fulltext_test.h"

#include <QRandomGenerator>

// Programs are killed while they write an index.

namespace
{
const QString password = u"geheim"_s; // of the index that is swapped
constexpr int textCount = 300;

// Each text names its round in its second word, as in "round 7 xxx... 12" for key 12. One text is
// enough to learn the round, and a mixture of two rounds differs from each of them.
std::map<QString, QString> TextsOfRound(int round)
{
    std::map<QString, QString> texts;
    for (int i = 0; i < textCount; ++i)
        texts[QString::number(i)] = u"round %1 "_s.arg(round) + QString(1000, u'x') + u' ' + QString::number(i);
    return texts;
}

class FulltextWriter : public FulltextTest
{
protected:
    // Writes the texts of the next round, and tells when they are there, again and again.
    void WriteRounds(const std::function<void(const Texts &texts)> &write)
    {
        // Ends only when the program is killed, which is why the tests that call this are disabled
        // in an ordinary run.
        for (int round = 1;; ++round) {
            write(TextsOfRound(round));
            printf("saved %d\n", round);
            // Output into a pipe is buffered, and a killed program loses its buffer. Without the
            // flush the parent would wait in vain for the first line.
            fflush(stdout);
        }
    }
    // Not the folder of this process's own fixture, but the one the parent looks into.
    const QString path = PathMap::FromNative(QDir::currentPath()) + u"\\Lucene"_s;
};

class FulltextKills : public FulltextTest
{
protected:
    // Lets another program write in that way until it is killed. Returns the last round that it has saved.
    int RunAndKill(const QString &way)
    {
        QProcess program;
        program.setWorkingDirectory(folder.Native());
        program.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        // The filter has no wildcard, so "Updates" does not start UpdatesInAnotherProcess as well.
        program.start(QCoreApplication::applicationFilePath(),
                      {u"--gtest_also_run_disabled_tests"_s, u"--gtest_filter=FulltextWriter.DISABLED_"_s + way});
        QByteArray output;
        // The first round must be complete, or there would be no former index to keep. A program
        // that ends by itself stops the waiting, too.
        EXPECT_TRUE(AppLoop::WaitUntil(
            [&] {
                output += program.readAllStandardOutput();
                return output.contains("saved 1\n") || program.state() == QProcess::NotRunning;
            },
            60000));
        // Between 0 and 1499 ms, so that the kill hits different steps of the writing.
        QThread::msleep(QRandomGenerator::global()->bounded(1500));
        program.kill();
        program.waitForFinished();
        output += program.readAllStandardOutput();
        // Drops the last line break and a line cut off by the kill: "saved 11\nsaved 12\nsav"
        // becomes "saved 11\nsaved 12", and the number starts six characters after the last "saved
        // ", giving 12.
        output.truncate(output.lastIndexOf('\n'));
        return output.mid(output.lastIndexOf("saved ") + 6).toInt();
    }
    // What Lucene says of all files of the index.
    static bool IsSound(const QString &path, const QString &key);
};
} // namespace

TEST_F(FulltextWriter, DISABLED_Updates)
{
    WriteRounds([&](const Texts &texts) { Fill(path, texts); });
}

TEST_F(FulltextWriter, DISABLED_UpdatesInAnotherProcess)
{
    WriteRounds([&](const Texts &texts) {
        TCVLuceneExtWorker index(path);
        Fill(index, texts);
    });
}

TEST_F(FulltextWriter, DISABLED_Merges)
{
    TVakMergeLuceneWorker worker;
    worker.TargetPath = path;
    // The update lies beside the target, and Run brings it in.
    worker.SourcePath = path + u"Update"_s;
    worker.Password = password;
    WriteRounds([&](const Texts &texts) {
        Fill(worker.SourcePath, texts, password);
        ASSERT_TRUE(worker.Run());
    });
}

bool FulltextKills::IsSound(const QString &path, const QString &key)
{
    const char *const names[] = {"de/corvane/util/lucene/IndexFolder", "org/apache/lucene/index/CheckIndex",
                                 "org/apache/lucene/index/CheckIndex$Status", "java/io/File"};
    const TJavaMethodRow rows[] = {
        {names[0], "Static", "open",
         "(Ljava/io/File;Ljava/lang/String;Ljava/lang/String;Z)Lorg/apache/lucene/store/Directory;"},
        {names[1], "", "<init>", "(Lorg/apache/lucene/store/Directory;)V"},
        {names[1], "", "checkIndex", "()Lorg/apache/lucene/index/CheckIndex$Status;"},
        {names[3], "", "<init>", "(Ljava/lang/String;)V"}};
    // Looked up on the first call and kept for the later rounds.
    static std::vector<jclass> classes;
    static std::vector<jmethodID> methods;
    if (classes.empty())
        LookupJavaClassesAndMethods(classes, names, methods, rows);

    // The calls build on each other: a File from the native path, the Directory that IndexFolder
    // opens with the key, a CheckIndex on it, and its Status.
    TJniParameterList fileName;
    fileName.AddString(PathMap::ToNative(path));
    TJniParameterList folder;
    folder.AddObject(JniEnv->NewObjectA(classes[3], methods[3], fileName.GetValues()), true);
    folder.AddString(u"AES/CBC/PKCS5Padding"_s);
    folder.AddString(key);
    folder.AddBoolean(false);
    TJniParameterList directory;
    directory.AddObject(CallJavaStatic<jobject>(classes[0], methods[0], folder.GetValues()).Release(), true);
    const JniLocal check(JniEnv->NewObjectA(classes[1], methods[1], directory.GetValues()));
    const auto status = CallJava<jobject>(check.Get(), methods[2]);
    // The verdict is a boolean field of the status, not a method, so it is fetched by name and
    // type here.
    return JniEnv->GetBooleanField(status.Get(), JniEnv->GetFieldID(classes[2], "clean", "Z"));
}

// Set TEST_KILL_ROUNDS for more of them.
TEST_F(FulltextKills, LeaveTheFormerIndexOrTheNewOne)
{
    // An unset variable reads as 0, which still gives one round.
    const int rounds = std::max(1, qEnvironmentVariableIntValue("TEST_KILL_ROUNDS"));
    for (int i = 0; i < rounds; ++i) {
        for (const QString &way : {u"Updates"_s, u"UpdatesInAnotherProcess"_s, u"Merges"_s}) {
            const QString key = way == "Merges"_L1 ? password : QString();
            const QString path = folder.Path(u"Lucene"_s);
            const int saved = RunAndKill(way);
            const Texts texts = Read(path, key);
            ASSERT_EQ(texts.size(), size_t(textCount)) << qPrintable(way);
            const int round = texts.at(u"0"_s).section(u' ', 1, 1).toInt();
            // The kill can fall between the end of a writing and its message, so one round more
            // than reported is right as well.
            EXPECT_TRUE(round == saved || round == saved + 1) << round << " after " << saved;
            EXPECT_EQ(texts, TextsOfRound(round)) << qPrintable(way);
            EXPECT_TRUE(IsSound(path, key)) << qPrintable(way);

            // And it can be written again.
            TVakMergeLuceneWorker worker;
            worker.TargetPath = path;
            worker.SourcePath = folder.Path(u"More"_s);
            worker.Password = key;
            Fill(worker.SourcePath, {{u"more"_s, u"more"_s}}, key);
            EXPECT_TRUE(worker.Run());
            EXPECT_EQ(Read(path, key).size(), size_t(textCount) + 1);
            // The next way must start without an index, or it could pass with the texts of this
            // one.
            for (const QString &name : {u"Lucene"_s, u"LuceneUpdate"_s, u"More"_s})
                DeleteDirectoryTree(folder.Path(name), true);
        }
    }
}
