/*
 * Saves, locks and links real files in temporary folders and checks what is left on disk after
 * kills, full disks, failed writes and refused links. Names go in as stored paths made by
 * PathMap::FromNative, while results are mostly read back through plain QFile, so the saving code
 * does not vouch for itself. Other processes and users are played by forked children, which end by
 * _exit or by a signal and never return into the test. Parts that need root, a second group or a
 * mount skip themselves where these are missing. PKEXEC_UID and the drive map belong to the whole
 * process, so a test that sets them can affect later ones.
 */
#include "base/file_system.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "support/small_disk.h"

#include <gtest/gtest.h>

#include <csignal>
#include <fcntl.h>
#include <grp.h>
#include <sys/wait.h>

namespace
{
// Takes a native path, not a stored one. It returns a value, so it has to use EXPECT, as ASSERT
// works in void functions only; after a failed open the caller goes on with an empty array.
QByteArray ReadAll(const QString &nativePath)
{
    QFile file(nativePath);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << qPrintable(nativePath);
    return file.readAll();
}

// Saves as another user, whose own group is not that of the file.
bool SaveAs(uid_t user, gid_t sharedGroup, const QString &stored, const QByteArray &content)
{
    // The change of user cannot be taken back, so it happens in a child. The child leaves by
    // _exit, which skips the destructors of the test's objects; otherwise it would delete the
    // temporary folder that the parent still uses.
    const pid_t child = fork();
    if (child == 0) {
        // Files made by the child start without any rights for the group, so a new file that the
        // group may write has been given that right on purpose.
        umask(077);
        // The order matters: after setuid the process may no longer change its groups. The user's
        // number serves as its own group as well, and sharedGroup is just an additional one.
        if (setgroups(1, &sharedGroup) != 0 || setgid(user) != 0 || setuid(user) != 0)
            _exit(2);
        try {
            const auto file = SharedFile::TryOpen(stored, true);
            if (!file || SharedFile::TryOpen(stored, true)) // both users must see the same lock
                _exit(3);
            file->Device().write(content);
            file->Commit();
            _exit(0);
        } catch (const CVException &e) {
            fprintf(stderr, "%s\n", e.what());
            _exit(1);
        }
    }
    // A status of 0 means a normal end with code 0. The codes 1, 2 and 3 for an exception, a
    // failed change of user and a wrong lock, or a death by signal, all give another value.
    int status = 0;
    waitpid(child, &status, 0);
    return status == 0;
}
} // namespace

// A writer is killed at varying moments, and whatever stands under a visible name afterwards must
// be one complete version, be it a replaced file or a new one.
TEST(SharedFile, KillWhileSavingLeavesWholeFiles)
{
    QTemporaryDir folder;
    const QString name = folder.filePath(u"settings.cvk"_s);
    const QString stored = PathMap::FromNative(name);
    // The content tells which version it is: version(27) is 300000 times 'b' followed by "27". A
    // file cut short or mixed from two versions cannot equal the version that its own tail names.
    const auto version = [](int n) { return QByteArray(300000, char('a' + n % 26)) + QByteArray::number(n); };
    ReplaceAtomically(stored, version(0));

    for (int round = 0; round < 20; ++round) {
        const pid_t writer = fork();
        if (writer == 0) {
            for (int n = 0;; ++n) {
                ReplaceAtomically(stored, version(n));
                // Round 3 with n = 5 writes settings.cvk3005, so names that did not exist before
                // are tried besides the one that is replaced again and again.
                ReplaceAtomically(stored + QString::number(round * 1000 + n), version(n)); // a new one
            }
        }
        // The delay grows from 1 ms in the first round to 14.3 ms in the last, so that the kill
        // meets different steps of saving.
        usleep(1000 + round * 700);
        kill(writer, SIGKILL);
        // The writer must be gone before the folder is read, or files could still change between
        // listing and comparing.
        waitpid(writer, nullptr, 0);
        // Without QDir::Hidden the list leaves out names that begin with a dot, so hidden remains
        // of a killed save are not judged here.
        for (const QString &file : QDir(folder.path()).entryList(QDir::Files)) {
            const QByteArray content = ReadAll(folder.filePath(file));
            // At least one digit follows the letters, so a whole file is longer than 300000 bytes.
            // The next check relies on that tail to find the number.
            ASSERT_GT(content.size(), 300000);
            ASSERT_EQ(content, version(content.mid(300000).toInt()));
        }
    }
}

// A file shared by a group must keep its group and stay writable for it, whoever saves. Root plays
// two users in turn; anybody else can just check that the group is kept.
TEST(SharedFile, UsersOfAGroupSaveInTurn)
{
    const QTemporaryDir folder;
    const QString name = folder.filePath(u"settings.cvk"_s);
    const QString stored = PathMap::FromNative(name);
    ReplaceAtomically(stored, "old");
    const QByteArray path = QFile::encodeName(name);
    struct stat info;

    if (geteuid() != 0) { // nobody else's name to use, so only the group can be tried
        std::array<gid_t, 64> groups;
        const int count = getgroups(int(groups.size()), groups.data());
        // getgroups returns -1 if the user has more than 64 groups. This then counts as none, and
        // the test is skipped.
        const auto end = groups.begin() + std::max(count, 0);
        // An owner may give a file to another group he belongs to without being root. It must
        // differ from the effective group, which a new file would normally get by itself and which
        // would prove nothing.
        const auto other = std::find_if(groups.begin(), end, [](gid_t group) { return group != getegid(); });
        if (other == end)
            GTEST_SKIP() << "this user has only one group";
        ASSERT_EQ(chown(path.constData(), uid_t(-1), *other), 0);
        ReplaceAtomically(stored, "new");
        ASSERT_EQ(stat(path.constData(), &info), 0);
        EXPECT_EQ(info.st_gid, *other);
        return;
    }

    // The system takes bare numbers here, so neither the group nor the users need an account.
    constexpr gid_t team = 54000;
    constexpr uid_t anna = 54001, bernd = 54002;
    const QByteArray folderPath = QFile::encodeName(folder.path());
    ASSERT_EQ(chown(folderPath.constData(), anna, team), 0);
    // QTemporaryDir makes its folder for the owner alone. Bernd needs the rights of the group to
    // reach the file and to create others next to it.
    ASSERT_EQ(chmod(folderPath.constData(), 0770), 0);
    ASSERT_EQ(chown(path.constData(), anna, team), 0);
    // The leading 4 is the set-user-ID bit. Saving must drop it while the 0664 stays, as the last
    // check of this test shows.
    ASSERT_EQ(chmod(path.constData(), 04664), 0);
    // The second round lets Bernd save over a file that Anna has left, after both have already
    // been through the same lock.
    for (int round = 0; round < 2; ++round) {
        EXPECT_TRUE(SaveAs(bernd, team, stored, "from Bernd"));
        EXPECT_TRUE(SaveAs(anna, team, stored, "from Anna"));
    }
    EXPECT_EQ(ReadAll(name), "from Anna");
    ASSERT_EQ(stat(path.constData(), &info), 0);
    EXPECT_EQ(info.st_gid, team);
    // The mask 07777 includes the set-user-ID, set-group-ID and sticky bits, so a 04000 that
    // survived would be noticed.
    EXPECT_EQ(info.st_mode & 07777, 0664u);
}

TEST(SharedFile, FullDiskLeavesTheOldFile)
{
    const QTemporaryDir folder;
    // Declared after folder and therefore destroyed before it, so the disk is given up before the
    // folder beneath it is removed.
    const SmallDisk disk(folder.path(), 256);
    if (!disk)
        GTEST_SKIP() << "mounting is not allowed here";

    const QString name = folder.filePath(u"settings.cvk"_s);
    const QByteArray old(100000, 'a');
    ReplaceAtomically(PathMap::FromNative(name), old);
    try {
        // The disk has taken 100000 bytes, but it must not have room for 200000 more. The old
        // content has to outlive the attempt.
        ReplaceAtomically(PathMap::FromNative(name), QByteArray(200000, 'b'));
        ADD_FAILURE() << "more was saved than fits";
    } catch (const EWriteError &e) {
        // The message shows the native name, although the call was given the stored one.
        EXPECT_EQ(e.Message(), u"Stream-Schreibfehler: %1: Der Datenträger ist voll"_s.arg(name));
    }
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
    // This overload lets a callback write the content. Its exception must reach the caller
    // unchanged, and the four bytes already written must not appear under the name.
    EXPECT_THROW(ReplaceAtomically(stored,
                                   [](QIODevice &device) {
                                       device.write("half");
                                       throw CVException(u"stop"_s);
                                   }),
                 CVException);
    EXPECT_EQ(ReadAll(name), "old");
    // Hidden files are listed too, so a temporary file or a lock left behind with a leading dot
    // would make the lists differ.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList{u"a.txt"_s});
    // A missing folder is reported and not created on the way.
    EXPECT_THROW(ReplaceAtomically(PathMap::FromNative(folder.filePath(u"none/a.txt"_s)), "x"), EFCreateError);
}

// A linked settings file stays linked, but nobody leads an administrator who works for somebody else to another file.
TEST(SharedFile, AdministratorsForOthersReplaceLinks)
{
    const QTemporaryDir folder;
    const QString link = folder.filePath(u"a.cvk"_s), target = folder.filePath(u"target"_s);
    // The target does not exist yet, so the link dangles until the first save through it creates
    // the file.
    ASSERT_TRUE(QFile::link(target, link));
    EXPECT_TRUE(PathExists(PathMap::FromNative(link))) << "though it leads nowhere yet";
    const QString other = PathMap::FromNative(folder.filePath(u"b.cvk"_s));
    WriteStringToFile(other, "other");
    // A dangling link still occupies its name, so the renaming must refuse instead of replacing
    // it.
    EXPECT_FALSE(UniRenameFile(other, PathMap::FromNative(link)));
    ReplaceAtomically(PathMap::FromNative(link), "linked");
    EXPECT_EQ(ReadAll(target), "linked");
    if (geteuid() != 0)
        GTEST_SKIP() << "the rest is for administrators";
    // pkexec sets this variable to the user who called it. With it, root counts as working for
    // somebody else, so the link itself is replaced by a file and the target keeps "linked".
    qputenv("PKEXEC_UID", "65534");
    ReplaceAtomically(PathMap::FromNative(link), "new");
    // Removed before the checks, so that later tests in this process do not run as if for another
    // user.
    qunsetenv("PKEXEC_UID");
    EXPECT_EQ(ReadAll(target), "linked");
    EXPECT_EQ(ReadAll(link), "new");
}

// An administrator who names /dev/null would take it from the whole computer.
TEST(SharedFile, DevicesAndPipesAreWrittenInto)
{
    const QTemporaryDir folder;
    const QString pipe = folder.filePath(u"pipe"_s), link = folder.filePath(u"link"_s);
    ASSERT_TRUE(mkfifo(QFile::encodeName(pipe).constData(), 0600) == 0 && QFile::link(pipe, link));
    try {
        // Nobody has opened the pipe for reading. The save has to fail with ENXIO; an open that
        // waits for a reader would hang the test here.
        ReplaceAtomically(PathMap::FromNative(pipe), "nobody reads it");
        ADD_FAILURE();
    } catch (const EFCreateError &e) {
        const QString reason = EFCreateError(PathMap::FromNative(pipe), ENXIO).what();
        EXPECT_EQ(QString(e.what()), reason);
    }
    // O_NONBLOCK lets the reading end open at once though no writer exists. It stays open during
    // the loop, so the writes below find a reader.
    const int reader = open(QFile::encodeName(pipe).constData(), O_RDONLY | O_NONBLOCK);
    int unnamed[2]; // as behind /dev/stdout
    ASSERT_EQ(::pipe(unnamed), 0);
    // The same pipe is reached by its name and by a link, and an unnamed one through its
    // descriptor in /proc, which has no folder entry that could be replaced.
    for (const auto &[name, end] : {std::pair(pipe, reader), std::pair(link, reader),
                                    std::pair(u"/proc/self/fd/%1"_s.arg(unnamed[1]), unnamed[0])}) {
        // Four bytes fit into the buffer of a pipe, so writing ends before anybody reads and one
        // thread is enough.
        ReplaceAtomically(PathMap::FromNative(name), "text");
        char text[10] = {};
        EXPECT_EQ(read(end, text, sizeof(text)), 4) << text;
    }
    for (const int end : {reader, unnamed[0], unnamed[1]})
        close(end);
    const QFileInfo left(pipe);
    // The pipe must still be a pipe and the link a link. A save by renaming would have put a plain
    // file in their place.
    EXPECT_TRUE(left.exists() && !left.isFile() && QFileInfo(link).isSymbolicLink());
}

// A stranger's catalogue can bring links to what its reader has. Links of people stand elsewhere, or mean the same.
TEST(SharedFile, LinksInCataloguesLeadNoFileAstray)
{
    const QTemporaryDir folder;
    const auto at = [&](const QString &name) { return folder.filePath(name); };
    ASSERT_TRUE(QDir().mkpath(at(u"catalogue/Data"_s)) && QDir().mkpath(at(u"catalogue/.cache"_s)) &&
                QDir().mkpath(at(u"own/.ssh"_s)) && QDir().mkpath(at(u"updates"_s)));
    // The targets stand ready except own/missing, which shows whether a refused write creates
    // something.
    for (const QString &file : {u"catalogue/Vak.cvk"_s, u"catalogue/notes"_s, u"own/key"_s, u"own/a.png"_s,
                                u"own/a.jpeg"_s, u"own/.ssh/id.png"_s})
        WriteStringToFile(PathMap::FromNative(at(file)), "own");
    // In the catalogue a link may lead to another file of the catalogue, as latest.pdf to notes,
    // or outside to the same kind, as a.jpg to a.jpeg. It leads astray if the kind differs, as
    // x.xmlz to key, or if the target is in a hidden folder, as b.png to .ssh/id.png. In own, a
    // different kind does no harm, whereas update.txt in updates is refused.
    const struct {
        QString link, target;
        bool leadsAstray;
    } cases[] = {
        {u"catalogue/Data/x.xmlz"_s, u"own/key"_s, true},   {u"catalogue/new.idx"_s, u"own/missing"_s, true},
        {u"catalogue/b.png"_s, u"own/.ssh/id.png"_s, true}, {u"catalogue/a.png"_s, u"own/a.png"_s, false},
        {u"catalogue/a.jpg"_s, u"own/a.jpeg"_s, false},     {u"catalogue/latest.pdf"_s, u"catalogue/notes"_s, false},
        {u"own/latest.pdf"_s, u"own/key"_s, false},         {u"catalogue/.cache/c.png"_s, u"own/.ssh/id.png"_s, true},
        {u"updates/update.txt"_s, u"own/missing"_s, true}};
    for (const auto &[link, target, leadsAstray] : cases) {
        SCOPED_TRACE(link.toStdString());
        ASSERT_TRUE(QFile::link(at(target), at(link)));
        const QString name = PathMap::FromNative(at(link));
        QFile file;
        // Replaces, appends and reads by way of the link. The append adds nothing, so the target
        // holds exactly "written" afterwards.
        const auto tryAll = [&] {
            WriteStringToFile(name, "written");
            OpenToWrite(file, name, QIODevice::Append);
            file.close();
            OpenToRead(file, name);
            file.close();
        };
        if (!leadsAstray) {
            EXPECT_NO_THROW(tryAll());
            EXPECT_EQ(ReadAll(at(target)), "written");
            continue;
        }
        // The calls are tried one by one, as the first exception would end tryAll. Both ways of
        // writing report EFCreateError, reading reports EFOpenError.
        EXPECT_THROW(WriteStringToFile(name, "written"), EFCreateError);
        EXPECT_THROW(OpenToWrite(file, name, QIODevice::Append), EFCreateError);
        EXPECT_THROW(OpenToRead(file, name), EFOpenError);
        EXPECT_EQ(QFile::exists(at(target)), target != "own/missing"_L1);
    }
    // By way of a link to the whole home.
    ASSERT_TRUE(QFile::link(QDir::homePath(), at(u"catalogue/home"_s)));
    // The name has the same ending as its target and no link of its own; the link is a folder
    // further up. The question is about paths alone, so the file need not exist.
    EXPECT_TRUE(PathMap::LeadsAstray(at(u"catalogue/home/.ssh/id"_s), QDir::homePath() + "/.ssh/id"_L1));
    // What is hidden can be a drive, also by a link, as Wine has them.
    ASSERT_TRUE(QFile::link(at(u"own/.ssh"_s), at(u"drive"_s)));
    // The temporary folder may itself be reached through links, so both sides are resolved before
    // they are compared.
    const QString catalogue = PathMap::FollowLinks(at(u"catalogue"_s));
    const QString inDrive = PathMap::FollowLinks(at(u"drive/id.png"_s));
    EXPECT_TRUE(PathMap::LeadsAstray(catalogue, inDrive, catalogue));
    // The same pair of paths is judged twice. Once the hidden folder is known as drive Q, being
    // hidden no longer counts against it.
    PathMap::SetDrive(u'Q', at(u"drive"_s));
    EXPECT_FALSE(PathMap::LeadsAstray(catalogue, inDrive, catalogue));
    // A folder as a whole can lie on another disk.
    ASSERT_TRUE(QFile::link(at(u"own"_s), at(u"catalogue/Lucene"_s)));
    // Here the link is the folder and not the file in it. Locking the folder and creating a file
    // inside must both pass, and the file arrives in own.
    EXPECT_TRUE(FileLock::TryLock(PathMap::FromNative(at(u"catalogue/Lucene"_s)), FileLock::Exclusive));
    WriteStringToFile(PathMap::FromNative(at(u"catalogue/Lucene/segments_1"_s)), "index");
    EXPECT_EQ(ReadAll(at(u"own/segments_1"_s)), "index");
}

// Whoever may write in a shared folder can put something else in the place of a lock.
TEST(SharedFile, LocksFollowNoLinks)
{
    const QTemporaryDir folder;
    const QString stored = PathMap::FromNative(folder.filePath(u"a.cvk"_s));
    // The lock of a.cvk lies next to it as .a.cvk.lock. It is made a link here before anybody has
    // locked.
    const QString companion = folder.filePath(u".a.cvk.lock"_s);
    const QString target = folder.filePath(u"home/private"_s);
    ASSERT_TRUE(QDir(folder.path()).mkdir(u"home"_s) && QFile::link(target, companion));
    const auto tryAll = [&] {
        EXPECT_THROW(FileLock::TryLock(stored, FileLock::Exclusive), EFCreateError);
        EXPECT_THROW(FileLock::IsLocked(stored), EFCreateError);
        try {
            // An empty result would mean that somebody else holds the lock. A link in its place
            // has to be an exception instead, and the message names the companion.
            SharedFile::TryOpen(stored, true);
            ADD_FAILURE() << "opened without a lock";
        } catch (const EFCreateError &e) {
            EXPECT_TRUE(e.Message().contains(companion) && e.Message().contains(u": Dort liegt eine Verknüpfung"_s))
                << qPrintable(e.Message());
        }
    };
    tryAll();
    EXPECT_FALSE(QFile::exists(target));
    ReplaceAtomically(stored, "shared");
    // The digits stand for owner, user, group and others, with 4 for reading and 2 for writing, so
    // everybody may read and write a.cvk.
    QFile(folder.filePath(u"a.cvk"_s)).setPermissions(QFile::Permissions(0x6666));
    ReplaceAtomically(PathMap::FromNative(target), "secret");
    // Qt reports the rights of the owner and those of the current user separately. Whoever runs
    // the test is both, so both belong in the comparison.
    const auto own = QFile::ReadOwner | QFile::WriteOwner | QFile::ReadUser | QFile::WriteUser;
    QFile(target).setPermissions(own);
    // The first round met a link to nothing, this one a link to an existing file. Neither may be
    // followed.
    tryAll();
    // The rights of a.cvk, open to everybody, are to go to the companion. Passed on through the
    // link they would open the private target.
    TakeRights(PathMap::FromNative(companion), stored);
    EXPECT_EQ(QFile(target).permissions(), own);

    // Opening a pipe usually waits for the other end, so asking for the lock must get by without
    // waiting.
    ASSERT_TRUE(QFile::remove(companion) && mkfifo(QFile::encodeName(companion).constData(), 0666) == 0);
    EXPECT_FALSE(FileLock::IsLocked(stored)); // and it returns
    ASSERT_TRUE(QFile::remove(companion) && QDir(folder.path()).mkdir(u".a.cvk.lock"_s));
    // The lock is kept in a variable, because the next line needs it held. The second attempt
    // fails even within the same process.
    const auto lock = FileLock::TryLock(stored, FileLock::Exclusive);
    EXPECT_FALSE(FileLock::TryLock(stored, FileLock::Exclusive)); // a folder locks as well
}

TEST(SharedFile, WritersExcludeEverybodyAndReadersOnlyWriters)
{
    QTemporaryDir folder;
    const QString stored = PathMap::FromNative(folder.filePath(u"shared.cvk"_s));
    // Reading needs an existing file, while the writer below may start with none and creates it.
    EXPECT_THROW(SharedFile::TryOpen(stored, false), EFOpenError);
    {
        // The block ends the writer's life and with it the lock, so the reader after it finds the
        // file free.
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
    // This second reader goes away at once. The refusal in the next line is due to the first one,
    // which is still open.
    EXPECT_TRUE(SharedFile::TryOpen(stored, false));
    EXPECT_FALSE(SharedFile::TryOpen(stored, true));
}

TEST(SharedFile, WaitsInSilenceForABriefLock)
{
    QTemporaryDir folder;
    const QString stored = PathMap::FromNative(folder.filePath(u"shared.cvk"_s));
    ReplaceAtomically(stored, "text");
    // This writer never commits, so its end releases the lock and leaves "text" as it was.
    auto writer = SharedFile::TryOpen(stored, true);
    std::thread other([&] {
        QThread::msleep(30);
        writer.reset();
    });
    // The first attempt normally meets the lock, and the call has to wait about 30 ms until the
    // other thread lets go.
    EXPECT_EQ(FileOpenWithTimeOut(stored, false, false)->Device().readAll(), "text");
    // The thread uses writer by reference and has to end before it; a std::thread destroyed
    // without join would also end the program.
    other.join();
    EXPECT_THROW(FileOpenWithTimeOut(stored + u'x', false, false), EFOpenError);
}
