/*
 * Checks reading, scaling, rotating and converting picture files, above all what becomes of
 * transparency on the way. The tests write small generated pictures into a temporary folder, run a
 * conversion and read the result back to compare size, single pixels and file type. Two kinds of
 * transparency occur: a key colour, as in BitmapPicture, and an alpha channel. Failures come in
 * different forms: the loaders return false, resizing and rotating throw, and conversion and
 * import give an empty path.
 */
#include "base/exceptions.h"
#include "imaging/picture_convert.h"
#include "support/colors.h"
#include "support/picture_file.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

namespace
{
// White, with a red square in the middle.
QImage Square(const QSize &size, QRgb background = White)
{
    // The square covers the middle half of each side. At 16 x 16 that is 4 to 11, so (0, 0) is
    // background and (8, 8) is red.
    QImage image(size, QImage::Format_RGB32);
    image.fill(background);
    QPainter(&image).fillRect(size.width() / 4, size.height() / 4, size.width() / 2, size.height() / 2, QColor(Red));
    return image;
}

QByteArray Encoded(const QImage &image, const char *format)
{
    QBuffer buffer;
    EXPECT_TRUE(image.save(&buffer, format));
    return buffer.data();
}

// Two frames of 3 x 1 pixels in the colours white, red, blue, black. Only the first has a control block; there red is
// transparent. The pixels of both are blue, red, blue.
const QByteArray AnimatedGif = QByteArray::fromHex("474946383961"
                                                   "0300010091 0000"
                                                   "ffffff ff0000 0000ff 000000"
                                                   "21f90401 0a00 01 00"
                                                   "2c00000000030001 0000"
                                                   "02 02 5454 00"
                                                   "2c00000000030001 0000"
                                                   "02 02 5454 00"
                                                   "3b");

class PictureConvert : public testing::Test
{
protected:
    QImage Read(const QString &file) const
    {
        QImage image(PathMap::ToNative(file));
        EXPECT_FALSE(image.isNull()) << file.toStdString();
        // One common format, so that pixels and their alpha can be compared whatever the file type
        // was.
        return image.convertToFormat(QImage::Format_ARGB32);
    }

    StoredTempDir m_dir;
};
} // namespace

TEST_F(PictureConvert, TellsTypesAndExtensions)
{
    // The extension is misleading on purpose: the type has to come from the content.
    const QString png = m_dir.Write(u"a.dat"_s, Encoded(Square({4, 4}), "png"));
    EXPECT_TRUE(IsPngFile(png));
    EXPECT_FALSE(IsGifFile(png));
    EXPECT_EQ(RasterExtensionOfFile(png), u"png"_s);
    EXPECT_EQ(RasterExtensionOfFile(m_dir.Write(u"a.ico"_s, Encoded(Square({4, 4}), "ico"))), u"ico"_s);
    // Three letters are less than a full GIF signature, so the type stays unknown, as for a file
    // that does not exist.
    EXPECT_EQ(RasterExtensionOfFile(m_dir.Write(u"b"_s, "GIF")), QString());
    EXPECT_EQ(RasterExtensionOfFile(m_dir.Path(u"missing"_s)), QString());
}

TEST_F(PictureConvert, LoadsEveryTypeWithItsTransparency)
{
    const QImage image = Square({16, 16});
    QImage icon = image.convertToFormat(QImage::Format_ARGB32);
    // The corner is made fully transparent, so the icon has real transparency to keep.
    icon.setPixel(0, 0, 0);
    const struct {
        const char *format;
        QImage image;
        // A bmp has no transparency of its own, so the colour of its corner is taken as
        // transparent. Opaque jpeg and png files stay opaque.
        bool transparentCorner;
    } cases[] = {{"bmp", image, true}, {"jpeg", image, false}, {"png", image, false}, {"ico", icon, true}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.format);
        const QString file = m_dir.Write(u"picture"_s, Encoded(c.image, c.format));
        PngPicture png;
        ASSERT_TRUE(LoadPictureFileAsPng(file, png));
        BitmapPicture bitmap;
        ASSERT_TRUE(LoadFileIntoBitmap(file, bitmap));
        TPicture picture;
        ASSERT_TRUE(LoadPictureFile(file, picture));
        // The three ways to load a file must agree. The tolerance for red is there for jpeg, which
        // does not keep colours exactly.
        for (const QImage &read : {png.ToImage(), bitmap.ToImage(), picture.ToImage()}) {
            EXPECT_EQ(qAlpha(read.pixel(0, 0)) == 0, c.transparentCorner);
            EXPECT_NEAR(qRed(read.pixel(8, 8)), 255, 2);
            EXPECT_EQ(qAlpha(read.pixel(8, 8)), 255);
        }
    }

    // 60 bytes hold the signature and the header but not the whole pixel data, so the type is
    // recognised and decoding has to fail.
    const QString damaged = m_dir.Write(u"damaged"_s, Encoded(image, "png").left(60));
    PngPicture png;
    BitmapPicture bitmap;
    TPicture picture;
    EXPECT_FALSE(LoadPictureFileAsPng(damaged, png));
    EXPECT_FALSE(LoadFileIntoBitmap(damaged, bitmap));
    EXPECT_FALSE(LoadPictureFile(damaged, picture));
    EXPECT_FALSE(LoadFileIntoBitmap(m_dir.Path(u"missing"_s), bitmap));
    // This is no file but the name of a built-in picture, which LoadPictureFile accepts too.
    EXPECT_TRUE(LoadPictureFile(u"ImgInfo_64"_s, picture));
    EXPECT_EQ(picture.Height(), 64);
}

TEST_F(PictureConvert, GifTransparency)
{
    const QString gif = m_dir.Write(u"a.gif"_s, AnimatedGif);
    EXPECT_TRUE(IsTransparentImage(gif));
    EXPECT_EQ(GetTransparentColor(gif), Red);
    PngPicture png;
    ASSERT_TRUE(GifFileToPng(gif, png));
    EXPECT_EQ(png.Pixels().pixel(0, 0), Blue);
    EXPECT_EQ(qAlpha(png.Pixels().pixel(1, 0)), 0);

    // The first pixel's colour becomes the transparent one, in every frame; the pixels stay.
    const QString web = GifToWebGif(gif, m_dir.Path(), u"web"_s, true);
    EXPECT_EQ(web, m_dir.Path(u"web.gif"_s));
    EXPECT_EQ(GetTransparentColor(web), Blue);
    QMovie movie(m_dir.Native(u"web.gif"_s));
    // Frame 1 had no control block in the source, so it shows whether one was added there as well.
    // Blue at pixel 0 is now transparent, and red at pixel 1, transparent before, is visible.
    for (const int frame : {0, 1}) {
        ASSERT_TRUE(movie.jumpToFrame(frame));
        EXPECT_EQ(qAlpha(movie.currentImage().pixel(0, 0)), 0);
        EXPECT_EQ(movie.currentImage().pixel(1, 0), Red);
    }
    // With false at the end the copy loses its transparency.
    EXPECT_FALSE(IsTransparentImage(GifToWebGif(gif, m_dir.Path(), u"plain"_s, false)));
    // The file is cut at each possible length, from empty to one byte short. The colour found does
    // not matter, but reading must come to an end without leaving the data.
    for (int size = 0; size < AnimatedGif.size(); size++)
        GetTransparentColor(m_dir.Write(u"cut.gif"_s, AnimatedGif.left(size)));
}

TEST_F(PictureConvert, LinesOfAGifStayWhereItsBackgroundHasTheSameColor)
{
    QByteArray gif = QByteArray::fromBase64("R0lGODlhCAAIAPAAAAAAAAAAACH5BAEAAAEALAAAAAAIAAgAAAIJhI+py+0QoowFADs=");
    PngPicture png;
    ASSERT_TRUE(LoadPictureAsPng(gif, png));
    // Line and background have the same colour here, so transparency must go by the index in the
    // colour table. Going by colour would make the line vanish as well.
    EXPECT_EQ(qGray(png.ToImage().pixel(4, 4)), 0);
    EXPECT_EQ(qAlpha(png.ToImage().pixel(4, 4)), 255);
    EXPECT_EQ(qAlpha(png.ToImage().pixel(4, 7)), 0);

    // White stays white where nothing is transparent, as in icons for which that is set.
    BitmapPicture bitmap;
    // The colour table of a GIF begins at byte 13, after 6 bytes of signature and 7 of screen
    // description. Its two entries of three bytes are made white.
    ASSERT_TRUE(LoadFileIntoBitmap(m_dir.Write(u"white.gif"_s, gif.replace(13, 6, QByteArray(6, '\xff'))), bitmap));
    EXPECT_GT(qGray(bitmap.Image.pixel(4, 7)), 250);
}

TEST_F(PictureConvert, ScalingKeepsTheTransparentColor)
{
    const QRgb key = qRgb(255, 0, 255);
    BitmapPicture bitmap = {Square({40, 40}, key), key};
    // 40 to 13 is no whole ratio, so pixels at the edge of the square cover both colours. A
    // mixture would no longer equal the key and would show as a coloured fringe.
    ScaleBitmapKeepTransparency(bitmap, 13, 13, false);
    EXPECT_EQ(bitmap.Image.size(), QSize(13, 13));
    for (int x = 0; x < 13; x++) {
        const QRgb pixel = bitmap.Image.pixel(x, 6);
        // Key and square both have full red, so blue tells them apart: 255 in the key, 0 in the
        // square.
        EXPECT_TRUE(pixel == key || (qRed(pixel) > 250 && qBlue(pixel) < 5)) << x << ' ' << qBlue(pixel);
    }

    PngPicture png(bitmap);
    // With true the sizes are upper limits: the width of 13 is below 20 and stays, the height goes
    // from 13 to 5. The key colour must survive this too.
    ResizePng(png, 20, 5, true);
    EXPECT_EQ(png.Pixels().size(), QSize(13, 5)) << "each side is limited by itself";
    EXPECT_EQ(png.TransparentColor(), key);
    // A side of 0 and a picture without content are refused with an exception.
    EXPECT_THROW(ScaleBitmapKeepTransparency(bitmap, 0, 5, false), CVException);
    BitmapPicture empty;
    EXPECT_THROW(ScaleBitmap(empty, 5, 5, false), CVException);
}

TEST_F(PictureConvert, ResizesFilesOfEveryType)
{
    for (const char *format : {"png", "jpeg", "bmp"}) {
        const QString file = m_dir.Write(u"a"_s, Encoded(Square({60, 40}), format));
        // Source and target are the same file, so it must be read completely before it is written.
        // The name has no extension, and the format still has to stay what it was.
        ResizeImageFile(file, file, 30, true, 100);
        EXPECT_EQ(Read(file).size(), QSize(30, 40)) << format;
        EXPECT_EQ(QImageReader(PathMap::ToNative(file)).format(), QByteArray(format));
    }
    const QString grey =
        m_dir.Write(u"g.png"_s, Encoded(Square({60, 40}).convertToFormat(QImage::Format_Grayscale8), "png"));
    // With false the size is exact and not a limit, so the GIF below grows from 3 x 1 to 30 x 10.
    ResizeImageFile(grey, grey, 30, false, 20);
    EXPECT_EQ(Read(grey).size(), QSize(30, 20));
    const QString gif = m_dir.Write(u"a.gif"_s, AnimatedGif);
    ResizeImageFile(gif, gif, 30, false, 10);
    EXPECT_EQ(Read(gif).size(), QSize(30, 10));
    EXPECT_TRUE(IsGifFile(gif));
    EXPECT_THROW(ResizeImageFile(m_dir.Path(u"missing"_s), gif, 1, true, 1), CVException);
}

TEST_F(PictureConvert, RotatesIntoPng)
{
    const QString gif = m_dir.Write(u"a.gif"_s, AnimatedGif);
    const QString target = m_dir.Path(u"b.png"_s);
    RotateImageFile(270, gif, target);
    // A quarter turn swaps the sides, 3 x 1 to 1 x 3. The transparent pixel is the middle one and
    // stays there in either direction.
    EXPECT_EQ(Read(target).size(), QSize(1, 3));
    EXPECT_EQ(qAlpha(Read(target).pixel(0, 1)), 0);
    // A half turn is not supported and throws, like a missing source.
    EXPECT_THROW(RotateImageFile(180, gif, target), CVException);
    EXPECT_THROW(RotateImageFile(90, m_dir.Path(u"missing"_s), target), CVException);
}

TEST_F(PictureConvert, RemovesOnlyUnusedTransparency)
{
    QImage image = Square({4, 4}).convertToFormat(QImage::Format_ARGB32);
    const QString file = m_dir.Write(u"a.png"_s, Encoded(image, "png"));
    // The file has an alpha channel, and that alone counts as transparent, although its pixels are
    // all opaque.
    EXPECT_TRUE(IsTransparentImage(file));
    EXPECT_TRUE(MakePngOpaqueIfAllOpaque(file));
    EXPECT_FALSE(IsTransparentImage(file));
    image.setPixel(3, 3, qRgba(1, 1, 1, 254));
    m_dir.Write(u"a.png"_s, Encoded(image, "png"));
    // One pixel with alpha 254 is enough to keep the channel. The result is true in both cases, so
    // it does not tell whether the file was changed.
    EXPECT_TRUE(MakePngOpaqueIfAllOpaque(file));
    EXPECT_TRUE(IsTransparentImage(file));
}

TEST_F(PictureConvert, WritesWhatABrowserShows)
{
    const QImage image = Square({20, 10});
    const QByteArray jpeg = Encoded(image, "jpeg");
    RasterImage lzw(image);
    lzw.SetExportFormat(efTiff);
    lzw.ExportImage(m_dir.Path(u"plain.tif"_s));

    const struct {
        QByteArray data;
        QString source, target;
        QSize size;
        // Tells whether the target must have the same bytes as the source. Plain jpeg and png
        // files are taken over as they are; the camera picture is written anew with its sides
        // swapped, and so are the png with a colour table and the GIF.
        bool copied;
    } cases[] = {
        {Encoded(image, "bmp"), u"a.bmp"_s, u"web.png"_s, {20, 10}, false},
        {m_dir.Read(u"plain.tif"_s), u"a.tif"_s, u"web.png"_s, {20, 10}, false},
        {jpeg, u"a.jpg"_s, u"web.jpg"_s, {20, 10}, true},
        {CameraPicture(jpeg), u"b.jpg"_s, u"web.jpg"_s, {10, 20}, false},
        {Encoded(image, "png"), u"a.png"_s, u"web.png"_s, {20, 10}, true},
        {Encoded(image.convertToFormat(QImage::Format_Indexed8), "png"), u"b.png"_s, u"web.png"_s, {20, 10}, false},
        {AnimatedGif, u"a.gif"_s, u"web.gif"_s, {3, 1}, false},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.source.toStdString());
        const QString source = m_dir.Write(c.source, c.data);
        // Several cases share a target name, so a file left by an earlier one could pass for the
        // result.
        QFile::remove(m_dir.Native(c.target));
        ASSERT_EQ(ConvertToWebFormat(source, m_dir.Path(), u"web"_s, false, false), m_dir.Path(c.target));
        EXPECT_EQ(Read(m_dir.Path(c.target)).size(), c.size);
        EXPECT_EQ(m_dir.Read(c.target) == c.data, c.copied);
    }
    // The content is no picture, so there is no target and the path is empty.
    EXPECT_EQ(ConvertToWebFormat(m_dir.Write(u"text"_s, "text"), m_dir.Path(), u"web"_s, false, false), QString());

    // The corner's colour becomes transparent where that is asked for.
    const QString png = ConvertToWebFormat(m_dir.Path(u"a.bmp"_s), m_dir.Path(), u"clear"_s, false, true);
    EXPECT_EQ(qAlpha(Read(png).pixel(0, 0)), 0);
    EXPECT_EQ(Read(png).pixel(10, 5), Red);
}

TEST_F(PictureConvert, ImportsWithLimitsAndMessages)
{
    const QString source = m_dir.Write(u"large.bmp"_s, Encoded(Square({2000, 500}), "bmp"));
    const QString folder = m_dir.Path();
    QString result;
    QStringList messages;
    ImportImageFile(source, folder, u"target"_s, result, &messages, false, false, false);
    EXPECT_EQ(result, m_dir.Path(u"target.png"_s));
    // The width is limited to 1300 by itself; the height of 500 stays, so the proportions change.
    EXPECT_EQ(Read(result).size(), QSize(1300, 500));
    ImportImageFile(source, folder, u"icon"_s, result, &messages, false, true, true);
    // With the last two arguments set, the same source becomes a picture of 16 x 16.
    EXPECT_EQ(Read(result).size(), QSize(16, 16));
    EXPECT_TRUE(messages.isEmpty());

    ImportImageFile(m_dir.Path(u"missing"_s), folder, u"x"_s, result, &messages, false, false, false);
    // The path of the previous import must not remain in result after a failure.
    EXPECT_EQ(result, QString());
    // These two bytes are the signature of a bmp with nothing behind it, so the file exists but
    // cannot be decoded. That gives another message than a missing file.
    const QString damaged = m_dir.Write(u"damaged"_s, "BM");
    ImportImageFile(damaged, folder, u"x"_s, result, &messages, false, false, false);
    EXPECT_EQ(result, QString());
    // Messages are appended in the order of the calls, one for each failed import.
    EXPECT_EQ(messages, QStringList({u"Kann Datei %1 nicht finden"_s.arg(m_dir.Path(u"missing"_s)),
                                     u"Grafik (%1) konnte nicht importiert werden."_s.arg(damaged)}));
}
