#include "base/path_copy.h"

#include "base/app_loop.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/user_interaction.h"
#include "base/wide_text.h"

void CopyFileWithOptions(const QString &source, const QString &dest, bool clearReadOnly, const FileProgress &progress)
{
    const QString target = UniDirectoryExists(dest) ? NormalDir(dest) + UniExtractFileName(source) : dest;
    QFile from;
    OpenToRead(from, source, QIODevice::Unbuffered);
    const int max = int(from.size() / 1000);
    if (progress)
        progress(0, max);

    if (const QString folder = UniExtractFileDir(target); !folder.isEmpty())
        UniForceDirectories(folder);
    const QString nativeTarget = PathMap::ToNative(target);
    if (HasFileAttr(target, faReadOnly) &&
        (!clearReadOnly || !QFile::setPermissions(nativeTarget, QFile::permissions(nativeTarget) | QFile::WriteOwner)))
        throw CannotCreate(target);

    const auto copyBlocks = [&](QIODevice &to) {
        QByteArray block(from.size() < 1'000'000 ? 64000 : 256000, Qt::Uninitialized);
        qint64 copied = 0;
        for (qint64 size = block.size(); size == block.size();) {
            size = from.read(block.data(), block.size());
            if (size < 0)
                throw EStreamError(u"Stream-Lesefehler"_s);
            if (to.write(block.constData(), size) != size)
                throw EStreamError(u"Stream-Schreibfehler"_s);
            copied += size;
            if (progress)
                progress(int(copied / 1000), max);
        }
    };
    const QDateTime modified = from.fileTime(QFile::FileModificationTime);
    if (PathExists(target)) {
        ReplaceAtomically(target, copyBlocks);
        QFile copy;
        OpenToWrite(copy, target, QIODevice::ReadWrite);
        copy.setFileTime(modified, QFile::FileModificationTime);
        return;
    }
    // Nothing can be lost, so thousands of new files need not wait for the disk. Still only a whole one gets the name.
    QFile copy(PathOfNewVersion(nativeTarget));
    if (!copy.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
        throw CannotCreate(target);
    auto removePart = qScopeGuard([&] { copy.remove(); });
    copyBlocks(copy);
    copy.setFileTime(modified, QFile::FileModificationTime);
    if (!copy.rename(nativeTarget))
        throw CannotCreate(target);
    removePart.dismiss();
}

void MoveFileByCopy(const QString &source, const QString &dest)
{
    if (UniRenameFile(source, dest) || !IsExistingFile(source))
        return;
    if (QFileInfo(PathMap::ToNative(source)).canonicalFilePath() ==
        QFileInfo(PathMap::ToNative(dest)).canonicalFilePath())
        return; // one of them is a link to the other
    CopyFileWithProgress(source, dest);
    UniDeleteFile(source);
}

bool UniCopyFile(const QString &source, const QString &dest, bool failIfExists)
{
    if (failIfExists && PathExists(dest))
        return false;
    try {
        CopyFileWithProgress(source, dest);
        return true;
    } catch (const CVException &) {
        return false;
    }
}

bool TCVPathCopy::Execute(const QString &source, const QString &target)
{
    if (source.isEmpty() || target.isEmpty())
        return false;
    const QString from = StripTrailingDelimiters(source);
    const QString to = StripTrailingDelimiters(target);

    struct File {
        QString name; // relative
        qint64 size;
    };
    std::vector<File> files;
    qint64 total = 0;
    QStringList names;
    FindFilesToList(names, from, u"*.*"_s, false, true, true);
    for (const QString &name : names) {
        const bool excluded = std::any_of(ExcludedFolders.begin(), ExcludedFolders.end(), [&](const QString &folder) {
            QString rest = name;
            return !folder.isEmpty() && StripBaseDirectory(folder, rest);
        });
        if (excluded)
            continue;
        files.push_back({name, QueryFileSize(from + '\\' + name)});
        total += files.back().size;
    }

    const qint64 divisor = total / std::numeric_limits<int>::max() + 1;
    const int max = int(total / divisor);
    const auto report = [&](int position) {
        if (ProgressBar)
            ProgressBar->SetPosition(position);
        else if (OnCopyProgress)
            OnCopyProgress(position, max);
    };
    const auto restore = qScopeGuard([&] {
        UserInteraction::Current().ShowMinimizedTitle({});
        if (ProgressBar)
            ProgressBar->SetBarVisible(false);
    });
    if (ProgressBar) {
        ProgressBar->SetMax(max);
        ProgressBar->SetBarVisible(true);
    }
    report(0);

    bool allCopied = true;
    qint64 done = 0;
    for (const File &file : files) {
        done += file.size;
        report(int(done / divisor));
        UserInteraction::Current().ShowMinimizedTitle(Caption + ' ' + PercentText(done, total));
        try {
            const QString sourceFile = from + '\\' + file.name;
            const QString targetFile = to + '\\' + file.name;
            if (!OnlyNewer || SourceIsNewer(targetFile, sourceFile))
                CopyFileWithProgress(sourceFile, targetFile);
        } catch (const std::exception &e) {
            allCopied = false;
            if (OnFileError)
                OnFileError(GetExceptionTextW(e));
        }
        if (ProgressBar ? ProgressBar->GetAborted() : (AppLoop::ProcessMessages(), false))
            Cancel = true;
        if (Cancel)
            return false;
    }
    return allCopied;
}

bool TCVPathCopy::CopyTree(const QString &source, const QString &target, ProgressDisplay *progressBar)
{
    return CopyTreeExcluding(source, target, {}, progressBar);
}

bool TCVPathCopy::CopyTreeExcluding(const QString &source, const QString &target, const QStringList &excludedFolders,
                                    ProgressDisplay *progressBar)
{
    TCVPathCopy copy;
    copy.ExcludedFolders = excludedFolders;
    copy.ProgressBar = progressBar;
    return copy.Execute(source, target);
}
