#pragma once

#include "base/exceptions_streams.h"

class ProgressDisplay;

// Packing and unpacking of whole archives with a display of the progress. With a progress bar the callback is not used.

using TZipProgressCallback = std::function<void(int position, int max, const QString &text)>;
using TZipStatusCallback = std::function<void(int position, int kind, const QString &text, int max)>;

// Packs files, given as names or as masks such as "C:\Docs\*.pdf", into a new archive. With a base folder the archive
// keeps their paths below it, and relative names start there; without one it has the bare names. False when an old
// archive cannot be deleted or packing failed; the status callback then gets the reason.
bool ZipFilesWithProgress(const QStringList &files, const QString &baseDir, const QString &zipName,
                          ProgressDisplay *progressBar = nullptr, const TZipProgressCallback &progressCallback = {},
                          const TZipStatusCallback &statusCallback = {});

// Unpacks over existing files. True when every file was unpacked, false for an archive without files. A damaged
// archive, or one with names that lead out of the folder, raises CVException.
bool UnzipAllWithProgress(const QString &zipName, const QString &destDir, ProgressDisplay *progressBar = nullptr,
                          const TZipProgressCallback &progressCallback = {},
                          const TZipStatusCallback &statusCallback = {});
// The same for one entry; false when the archive does not have it.
bool UnzipFile(const QString &zipName, const QString &destDir, const QString &fileName);
