/*
 * Copies single files and whole folder trees. CopyFileWithOptions settles the target, opens the
 * source, makes missing folders and checks the write permission before CopyAsNewFile passes the
 * bytes on through PutFile; moving and UniCopyFile build on it. TCVPathCopy::Execute first lists
 * and measures the files, then runs its CopyFile on each and turns exceptions into messages.
 * MakeSharedFolder depends on the path kept by SetLastingFolder, which must be set before the
 * copies that are to respect it.
 */
#include "base/path_copy.h"

#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "base/wide_text.h"

#include <sys/stat.h>

// Compared as plain text, so it needs the same spelling as the paths that reach MakeSharedFolder.
static QString lastingFolder;

void SetLastingFolder(const QString &path)
{
    lastingFolder = path;
}

bool MakeSharedFolder(const QString &path)
{
    if (QFileInfo(path).isDir())
        return true;
    const QString parent = QFileInfo(path).path();
    // Climbs until a folder exists, and makes the missing ones on the way back. The root is its
    // own parent, which ends the climb; a missing lasting folder ends it too, so nothing below it
    // is made.
    if (parent == path || path == lastingFolder || !MakeSharedFolder(parent))
        return false;
    if (!QDir().mkdir(path))
        return errno == EEXIST && QFileInfo(path).isDir(); // another program was quicker
    // Only for a folder made here; one that was there before keeps its permissions.
    ShareWithFolder(path);
    return true;
}

namespace
{
// A file that only belongs to somebody else is none that must stay: the folder decides who can replace it.
bool CanReplace(const QString &path, bool clearReadOnly)
{
    const QFileInfo file(path);
    // The order matters: permissions are changed only for an existing file that its owner may not
    // write, and only when the caller allows it.
    return !file.exists() || file.permission(QFile::WriteOwner) ||
           (clearReadOnly && QFile::setPermissions(path, file.permissions() | QFile::WriteOwner));
}

void CopyBlocks(QFile &from, QIODevice &to, const QString &target, RunReport &report)
{
    QByteArray block(from.size() < 1'000'000 ? 64000 : 256000, Qt::Uninitialized);
    qint64 copied = 0;
    // A read that does not fill the block is the last. A file of exactly 128,000 bytes takes a
    // third read of 0 bytes, which passes the checks and ends the loop.
    for (qint64 size = block.size(); size == block.size();) {
        size = from.read(block.data(), block.size());
        if (size < 0)
            throw EReadError(from.fileName());
        if (to.write(block.constData(), size) != size)
            throw EWriteError(target);
        copied += size;
        report.Position(copied);
        // Raises instead of returning, because a normal return would look like a complete copy to
        // PutFile.
        if (report.Cancelled())
            throw CVException(TranslateWideText(u"!!Abgebrochen"_s));
    }
}
} // namespace

void CopyAsNewFile(QFile &from, const QString &place, const QString &target, RunReport &report)
{
    struct stat info = {};
    // Asks the open file and not its name, so the mode belongs to the content being copied even if
    // the name has passed to another file.
    fstat(from.handle(), &info);
    PutFile(
        place, target, [&](QIODevice &to) { CopyBlocks(from, to, target, report); },
        CopiedFile{info.st_mode, from.fileTime(QFile::FileModificationTime)});
}

void CopyFileWithOptions(const QString &source, const QString &dest, bool clearReadOnly, RunReport &report)
{
    // Two names run side by side, target for messages and nativeTarget for the disk. When dest is
    // a folder, both must get the file name.
    QString target = dest;
    QString nativeTarget = PathMap::ToNative(dest);
    if (QFileInfo(nativeTarget).isDir()) {
        target = NormalDir(dest) + UniExtractFileName(source);
        nativeTarget = PathMap::ToNative(target);
    }
    QFile from;
    // Opened before anything changes at the target: a missing source leaves no new folders behind
    // and no read-only mark cleared.
    OpenToRead(from, source, QIODevice::Unbuffered);
    report.Step({}, from.size());

    // Comes before the checks so that they look at the place that is really written; CopyAsNewFile
    // would replace a link.
    nativeTarget = FollowOwnLinks(nativeTarget);
    if (!MakeSharedFolder(QFileInfo(nativeTarget).absolutePath()))
        throw EFCreateError(target);
    if (!CanReplace(nativeTarget, clearReadOnly))
        throw EFCreateError(target, EACCES);
    CopyAsNewFile(from, nativeTarget, target, report);
}

void MoveFileByCopy(const QString &source, const QString &dest)
{
    if (UniRenameFile(source, dest) || !IsExistingFile(source))
        return;
    // Without this test the file would be copied onto itself and then deleted, and its content
    // would be gone.
    if (QFileInfo(PathMap::ToNative(source)).canonicalFilePath() ==
        QFileInfo(PathMap::ToNative(dest)).canonicalFilePath())
        return; // one of them is a link to the other
    CopyFileWithProgress(source, dest);
    // Reached only after a complete copy; a failure raises before and leaves the source in place.
    UniDeleteFile(source);
}

bool UniCopyFile(const QString &source, const QString &dest, bool failIfExists)
{
    if (failIfExists && PathExists(dest))
        return false;
    // Only CVException and its descendants become false; other exceptions reach the caller.
    try {
        CopyFileWithProgress(source, dest);
        return true;
    } catch (const CVException &) {
        return false;
    }
}

bool TCVPathCopy::Execute(const QString &source, const QString &target, RunReport &report)
{
    if (source.isEmpty() || target.isEmpty())
        return false;
    const QString from = StripTrailingDelimiters(source);
    const QString to = StripTrailingDelimiters(target);

    struct File {
        QString name; // relative
        qint64 size;
    };
    // The list is complete before the first copy. This gives the total for the percentage, and
    // files that the run makes do not join it when the target lies inside the source.
    std::vector<File> files;
    qint64 total = 0;
    QStringList names;
    FindFilesToList(names, from, u"*.*"_s, false, true, true);
    for (const QString &name : names) {
        // A mask is compared with the file name alone, any other entry with the start of the
        // relative path.
        const bool isExcluded = std::ranges::any_of(ExcludedFolders, [&](const QString &folder) {
            if (HasWildcards(folder))
                return MatchesWildcard(UniExtractFileName(name), folder, 1, true);
            QString rest = name;
            return !folder.isEmpty() && StripBaseDirectory(folder, rest);
        });
        if (isExcluded || (Accepts && !Accepts(from + '\\' + name)))
            continue;
        files.push_back({name, QueryFileSize(from + '\\' + name)});
        total += files.back().size;
    }

    report.Step({}, total);
    // Clears the title on every way out, also when the run is cancelled or an exception passes
    // through.
    const auto restore = qScopeGuard([] { UserInteraction::Current().ShowMinimizedTitle({}); });
    bool allCopied = true;
    qint64 done = 0;
    for (const File &file : files) {
        // Counted before the copy, and also for files that are skipped or fail, so that the
        // position ends at the total.
        done += file.size;
        report.Position(done);
        UserInteraction::Current().ShowMinimizedTitle(Caption + ' ' + PercentText(done, total));
        try {
            const QString sourceFile = from + '\\' + file.name;
            const QString targetFile = to + '\\' + file.name;
            // A file skipped because it is not newer counts as success.
            if (!OnlyNewer || SourceIsNewer(targetFile, sourceFile))
                CopyFile(sourceFile, targetFile);
        } catch (const std::exception &e) {
            allCopied = false;
            report.Message(GetExceptionTextW(e), mlError);
        }
        // Asked after each file, the last one included: a run cancelled there gives false even if
        // all files were copied.
        if (report.Cancelled())
            return false;
    }
    return allCopied;
}

bool TCVPathCopy::CopyTree(const QString &source, const QString &target, RunReport &report)
{
    return CopyTreeExcluding(source, target, {}, report);
}

bool TCVPathCopy::CopyTreeExcluding(const QString &source, const QString &target, const QStringList &excludedFolders,
                                    RunReport &report)
{
    // A fresh object, so the other settings keep their defaults: older files are copied too, and
    // no Accepts is asked.
    TCVPathCopy copy;
    copy.ExcludedFolders = excludedFolders;
    return copy.Execute(source, target, report);
}
