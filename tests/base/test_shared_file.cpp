#include "base/path_map.h"
#include "base/shared_file.h"

#include <gtest/gtest.h>

#include <csignal>
#include <sys/wait.h>

namespace
{
QByteArray ReadAll(const QString &nativePath)
{
    QFile file(nativePath);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << qPrintable(nativePath);
    return file.readAll();
}
} // namespace

TEST(SharedFile, KillWhileSavingLeavesOneWholeVersion)
{
    QTemporaryDir folder;
    const QString name = folder.filePath(u"settings.cvk"_s);
    const QString stored = PathMap::FromNative(name);
    const auto version = [](int n) { return QByteArray(300000, char('a' + n % 26)) + QByteArray::number(n); };
    ReplaceAtomically(stored, version(0));

    for (int round = 0; round < 20; ++round) {
        const pid_t writer = fork();
        if (writer == 0) {
            for (int n = 0;; ++n)
                ReplaceAtomically(stored, version(n));
        }
        usleep(1000 + round * 700);
        kill(writer, SIGKILL);
        waitpid(writer, nullptr, 0);
        const QByteArray content = ReadAll(name);
        ASSERT_GT(content.size(), 300000);
        ASSERT_EQ(content, version(content.mid(300000).toInt()));
    }
}

TEST(SharedFile, FailedWriteKeepsTheOldFile)
{
    QTemporaryDir folder;
    const QString name = folder.filePath(u"a.txt"_s);
    const QString stored = PathMap::FromNative(name);
    ReplaceAtomically(stored, "old");
    EXPECT_THROW(ReplaceAtomically(stored,
                                   [](QIODevice &device) {
                                       device.write("half");
                                       throw CVException(u"stop"_s);
                                   }),
                 CVException);
    EXPECT_EQ(ReadAll(name), "old");
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList{u"a.txt"_s});
    EXPECT_THROW(ReplaceAtomically(PathMap::FromNative(folder.filePath(u"none/a.txt"_s)), "x"), EFCreateError);
}

TEST(SharedFile, WritersExcludeEverybodyAndReadersOnlyWriters)
{
    QTemporaryDir folder;
    const QString stored = PathMap::FromNative(folder.filePath(u"shared.cvk"_s));
    EXPECT_THROW(SharedFile::TryOpen(stored, false), EFOpenError);
    {
        auto writer = SharedFile::TryOpen(stored, true);
        ASSERT_TRUE(writer);
        writer->Device().write("text");
        EXPECT_FALSE(SharedFile::TryOpen(stored, true));
        EXPECT_FALSE(SharedFile::TryOpen(stored, false));
        writer->Commit();
    }
    auto reader = SharedFile::TryOpen(stored, false);
    ASSERT_TRUE(reader);
    EXPECT_EQ(reader->Device().readAll(), "text");
    EXPECT_TRUE(SharedFile::TryOpen(stored, false));
    EXPECT_FALSE(SharedFile::TryOpen(stored, true));
}
