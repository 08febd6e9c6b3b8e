#include "imaging/codecs.h"

#include "base/translation.h"
#include "imaging/raster_formats.h"

#include <QBuffer>
#include <QImageReader>
#include <QImageWriter>

// A drawing of 1.1 x 0.8 m in colour, scanned at 300 dpi, needs half of it.
constexpr int MaxMegaBytes = 1024;

PictureTooLargeError::PictureTooLargeError() : CVException(TranslateText(u"!!Nicht genügend Speicher verfügbar"_s)) {}

static void CheckSize(qint64 width, qint64 height, int bitsPerPixel)
{
    if (width > 0 && height > (qint64(MaxMegaBytes) << 23) / bitsPerPixel / width)
        throw PictureTooLargeError();
}

QImage NewImage(qint64 width, qint64 height, QImage::Format format)
{
    if (width < 1 || height < 1 || width > INT_MAX || height > INT_MAX)
        throw CVException(TranslateText(u"!!Fehler beim Laden des Bildes"_s));
    CheckSize(width, height, QImage::toPixelFormat(format).bitsPerPixel());
    QImage image(int(width), int(height), format);
    if (image.isNull())
        throw PictureTooLargeError();
    return image;
}

QByteArray ReadPictureData(QIODevice &stream)
{
    if (stream.size() > qint64(MaxMegaBytes) << 20)
        throw PictureTooLargeError();
    return stream.readAll();
}

// No format puts more pixels into a byte than PNG: 1032 bytes of 8 pixels.
constexpr qint64 MaxPixelsPerByte = 8256;

QImage DecodeWithQt(const QByteArray &data, int type, bool upright)
{
    QImageReader::setAllocationLimit(MaxMegaBytes);
    QBuffer buffer;
    buffer.setData(data);
    QImageReader reader(&buffer, FindRasterFormat(type)->qtName);
    reader.setAutoTransform(upright);
    const QSize claimed = reader.size();
    const QSize size(claimed.width(), qAbs(claimed.height())); // less than 0 in bitmaps that begin with the top row
    const QImage::Format format = reader.imageFormat();
    if (format == QImage::Format_Invalid)
        CheckSize(size.width(), size.height(), 32);
    // Memory is taken for what a file claims to hold, before anybody sees that the rest is missing.
    const bool isPossible = qint64(size.width()) * size.height() <= data.size() * MaxPixelsPerByte;
    QImage image;
    if (isPossible && format != QImage::Format_Invalid) {
        // Else Qt takes large black and white pictures for too large, and missing ends show what was in memory before.
        image = NewImage(size.width(), size.height(), format);
        image.fill(0);
    }
    if (!isPossible || !reader.read(&image))
        image = {};
    // Icons hold one drawing in several sizes.
    while (type == ptIcon && reader.jumpToNextImage()) {
        const QImage other = reader.read();
        if (other.width() > image.width())
            image = other;
    }
    if (image.isNull())
        throw CVException(TranslateText(u"!!Fehler beim Laden des Bildes"_s));
    return image;
}

QByteArray EncodeWithQt(const QImage &image, int type)
{
    QBuffer buffer;
    QImageWriter writer(&buffer, FindRasterFormat(type)->qtName);
    // The usual 75 blurs the thin lines of drawings.
    if (type == ptJpeg)
        writer.setQuality(90);
    if (!writer.write(image))
        throw CVException(writer.errorString());
    return buffer.data();
}
