/*
 * Checks how texts with embedded pictures are split, wrapped and placed, and the drawing helpers
 * around them. BuildMixedLines turns a text into lines of characters and pictures, WrapMixedLines
 * breaks these to a width, and LayoutMixedText wraps them in place and gives the four corners of
 * the block. Most expectations use a fixed character width, so they can be worked out by hand
 * whatever fonts are installed; where the font matters, its height is measured first.
 */
#include "imaging/draw_tools.h"
#include "imaging/mixed_text.h"

#include <gtest/gtest.h>

namespace
{
TMixedStringGraphicList Lines(const QString &text, const MixedPictureProvider &provider = {}, double fontHeight = -20)
{
    TMixedStringGraphicList lines;
    BuildMixedLines(lines, text, fontHeight, provider);
    return lines;
}

// Wrapped with characters of 10 units, lines separated by "|".
QString Wrapped(const QString &text, int width, bool *fits = nullptr)
{
    TMixedStringGraphicList wrapped;
    // The fixed width of 10 replaces the metrics of the font, so an empty QFont will do.
    const bool result = WrapMixedLines(QFont(), Lines(text), wrapped, 10, width);
    if (fits)
        *fits = result;
    return MixedLinesToText(wrapped).replace(u"\r\n"_s, u"|"_s);
}
} // namespace

TEST(MixedText, SplitsIntoCharactersAndPictures)
{
    QStringList asked;
    const MixedPictureProvider provider = [&](const QString &name, BitmapPicture &bitmap, double &width,
                                              double &height) {
        asked.append(name);
        bitmap.Image = QImage(2, 2, QImage::Format_RGB32);
        width = 10;
        height = 15;
    };
    // A doubled # stands for the character itself, a name between two # for a picture. The last #
    // has no partner, so "#open" is dropped without asking the provider, and the break at the end
    // adds no third line.
    const TMixedStringGraphicList lines = Lines(u"a##b\r\na#logo#b#open\r\n"_s, provider);
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(MixedLinesToText(lines), u"a#b\r\nab"_s);
    EXPECT_EQ(asked, QStringList(u"logo"_s));
    ASSERT_TRUE(lines[1][1].IsPicture());
    EXPECT_EQ(lines[1][1].GetSize(), QSize(20, 30));
    // The characters count 7 each and the picture 20, so the whole line has 7 + 20 + 7 = 34. The
    // third argument limits the count of elements: the first two give 27, and -1 takes the full
    // line.
    EXPECT_EQ(MixedLineWidth(QFont(), lines[1], -1, 7), 34);
    EXPECT_EQ(MixedLineWidth(QFont(), lines[1], 2, 7), 27);

    EXPECT_EQ(MixedLinesToText(Lines(u"a#logo#b"_s)), u"ab"_s);
    EXPECT_EQ(MixedStringToPlainText(u"x#logo#y##"_s), u"xy#"_s);
    EXPECT_EQ(MixedStringToPlainText(EscapeMixedStringText(u"#1 #2"_s)), u"#1 #2"_s);
    // Marks are paired from the left, so the ## between a and b closes one name and opens the
    // next. The lone ## names nothing and #d is never closed. The old content of the list, "logo",
    // is replaced.
    ListMixedStringImageNames(u"#a##b# ## #c#\r\n#d"_s, asked);
    EXPECT_EQ(asked, QStringList({u"a"_s, u"b"_s, u"c"_s}));
}

TEST(MixedText, Wraps)
{
    // A line must stay below the width: "one two" takes 70 and is broken at 70 but not at 71.
    // Commas and semicolons stay at the end of their line. At width 5 a line still takes one
    // character, so wrapping comes to an end, but the result is false. At 45 "abcdefgh" is cut
    // after three characters although four take 40, while the closing part of the last case keeps
    // its four units.
    const struct {
        QString text;
        int width;
        const char16_t *lines;
        bool fits;
    } cases[] = {
        {u"one two three"_s, 200, u"one two three", true},
        {u"one two three"_s, 75, u"one two|three", true},
        {u"one two three"_s, 70, u"one|two|three", true},
        {u"one two three"_s, 71, u"one two|three", true}, // the space may stand beyond the border
        {u"one,two;three"_s, 75, u"one,|two;|three", true},
        {u"one\r\n\r\ntwo"_s, 75, u"one||two", true},
        {u"abcdefgh"_s, 45, u"abc|def|gh", true},
        {u"abc"_s, 5, u"a|b|c", false},
        {u""_s, 45, u"", false},
        // A character of two units stays whole.
        {u"ab\U0001F600cd"_s, 45, u"ab|\U0001F600cd", true},
    };
    for (const auto &c : cases) {
        bool fits;
        EXPECT_EQ(Wrapped(c.text, c.width, &fits), QString::fromUtf16(c.lines)) << c.text.toStdString();
        EXPECT_EQ(fits, c.fits) << c.text.toStdString();
    }
}

TEST(MixedText, WrapsToTheWidthOfTheFont)
{
    QFont font;
    font.setPixelSize(14);
    const QString text = u"Schraube #4 mit Unterlegscheibe, verzinkt, für den Zylinderkopf: siehe Blatt 12"_s;
    const QString wrapped = WrapTextToWidth(text, font, 120);
    // Turning the breaks back into single spaces must give the old text, so wrapping loses nothing
    // and the # stays an ordinary character here.
    EXPECT_EQ(QString(wrapped).replace(u"\r\n"_s, u" "_s).simplified(), text);
    EXPECT_GT(wrapped.count(u"\r\n"_s), 2);
    for (const QString &line : wrapped.split(u"\r\n"_s))
        EXPECT_LT(GetDCTextWidth(font, line), 120) << line.toStdString();
}

TEST(MixedText, PlacesTheTurnedBlock)
{
    const QRectF box(100, 200, 300, 80);
    MixedTextStyle style;
    style.faceName = u"DejaVu Sans"_s;
    style.fontHeight = -20;
    style.charWidth = 10;
    style.hAlign = 1;
    style.vAlign = 1;
    const int height = GetFontLineHeight(MixedTextFont(style));

    // Five characters of 10 make 50. Aligned to the right and the bottom, the block ends at x =
    // 100 + 300 and y = 200 + 80, so its top left corner lies at 350 and one line height above
    // 280.
    TMixedStringGraphicList lines = Lines(u"abcde"_s);
    Quad quad;
    LayoutMixedText(lines, quad, box, style);
    EXPECT_EQ(quad[0], QPointF(350, 280 - height));
    EXPECT_EQ(quad[2], QPointF(400, 280));

    // Downwards: the top left corner of the text lies at the right.
    style.angle = 900 - 3600;
    // The turned lines run along the 80 units of the box height: "abc de" takes 60 and fits, with
    // "fgh" it would take 100. The text ends at the bottom, 280, and so begins at 220; the two
    // lines extend to the left from 400.
    style.wordWrap = true;
    lines = Lines(u"abc de fgh"_s);
    LayoutMixedText(lines, quad, box, style);
    EXPECT_EQ(MixedLinesToText(lines), u"abc de\r\nfgh"_s);
    EXPECT_EQ(quad[0], QPointF(400, 220));
    EXPECT_EQ(quad[1], QPointF(400, 280));
    EXPECT_EQ(quad[3], QPointF(400 - 2 * height, 220));

    // Lines closer to each other, but never before the one above.
    style.angle = 0;
    style.wordWrap = false;
    // The block has two lines, so its height is one line height plus the distance between them. At
    // 0 they lie on top of each other, and -3 is treated like 0.
    for (const auto &[spacing, expected] :
         {std::pair(0.5, height + int(0.5 * height)), {0.0, height}, {-3.0, height}}) {
        style.lineSpacing = spacing;
        LayoutMixedText(lines, quad, box, style);
        EXPECT_NEAR(quad[3].y() - quad[0].y(), expected, 1) << spacing;
    }
}

TEST(MixedText, NarrowsASlantedBlockUntilItFits)
{
    MixedTextStyle style;
    style.faceName = u"DejaVu Sans"_s;
    style.fontHeight = -10;
    style.charWidth = 6;
    style.angle = 450;
    style.wordWrap = true;
    const QRectF box(0, 0, 150, 150);
    // These 48 characters of 6 units make 288, more than the diagonal of the box, about 212, so a
    // single line cannot fit at 45 degrees.
    TMixedStringGraphicList lines = Lines(u"one two three four five six seven eight nine ten"_s);
    Quad quad;
    LayoutMixedText(lines, quad, box, style);
    EXPECT_GT(lines.size(), 1u);
    EXPECT_EQ(QuadOverflowSquared(quad, box), 0);

    // What never fits ends with the arrangement that sticks out least.
    LayoutMixedText(lines, quad, QRectF(0, 0, 5, 5), style);
    EXPECT_GT(QuadOverflowSquared(quad, QRectF(0, 0, 5, 5)), 0);
}

TEST(DrawTools, MeasuresTexts)
{
    QFont font(u"DejaVu Sans"_s);
    font.setPixelSize(20);
    const QSize upright = GetTextExtentItalic(font, u"Welle"_s);
    EXPECT_EQ(GetMultiLineTextExtent(font, u"Welle\r\nW"_s), QSize(upright.width(), 2 * upright.height()));
    // An empty text has the width 1, not 0.
    EXPECT_EQ(GetFontTextWidth(font, {}), 1);
    EXPECT_GT(GetScreenTextWidth(u"Welle"_s), 10);
}

TEST(DrawTools, DrawsPicturesAndMovesOn)
{
    QImage red(8, 20, QImage::Format_RGB32);
    red.fill(Qt::red);
    QImage target(40, 40, QImage::Format_RGB32);
    target.fill(Qt::white);
    QPainter painter(&target);
    QRect rect(5, 5, 20, 10);
    // The rectangle moves on by 10, the 8 of the picture and 2 more, and keeps its size. With true
    // it goes back by 6 instead.
    DrawPictureAndAdvance(painter, rect, TPicture(red), false);
    EXPECT_EQ(rect, QRect(15, 5, 20, 10));
    DrawPictureAndAdvance(painter, rect, TPicture(red), true);
    EXPECT_EQ(rect, QRect(9, 5, 20, 10));
    EXPECT_EQ(target.pixel(5, 14), qRgb(255, 0, 0));
    EXPECT_EQ(target.pixel(5, 15), qRgb(255, 255, 255)) << "cut at the bottom of the rectangle";

    red.fill(Qt::white);
    // The picture consists of its transparent colour alone, so the red pixel drawn before must
    // remain.
    StretchDrawTransparent(painter, {red, qRgb(255, 255, 255)}, QRectF(0, 0, 40, 40));
    EXPECT_EQ(target.pixel(5, 14), qRgb(255, 0, 0));
}

TEST(DrawTools, FindsPicturesInHtml)
{
    QImage picture(20, 20, QImage::Format_RGB32);
    QTextDocument document;
    document.setDocumentMargin(0);
    document.addResource(QTextDocument::ImageResource, QUrl(u"a"_s), picture);
    document.setHtml(u"<img src='a'>text<br><img src='a'><img src='a'>"_s);
    // The result is the position of the picture in the order of the document, or -1 beside a
    // picture. Without a margin the first one covers 0 to 19 in both directions, so x = 25 already
    // hits the text.
    EXPECT_EQ(FindHtmlImageAt(document, 10, 10), 0);
    EXPECT_EQ(FindHtmlImageAt(document, 25, 10), -1);
    EXPECT_EQ(FindHtmlImageAt(document, 5, 40), 1);
    EXPECT_EQ(FindHtmlImageAt(document, 30, 40), 2);
    EXPECT_EQ(FindHtmlImageAt(document, 500, 500), -1);
    EXPECT_EQ(FindHtmlImageAt(document, -1, 10), -1);
}
