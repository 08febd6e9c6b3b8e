#pragma once

#include "base/file_system.h"

class ProgressDisplay;

// Gets the position and its maximum in units of 1000 bytes, after every block and once at the start.
using FileProgress = std::function<void(int position, int max)>;

// Copies a file with its date; a folder as dest gets the source's name, missing folders are made. An existing target
// keeps its old content until the new one is complete; a read-only one is replaced only with clearReadOnly. Raises
// EFOpenError, EFCreateError or EStreamError.
void CopyFileWithOptions(const QString &source, const QString &dest, bool clearReadOnly,
                         const FileProgress &progress = {});
inline void CopyFileWithProgress(const QString &source, const QString &dest, const FileProgress &progress = {})
{
    CopyFileWithOptions(source, dest, false, progress);
}
// Renames, or copies and deletes where that is not possible. A missing source does nothing.
void MoveFileByCopy(const QString &source, const QString &dest);
bool UniCopyFile(const QString &source, const QString &dest, bool failIfExists);

// Copies a folder with everything below it. One file's failure is reported and the run goes on.
class TCVPathCopy
{
public:
    // Goes before the percentage that the task bar shows while the program is minimised.
    QString Caption;
    ProgressDisplay *ProgressBar = nullptr; // not owned
    // Used when there is no progress bar. Setting Cancel stops after the current file.
    std::function<void(int position, int max)> OnCopyProgress;
    std::function<void(const QString &message)> OnFileError;
    bool Cancel = false;
    bool OnlyNewer = false;
    // Relative to the source folder; names of files work as well.
    QStringList ExcludedFolders;

    // False unless every file was copied.
    bool Execute(const QString &source, const QString &target);

    static bool CopyTree(const QString &source, const QString &target, ProgressDisplay *progressBar = nullptr);
    static bool CopyTreeExcluding(const QString &source, const QString &target, const QStringList &excludedFolders,
                                  ProgressDisplay *progressBar = nullptr);
};

inline bool CopyDirectoryTree(const QString &source, const QString &target)
{
    return TCVPathCopy::CopyTree(source, target);
}
