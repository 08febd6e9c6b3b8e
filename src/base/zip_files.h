#pragma once

#include "base/run_report.h"

// Packing and unpacking of whole archives.

// Packs files, given as names or as masks such as "C:\Docs\*.pdf", into a new archive. With a base folder the archive
// keeps their paths below it, and relative names start there; without one it has the bare names. False when an old
// archive cannot be deleted or packing failed, with the reason as a message.
bool ZipFilesWithProgress(const QStringList &files, const QString &baseDir, const QString &zipName,
                          RunReport &report = RunReport::None());

// Unpacks over existing files. True when every file was unpacked, false for an archive without files. A damaged
// archive, or one with names that lead out of the folder, raises CVException.
bool UnzipAllWithProgress(const QString &zipName, const QString &destDir, RunReport &report = RunReport::None());
// The same for one entry; false when the archive does not have it.
bool UnzipFile(const QString &zipName, const QString &destDir, const QString &fileName);
