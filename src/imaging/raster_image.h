#pragma once

#include "imaging/picture_format.h"

#include <QImage>
#include <QRect>

// How RasterImage writes its picture; the numbers are stored.
enum ExportFormat {
    efBmp = 2,
    efJpeg = 21,
    efPcx = 31,
    efPng = 33,
    efTiff = 40,
    efTiffPackBits = 65576,
    efTiffGroup4 = 262184, // for pictures of 1 bit a pixel
};

// A drawing or photograph as it is shown, printed and stored: 1, 8 or 24 bits a pixel with a resolution and without
// transparency; transparent pixels become white. Reads BMP, TIFF, GIF, PCX, JPEG, PNG and icons, the first page or
// frame of each, and remembers how the file was stored, so that ExportImage writes it the same way. Copies are cheap.
class RasterImage
{
public:
    RasterImage() = default;
    explicit RasterImage(QImage image) { SetImage(std::move(image)); }

    // False for a missing, damaged or too large file. Then there is no picture, and GetLastErrorText tells why.
    // Upright: turned as the camera was held, for files that are written anew and lose that mark (EXIF).
    bool LoadFromFile(const QString &fileName, bool upright = false);
    bool LoadImageFromStream(QIODevice &stream);
    // Translated; empty after a success.
    QString GetLastErrorText() const;

    bool HasImage() const { return !m_image.isNull(); }
    const QImage &Image() const { return m_image; }
    void SetImage(QImage image);
    int GetImageWidth() const { return m_image.width(); }
    int GetImageHeight() const { return m_image.height(); }
    int GetColorDepth() const; // 1, 8 or 24; 1 without a picture

    // Dots per inch, 96 when the file tells none.
    int GetDpiX() const;
    int GetDpiY() const;
    void SetDpiX(int dpi);
    void SetDpiY(int dpi);
    // 300 dpi for a picture whose resolution cannot be meant.
    void EnsurePrintResolution();

    // Smooths when a side gets smaller.
    void Resample(int width, int height);
    // A part of the picture in the given size, for showing it. Smooths when it gets smaller, 1-bit drawings into greys.
    QImage Scaled(const QRect &part, const QSize &size) const;
    // A rectangle that is empty or not within the picture changes nothing. The resolution changes so that the part
    // takes the space of the whole.
    void Crop(const QRect &rect);
    // Clockwise. Corners that open become white.
    void Rotate(double degrees);
    void ConvertColorDepth(int bits);

    // The type and its option, as the file had them or as SetExportFormat has set them.
    int GetFileType() const { return m_fileType; }
    int GetExportOptions() const { return m_exportOptions; }
    QString GetFileTypeName() const { return FileTypeName(m_fileType); }
    void SetExportFormat(int code); // others than those of ExportFormat change nothing
    // Raises CVException when the picture cannot be written; a file that was there is then still whole.
    void ExportImage(const QString &fileName) const;
    // For printing: as TIFF, halved until both sides are below maxSize.
    void SaveImageToFile(const QString &fileName, int maxSize) const;

private:
    bool Load(QIODevice &stream, bool upright);
    void Replace(QImage image);

    QImage m_image; // Mono, Grayscale8, Indexed8 or RGB32
    int m_fileType = ptTiff;
    int m_exportOptions = 0;
    int m_lastImportResult = 0;
};
