#pragma once

#include "base/exceptions.h"

#include <QDateTime>
#include <QFile>
#include <memory>
#include <optional>

class TVakLog;

// Writes a file so that at any moment, also after a kill or a full disk, the old or the new content is there, whole:
// a temporary file in the same folder, flushed to the disk, then renamed. Raises EFCreateError or EStreamError; the old
// content then still stands. Keeps the permissions of an existing file; a new one is shared as its folder is. Links are
// followed. Where the folder takes no new file, an empty one of one's own is written in place: it has nothing to lose.
//
// A file that this user may not write stays, though the folder would let him exchange it.
void ReplaceAtomically(const QString &fileName, const std::function<void(QIODevice &)> &write);
void ReplaceAtomically(const QString &fileName, const QByteArray &content);

// The file that a native path leads to by links, also when that does not exist yet. Raises EFCreateError for links that
// PathMap::LeadsAstray tells. Who writes with administrator rights for somebody else replaces the link: others may have
// put it there.
QString FollowOwnLinks(const QString &path);

// The handle of this program's output, when a native path leads to what gets that, as /dev/stdout does; else -1. It can
// be a file with the output of others, so it is neither replaced nor emptied, but written behind all that it has.
int FindOwnOutput(const QString &path);

struct CopiedFile {
    mode_t mode; // whoever may read the copy can run it, if the original can be run
    QDateTime modified;
};
// The same at a native path, in place of the file or link that has it: the folder decides, and links are not followed.
// Devices and pipes are written into. Thousands of copies need not wait for the disk where they replace nothing.
// Messages use the name.
void PutFile(const QString &path, const QString &name, const std::function<void(QIODevice &)> &write,
             const std::optional<CopiedFile> &original);
// Gives a file or folder that was just made the owner, group and rights of another, as far as the system lets this
// user: whoever shares the other can go on with this one, and nobody else. Links are not followed.
void TakeRights(const QString &fileName, const QString &from);
// Gives what was just made in a folder the group of that folder and its rights to read and write, when others can write
// there as well. Not in a folder with the sticky bit: there everybody keeps to his own files.
void ShareWithFolder(int handle, const QString &nativeFolder);
// The same for what has its name already. Links are not followed.
void ShareWithFolder(const QString &nativePath);
// The same for all files in a folder, of which some were made by another program, such as Java.
void ShareFilesOf(const QString &folder);

// Tells one state of a file from the next, also when two writes follow within one tick of the clock, and when the time
// of its content was set.
struct FileStamp {
    qint64 modified = 0; // nanoseconds
    qint64 changed = 0;  // the same; nobody can set it
    qint64 size = -1;
    quint64 identity = 0;

    bool Exists() const { return size >= 0; }
    bool operator==(const FileStamp &) const = default;

    static FileStamp Of(const QString &fileName);
};

// A lock between programs on a file, held while it lives. The lock lies on a companion file that is never replaced, so
// it also holds while the file itself is exchanged. Where no companion can be made (a read-only medium) nothing can
// write the file either, and every lock succeeds.
class FileLock
{
public:
    enum Kind { Shared, Exclusive };

    // Null when another program holds the lock.
    static std::unique_ptr<FileLock> TryLock(const QString &fileName, Kind kind);
    // Whether anybody holds a lock on the file. Asking leaves no companion behind, but takes the lock for a moment: a
    // TryLock of another program then fails, and has to be repeated where it matters.
    static bool IsLocked(const QString &fileName);
    // The names in a folder on which somebody holds a lock; the files need not exist.
    static QStringList LockedNames(const QString &folder, const QString &mask);
    // Whether a name in a folder is that of a companion, or of a file that is still being written.
    static bool IsCompanion(const QString &name);
    // Only for a file that no other program knows: a lock on a companion that is gone excludes nobody.
    static void DeleteCompanion(const QString &fileName);
    ~FileLock();
    FileLock(const FileLock &) = delete;
    FileLock &operator=(const FileLock &) = delete;

private:
    explicit FileLock(int handle) : m_handle(handle) {}
    int m_handle;
};

// A file that several programs share, open for reading (others may read it too) or for writing (nobody else has it).
// What is written replaces the file at Commit, in one step; without Commit the file stays as it was.
class SharedFile
{
public:
    // Null when another program holds the file. A missing file raises EFOpenError at once.
    static std::unique_ptr<SharedFile> TryOpen(const QString &fileName, bool forWrite);
    ~SharedFile();

    QIODevice &Device();
    void Commit();

private:
    SharedFile();
    struct Private;
    std::unique_ptr<Private> d;
};

// Tries until it works: 20 seconds in silence, then with a window of this title and message that lets the user go on
// waiting or close the program; without a title it ends then. False when it was given up.
bool RetryWhileLocked(const std::function<bool()> &attempt, const QString &title,
                      const std::function<QString()> &message);

// Opens a shared file and waits while another program holds it: 20 seconds in silence; then it raises or, with
// waitWithDialog, lets the user go on waiting or close the program. Closing raises too, so nothing goes on half-done.
std::unique_ptr<SharedFile> FileOpenWithTimeOut(const QString &fileName, bool forWrite, bool waitWithDialog,
                                                TVakLog *log = nullptr);
// The same wait for the lock alone, for a change that reads, alters and replaces a file.
std::unique_ptr<FileLock> LockWithTimeOut(const QString &fileName, FileLock::Kind kind, bool waitWithDialog,
                                          TVakLog *log = nullptr);
