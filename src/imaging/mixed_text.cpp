/*
 * Turns text with picture names between # signs into lines of characters and pictures, then
 * measures, wraps, turns and aligns them as one block in a box. ReadMixedLine is the single
 * parser, and its callers differ in what they do with characters and names. LayoutMixedText takes
 * the lines from BuildMixedLines, wraps them and returns the block's outline as a Quad, whose
 * corners run from the top left through the top right before turning. Wrapping measures the same
 * pieces again and again, so fonts and text widths are cached for each thread.
 */
#include "imaging/mixed_text.h"

#include "base/number_date_text.h"
#include "base/string_lists.h"
#include "imaging/draw_tools.h"

#include <QCache>
#include <QFontMetrics>
#include <QTransform>

#include <cmath>

// Calls back for every character outside a picture's name, and for every name. A name that the line does not close is
// dropped.
template <typename Char, typename Name>
static void ReadMixedLine(const QString &line, Char onChar, Name onName)
{
    // The index of the # that opened a name, or -1 outside of one. "a#b#c##d" calls back for a,
    // the name b, c, a plain # and d.
    qsizetype opened = -1;
    for (qsizetype i = 0; i < line.size(); i++) {
        if (line[i] != u'#') {
            if (opened < 0)
                onChar(line[i]);
        } else if (opened < 0) {
            opened = i;
        } else {
            if (i == opened + 1)
                onChar(line[i]);
            else
                onName(line.sliced(opened + 1, i - opened - 1));
            opened = -1;
        }
    }
}

QString EscapeMixedStringText(const QString &text)
{
    // Doubling makes ReadMixedLine return the sign as text: "#1" becomes "##1" and is read as "#1"
    // again.
    return text.contains(u'#') ? QString(text).replace(u"#"_s, u"##"_s) : text;
}

QString MixedStringToPlainText(const QString &text)
{
    // Lines are parsed one by one, so an unclosed # swallows the rest of its own line but not the
    // next.
    QStringList lines = text.split(u"\r\n"_s);
    for (QString &line : lines) {
        QString plain;
        ReadMixedLine(
            line, [&](QChar ch) { plain += ch; }, [](const QString &) {});
        line = plain;
    }
    return lines.join(u"\r\n"_s);
}

void ListMixedStringImageNames(const QString &text, QStringList &names)
{
    // Names come in the order of the text, and repeated ones are kept.
    names.clear();
    for (const QString &line : SplitLines(text))
        ReadMixedLine(
            line, [](QChar) {}, [&](const QString &name) { names.append(name); });
}

void TMixedStringGraphicElement::SetPicture(const BitmapPicture &bitmap, const QSize &size)
{
    m_char = {};
    m_size = size;
    // Copies of an element share this bitmap, which keeps the copying of elements during wrapping
    // cheap.
    m_bitmap = std::make_shared<const BitmapPicture>(bitmap);
}

void BuildMixedLines(TMixedStringGraphicList &lines, const QString &text, double fontHeight,
                     const MixedPictureProvider &provider)
{
    lines.clear();
    // The provider's sizes are meant for a font height of 10: at a height of 15, a width of 20
    // becomes 30. The sign of the height does not matter here.
    const double scale = std::abs(fontHeight) / 10;
    for (const QString &line : SplitLines(text)) {
        TMixedStringGraphic &elements = lines.emplace_back();
        elements.reserve(line.size());
        ReadMixedLine(
            line, [&](QChar ch) { elements.emplace_back(ch); },
            [&](const QString &name) {
                // Without a provider, names leave no element behind.
                if (!provider)
                    return;
                BitmapPicture bitmap;
                double width = 0;
                double height = 0;
                provider(name, bitmap, width, height);
                elements.emplace_back(
                    bitmap, QSize(std::max(0, int(width * scale + 0.5)), std::max(0, int(height * scale + 0.5))));
            });
    }
}

namespace
{
// What was measured lately. Finding a font and shaping a text take longer than all the rest of a layout, each text is
// measured several times, and tables repeat theirs.
struct RecentMeasures {
    // One instance per thread, so the caches need no lock.
    static RecentMeasures &Get()
    {
        static thread_local RecentMeasures measures;
        return measures;
    }

    // Stands for the font in the keys, because comparing fonts takes longer than comparing their texts.
    int NumberOf(const QFont &font)
    {
        // isCopyOf merely compares shared data, which spares the hash lookup while the same font
        // is measured repeatedly. Numbers are not given back, so a cached width stays tied to its
        // font.
        if (!font.isCopyOf(m_lastFont)) {
            m_lastFont = font;
            const auto known = m_numbers.constFind(font);
            m_lastNumber = known != m_numbers.cend() ? *known : *m_numbers.insert(font, int(m_numbers.size()));
        }
        return m_lastNumber;
    }

    // Entries cost 1 each here, so this holds up to 100 fonts.
    QCache<QString, QFont> fonts{100};
    // By about the bytes they take. A large document is measured as a whole before it is drawn.
    QCache<std::pair<int, QString>, int> widths{20'000'000};

private:
    QHash<QFont, int> m_numbers;
    QFont m_lastFont;
    int m_lastNumber = -1;
};

QFont MakeFont(const MixedTextStyle &style, int height)
{
    QFont font(style.faceName);
    font.setBold(style.bold);
    font.setItalic(style.italic);
    font.setStrikeOut(style.strikeOut);
    font.setUnderline(style.underline);
    font.setPixelSize(height);
    // A positive height means the whole line, a negative one the pixel size itself. If a font set
    // to 20 pixels has lines of 24, 20 * 20 / 24 gives 16, whose lines come out near 20.
    if (style.fontHeight > 0)
        font.setPixelSize(std::max(1, height * height / QFontMetrics(font).height()));
    return font;
}

int TextWidthOf(const QFont &font, const QString &text)
{
    RecentMeasures &measures = RecentMeasures::Get();
    auto &widths = measures.widths;
    const std::pair key(measures.NumberOf(font), text);
    // The cache owns the number and may drop it at a later insert, so the value is copied out.
    if (const int *known = widths.object(key))
        return *known;
    const int width = GetDCTextWidth(font, text);
    constexpr int entrySize = 150;
    // The cost estimates the entry's bytes: 10 characters count as 150 + 20 = 170.
    widths.insert(key, new int(width), entrySize + int(text.size() * sizeof(QChar)));
    return width;
}
} // namespace

QFont MixedTextFont(const MixedTextStyle &style)
{
    const int height = std::max(1, int(std::abs(RoundCommercial(style.fontHeight))));
    // The sign of the height must be part of the key, because 12 and -12 yield different fonts.
    // Bold and underlined with a positive height makes 1 + 8 + 16 = 25.
    const int flags =
        style.bold | style.italic << 1 | style.strikeOut << 2 | style.underline << 3 | int(style.fontHeight > 0) << 4;
    const QString key = style.faceName + QChar(flags) + QString::number(height);
    auto &fonts = RecentMeasures::Get().fonts;
    if (const QFont *known = fonts.object(key))
        return *known;
    const QFont font = MakeFont(style, height);
    fonts.insert(key, new QFont(font));
    return font;
}

static QString TextOf(const TMixedStringGraphic &line, size_t start, size_t count)
{
    QString text;
    text.reserve(count);
    for (size_t i = start; i < start + count; i++)
        if (!line[i].IsPicture())
            text += line[i].GetChar();
    return text;
}

// Of a part of a line.
static int WidthOf(const QFont &font, const TMixedStringGraphic &line, size_t start, size_t count, double charWidth)
{
    // The characters are measured as one string, because shaping can make it differ from the sum
    // of single widths; pictures are added afterwards. A charWidth other than 0 replaces
    // measuring: 5 characters of 7.5 give 37, as the fraction is cut off.
    const QString text = TextOf(line, start, count);
    int width = charWidth != 0 ? int(charWidth * text.size()) : text.isEmpty() ? 0 : TextWidthOf(font, text);
    for (size_t i = start; i < start + count; i++)
        if (line[i].IsPicture())
            width += line[i].GetSize().width();
    return width;
}

// A negative count stands for the whole line, and one that is too large is cut to its length.
static size_t Limited(const TMixedStringGraphic &line, int count)
{
    return count < 0 ? line.size() : std::min(size_t(count), line.size());
}

int MixedLineWidth(const QFont &font, const TMixedStringGraphic &line, int count, double charWidth)
{
    return WidthOf(font, line, 0, Limited(line, count), charWidth);
}

int MixedLineHeight(const QFont &font, const TMixedStringGraphic &line, int count)
{
    // An empty line keeps the font's height; a picture can only make the line higher.
    int height = GetFontLineHeight(font);
    for (size_t i = 0; i < Limited(line, count); i++)
        if (line[i].IsPicture())
            height = std::max(height, line[i].GetSize().height());
    return height;
}

void MixedLinesBoundingQuad(const QFont &font, Quad &quad, const TMixedStringGraphicList &lines, double lineSpacing,
                            double charWidth)
{
    const int lineHeight = GetFontLineHeight(font);
    // What the spacing adds to a line: at a height of 20, a spacing of 1.5 gives 10 and 0.5 gives
    // -10. The limit of -20 keeps a line of text from counting less than nothing.
    const int extra = std::max(int(lineSpacing * lineHeight - lineHeight), -lineHeight);
    int width = 0;
    // Extra space belongs between lines only, so one share is taken off in advance: three lines of
    // 20 with 10 extra make 80.
    int height = lines.empty() ? 0 : -extra;
    for (const TMixedStringGraphic &line : lines) {
        width = std::max(width, MixedLineWidth(font, line, -1, charWidth));
        height += MixedLineHeight(font, line, -1) + extra;
    }
    // The block starts at the origin, unturned, so quad[1].x() is its width. LayoutMixedText
    // relies on that.
    quad = RectToQuad(QRectF(0, 0, width, height));
}

// Adds the parts of one line to those already in lines. An empty line adds nothing, so
// WrapMixedLines deals with it itself. The result is false when a part had to be cut down to a
// single element because no more fitted.
bool WrapMixedLine(const QFont &font, const TMixedStringGraphic &line, TMixedStringGraphicList &lines, double charWidth,
                   int maxWidth)
{
    const auto isBreak = [&](size_t i) {
        return !line[i].IsPicture() && QStringView(u" ,:;").contains(line[i].GetChar());
    };
    const auto append = [&](size_t start, size_t count) {
        lines.emplace_back(line.begin() + start, line.begin() + start + count);
    };

    constexpr size_t firstStep = 64;
    // Short lines that fit are the common case and need one measurement instead of a search.
    if (!line.empty() && line.size() <= firstStep && WidthOf(font, line, 0, line.size(), charWidth) < maxWidth) {
        append(0, line.size());
        return true;
    }
    bool fits = true;
    for (size_t start = 0; start < line.size();) {
        const size_t rest = line.size() - start;
        // Whether the line may go on past element i; a space may stand beyond the border.
        const auto reaches = [&](size_t i) {
            return WidthOf(font, line, start, line[start + i].IsSpace() ? i : i + 1, charWidth) < maxWidth;
        };
        // The width grows with i: look ahead ever further until the border is passed, then halve the step.
        size_t low = 0;
        size_t high = std::min(rest, firstStep);
        while (high <= rest && reaches(high - 1)) {
            low = high;
            high = high == rest ? rest + 1 : std::min(rest, 2 * high);
        }
        // low elements are known to fit and high are known not to, or high is rest + 1. If 100 of
        // 200 elements fit, 64 passes and 128 fails, and halving between them ends with low at
        // 100.
        while (high - low > 1) {
            const size_t middle = (low + high) / 2;
            (reaches(middle - 1) ? low : high) = middle;
        }
        // reaches lets a final space stand beyond the border, so the whole rest is measured once
        // more with it.
        if (low == rest && WidthOf(font, line, start, rest, charWidth) < maxWidth) {
            append(start, rest);
            break;
        }

        // Goes back to just behind the last break character that fits. In "ab cdef" with low = 4,
        // breakAt becomes 3: "ab" is added without the space, and the next part starts at c. A
        // comma, colon or semicolon stays on its line.
        size_t breakAt = low;
        while (breakAt > 0 && !isBreak(start + breakAt - 1))
            breakAt--;
        if (breakAt > 0) {
            append(start, line[start + breakAt - 1].IsSpace() ? breakAt - 1 : breakAt);
            start += breakAt;
            // After a break at a comma, the space behind it would otherwise open the next part.
            if (start < line.size() && line[start].IsSpace())
                start++;
        } else {
            // One character is left out although it would fit, as texts have always been set.
            size_t count = low > 1 ? low - 1 : 1;
            // At least one element is taken even if none fits, or the loop would not end. low = 5
            // takes 4 elements; low = 1 or 0 takes 1 and reports that the line does not fit.
            fits = fits && low > 1;
            // Keeps the two halves of a surrogate pair together: a single element takes its
            // partner along, a longer part leaves the first half to the next one.
            if (start + count < line.size() && line[start + count - 1].GetChar().isHighSurrogate())
                count += count == 1 ? 1 : -1;
            append(start, count);
            start += count;
        }
    }
    return fits;
}

static bool IsBlankLine(const TMixedStringGraphic &line)
{
    return std::all_of(line.begin(), line.end(), [](const auto &element) { return element.IsSpace(); });
}

bool WrapMixedLines(const QFont &font, const TMixedStringGraphicList &lines, TMixedStringGraphicList &wrapped,
                    double charWidth, int maxWidth)
{
    wrapped.clear();
    bool hasText = false;
    bool fits = true;
    for (const TMixedStringGraphic &line : lines) {
        // Empty lines are kept for their height, but they do not count as text: if there are no
        // others, the result is false.
        if (line.empty()) {
            wrapped.emplace_back();
            continue;
        }
        hasText = true;
        TMixedStringGraphicList parts;
        // Not short-circuited, so the remaining lines are wrapped even after one did not fit.
        fits &= WrapMixedLine(font, line, parts, charWidth, maxWidth);
        // Blank parts between others are dropped. The last one stays, so a line of nothing but
        // spaces still takes up a line.
        for (size_t i = 0; i < parts.size(); i++)
            if (i + 1 == parts.size() || !IsBlankLine(parts[i]))
                wrapped.push_back(std::move(parts[i]));
    }
    return hasText && fits;
}

QString MixedLinesToText(const TMixedStringGraphicList &lines)
{
    QStringList texts;
    for (const TMixedStringGraphic &line : lines)
        texts.append(TextOf(line, 0, line.size()));
    return texts.join(u"\r\n"_s);
}

QString WrapTextToWidth(const QString &text, const QFont &font, int width)
{
    TMixedStringGraphicList lines;
    TMixedStringGraphicList wrapped;
    // Escaped so that a # in the text stays a character. The height of 0 does no harm, as it only
    // scales pictures.
    BuildMixedLines(lines, EscapeMixedStringText(text), 0);
    WrapMixedLines(font, lines, wrapped, 0, width);
    return MixedLinesToText(wrapped);
}

Quad RectToQuad(const QRectF &rect)
{
    return {rect.topLeft(), rect.topRight(), rect.bottomRight(), rect.bottomLeft()};
}

QPointF RotateVector(const QPointF &vector, int angle)
{
    // Angles are tenths of a degree, clockwise where y points down: 900 turns (10, 0) into (0,
    // 10).
    return QTransform().rotate(angle / 10.0).map(vector);
}

void RotateQuad(Quad &quad, int angle)
{
    // Turns about the origin and so moves the block away from its place; AlignQuad has to follow.
    for (QPointF &corner : quad)
        corner = RotateVector(corner, angle);
}

static QRectF BoundsOf(const Quad &quad)
{
    // After turning, any corner may be the outermost one.
    const auto [left, right] = std::minmax({quad[0].x(), quad[1].x(), quad[2].x(), quad[3].x()});
    const auto [top, bottom] = std::minmax({quad[0].y(), quad[1].y(), quad[2].y(), quad[3].y()});
    return QRectF(QPointF(left, top), QPointF(right, bottom));
}

void AlignQuad(Quad &quad, const QRectF &box, quint8 hAlign, quint8 vAlign)
{
    const QRectF bounds = BoundsOf(quad);
    const QPointF centre = box.center() - bounds.center();
    // 0 aligns left or top, 1 right or bottom, and other values centre. With a box from 0 to 100
    // and bounds from -20 to 30, aligning right shifts by 70.
    const double x = hAlign == 0 ? box.left() - bounds.left() : hAlign == 1 ? box.right() - bounds.right() : centre.x();
    const double y = vAlign == 0 ? box.top() - bounds.top() : vAlign == 1 ? box.bottom() - bounds.bottom() : centre.y();
    for (QPointF &corner : quad)
        corner += QPointF(x, y);
}

double QuadOverflowSquared(const Quad &quad, const QRectF &box)
{
    // Whole units only, so that rounding is no overflow.
    const auto beyond = [](double value, double low, double high) {
        return std::trunc(std::max({low - value, value - high, 0.0}));
    };
    double sum = 0;
    for (const QPointF &corner : quad) {
        // A corner 3 units beyond the right and 2 below the bottom counts (3 + 2) squared, which
        // is 25.
        const double overflow =
            beyond(corner.x(), box.left(), box.right()) + beyond(corner.y(), box.top(), box.bottom());
        sum += overflow * overflow;
    }
    return sum;
}

void LayoutMixedText(TMixedStringGraphicList &lines, Quad &quad, const QRectF &box, const MixedTextStyle &style)
{
    const QFont font = MixedTextFont(style);
    // Brings the angle into 0 to 3599, also from below zero: -900 becomes 2700.
    const int angle = (style.angle % 3600 + 3600) % 3600;
    const auto place = [&](const TMixedStringGraphicList &block) {
        Quad placed;
        MixedLinesBoundingQuad(font, placed, block, style.lineSpacing, style.charWidth);
        RotateQuad(placed, angle);
        AlignQuad(placed, box, style.hAlign, style.vAlign);
        return placed;
    };
    if (!style.wordWrap) {
        quad = place(lines);
        return;
    }

    TMixedStringGraphicList wrapped;
    // At right angles one pass is enough. Text turned by 90 or 270 degrees runs along the box's
    // height, so that limits its lines.
    if (angle % 900 == 0) {
        WrapMixedLines(font, lines, wrapped, style.charWidth, int(angle % 1800 == 0 ? box.width() : box.height()));
        lines = std::move(wrapped);
        quad = place(lines);
        return;
    }

    // Wraps ever narrower until the corners lie in the box or stick out further than before.
    wrapped = lines;
    TMixedStringGraphicList best = lines;
    // A negative score means that nothing has been tried yet, so the first attempt, with the lines
    // as given, is taken in any case.
    double bestScore = -1;
    for (bool last = false;;) {
        const Quad placed = place(wrapped);
        const double score = QuadOverflowSquared(placed, box);
        if (bestScore < 0 || score < bestScore) {
            quad = placed;
            best = wrapped;
            bestScore = score;
        }
        if (score == 0 || score > bestScore || last)
            break;
        Quad unturned;
        MixedLinesBoundingQuad(font, unturned, wrapped, style.lineSpacing, style.charWidth);
        // Wraps the original lines anew, to 2 less than the widest line of the last attempt: a
        // block 180 wide gets the limit 178. When that no longer fits, the result is still tried
        // once, and then the loop ends.
        last = !WrapMixedLines(font, lines, wrapped, style.charWidth, int(unturned[1].x()) - 2);
    }
    // quad was stored together with best, so the lines and the outline come from the same attempt.
    lines = std::move(best);
}
