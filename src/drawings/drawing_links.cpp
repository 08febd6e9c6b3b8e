/*
 * Reads the hotspots of a drawing and renders it for print without showing it. Both jobs go to the
 * ImageWorker if wanted; wrUnusable means that the work is done in this process instead, while
 * wrFailed is final and not tried again.
 */
#include "drawings/drawing_links.h"

#include "drawings/gear_factory.h"
#include "drawings/image_worker.h"
#include "drawings/xvl_converter.h"

#include "base/file_system.h"
#include "base/file_types.h"

namespace
{
bool ReadHotspotsThroughView(const QString &fileName, THotSpotLinksArray &links, const DrawingJob &job)
{
    const std::unique_ptr<TCVImageView> view(GetGearClass(GetFileExtWithoutDot(fileName))(nullptr));
    view->LinkSource = job.linkSource;
    view->CopyParams(job.params);
    view->LoadFromFile(fileName);
    if (!view->IsImageLoaded())
        return false;
    view->LoadHotspots(links);
    return true;
}
} // namespace

bool ReadDrawingHotspots(const QString &fileName, THotSpotLinksArray &links, const DrawingJob &job)
{
    // Cleared first, so that no hotspots of an earlier drawing remain after a failure.
    links.Clear();
    const QString ext = GetFileExtWithoutDot(fileName);
    if (!IsGearFileExt(ext)) {
        ReadHotspotsBeside(fileName, links);
        return true;
    }
    QString readable = fileName;
    // Deletes the converted copy on every way out, but never the caller's file.
    const auto deleteCopy = qScopeGuard([&] {
        if (readable != fileName)
            UniDeleteFile(readable);
    });
    if (IsXvlFileExt(ext) && IsExistingFile(fileName)) {
        readable = MakeConvertedXvlCopy(fileName, job.params);
        // Without a converted copy the original is tried; it may be readable as it is.
        if (readable.isEmpty())
            readable = fileName;
    }
    const WorkerResult result =
        job.useWorker ? ImageWorker::Instance().CreateAndReadHotspotFile(readable, links, job.linkSource, job.params)
                      : wrUnusable;
    return result == wrUnusable ? ReadHotspotsThroughView(readable, links, job) : result == wrDone;
}

// The worker gets no passwords with its orders for pictures.
static bool NeedsPassword(const QString &ext, const TMapStrToStr &params)
{
    // Either a file password or a user name is enough to keep the drawing from the worker.
    const QStringList access = {params.GetValueDef(u"FilePassword"_s), params.GetValueDef(u"AccessControlUser"_s)};
    return IsXvlFileExt(ext) && !access.join(QString()).isEmpty();
}

void RenderDrawingForPrint(const QString &fileName, const QString &outFile, QSize &size, const DrawingJob &job)
{
    const QString ext = GetFileExtWithoutDot(fileName);
    const WorkerResult result = job.useWorker && IsGearFileExt(ext) && !NeedsPassword(ext, job.params)
                                    ? ImageWorker::Instance().RenderWithWorker(fileName, outFile, size)
                                    : wrUnusable;
    // After wrFailed the file is deleted, since callers take an existing file for a finished
    // picture.
    if (result == wrUnusable)
        RenderDrawingToPicture(fileName, outFile, size, job.params);
    else if (result == wrFailed)
        UniDeleteFile(outFile);
}
