#include "base/path_map.h"

#include "base/paths.h"
#include "base/wide_text.h"

#include <QDir>
#include <QFile>
#include <QMimeDatabase>
#include <QStandardPaths>

#include <filesystem>
#include <linux/magic.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

namespace
{
// The folders of the drives A to Z, without a final "/".
std::array<QString, 26> &Drives()
{
    static std::array<QString, 26> drives = [] {
        std::array<QString, 26> folders;
        const QString base = PathMap::DataFolder();
        for (size_t i = 0; i + 1 < folders.size(); ++i)
            folders[i] = base + u"/drive_"_s + QChar(u'a' + char16_t(i));
        return folders;
    }();
    return drives;
}

struct Server {
    QString name; // "//server/share"
    QString folder;
};

std::vector<Server> &Servers()
{
    static std::vector<Server> servers;
    return servers;
}

// The folders of drives and servers that are links: where each leads, and the folder.
std::vector<std::pair<QString, QString>> &LinkedRoots()
{
    static std::vector<std::pair<QString, QString>> roots;
    return roots;
}

// A folder as it stands before "/" and the rest of a path: that of the root is empty.
QString FolderOfDrive(const QString &nativeFolder)
{
    const QString folder = QDir::cleanPath(QDir(nativeFolder).absolutePath());
    if (const QString place = PathMap::FollowLinks(folder); place != folder && place.size() > 1)
        LinkedRoots().emplace_back(place, folder);
    return folder == "/"_L1 ? QString() : folder;
}

bool StartsWithFolder(const QString &path, const QString &folder, Qt::CaseSensitivity letterCase = Qt::CaseSensitive)
{
    return path.startsWith(folder, letterCase) && (path.size() == folder.size() || path[folder.size()] == u'/');
}

int DriveIndex(QChar letter)
{
    const char16_t upper = UpperCaseChar(letter).unicode();
    return upper >= u'A' && upper <= u'Z' ? upper - u'A' : -1;
}

bool EntryExists(const QString &path)
{
    struct stat info;
    return lstat(QFile::encodeName(path).constData(), &info) == 0;
}

// Finds names in folders without regard to letter case. Listings are kept, because catalogues ask for thousands of
// pictures in another spelling than the files have, and copies for thousands of files that do not exist yet.
class FolderNames
{
public:
    // The entry of a folder that has this name but for letter case; empty when there is none.
    QString Find(const QString &folder, const QString &name)
    {
        const QString path = folder.isEmpty() ? u"."_s : folder + u'/';
        struct stat info;
        if (stat(QFile::encodeName(path).constData(), &info) != 0)
            return {};
        const QMutexLocker lock(&m_mutex);
        const Names &names = IsLocal(path, info.st_dev) ? WatchedNames(path, info) : SettledNames(path, info);
        QString spelling;
        const auto [begin, end] = names.equal_range(UpperCaseText(name));
        for (auto entry = begin; entry != end; ++entry) {
            if (spelling.isEmpty() || *entry < spelling)
                spelling = *entry;
        }
        return spelling;
    }

private:
    using Names = QMultiHash<QString, QString>; // by their upper-case form
    struct Listing {
        qint64 changedNs;
        Names names;
    };
    static constexpr int maxListings = 100;

    static Names Read(const QString &path)
    {
        Names names;
        const QDir::Filters all = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
        for (const QString &entry : QDir(path).entryList(all, QDir::Unsorted))
            names.insert(UpperCaseText(entry), entry);
        return names;
    }

    // Whether the system hears of every change, which it does where no other machine writes.
    bool IsLocal(const QString &path, dev_t device)
    {
        const auto known = m_localDevices.constFind(device);
        if (known != m_localDevices.constEnd())
            return *known;
        static constexpr quint32 localSystems[] = {EXT4_SUPER_MAGIC,  XFS_SUPER_MAGIC,       BTRFS_SUPER_MAGIC,
                                                   F2FS_SUPER_MAGIC,  OVERLAYFS_SUPER_MAGIC, TMPFS_MAGIC,
                                                   MSDOS_SUPER_MAGIC, EXFAT_SUPER_MAGIC,     ISOFS_SUPER_MAGIC};
        struct statfs system;
        const bool local = statfs(QFile::encodeName(path).constData(), &system) == 0 &&
                           std::ranges::count(localSystems, quint32(system.f_type)) > 0;
        return *m_localDevices.insert(device, local);
    }

    // The system notes a change before the program that made it goes on, so a kept listing hides nothing.
    const Names &WatchedNames(const QString &path, const struct stat &info)
    {
        if (m_process != getpid() || m_watched.size() >= maxListings)
            StartWatching();
        const int watch = inotify_add_watch(m_notices, QFile::encodeName(path).constData(),
                                            IN_CREATE | IN_MOVED_TO | IN_DELETE | IN_MOVED_FROM | IN_ONLYDIR);
        if (watch < 0)
            return SettledNames(path, info);
        TakeInChanges();
        const auto known = m_watched.constFind(watch);
        return known != m_watched.constEnd() ? *known : *m_watched.insert(watch, Read(path));
    }

    // A child process would take the notices away from its parent, so each has its own.
    void StartWatching()
    {
        if (m_notices >= 0)
            close(m_notices);
        m_notices = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
        m_process = getpid();
        m_watched.clear();
    }

    void TakeInChanges()
    {
        alignas(inotify_event) char buffer[16384];
        for (ssize_t size; (size = read(m_notices, buffer, sizeof(buffer))) > 0;) {
            for (const char *next = buffer; next < buffer + size;) {
                const auto &event = *reinterpret_cast<const inotify_event *>(next);
                TakeInChange(event);
                next += sizeof(inotify_event) + event.len;
            }
        }
    }

    void TakeInChange(const inotify_event &event)
    {
        if (event.mask & IN_Q_OVERFLOW)
            m_watched.clear();
        if (event.mask & IN_IGNORED) // the folder is gone
            m_watched.remove(event.wd);
        const auto names = m_watched.find(event.wd);
        if (names == m_watched.end() || event.len == 0)
            return;
        const QString entry = QFile::decodeName(event.name);
        const QString key = UpperCaseText(entry);
        names->remove(key, entry);
        if (event.mask & (IN_CREATE | IN_MOVED_TO))
            names->insert(key, entry);
    }

    // A change in the same tick of the file system's clock would not show, so a fresh listing is not kept.
    const Names &SettledNames(const QString &path, const struct stat &info)
    {
        constexpr qint64 settledNs = 2'000'000'000;
        const qint64 changedNs = info.st_mtim.tv_sec * 1'000'000'000 + info.st_mtim.tv_nsec;
        const std::pair id(info.st_dev, info.st_ino);
        const auto known = m_settled.constFind(id);
        if (known != m_settled.constEnd() && known->changedNs == changedNs)
            return known->names;
        m_fresh = Read(path);
        if (QDateTime::currentMSecsSinceEpoch() * 1'000'000 - changedNs <= settledNs)
            return m_fresh;
        if (m_settled.size() >= maxListings)
            m_settled.clear();
        return m_settled.insert(id, {changedNs, m_fresh})->names;
    }

    QMutex m_mutex;
    QHash<dev_t, bool> m_localDevices;
    int m_notices = -1;
    pid_t m_process = 0;
    QHash<int, Names> m_watched;
    QHash<std::pair<dev_t, ino_t>, Listing> m_settled;
    Names m_fresh;
};

QString FindEntry(const QString &folder, const QString &name)
{
    static FolderNames folders;
    return folders.Find(folder, name);
}

// The path with the spelling that the existing parts have on the disk.
QString CorrectSpelling(const QString &path)
{
    qsizetype end = path.size();
    do
        end = path.lastIndexOf(u'/', end - 1);
    while (end > 0 && !EntryExists(path.left(end)));
    end = std::max<qsizetype>(end, 0);
    QString result = path.left(end);
    while (end < path.size()) {
        const qsizetype start = path[end] == u'/' ? end + 1 : end;
        const qsizetype next = path.indexOf(u'/', start);
        const QString part = path.mid(start, next < 0 ? -1 : next - start);
        const QString separator = path.mid(end, start - end);
        if (!part.isEmpty() && !EntryExists(result + separator + part)) {
            const QString entry = FindEntry(result + separator, part);
            if (entry.isEmpty())
                return result + path.mid(end);
            result += separator + entry;
        } else {
            result += separator + part;
        }
        end = next < 0 ? path.size() : next;
    }
    return result;
}

// A path that begins with "//"; unchanged when its server is not known.
QString MapServer(const QString &path)
{
    const Server *best = nullptr;
    for (const Server &server : Servers()) {
        if (StartsWithFolder(path, server.name, Qt::CaseInsensitive) &&
            (!best || server.name.size() > best->name.size()))
            best = &server;
    }
    return best ? best->folder + path.mid(best->name.size()) : path;
}

// The native path with the spelling as given, ".." resolved by the text alone.
QString MapDrive(const QString &path)
{
    QString native = path.contains(".."_L1) ? NormalPath(path) : path;
    native.replace(u'\\', u'/');
    const int drive = native.size() >= 2 && native[1] == u':' ? DriveIndex(native[0]) : -1;
    if (drive >= 0) {
        const bool rooted = native.size() > 2 && native[2] == u'/';
        native.replace(0, 2, rooted ? Drives()[size_t(drive)] : Drives()[size_t(drive)] + u'/');
    }
    return native.startsWith("//"_L1) ? MapServer(native) : native;
}

// The absolute path with letter case, ".." and links resolved, "" for the root; nothing when links lead in a circle.
// What does not exist stays as it is, but a link to a missing target is followed too, because writing would make the
// target.
std::optional<QString> ResolveLinks(const QString &absolutePath)
{
    QString result;
    QStringList parts = absolutePath.split(u'/', Qt::SkipEmptyParts);
    int linksLeft = 40; // as many as the system follows
    while (!parts.isEmpty()) {
        const QString part = parts.takeFirst();
        if (part == "."_L1)
            continue;
        if (part == ".."_L1) {
            result.truncate(std::max<qsizetype>(result.lastIndexOf(u'/'), 0));
            continue;
        }
        QString next = result + u'/' + part;
        if (!EntryExists(next)) {
            const QString entry = FindEntry(result + u'/', part);
            if (!entry.isEmpty())
                next = result + u'/' + entry;
        }
        std::error_code notALink;
        const auto target = std::filesystem::read_symlink(QFile::encodeName(next).toStdString(), notALink);
        if (notALink) {
            result = next;
            continue;
        }
        if (linksLeft-- == 0)
            return std::nullopt;
        const QString name = QFile::decodeName(target.c_str());
        // What has no name, such as the pipe behind /dev/stdout, is opened by the system's own link.
        if (next.startsWith("/proc/"_L1) && !EntryExists(target.is_absolute() ? name : result + u'/' + name)) {
            result = next;
            continue;
        }
        if (target.is_absolute())
            result.clear();
        parts = name.split(u'/', Qt::SkipEmptyParts) + parts;
    }
    return result;
}

// Also with other extensions: "jpg" is "jpeg".
bool HasSameType(const QString &fileA, const QString &fileB)
{
    const QMimeType type = QMimeDatabase().mimeTypeForFile(fileA, QMimeDatabase::MatchExtension);
    return !type.isDefault() && type == QMimeDatabase().mimeTypeForFile(fileB, QMimeDatabase::MatchExtension);
}

// A place as its user names it: a drive can be a link, such as one of Wine, and lead into a hidden folder.
QString NameInDrive(const QString &place)
{
    for (const auto &[root, link] : LinkedRoots()) {
        if (StartsWithFolder(place, root))
            return PathMap::FromNative(link + place.mid(root.size()));
    }
    return PathMap::FromNative(place);
}

// A catalogue can lie in a hidden folder itself, as one that is opened out of an archive does, and so do drives.
bool IsHiddenFrom(const QString &path, const QString &place)
{
    const QString from = NameInDrive(path), to = NameInDrive(place);
    const qsizetype common = std::ranges::mismatch(from, to).in2 - to.begin();
    return to.indexOf("\\."_L1, std::max<qsizetype>(to.left(common).lastIndexOf(u'\\'), 0)) >= 0;
}

// The nearest folder around a path that holds a project file, a database or a list of updates. What lies around the
// user's home is none, but a link in a catalogue's folder can lead there.
QString FindCatalogueFolder(QString folder)
{
    const QString home = QDir::homePath() + u'/', place = PathMap::FollowLinks(QDir::homePath()) + u'/';
    for (;; folder = QFileInfo(folder).path()) {
        const QString around = folder.endsWith(u'/') ? folder : folder + u'/';
        if (home.startsWith(around) || place.startsWith(around))
            return {};
        if (!QDir(folder).entryList({u"*.cvk"_s, u"*.mv.db"_s, u"update.txt"_s}, QDir::Files | QDir::System).isEmpty())
            return folder;
    }
}
} // namespace

QString PathMap::ToNative(const QString &path)
{
    const QString native = MapDrive(path);
    return native.isEmpty() || EntryExists(native) ? native : CorrectSpelling(native);
}

QString PathMap::FromNative(const QString &nativePath)
{
    QString path = nativePath;
    if (path.startsWith(u'/') && !path.startsWith("//"_L1)) {
        QString root;
        qsizetype length = -1; // of the folder found so far
        const auto isBetter = [&](const QString &folder) {
            return folder.size() > length && StartsWithFolder(path, folder);
        };
        for (size_t i = 0; i < Drives().size(); ++i) {
            if (isBetter(Drives()[i])) {
                root = QChar(u'A' + char16_t(i)) + u':';
                length = Drives()[i].size();
            }
        }
        for (const Server &server : Servers()) {
            if (isBetter(server.folder)) {
                root = server.name;
                length = server.folder.size();
            }
        }
        if (length >= 0) {
            const QString rest = path.mid(length);
            path = root + (rest.isEmpty() && !root.startsWith(u'/') ? u"/"_s : rest);
        }
    }
    return path.replace(u'/', u'\\');
}

QString PathMap::DataFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + u"/cataloghost"_s;
}

void PathMap::SetDrive(QChar letter, const QString &nativeFolder)
{
    const int drive = DriveIndex(letter);
    if (drive < 0)
        throw CVException(u"No drive letter: "_s + letter);
    Drives()[size_t(drive)] = FolderOfDrive(nativeFolder);
}

void PathMap::SetServer(const QString &name, const QString &nativeFolder)
{
    const QString server = QString(name).replace(u'\\', u'/');
    std::erase_if(Servers(), [&](const Server &known) { return known.name == server; });
    Servers().push_back({server, FolderOfDrive(nativeFolder)});
}

QString PathMap::FollowLinks(const QString &path)
{
    const std::optional<QString> resolved = ResolveLinks(QDir::cleanPath(QDir().absoluteFilePath(MapDrive(path))));
    return resolved && resolved->isEmpty() ? u"/"_s : resolved.value_or(QString());
}

bool PathMap::LeadsAstray(const QString &path, const QString &place, const QString &folder)
{
    if (place == path) // nearly always, and each file that is opened comes here
        return false;
    if (place.isEmpty()) // links lead in a circle
        return true;
    const QFileInfo named(path);
    const QString extension = QFileInfo(place).suffix();
    const bool isHidden = IsHiddenFrom(path, place);
    if (!isHidden && !extension.isEmpty() && SameTextNoCase(extension, named.suffix()))
        return false;
    // Whole folders can lie on another disk.
    if (!isHidden && (!named.isSymbolicLink() || named.isDir() || HasSameType(path, place)))
        return false;
    const QString own = folder.isEmpty() ? FindCatalogueFolder(named.absolutePath()) : folder;
    return !own.isEmpty() && !IsInside(own, place);
}

bool PathMap::IsInside(const QString &folder, const QString &path)
{
    const QString nativeFolder = QDir().absoluteFilePath(MapDrive(folder));
    const QString nativePath = MapDrive(path);
    const QString inner = nativePath.startsWith(u'/') ? nativePath : nativeFolder + u'/' + nativePath;
    const std::optional<QString> resolvedFolder = ResolveLinks(nativeFolder);
    const std::optional<QString> resolvedPath = ResolveLinks(QDir::cleanPath(inner));
    return resolvedFolder && resolvedPath &&
           (*resolvedPath == *resolvedFolder || resolvedPath->startsWith(*resolvedFolder + u'/'));
}
