#pragma once

#include "imaging/codecs.h"

// A kind of picture file. A new one needs a number in PictureType and a row in the table: it can then be shown,
// imported and printed.
struct RasterFormat {
    PictureType type;
    QLatin1StringView name;
    QLatin1StringView extension;
    std::vector<QByteArrayView> marks; // one of them begins the file; '?' stands for any byte
    // Upright: as the camera was held (EXIF).
    QImage (*read)(const QByteArray &data, bool upright);
    // Options as for RasterImage::GetExportOptions.
    QByteArray (*write)(const QImage &image, int options);
    const char *qtName = nullptr; // where Qt reads or writes it
};

// TIFF for what is not recognised.
const RasterFormat &RasterFormatOfStart(QByteArrayView start);
// Null for other types.
const RasterFormat *FindRasterFormat(int type);
