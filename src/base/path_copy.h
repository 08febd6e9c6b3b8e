#pragma once

#include "base/file_system.h"
#include "base/run_report.h"

// Makes a folder and those above it. Whoever shares the one in which it is made can go on with it. Native path; false
// when that is not possible.
bool MakeSharedFolder(const QString &path);
// That of the open catalogue. When it is missing its disk has gone, and nothing makes it anew: an empty one would be in
// the way when the disk returns. Native path; empty for none.
void SetLastingFolder(const QString &path);
// Copies a file with its date; a folder as dest gets the source's name, missing folders are made. An existing target
// keeps its old content until the new one is complete; a read-only one is replaced only with clearReadOnly. Raises
// EFOpenError, EFCreateError or EStreamError, and CVException when it is cancelled. The report gets positions in bytes.
void CopyFileWithOptions(const QString &source, const QString &dest, bool clearReadOnly,
                         RunReport &report = RunReport::None());
inline void CopyFileWithProgress(const QString &source, const QString &dest, RunReport &report = RunReport::None())
{
    CopyFileWithOptions(source, dest, false, report);
}
// Copies an open file to a native path, in place of whatever has it: links are replaced, not followed. Only a whole
// copy gets the name. Messages name the target.
void CopyAsNewFile(QFile &from, const QString &place, const QString &target, RunReport &report);
// Renames, or copies and deletes where that is not possible. A missing source does nothing.
void MoveFileByCopy(const QString &source, const QString &dest);
bool UniCopyFile(const QString &source, const QString &dest, bool failIfExists);

// Copies a folder with everything below it. One file's failure becomes a message and the run goes on.
class TCVPathCopy
{
public:
    // Goes before the percentage that the task bar shows while the program is minimised.
    QString Caption;
    bool OnlyNewer = false;
    // Relative to the source folder; names of files work as well, and masks such as "*.tmp" for files in any folder.
    QStringList ExcludedFolders;
    // Asked for each other file, by its full name.
    std::function<bool(const QString &file)> Accepts;
    std::function<void(const QString &source, const QString &target)> CopyFile =
        [](const auto &source, const auto &target) { CopyFileWithProgress(source, target); };

    // False unless every file was copied. A cancelled run ends after the current file.
    bool Execute(const QString &source, const QString &target, RunReport &report = RunReport::None());

    static bool CopyTree(const QString &source, const QString &target, RunReport &report = RunReport::None());
    static bool CopyTreeExcluding(const QString &source, const QString &target, const QStringList &excludedFolders,
                                  RunReport &report = RunReport::None());
};

inline bool CopyDirectoryTree(const QString &source, const QString &target)
{
    return TCVPathCopy::CopyTree(source, target);
}
