#include "base/shared_file.h"

#include "base/app_loop.h"
#include "base/logs.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "base/wide_text.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
// Gives a new version the owner, group and rights of the old one, as far as the system lets this user. Special rights,
// such as to run as the owner, end with a change, as they do when a file is written in place.
void TakeRightsOf(const struct stat &old, int handle)
{
    // Only root gives files away, but everybody may choose among his groups, and the users of a shared folder need the
    // group that they have in common. So one failure must not prevent the other change.
    const bool sameGroup = fchown(handle, uid_t(-1), old.st_gid) == 0;
    const bool isRoot = geteuid() == 0;
    if (isRoot && fchown(handle, old.st_uid, gid_t(-1)) != 0)
        qWarning("A saved file now belongs to root: %s", qPrintable(qt_error_string()));
    // Another group gets no more than everybody has.
    const mode_t groupRights = sameGroup ? old.st_mode & 070 : (old.st_mode & 07) << 3;
    fchmod(handle, (old.st_mode & 0707) | groupRights);
}

// Lets everybody who may read the open file run it too, where the mode, that of a copied file, allows it. No other
// right is taken over.
void AllowToRun(const QFile &file, mode_t mode)
{
    struct stat info;
    if ((mode & 0111) == 0 || fstat(file.handle(), &info) != 0)
        return;
    const mode_t readers = (info.st_mode & 0444) >> 2;
    if (fchmod(file.handle(), (info.st_mode & 07777) | (mode & readers)) != 0)
        qWarning("%s cannot be run: %s", qPrintable(file.fileName()), qPrintable(qt_error_string()));
}

// A file that is opened by its handle has no name, which messages need.
class NamedFile : public QFile
{
public:
    explicit NamedFile(const QString &path) : m_path(path) {}
    QString fileName() const override { return m_path; }

private:
    const QString m_path;
};

// Writes into what nothing else can take the place of: a device or a pipe, what gets this program's output, or an empty
// file where this user may make no other. It gets all at once, because what is written may go back and forth. False for
// a link, unless the system made it for an open file.
bool WriteInPlace(const QString &path, const QString &name, const std::function<void(QIODevice &)> &write)
{
    int handle = FindOwnOutput(path);
    const bool isOwn = handle >= 0;
    if (!isOwn) {
        const bool isOfSystem = path.startsWith("/proc/"_L1) && QFileInfo(path).path().endsWith("/fd"_L1);
        const int flags = O_WRONLY | O_NONBLOCK | O_CLOEXEC | (isOfSystem ? 0 : O_NOFOLLOW);
        handle = open(QFile::encodeName(path).constData(), flags);
        if (handle < 0 && errno == ELOOP)
            return false;
    }
    QFile file;
    if (handle < 0 || !file.open(handle, QIODevice::WriteOnly | QIODevice::Unbuffered,
                                 isOwn ? QFileDevice::DontCloseHandle : QFileDevice::AutoCloseHandle))
        throw EFCreateError(name);
    if (!isOwn)
        fcntl(handle, F_SETFL, 0); // the reader of a pipe is there, and may take his time
    QBuffer content;
    content.open(QIODevice::ReadWrite);
    write(content);
    if (file.write(content.data()) != content.size())
        throw EWriteError(name);
    return true;
}

void SyncFolder(const QByteArray &folder)
{
    const int handle = open(folder.constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (handle < 0)
        return; // Not every file system lets a folder be opened; the rename itself has succeeded.
    fsync(handle);
    close(handle);
}
} // namespace

int FindOwnOutput(const QString &path)
{
    struct stat file, output;
    if (stat(QFile::encodeName(path).constData(), &file) != 0)
        return -1;
    for (const int handle : {STDOUT_FILENO, STDERR_FILENO}) {
        if (fstat(handle, &output) == 0 && output.st_dev == file.st_dev && output.st_ino == file.st_ino)
            return handle;
    }
    return -1;
}

QString FollowOwnLinks(const QString &path)
{
    if ((geteuid() == 0 && qEnvironmentVariableIsSet("PKEXEC_UID")) || !QFileInfo(path).isSymbolicLink())
        return path;
    const QString place = PathMap::FollowLinks(path);
    if (PathMap::LeadsAstray(path, place))
        throw EFCreateError(path, ELOOP);
    return place;
}

void TakeRights(const QString &fileName, const QString &from)
{
    struct stat old;
    const int handle =
        open(QFile::encodeName(PathMap::ToNative(fileName)).constData(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW);
    if (handle >= 0 && stat(QFile::encodeName(PathMap::ToNative(from)).constData(), &old) == 0)
        TakeRightsOf(old, handle);
    if (handle >= 0)
        close(handle);
}

void ShareWithFolder(int handle, const QString &nativeFolder)
{
    struct stat folder, made;
    constexpr mode_t othersWrite = 022;
    if (stat(QFile::encodeName(nativeFolder).constData(), &folder) != 0 || fstat(handle, &made) != 0 ||
        !(folder.st_mode & othersWrite) || folder.st_mode & S_ISVTX)
        return;
    const bool sameGroup = made.st_gid == folder.st_gid || fchown(handle, uid_t(-1), folder.st_gid) == 0;
    const mode_t rights = folder.st_mode & (S_ISDIR(made.st_mode) ? 0777 : 0666) & (sameGroup ? 0777 : 0707);
    fchmod(handle, (made.st_mode & 07777) | rights);
}

void ShareWithFolder(const QString &nativePath)
{
    const int handle = open(QFile::encodeName(nativePath).constData(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW);
    if (handle < 0)
        return;
    ShareWithFolder(handle, QFileInfo(nativePath).absolutePath());
    close(handle);
}

void ShareFilesOf(const QString &folder)
{
    for (const QFileInfo &file : QDir(PathMap::ToNative(folder)).entryInfoList(QDir::Files | QDir::Hidden))
        ShareWithFolder(file.filePath());
}

void PutFile(const QString &path, const QString &name, const std::function<void(QIODevice &)> &write,
             const std::optional<CopiedFile> &original)
{
    const QByteArray target = QFile::encodeName(path);
    const QByteArray folder = QFile::encodeName(QFileInfo(path).path());
    const QByteArray temporary = folder + "/.new-" + QUuid::createUuid().toByteArray(QUuid::Id128);
    struct stat old = {};
    const bool exists = stat(target.constData(), &old) == 0;
    if (exists && (!S_ISREG(old.st_mode) || FindOwnOutput(path) >= 0) && WriteInPlace(path, name, write))
        return;

    // Nobody else reads the new content before it has the rights of the old. Where the file system can do it, the file
    // gets its name only in the end, so that a kill leaves nothing of it.
    const mode_t mode = exists ? 0600 : 0666;
    int handle = open(folder.constData(), O_RDWR | O_TMPFILE | O_CLOEXEC, mode);
    const bool isUnnamed = handle >= 0;
    if (!isUnnamed)
        handle = open(temporary.constData(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, mode);
    if (handle < 0 && errno == EACCES && exists && old.st_size == 0 && !original && WriteInPlace(path, name, write))
        return;
    if (handle < 0)
        throw EFCreateError(name);
    auto discard = qScopeGuard([&] { unlink(temporary.constData()); });
    const bool mustLast = exists || !original;
    bool isInPlace = false;
    {
        NamedFile file(path);
        if (!file.open(handle, QIODevice::ReadWrite, QFileDevice::AutoCloseHandle)) {
            close(handle);
            throw EFCreateError(name);
        }
        write(file);
        if (!file.flush() || file.error() != QFileDevice::NoError)
            throw EWriteError(name);

        if (exists)
            TakeRightsOf(old, handle);
        else
            ShareWithFolder(handle, QFileInfo(path).path());
        if (original) {
            AllowToRun(file, original->mode);
            file.setFileTime(original->modified, QFile::FileModificationTime);
        }
        // A share tells only now that it is full, and a stick that it fails.
        if ((mustLast ? fsync(handle) : close(dup(handle))) != 0)
            throw EWriteError(name);
        const auto giveName = [unnamed = "/proc/self/fd/" + QByteArray::number(handle)](const QByteArray &path) {
            return linkat(AT_FDCWD, unnamed.constData(), AT_FDCWD, path.constData(), AT_SYMLINK_FOLLOW) == 0;
        };
        // Whole as it is now, it can have its final name at once. That replaces nothing, so it fails where there is a
        // file already.
        isInPlace = isUnnamed && giveName(target);
        if (isUnnamed && !isInPlace && !giveName(temporary))
            throw EFCreateError(name);
    }
    if (!isInPlace && rename(temporary.constData(), target.constData()) != 0)
        throw EFCreateError(name);
    discard.dismiss();
    if (mustLast)
        SyncFolder(folder);
}

void ReplaceAtomically(const QString &fileName, const std::function<void(QIODevice &)> &write)
{
    const QString path = FollowOwnLinks(PathMap::ToNative(fileName));
    // Replacing by renaming needs no right to write the old file, so that is asked for here.
    if (QFile::exists(path) && access(QFile::encodeName(path).constData(), W_OK) != 0)
        throw EFCreateError(fileName);
    PutFile(path, fileName, write, {});
}

void ReplaceAtomically(const QString &fileName, const QByteArray &content)
{
    ReplaceAtomically(fileName, [&](QIODevice &device) {
        if (device.write(content) != content.size())
            throw EWriteError(fileName);
    });
}

FileStamp FileStamp::Of(const QString &fileName)
{
    struct stat info;
    if (stat(QFile::encodeName(PathMap::ToNative(fileName)).constData(), &info) != 0)
        return {};
    const auto nanoseconds = [](const timespec &time) { return time.tv_sec * 1'000'000'000LL + time.tv_nsec; };
    return {nanoseconds(info.st_mtim), nanoseconds(info.st_ctim), info.st_size, info.st_ino};
}

static QByteArray Companion(const QString &fileName)
{
    const QFileInfo file(FollowOwnLinks(PathMap::ToNative(fileName)));
    return QFile::encodeName(file.path() + u"/."_s + file.fileName() + u".lock"_s);
}

// Whoever shares the folder can put something else in its place. A link leads nowhere: neither is its target opened or
// made, nor does anybody go on without a lock. Nor does anybody wait for the other end of a pipe.
static int OpenCompanion(const QByteArray &companion, int flags)
{
    const int handle = open(companion.constData(), flags | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK, 0666);
    if (handle < 0 && errno == ELOOP)
        throw EFCreateError(PathMap::FromNative(QFile::decodeName(companion)), ELOOP);
    return handle;
}

bool FileLock::IsLocked(const QString &fileName)
{
    const int handle = OpenCompanion(Companion(fileName), O_RDONLY);
    if (handle < 0)
        return false;
    const bool locked = flock(handle, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
    close(handle);
    return locked;
}

bool FileLock::IsCompanion(const QString &name)
{
    return name.startsWith(u'.') && (name.endsWith(".lock"_L1) || name.startsWith(".new-"_L1));
}

void FileLock::DeleteCompanion(const QString &fileName)
{
    unlink(Companion(fileName).constData());
}

QStringList FileLock::LockedNames(const QString &folder, const QString &mask)
{
    QStringList names;
    const QStringList companions =
        QDir(PathMap::ToNative(folder)).entryList({u'.' + mask + u".lock"_s}, QDir::Files | QDir::Hidden);
    for (const QString &companion : companions) {
        const QString name = companion.mid(1, companion.size() - 6);
        if (IsLocked(folder + u'\\' + name))
            names << name;
    }
    return names;
}

std::unique_ptr<FileLock> FileLock::TryLock(const QString &fileName, Kind kind)
{
    const QByteArray companion = Companion(fileName);
    int handle = OpenCompanion(companion, O_RDWR);
    if (handle < 0 && errno == ENOENT) {
        handle = OpenCompanion(companion, O_RDWR | O_CREAT | O_EXCL);
        // It is empty, and whoever cannot open it would write without a lock.
        if (handle >= 0)
            fchmod(handle, 0666);
        else if (errno == EEXIST) // another program was quicker
            return TryLock(fileName, kind);
    }
    if (handle < 0 && (errno == EACCES || errno == EROFS || errno == EISDIR))
        handle = OpenCompanion(companion, O_RDONLY);
    if (handle < 0)
        return std::unique_ptr<FileLock>(new FileLock(-1));
    while (flock(handle, (kind == Shared ? LOCK_SH : LOCK_EX) | LOCK_NB) != 0) {
        if (errno == EINTR)
            continue;
        const int error = errno;
        close(handle);
        if (error == EWOULDBLOCK)
            return nullptr;
        return std::unique_ptr<FileLock>(new FileLock(-1)); // a file system without locks
    }
    return std::unique_ptr<FileLock>(new FileLock(handle));
}

FileLock::~FileLock()
{
    if (m_handle >= 0)
        close(m_handle);
}

struct SharedFile::Private {
    QString fileName;
    std::unique_ptr<FileLock> lock;
    std::unique_ptr<QIODevice> device;
    bool forWrite = false;
};

SharedFile::SharedFile() : d(std::make_unique<Private>()) {}

SharedFile::~SharedFile() = default;

std::unique_ptr<SharedFile> SharedFile::TryOpen(const QString &fileName, bool forWrite)
{
    auto lock = FileLock::TryLock(fileName, forWrite ? FileLock::Exclusive : FileLock::Shared);
    if (!lock)
        return nullptr;
    std::unique_ptr<SharedFile> result(new SharedFile);
    result->d->fileName = fileName;
    result->d->forWrite = forWrite;
    result->d->lock = std::move(lock);
    if (forWrite) {
        auto content = std::make_unique<TFastMemoryStream>(true);
        result->d->device = std::move(content);
        return result;
    }
    result->d->device = OpenFileForReading(fileName);
    return result;
}

QIODevice &SharedFile::Device()
{
    return *d->device;
}

void SharedFile::Commit()
{
    if (!d->forWrite)
        return;
    const auto &content = static_cast<const TFastMemoryStream &>(*d->device);
    ReplaceAtomically(d->fileName, QByteArray::fromRawData(content.Memory(), content.size()));
}

// Most programs hold a file only while they save it, so the first tries follow quickly. Later the pauses become shorter
// the longer the wait is: who has waited longest asks most often and mostly comes next, before newcomers.
static unsigned long PauseMs(qint64 waitedMs)
{
    constexpr qint64 briefLockMs = 100;
    return waitedMs < briefLockMs ? 1 + waitedMs / 2 : std::max<qint64>(100 - waitedMs / 40, 10);
}

bool RetryWhileLocked(const std::function<bool()> &attempt, const QString &title,
                      const std::function<QString()> &message)
{
    constexpr int silentMs = 20000;
    constexpr int dialogMs = 120000;
    constexpr int messageMs = 1000; // finding out who is waited for takes a while
    QDeadlineTimer silence(silentMs);
    QDeadlineTimer dialogEnd;
    QDeadlineTimer messageEnd;
    std::unique_ptr<LockWaitDisplay> dialog;
    QElapsedTimer waiting;
    waiting.start();
    while (!attempt()) {
        if (!dialog && silence.hasExpired()) {
            if (title.isEmpty())
                return false;
            dialogEnd.setRemainingTime(dialogMs);
            dialog = UserInteraction::Current().StartLockWait(title, message(), dialogMs);
            messageEnd.setRemainingTime(messageMs);
        }
        if (dialog && messageEnd.hasExpired()) {
            dialog->SetMessage(message());
            messageEnd.setRemainingTime(messageMs);
        }
        if (dialog) {
            if (dialog->ContinuePressed()) {
                dialog.reset();
                silence.setRemainingTime(silentMs);
            } else if (dialog->ProcessAndCheckExit()) {
                dialog.reset();
                if (!dialogEnd.hasExpired()) // after the time-out only the operation ends
                    UserInteraction::Current().RequestClose(message());
                return false;
            }
        }
        QThread::msleep(PauseMs(waiting.elapsed()));
        UserInteraction::Current().UpdateMainFormNow();
    }
    return true;
}

namespace
{
template <typename Try>
auto OpenWhileLocked(const Try &open, const QString &fileName, bool forWrite, bool waitWithDialog, TVakLog *log)
{
    const auto text = [](const QString &marked, const QString &name) {
        return WideFormatText(TranslateWideText(marked), {name});
    };
    const auto logError = [log](const QString &message) {
        if (log)
            log->Write(message, mlError);
    };
    decltype(open()) result;
    QElapsedTimer waiting;
    waiting.start();
    bool logged = false;
    const auto attempt = [&] {
        result = open();
        if (!result && forWrite && !logged && waiting.hasExpired(100)) {
            logged = true; // once in a wait that is worth mentioning
            logError(WideFormatText(u"Error on creating file %s. Invalid handle."_s, {fileName}));
        }
        return result != nullptr;
    };
    const auto message = [&] {
        return text(forWrite ? u"!!Die Datei %s kann nicht zum schreiben geöffnet weden!"_s
                             : u"!!Die Datei %s kann nicht zum lesen geöffnet weden!"_s,
                    ShortenMiddle50(fileName)) +
               u"\r\n"_s + TranslateWideText(u"!!Es wird gewartet, bis die Sperre wieder aufgehoben wird."_s);
    };
    const QString title =
        waitWithDialog ? TranslateWideText(u"!!Die Datei ist von einem anderen Benutzer gesperrt"_s) : QString();
    if (!RetryWhileLocked(attempt, title, message)) {
        const QString locked =
            text(forWrite ? u"!!Datei %s wird von anderer Anwendung gesperrt und kann nicht geschrieben werden"_s
                          : u"!!Datei %s wird von anderer Anwendung gesperrt und kann nicht gelesen werden"_s,
                 fileName);
        logError(locked);
        throw CVException(locked);
    }
    return result;
}
} // namespace

std::unique_ptr<SharedFile> FileOpenWithTimeOut(const QString &fileName, bool forWrite, bool waitWithDialog,
                                                TVakLog *log)
{
    return OpenWhileLocked([&] { return SharedFile::TryOpen(fileName, forWrite); }, fileName, forWrite, waitWithDialog,
                           log);
}

std::unique_ptr<FileLock> LockWithTimeOut(const QString &fileName, FileLock::Kind kind, bool waitWithDialog,
                                          TVakLog *log)
{
    return OpenWhileLocked([&] { return FileLock::TryLock(fileName, kind); }, fileName, kind == FileLock::Exclusive,
                           waitWithDialog, log);
}
