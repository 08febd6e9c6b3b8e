/*
 * Turns the texts that are seen in a drawing, and on demand simple outlines, into rows of the link
 * table. CreateTextLinks chooses the elements, reads their texts in one call, cuts them into
 * candidates of a text and a rectangle, moves overlapping ones apart and writes them in
 * thousandths. Up to that last step all places are in the drawing's own units. FindLinkTexts
 * shares the choice of seen texts but applies no options and returns only element numbers.
 */
#include "drawings/svg_hotspots.h"

#include "base/number_date_text.h"
#include "base/wide_text.h"

#include <set>

namespace
{
struct SvgLinkCandidate {
    QString text;
    QRectF place;
};
using SvgLinkCandidates = QList<SvgLinkCandidate>;

bool IsSeen(const SvgScene &scene, int element)
{
    // An element is hidden by any "none" above it, whatever it says itself, so the walk goes up
    // until there is no parent left.
    for (; element >= 0; element = scene.GetElement(element).parent) {
        if (scene.GetAttribute(element, u"display"_s) == "none"_L1 ||
            TrimText(scene.GetStyle(element, u"display"_s)) == "none"_L1)
            return false;
    }
    return true;
}

bool TextsAreUnits(const SvgScene &scene)
{
    const QList<int> marks = scene.GetElementsByTagName(u"svgmaker:init"_s);
    // Only a mark directly below the root, which is element 0, counts. Without marks the result is
    // true.
    return std::none_of(marks.begin(), marks.end(), [&](int mark) { return scene.GetElement(mark).parent == 0; });
}

QList<int> ChildrenOf(const SvgScene &scene, int element, QLatin1StringView name)
{
    QList<int> children;
    for (int inner : scene.GetElementsInside(element)) {
        // GetElementsInside also gives what lies deeper, so the parent is compared.
        if (scene.GetElement(inner).parent == element && scene.GetElement(inner).name == name)
            children << inner;
    }
    return children;
}

// A text along a path is that of the path alone.
QList<int> FindSeenTexts(const SvgScene &scene)
{
    QList<int> texts = scene.GetElementsByTagName(u"text"_s);
    texts.removeIf([&](int text) { return !ChildrenOf(scene, text, "textPath"_L1).isEmpty(); });
    // Text paths come after all texts, so the result is not in document order where a drawing has
    // both.
    texts += scene.GetElementsByTagName(u"textPath"_s);
    texts.removeIf([&](int text) { return !IsSeen(scene, text); });
    return texts;
}

bool PassesFilters(const SvgScene &scene, int text, const SvgHotspotOptions &options)
{
    if (!options.idFilter.isEmpty()) {
        // Climbs to the element directly below the root: for a text in a group inside the group
        // "a", it is the id "a" that must be in the filter.
        int top = text;
        while (scene.GetElement(top).parent > 0)
            top = scene.GetElement(top).parent;
        if (!options.idFilter.contains(scene.GetAttribute(top, u"id"_s)))
            return false;
    }
    QString sizeText = scene.GetInheritedStyle(text, u"font-size"_s);
    // Where neither the text nor anything above it names a size, the first element inside it may.
    if (const QList<int> inside = scene.GetElementsInside(text); sizeText.isEmpty() && !inside.isEmpty())
        sizeText = scene.GetStyle(inside.first(), u"font-size"_s);
    double size = 0; // also with a unit
    TryTextToFloatDot(TrimText(sizeText).replace(u',', u'.'), size);
    // A size of 0 stands for an unknown one and passes. With a minimum of 8 and a maximum of -1,
    // 7.5 is left out and 8 stays.
    return size <= 0 || ((options.minFontSize <= -1 || size >= options.minFontSize) &&
                         (options.maxFontSize <= -1 || size <= options.maxFontSize));
}

QRectF PlaceOf(const QList<QRectF> &characters)
{
    QRectF place;
    for (const QRectF &character : characters) {
        // A union ignores only null rectangles. One with a width but no height would still stretch
        // the place, so empty ones are skipped here.
        if (!character.isEmpty())
            place |= character;
    }
    return place;
}

QString CleanLinkText(QString text, const SvgHotspotOptions &options)
{
    text.removeIf([&](QChar character) { return options.removeChars.contains(character); });
    // Comes after the removal of characters, so with "-" among them "-07" ends as "7". A text of
    // zeros alone becomes empty, and AddCandidate drops it.
    while (options.stripLeadingZeros && text.startsWith(u'0'))
        text.remove(0, 1);
    return text;
}

void AddCandidate(const QString &token, QRectF place, const SvgHotspotOptions &options, SvgLinkCandidates &candidates)
{
    // The mean width is that of the token before cleaning: four characters over 40 units with 50
    // percent give 40 / 4 * 50 / 100 = 5 units on each side.
    const double dx = place.width() / double(token.size()) * options.widenPercent / 100;
    const double dy = place.height() * options.heightenPercent / 100;
    if (options.widenPercent > 0 || options.heightenPercent > 0)
        place.adjust(-dx, -dy, dx, dy);
    if (const QString text = TrimText(CleanLinkText(token, options)); !text.isEmpty())
        candidates << SvgLinkCandidate{text, place};
}

// A text that is longer than what is drawn, as a class can be, has the place of all that is drawn.
void AddTokens(const QString &text, const QList<QRectF> &characters, const SvgHotspotOptions &options,
               SvgLinkCandidates &candidates)
{
    const auto isSeparator = [&](QChar character) { return options.separatorChars.contains(character); };
    // The rectangle at an index belongs to the character at the same index of text. "12/13" cut at
    // "/" gives the ranges 0 to 2 and 3 to 5, each with the rectangles of its own characters. Two
    // separators in a row give an empty range, which is skipped.
    for (qsizetype start = 0; start < text.size();) {
        const qsizetype end = std::find_if(text.begin() + start, text.end(), isSeparator) - text.begin();
        const bool isDrawn = start < characters.size();
        if (end > start)
            AddCandidate(text.sliced(start, end - start),
                         PlaceOf(isDrawn ? characters.mid(start, end - start) : characters), options, candidates);
        start = end + 1;
    }
}

bool LieOnOneLine(const QRectF &a, const QRectF &b, double height)
{
    // With a height of 10, bottoms less than 2.5 apart are on one line.
    return height * 0.25 > qAbs(a.bottom() - b.bottom());
}

// The lines of a text: its pieces, which begin and end with the elements inside it, joined as far as they stand side by
// side.
SvgLinkCandidates ReadLines(const SvgScene &scene, int element, const QHash<int, SvgScene::Text> &texts)
{
    const SvgScene::Text &whole = texts[element];
    // Offsets into the whole text, sorted and without duplicates by the set. If "12 ab" starts at
    // 40 and an inner element with "ab" at 43, the ends are 3 and 5 and the pieces "12 " and "ab".
    std::set<qsizetype> ends{whole.text.size()};
    for (int inner : scene.GetElementsInside(element)) {
        const SvgScene::Text &piece = texts[inner];
        if (!piece.text.isEmpty())
            ends.insert({piece.start - whole.start, piece.start - whole.start + piece.text.size()});
    }
    SvgLinkCandidates lines;
    double height = -1;
    for (qsizetype start = 0; qsizetype end : ends) {
        const SvgLinkCandidate piece{whole.text.mid(start, end - start),
                                     PlaceOf(whole.characters.mid(start, end - start))};
        start = end;
        // Blank pieces before the first line are passed over, so that the height below is taken
        // from a piece that has characters.
        if (lines.isEmpty() && TrimText(piece.text).isEmpty())
            continue;
        // The first piece sets the measure for all lines of this text.
        if (lines.isEmpty())
            height = piece.place.height();
        if (lines.isEmpty() || !LieOnOneLine(lines.last().place, piece.place, height))
            lines << piece;
        else
            lines.last() = {lines.last().text + piece.text, lines.last().place | piece.place};
    }
    // AddText asks whether there is more than one line, so blank ones at the end must not count.
    while (!lines.isEmpty() && TrimText(lines.last().text).isEmpty())
        lines.removeLast();
    return lines;
}

void AddText(const SvgScene &scene, int element, const QHash<int, SvgScene::Text> &texts,
             const SvgHotspotOptions &options, SvgLinkCandidates &candidates)
{
    if (options.byTextChunks) {
        // Lines are neither cut at separators nor called by their class. A text that turns out to
        // be a single line goes on below, where both apply.
        if (const SvgLinkCandidates lines = ReadLines(scene, element, texts); lines.size() > 1) {
            for (const SvgLinkCandidate &line : lines)
                AddCandidate(line.text, line.place, options, candidates);
            return;
        }
    }
    const SvgScene::Text &drawn = texts[element];
    // The characters must be shifted as far as the trimming moved the text: for "  12" the first
    // two rectangles are left out, or each token would get the place of its neighbours.
    const QString trimmed = TrimText(drawn.text);
    if (options.useClassAttribute)
        AddTokens(TrimText(scene.GetInheritedAttribute(element, u"class"_s)), drawn.characters, options, candidates);
    else
        AddTokens(trimmed, drawn.characters.mid(drawn.text.indexOf(trimmed)), options, candidates);
}

// Those that overlap meet in the middle.
void SeparateCandidates(SvgLinkCandidates &candidates)
{
    // Takes the earlier candidate to stand to the left of the later one, or above it. On one line,
    // a right edge at 12 and a left edge at 10 overlap by 2, and both move to 11.
    for (qsizetype i = 0; i < candidates.size(); ++i) {
        for (qsizetype j = i + 1; j < candidates.size(); ++j) {
            QRectF &a = candidates[i].place;
            QRectF &b = candidates[j].place;
            if (!a.intersects(b))
                continue;
            if (LieOnOneLine(a, b, qMax(a.height(), b.height()))) {
                const double half = (a.right() - b.left()) / 2;
                a.setRight(a.right() - half);
                b.setLeft(b.left() + half);
            } else {
                const double half = (a.bottom() - b.top()) / 2;
                a.setBottom(a.bottom() - half);
                b.setTop(b.top() + half);
            }
        }
    }
}

void WriteLink(const SvgScene &scene, int element, const QString &text, QRectF place, const SvgHotspotOptions &options,
               THotSpotLinksArray &links)
{
    if (options.transformByCtm) {
        // Mapping comes first, because the corner of the view box is given in the drawing's
        // coordinates and not in those of the text.
        place = scene.GetCtm(element).mapRect(place).translated(-scene.GetViewBox().topLeft());
        // Moves the place without shrinking it: one from -3 to 7 becomes 0 to 10.
        place.moveTo(qMax(place.left(), 0.0), qMax(place.top(), 0.0));
    }
    const auto coordinate = [](double value) { return QString::number(qRound64(value * 1000)); };
    AddSenHotspotRow(links, text, u"N"_s, coordinate(place.left()), coordinate(place.top()), coordinate(place.right()),
                     coordinate(place.bottom()));
}

// Shapes

// All of them, or none when one is no number or a pair.
std::vector<double> ReadNumbers(QStringView text)
{
    std::vector<double> numbers;
    for (QStringView piece : text.split(u' ', Qt::SkipEmptyParts)) {
        // The new number is added first and filled in place. Callers check how many numbers they
        // get, so the empty list for a bad piece makes them refuse the shape.
        if (piece.contains(u',') || !TryTextToFloatDot(piece.toString(), numbers.emplace_back()))
            return {};
    }
    return numbers;
}

QRectF BoundsOf(const QPolygonF &corners)
{
    return corners.size() < 3 ? QRectF() : corners.boundingRect();
}

// An outline that was drawn with straight curves, as one command of capital letters after the other.
QRectF ReadOutline(const QString &path)
{
    QPolygonF corners;
    // A command is one character other than a space, dot or digit, with the numbers after it. A
    // comma, a minus sign or a closing "Z" therefore counts as a command too, and the check below
    // refuses the whole outline.
    static const QRegularExpression command(u"([^ .0-9])([ .0-9]*)"_s);
    for (auto match = command.globalMatch(path); match.hasNext();) {
        const QRegularExpressionMatch found = match.next();
        const std::vector<double> n = ReadNumbers(found.capturedView(2));
        const bool isStart = corners.isEmpty();
        if (found.capturedView(1) != (isStart ? u"M" : u"C") || n.size() != (isStart ? 2 : 6))
            return {};
        // The last pair is where the command ends. A curve is straight here only if its two
        // control points lie there as well, within 0.01, as in "C 10 0 10 0 10 0".
        const QPointF corner(n[n.size() - 2], n.back());
        for (size_t i = 0; i < n.size(); i += 2) {
            if (qAbs(n[i] - corner.x()) > 0.01 || qAbs(n[i + 1] - corner.y()) > 0.01)
                return {};
        }
        corners << corner;
    }
    // The start counts as a corner, and so does a return to it: a rectangle drawn back to its
    // start has five.
    return corners.size() >= 4 && corners.size() <= 6 ? BoundsOf(corners) : QRectF();
}

QRectF ReadSmallPolygon(const QString &points)
{
    const std::vector<double> numbers = ReadNumbers(points);
    // Three to five corners of two numbers each.
    if (numbers.size() < 6 || numbers.size() > 10 || numbers.size() % 2)
        return {};
    QPolygonF corners;
    for (size_t i = 0; i < numbers.size(); i += 2)
        corners << QPointF(numbers[i], numbers[i + 1]);
    return BoundsOf(corners);
}

void AddShapes(const SvgScene &scene, const SvgHotspotOptions &options, THotSpotLinksArray &links)
{
    const auto add = [&](const QString &name, const QString &attribute, QRectF (*read)(const QString &)) {
        for (int shape : scene.GetElementsByTagName(name)) {
            const int parent = scene.GetElement(shape).parent;
            const QRectF place = read(scene.GetAttribute(shape, attribute));
            // A null place is how both readers refuse a shape.
            if (place.isNull() || scene.GetElement(parent).name != "g"_L1)
                continue;
            // The name comes from the group around the shape. Filters, separators and widening
            // play no part for shapes.
            const QString text = CleanLinkText(scene.GetAttribute(parent, u"class"_s), options);
            if (!text.isEmpty())
                WriteLink(scene, shape, text, place, options, links);
        }
    };
    add(u"path"_s, u"d"_s, ReadOutline);
    add(u"polygon"_s, u"points"_s, ReadSmallPolygon);
}

// Asked for at once, see SvgScene::ReadTexts.
QHash<int, SvgScene::Text> ReadAllTexts(const SvgScene &scene, const QList<int> &elements)
{
    std::vector<SvgScene::Text> texts = scene.ReadTexts(elements);
    QHash<int, SvgScene::Text> result;
    // Relies on ReadTexts giving one text for each element, in the same order.
    for (qsizetype i = 0; i < elements.size(); ++i)
        result[elements[i]] = std::move(texts[size_t(i)]);
    return result;
}
} // namespace

QList<int> FindLinkTexts(const SvgScene &scene)
{
    const QList<int> texts = FindSeenTexts(scene);
    if (TextsAreUnits(scene))
        return texts;
    QList<int> words;
    for (int text : texts) {
        // Where words are the units, a text gives its direct "tspan" elements and none if it has
        // no such element, while a text path stands for itself.
        words += scene.GetElement(text).name == "text"_L1 ? ChildrenOf(scene, text, "tspan"_L1) : QList<int>{text};
    }
    return words;
}

void CreateTextLinks(const SvgScene &scene, THotSpotLinksArray &links, const SvgHotspotOptions &options)
{
    links.Clear();
    const bool whole = options.byTextChunks || TextsAreUnits(scene);
    QList<int> elements = FindSeenTexts(scene);
    elements.removeIf([&](int element) { return !PassesFilters(scene, element, options); });
    QList<int> read;
    for (int element : elements) {
        read << element;
        // Words and lines need the texts of the inner elements as well; for a whole text its own
        // is enough.
        if (!whole || options.byTextChunks)
            read += scene.GetElementsInside(element);
    }
    const QHash<int, SvgScene::Text> texts = ReadAllTexts(scene, read);
    for (int element : elements) {
        SvgLinkCandidates candidates;
        for (int unit : whole ? QList<int>{element} : ChildrenOf(scene, element, "tspan"_L1))
            AddText(scene, unit, texts, options, candidates);
        // Done for one text at a time and after widening, so places of different texts may still
        // overlap.
        SeparateCandidates(candidates);
        for (const SvgLinkCandidate &candidate : candidates)
            WriteLink(scene, element, candidate.text, candidate.place, options, links);
    }
    if (options.withShapes)
        AddShapes(scene, options, links);
}
