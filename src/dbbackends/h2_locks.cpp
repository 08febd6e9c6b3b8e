/*
 * Settles between programs that share a folder who may open an H2 database, through locks on names
 * derived from the database's. A writer takes the announcement first, which holds new readers
 * back, then the exclusive lock on the copy in use; readers share that lock. When readers do not
 * go in time, the writer can move to a copy of the files, and a bookkeeping file tells the others
 * which one counts. Holders have to ask MustRelease from time to time and let go when it says so.
 */
#include "dbbackends/h2_locks.h"

#include "base/app_loop.h"
#include "base/file_system.h"
#include "base/ini_files.h"
#include "base/path_map.h"
#include "base/system_environment.h"
#include "base/translation.h"
#include "dbbackends/h2_files.h"

#include <QRegularExpression>

#include <sys/stat.h>

namespace
{
const QString announcementKind = u".waitforwrite"_s;
const QString waitingKind = u".waiting"_s;
const QString readerKind = u".read"_s;
const QString writerKind = u".write"_s;
const QString copyKind = u".tmp"_s;

// Which copy is in use.
const QString bookkeepingKind = u".tempdbs"_s;
const QString bookkeepingSection = u"Database"_s;
const QString activeCopyKey = u"ActTemp"_s;
} // namespace

bool HasRightsOfFolder(const QString &nativeFile)
{
    struct stat file, folder;
    if (stat(QFile::encodeName(nativeFile).constData(), &file) != 0 ||
        stat(QFile::encodeName(QFileInfo(nativeFile).path()).constData(), &folder) != 0)
        return false;
    const mode_t others = file.st_mode & 022;
    // With 0664 for the file and 0775 for the folder only the group may write besides the owner,
    // so both need the same group. With 0644 and 0755 the owner must be the same. If others may
    // write as well, neither matters.
    return others == (folder.st_mode & 022) && (others || file.st_uid == folder.st_uid) &&
           (others != 020 || file.st_gid == folder.st_gid);
}

namespace
{
// An administrator can have linked the file to a larger disk. All that belongs to it then lies there, where nobody who
// sends a catalogue with such a link can have put anything.
QString FindHome(const QString &folder, const QString &name)
{
    const QString file = u'/' + name + u".mv.db"_s;
    const QString place = PathMap::FollowLinks(folder + file);
    if (PathMap::LeadsAstray(PathMap::ToNative(folder + file), place)) // H2 would begin a database in an empty file
        throw EFOpenError(folder + file, ELOOP);
    const QString home = place.chopped(file.size());
    // A folder that is a link itself does not count, as both sides are compared after following
    // links. The file must also keep its name at the new place, since paths are built from that
    // name.
    const bool isLinked = place.endsWith(file) && home != PathMap::FollowLinks(folder);
    return isLinked && HasRightsOfFolder(place) ? PathMap::FromNative(home) : folder;
}
} // namespace

TH2LockObject::TH2LockObject(const QString &folder, const QString &name, bool readOnly, bool allowTempCopy)
    : m_folder(FindHome(folder, name)), m_name(name), m_readOnly(readOnly),
      m_allowTempCopy(allowTempCopy && PathMap::IsInside(m_folder, m_folder + u'\\' + name + u".mv.db"_s))
{
}

std::unique_ptr<FileLock> TH2LockObject::TryLockCopy(const QString &copy, FileLock::Kind kind) const
{
    return FileLock::TryLock(m_folder + u'\\' + (copy.isEmpty() ? m_name : copy), kind);
}

void TH2LockObject::LockForRead()
{
    Release();
    Wait([this] {
        if (FileLock::IsLocked(LockName(announcementKind)))
            return false;
        // The copy is read before its lock is held, so a writer can switch to another in between.
        // The second look, under the lock, shows that, and the attempt counts as failed.
        m_copy = ReadActiveCopy();
        m_lock = TryLockCopy(m_copy, FileLock::Shared);
        if (m_lock && ReadActiveCopy() != m_copy) // somebody else was quicker
            m_lock.reset();
        return m_lock != nullptr;
    });
    Mark(readerKind);
}

void TH2LockObject::LockForWrite()
{
    if (m_readOnly) {
        const QString problem = FindShareProblem(m_folder);
        throw CVException(TranslateWideText(u"!!Die Datenbank ist schreibgeschützt. Daten können nicht gespeichert "
                                            "werden. Verzeichnis:"_s) +
                          u' ' + PathMap::ToNative(m_folder) +
                          (problem.isEmpty() ? QString() : u"\r\n\r\n"_s + problem));
    }
    Release();
    // Wait throws when it is given up. An announcement left behind would then keep readers out for
    // nothing.
    const auto giveUp = qScopeGuard([this] {
        if (!m_lock)
            Release();
    });
    // Who has waited longer goes first, but nobody waits for ever.
    for (QDeadlineTimer limit(300); !limit.hasExpired() && FileLock::IsLocked(LockName(waitingKind));)
        QThread::msleep(5);
    Wait([this] {
        m_announcement = FileLock::TryLock(LockName(announcementKind), FileLock::Exclusive);
        return m_announcement != nullptr;
    });
    // One look is enough here: working copies are switched by whoever holds the announcement, and
    // that is this object now.
    m_copy = ReadActiveCopy();
    QDeadlineTimer patience(CopyAfterMs);
    Wait([this, &patience] {
        m_lock = TryLockCopy(m_copy, FileLock::Exclusive);
        if (!m_lock && m_allowTempCopy && patience.hasExpired()) {
            SwitchToWorkingCopy();
            m_lock = TryLockCopy(m_copy, FileLock::Exclusive);
        }
        return m_lock != nullptr;
    });
    Mark(writerKind);
}

bool TH2LockObject::TryLockForWrite()
{
    Release();
    if (m_readOnly)
        return false;
    m_announcement = FileLock::TryLock(LockName(announcementKind), FileLock::Exclusive);
    if (m_announcement) {
        m_copy = ReadActiveCopy();
        m_lock = TryLockCopy(m_copy, FileLock::Exclusive);
    }
    if (!m_lock)
        Release();
    return m_lock != nullptr;
}

void TH2LockObject::Release()
{
    // The announcement goes last: whoever gets it next finds the lock of the database already
    // free.
    m_marker.reset();
    m_lock.reset();
    m_announcement.reset();
}

// A writer gives way to anybody who waits, a reader only to an announced writer. Either must also
// go when the copy in use is no longer its own, such as a reader still on TSData after a writer
// has moved to TSData.1.tmp.
bool TH2LockObject::MustRelease() const
{
    // A reader disturbs only writers.
    return FileLock::IsLocked(LockName(m_announcement ? waitingKind : announcementKind)) || ReadActiveCopy() != m_copy;
}

void TH2LockObject::Mark(const QString &kind)
{
    const QString user = GetLoginUserName(false).replace(u'.', u'_');
    m_marker = FileLock::TryLock(LockName(u'.' + ReplaceInvalidFileNameChars(user) + kind), FileLock::Shared);
}

void TH2LockObject::Wait(const std::function<bool()> &attempt)
{
    if (attempt())
        return;
    std::unique_ptr<FileLock> waiting;
    const QDeadlineTimer responsive(1000);
    const auto attemptAgain = [&] {
        // Held until this method returns, and shared, so that several can wait at once; it is what
        // makes a writer's MustRelease true.
        if (!waiting) // fails while somebody asks whether anybody waits
            waiting = FileLock::TryLock(LockName(waitingKind), FileLock::Shared);
        if (OnWait)
            OnWait();
        if (responsive.hasExpired())
            AppLoop::ProcessMessages();
        return attempt();
    };
    const QString title = TranslateWideText(u"!!Datenbank ist belegt"_s);
    if (!RetryWhileLocked(attemptAgain, title, [this] { return GetLockMessage(); }))
        throw CVException(GetLockMessage());
}

QString TH2LockObject::GetLockMessage() const
{
    QString message = TranslateWideText(u"!!Die Datenbank wird von einem anderen Benutzer exklusiv gesperrt!"_s) +
                      u"\r\n"_s + TranslateWideText(u"!!Es wird gewartet, bis die Sperre wieder aufgehoben wird."_s);
    QStringList users;
    for (const auto &[kind, text] : {std::pair(writerKind, u"!!schreibend"_s), std::pair(readerKind, u"!!lesend"_s)}) {
        // Mark turns dots in user names into underscores: a.b reading TSData appears as
        // TSData.a_b.read, of which a_b is left here.
        for (const QString &name : FileLock::LockedNames(m_folder, m_name + u".*"_s + kind))
            users << name.mid(m_name.size() + 1).chopped(kind.size()) + u" ("_s + TranslateWideText(text) + u')';
    }
    if (!users.isEmpty())
        message += u"\r\n\r\n"_s + TranslateWideText(u"!!Von folgenden Benutzern wird die Datenbank gesperrt:"_s) +
                   u"\r\n"_s + users.join(u"\r\n"_s);
    return message;
}

// Working copies

void TH2LockObject::SwitchToWorkingCopy()
{
    // Those who are in the way must only read; then the files do not change while they are copied.
    const auto source = TryLockCopy(m_copy, FileLock::Shared);
    if (!source)
        return;
    // Goes back to the folder itself if a copy is in use and nobody is left there; otherwise takes
    // a new copy, say TSData.2.tmp while TSData.1.tmp is in use and TSData still read. The lock on
    // the folder's own database lives until the end of the whole statement, thus through the
    // copying; taken in a separate condition, it would end too early.
    CopyDatabase(m_copy.isEmpty() || !TryLockCopy({}, FileLock::Exclusive) ? GetNewCopy() : QString());
}

QString TH2LockObject::GetNewCopy() const
{
    for (int number = 1;; ++number) {
        const QString copy = m_name + u'.' + QString::number(number) + copyKind;
        if (!PathExists(GetDir(copy)))
            return copy;
    }
}

bool TH2LockObject::ReplaceFiles(const std::function<bool(const QString &folder)> &write)
{
    const QString copy = GetNewCopy();
    const QString folder = GetDir(copy);
    // What is written there gets its rights later.
    if (!QDir().mkdir(PathMap::ToNative(folder), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner))
        throw EFCreateError(folder);
    if (!write(folder))
        return false;
    for (const QString &file : ListFilesInDirectory(folder, u"*"_s))
        TakeRights(file, GetActiveDir() + u'\\' + m_name + u".mv.db"_s);
    TakeRights(folder, m_folder);
    WriteActiveCopy(copy);
    m_copy = copy;
    return true;
}

void TH2LockObject::CopyDatabase(const QString &target)
{
    // The old entry can name a folder that has gone, which ReadActiveCopy takes as none. If
    // GetNewCopy then hands out the same name, say TSData.1.tmp, the entry would count again as
    // soon as the main file appears there, half copied.
    WriteActiveCopy(m_copy); // until the copy is complete
    const QString source = GetActiveDir();
    const QString folder = GetDir(target);
    const QString file = u'\\' + m_name + u".mv.db"_s;
    if (!UniDirectoryExists(folder) && UniForceDirectories(folder))
        TakeRights(folder, m_folder);
    // Files that are there are replaced, not deleted first: then the new ones are on the disk when the copy goes.
    const QStringList former = ListFilesInDirectory(folder, m_name + u".mv.db*"_s);
    ::CopyDatabase(source + file, folder + file);
    for (const QString &part : former) {
        if (!IsExistingFile(source + u'\\' + UniExtractFileName(part)))
            UniDeleteFile(part);
    }
    WriteActiveCopy(target);
    m_copy = target;
}

void TH2LockObject::Cleanup()
{
    // The last backslash escapes the dot at the start of copyKind, which gives ^TSData\.\d+\.tmp$
    // for TSData.
    const QStringList copies = FindFoldersByMode(m_folder, RelativeTopOnly)
                                   .filter(QRegularExpression(u'^' + m_name + u"\\.\\d+\\"_s + copyKind + u'$'));
    if (copies.isEmpty() || !TryLockForWrite())
        return;
    const auto release = qScopeGuard([this] { Release(); });
    if (!m_copy.isEmpty()) {
        if (const auto home = TryLockCopy({}, FileLock::Exclusive))
            CopyDatabase({});
    }
    // The lock may still be on the working copy just left, which could then not be locked for
    // deletion. The announcement stays and holds readers back meanwhile.
    m_lock.reset();
    for (const QString &copy : copies) {
        if (copy != m_copy && TryLockCopy(copy, FileLock::Exclusive))
            DeleteDirectoryTree(GetDir(copy), true);
    }
}

QString TH2LockObject::ReadActiveCopy() const
{
    const QString fileName = LockName(bookkeepingKind);
    if (!IsExistingFile(fileName))
        return {};
    const QString copy = TBigIniFile(fileName).ReadString(bookkeepingSection, activeCopyKey);
    const QString file = GetDir(copy) + u'\\' + m_name + u".mv.db"_s;
    // An entry whose main file is missing or lies outside the folder counts as none, and the
    // database in the folder itself is used.
    return IsExistingFile(file) && PathMap::IsInside(m_folder, file) ? copy : QString();
}

void TH2LockObject::WriteActiveCopy(const QString &copy)
{
    if (copy.isEmpty()) {
        UniDeleteFile(LockName(bookkeepingKind));
        return;
    }
    TBigIniFile file(LockName(bookkeepingKind), true);
    file.WriteString(bookkeepingSection, activeCopyKey, copy);
    file.Finish();
}
