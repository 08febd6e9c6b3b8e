/*
 * Checks the pictures that the program finds by name in its resources: that they can be drawn,
 * follow the text colour of the desktop, give way to a theme or a catalogue icon, and fill image
 * lists. Palette and part picture are global, so the tests that change them also set them back.
 */
#include "imaging/named_pictures.h"

#include <gtest/gtest.h>

TEST(NamedPictures, EveryPictureCanBeDrawn)
{
    // Upper and lower case make no difference in names; the files begin with "img".
    EXPECT_TRUE(NamedPictureExists(u"IMGbaugruppe"_s));
    const QStringList files = QDir(u":/pictures"_s).entryList();
    EXPECT_GT(files.size(), 200);
    // Pictures that only keep a place.
    const QStringList blank = {u"imgLeer.svg"_s, u"imgDummyHeight.svg"_s};
    for (const QString &file : files) {
        // The four characters cut off are the extension. With false an unknown name gives an empty
        // picture; the error picture would pass for a drawn one here.
        const TPicture picture = GetNamedPicture(file.chopped(4), false);
        const QImage image = picture.Pixmap(2).toImage().convertToFormat(QImage::Format_ARGB32);
        // The theme below brings no drawing but pixels.
        const int pixelRatio = file == u"imgWait.svg"_s ? 1 : 2;
        EXPECT_EQ(image.size(), picture.Size() * pixelRatio) << file.toStdString();
        // ARGB32 has four bytes for a pixel and no padding between rows, so the image can be
        // searched as one array.
        const auto *pixels = reinterpret_cast<const QRgb *>(image.constBits());
        const bool drawn = std::any_of(pixels, pixels + image.sizeInBytes() / 4, [](QRgb pixel) { return pixel != 0; });
        EXPECT_EQ(drawn, !blank.contains(file)) << file.toStdString();
    }
}

// Lines can be read on every desktop, also after it changed its colours. What is stored or printed stands on white.
TEST(NamedPictures, HaveTheColourOfTexts)
{
    const TPicture picture = GetNamedPicture(u"ImgFocus"_s);
    const auto lightness = [](const QImage &image) {
        int lightest = 0;
        for (int x = 0; x < image.width(); ++x) {
            const QColor color = image.pixelColor(x, 2);
            // Half-transparent pixels at the edges count as 0, since their colour says nothing
            // reliable about the line.
            lightest = std::max(lightest, color.alpha() == 255 ? color.lightness() : 0);
        }
        return lightest;
    };
    // Taken before the palette changes, for the comparison at the end: Pixmap follows the palette,
    // ToImage does not.
    const QImage onPaper = picture.ToImage();
    EXPECT_LT(lightness(picture.Pixmap(1).toImage()), 60);
    QPalette dark;
    dark.setColor(QPalette::Window, Qt::black);
    dark.setColor(QPalette::WindowText, Qt::white);
    QGuiApplication::setPalette(dark);
    const auto restore = qScopeGuard([] { QGuiApplication::setPalette({}); });
    EXPECT_GT(lightness(picture.Pixmap(1).toImage()), 200);
    EXPECT_EQ(picture.ToImage(), onPaper);
}

TEST(NamedPictures, UnknownNamesGiveTheErrorPicture)
{
    EXPECT_TRUE(GetNamedPicture(u"ImgNothing"_s, false).IsEmpty());
    EXPECT_EQ(GetNamedPicture(u"ImgNothing"_s).ToImage(), GetNamedPicture(u"ImgError"_s).ToImage());
    PngPicture png;
    LoadNamedPicturePng(u"ImgInfo_64"_s, png);
    EXPECT_EQ(png.Pixels().size(), QSize(64, 64));
}

TEST(NamedPictures, AThemeReplacesThem)
{
    EXPECT_EQ(GetNamedPicture(u"ImgWait"_s).Size(), QSize(24, 20));
}

TEST(NamedPictures, FillImageLists)
{
    TPngImageList list;
    // The result is one less than the number of names, so an empty list gives -1. An unknown name
    // adds no icon.
    EXPECT_EQ(FillImageListFromNamedPictures(list, {u"ImgNew"_s, u"ImgBauteil_32"_s}), 1);
    EXPECT_EQ(list.size, QSize(32, 32));
    EXPECT_TRUE(AddNamedPictureToImageList(list, u"ImgEdit"_s));
    EXPECT_FALSE(AddNamedPictureToImageList(list, u"ImgNothing"_s));
    EXPECT_EQ(list.icons.size(), 3);
    EXPECT_EQ(FillImageListFromNamedPictures(list, {}), -1);

    list.size = {16, 16};
    FillImageListFromStrip(list, u"ImgTableFieldIcon"_s);
    ASSERT_EQ(list.icons.size(), 5);
    const QImage strip = GetNamedPicture(u"ImgTableFieldIcon"_s).Pixmap(2).toImage();
    const QImage last = list.icons[4].pixmap({16, 16}, 2).toImage();
    // At pixel ratio 2 an icon of 16 is 32 pixels wide, so the fifth one begins at 4 * 32 = 128 in
    // the strip.
    EXPECT_EQ(last.pixel(16, 12), strip.pixel(4 * 32 + 16, 12));
}

TEST(NamedPictures, CatalogueIconsReplaceThoseOfPartsAndAssemblies)
{
    QImage image(10, 12, QImage::Format_RGB32);
    image.fill(Qt::red);
    SetPartPicture(TPicture(image));
    // An empty picture is ignored and the one of 10 x 12 stays, so the way back is to set the
    // default picture explicitly.
    SetPartPicture(TPicture());
    EXPECT_EQ(GetNamedPicture(u"ImgBauteil"_s).Size(), QSize(10, 12));
    SetPartPicture(GetNamedPicture(u"ImgBauteilDefault"_s));
    EXPECT_EQ(GetNamedPicture(u"ImgBauteil"_s).Size(), QSize(16, 16));
}
