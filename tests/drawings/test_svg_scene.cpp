/*
 * Builds SvgScene objects from markup in memory and checks what they report and draw: texts with
 * the place of each character, the view box, and above all the colour of single pixels. Drawing()
 * supplies the root element and PixelAt() renders one small square, so a case is little more than
 * a snippet, a point and a colour. Damaged or unusual markup is expected to cost as little of the
 * drawing as possible, while a file that is no usable drawing, or one that would grow beyond
 * measure, makes the constructor throw CVException.
 */
#include "drawings/svg_scene.h"

#include "base/compression.h"
#include "imaging/raster_image.h"
#include "support/java_test.h"
#include "support/stored_temp_dir.h"

namespace
{
class SvgSceneTest : public JavaTest
{
};

// Tests of the view box pass their own root attributes; the others draw in 100 by 50 units.
QByteArray Drawing(const QByteArray &content, const QByteArray &root = "viewBox=\"0 0 100 50\"")
{
    return "<svg xmlns=\"http://www.w3.org/2000/svg\" xmlns:xlink=\"http://www.w3.org/1999/xlink\" " + root + ">" +
           content + "</svg>";
}

// The colour is that of the unit square to the right of and below the point, so {20, 20} stands
// for the area from 20 to 21. Points in the tests keep clear of edges, where colours would mix.
QRgb PixelAt(const SvgScene &scene, const QPointF &point)
{
    return scene.Render(QRectF(point, QSizeF(1, 1)), {1, 1}).pixel(0, 0);
}
} // namespace

TEST_F(SvgSceneTest, TextsAndPlacesAreThoseThatAPersonSees)
{
    // The leading blanks are to vanish, and the line break with the blank after it is to become a
    // single space. The font size stands on the group only, so the text must inherit it.
    const SvgScene scene(Drawing("<g transform=\"translate(10 5)\" style=\"fill: red; font-size:10\">"
                                 "<text id=\"t\" x=\"20\" y=\"20\">  1<tspan><tspan>2\n 3</tspan></tspan></text></g>"));
    const int text = scene.GetElementsByTagName(u"text"_s).at(0);
    EXPECT_EQ(scene.GetAttribute(text, u"id"_s), u"t"_s);
    EXPECT_EQ(scene.GetInheritedStyle(text, u"font-size"_s), u"10"_s);

    // Elements are numbered in document order: text + 1 is the outer tspan, text + 2 the inner one
    // and 0 the root. An element without text of its own still gets an entry, which keeps the
    // results in step with the numbers asked for.
    const auto texts = scene.ReadTexts({text, text + 2, 0});
    ASSERT_EQ(texts.size(), 3U);
    EXPECT_EQ(texts[0].text, u"12 3"_s);
    EXPECT_EQ(texts[1].text, u"2 3"_s);
    EXPECT_EQ(texts[2].text, QString());
    // The space counts as a character with a place of its own.
    ASSERT_EQ(texts[0].characters.size(), 4);
    // The digit 2 has the same rectangle whether the whole text or only the inner tspan is asked
    // for.
    EXPECT_EQ(texts[0].characters[1], texts[1].characters[0]);
    // Rectangles are in the coordinates of the text element, so the first one starts at x = 20 and
    // not at 30. It stands on the baseline y = 20, hence the point slightly above it.
    const QRectF first = texts[0].characters[0];
    EXPECT_NEAR(first.left(), 20, 1);
    EXPECT_TRUE(first.contains(22, 18)) << first.top() << ' ' << first.bottom();

    // Only the matrix adds the translation of the group, 10 to the right and 5 down.
    const QPointF seen = scene.GetCtm(text).map(first.center());
    EXPECT_NEAR(seen.x(), first.center().x() + 10, 0.01);
    EXPECT_NEAR(seen.y(), first.center().y() + 5, 0.01);
}

TEST_F(SvgSceneTest, TheViewBoxComesFromWhatTheDrawingHas)
{
    // A usable viewBox wins over width and height, and blanks and commas in any mixture separate
    // its numbers. Without one, absolute sizes give a box that starts at 0, 0. Percentages and a
    // box without area say nothing about the size, so the bounds of the rectangle, 40, 20, 30, 10,
    // are used.
    const struct {
        QByteArray root;
        QRectF box;
    } cases[] = {
        {"viewBox=\" -10,5  200 , 100\" width=\"4cm\"", {-10, 5, 200, 100}},
        {"width=\"800px\" height=\"600\"", {0, 0, 800, 600}},
        {"width=\"100%\" height=\"100%\"", {40, 20, 30, 10}}, // its content's
        {"viewBox=\"0 0 0 0\"", {40, 20, 30, 10}},
    };
    for (const auto &[root, box] : cases) {
        const SvgScene scene(Drawing("<rect x=\"40\" y=\"20\" width=\"30\" height=\"10\" fill=\"blue\"/>", root));
        EXPECT_EQ(scene.GetViewBox(), box) << root.constData();
        // The point lies within the rectangle, which spans 40 to 70 and 20 to 30. Its colour must
        // not depend on how the view box was found.
        EXPECT_EQ(PixelAt(scene, {45, 25}), 0xFF0000FF) << root.constData();
    }
}

TEST_F(SvgSceneTest, WhatBrowsersShowIsShown)
{
    const ExpectedJavaErrors quiet;
    // Each element before the last has something that cannot be drawn or found. The last rectangle
    // refers to a clip path and a stroke that do not exist, and its gradient has a single stop,
    // which means one plain colour.
    const SvgScene scene(Drawing("<defs><linearGradient id=\"g\"><stop stop-color=\"#00FF00\"/></linearGradient></defs>"
                                 "<flowRoot><flowPara>x</flowPara></flowRoot>"
                                 "<path d=\"M 0 0 L nonsense\"/>"
                                 "<rect width=\"oops\" height=\"5\"/>"
                                 "<image xlink:href=\"http://127.0.0.1:1/a.png\" width=\"10\" height=\"10\"/>"
                                 "<defs><path id=\"p\" d=\"M0 0H9V9Z\" stroke=\"url(#missing)\"/></defs>"
                                 "<use xlink:href=\"#p\" fill=\"url(#missing)\"/>"
                                 "<rect x=\"50\" width=\"50\" height=\"50\" fill=\"url(#g)\" "
                                 "style=\"clip-path: url('#missing'); stroke: url(#missing) blue\"/>"));
    // The last rectangle starts at x = 50, right of the small shapes before it. The check fails if
    // one of those stops the drawing, or if the missing clip path hides the rectangle.
    EXPECT_EQ(PixelAt(scene, {60, 10}), 0xFF00FF00);
}

TEST_F(SvgSceneTest, NewerAndDamagedAttributesCostNoShape)
{
    const ExpectedJavaErrors quiet;
    // Each snippet must leave a shape in the default black at 20, 20. In the damaged path the -50
    // continues the v command and leads back to 50, 0; the line to 0, 60 then closes a triangle
    // around the point. That line has to survive the incomplete Q after it, as the outline would
    // enclose nothing without it. In the polygon the lone 7 has no partner and is dropped.
    for (const QByteArray &shape : {
             "<defs><rect id=\"r\" width=\"50\" height=\"50\"/></defs><use href=\"#r\"/>"_ba,
             "<marker id=\"m\" orient=\"auto-start-reverse\"/><path d=\"M0 0H50V50H0\" marker-start=\"url(#m)\"/>"_ba,
             "<g transform=\"rotate(0deg)\"><rect width=\"50\" height=\"50\"/></g>"_ba,
             "<rect width=\"50\" height=\"50\" style=\"clip-path:url(#missing) !important\"/>"_ba,
             "<rect width=\"50\" height=\"50\" rx=\"-5\"/>"_ba,
             "<rect width=\"50\" height=\"50\" x=\"\" rx=\"\"/>"_ba,
             "<linearGradient id=\"g\"><stop offset=\"50%%\"/></linearGradient>"
             "<rect width=\"50\" height=\"50\" fill=\"url(#g)\"/>"_ba,
             // Outlines end where they are damaged.
             "<path d=\"M0 0 h50 v50 -50 L0 60 Q 3\"/>"_ba,
             "<polygon points=\"0,0 50,0 50,50 0,50 7\"/>"_ba,
             "<path d=\"L9 9\"/><rect width=\"50\" height=\"50\"/>"_ba,
             // Letters that are not there cannot be turned.
             "<text y=\"90\">1 <tspan rotate=\"9 5\"> <tspan rotate=\"3\"/></tspan>2</text>"
             "<rect width=\"50\" height=\"50\"/>"_ba,
         })
        EXPECT_EQ(PixelAt(SvgScene(Drawing(shape)), {20, 20}), 0xFF000000) << shape.constData();
}

// What came after version 1.1, and what no program should write.
TEST_F(SvgSceneTest, DrawingsOfTodaysProgramsLookAsInBrowsers)
{
    const ExpectedJavaErrors quiet;
    // Pale red is red with alpha 0x80 on white: green and blue keep 255 - 128 = 127, which is
    // 0x7F.
    constexpr QRgb white = 0xFFFFFFFF, black = 0xFF000000, red = 0xFFFF0000, paleRed = 0xFFFF7F7F;
    // The stroke of width 9 reaches 4.5 units to either side of the edge, so x = 1 is black
    // although the fill is invisible. One turn is 360 degrees, the same hue as 0. The marker is 20
    // units wide and is turned round at the start of the line, so it covers x from 20 to 40 and y
    // from 10 to 30; unturned it would miss the point 25, 25. White multiplied with red is red,
    // while ordinary blending at half opacity would give a paler colour.
    const struct {
        QByteArray content;
        QPointF point;
        QRgb color;
    } cases[] = {
        {"<rect width=\"50\" height=\"50\" fill=\"transparent\"/>", {20, 20}, white},
        {"<rect width=\"50\" height=\"50\" style=\"fill:rgba(9, 9, 9, 0);stroke:#000;stroke-width:9\"/>",
         {1, 20},
         black},
        {"<rect width=\"50\" height=\"50\" fill=\"#FF000080\"/>", {20, 20}, paleRed},
        {"<style>.a{fill:hsl(0,100%,50%)}</style><rect class=\"a\" width=\"50\" height=\"50\"/>", {20, 20}, red},
        {"<rect width=\"50\" height=\"50\" fill=\"hsl(1turn 100% 50%)\"/>", {20, 20}, red},
        {"<g style=\"color:transparent\"><rect width=\"50\" height=\"50\" fill=\"currentColor\"/></g>",
         {20, 20},
         white},
        {"<rect width=\"50\" height=\"50\" fill=\"red\"/><hatch><rect width=\"99\" height=\"99\"/></hatch>",
         {20, 20},
         red},
        {"<linearGradient id=\"g\" href=\"#gone\"><stop stop-color=\"red\"/></linearGradient>"
         "<rect width=\"50\" height=\"50\" fill=\"url(#g)\"/>",
         {20, 20},
         red},
        {"<rect width=\"50\" height=\"50\" fill=\"red\" stroke-width=\"-1\" style=\"stroke-dasharray:-3\"/>",
         {20, 20},
         red},
        // An arrow has the colour of its line, and points away from it at both ends.
        {"<marker id=\"m\" orient=\"auto-start-reverse\" markerUnits=\"userSpaceOnUse\" markerWidth=\"20\" "
         "markerHeight=\"20\" refY=\"10\"><path d=\"M0 0H20V20H0z\" fill=\"context-stroke\"/></marker>"
         "<path d=\"M40 20H60\" stroke=\"red\" marker-start=\"url(#m)\" marker-end=\"url(#m)\"/>",
         {25, 25},
         red},
        {"<text x=\"10\" y=\"20\" font-size=\"40\" dominant-baseline=\"hanging\">\xE2\x96\x88</text>", {20, 30}, black},
        {"<g dominant-baseline=\"hanging\"><text x=\"10\" y=\"20\" font-size=\"40\">\xE2\x96\x88</text></g>",
         {20, 30},
         black},
        // A shade lets through what lies below.
        {"<style>.a,.b{mix-blend-mode:multiply}</style><rect width=\"50\" height=\"50\" fill=\"red\"/>"
         "<g class=\"b\" opacity=\"0.5\"><rect width=\"50\" height=\"50\" fill=\"white\"/></g>",
         {20, 20},
         red},
        {"<defs><rect id=\"s\" width=\"50\" height=\"50\" fill=\"white\" style=\"mix-blend-mode:multiply\"/></defs>"
         "<rect width=\"50\" height=\"50\" fill=\"red\"/><use href=\"#s\"/>",
         {20, 20},
         red},
        {"<filter id=\"f\"><feDropShadow dx=\"1\"/></filter>"
         "<rect width=\"50\" height=\"50\" fill=\"red\" filter=\"url(#f)\"/>",
         {20, 20},
         red},
    };
    for (const auto &[content, point, color] : cases)
        EXPECT_EQ(PixelAt(SvgScene(Drawing(content)), point), color) << content.constData();

    // A font can join an accent, or a mark for emojis, with the character before it.
    const SvgScene scene(Drawing("<text y=\"20\">12 O\xCC\x88l \xE2\x9A\xA0\xEF\xB8\x8F</text>"));
    // Each code unit has its own entry even where the font joins two into one glyph: 1, 2, space,
    // O, its accent, l, space, the sign and its mark make nine. Element 1 is the text, as 0 is the
    // root.
    EXPECT_EQ(scene.ReadTexts({1})[0].characters.size(), 9);
}

TEST_F(SvgSceneTest, PicturesOfAllKindsAreShown)
{
    // The same red comes in many file formats, and each file is embedded in a drawing further
    // down.
    QByteArrayList files = {QByteArray::fromBase64("R0lGODdhAQABAIAAAP8AAP///ywAAAAAAQABAAACAkQBADs=")}; // GIF
    const StoredTempDir dir;
    QImage picture(8, 8, QImage::Format_RGB32);
    picture.fill(Qt::red);
    for (const ExportFormat format : {efBmp, efJpeg, efPng, efTiff}) {
        RasterImage raster(picture);
        raster.SetExportFormat(format);
        raster.ExportImage(dir.Path(u"picture"_s));
        // The name has no extension, so the format depends on SetExportFormat alone.
        files << dir.Read(u"picture"_s);
    }
    // Sixteen bits per channel instead of the usual eight.
    QBuffer deep;
    deep.open(QIODevice::WriteOnly);
    picture.convertToFormat(QImage::Format_RGBX64).save(&deep, "png");
    files << deep.data();
    // In the inks of print shops.
    files << QByteArray::fromBase64(
        "/9j/7gAOQWRvYmUAZAAAAAAC/9sAQwADAgIDAgIDAwMDBAMDBAUIBQUEBAUKBwcGCAwKDAwLCgsLDQ4SEA0OEQ4LCxAWEBETFBUV"
        "FQwPFxgWFBgSFBUU/9sAQwEDBAQFBAUJBQUJFA0LDRQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQU"
        "FBQUFBQU/8AAFAgACAAIBAERAAIRAQMRAQQRAP/EABUAAQEAAAAAAAAAAAAAAAAAAAgJ/8QAFBABAAAAAAAAAAAAAAAAAAAAAP/E"
        "ABUBAQEAAAAAAAAAAAAAAAAAAAcJ/8QAFBEBAAAAAAAAAAAAAAAAAAAAAP/aAA4EAQACEQMRBAAAPwBEHNKpVN//2Q==");
    // Another drawing, with what is repaired in all.
    files << Drawing("<linearGradient id=\"g\" href=\"#gone\"><stop stop-color=\"red\"/></linearGradient>"
                     "<rect width=\"100\" height=\"50\" fill=\"url(#g)\"/><rect width=\"99\" height=\"99\" "
                     "fill=\"transparent\"/><path d=\"M0 0 L nonsense\"/><use href=\"#gone\"/>");
    // The type is given as image/x for all of them, so the format has to be recognised from the
    // data.
    for (const QByteArray &file : files) {
        const SvgScene scene(
            Drawing("<image width=\"50\" height=\"50\" xlink:href=\"data:image/x;base64," + file.toBase64() + "\"/>"));
        const QColor color = PixelAt(scene, {25, 25});
        // The limits leave room for formats that do not keep colours exactly, such as JPEG.
        EXPECT_TRUE(color.red() > 250 && color.green() < 5) << file.left(4).constData();
    }

    // Black stays black where the background has the same colour.
    for (const char *file : {"R0lGODlhCAAIAPAAAAAAAAAAACH5BAEAAAEALAAAAAAIAAgAAAIJhI+py+0QoowFADs=",
                             "iVBORw0KGgoAAAANSUhEUgAAAAgAAAAIAQAAAADsdIMmAAAAAmJLR0QAAd2KE6QAAAAMSURBVAjXY2BAAf8BAQ8BA"
                             "PDSCSIAAAAASUVORK5CYII="}) {
        // The _ba suffix makes the first literal a byte array; two plain character pointers could
        // not be joined with +.
        const SvgScene scene(
            Drawing("<image width=\"50\" height=\"50\" href=\"data:image/x;base64,"_ba + file + "\"/>"));
        EXPECT_EQ(PixelAt(scene, {25, 25}), 0xFF000000) << file;
    }

    // White of one bit lets see what it covers.
    const SvgScene covered(
        Drawing("<rect width=\"50\" height=\"50\" fill=\"red\"/><image width=\"50\" height=\"50\" "
                "href=\"data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAgAAAAIAQAAAADsdIMmAAAAAnRSTlMA"
                "AQGU/a4AAAAMSURBVHicY/jPgAIBP9AH+VnQmg0AAAAASUVORK5CYII=\"/>"));
    // White here would mean that the transparency of the picture was lost.
    EXPECT_EQ(PixelAt(covered, {25, 25}), 0xFFFF0000);
}

TEST_F(SvgSceneTest, NothingIsFetchedAndNoDrawingGrowsWithoutEnd)
{
    const ExpectedJavaErrors quiet;
    // Outside addresses stand in the style sheet instruction, the import, the font and the stroke.
    // The group also contains a use of itself. The green rectangle shows that the usable part of
    // the rule still applies.
    const SvgScene scene("<?xml-stylesheet href=\"http://127.0.0.1:1/a.css\" type=\"text/css\"?>" +
                         Drawing("<style>@import url(http://127.0.0.1:1/b.css);"
                                 "@font-face{font-family:x;src:url(http://127.0.0.1:1/x.ttf)}"
                                 "rect{fill:#00FF00;stroke:url(http://127.0.0.1:1/a.svg#g)}</style>"
                                 "<g id=\"a\"><use xlink:href=\"#a\"/><rect width=\"50\" height=\"50\"/></g>"));
    EXPECT_EQ(PixelAt(scene, {10, 10}), 0xFF00FF00);

    // Each group uses the one before it ten times, so g9 alone stands for 10^9 copies of the path
    // in g0, from very little text.
    QByteArray copies = "<g id=\"g0\"><path d=\"M0 0H1\"/></g>";
    for (int i = 1; i < 10; ++i)
        copies += "<g id=\"g" + QByteArray::number(i) + "\">" +
                  ("<use xlink:href=\"#g" + QByteArray::number(i - 1) + "\"/>").repeated(10) + "</g>";
    // The constructor itself has to refuse it, before anything is rendered.
    EXPECT_THROW(SvgScene{Drawing(copies)}, CVException);
    // As a picture in another it is left out.
    const SvgScene outer(Drawing("<rect width=\"50\" height=\"50\" fill=\"#00FF00\"/><image width=\"50\" "
                                 "height=\"50\" href=\"data:image/svg+xml;base64," +
                                 Drawing(copies).toBase64() + "\"/>"));
    // Green means that the outer drawing was built and that the refused picture covers nothing.
    EXPECT_EQ(PixelAt(outer, {10, 10}), 0xFF00FF00);
}

TEST_F(SvgSceneTest, DrawingsOfTheDesktopCanBeDrawn)
{
    QDirIterator files(u"/usr/share/icons/breeze/mimetypes/64"_s, {u"*.svg"_s}, QDir::Files);
    // Without this check the test would pass without a single drawing where the icons are not
    // installed.
    ASSERT_TRUE(files.hasNext());
    while (files.hasNext()) {
        QFile file(files.next());
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        const SvgScene scene(file.readAll());
        const QImage picture = scene.Render(scene.GetViewBox(), {32, 32});
        // The copy has the size and format of the rendered picture, so the comparison below can
        // differ only in the pixels. Filling it leaves the original alone, because QImage copies
        // its data on writing.
        QImage empty(picture);
        empty.fill(Qt::white);
        EXPECT_NE(picture, empty) << qPrintable(file.fileName());
    }
}

TEST_F(SvgSceneTest, FilesArePlainOrPackedWhateverTheirName)
{
    // The byte order mark and the line break before the root must come back unchanged, too.
    const QByteArray plain = "\xEF\xBB\xBF\n" + Drawing("<rect width=\"100\" height=\"50\" fill=\"red\"/>");
    for (int kind : {0, 3}) {
        QBuffer source, packed;
        // QBuffer accepts new data only while it is closed, so this comes before open().
        source.setData(plain);
        source.open(QIODevice::ReadOnly);
        packed.open(QIODevice::WriteOnly);
        CompressStream(source, packed, kind);
        // UnpackSvg is not told the kind and has to find out from the data.
        EXPECT_EQ(UnpackSvg(packed.data()), plain);
    }
    const ExpectedJavaErrors quiet;
    // a0 has ten letters and each further entity repeats the one before it ten times, so a11 would
    // expand to 10^12 letters.
    QByteArray nested = "<!DOCTYPE svg [<!ENTITY a0 \"aaaaaaaaaa\">";
    for (int i = 1; i < 12; ++i)
        nested += "<!ENTITY a" + QByteArray::number(i) + " \"" +
                  QByteArray("&a" + QByteArray::number(i - 1) + ";").repeated(10) + "\">";
    nested += "]>" + Drawing("<text>&a11;</text>");
    // In turn: another format, no data, a cut-off tag, a wrong root element and the entities from
    // above.
    for (const QByteArray &damaged : {"GIF89a"_ba, ""_ba, "<svg"_ba, "<html/>"_ba, nested})
        EXPECT_THROW(SvgScene{damaged}, CVException) << damaged.left(20).constData();
}
