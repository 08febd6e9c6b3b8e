/*
 * Answers questions about files, folders and disks, and creates, copies over, renames, deletes,
 * lists and compares files for the rest of the program. Callers pass names in the program's own
 * form with backslashes, and PathMap turns them into native paths just before Qt, the standard
 * library or the system sees them; FromNative turns results back. Simple queries share one helper
 * for this, while opening for reading or writing also checks where the name really leads. Listings
 * and deletions by mask run through one folder walker that reports to callbacks, and the removal
 * of whole trees has its own class. Some failures are raised as exceptions, others come back as
 * false, -1 or an error code, so look at each function before you rely on its result.
 */
#include "base/file_system.h"

#include "base/app_loop.h"
#include "base/number_date_text.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/pe_version.h"
#include "base/shared_file.h"
#include "base/system_environment.h"
#include "base/translation.h"
#include "base/wide_text.h"

#include <QCoreApplication>
#include <QDir>
#include <QIcon>
#include <QImageReader>
#include <QMimeDatabase>
#include <QStorageInfo>
#include <QTemporaryDir>
#include <QTemporaryFile>

#include <dlfcn.h>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

// QFileInfo looks through links, so size, time and type are those of what a link leads to; a link
// that leads nowhere counts as not existing.
static QFileInfo Info(const QString &path)
{
    return QFileInfo(PathMap::ToNative(path));
}

// Whoever can write in the folder can exchange a link at any moment, but not the file that is open.
static QString GetPlace(const QFile &file)
{
    // The system keeps a link for each open handle that names the file behind it, so this gives
    // the real place even if the name has been exchanged since.
    return QFile::symLinkTarget(u"/proc/self/fd/%1"_s.arg(file.handle()));
}

// The file is opened first and its place checked afterwards, because the open handle stays with
// one file whatever happens to the name. On failure it raises and leaves the file closed.
void OpenToRead(QFile &file, const QString &fileName, QIODevice::OpenMode extra)
{
    file.setFileName(PathMap::ToNative(fileName));
    if (!file.open(QIODevice::ReadOnly | extra))
        throw EFOpenError(fileName);
    if (PathMap::LeadsAstray(file.fileName(), GetPlace(file))) {
        file.close();
        throw EFOpenError(fileName, ELOOP);
    }
}

// Sticks and shares on which letter case does not count tell the spelling by which somebody asked first.
bool IsOpenIn(const QString &place, const QFile &file)
{
    // The slash on both sides makes the comparison end at a whole name: the place /a/b matches
    // /a/b and /a/b/c, but not /a/bc.
    return (GetPlace(file) + u'/').startsWith(place + u'/', Qt::CaseInsensitive);
}

// Raises if the file cannot be opened. The order matters: links are checked before anything is
// opened, the probe comes before the open that could wait, and whether the file is new is asked
// before the open that creates it.
void OpenToWrite(QFile &file, const QString &fileName, QIODevice::OpenMode mode)
{
    const QString path = PathMap::ToNative(fileName);
    FollowOwnLinks(path); // raises; what a device leads to, such as /dev/stdout, cannot be opened by its name
    file.setFileName(path);
    // To open a pipe without a reader fails this way, and waits for ever otherwise.
    const int probe = open(QFile::encodeName(path).constData(), O_WRONLY | O_NONBLOCK | O_CLOEXEC);
    // The probe stays open until the function ends, so that a reader of the pipe does not see its
    // last writer leave before the real open. It does not create a missing file, and then closing
    // -1 does nothing.
    const auto closeProbe = qScopeGuard([probe] { close(probe); });
    if (probe < 0 && errno == ENXIO)
        throw EFCreateError(fileName);
    // This must be asked before the open, which would make the answer always false.
    const bool isNew = !QFileInfo::exists(path);
    // With a handle that is already there the file is opened on it and not by name. The flags in
    // mode, such as Append, then have no part, and QFile leaves the handle open when it closes.
    const int output = FindOwnOutput(path);
    if (!(output < 0 ? file.open(mode) : file.open(output, QIODevice::WriteOnly)))
        throw EFCreateError(fileName);
    // A file that was there before keeps the permissions it has.
    if (isNew)
        ShareWithFolder(path);
}

QString GetApplicationExeName()
{
    return PathMap::FromNative(QCoreApplication::applicationFilePath());
}

QString GetApplicationDir()
{
    return PathMap::FromNative(QCoreApplication::applicationDirPath());
}

// The place beside the program wins. The one beside the library is taken only if the file exists
// there and not beside the program. If it is in neither, the path beside the program comes back,
// so a result does not prove that the file exists.
QString FindInstalled(const QString &name)
{
    const QString besideProgram = GetApplicationDir() + u'\\' + name;
    const QString besideLibrary = UniExtractFileDir(ModuleFileNameAnsi()) + u'\\' + name;
    const auto exists = [](const QString &path) { return QFileInfo::exists(PathMap::ToNative(path)); };
    return exists(besideProgram) || !exists(besideLibrary) ? besideProgram : besideLibrary;
}

QString UniGetCurrentDir()
{
    return PathMap::FromNative(QDir::currentPath());
}

// The current folder belongs to the whole process, so a change also affects relative paths in
// other threads.
bool UniSetCurrentDir(const QString &path)
{
    return QDir::setCurrent(PathMap::ToNative(path));
}

// Everything that exists and is no folder counts, so also devices and pipes. A link that leads
// nowhere does not.
bool IsExistingFile(const QString &fileName)
{
    const QFileInfo info = Info(fileName);
    return info.exists() && !info.isDir();
}

// Unlike IsExistingFile this is also true for folders and for links that lead nowhere, as it asks
// whether the name is taken.
bool PathExists(const QString &path)
{
    const QFileInfo info = Info(path);
    return info.exists() || info.isSymbolicLink();
}

bool UniDirectoryExists(const QString &path)
{
    return !path.isEmpty() && Info(path).isDir();
}

// A missing file counts as hidden, so false means that it exists and can be seen.
bool IsHiddenFile(const QString &path)
{
    const QFileInfo info = Info(path);
    return !info.exists() || info.isHidden();
}

// A file is read-only when its owner may not write it, also for a user whom the system lets write everything.
static bool IsReadOnly(const QFileInfo &info)
{
    return !info.isWritable() || !info.permission(QFile::WriteOwner);
}

// All bits of attr must be present, not just one. With attr 0 this asks only whether the name
// exists, and a bit other than the three below makes the result false.
bool HasFileAttr(const QString &name, int attr)
{
    const QFileInfo info = Info(name);
    const int present =
        (IsReadOnly(info) ? faReadOnly : 0) | (info.isHidden() ? faHidden : 0) | (info.isDir() ? faDirectory : 0);
    return info.exists() && (present & attr) == attr;
}

// When it returns false, dateTime keeps its former value.
bool GetFileWriteTime(const QString &fileName, TDateTime &dateTime)
{
    const QFileInfo info = Info(fileName);
    if (!info.exists() || info.isDir())
        return false;
    dateTime = ToDateTime(info.lastModified());
    return true;
}

// Gives -1 for a folder or a missing file, which keeps these apart from an empty file with 0.
qint64 QueryFileSize(const QString &fileName)
{
    const QFileInfo info = Info(fileName);
    return info.exists() && !info.isDir() ? info.size() : -1;
}

// QStorageInfo would look for the folder's file system in the mount table, which need not have it.
qint64 GetFreeSpace(const QString &folder)
{
    std::error_code error;
    const auto space = std::filesystem::space(QFile::encodeName(PathMap::ToNative(folder)).toStdString(), error);
    // Some file systems report a capacity of 0 because they do not count space. That is taken as
    // unknown, like an error, and not as a full disk.
    const bool isKnown = !error && space.capacity > 0 && space.available <= quint64(std::numeric_limits<qint64>::max());
    // Unknown space becomes the largest number, so that a caller who compares it with the size
    // needed is not held up.
    return isKnown ? qint64(space.available) : std::numeric_limits<qint64>::max();
}

// Packs local time into 7 bits for the years since 1980, 4 for the month, 5 for the day, 5 for the
// hour, 6 for the minute and 5 for half the seconds. 2024-03-15 14:30:10 gives 44, 3, 15, 14, 30
// and 5, together 0x586F73C5. The year must lie between 1980 and 2107; from 2044 on the top bit is
// set and the result is negative.
qint32 DosDateTime(const QDateTime &local)
{
    const QDate date = local.date();
    const QTime time = local.time();
    return qint32(quint32(date.year() - 1980) << 25 | date.month() << 21 | date.day() << 16 | time.hour() << 11 |
                  time.minute() << 5 | time.second() / 2);
}

// The reverse of DosDateTime, but for odd seconds: 11 seconds are stored as 5 and come back as 10.
QDateTime FromDosDateTime(qint32 dosDateTime)
{
    // Without the cast, a negative value would be shifted with its sign, and years from 2044 on
    // would come out wrong.
    const auto bits = quint32(dosDateTime);
    return QDateTime(QDate(int(bits >> 25) + 1980, bits >> 21 & 15, bits >> 16 & 31),
                     QTime(bits >> 11 & 31, bits >> 5 & 63, int(bits & 31) * 2));
}

// The -1 for a folder or a missing file cannot be mistaken for a date: with all bits set the month
// would be 15.
qint32 QueryFileAge(const QString &fileName)
{
    const QFileInfo info = Info(fileName);
    return info.exists() && !info.isDir() ? DosDateTime(info.lastModified()) : -1;
}

// Returns 0 on success and otherwise the error number of the system. The packed value is read as
// local time.
int SetFileAgeByName(const QString &fileName, qint32 dosDateTime)
{
    using namespace std::chrono;
    const sys_time<milliseconds> time(milliseconds(FromDosDateTime(dosDateTime).toMSecsSinceEpoch()));
    std::error_code error;
    std::filesystem::last_write_time(QFile::encodeName(PathMap::ToNative(fileName)).toStdString(),
                                     file_clock::from_sys(time), error);
    return error.value();
}

bool SourceIsNewer(const QString &target, const QString &source)
{
    const QFileInfo sourceInfo = Info(source);
    const QFileInfo targetInfo = Info(target);
    // A missing source is not newer than anything, while a missing target is older than any source
    // that exists. With both present, equal times count as not newer.
    if (!sourceInfo.exists() || !targetInfo.exists())
        return sourceInfo.exists();
    return sourceInfo.lastModified() > targetInfo.lastModified();
}

// True unless something speaks against it: a path that is too short, a network or disc file
// system, or a device that says it can be removed.
bool IsOnFixedDrive(const QString &path)
{
    if (path.size() < 4 || path.startsWith('\\'))
        return false;
    static const QByteArrayList otherSystems = {"nfs", "nfs4",    "cifs", "smb3",   "smbfs",      "9p",
                                                "afs", "iso9660", "udf",  "autofs", "fuse.sshfs", "fuse.gvfsd-fuse"};
    const QFileInfo info = Info(path);
    // For a file that is yet to be written, the folder that will hold it is asked.
    const QStorageInfo storage(info.exists() ? info.filePath() : info.path());
    if (otherSystems.contains(storage.fileSystemType()))
        return false;
    // A partition's own entry lies in that of its disk, which knows whether it can be removed.
    const QString device = "/sys/class/block/"_L1 + QFileInfo(QString::fromLocal8Bit(storage.device())).fileName();
    // A whole disk answers with the first entry, a partition with the second: sda1 resolves to a
    // folder inside that of sda, so one step up reaches the entry of sda. An entry that cannot be
    // opened does not count against the device.
    for (const char *entry : {"/removable", "/../removable"}) {
        QFile removable(QFileInfo(device).canonicalFilePath() + QLatin1StringView(entry));
        if (removable.open(QIODevice::ReadOnly) && removable.readAll().startsWith('1'))
            return false;
    }
    return true;
}

bool IsOnShareOfFileManager(const QString &folder)
{
    QFileInfo present = Info(folder);
    // The folder may not have been created yet, so the nearest parent that exists decides. The
    // root ends the search.
    while (!present.exists() && !present.isRoot())
        present.setFile(present.path());
    return QStorageInfo(present.filePath()).fileSystemType() == "fuse.gvfsd-fuse";
}

bool IsOnDisc(const QString &folder)
{
    const QStorageInfo disk(PathMap::ToNative(folder));
    // Network file systems can be mounted read-only too, but their devices are written as
    // host:/folder or //host/share, and both forms are ruled out here.
    return disk.isReadOnly() && !disk.device().contains(':') && !disk.device().startsWith("//");
}

// Tells whether something is mounted directly in the folder; deeper mounts do not count. A mount
// at /media/x/disk is found for /media/x, but not for /media.
bool HasMounts(const QString &folder)
{
    QFile list(u"/proc/self/mounts"_s);
    return list.open(QIODevice::ReadOnly) &&
           std::ranges::any_of(
               list.readAll().split('\n'), [parent = PathMap::ToNative(folder)](const QByteArray &line) {
                   // The second field of a line is the mount point. Fields are separated by
                   // spaces, so a space inside a name is written as \040 there and must be turned
                   // back after the split.
                   return QFileInfo(QFile::decodeName(line.split(' ').value(1).replace("\\040", " "))).path() == parent;
               });
}

// Saving replaces a file, which takes a writable folder. In one with the sticky bit, as shared folders have it, only
// the owners may do that.
static bool CanReplace(const QFileInfo &file)
{
    if (file.exists() && !file.isFile()) // a device stays
        return true;
    const QString path = file.absolutePath();
    struct stat folder;
    if (!QFileInfo(path).isWritable() || stat(QFile::encodeName(path).constData(), &folder) != 0)
        return false;
    const uid_t user = geteuid();
    // In a sticky folder a new name is free to all who may write there, but an existing file can
    // be replaced only by root, the owner of the folder or the owner of the file.
    return !(folder.st_mode & S_ISVTX) || !file.exists() || user == 0 || user == folder.st_uid ||
           user == file.ownerId();
}

// Folders count as protected, and a missing file is judged by its folder alone. The lock is asked
// last, and not at all if ignoreSharing is set.
bool IsFileWriteProtected(const QString &fileName, bool ignoreSharing)
{
    const QFileInfo info = Info(fileName);
    if (info.isDir() || !CanReplace(info) || (info.exists() && IsReadOnly(info)))
        return true;
    return !ignoreSharing && FileLock::IsLocked(fileName);
}

// This is more than a question: it creates the folder of the file if that is missing. A name
// without a folder gives false.
bool CanWriteFile(const QString &fileName)
{
    const QString folder = UniExtractFileDir(fileName);
    return !folder.isEmpty() && UniForceDirectories(folder) && !IsFileWriteProtected(fileName, false);
}

// One of this user alone: documents lie there deciphered, and in the common folder others can read and put links.
QString GetTempDirectory()
{
    const uid_t user = geteuid();
    for (int number = 0; number < 100; ++number) { // somebody else can have taken the name
        const QString folder = u"%1/catalogue-%2-%3"_s.arg(QDir::tempPath()).arg(user).arg(number);
        const QByteArray path = QFile::encodeName(folder);
        struct stat info;
        // An existing name is no failure yet, since it is usually the folder from an earlier call.
        // With any other error further numbers would not help.
        if (mkdir(path.constData(), 0700) != 0 && errno != EEXIST)
            break;
        // lstat looks at the name itself, so a link is not taken for a folder. The folder must
        // belong to this user and give no rights to group or others, or else the next number is
        // tried, such as catalogue-1000-1 after catalogue-1000-0.
        if (lstat(path.constData(), &info) == 0 && S_ISDIR(info.st_mode) && info.st_uid == user &&
            !(info.st_mode & 077))
            return PathMap::FromNative(folder);
    }
    throw CVException("Cannot write to temp-directory: "_L1 + QDir::tempPath());
}

// The name consists of four groups of three digits from 000 to 998, where 7 becomes 007. Nothing
// is created, so the name is not reserved for the caller.
QString MakeRandomFileName(const QString &dir, const QString &ext)
{
    QString name;
    do {
        name = AddTrailingBackslash(dir);
        for (int i = 0; i < 4; ++i)
            name += u"%1"_s.arg(QRandomGenerator::global()->bounded(999), 3, 10, QChar('0'));
        name += '.' + ext;
    } while (PathExists(name));
    return name;
}

QString MakeTempFileName(const QString &ext)
{
    return MakeRandomFileName(GetTempDirectory(), ext);
}

// Creates the sub-folder if needed, so that the caller can write the file at once.
QString MakeTempFileNameIn(const QString &ext, const QString &subDir)
{
    const QString folder = subDir.isEmpty() ? GetTempDirectory() : GetTempDirectory() + '\\' + subDir;
    UniForceDirectories(folder);
    return MakeRandomFileName(folder, ext);
}

TempFile::~TempFile()
{
    UniDeleteFile(m_name);
    FileLock::DeleteCompanion(m_name);
}

// Finds out by trying, since permissions alone do not tell all about shares and read-only disks. A
// missing folder is created and stays.
bool IsDirectoryWritable(const QString &dir)
{
    if (dir.isEmpty() || !UniForceDirectories(dir))
        return false;
    QTemporaryDir folder(PathMap::ToNative(dir) + "/XXXXXX.tmp"_L1);
    // The temporary file object ends with this statement and deletes its file, which has to happen
    // before the folder is removed below.
    const auto canMakeFile = [&] { return QTemporaryFile(folder.filePath(u"XXXXXX.tmp"_s)).open(); };
    if (!folder.isValid() || !canMakeFile())
        return false;
    // The file goes before its folder: some file systems, as those of networks, keep one that is open, and for a moment
    // also one that was just closed.
    for (const QDeadlineTimer patience(500); !folder.remove(); QThread::msleep(10)) {
        if (patience.hasExpired())
            return false;
    }
    return true;
}

bool CreateWritableDirectory(const QString &dir)
{
    return IsDirectoryWritable(dir);
}

// Unlike IsDirectoryWritable this does not create dir, and it also writes a few bytes. The flush
// is what sends them to the disk, so a full one is noticed here.
bool CanCreateFileIn(const QString &dir)
{
    QTemporaryFile file(PathMap::ToNative(dir) + "/XXXXXX.tmp"_L1);
    return file.open() && file.write("test") == 4 && file.flush() && file.remove();
}

// A leftover of the same name is removed first, and NewOnly then refuses a name that is taken
// again, even by a link. The permissions are given with the open, so there is no moment at which
// others have more rights than intended.
TTempFileStream::TTempFileStream(const QString &fileName, bool shared)
    : QFile(PathMap::ToNative(fileName)), m_fileName(fileName)
{
    const QFile::Permissions others = shared ? QFile::ReadGroup | QFile::ReadOther : QFile::Permissions();
    remove();
    if (!open(ReadWrite | NewOnly, QFile::ReadOwner | QFile::WriteOwner | others))
        throw EFCreateError(fileName);
}

TTempFileStream::~TTempFileStream()
{
    // The member function keeps a file whose last bytes could not be written, as on a full disk.
    close();
    QFile::remove(QFile::fileName());
}

bool UniForceDirectories(const QString &path)
{
    if (path.isEmpty())
        throw CVException(TranslateWideText(u"!!Verzeichnis kann nicht erstellt werden"_s));
    // A path of one or two characters, such as C:, needs no folder and counts as done. Otherwise
    // the path is made absolute and freed of dots and double slashes first.
    return path.size() < 3 || MakeSharedFolder(QDir::cleanPath(QFileInfo(PathMap::ToNative(path)).absoluteFilePath()));
}

bool UniDeleteFile(const QString &name)
{
    return !name.isEmpty() && QFile::remove(PathMap::ToNative(name));
}

// Removes only an empty folder; DeleteFilesInDirectory relies on that.
bool UniRemoveDir(const QString &path)
{
    return QDir().rmdir(PathMap::ToNative(path));
}

namespace
{
// The text of a relative link is read from the folder it lies in, so moving it unchanged to
// another folder would make it lead elsewhere.
bool IsRelativeLink(const QFileInfo &file)
{
    return file.isSymLink() &&
           std::filesystem::read_symlink(QFile::encodeName(file.filePath()).toStdString()).is_relative();
}

// It goes on leading to the same place.
bool MoveLink(const QFileInfo &link, const QString &to)
{
    // Steps upwards in a link count from the real folder, so the new place is resolved first. A
    // link in /a to /a/b.txt that moves to /c is written as ../a/b.txt.
    const QDir folder(QFileInfo(QFileInfo(to).path()).canonicalFilePath());
    // The old link goes only after the new one exists, so a failure leaves at least one of them.
    return QFile::link(folder.relativeFilePath(link.canonicalFilePath()), to) && QFile::remove(link.filePath());
}
} // namespace

// Fails if the old name does not exist or the new one is taken, as neither QFile::rename nor
// QFile::link replaces a file. If both names are the same, nothing is moved and the result is
// true.
bool UniRenameFile(const QString &oldName, const QString &newName)
{
    const QString from = PathMap::ToNative(oldName);
    QString to = PathMap::ToNative(newName);
    // Both names lead to the same native path, so the new spelling is taken from newName and put
    // into the folder of the old file.
    if (to == from) // only the letter case changes
        to = QFileInfo(from).path() + '/' + UniExtractFileName(newName);
    const QFileInfo former(from);
    // Read before the move, after which nothing is left under the old name. An invalid time also
    // shows that the file is missing or the link leads nowhere.
    const QDateTime modified = former.lastModified();
    // A link that leads nowhere is no free name: Qt would write where it leads.
    if (!modified.isValid() || (from != to && QFileInfo(to).isSymbolicLink()) ||
        (from != to && !(IsRelativeLink(former) ? MoveLink(former, to) : QFile::rename(from, to))))
        return false;
    // The time is set back through the packed form, so it is exact only to two seconds. A failure
    // here does not change the result.
    if (QFileInfo(to).lastModified() != modified) // it was copied to another disk
        SetFileAgeByName(newName, DosDateTime(modified));
    return true;
}

// The name is cleared when nothing is left under it, also if there was nothing to delete; then the
// result is false although the name is empty. It stays if the file could not be deleted.
bool DeleteFileAndClearName(QString &fileName)
{
    const bool deleted = UniDeleteFile(fileName);
    if (!PathExists(fileName))
        fileName.clear();
    return deleted;
}

namespace
{
// Keeps the windows alive during a run over many files, without the cost of asking for every one.
class MessagePump
{
public:
    // Can be called for every file, as it lets the messages through at most once in 20 ms. What
    // they trigger runs in the middle of the caller's loop.
    void Serve()
    {
        if (!m_next.hasExpired())
            return;
        AppLoop::ProcessMessages();
        m_next.setRemainingTime(20);
    }

private:
    QDeadlineTimer m_next{20};
};

// Removes what lies in a folder, from the bottom up, and goes on after a failure. Failures are
// added to the error list if there is one, and the list must outlive the object.
class TreeRemoval
{
public:
    TreeRemoval(bool keepFiles, QStringList *errorList) : m_keepFiles(keepFiles), m_errorList(errorList) {}

    void Empty(const QString &nativeFolder)
    {
        // QDir leaves out hidden files, pipes and links that lead nowhere unless asked for them,
        // and any of these would keep the folder from being removed.
        const auto all = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
        for (const QFileInfo &entry : QDir(nativeFolder).entryInfoList(all, QDir::Unsorted)) {
            // A link to a folder is removed as a link and not entered, so that what it leads to
            // stays.
            const bool isFolder = entry.isDir() && !entry.isSymLink();
            if (isFolder)
                Empty(entry.filePath());
            // With m_keepFiles the sub-folders are still tried. One that holds files cannot be
            // removed, and this too goes into the error list.
            if (isFolder || !m_keepFiles)
                Remove(entry.filePath());
            m_messages.Serve();
        }
    }

    // A file, a link or an empty folder.
    bool Remove(const QString &native)
    {
        std::error_code error;
        // A name that is already gone is no error, so Remove then returns true.
        std::filesystem::remove(QFile::encodeName(native).toStdString(), error);
        if (error && m_errorList)
            *m_errorList << WideFormatText(u"%s ErrorCode: %s"_s,
                                           {QString::fromStdString(error.message()), IntToHexText(error.value(), 8)});
        return !error;
    }

private:
    bool m_keepFiles;
    QStringList *m_errorList;
    MessagePump m_messages;
};
} // namespace

// removeDirs decides on dir itself alone; its sub-folders are removed in either case. The result
// is 1 only if dir should go and could not. Failures further down are seen in errorList, and a
// missing folder gives 0.
int DeleteDirectoryTree(const QString &dir, bool removeDirs, bool keepFiles, QStringList *errorList)
{
    if (!UniDirectoryExists(dir))
        return 0;
    const QString native = PathMap::ToNative(dir);
    TreeRemoval removal(keepFiles, errorList);
    if (!removeDirs || !QFileInfo(native).isSymLink()) // what a link leads to belongs to others
        removal.Empty(native);
    return removeDirs && !removal.Remove(native) ? 1 : 0;
}

// Empties an existing file. Returns -1 on failure; otherwise the caller owns the handle and has to
// give it to CloseFileRaw.
int CreateFileRaw(const QString &fileName)
{
    return ::open(QFile::encodeName(PathMap::ToNative(fileName)), O_RDWR | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
}

// Can write fewer bytes than count, and returns -1 on failure, so the caller has to compare.
qint64 WriteFileRaw(int handle, const void *buffer, qint64 count)
{
    return ::write(handle, buffer, size_t(count));
}

void CloseFileRaw(int handle)
{
    ::close(handle);
}

// A missing file leaves data as it was and raises nothing, while one that exists but cannot be
// read raises.
void ReadFileToString(const QString &fileName, QByteArray &data)
{
    if (!IsExistingFile(fileName))
        return;
    QFile file;
    OpenToRead(file, fileName);
    data = file.readAll();
    // readAll returns what it got up to a failure, so only the error tells a broken read from a
    // short file.
    if (file.error() != QFile::NoError)
        throw EReadError(file);
}

void WriteStringToFile(const QString &fileName, const QByteArray &data)
{
    ReplaceAtomically(fileName, data);
}

bool SaveResourceToFile(const QString &resName, const QString &resType, const QString &fileName)
{
    QFile resource(":/"_L1 + resType + '/' + resName);
    if (!resource.open(QIODevice::ReadOnly))
        throw CVException(WideFormatText(TranslateWideText(u"!!Ressource %s wurde nicht gefunden"_s), {resName}));
    WriteStringToFile(fileName, resource.readAll());
    return IsExistingFile(fileName);
}

// Takes the picture from the file if it is an image, and otherwise the theme's icon for its type.
// The proportions are kept, so an image of 64 by 32 becomes 32 by 16 when large.
QPixmap ExtractIconFromFile(const QString &fileName, bool large, int index)
{
    const QSize size = large ? QSize(32, 32) : QSize(16, 16);
    const QString native = PathMap::ToNative(fileName);
    QImageReader reader(native);
    // The first image needs no jump, which many formats do not support.
    if (reader.canRead() && (index == 0 || reader.jumpToImage(index)))
        return QPixmap::fromImage(reader.read().scaled(size, Qt::KeepAspectRatio, Qt::SmoothTransformation));
    const QMimeType type = QMimeDatabase().mimeTypeForFile(native);
    return QIcon::fromTheme(type.iconName(), QIcon::fromTheme(type.genericIconName())).pixmap(size);
}

// Empty at the end of the file.
static QByteArray ReadBlock(QFile &file)
{
    // Reads 64 KB at a time, so large files do not have to fit into memory. An empty block can
    // mean the end or a failure, and the check below tells them apart.
    QByteArray block = file.read(1 << 16);
    if (file.error() != QFile::NoError)
        throw EReadError(file);
    return block;
}

// Raises if a file that exists cannot be opened or read, so false means that the files really
// differ.
bool CompareFiles(const QString &fileA, const QString &fileB)
{
    // A missing file becomes an empty name. Two missing files are therefore equal, as is a file
    // with itself, and one missing file differs from any that exists.
    const QString nameA = IsExistingFile(fileA) ? fileA : QString();
    const QString nameB = IsExistingFile(fileB) ? fileB : QString();
    if (nameA == nameB)
        return true;
    if (nameA.isEmpty() || nameB.isEmpty())
        return false;
    QFile a(PathMap::ToNative(nameA));
    QFile b(PathMap::ToNative(nameB));
    for (QFile *file : {&a, &b}) {
        if (!file->open(QIODevice::ReadOnly | QIODevice::Unbuffered))
            throw CVException("Error in _4Files.CompareFiles: Cannot open file: "_L1 + (file == &a ? nameA : nameB));
    }
    if (a.size() != b.size())
        return false;
    while (true) {
        const QByteArray block = ReadBlock(a);
        if (block != ReadBlock(b))
            return false;
        // Both blocks are equal here, so an empty one means that both files have ended.
        if (block.isEmpty())
            return true;
    }
}

// Gives 0 for a missing file, but also for an empty one, so 0 does not show whether the file
// exists.
quint32 FileCrc32(const QString &fileName)
{
    if (!IsExistingFile(fileName))
        return 0;
    QFile file;
    OpenToRead(file, fileName);
    uLong crc = crc32(0, nullptr, 0);
    for (QByteArray block; !(block = ReadBlock(file)).isEmpty();)
        crc = crc32(crc, reinterpret_cast<const Bytef *>(block.constData()), uInt(block.size()));
    return quint32(crc);
}

bool FileCrcInList(const QString &fileName, std::span<const quint32> values)
{
    // The file must exist, because the 0 that stands for a missing one could otherwise be found in
    // the list.
    return IsExistingFile(fileName) && std::ranges::find(values, FileCrc32(fileName)) != values.end();
}

void WriteTextToFileCapped(const QString &fileName, const QString &text, bool withTimestamp, qint64 maxSize,
                           bool blankLineAfter)
{
    // The size is checked before writing, so the file can grow past maxSize by one entry: with
    // 1000 as the limit, a file of 1000 bytes is still extended and one of 1001 is put aside. A
    // limit of 0 or less means none, and a missing file has size -1 and passes.
    if (maxSize > 0 && QueryFileSize(fileName) > maxSize) {
        const QString older = StripFileExtension(fileName) + "_2"_L1 + UniExtractFileExt(fileName);
        // A rename does not replace a file, so the older one has to go first. One former file is
        // kept, such as log_2.txt for log.txt.
        UniDeleteFile(older);
        UniRenameFile(fileName, older);
    }
    QFile file;
    OpenToWrite(file, fileName, QIODevice::WriteOnly | QIODevice::Append);
    QString entry;
    // The byte order mark belongs at the very start, so it is written only into an empty file.
    if (file.size() == 0)
        entry += QChar(QChar::ByteOrderMark);
    if (withTimestamp)
        entry += DateTimeToIsoText(Now()) + "\r\n"_L1 + QString(40, '-') + "\r\n"_L1;
    entry += text + "\r\n"_L1;
    if (blankLineAfter)
        entry += "\r\n"_L1;
    // In one write, so that entries of several programs do not mix.
    const qint64 size = entry.size() * 2;
    // The write may only fill the buffer, so a full disk can show up as late as the flush.
    if (file.write(reinterpret_cast<const char *>(entry.utf16()), size) != size || !file.flush())
        throw EWriteError(file);
}

// From the text beside the file, or else from the file itself.
static QString ReadVersionEntry(const QString &fileName, int line, const QString &entry)
{
    const QString native = PathMap::ToNative(fileName.isEmpty() ? GetApplicationExeName() : fileName);
    // If this text can be opened, it decides alone: a line that it lacks gives an empty result,
    // and the file itself is not asked.
    if (QFile text(native + ".version"_L1); text.open(QIODevice::ReadOnly))
        return QString::fromUtf8(text.readAll()).split('\n').value(line).trimmed();
    QFile file(native);
    return file.open(QIODevice::ReadOnly) ? ReadPeVersionEntry(file, entry) : QString();
}

QString GetFileVersionText(const QString &fileName)
{
    return ReadVersionEntry(fileName, 0, u"FileVersion"_s);
}

QString GetProductNameLower(const QString &fileName)
{
    return LowerCaseText(ReadVersionEntry(fileName, 1, u"ProductName"_s));
}

void *UniLoadLibraryEx(const QString &name, int flags)
{
    // dlopen searches the library folders of the system for a name without a slash; an absolute
    // path makes it load exactly this file.
    const QString native = QFileInfo(PathMap::ToNative(name)).absoluteFilePath();
    // The flags are those of dlopen, and 0 stands for the usual ones. The result is null if the
    // library cannot be loaded.
    return dlopen(QFile::encodeName(native), flags ? flags : RTLD_NOW | RTLD_LOCAL);
}

namespace
{
// Walks through a folder in the order of names, the files of each folder before its sub-folders. The names that it
// reports are relative to the first folder.
class FolderWalk
{
public:
    // Splits the mask after its last backslash: "sub\*.txt" becomes "sub\" and "*.txt", and
    // without a backslash the folder is empty. m_maskFolder must stay declared before m_mask,
    // whose value is cut with its length.
    explicit FolderWalk(const QString &mask)
        : m_maskFolder(mask.left(mask.lastIndexOf('\\') + 1)), m_mask(mask.mid(m_maskFolder.size()))
    {
    }

    // Set these fields and callbacks before Run. Without recursive, onFolder still hears of the
    // folders directly below the first.
    bool recursive = false;
    bool followLinks = true;
    bool processMessages = false;
    bool withCompanions = false; // also the files of locks
    std::function<void(const QString &name, const QFileInfo &info)> onFile;
    // Returns whether to look into the folder.
    std::function<bool(const QString &name)> onFolder;

    void Run(const QString &dir)
    {
        const QString native = dir.isEmpty() ? QDir::currentPath() : PathMap::ToNative(dir);
        Visit(native, {}, QFileInfo(native).canonicalFilePath());
    }

    // As file systems with three-letter extensions do it: "*.*" and "name.*" match names without a "." too.
    bool Matches(const QString &name) const
    {
        return MatchesWildcard(name, m_mask, 1, true) ||
               (!name.contains('.') && MatchesWildcard(name + '.', m_mask, 1, true));
    }

    // Folders come last, and Report relies on this order.
    static QFileInfoList Entries(const QString &native, QDir::Filters filters)
    {
        return QDir(native).entryInfoList(filters | QDir::Hidden | QDir::NoDotAndDotDot,
                                          QDir::Name | QDir::IgnoreCase | QDir::DirsLast);
    }

private:
    // m_open holds the real paths from the first folder down to the current one. If /a/b has a
    // link to /a, that path is in the list and the link is not entered. A folder that two links
    // reach side by side is visited twice.
    void Visit(const QString &native, const QString &prefix, const QString &canonical)
    {
        // A link may lead back to a folder that is being visited.
        m_open << canonical;
        // A mask with a folder is applied below each visited folder: with "sub\*.txt", visiting
        // "a" reports "a\sub\x.txt".
        if (onFile && !m_maskFolder.isEmpty())
            Report(Entries(PathMap::ToNative(native + '/' + m_maskFolder), QDir::Files), prefix + m_maskFolder);
        const bool listsFiles = onFile && m_maskFolder.isEmpty();
        const bool listsFolders = onFolder || recursive;
        const QFileInfoList entries = Entries(native, (listsFiles ? QDir::Files : QDir::Filters()) |
                                                          (listsFolders ? QDir::Dirs : QDir::Filters()));
        // Without onFile the entries hold no files, so Report stops before it could call the empty
        // function.
        Report(entries, prefix);
        for (const QFileInfo &entry : entries) {
            if (!entry.isDir())
                continue;
            const QString name = prefix + entry.fileName();
            // onFolder is asked first, so it also hears of links and of folders that are not
            // entered afterwards.
            if ((onFolder && !onFolder(name)) || !recursive || (entry.isSymLink() && !followLinks))
                continue;
            // Below a resolved folder only a link needs to be resolved again; for the others
            // adding the name is enough and saves asking the disk.
            const QString target = entry.isSymLink() ? entry.canonicalFilePath() : canonical + '/' + entry.fileName();
            if (!m_open.contains(target))
                Visit(entry.filePath(), name + '\\', target);
        }
        m_open.removeLast();
    }

    void Report(const QFileInfoList &entries, const QString &prefix)
    {
        for (const QFileInfo &entry : entries) {
            // The files come first, so none follows after the first folder.
            if (entry.isDir())
                break;
            if (Matches(entry.fileName()) && (withCompanions || !FileLock::IsCompanion(entry.fileName())))
                onFile(prefix + entry.fileName(), entry);
            if (processMessages)
                m_messages.Serve();
        }
    }

    QString m_maskFolder;
    QString m_mask;
    QStringList m_open;
    MessagePump m_messages;
};
} // namespace

static QString FolderPrefix(const QString &dir)
{
    return AddTrailingBackslash(dir.isEmpty() ? UniGetCurrentDir() : dir);
}

// Adds to the list and does not clear it. The names are relative to dir unless fullNames is set.
void FindFilesToList(QStringList &list, const QString &dir, const QString &mask, bool fullNames, bool recursive,
                     bool processMessages)
{
    const QString prefix = fullNames ? FolderPrefix(dir) : QString();
    FolderWalk walk(mask);
    walk.recursive = recursive;
    walk.processMessages = processMessages;
    walk.onFile = [&](const QString &name, const QFileInfo &) { list << prefix + name; };
    walk.Run(dir);
}

static bool IsFull(ListMode mode)
{
    return mode == FullRecursive || mode == FullTopOnly;
}

static bool IsRecursive(ListMode mode)
{
    return mode == FullRecursive || mode == RelativeRecursive;
}

void FindFilesByMode(QStringList &list, const QString &dir, const QString &mask, ListMode mode)
{
    FindFilesToList(list, dir, mask, IsFull(mode), IsRecursive(mode));
}

QStringList ListFilesInDirectory(const QString &dir, const QString &mask)
{
    QStringList list;
    FindFilesToList(list, dir, mask);
    return list;
}

QByteArrayList ListFilesInDirectoryAnsi(const QString &dir, const QString &mask)
{
    QByteArrayList list;
    for (const QString &name : ListFilesInDirectory(dir, mask))
        list << TextToAnsi(name);
    return list;
}

QStringList FindFoldersByMode(const QString &dir, ListMode mode, bool upperCase)
{
    const QString prefix = IsFull(mode) ? FolderPrefix(dir) : QString();
    QStringList list;
    FolderWalk walk(u"*"_s);
    walk.recursive = IsRecursive(mode);
    // Returning true lets the walk go on; whether it really goes deeper depends on recursive.
    walk.onFolder = [&](const QString &name) {
        list << (upperCase ? UpperCaseText(prefix + name) : prefix + name);
        return true;
    };
    walk.Run(dir);
    return list;
}

// The names to exclude must be in upper case: folders as full paths without a backslash at the
// end, files relative to the application folder. Both result lists are cleared first and then
// filled together, so the same index means the same file. The total size is counted only if
// excludedFiles is given, and is -1 otherwise.
qint64 FindFilesExcluding(const QString &dir, const QString &mask, ListMode mode, QStringList &upperNames,
                          QStringList &names, const QStringList &excludedDirs, const QStringList *excludedFiles)
{
    const QString folder = FolderPrefix(dir);
    const QString prefix = IsFull(mode) ? folder : QString();
    const QString applicationDir = GetApplicationDir();
    qint64 totalSize = 0;
    upperNames.clear();
    names.clear();
    FolderWalk walk(mask);
    walk.recursive = IsRecursive(mode);
    walk.onFolder = [&](const QString &name) { return !excludedDirs.contains(UpperCaseText(folder + name)); };
    walk.onFile = [&](const QString &name, const QFileInfo &info) {
        if (excludedFiles) {
            QString relative = folder + name;
            // A file outside the application folder has no relative name to compare and is
            // therefore kept.
            if (StripBaseDirectory(applicationDir, relative) && excludedFiles->contains(UpperCaseText(relative)))
                return;
            totalSize += info.size();
        }
        names << prefix + name;
        upperNames << UpperCaseText(prefix + name);
    };
    // The walk asks onFolder only about folders below the first, so the first one is checked here.
    if (!excludedDirs.contains(UpperCaseText(StripTrailingDelimiters(folder))))
        walk.Run(dir);
    return excludedFiles ? totalSize : -1;
}

// The whole folder is listed before the first name is taken. The result is in upper case, and
// empty if nothing matches.
QString FirstFileInDirectory(const QString &dir, const QString &mask, ListMode mode)
{
    QStringList list;
    FindFilesByMode(list, dir, mask, mode);
    return UpperCaseText(list.value(0));
}

void EnumerateDirectory(const QString &dir, const QString &mask,
                        const std::function<bool(const QString &folder, const QFileInfo &entry)> &callback)
{
    const QString folder = FolderPrefix(dir);
    const FolderWalk walk(mask);
    // Looks at one level only, files before folders. The callback ends the listing by returning
    // false, and gets the folder with a backslash at the end.
    for (const QFileInfo &entry : FolderWalk::Entries(PathMap::ToNative(folder), QDir::AllEntries)) {
        if (walk.Matches(entry.fileName()) && !callback(folder, entry))
            return;
    }
}

// Collects the files first and deletes them afterwards, so that the walk does not run over folders
// that change under it. The result speaks of the files alone, not of folders that stay.
bool DeleteFilesInDirectory(const QString &dir, const QString &mask, bool removeDirs, bool recursive)
{
    QStringList files;
    FolderWalk walk(mask);
    walk.recursive = recursive;
    // Files behind a link to a folder belong elsewhere and are not to be deleted.
    walk.followLinks = false;
    // A lock's file left behind would keep its folder from being removed.
    walk.withCompanions = true;
    walk.processMessages = true;
    walk.onFile = [&](const QString &, const QFileInfo &info) { files << info.filePath(); };
    walk.Run(dir);

    bool allDeleted = true;
    for (const QString &file : files) {
        // The removal stands first in the condition, so the files after a failed one are still
        // tried.
        allDeleted = QFile::remove(file) && allDeleted;
        // Tried after each file, this fails as long as the folder holds anything and succeeds once
        // its last entry is gone.
        if (removeDirs)
            QDir().rmdir(QFileInfo(file).path());
    }
    if (removeDirs)
        UniRemoveDir(dir);
    return allDeleted;
}

void SortFilesByDate(QStringList &list, bool descending)
{
    // Whole seconds, so that files of one copy stay in the order of their names.
    std::vector<std::pair<qint64, QString>> files;
    // The times are read once before sorting. Reading them during the comparison would cost more
    // and could give a changing order if a file is written meanwhile. What is missing or no file
    // gets 0 and so comes before files dated after 1970.
    for (const QString &name : list) {
        const QFileInfo info = Info(name);
        files.emplace_back(info.isFile() ? info.lastModified().toSecsSinceEpoch() : 0, name);
    }
    std::sort(files.begin(), files.end(), [](const auto &a, const auto &b) {
        return a.first != b.first ? a.first < b.first : CompareTextNoCase(a.second, b.second) < 0;
    });
    // This turns round the order of names as well, so files of the same second come from Z to A.
    if (descending)
        std::reverse(files.begin(), files.end());
    std::transform(files.begin(), files.end(), list.begin(), [](const auto &file) { return file.second; });
}
