/*
 * Checks loading, saving and changing of raster pictures. Drawing() supplies a picture in which
 * misplaced pixels show, and the tests send it through files, turns, scaling or cropping and
 * compare the outcome with Qt's own result or with computed values. FromBytes() loads from memory
 * and returns the picture even after a failure, so that the tests on damaged data can ask for its
 * error text or whether it has an image.
 */
#include "imaging/raster_image.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>
#include <tiffio.h>

namespace
{
// A drawing with a frame, a diagonal and a filled corner, so that turned or mirrored pixels show.
QImage Drawing(const QSize &size, QImage::Format format)
{
    // Painted in RGB32 and converted at the end, because QPainter cannot paint on indexed images.
    // Apart from the red corner of the RGB32 drawing there is only black and white, so the
    // conversion to fewer colors loses nothing.
    QImage image(size, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    // The outline is drawn one pixel beyond the given width and height, so without the - 1 its
    // right and bottom sides would fall outside.
    painter.drawRect(0, 0, size.width() - 1, size.height() - 1);
    painter.drawLine(0, 0, size.width(), size.height());
    painter.fillRect(0, 0, size.width() / 4, size.height() / 3, format == QImage::Format_RGB32 ? Qt::red : Qt::black);
    painter.end();
    return image.convertToFormat(format, Qt::ThresholdDither);
}

QByteArray ReadBytes(const QString &fileName)
{
    QFile file(fileName);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    return file.readAll();
}

RasterImage FromBytes(QByteArray data)
{
    QBuffer stream(&data);
    stream.open(QIODevice::ReadOnly);
    RasterImage raster;
    raster.LoadImageFromStream(stream);
    return raster;
}

QImage Rgb(const RasterImage &raster)
{
    // Images of different formats compare as unequal even if they look the same, so both sides are
    // brought to one format first.
    return raster.Image().convertToFormat(QImage::Format_RGB32);
}
} // namespace

TEST(RasterImage, FilesKeepPixelsTypeAndResolution)
{
    const QTemporaryDir folder;
    // The name has no extension, so the type has to be found in the content.
    const QString file = folder.filePath(u"picture"_s);
    const struct {
        int format;
        const char *typeName;
        int fileType;
    } formats[] = {{efBmp, "BMP", ptBmp},   {efPcx, "PCX", ptPcx},           {efPng, "PNG", ptPng},
                   {efTiff, "TIF", ptTiff}, {efTiffPackBits, "TIF", ptTiff}, {efTiffGroup4, "TIF", ptTiff}};
    for (const QImage::Format pixels :
         {QImage::Format_Mono, QImage::Format_Grayscale8, QImage::Format_Indexed8, QImage::Format_RGB32})
        for (const auto &format : formats) {
            SCOPED_TRACE(testing::Message() << format.typeName << ' ' << format.format << " of format " << pixels);
            // 101 pixels are no multiple of 8: at 1 bit each a row ends 5 bits into its 13th byte,
            // which shows errors in the padding of rows. Group 4 is made for two levels, yet grey
            // and color drawings must come back unchanged from that setting too.
            RasterImage raster(Drawing({101, 67}, pixels));
            raster.SetDpiX(300);
            raster.SetDpiY(300);
            raster.SetExportFormat(format.format);
            raster.ExportImage(file);

            RasterImage read;
            ASSERT_TRUE(read.LoadFromFile(file)) << read.GetLastErrorText().toStdString();
            EXPECT_EQ(read.GetColorDepth(), raster.GetColorDepth());
            EXPECT_EQ(Rgb(read), Rgb(raster));
            // BMP and PNG store whole pixels per metre: 300 dpi becomes 11811, which is 299.9994
            // dpi when read. The value must therefore be rounded, not cut off.
            EXPECT_EQ(read.GetDpiX(), 300);
            EXPECT_EQ(read.GetFileType(), format.fileType);
            EXPECT_EQ(read.GetFileTypeName(), QString::fromLatin1(format.typeName));
            // Written again in the same way.
            const int options = read.GetExportOptions();
            // No export format is set on this object, so it has to write with what it learnt from
            // the file.
            read.ExportImage(file);
            ASSERT_TRUE(read.LoadFromFile(file));
            EXPECT_EQ(read.GetFileType(), format.fileType);
            EXPECT_EQ(read.GetExportOptions(), options);
        }
}

TEST(RasterImage, TransparentPixelsBecomeWhite)
{
    QImage image(2, 1, QImage::Format_ARGB32);
    image.setPixel(0, 0, qRgba(255, 0, 0, 255));
    // The color below the alpha is black, so merely dropping the alpha would give a black pixel
    // instead of a white one.
    image.setPixel(1, 0, qRgba(0, 0, 0, 0));
    const RasterImage raster(image);
    EXPECT_EQ(raster.Image().pixel(0, 0), qRgb(255, 0, 0));
    EXPECT_EQ(raster.Image().pixel(1, 0), qRgb(255, 255, 255));
    EXPECT_EQ(raster.GetColorDepth(), 24);
}

TEST(RasterImage, ReadsTiledAndBigEndianTiff)
{
    const QTemporaryDir folder;
    const QByteArray file = folder.filePath(u"a.tif"_s).toLocal8Bit();
    const QImage drawing = Drawing({150, 70}, QImage::Format_Mono);
    // In libtiff the b does not stand for binary but asks for big-endian byte order.
    TIFF *tiff = TIFFOpen(file.constData(), "wb");
    for (const auto &[tag, value] : {std::pair(TIFFTAG_IMAGEWIDTH, 150),
                                     {TIFFTAG_IMAGELENGTH, 70},
                                     {TIFFTAG_TILEWIDTH, 64},
                                     {TIFFTAG_TILELENGTH, 32},
                                     {TIFFTAG_BITSPERSAMPLE, 1},
                                     {TIFFTAG_SAMPLESPERPIXEL, 1},
                                     {TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX4},
                                     {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK}})
        TIFFSetField(tiff, tag, value);
    // Three by three tiles cover the picture. Those at the right begin at x = 128 and hold 22
    // columns of it, those at the bottom begin at y = 64 and hold 6 rows; copy() fills up the
    // remainder. A row of 64 bits is 8 bytes in QImage as in the tile, so the bits can be passed
    // on without repacking.
    for (int y = 0; y < 70; y += 32)
        for (int x = 0; x < 150; x += 64) {
            QImage tile = drawing.copy(x, y, 64, 32);
            // The file declares 0 as black, while a mono QImage may have white as its color 0.
            if (tile.color(0) == 0xffffffff)
                tile.invertPixels();
            TIFFWriteTile(tiff, tile.bits(), x, y, 0, 0);
        }
    // Closing writes the directory, without which the file could not be loaded below.
    TIFFClose(tiff);

    RasterImage raster;
    ASSERT_TRUE(raster.LoadFromFile(QString::fromLocal8Bit(file)));
    EXPECT_EQ(raster.GetColorDepth(), 1);
    // The same number that DetectPictureFormat reports as the compression of a Group 4 TIFF.
    EXPECT_EQ(raster.GetExportOptions(), 160);
    EXPECT_EQ(Rgb(raster), drawing.convertToFormat(QImage::Format_RGB32));
}

// Whatever a file holds, it is read or refused; a sanitizer build of this test finds more than crashes.
TEST(RasterImage, DamagedFilesAreRefused)
{
    EXPECT_EQ(FromBytes("no picture").GetLastErrorText(), u"Fehler beim Laden: (2)"_s);
    // Starts with a picture to show that a failed load drops the old one, unlike PngPicture, which
    // keeps its pixels.
    RasterImage missing(Drawing({10, 10}, QImage::Format_RGB32));
    EXPECT_FALSE(missing.LoadFromFile(u"Z:\\missing.tif"_s));
    EXPECT_FALSE(missing.HasImage());
    // A PCX header that promises 65535 x 65536 pixels of 24 bits.
    QByteArray huge(200, '\0');
    // The last column is 0xfffe and the last row 0xffff, both counted from 0. With three planes
    // that makes 65535 * 65536 * 3 = 12,884,705,280 bytes, a product that does not fit into 32
    // bits.
    huge.replace(0, 12, QByteArray("\x0a\x05\x01\x08\0\0\0\0\xfe\xff\xff\xff", 12));
    huge.replace(65, 3, QByteArray("\x03\xff\xff", 3));
    EXPECT_EQ(FromBytes(huge).GetLastErrorText(), u"Nicht genügend Speicher verfügbar (8)"_s);

    const QTemporaryDir folder;
    const QString file = folder.filePath(u"picture"_s);
    // The fixed seed gives the same damage in each run, so a failure can be repeated.
    QRandomGenerator random(1);
    for (const int format : {efBmp, efJpeg, efPcx, efPng, efTiff, efTiffPackBits, efTiffGroup4})
        for (const QImage::Format pixels : {QImage::Format_Mono, QImage::Format_Indexed8, QImage::Format_RGB32}) {
            RasterImage raster(Drawing({40, 30}, pixels));
            raster.SetExportFormat(format);
            raster.ExportImage(file);
            const QByteArray good = ReadBytes(file);
            for (int i = 0; i < 100; i++) {
                QByteArray bad = good;
                // Odd rounds change bytes among the first 200, where the headers are; even rounds
                // change them anywhere in the file.
                for (int changes = 0; changes < 3; changes++)
                    bad[random.bounded(int(std::min<qsizetype>(bad.size(), i % 2 ? 200 : bad.size())))] =
                        char(random.bounded(256));
                // Every fourth round also cuts the file, by at least one byte and possibly down to
                // nothing.
                if (i % 4 == 0)
                    bad.truncate(random.bounded(int(bad.size())));
                const RasterImage read = FromBytes(bad);
                // Either there is a picture or an error text, never both and never neither.
                EXPECT_EQ(read.HasImage(), read.GetLastErrorText().isEmpty());
            }
        }
}

// A few bytes must not cost gigabytes of memory.
TEST(RasterImage, SizesThatTheDataCannotFillAreRefused)
{
    const QByteArray side = "\x80\x3e"_ba; // 16,000
    // Both heads promise 16,000 x 16,000 pixels. At the bitmap's 32 bits that is 1,024,000,000
    // bytes, but only 16 bytes of pixels follow its 54 bytes of headers.
    const QByteArray files[] = {
        "GIF89a"_ba + side + side + "\x80\0\0\0\0\0\xff\xff\xff,\0\0\0\0"_ba + side + side + "\0\x02\x02\x4c\x01\0;"_ba,
        "BM\x46\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0"_ba + side + "\0\0"_ba + side + "\0\0\x01\0\x20\0"_ba +
            QByteArray(40, '\0'),
    };
    for (const QByteArray &file : files)
        EXPECT_FALSE(FromBytes(file).HasImage()) << file.left(3).constData();
}

TEST(RasterImage, TheMissingEndOfAFileShowsNothingElse)
{
    QImage white({100, 100}, QImage::Format_RGB32);
    white.fill(Qt::white);
    QBuffer file;
    white.save(&file, "bmp");
    const RasterImage whole = FromBytes(file.data());
    FromBytes(file.data());                                      // leaves its pixels in memory
    // A row takes 300 bytes at 24 bits per pixel, so 5000 bytes hold the 54 bytes of headers and
    // 16 whole rows, 99 up to 84. Row 50 is missing and must be black; white there would be left
    // over from the picture loaded before.
    const RasterImage part = FromBytes(file.data().first(5000)); // its last rows stand first
    EXPECT_EQ(part.Image().pixel(50, 99), whole.Image().pixel(50, 99));
    EXPECT_EQ(part.Image().pixel(50, 50), 0xFF000000);

    // Some bitmaps begin with the top row, and say so by a height below 0.
    qToLittleEndian(qint32(-100), file.buffer().data() + 22);
    EXPECT_EQ(FromBytes(file.data()).Image().size(), white.size());
    // With the top row first, it is row 0 that survives the cut.
    EXPECT_EQ(FromBytes(file.data().first(5000)).Image().pixel(50, 0), whole.Image().pixel(50, 0));
}

TEST(RasterImage, Turns)
{
    for (const QImage::Format pixels : {QImage::Format_Mono, QImage::Format_RGB32}) {
        const RasterImage original(Drawing({101, 67}, pixels));
        RasterImage raster = original;
        raster.SetDpiX(200);
        raster.Rotate(90);
        EXPECT_EQ(raster.GetDpiX(), 200);
        EXPECT_EQ(Rgb(raster), Rgb(original).transformed(QTransform().rotate(90)));
        raster.Rotate(-90);
        EXPECT_EQ(Rgb(raster), Rgb(original));
        // The turns add up on the same object: -90 has undone the 90, and 540 is a full turn plus
        // 180, which undoes this one.
        raster.Rotate(180);
        EXPECT_EQ(Rgb(raster), Rgb(original).mirrored(true, true));
        raster.Rotate(540);
        EXPECT_EQ(Rgb(raster), Rgb(original));
        raster.Rotate(45);
        // After 45 degrees the corner lies outside the drawing and has to be filled with white, in
        // a mono picture as well.
        EXPECT_EQ(raster.Image().pixel(0, 0), 0xffffffff);
    }
}

TEST(RasterImage, DrawingsShrinkIntoGreys)
{
    RasterImage raster(Drawing({1000, 700}, QImage::Format_Mono));
    // Taken before Resample changes the picture. Depth 1 has no greys, so the shrunken picture
    // needs 8 bits to hold the averages.
    const QImage expected = Rgb(raster).scaled(333, 200, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    raster.Resample(333, 200);
    ASSERT_EQ(raster.Image().size(), expected.size());
    EXPECT_EQ(raster.GetColorDepth(), 8);
    int difference = 0;
    for (int y = 0; y < 200; y++)
        for (int x = 0; x < 333; x++)
            difference = std::max(difference, std::abs(qRed(raster.Image().pixel(x, y)) - qRed(expected.pixel(x, y))));
    EXPECT_LE(difference, 8);

    // A part in the size of a view, enlarged without smoothing.
    const RasterImage drawing(Drawing({100, 100}, QImage::Format_RGB32));
    // The red corner ends at x = 24, within this part, so shifted or blended pixels would show.
    // Each pixel becomes a block of 4 x 4.
    const QImage part = drawing.Scaled({20, 20, 10, 10}, {40, 40});
    EXPECT_EQ(part, drawing.Image().copy(20, 20, 10, 10).scaled(40, 40));
}

TEST(RasterImage, CroppingAdaptsTheResolution)
{
    RasterImage raster(Drawing({200, 100}, QImage::Format_RGB32));
    raster.SetDpiX(300);
    // 100 + 101 = 201 exceeds the width of 200, so nothing is cut; a width of 100 just fits.
    raster.Crop({100, 10, 101, 50});
    EXPECT_EQ(raster.GetImageWidth(), 200) << "the rectangle is not within the picture";
    raster.Crop({100, 10, 100, 50});
    EXPECT_EQ(raster.Image().size(), QSize(100, 50));
    // Half the width at half the resolution keeps the printed size: 200 / 300 and 100 / 150 are
    // both two thirds of an inch.
    EXPECT_EQ(raster.GetDpiX(), 150);
    EXPECT_EQ(raster.GetDpiY(), 150);
}

TEST(RasterImage, SavesForPrinting)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"print.tif"_s);
    RasterImage raster(Drawing({400, 300}, QImage::Format_Mono));
    raster.SetDpiX(2400);
    raster.SaveImageToFile(file, 1000);
    RasterImage saved;
    ASSERT_TRUE(saved.LoadFromFile(file));
    EXPECT_EQ(saved.GetExportOptions(), 160);
    EXPECT_EQ(saved.GetDpiX(), 300);

    raster.SaveImageToFile(file, 100);
    ASSERT_TRUE(saved.LoadFromFile(file));
    // Brought from 2400 to 300 dpi: 400 * 300 / 2400 = 50, and 300 * 300 / 2400 = 37.5, which is
    // cut to 37.
    EXPECT_EQ(saved.Image().size(), QSize(50, 37));
}
