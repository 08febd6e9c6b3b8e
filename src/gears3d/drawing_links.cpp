/*
 * Reads the hotspots of a drawing into a list: for gear formats through a view without a parent,
 * for others from beside the file. Printing goes on to RenderDrawingToPicture.
 */
#include "gears3d/drawing_links.h"

#include "gears3d/gear_factory.h"

#include "base/file_system.h"
#include "base/system_environment.h"

bool ReadDrawingHotspots(const QString &fileName, THotSpotLinksArray &links, const DrawingJob &job)
{
    links.Clear();
    const QString ext = GetFileExtWithoutDot(fileName);
    if (!IsGearFileExt(ext)) {
        ReadHotspotsBeside(fileName, links);
        return true;
    }
    const std::unique_ptr<TCVImageView> view(GetGearClass(ext)(nullptr));
    // Set before LoadHotspots, which chooses the parts by it.
    view->LinkSource = job.linkSource;
    view->CopyParams(job.params);
    view->LoadFromFile(fileName);
    if (!view->IsImageLoaded())
        return false;
    view->LoadHotspots(links);
    return true;
}

void RenderDrawingForPrint(const QString &fileName, const QString &outFile, QSize &size, const DrawingJob &)
{
    RenderDrawingToPicture(fileName, outFile, size);
}
