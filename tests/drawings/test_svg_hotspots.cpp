/*
 * Checks how CreateTextLinks turns an SvgScene into hotspot rows. Most cases wrap a fragment in
 * one common svg element and look at the names or places found under certain options: which texts
 * count, how they are cleaned and split, and which outlines stand for a link. The last case reads
 * whole drawings made by other programs and renders each place found, to see whether there really
 * are letters in it.
 */
#include "drawings/svg_hotspots.h"

#include "support/java_test.h"

namespace
{
class SvgHotspots : public JavaTest
{
protected:
    static THotSpotLinksArray Read(const QByteArray &content, const SvgHotspotOptions &options = {})
    {
        // The view box starts at 100, 100 and not at zero, so places that take its corner into
        // account differ from those that do not. The prefixes have to be declared here or the
        // fragments using them would not be well-formed.
        const SvgScene scene("<svg xmlns=\"http://www.w3.org/2000/svg\" xmlns:svgmaker=\"m\" "
                             "xmlns:xlink=\"http://www.w3.org/1999/xlink\" viewBox=\"100 100 400 400\">" +
                             content + "</svg>");
        THotSpotLinksArray links;
        CreateTextLinks(scene, links, options);
        return links;
    }
    static QStringList ReadNames(const QByteArray &content, const SvgHotspotOptions &options = {})
    {
        const THotSpotLinksArray links = Read(content, options);
        QStringList names;
        for (int row = 0; row < links.LinkCount(); ++row)
            names << links.GetText(row);
        return names;
    }
    // Coordinates are stored as text in thousandths of a drawing unit. QRect counts both corner
    // points as inside, so its width is right - left + 1, which is why sizes are compared with a
    // little slack.
    static QRect PlaceOf(const THotSpotLinksArray &links, int row)
    {
        return {QPoint(links.GetLeft(row).toInt(), links.GetTop(row).toInt()),
                QPoint(links.GetRight(row).toInt(), links.GetBottom(row).toInt())};
    }
};
} // namespace

TEST_F(SvgHotspots, TextsThatAreSeenBecomeLinks)
{
    // Nested tspans are joined, but blank or hidden texts give nothing. After the svgmaker
    // element, a tspan with its own x starts a new link. Stripping zeros leaves nothing of 000,
    // and the gap between the two semicolons adds no empty name. With useClassAttribute the name
    // comes from the text's own class or its group's, and a text without one is left out. In
    // byTextChunks a tspan with a new position begins the next name. The id filter also accepts
    // texts inside a listed group.
    const struct {
        QByteArray content;
        SvgHotspotOptions options;
        QStringList names;
    } cases[] = {
        {"<text> 7 </text><text><tspan><tspan>1</tspan></tspan>2</text><text> </text>", {}, {u"7"_s, u"12"_s}},
        {"<g style=\"fill:red; display: none\"><text>7</text></g><text display=\"none\">8</text>", {}, {}},
        {"<path id=\"p\" d=\"M100 200H400\"/><text><textPath xlink:href=\"#p\">along</textPath></text>",
         {},
         {u"along"_s}},
        {"<svgmaker:init/><text y=\"200\"><tspan>1</tspan><tspan x=\"300\">2</tspan></text>", {}, {u"1"_s, u"2"_s}},
        {"<text>007</text><text>000</text><text>(1)</text>",
         {.removeChars = u"()"_s, .stripLeadingZeros = true},
         {u"7"_s, u"1"_s}},
        {"<text>1,2;;3</text>", {.separatorChars = u",;"_s}, {u"1"_s, u"2"_s, u"3"_s}},
        {"<text style=\"font-size:4\">1</text><text style=\"font-size:12\">2</text><text "
         "style=\"font-size:4px\">3</text>",
         {.minFontSize = 5, .maxFontSize = 20},
         {u"2"_s, u"3"_s}},
        {"<g class=\"a\"><text>a long text</text></g><text class=\"longer\">x</text><text>none</text>",
         {.useClassAttribute = true},
         {u"a"_s, u"longer"_s}},
        {"<text><tspan x=\"100\" y=\"150\">1 </tspan><tspan>Nut</tspan><tspan x=\"100\" y=\"200\">2</tspan></text>",
         {.byTextChunks = true},
         {u"1 Nut"_s, u"2"_s}},
        {"<g id=\"a\"><g><text>1</text></g></g><text id=\"b\">2</text><text>3</text>",
         {.idFilter = {u"a"_s, u"b"_s}},
         {u"1"_s, u"2"_s}},
    };
    for (const auto &[content, options, names] : cases)
        EXPECT_EQ(ReadNames(content, options), names) << content.constData();
}

TEST_F(SvgHotspots, PlacesAreTheTextsOwnUntilTheyAreTransformed)
{
    const QByteArray content = "<g transform=\"translate(50 60)\"><text x=\"200\" y=\"200\">12</text></g>";
    const QRect own = PlaceOf(Read(content), 0);
    EXPECT_NEAR(own.left(), 200000, 2000);
    // y is the baseline of the text, so its letters lie above 200 and a point at 195 is inside.
    EXPECT_TRUE(own.contains(205000, 195000));
    const QRect seen = PlaceOf(Read(content, {.transformByCtm = true}), 0);
    // The translation moves the text to 250, 260. Seen from the view box corner at 100, 100 that
    // is 150, 160, so 50 and 40 units less than its own place.
    EXPECT_EQ(seen.topLeft() - own.topLeft(), QPoint(-50000, -40000));

    const QRect grown = PlaceOf(Read(content, {.widenPercent = 100, .heightenPercent = 50}), 0);
    // The two options count differently: 100 percent doubles the width, while 50 percent already
    // doubles the height.
    EXPECT_NEAR(grown.width(), own.width() * 2, 2);
    EXPECT_NEAR(grown.height(), own.height() * 2, 2);

    // Side by side they meet in the middle.
    const auto neighbours =
        Read("<text x=\"200\" y=\"200\">1,2</text>", {.widenPercent = 300, .separatorChars = u","_s});
    // The separator makes two adjoining places out of one text, and widening them by 300 percent
    // would otherwise let them overlap.
    EXPECT_EQ(neighbours.GetRight(0), neighbours.GetLeft(1));
}

TEST_F(SvgHotspots, OutlinesInNamedGroupsBecomeLinksWhenWanted)
{
    // A path counts if it is an open outline of three absolute curves that are really straight
    // lines, with the control points on the corners. Closing it, using relative curves or bending
    // one of them, here with 25 in place of 20, rules it out. A polygon needs its four corners and
    // no further points, while extra blanks between the numbers do not matter.
    const struct {
        QByteArray shape;
        bool found;
    } cases[] = {
        {"<path d=\"M10 20C30 20 30 20 30 20C30 40 30 40 30 40C10 40 10 40 10 40\"/>", true},
        {"<path d=\"M10 20C30 20 30 20 30 20C30 40 30 40 30 40C10 40 10 40 10 40Z\"/>", false},
        {"<path d=\"M10 20c30 20 30 20 30 20c30 40 30 40 30 40c10 40 10 40 10 40\"/>", false},
        {"<path d=\"M10 20C30 20 30 25 30 20C30 40 30 40 30 40C10 40 10 40 10 40\"/>", false}, // a real curve
        {"<polygon points=\"10 20 30 20 30 40  10 40\"/>", true},
        {"<polygon points=\"10,20 30,20 30,40 10,40 10,30 10,20\"/>", false},
        {"<polygon points=\"0 0 10 0 10 10 0 10 0 5 0 3\"/>", false},
    };
    for (const auto &[shape, found] : cases) {
        // The name comes from the class of the group, and 07 loses its zero on the way.
        const auto links = Read("<g class=\"07\">" + shape + "</g>", {.withShapes = true, .stripLeadingZeros = true});
        ASSERT_EQ(links.LinkCount(), int(found)) << shape.constData();
        if (found) {
            EXPECT_EQ(links.GetText(0), u"7"_s);
            // These are the shape's own coordinates times 1000; the view box corner is not taken
            // off.
            EXPECT_EQ(PlaceOf(links, 0), QRect(QPoint(10000, 20000), QPoint(30000, 40000)));
        }
    }
    EXPECT_TRUE(ReadNames("<g class=\"7\"><polygon points=\"10 20 30 20 30 40\"/></g>").isEmpty());
}

TEST_F(SvgHotspots, DrawingsOfOtherProgramsHaveThemWhereTheirTextsAreSeen)
{
    const std::pair<QString, QStringList> cases[] = {
        {u"graphviz"_s, {u"1"_s, u"2"_s, u"12"_s, u"4 a"_s, u"M8"_s}},
        {u"libreoffice"_s, {u"1"_s, u"12"_s, u"Pump unit"_s}},
        {u"inkscape"_s, {u"1"_s, u"12"_s, u"Pump unit"_s}},
    };
    for (const auto &[program, names] : cases) {
        QFile file(QStringLiteral(SOURCE_DIR "/tests/drawings/data/%1.svg").arg(program));
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        const SvgScene scene(file.readAll());
        THotSpotLinksArray links;
        CreateTextLinks(scene, links, {.transformByCtm = true});
        // Stops here on a wrong count, since names[row] would otherwise run past the end of the
        // list.
        ASSERT_EQ(links.LinkCount(), names.size()) << qPrintable(program);
        for (int row = 0; row < links.LinkCount(); ++row) {
            EXPECT_EQ(links.GetText(row), names[row]);
            const QRect place = PlaceOf(links, row);
            const QRectF seen(QPointF(place.topLeft()) / 1000, QSizeF(place.size()) / 1000);
            // Transformed places are measured from the view box corner, but Render wants the
            // drawing's own coordinates, so the corner is added back.
            const QImage picture = scene.Render(seen.translated(scene.GetViewBox().topLeft()), {40, 40});
            bool hasLetters = false;
            // One index runs over all 1600 pixels: 85, for instance, is column 5 in row 2. A gray
            // value below 50 counts as part of a letter, so a place lying beside its text on a
            // light ground finds none.
            for (int i = 0; i < 40 * 40; ++i)
                hasLetters |= qGray(picture.pixel(i % 40, i / 40)) < 50;
            EXPECT_TRUE(hasLetters) << qPrintable(program) << ' ' << qPrintable(names[row]);
        }
    }
}
