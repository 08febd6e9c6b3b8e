/*
 * Checks PNG pictures, the changes made to them, their conversion to a bitmap and the containers
 * that hold them. The tests build tiny images, often a single row in which each pixel stands for
 * one case, and then look at single pixels. Saved() sends a picture through its file bytes, so
 * what is checked behind it has survived writing and reading.
 */
#include "base/exceptions.h"
#include "imaging/stored_pictures.h"
#include "support/colors.h"

#include <gtest/gtest.h>

namespace
{
QImage Pixels(const QSize &size, QImage::Format format, std::initializer_list<QRgb> colors)
{
    // QImage leaves its new memory unset, so a color is needed for each pixel. They run row by
    // row: with a width of 3, index 4 lands at x = 1, y = 1.
    QImage image(size, format);
    int i = 0;
    for (const QRgb color : colors) {
        image.setPixel(i % size.width(), i / size.width(), color);
        i++;
    }
    return image;
}

PngPicture Saved(const PngPicture &png)
{
    PngPicture result;
    result.LoadFromData(png.SaveToData());
    return result;
}
} // namespace

TEST(PngPicture, KeepsColorTypeAndTransparentColor)
{
    QImage palette(2, 1, QImage::Format_Indexed8);
    palette.setColorTable({Red, Blue, White});
    // On an indexed image setPixel takes a place in the color table: 0 is Red, 1 is Blue.
    palette.setPixel(0, 0, 0);
    palette.setPixel(1, 0, 1);
    QImage grey(2, 1, QImage::Format_Grayscale8);
    grey.fill(40);
    grey.setPixelColor(1, 0, QColor(77, 77, 77));
    const struct {
        PngPicture png;
        int colorType;
        QRgb transparent;
    } cases[] = {
        {PngPicture(palette), COLOR_PALETTE, Blue},
        {PngPicture(grey), COLOR_GRAYSCALE, qRgb(77, 77, 77)},
        {PngPicture(Pixels({2, 1}, QImage::Format_RGB32, {Red, Blue})), COLOR_RGB, Blue},
    };
    // In each case the second pixel has the color that is made transparent and the first has
    // another, so exactly one of them must vanish.
    for (const auto &c : cases) {
        SCOPED_TRACE(c.colorType);
        PngPicture png = Saved(c.png);
        EXPECT_EQ(png.ColorType(), c.colorType);
        EXPECT_FALSE(png.IsTransparent());

        png.SetTransparentColor(c.transparent);
        png = Saved(png);
        EXPECT_EQ(png.ColorType(), c.colorType);
        EXPECT_EQ(png.TransparentColor(), c.transparent);
        EXPECT_FALSE(png.HasPartialTransparency());
        EXPECT_EQ(qAlpha(png.ToImage().pixel(0, 0)), 255);
        EXPECT_EQ(qAlpha(png.ToImage().pixel(1, 0)), 0);

        png.RemoveTransparency();
        EXPECT_EQ(Saved(png).ToImage().pixelColor(1, 0).rgb(), c.transparent);
    }

    // The color values have to stay exact beside their alpha. Multiplied by it, 1 * 100 / 255
    // would become 0 and could not be turned back into 1.
    const PngPicture alpha = Saved(PngPicture(Pixels({2, 1}, QImage::Format_ARGB32, {Red, qRgba(1, 2, 3, 100)})));
    EXPECT_EQ(alpha.ColorType(), COLOR_RGBALPHA);
    EXPECT_TRUE(alpha.HasPartialTransparency());
    EXPECT_EQ(alpha.Pixels().pixel(1, 0), qRgba(1, 2, 3, 100));
}

TEST(PngPicture, DamagedDataRaiseAndChangeNothing)
{
    PngPicture png(Pixels({2, 1}, QImage::Format_RGB32, {Red, Blue}));
    // Signature and header chunk take 8 + 25 = 33 bytes, so 20 bytes end within the header and 45
    // behind it. The old pixels must outlast the later failure too.
    const QByteArray good = png.SaveToData();
    for (const QByteArray &bad : {QByteArray(), QByteArray("GIF89a"), good.left(20), good.left(45)})
        EXPECT_THROW(png.LoadFromData(bad), CVException) << bad.size();
    EXPECT_EQ(png.Pixels().pixel(1, 0), Blue);
}

TEST(PngPicture, GreysOut)
{
    PngPicture png(Pixels({2, 1}, QImage::Format_ARGB32, {Red, qRgba(255, 0, 0, 9)}));
    GreyOutPng(png, 255);
    // Red counts 0.299 in the usual brightness formula, and 0.299 * 255 = 76.2. The alpha of 9
    // stays as it is.
    EXPECT_EQ(png.Pixels().pixel(0, 0), qRgb(76, 76, 76));
    EXPECT_EQ(png.Pixels().pixel(1, 0), qRgba(76, 76, 76, 9));
}

TEST(PngPicture, ColorsBecomeTransparent)
{
    PngPicture png(Pixels({3, 1}, QImage::Format_RGB32, {Red, Blue, White}));
    // Replacing comes first, so that the former white pixel is red as well when red is made
    // transparent.
    ReplacePngColor(png, White, Red);
    MakePngColorTransparent(png, Red);
    EXPECT_EQ(png.ColorType(), COLOR_RGBALPHA);
    EXPECT_EQ(qAlpha(png.Pixels().pixel(0, 0)), 0);
    EXPECT_EQ(png.Pixels().pixel(1, 0), Blue);
    EXPECT_EQ(qAlpha(png.Pixels().pixel(2, 0)), 0);
}

TEST(PngPicture, BecomesABitmapWithAColorForTransparent)
{
    const QRgb key = qRgb(255, 253, 255);
    // The first pixel is white below its alpha; the last one has the key's colour and must stay visible.
    const PngPicture png(Pixels({4, 1}, QImage::Format_ARGB32, {White & 0xffffff, Red, qRgba(0, 0, 0, 128), key}));
    BitmapPicture bitmap;
    // A single key color cannot express half transparency, so such pixels are mixed with white:
    // black with an alpha of 128 gives 255 - 128 = 127.
    PngToBitmap(png, bitmap);
    EXPECT_EQ(bitmap.TransparentColor, key);
    EXPECT_EQ(bitmap.Image.pixel(0, 0), key);
    EXPECT_EQ(bitmap.Image.pixel(1, 0), Red);
    EXPECT_NEAR(qRed(bitmap.Image.pixel(2, 0)), 127, 1) << "half-transparent pixels are drawn on white";
    EXPECT_EQ(qAlpha(bitmap.ToImage().pixel(3, 0)), 255);
}

TEST(PngPicture, Rotates)
{
    PngPicture png(Pixels({3, 2}, QImage::Format_RGB32, {Red, White, White, White, White, Blue}));
    EXPECT_THROW(RotatePng(png, 180), CVException);
    png.SetTransparentColor(Blue);
    // A clockwise quarter turn moves (x, y) to (height - 1 - y, x): Red goes from (0, 0) to (1,
    // 0), Blue from (2, 1) to (0, 2).
    RotatePng(png, 90);
    ASSERT_EQ(png.Pixels().size(), QSize(2, 3));
    EXPECT_EQ(png.Pixels().pixel(1, 0), Red);
    EXPECT_EQ(png.Pixels().pixel(0, 2), Blue);
    EXPECT_EQ(png.TransparentColor(), Blue);
    RotatePng(png, 270);
    EXPECT_EQ(png.Pixels().pixel(0, 0), Red);
}

TEST(PngPicture, Stretches)
{
    // Between black and a grey of 200 lie a quarter, half and three quarters.
    const QRgb grey = qRgb(200, 200, 200);
    PngPicture png(Pixels({2, 2}, QImage::Format_RGB32, {qRgb(0, 0, 0), grey, qRgb(0, 0, 0), grey}));
    // The expected values match a source position of x * (2 - 1) / 4, so the last column has 150
    // and the full 200 of the right edge is not reached.
    StretchPng(png, 4, 3);
    ASSERT_EQ(png.Pixels().size(), QSize(4, 3));
    for (int y = 0; y < 3; y++)
        for (int x = 0; x < 4; x++)
            EXPECT_EQ(qRed(png.Pixels().pixel(x, y)), 50 * x);

    QImage palette(3, 2, QImage::Format_Indexed8);
    palette.setColorTable({Red, Blue});
    palette.fill(1);
    PngPicture large(palette);
    // Two rows with a palette are refused and leave the picture as wide as before; the single row
    // below is stretched and becomes RGBA.
    EXPECT_THROW(StretchPng(large, 6, 6), CVException);
    EXPECT_EQ(large.Width(), 3);
    PngPicture row(palette.copy(0, 0, 3, 1));
    StretchPng(row, 6, 6);
    EXPECT_EQ(row.ColorType(), COLOR_RGBALPHA);
    EXPECT_EQ(row.Pixels().pixel(5, 5), Blue);
}

TEST(StoredPictures, KeepTextsAndMeasures)
{
    TCVPngs pngs;
    for (const QSize size : {QSize(10, 20), QSize(30, 5), QSize(20, 20)}) {
        TCVPng png;
        QImage image(size, QImage::Format_RGB32);
        image.fill(Red);
        png = PngPicture(image);
        png.Texts.SetText(u"DE"_s, u"Breite %1"_s.arg(size.width()));
        pngs.Add(png);
    }
    EXPECT_EQ(pngs.MaxWidth, 30);
    EXPECT_EQ(pngs.TotalHeight, 45);
    EXPECT_EQ(pngs.TotalWidth, 60);
    EXPECT_EQ(pngs.MaxHeight, 20);

    TCVPNGData stored;
    // A picture without content is not stored, and Store says so by its result.
    EXPECT_FALSE(stored.Store(TCVPng()));
    ASSERT_TRUE(stored.Store(pngs.Items[1]));
    TCVPng png;
    EXPECT_TRUE(stored.LoadInto(png));
    EXPECT_EQ(png.Pixels().size(), QSize(30, 5));
    EXPECT_EQ(png.Texts.GetText(u"DE"_s), u"Breite 30"_s);
    stored.Data.truncate(50);
    EXPECT_FALSE(stored.LoadInto(png));
}
