#include "base/path_map.h"
#include "base/shared_file.h"

#include <gtest/gtest.h>

#include <csignal>
#include <sys/mount.h>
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

TEST(SharedFile, FullDiskLeavesTheOldFile)
{
    const QTemporaryDir folder;
    const QByteArray mountPoint = QFile::encodeName(folder.path());
    if (mount("tmpfs", mountPoint.constData(), "tmpfs", 0, "size=256k") != 0)
        GTEST_SKIP() << "mounting is not allowed here";
    const auto leave = qScopeGuard([&] { umount2(mountPoint.constData(), MNT_DETACH); });

    const QString name = folder.filePath(u"settings.cvk"_s);
    const QByteArray old(100000, 'a');
    ReplaceAtomically(PathMap::FromNative(name), old);
    EXPECT_THROW(ReplaceAtomically(PathMap::FromNative(name), QByteArray(200000, 'b')), EStreamError);
    EXPECT_EQ(ReadAll(name), old);
    ReplaceAtomically(PathMap::FromNative(name), old + 'c'); // what was half written is gone
    EXPECT_EQ(ReadAll(name), old + 'c');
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

TEST(SharedFile, WaitsInSilenceForABriefLock)
{
    QTemporaryDir folder;
    const QString stored = PathMap::FromNative(folder.filePath(u"shared.cvk"_s));
    ReplaceAtomically(stored, "text");
    auto writer = SharedFile::TryOpen(stored, true);
    std::thread other([&] {
        QThread::msleep(30);
        writer.reset();
    });
    EXPECT_EQ(FileOpenWithTimeOut(stored, false, false)->Device().readAll(), "text");
    other.join();
    EXPECT_THROW(FileOpenWithTimeOut(stored + u'x', false, false), EFOpenError);
}
