/*
 * Fills the table of functions through which the drawing pool reads hotspots from drawing files
 * and imports them. Both functions work on the database they are given, and the reading takes its
 * link source and security settings from the configuration of that database.
 */
#include "catalog/forms/drawing_services.h"

#include "base/file_system.h"
#include "catalog/drawing_pool.h"
#include "drawings/drawing_import.h"
#include "drawings/drawing_links.h"

namespace
{
// Larger drawings need more memory than the program has beside its database.
constexpr qint64 LargestOwnDrawing = 1 << 20;

bool ReadHotspotsOf(TVakDbs &database, const QString &fileName, T2DStringArray &links)
{
    DrawingJob job;
    LoadLinkSourceSettings(database.GetConfig(), job.linkSource);
    LoadXvlSecurityParams(database.GetConfig(), job.params);
    // A file of exactly 1 << 20 = 1048576 bytes is still read without the worker; one byte more
    // needs it.
    job.useWorker = QueryFileSize(fileName) > LargestOwnDrawing;
    THotSpotLinksArray found;
    const bool read = ReadDrawingHotspots(fileName, found, job);
    // The caller's list is replaced even when the reading failed, so only the result tells whether
    // it counts.
    links = found;
    return read;
}

bool ImportIntoPool(TVakDbs &database, const QString &fileName, const VersionedKey &image, const QString &language,
                    const QString &usage, QStringList &messages)
{
    return ImportDrawingFile(database, image, fileName, messages, {.usage = usage, .language = language});
}
} // namespace

void InstallDrawingServices()
{
    GetDrawingServices() = {.readHotspots = ReadHotspotsOf, .importFile = ImportIntoPool};
}
