/*
 * Runs the file functions against real files in a temporary folder: listing, deleting, copying,
 * moving, locking, logging and temporary names. Paths go in with backslashes, as the program uses
 * them, while Native gives the path for direct calls to Qt or the system. Failures are provoked by
 * permissions, links, a cancelled report or the replaced fsync, and the tests then look at what is
 * left on the disk. Some tests switch the effective user and run only as root, and the switches
 * must be undone before the next test starts.
 */
#include "base/path_copy.h"

#include "base/logged_run.h"
#include "base/shared_file.h"
#include "support/stored_temp_dir.h"
#include "support/test_report.h"

#include <gtest/gtest.h>

#include <grp.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

// A share that is full says so only when it is asked whether all is written.
static bool isShareFull = false;
// This definition takes the place of the C library's function, so the flag above decides whether a
// flush succeeds. The real work goes straight to the kernel, since a call of fsync here would call
// itself. errno counts only after -1, so setting it first does no harm.
extern "C" int fsync(int handle)
{
    errno = ENOSPC;
    return isShareFull ? -1 : int(syscall(SYS_fsync, handle));
}

TEST(FileSystem, ListsByMaskAndMode)
{
    const StoredTempDir dir;
    for (const char *name : {"b.TXT", "a.txt", "README", "sub/c.txt", "sub/deep/d.txt", "Other/e.pdf"})
        dir.Write(name);
    // The link leads back to the top folder. A search that followed it would list the same files
    // again and again.
    QFile::link(dir.Native(), dir.Native("sub/back"));

    QStringList all;
    // The mask *.* also finds README, which has no dot. Files come before those of the subfolders,
    // and case plays no part in the order.
    FindFilesByMode(all, dir.Path(), "*.*", RelativeRecursive);
    EXPECT_EQ(all, QStringList({"a.txt", "b.TXT", "README", "Other\\e.pdf", "sub\\c.txt", "sub\\deep\\d.txt"}));
    EXPECT_EQ(ListFilesInDirectory(dir.Path(), "*.txt"), QStringList({dir.Path("a.txt"), dir.Path("b.TXT")}));
    EXPECT_EQ(ListFilesInDirectory(dir.Path(), "sub\\*.txt"), QStringList({dir.Path("sub\\c.txt")}));
    EXPECT_EQ(FindFoldersByMode(dir.Path(), RelativeTopOnly, true), QStringList({"OTHER", "SUB"}));
    EXPECT_TRUE(ListFilesInDirectory(dir.Path("missing")).isEmpty());

    QStringList upperNames, names;
    const QStringList none;
    const QStringList excluded{dir.Path("sub").toUpper()};
    // Four remain of the six files, as the folder sub is left out with all below it. It is named
    // in capitals, so case must not matter, and both lists are filled in the same order.
    EXPECT_EQ(FindFilesExcluding(dir.Path(), "*.*", RelativeRecursive, upperNames, names, excluded, &none), 4);
    EXPECT_EQ(names.last(), "Other\\e.pdf");
    EXPECT_EQ(upperNames.last(), "OTHER\\E.PDF");
}

TEST(FileSystem, DeletingATreeLeavesWhatLinksLeadTo)
{
    const StoredTempDir dir;
    dir.Write("outside/kept.txt");
    dir.Write("tree/sub/a.txt");
    // One link lies at the top and one deeper. Both must be removed as links, without stepping
    // into the folder that they point to.
    QFile::link(dir.Native("outside"), dir.Native("tree/link"));
    QFile::link(dir.Native("outside"), dir.Native("tree/sub/link"));

    EXPECT_EQ(DeleteDirectory(dir.Path("tree"), true), 0);
    EXPECT_FALSE(PathExists(dir.Path("tree")));
    EXPECT_TRUE(IsExistingFile(dir.Path("outside\\kept.txt")));
    // An empty path means nothing to delete and must not be taken for the current folder.
    EXPECT_EQ(DeleteDirectory({}, true), 0);

    dir.Write("tree/a.txt");
    QStringList errors;
    EXPECT_EQ(DeleteDirectory(dir.Path("tree"), true, true, &errors), 1);
    ASSERT_EQ(errors.size(), 1);
    EXPECT_TRUE(errors[0].endsWith("ErrorCode: 00000027")) << qPrintable(errors[0]);
}

TEST(FileSystem, DeletesMatchingFilesAndEmptiedFolders)
{
    const StoredTempDir dir;
    for (const char *name : {"tree/a.tmp", "tree/sub/b.tmp", "tree/kept/c.txt", "tree/kept/d.tmp"})
        dir.Write(name);
    // The folder sub goes because it has become empty. The folder kept loses d.tmp but stays for
    // the sake of c.txt.
    EXPECT_TRUE(DeleteFilesInDirectory(dir.Path("tree"), "*.tmp", true, true));
    QStringList left;
    FindFilesByMode(left, dir.Path(), "*.*", RelativeRecursive);
    EXPECT_EQ(left, QStringList{"tree\\kept\\c.txt"});
    EXPECT_FALSE(PathExists(dir.Path("tree\\sub")));
}

TEST(FileSystem, CopiesIntoFoldersWithDateAndProgress)
{
    const StoredTempDir dir;
    const QString source = dir.Write("a.txt", QByteArray(2500, 'a'));
    // DOS times count in steps of two seconds, so the even 8 comes back unchanged.
    SetFileAgeByName(source, DosDateTime(QDateTime(QDate(2012, 3, 4), QTime(5, 6, 8))));
    UniForceDirectories(dir.Path("out\\deep"));

    TestReport report;
    QList<qint64> positions;
    report.onShow = [&] { positions << report.position << report.max; };
    CopyFileWithProgress(source, dir.Path("out\\deep"), report);
    // These are pairs of position and maximum: one at the start and one at the end.
    EXPECT_EQ(positions, QList<qint64>({0, 2500, 2500, 2500}));
    EXPECT_EQ(dir.Read("out/deep/a.txt"), dir.Read("a.txt"));
    EXPECT_EQ(FromDosDateTime(QueryFileAge(dir.Path("out\\deep\\a.txt"))).toString(Qt::ISODate), "2012-03-04T05:06:08");
}

TEST(FileSystem, CopiedProgramsCanBeRunButGetNoOtherRight)
{
    const StoredTempDir dir;
    const QString tool = dir.Write("tool", "#!/bin/sh\n");
    // 06755 sets the bits that run a program with its owner's and group's rights. A copy must not
    // inherit them.
    ASSERT_EQ(chmod(QFile::encodeName(dir.Native("tool")), 06755), 0);
    dir.Write("old");
    ASSERT_EQ(chmod(QFile::encodeName(dir.Native("old")), 0640), 0);
    CopyFileWithProgress(tool, dir.Path("new"));
    CopyFileWithProgress(tool, dir.Path("old"));
    CopyFileWithProgress(dir.Write("text"), dir.Path("copy"));
    EXPECT_EQ(dir.Mode("new") & 07111, 0111u);
    // The existing target keeps its own rights, and execution is added where reading is allowed:
    // 0640 becomes 0750, and others still get nothing.
    EXPECT_EQ(dir.Mode("old"), 0750u); // for those who may read it
    EXPECT_EQ(dir.Mode("copy") & 07111, 0u);
}

namespace
{
// Another user of the group, while it lives.
class OtherUser
{
public:
    // The groups must change first, because without the effective user root the process may no
    // longer change them. Only the effective ids move, so the way back stays open.
    OtherUser(uid_t user, gid_t group)
    {
        EXPECT_EQ(setgroups(1, &group), 0);
        EXPECT_EQ(setegid(gid_t(user)), 0);
        EXPECT_EQ(seteuid(user), 0);
    }
    ~OtherUser()
    {
        const gid_t root = 0;
        // Root must be regained first, or the two calls after it would be refused.
        EXPECT_EQ(seteuid(0), 0);
        EXPECT_EQ(setegid(0), 0);
        EXPECT_EQ(setgroups(1, &root), 0);
    }
};
} // namespace

// As the log that an administrator has made for somebody. What has content can be the only copy of it, and a full disk
// would leave half.
TEST(FileSystem, OnesOwnEmptyFileIsWrittenAlsoWhereTheFolderTakesNoOther)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can be several users";
    constexpr uid_t user = 40001;
    const StoredTempDir dir;
    // Others may enter the folder but create nothing in it, so a new file beside the old one is
    // out of the question.
    chmod(QFile::encodeName(dir.Native()), 0755);
    const QString file = dir.Write("a.log", {});
    ASSERT_EQ(chown(QFile::encodeName(dir.Native("a.log")), user, gid_t(-1)), 0);
    const OtherUser owner(user, user);
    EXPECT_EQ(FindLogProblem({.fileName = file}), QString());
    // The file is empty and belongs to this user, so it is written in place. After that it has
    // content, and the same call must fail and leave "text" as it is.
    WriteStringToFile(file, "text");
    EXPECT_THROW(WriteStringToFile(file, "next"), EFCreateError);
    EXPECT_EQ(dir.Read("a.log"), "text");
    EXPECT_THROW(WriteStringToFile(dir.Path("b.log"), "text"), EFCreateError);
}

// As administrators who bring a common catalogue up to date in turn.
TEST(FileSystem, WhoSharesAFolderCanReplaceWhatOthersCopiedThere)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can be several users";
    constexpr uid_t first = 40001, second = 40002;
    constexpr gid_t group = 40000;
    const StoredTempDir dir;
    chmod(QFile::encodeName(dir.Native()), 0755);
    dir.Write("new/sub/a.txt", "new");
    // The old file belongs to the first user and that user's own group. The second user therefore
    // has no right to write it and can only replace it through the rights on the folder.
    const auto makeFolder = [&](const QString &name, mode_t mode) {
        const QByteArray path = QFile::encodeName(dir.Native(name));
        dir.Write(name + "/old.txt", "old");
        EXPECT_EQ(chown(path + "/old.txt", first, first), 0);
        EXPECT_EQ(chown(path, first, group), 0);
        EXPECT_EQ(chmod(path, mode), 0);
    };
    makeFolder("shared", 0770);
    // With the sticky bit everybody may add files, but a file can be replaced only by its owner,
    // the folder's owner or root.
    makeFolder("everybody", 01777);
    const auto copyAs = [&](uid_t user, const QString &folder) {
        const OtherUser other(user, group);
        TestReport report;
        return TCVPathCopy::CopyTree(dir.Path("new"), dir.Path(folder), report);
    };
    dir.Write("new/old.txt", "new");
    // The first user returns at the end, so files are replaced in both directions.
    for (const uid_t user : {first, second, first})
        EXPECT_TRUE(copyAs(user, "shared"));
    EXPECT_EQ(dir.Read("shared/old.txt"), "new");
    // The folder that the first user made must be open to the group, or the second could not
    // replace a.txt in it.
    EXPECT_EQ(dir.Mode("shared/sub"), 0775u);
    EXPECT_EQ(dir.Mode("shared/sub/a.txt"), 0664u);

    // The old file cannot be replaced and makes the result false, but the rest of the tree is
    // still copied.
    EXPECT_FALSE(copyAs(second, "everybody"));
    EXPECT_EQ(dir.Read("everybody/old.txt"), "old");
    EXPECT_EQ(dir.Mode("everybody/sub/a.txt"), 0644u);
}

TEST(FileSystem, AFailedCopyLeavesTheTarget)
{
    const StoredTempDir dir;
    const QString target = dir.Write("target.txt", "old");
    EXPECT_THROW(CopyFileWithProgress(dir.Path("missing.txt"), target), EFOpenError);
    const QString source = dir.Write("source.txt", QByteArray(200'000, 'n'));
    TestReport report;
    // The report is cancelled before the copy starts, so the first look at it must end the work.
    report.Cancel();
    EXPECT_THROW(CopyFileWithProgress(source, target, report), CVException);
    QFile::setPermissions(dir.Native("target.txt"), QFile::ReadOwner);
    EXPECT_THROW(CopyFileWithProgress(source, target), EFCreateError);
    // The write itself succeeds and only the flush fails. The copy must notice this before the old
    // target is given up.
    isShareFull = true;
    EXPECT_THROW(CopyFileWithOptions(source, target, true), EWriteError);
    isShareFull = false;
    // Hidden files are listed too, so a half-written copy left behind would show up.
    EXPECT_EQ(QDir(dir.Native()).entryList(QDir::Files | QDir::Hidden), QStringList({"source.txt", "target.txt"}));
    EXPECT_EQ(dir.Read("target.txt"), "old");
    // The last argument lets the copy replace the read-only target that was refused above.
    CopyFileWithOptions(source, target, true);
    EXPECT_EQ(dir.Read("target.txt"), dir.Read("source.txt"));
}

TEST(FileSystem, MovesOverFilesButNotOverItself)
{
    const StoredTempDir dir;
    const QString source = dir.Write("a.txt", "new");
    const QString target = dir.Write("sub/b.txt", "old");
    QFile::link(dir.Native("a.txt"), dir.Native("link"));
    MoveFileByCopy(source, source);
    // The link leads to the source itself. Copying and then deleting would destroy the only
    // content.
    MoveFileByCopy(source, dir.Path("link"));
    EXPECT_EQ(dir.Read("a.txt"), "new");
    MoveFileByCopy(source, target);
    EXPECT_EQ(dir.Read("sub/b.txt"), "new");
    EXPECT_FALSE(IsExistingFile(source));
    // The names differ only in case. The old file must not be taken for another one that stands in
    // the way.
    EXPECT_TRUE(UniRenameFile(target, dir.Path("sub\\B.TXT")));
    EXPECT_EQ(dir.Read("sub/B.TXT"), "new");
}

TEST(FileSystem, CopiesTreesAndReportsWhatFailed)
{
    const StoredTempDir dir;
    for (const char *name : {"from/a.txt", "from/bin/b.txt", "from/binary/c.txt", "from/z.txt"})
        dir.Write(name);
    dir.Write("to/a.txt", "old");
    // This file cannot be replaced. It costs one message and the result, while the other files are
    // still copied.
    QFile::setPermissions(dir.Native("to/a.txt"), QFile::ReadOwner);

    TCVPathCopy copy;
    TestReport report;
    // The name must match as a whole: bin is left out, binary is not.
    copy.ExcludedFolders = QStringList{"bin"};
    EXPECT_FALSE(copy.Execute(dir.Path("from"), dir.Path("to"), report));
    EXPECT_EQ(report.messages.size(), 1);
    QStringList copied;
    FindFilesByMode(copied, dir.Path("to"), "*.*", RelativeRecursive);
    EXPECT_EQ(copied, QStringList({"a.txt", "z.txt", "binary\\c.txt"}));

    EXPECT_TRUE(CopyDirectoryTree(dir.Path("from"), dir.Path("second")));
    report.Cancel();
    EXPECT_FALSE(copy.Execute(dir.Path("from"), dir.Path("third"), report));
}

TEST(FileSystem, TemporaryFilesAreForNobodyElse)
{
    const StoredTempDir common;
    const QByteArray former = qgetenv("TMPDIR");
    // A variable that was not set is removed again, as an empty value would not be the same.
    const auto restore = qScopeGuard([&] { former.isNull() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", former); });
    qputenv("TMPDIR", QFile::encodeName(common.Native()));
    const QString first = GetTempDirectory();
    EXPECT_EQ(GetTempDirectory(), first);
    EXPECT_TRUE(PathMap::IsInside(common.Path(), first));
    struct stat info;
    ASSERT_EQ(stat(QFile::encodeName(PathMap::ToNative(first)).constData(), &info), 0);
    EXPECT_EQ(info.st_mode & 0777, 0700u);

    // Somebody else was quicker, and wants to read or to lead elsewhere.
    common.Write("home/a.txt");
    // The remembered folder is swapped for a link, so each call must check it again. A folder that
    // is open to others, as below, is given up in the same way.
    ASSERT_TRUE(QDir().rmdir(PathMap::ToNative(first)) && QFile::link(common.Native("home"), PathMap::ToNative(first)));
    const QString second = GetTempDirectory();
    EXPECT_NE(second, first);
    ASSERT_EQ(chmod(QFile::encodeName(PathMap::ToNative(second)).constData(), 0777), 0);
    EXPECT_NE(GetTempDirectory(), second);
}

TEST(FileSystem, TemporaryFilesLeaveNothing)
{
    QString name;
    {
        const TempFile file(u"tmp"_s);
        name = PathMap::ToNative(file);
        WriteStringToFile(file, "content");
        EXPECT_TRUE(FileLock::TryLock(file, FileLock::Exclusive));
    }
    const QFileInfo file(name);
    const QDir::Filters all = QDir::Files | QDir::Hidden;
    // The pattern also finds companions with something before or after the name, such as one made
    // for the lock.
    EXPECT_EQ(file.dir().entryList({u'*' + file.fileName() + u'*'}, all), QStringList());

    const StoredTempDir dir;
    dir.Write("kept.txt", "kept");
    // The temporary name is already taken by a link. Writing through it would overwrite kept.txt.
    QFile::link(dir.Native("kept.txt"), dir.Native("a.tmp"));
    {
        TTempFileStream stream(dir.Path("a.tmp"));
        stream.write("temporary");
        EXPECT_EQ(stream.permissions() & (QFile::ReadGroup | QFile::ReadOther), QFile::Permissions());
    }
    EXPECT_FALSE(PathExists(dir.Path("a.tmp")));
    EXPECT_EQ(dir.Read("kept.txt"), "kept");
    EXPECT_THROW(TTempFileStream(dir.Path("missing\\a.tmp")), EFCreateError);
}

TEST(FileSystem, CappedLogKeepsOneOlderFile)
{
    const StoredTempDir dir;
    const QString log = dir.Path("fail.log");
    WriteTextToFileCapped(log, "first", false, 20, true);
    // The text is UTF-16: two bytes for the byte order mark and two for each of nine units, five
    // of them the letters.
    EXPECT_EQ(dir.Read("fail.log").size(), 2 + 2 * 9);
    WriteTextToFileCapped(log, "second", false, 20, false);
    WriteTextToFileCapped(log, "third", true, 20, false);
    // By the third call the second text has moved to the older file, and the new one starts with
    // its own mark. The _ba literals keep their zero bytes, where a plain char pointer would end
    // at the first.
    EXPECT_TRUE(dir.Read("fail_2.log").endsWith("\0d\0\r\0\n\0"_ba));
    EXPECT_TRUE(dir.Read("fail.log").startsWith("\xFF\xFE"_ba));
    EXPECT_FALSE(dir.Read("fail.log").contains("\0s\0e"_ba));
}

TEST(FileSystem, ComparesContents)
{
    const StoredTempDir dir;
    const QString a = dir.Write("a", "123456789");
    // Both files have the same length and differ in the last byte, so comparing sizes is not
    // enough.
    const QString b = dir.Write("b", "123456780");
    EXPECT_TRUE(CompareFiles(a, a));
    EXPECT_FALSE(CompareFiles(a, b));
    EXPECT_FALSE(CompareFiles(a, dir.Path("missing")));
    EXPECT_TRUE(CompareFiles({}, dir.Path("missing")));
    // This is the well-known check value of CRC-32 for the digits 1 to 9.
    EXPECT_EQ(FileCrc32(a), 0xCBF43926u);
}

TEST(FileSystem, ReadsVersionsFromTheTextBesideAFile)
{
    const StoredTempDir dir;
    dir.Write("player.dll.version", "12.1.0\r\n3D Player\r\n");
    EXPECT_EQ(GetFileVersionText(dir.Path("player.dll")), "12.1.0");
    EXPECT_EQ(GetProductNameLower(dir.Path("player.dll")), "3d player");
    EXPECT_EQ(GetFileVersionText(dir.Path("other.dll")), "");
}

TEST(FileSystem, TellsWhatCanBeWritten)
{
    const StoredTempDir dir;
    const QString file = dir.Write("a.txt");
    EXPECT_FALSE(IsFileWriteProtected(file, true));
    QFile::setPermissions(dir.Native("a.txt"), QFile::ReadOwner);
    EXPECT_TRUE(IsFileWriteProtected(file, true));
    // The folder new does not exist yet, and that alone is no obstacle.
    EXPECT_TRUE(CanWriteFile(dir.Path("new\\b.txt")));

    const QString shared = dir.Write("shared.txt");
    auto lock = FileLock::TryLock(shared, FileLock::Shared);
    // The second argument decides whether a lock held on the file counts as protection.
    EXPECT_TRUE(IsFileWriteProtected(shared, false));
    EXPECT_FALSE(IsFileWriteProtected(shared, true));
    lock.reset();
    EXPECT_FALSE(IsFileWriteProtected(shared, false));
    EXPECT_EQ(ListFilesInDirectory(dir.Path(), "*shared*"), QStringList{shared});
    EXPECT_FALSE(CanWriteFile("b.txt"));
    EXPECT_TRUE(IsDirectoryWritable(dir.Path("made")));
    EXPECT_FALSE(IsDirectoryWritable(file));
    // The question creates the missing folder, but whatever was used to try it is gone again.
    EXPECT_TRUE(QDir(dir.Native("made")).isEmpty());
}
