#pragma once

#include "base/exceptions.h"
#include "imaging/picture_format.h"
#include "imaging/png_picture.h"

// Readers and writers of single file formats, for this folder only. All raise CVException for damaged data.

// For pictures, and claims of damaged files, that are larger than a program may handle.
class PictureTooLargeError : public CVException
{
public:
    PictureTooLargeError();
};

// With pixels that are not set yet.
QImage NewImage(qint64 width, qint64 height, QImage::Format format);

// The rest of a stream. Raises for one that cannot be a picture because of its size.
QByteArray ReadPictureData(QIODevice &stream);

// All types but TIFF and PCX; an icon file gives its largest picture. Upright: as the camera was held (EXIF).
QImage DecodeWithQt(const QByteArray &data, int type, bool upright = false);
QByteArray EncodeWithQt(const QImage &image, int type);

QImage DecodeTiff(const QByteArray &data);
// Compression as for RasterImage::GetExportOptions. The image is Mono, Grayscale8, Indexed8 or RGB32.
QByteArray EncodeTiff(const QImage &image, int compression);

QImage DecodePcx(const QByteArray &data);
QByteArray EncodePcx(const QImage &image);

// Of the first frame.
std::optional<QRgb> GifTransparentColor(const QByteArray &data);
// Every frame gets the colour of its first pixel as the transparent one, or none. Pixels and timing stay.
QByteArray GifWithTransparency(const QByteArray &data, bool transparent);
QByteArray EncodeGif(const BitmapPicture &bitmap);

// Whether a PNG has transparency, and of which kind, stands before its pixels.
struct PngHeader {
    int bitDepth = 0;
    int colorType = 0;
    QByteArray transparency; // of the palette's entries, or the transparent colour
    bool IsTransparent() const { return colorType >= COLOR_GRAYSCALEALPHA || !transparency.isEmpty(); }
};
PngHeader ReadPngHeader(QIODevice &stream);
