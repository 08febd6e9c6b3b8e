#pragma once

#include "drawings/drawing_view.h"

// What the rest of the program needs of a drawing without showing it.

struct DrawingJob {
    TLinkSource linkSource; // for 3D models
    TMapStrToStr params;    // settings of their viewer, such as passwords
    bool useWorker = false; // in a program of its own, where that is installed
};

// Replaces the table. For pictures the hotspots come from the ".sen" file beside them, for other drawings from the
// drawing itself. False when the drawing could not be loaded or its viewer is missing: then nothing is known about its
// hotspots.
bool ReadDrawingHotspots(const QString &fileName, THotSpotLinksArray &links, const DrawingJob &job = {});

// See RenderDrawingToPicture. Without a picture there is no file afterwards.
void RenderDrawingForPrint(const QString &fileName, const QString &outFile, QSize &size, const DrawingJob &job = {});
