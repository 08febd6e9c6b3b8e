/*
 * Turns a binary CGM file into a list of shapes and a tree of its objects. The reader walks the
 * elements in file order, looks for a handler by group and number, and lets it read the element's
 * own parameters. Settings change the reader's state; what draws uses that state as it stands at
 * that moment, so the order matters. Coordinates are mirrored on the way in so that y grows
 * downwards. Lines and areas are gathered while a figure is open and otherwise go, like texts and
 * pictures, straight to the list.
 */
#include "drawings/cgm_file.h"

#include "drawings/cgm_parameters.h"
#include "drawings/cgm_spline.h"
#include "drawings/cgm_tiles.h"

#include "base/translation.h"
#include "imaging/raster_image.h"

#include <QBuffer>
#include <QFontMetricsF>

namespace
{
// Larger drawings would take all the memory, or minutes for each step of zoom.
constexpr qsizetype MaxPoints = 5'000'000;
// 1.2 m at 300 dpi are about 14173 pixels and 0.84 m about 9921; at 4 bytes each that makes some
// 562 million bytes.
constexpr double MaxPictureBytes = 600'000'000; // a sheet of 1.2 x 0.84 m in colour, scanned at 300 dpi
constexpr size_t MaxDepth = 200;                // of objects in objects

// Packs both into one key: group 4 and number 21 give 4 << 8 | 21 = 1045. Numbers have 7 bits in
// the file, so they stay clear of the group, and key >> 8 gives the group back.
constexpr int Element(int group, int number)
{
    return group << 8 | number;
}

// How wide lines are can be given in four ways.
enum WidthMode { Absolute, Scaled, Fractional, Millimetres };

// The reader keeps one for lines and one for edges. A pen is made from it when a shape is added,
// so later settings leave earlier shapes alone.
struct LineLook {
    Qt::PenStyle style = Qt::SolidLine;
    double width = 1;
    bool inPixels = true; // else in units of the drawing
    QColor color = Qt::black;
    QList<qreal> dashes{}; // in units of the drawing, in place of the style

    // QPen counts dashes in widths of the pen, hence the division: a dash of 6 units and a width
    // of 2 give 3. Without a width in units of the drawing that cannot be done, and the style
    // alone holds.
    QPen Pen() const
    {
        QPen pen(color, width, style, Qt::RoundCap, Qt::RoundJoin);
        pen.setCosmetic(inPixels);
        if (!dashes.isEmpty() && !inPixels && width > 0) {
            QList<qreal> pattern = dashes;
            for (qreal &length : pattern)
                length /= width;
            pen.setDashPattern(pattern);
            // Round caps would make each dash longer by half a width at both ends and eat up the
            // gaps.
            pen.setCapStyle(Qt::FlatCap);
        }
        return pen;
    }
};

// In the order of the file's numbers, from which the value is cast. Empty, or a number beyond the
// list, gets no brush in AddArea.
enum Interior { Hollow, Solid, Pattern, Hatch, Empty };

// Both directions have length 1 and are in coordinates of the drawing, where y grows downwards;
// that is why up starts as (0, -1).
struct TextLook {
    QString family;
    double height = 0; // of a capital letter; 0: a hundredth of the drawing
    double expansion = 1;
    QPointF up{0, -1};
    QPointF base{1, 0};
    int horizontal = 0;
    int vertical = 0;
    QColor color = Qt::black;
};

// The points at angles from the first axis of an ellipse on to the second. Angles are in radians.
QPainterPath EllipseArc(const QPointF &center, const QPointF &first, const QPointF &second, double from, double sweep)
{
    // The arc is made on a unit circle and then stretched. Qt has the point at 90 degrees at (0,
    // -1), so the minus signs below take it to the second axis, while (1, 0) goes to the first.
    const QRectF circle(-1, -1, 2, 2);
    QPainterPath arc;
    arc.arcMoveTo(circle, qRadiansToDegrees(from));
    arc.arcTo(circle, qRadiansToDegrees(from), qRadiansToDegrees(sweep));
    return QTransform(first.x(), first.y(), -second.x(), -second.y(), center.x(), center.y()).map(arc);
}

// Positive when b is clockwise from a as seen on the screen: (1, 0) and (0, 1) give 1. It is 0
// when both lie on one line.
double Cross(const QPointF &a, const QPointF &b)
{
    return a.x() * b.y() - a.y() * b.x();
}

// The direction in which a vector leaves the middle of an ellipse.
double AngleOf(const QPointF &vector, const QPointF &first, const QPointF &second)
{
    // The vector is taken apart into shares of both axes, whose common divisor matters only by its
    // sign. For axes (2, 0) and (0, 1) the vector (2, 1) gives atan2(2, 2), 45 degrees, though it
    // looks flatter: angles are those on the circle before stretching, as EllipseArc needs them.
    const double side = Cross(first, second) < 0 ? -1 : 1;
    return std::atan2(side * Cross(first, vector), side * Cross(vector, second));
}

// The result is above 0 and at most a full turn, so equal angles make a whole ellipse. From 5.5 to
// 0.5, fmod gives -5, and a turn more makes about 1.28.
double SweepOf(double from, double to)
{
    const double sweep = std::fmod(to - from, 2 * M_PI);
    return sweep <= 0 ? sweep + 2 * M_PI : sweep;
}

// Handlers get at their values through m_parameters, which ReadElements sets for the time of one
// element. An object of this class is used up by one call of Read.
class CgmReader
{
public:
    CgmDrawing Read(const QByteArray &file);

private:
    using Reader = void (*)(CgmReader &reader, CgmParameters &parameters);
    static const QHash<int, Reader> &GetReaders();
    void ReadElements(QByteArrayView data);

    // Values
    QPointF Vector();
    QPointF Point();
    QPolygonF Points();
    QColor Color();
    QColor DirectColor(int bits);
    void ReadWidth(LineLook &look, WidthMode mode);
    void ReadLineStyle(LineLook &look);

    // Shapes
    void Add(CgmShape shape);
    void AddLine(const QPainterPath &path);
    void AddArea(const QPainterPath &path);
    void AddOpenOrClosed(QPainterPath path, const QPointF &center, bool canBeClosed);
    void AddText(const QString &text, double width);

    // Elements
    void BeginObject();
    void EndObject();
    void ObjectAttribute();
    void EndFigure();
    void Defaults();
    void Extent();
    void LineType();
    void ColorExtent();
    void ColorTable();
    void ClipRectangle();
    void Lines();
    void Polygon();
    void DisjointLines();
    void PolygonSet();
    void Bezier();
    void Spline(bool isRational);
    void Parabola();
    void TakeMemory(const QSize &picture, int bits);
    QImage NewPicture(const QSize &size, int bits);
    std::function<quint32()> GetCellReader(int bits);
    void ReadRow(QImage &picture, int row, int bits, bool isPacked);
    void CellArray();
    void BeginTiles();
    QImage ReadColorTile(int compression, int rowPadding, int bits);
    void Tile(bool hasTwoColors);
    void Rectangle();
    void Circle();
    void ArcByPoints(bool canBeClosed);
    void ArcByCenter(bool canBeClosed, bool reversed);
    void EllipseArcs(bool isWhole, bool canBeClosed);
    void Text(bool hasBox);
    void AppendText();
    void TextDirection();
    void Markers();

    CgmDrawing m_drawing;
    // Handed to each CgmParameters made here, so a setting counts from the element after it.
    CgmPrecisions m_precisions;
    CgmParameters *m_parameters = nullptr;
    // Set by the element that ends the file. It stops the loop in ReadElements, and Read takes a
    // file without it as damaged.
    bool m_ended = false;
    bool m_inDefaults = false;
    // Counted over the whole file, not for each shape, and compared with MaxPoints.
    qsizetype m_points = 0;

    // New nodes go only below the innermost open object, so the list of children that holds an
    // open node does not grow while its address is kept here.
    std::vector<std::pair<XmlNode *, int>> m_objects; // the open ones with their numbers
    int m_objectCount = 0;

    // Mirrors and moves, but does not scale: m11 and m22 are 1 or -1. Lengths can therefore be
    // used as read, and the code for arcs, vectors and tiles relies on it.
    QTransform m_fromFile; // from the coordinates of the file to those of the drawing
    bool m_colorsAreDirect = false;
    int m_colorParts = 3;
    // The lowest and highest value of each part of a colour. While the highest is not above the
    // lowest, DirectColor takes the full range of the bits.
    std::array<std::pair<quint32, quint32>, 4> m_colorExtent{};
    QHash<quint32, QColor> m_colors{{0, Qt::white}, {1, Qt::black}};
    WidthMode m_lineWidthMode = Scaled;
    WidthMode m_edgeWidthMode = Scaled;
    QHash<int, QList<qreal>> m_lineTypes; // the dashes and gaps of those that the file defines
    double m_millimetres = 0;             // in a unit of the file; 0: unknown

    LineLook m_line;
    LineLook m_edge;
    bool m_showEdges = false;
    Interior m_interior = Hollow;
    int m_hatch = 1;
    QColor m_fillColor = Qt::black;
    QColor m_markerColor = Qt::black;
    int m_markerType = 3;
    QStringList m_fonts;
    TextLook m_text;
    QString m_openText; // until its last piece has come
    QPointF m_textPlace;
    double m_textWidth = 0;
    // Has a value between the begin and the end of a figure, even when nothing has been gathered
    // yet.
    std::optional<QPainterPath> m_figure;
    // Has a value between the begin and the end of an array of tiles, and counts the tiles that
    // have come.
    std::optional<CgmTileArray> m_tiles;
    double m_pictureBytes = 0; // read so far
    bool m_clips = true;
    QRectF m_clip;
};

// Values

QPointF CgmReader::Vector()
{
    // A direction, so it is mirrored like a point but not moved, and it does not count towards
    // MaxPoints.
    const double x = m_parameters->Vdc();
    const double y = m_parameters->Vdc();
    return {x * m_fromFile.m11(), y * m_fromFile.m22()};
}

QPointF CgmReader::Point()
{
    // Checked before the point is kept, so a file that claims endless points fails before they
    // fill the memory.
    if (++m_points > MaxPoints)
        throw CVException(TranslateText(u"!!Die Zeichnung ist zu groß."_s));
    // Two statements, because the order in which arguments of a call are evaluated is not fixed
    // and y could be read first.
    const double x = m_parameters->Vdc();
    const double y = m_parameters->Vdc();
    return m_fromFile.map(QPointF(x, y));
}

// Takes everything that is left, so it has to be the last thing read from an element.
QPolygonF CgmReader::Points()
{
    QPolygonF points;
    while (!m_parameters->AtEnd())
        points << Point();
    return points;
}

QColor CgmReader::DirectColor(int bits)
{
    std::array<int, 4> parts{};
    for (int i = 0; i < m_colorParts; ++i) {
        auto [low, high] = m_colorExtent[size_t(i)];
        // With 8 bits and a lowest value of 0 the highest becomes 255. The shift is done in 64
        // bits, as 32 places are too many for a 32-bit number.
        if (high <= low)
            high = low + quint32((quint64(1) << bits) - 1);
        // In doubles, so that a value below the lowest gets negative instead of wrapping round.
        // From 0 to 1023, a value of 512 becomes 127.6 and is rounded to 128.
        const double value = (double(m_parameters->Unsigned(bits)) - low) / (double(high) - low);
        parts[size_t(i)] = qBound(0, qRound(value * 255), 255);
    }
    return m_colorParts == 4 ? QColor::fromCmyk(parts[0], parts[1], parts[2], parts[3]).toRgb()
                             : QColor(parts[0], parts[1], parts[2]);
}

QColor CgmReader::Color()
{
    // The table is looked up at once: entries that change later leave what was drawn before as it
    // is. A number without an entry is black.
    return m_colorsAreDirect ? DirectColor(m_precisions.color)
                             : m_colors.value(m_parameters->Unsigned(m_precisions.colorIndex), Qt::black);
}

void CgmReader::ReadWidth(LineLook &look, WidthMode mode)
{
    const double width = std::abs(mode == Absolute ? m_parameters->Vdc() : m_parameters->Real());
    // Scaled widths are taken as pixels at each zoom. Millimetres fall back to that when the file
    // does not say how long its unit is.
    look.inPixels = mode == Scaled || (mode == Millimetres && m_millimetres <= 0);
    // A fraction of the longer side: 0.001 of 32767 is a width of about 32.8 units. Millimetres
    // are divided by the length of a unit, so 0.5 mm at 0.1 mm a unit are 5 units.
    if (mode == Fractional)
        look.width = width * qMax(m_drawing.extent.width(), m_drawing.extent.height());
    else
        look.width = mode == Millimetres && m_millimetres > 0 ? width / m_millimetres : width;
}

void CgmReader::ReadLineStyle(LineLook &look)
{
    // The first five are the same here and there.
    const int type = m_parameters->Index();
    // Other types start out solid. If the file has defined dashes for the type, Pen puts them in
    // place of this style.
    look.style = type >= 1 && type <= 5 ? Qt::PenStyle(type) : Qt::SolidLine;
    look.dashes = m_lineTypes.value(type);
}

// Shapes

void CgmReader::Add(CgmShape shape)
{
    // Ties the shape to the innermost open object by its number; -1 stands for none.
    shape.part = m_objects.empty() ? -1 : m_objects.back().second;
    // A line reaches out of its path by half its width. A cosmetic pen has no fixed width in the
    // drawing, so its bounds are those of the path alone.
    const double margin = shape.pen.isCosmetic() ? 0 : shape.pen.widthF() / 2;
    shape.bounds = shape.path.boundingRect().adjusted(-margin, -margin, margin, margin);
    if (m_clips)
        shape.clip = m_clip;
    // A quarter of each side, so a sixteenth of the pixels. A side of 1 pixel would round to 0,
    // hence the lower limit.
    if (!shape.picture.isNull())
        shape.reduced = ScaleSmoothly(shape.picture, (shape.picture.size() / 4).expandedTo({1, 1}));
    m_drawing.shapes.push_back(std::move(shape));
}

void CgmReader::AddLine(const QPainterPath &path)
{
    if (path.isEmpty())
        return;
    // In a figure, lines become one outline: the first replaces the empty path, and connectPath
    // joins each further one to the end of the last with a straight line.
    if (!m_figure)
        Add({.path = path, .pen = m_line.Pen()});
    else if (m_figure->isEmpty())
        m_figure = path;
    else
        m_figure->connectPath(path);
}

void CgmReader::AddArea(const QPainterPath &path)
{
    // Fill and edges are chosen only when EndFigure passes the whole figure through here again,
    // with m_figure cleared.
    if (m_figure) {
        m_figure->addPath(path);
        return;
    }
    // Hatches count from 1 in the file: 3 takes the entry at 2, BDiagPattern. Numbers outside 1 to
    // 6 use the nearest end of the list.
    constexpr Qt::BrushStyle hatches[] = {Qt::HorPattern,   Qt::VerPattern,   Qt::BDiagPattern,
                                          Qt::FDiagPattern, Qt::CrossPattern, Qt::DiagCrossPattern};
    // A hollow area without edges would not be seen at all, so further down it gets an outline of
    // one pixel in the colour of the fill.
    QPen pen = m_showEdges ? m_edge.Pen() : QPen(Qt::NoPen);
    QBrush brush;
    if (m_interior == Solid)
        brush = m_fillColor;
    else if (m_interior == Pattern)
        brush = QBrush(m_fillColor, Qt::Dense4Pattern);
    else if (m_interior == Hatch)
        brush = QBrush(m_fillColor, hatches[qBound(1, m_hatch, 6) - 1]);
    else if (m_interior == Hollow && !m_showEdges)
        pen = LineLook{.color = m_fillColor}.Pen();
    Add({.path = path, .pen = pen, .brush = brush});
}

// Where the arc can be closed, the way to do it is the next value of the element. Callers must
// therefore have read everything else before the call.
void CgmReader::AddOpenOrClosed(QPainterPath path, const QPointF &center, bool canBeClosed)
{
    if (!canBeClosed) {
        AddLine(path);
        return;
    }
    // 0 closes by way of the centre, like a slice of a pie. Otherwise closeSubpath draws the
    // straight chord between both ends.
    if (m_parameters->Enum() == 0)
        path.lineTo(center);
    path.closeSubpath();
    AddArea(path);
}

void CgmReader::AddText(const QString &text, double width)
{
    QFont font(m_text.family);
    // The size cancels out again: capitals measured as 72 high that should be 36 get a scale of
    // 0.5.
    font.setPixelSize(100);
    const QFontMetricsF metrics(font);
    const double textWidth = metrics.horizontalAdvance(text);
    const double height = m_text.height > 0 ? m_text.height : m_drawing.extent.height() / 100;
    // A font that reports no height for capitals must not lead to a division by 0.
    const double scale = height / qMax(1.0, metrics.capHeight());
    double wider = m_text.expansion;
    // The box only makes text narrower. A text 400 wide at a scale of 0.5 needs 200; in a box of
    // 100 the factor becomes 0.5, in place of the expansion from the file. An empty text has no
    // width and does not get to the division.
    if (width > 0 && textWidth * scale * wider > width)
        wider = width / (textWidth * scale);

    // Left, middle or right; top, capital letters, middle, base line or bottom.
    const double x = m_text.horizontal == 2 ? -textWidth / 2 : m_text.horizontal == 3 ? -textWidth : 0;
    // How far the base line lies below the place, by the number of the alignment: 1 moves it down
    // by the ascent, 5 up by the descent. 0 and unknown numbers leave it at the place.
    const double down[] = {0, metrics.ascent(), metrics.capHeight(), metrics.capHeight() / 2, 0, -metrics.descent()};
    QPainterPath path;
    path.addText(x, down[m_text.vertical > 0 && m_text.vertical < 6 ? m_text.vertical : 0], font, text);
    // The factor acts along the base line only, so the letters keep their height.
    const QPointF right = m_text.base * scale * wider;
    const QPointF up = m_text.up * scale;
    // Text is laid out with y downwards, so the top of a letter has a negative y. The minus signs
    // turn that into the direction of up.
    const QTransform place(right.x(), right.y(), -up.x(), -up.y(), m_textPlace.x(), m_textPlace.y());
    // Outlines that overlap within a letter would leave holes with the default odd-even rule.
    path.setFillRule(Qt::WindingFill);
    Add({.path = place.map(path), .brush = m_text.color, .isText = true});
}

// The file's structure

void CgmReader::ReadElements(QByteArrayView data)
{
    CgmParameters elements(data, m_precisions);
    // An element has at least the two bytes of its head; a single byte left over at the end is
    // ignored.
    while (!m_ended && elements.Left() >= 2) {
        // 4 bits for the group, 7 for the number and 5 for the length: 0x4062 is group 4, number
        // 3, with 2 bytes of parameters.
        const quint32 head = elements.Unsigned(16);
        const int element = Element(int(head >> 12), int(head >> 5 & 0x7F));
        QByteArrayView parameters;
        QByteArray joined;
        if ((head & 0x1F) < 0x1F) {
            parameters = elements.Take(head & 0x1F);
            // Heads start at even places, so a parameter list of odd length has a byte of padding
            // behind it.
            elements.SkipToEvenByte();
        } else {
            // A length of 31 marks the long form: each piece has its own word in front, the top
            // bit for "more follows" and 15 bits of length. The start value only lets the loop
            // begin.
            for (quint32 part = 0x8000; part & 0x8000;) {
                part = elements.Unsigned(16);
                const QByteArrayView piece = elements.Take(part & 0x7FFF);
                elements.SkipToEvenByte();
                // A single piece is used where it lies. Several are copied together, and the view
                // then points into joined, which has to live until the handler is done.
                if (joined.isEmpty() && !(part & 0x8000))
                    parameters = piece;
                else
                    parameters = joined += piece;
            }
        }
        const Reader reader = GetReaders().value(element);
        if (!reader) {
            // What draws stands in the fourth group, and copies of other drawings in the eighth. An edge between the
            // pieces of a figure is there anyway.
            m_drawing.isIncomplete |= (element >> 8 == 4 && element != Element(4, 21)) || element == Element(8, 2);
            continue;
        }
        CgmParameters current(parameters, m_precisions);
        // Elements inside of defaults set this pointer for themselves. Without putting it back,
        // also after an exception, it would point to an object that is gone.
        const QScopedValueRollback scope(m_parameters, &current);
        reader(*this, current);
    }
}

CgmDrawing CgmReader::Read(const QByteArray &file)
{
    m_drawing.model = std::make_unique<XmlNode>(u"Model"_s);
    // These hold until the file sets its extent. The matrix turns y = 32767, the top in the file,
    // into 0.
    m_drawing.extent = {0, 0, 32767, 32767};
    m_fromFile = QTransform(1, 0, 0, -1, 0, 32767);
    ReadElements(file);
    // Data that runs out before the end element means that the file was cut off.
    if (!m_ended)
        ThrowDamagedDrawing();
    // A member is not moved by a plain return. Afterwards the reader has no drawing any more.
    return std::move(m_drawing);
}

void CgmReader::Defaults()
{
    // Defaults within defaults are refused; otherwise a file could nest them until the stack is
    // full.
    if (std::exchange(m_inDefaults, true))
        ThrowDamagedDrawing();
    // The parameters are elements themselves, run by the same handlers as those outside.
    ReadElements(m_parameters->Take(m_parameters->Left()));
    m_inDefaults = false;
}

void CgmReader::BeginObject()
{
    // Limits the depth of the tree, not the number of objects in it.
    if (m_objects.size() >= MaxDepth)
        ThrowDamagedDrawing();
    XmlNode &parent = m_objects.empty() ? *m_drawing.model : *m_objects.back().first;
    XmlNode &object = parent.AddChild(u"Part"_s);
    object.SetAttribute(u"id"_s, m_parameters->Text());
    // Numbers follow the order in which objects begin, from 0, and shapes refer to them. They are
    // not reused after the object ends.
    m_objects.emplace_back(&object, m_objectCount++);
}

void CgmReader::EndObject()
{
    if (m_objects.empty())
        ThrowDamagedDrawing();
    m_objects.pop_back();
}

// Names and other texts of objects. Regions and the like are not needed here.
void CgmReader::ObjectAttribute()
{
    constexpr int fixedText = 13;
    constexpr int text = 14;
    const QString name = m_parameters->Text();
    // The value is a record with its own type and count in front, so it gets a reader of its own.
    const QByteArray record = m_parameters->Bytes();
    CgmParameters values(record, m_precisions);
    const int type = values.Index();
    // The count is read by the last condition, after the type. That also moves on to the first
    // text, the only one of several that is used.
    if (m_objects.empty() || (type != fixedText && type != text) || values.Integer() < 1)
        return;
    const QString value = values.Text();
    XmlNode &object = *m_objects.back().first;
    // The name and being hidden become attributes of the object itself, and are still listed below
    // with the others.
    if (name == "name"_L1)
        object.SetAttribute(u"name"_s, value);
    if (name == "visibility"_L1 && value == "off"_L1)
        object.SetAttribute(u"visible"_s, u"false"_s);
    XmlNode &attribute = object.AddChild(u"Attribute"_s);
    attribute.SetAttribute(u"name"_s, name);
    attribute.SetAttribute(u"value"_s, value);
}

void CgmReader::EndFigure()
{
    // The figure is taken out first: with m_figure still set, AddArea would add the path to the
    // figure instead of drawing it. An end without a begin does nothing.
    if (const std::optional<QPainterPath> figure = std::exchange(m_figure, std::nullopt); figure && !figure->isEmpty())
        AddArea(*figure);
}

// Settings

void CgmReader::Extent()
{
    // Braces keep the order of the calls.
    const QPointF first{m_parameters->Vdc(), m_parameters->Vdc()};
    // The corners can come in any order, so the rectangle is normalized before its size is used.
    const QPointF second{m_parameters->Vdc(), m_parameters->Vdc()};
    const QRectF extent = QRectF(first, second).normalized();
    if (extent.isEmpty())
        ThrowDamagedDrawing();
    // The first corner is seen at the bottom left.
    const double right = second.x() > first.x() ? 1 : -1;
    // For corners (0, 0) and (100, 50), y becomes 50 - y. For (0, 50) and (100, 0) it stays y, and
    // the first corner is at the bottom again.
    const double up = second.y() > first.y() ? 1 : -1;
    m_fromFile = QTransform(right, 0, 0, -up, -first.x() * right, second.y() * up);
    m_drawing.extent = QRectF({}, extent.size());
}

void CgmReader::LineType()
{
    const int type = m_parameters->Index();
    // The length of one whole repeat. The numbers after it give only the proportions of dashes and
    // gaps.
    const double length = std::abs(m_parameters->Vdc());
    QList<qreal> dashes;
    while (!m_parameters->AtEnd())
        dashes << std::abs(m_parameters->Integer());
    const double sum = std::accumulate(dashes.begin(), dashes.end(), 0.0);
    // Dashes need their gaps, and the sum is a divisor below. A definition that fails here leaves
    // the type as it was.
    if (dashes.size() % 2 || length <= 0 || sum <= 0)
        return;
    // A length of 12 with 2, 1, 2, 1 has the sum 6, which makes 4, 2, 4, 2.
    for (qreal &dash : dashes)
        dash *= length / sum;
    m_lineTypes[type] = dashes;
}

void CgmReader::ColorExtent()
{
    // The lowest values of all parts come first and then the highest, not pair by pair.
    for (int i = 0; i < m_colorParts; ++i)
        m_colorExtent[size_t(i)].first = m_parameters->Unsigned(m_precisions.color);
    for (int i = 0; i < m_colorParts; ++i)
        m_colorExtent[size_t(i)].second = m_parameters->Unsigned(m_precisions.color);
}

void CgmReader::ColorTable()
{
    // One number, then colours for it and those that follow. Three parts of 8 bits need 3 bytes,
    // so a byte of padding does not become an entry.
    for (quint32 i = m_parameters->Unsigned(m_precisions.colorIndex);
         m_parameters->Left() >= m_colorParts * m_precisions.color / 8; ++i)
        m_colors[i] = DirectColor(m_precisions.color);
}

void CgmReader::ClipRectangle()
{
    // In a statement of its own, to be read before the opposite corner. Mirroring can swap top and
    // bottom, hence normalized below.
    const QPointF first = Point();
    m_clip = QRectF(first, Point()).normalized();
}

// Lines and areas

void CgmReader::Lines()
{
    QPainterPath path;
    path.addPolygon(Points());
    AddLine(path);
}

void CgmReader::Polygon()
{
    QPainterPath path;
    path.addPolygon(Points());
    path.closeSubpath();
    AddArea(path);
}

void CgmReader::DisjointLines()
{
    const QPolygonF points = Points();
    QPainterPath path;
    // Points go in pairs: 5 of them give two lines, and the last is left out.
    for (qsizetype i = 0; i + 1 < points.size(); i += 2) {
        path.moveTo(points[i]);
        path.lineTo(points[i + 1]);
    }
    AddLine(path);
}

// Each point says whether an edge goes to the next one, and whether that closes the outline.
void CgmReader::PolygonSet()
{
    QPainterPath path;
    QPolygonF outline;
    while (!m_parameters->AtEnd()) {
        outline << Point();
        // 0 and 1 go on with the outline, 2 and 3 end it. Whether the edge is to be seen makes no
        // difference here.
        if (m_parameters->Enum() < 2)
            continue;
        path.addPolygon(outline);
        path.closeSubpath();
        outline.clear();
    }
    // One path for every outline, so with the odd-even rule an inner one is a hole in the outer
    // one.
    AddArea(path);
}

void CgmReader::Bezier()
{
    // Joined curves share their end points: 7 points make two of them, starting at 0 and 3, while
    // two separate curves need 8.
    const bool isContinuous = m_parameters->Index() == 2;
    const QPolygonF points = Points();
    QPainterPath path;
    for (qsizetype i = 0; i + 3 < points.size(); i += isContinuous ? 3 : 4) {
        if (i == 0 || !isContinuous)
            path.moveTo(points[i]);
        path.cubicTo(points[i + 1], points[i + 2], points[i + 3]);
    }
    AddLine(path);
}

void CgmReader::Spline(bool isRational)
{
    CgmSpline spline{.order = m_parameters->Integer(), .points = {}, .knots = {}};
    const int count = m_parameters->Integer();
    // A point takes at least a byte, so a larger count cannot be true. That is found out before
    // the loop runs.
    if (count < 1 || count > m_parameters->Left())
        ThrowDamagedDrawing();
    for (int i = 0; i < count; ++i)
        spline.points << Point();
    // One knot for each point and as many more as the order: 4 points of order 4 have 8. The
    // bounds keep a wild order from running on before IsValid looks at it.
    for (int i = 0; i < count + qBound(0, spline.order, count); ++i)
        spline.knots << m_parameters->Real();
    spline.from = m_parameters->Real();
    spline.to = m_parameters->Real();
    for (int i = 0; isRational && i < count; ++i)
        spline.weights << m_parameters->Real();
    if (!spline.IsValid())
        ThrowDamagedDrawing();
    QPainterPath path;
    path.addPolygon(spline.GetCurve());
    AddLine(path);
}

void CgmReader::Parabola()
{
    const QPointF tangents = Point(); // where those of both ends meet
    // The point where both tangents meet is the control point of a quadratic curve, and that is
    // exactly this parabola.
    QPainterPath path(Point());
    path.quadTo(tangents, Point());
    AddLine(path);
}

void CgmReader::Rectangle()
{
    const QPointF first = Point();
    QPainterPath path;
    path.addRect(QRectF(first, Point()).normalized());
    AddArea(path);
}

void CgmReader::Circle()
{
    const QPointF center = Point();
    const double radius = m_parameters->Vdc();
    QPainterPath path;
    path.addEllipse(center, radius, radius);
    AddArea(path);
}

void CgmReader::ArcByPoints(bool canBeClosed)
{
    const QPointF start = Point();
    const QPointF middle = Point();
    const QPointF end = Point();
    // Everything is measured from the start, which makes the equations for the centre of the
    // circle short.
    const QPointF a = middle - start;
    const QPointF b = end - start;
    const double area = 2 * Cross(a, b);
    // Points on one line have no circle. They are joined straight, and a value for closing is left
    // unread.
    if (qFuzzyIsNull(area)) {
        QPainterPath line(start);
        line.lineTo(middle);
        line.lineTo(end);
        AddLine(line);
        return;
    }
    const double a2 = QPointF::dotProduct(a, a);
    const double b2 = QPointF::dotProduct(b, b);
    // For (0, 0), (1, 1) and (2, 0), area is -4 and this gives (4 / 4, 0), so the centre is (1,
    // 0).
    const QPointF toCenter((b.y() * a2 - a.y() * b2) / area, (a.x() * b2 - b.x() * a2) / area);
    const QPointF center = start + toCenter;
    // From the start, in the direction in which the point between comes first.
    const QPointF first = -toCenter;
    // The first axis turned by a quarter towards the point between. In the example it goes from
    // (-1, 0) to (0, 1), and the end lies at 180 degrees.
    const QPointF second = area > 0 ? QPointF(-first.y(), first.x()) : QPointF(first.y(), -first.x());
    AddOpenOrClosed(EllipseArc(center, first, second, 0, SweepOf(0, AngleOf(end - center, first, second))), center,
                    canBeClosed);
}

void CgmReader::ArcByCenter(bool canBeClosed, bool reversed)
{
    const QPointF center = Point();
    // Only the directions of these two count; the radius comes as a value of its own.
    const QPointF start = Vector();
    const QPointF end = Vector();
    const double radius = m_parameters->Vdc();
    // From the axis that goes right to the one that goes up, as the file has them.
    const QPointF first(radius * m_fromFile.m11(), 0);
    // Turning the second axis round makes angles grow the other way, and with them the arc.
    const QPointF second(0, (reversed ? -radius : radius) * m_fromFile.m22());
    const double from = AngleOf(start, first, second);
    AddOpenOrClosed(EllipseArc(center, first, second, from, SweepOf(from, AngleOf(end, first, second))), center,
                    canBeClosed);
}

void CgmReader::EllipseArcs(bool isWhole, bool canBeClosed)
{
    const QPointF center = Point();
    // The file has end points of two radii. They need not be at right angles, as AngleOf and
    // EllipseArc work with slanted axes too.
    const QPointF first = Point() - center;
    const QPointF second = Point() - center;
    if (isWhole) {
        AddArea(EllipseArc(center, first, second, 0, 2 * M_PI));
        return;
    }
    // In a statement of its own, since the vector to the start must be read before the one to the
    // end.
    const double from = AngleOf(Vector(), first, second);
    AddOpenOrClosed(EllipseArc(center, first, second, from, SweepOf(from, AngleOf(Vector(), first, second))), center,
                    canBeClosed);
}

void CgmReader::Markers()
{
    // Half the size of a marker, as arms go both ways from the point: about 164 units in a drawing
    // of 32767.
    const double size = qMax(m_drawing.extent.width(), m_drawing.extent.height()) / 200;
    QPainterPath path;
    for (const QPointF &point : Points()) {
        if (m_markerType == 1 || m_markerType == 4) {
            const double radius = m_markerType == 1 ? size / 5 : size;
            path.addEllipse(point, radius, radius);
            continue;
        }
        for (const QPointF &arm : {QPointF(size, 0), QPointF(0, size), QPointF(size, size), QPointF(size, -size)}) {
            const bool isStraight = arm.x() == 0 || arm.y() == 0;
            // Type 2 keeps the upright cross and type 5 the slanted one; the others that get here
            // have all four strokes, a star.
            if (m_markerType == (isStraight ? 5 : 2))
                continue;
            path.moveTo(point - arm);
            path.lineTo(point + arm);
        }
    }
    Add({.path = path, .pen = LineLook{.color = m_markerColor}.Pen()});
}

// Texts

void CgmReader::Text(bool hasBox)
{
    m_textWidth = hasBox ? std::abs(m_parameters->Vdc()) : 0;
    if (hasBox)
        m_parameters->Vdc(); // the height, which that of the letters gives
    m_textPlace = Point();
    // If more is to come, text, place and width wait for AppendText.
    const bool isWhole = m_parameters->Enum() == 1;
    m_openText = m_parameters->Text();
    if (isWhole)
        AddText(m_openText, m_textWidth);
}

void CgmReader::AppendText()
{
    // The last piece lays out the joined text once, at the place from Text and with the look that
    // is set by then.
    const bool isWhole = m_parameters->Enum() == 1;
    m_openText += m_parameters->Text();
    if (isWhole)
        AddText(m_openText, m_textWidth);
}

void CgmReader::TextDirection()
{
    // Lengths are dropped, since the size comes from the height of the letters. (0, 5) in a file
    // with y upwards becomes (0, -1); a vector of length 0 keeps the direction set before.
    const auto unit = [](const QPointF &vector, const QPointF &fallback) {
        const double length = std::hypot(vector.x(), vector.y());
        return length > 0 ? vector / length : fallback;
    };
    m_text.up = unit(Vector(), m_text.up);
    m_text.base = unit(Vector(), m_text.base);
}

// Pictures

// Before it is there: a file can claim anything.
void CgmReader::TakeMemory(const QSize &picture, int bits)
{
    constexpr int leastBits = 4; // less is still read in the same time
    // In doubles, as claimed sizes could overflow whole numbers. 10000 x 10000 cells of 1 bit
    // count as 4 bits each, 50 million bytes.
    m_pictureBytes += double(picture.width()) * picture.height() * qMax(bits, leastBits) / 8;
    if (m_pictureBytes > MaxPictureBytes)
        throw CVException(TranslateText(u"!!Die Zeichnung ist zu groß."_s));
}

// Colours by their numbers stay so: that needs a small part of the memory.
QImage CgmReader::NewPicture(const QSize &size, int bits)
{
    // Only with up to 8 bits does a number fit the index of a pixel; beyond that, the colours
    // themselves are stored.
    const bool hasNumbers = !m_colorsAreDirect && bits <= 8;
    QImage picture(size, !hasNumbers ? QImage::Format_RGB32
                         : bits == 1 ? QImage::Format_Mono
                                     : QImage::Format_Indexed8);
    if (picture.isNull())
        throw CVException(TranslateText(u"!!Die Zeichnung ist zu groß."_s));
    // 4 bits fill 16 entries. The colours are those known now, and numbers without one are black.
    for (int i = 0; hasNumbers && i < 1 << bits; ++i)
        picture.setColor(i, m_colors.value(quint32(i), Qt::black).rgb());
    return picture;
}

// Gives what such a picture holds, colours or their numbers. Those of less than a byte stand together in one.
std::function<quint32()> CgmReader::GetCellReader(int bits)
{
    if (m_colorsAreDirect)
        return [this, bits] { return DirectColor(bits).rgb(); };
    if (bits > 8)
        return [this, bits] { return m_colors.value(m_parameters->Unsigned(bits), Qt::black).rgb(); };
    // The byte and the bits left in it live in the function object, so a new one starts at a new
    // byte. With 2 bits, 0xB4 gives 2, 3, 1, 0. Bits must divide 8, which the callers check.
    return [this, bits, byte = 0U, bitsLeft = 0]() mutable {
        if (bitsLeft == 0) {
            byte = m_parameters->Unsigned(8);
            bitsLeft = 8;
        }
        bitsLeft -= bits;
        return byte >> bitsLeft & ((1U << bits) - 1);
    };
}

// Colours follow each other, or each has the number of its cells in front.
void CgmReader::ReadRow(QImage &picture, int row, int bits, bool isPacked)
{
    uchar *line = picture.scanLine(row);
    const int width = picture.width();
    // QImage has the first pixel in the highest bit too, so rows are copied as they are: 10 pixels
    // take 2 bytes. Callers have checked that enough data is left.
    if (isPacked && picture.depth() == 1) {
        std::ranges::copy(m_parameters->Take((width + 7) / 8), line);
        return;
    }
    std::function<quint32()> readCell = GetCellReader(bits);
    for (int x = 0; x < width;) {
        const int count = isPacked ? 1 : m_parameters->Integer();
        // A count of 0 would keep the loop from ever ending, and one that is too large would write
        // past the row.
        if (count < 1 || count > width - x)
            ThrowDamagedDrawing();
        // The cell of each run starts at a new byte, whatever bits the one before left over.
        if (!isPacked)
            readCell = GetCellReader(bits);
        const quint32 cell = readCell();
        if (picture.depth() == 32)
            std::fill_n(reinterpret_cast<QRgb *>(line) + x, count, cell);
        else if (picture.depth() == 8)
            std::fill_n(line + x, count, uchar(cell));
        // Pixel 10 is bit 0x20 of byte 1. Only runs get here with 1 bit, as packed rows were
        // copied above.
        for (int i = x; picture.depth() == 1 && i < x + count; ++i)
            line[i / 8] = uchar(cell ? line[i / 8] | 0x80 >> i % 8 : line[i / 8] & ~(0x80 >> i % 8));
        x += count;
    }
}

void CgmReader::CellArray()
{
    // The first cell's corner, the one across and the end of the first row: together they allow a
    // slanted or mirrored picture.
    const QPointF corner = Point();
    const QPointF opposite = Point();
    const QPointF rowEnd = Point();
    const int width = m_parameters->Integer();
    const int height = m_parameters->Integer();
    const int localBits = m_parameters->Integer();
    const bool isPacked = m_parameters->Enum() == 1;
    // A precision of 0 means the one that is set for the file.
    const int bits = localBits > 0 ? localBits : m_colorsAreDirect ? m_precisions.color : m_precisions.colorIndex;
    const bool isPartOfByte = !m_colorsAreDirect && (bits == 1 || bits == 2 || bits == 4);
    if (width < 1 || height < 1 || bits < 1 || bits > 32 || (bits % 8 && !isPartOfByte))
        ThrowDamagedDrawing();
    // Before it takes memory for a picture that is not there.
    const int colorBits = m_colorsAreDirect ? bits * m_colorParts : bits;
    // 100 cells of three 8-bit parts need 300 bytes a row. For runs the length cannot be told
    // beforehand.
    if (isPacked && m_parameters->Left() < (qint64(width) * colorBits + 7) / 8 * height)
        ThrowDamagedDrawing();
    TakeMemory({width, height}, m_colorsAreDirect || bits > 8 ? 32 : bits == 1 ? 1 : 8);
    QImage picture = NewPicture({width, height}, bits);
    for (int row = 0; row < height; ++row) {
        ReadRow(picture, row, bits, isPacked);
        m_parameters->SkipToEvenByte();
    }

    // The steps from cell to cell: a row of 4 cells that is 8 long gives 2. The matrix made of
    // them takes pixels of the picture to the drawing.
    const QPointF right = (rowEnd - corner) / width;
    const QPointF down = (opposite - rowEnd) / height;
    const QTransform place(right.x(), right.y(), down.x(), down.y(), corner.x(), corner.y());
    QPainterPath frame;
    frame.addRect(0, 0, width, height);
    Add({.path = place.map(frame), .picture = picture, .place = place, .hasCells = true});
}

// Tiles

void CgmReader::BeginTiles()
{
    const QPointF corner = Point();
    const int path = m_parameters->Enum(); // where rows go, in quarters of a turn to the left
    // Rows follow each other at a right angle to their own direction; three quarters to the left
    // are one to the right.
    const int down = path + (m_parameters->Enum() == 1 ? 3 : 1);
    const auto size = [this] {
        const int width = m_parameters->Integer();
        return QSize(width, m_parameters->Integer());
    };
    CgmTileArray tiles{.count = size(), .tile = size(), .picture = {}, .place = {}};
    const auto step = [this](int turns) {
        // Cosines of whole quarter turns; three entries further on stand the sines. The mask keeps
        // sums such as 6 within the list.
        constexpr int directions[] = {1, 0, -1, 0};
        const double length = m_parameters->Real();
        return QPointF(directions[turns & 3] * length * m_fromFile.m11(),
                       directions[(turns + 3) & 3] * length * m_fromFile.m22());
    };
    const QPointF x = step(path);
    const QPointF y = step(down);
    const QSize offset = size();
    tiles.picture = {QPoint(offset.width(), offset.height()), size()};
    // Pixels count from the corner of the first tile, but the picture begins at the offset. That
    // point is moved to 0 first, so that it lands on the corner.
    tiles.place = QTransform::fromTranslate(-offset.width(), -offset.height()) *
                  QTransform(x.x(), x.y(), y.x(), y.y(), corner.x(), corner.y());
    if (!tiles.IsValid())
        ThrowDamagedDrawing();
    m_tiles = tiles;
}

QImage CgmReader::ReadColorTile(int compression, int rowPadding, int bits)
{
    // These bring a whole file with its own size and colours, so padding and bits are not used. A
    // null image tells Tile that it cannot be shown.
    if (compression == ctJpeg || compression == ctPng) {
        QByteArray file = m_parameters->Take(m_parameters->Left()).toByteArray();
        QBuffer stream(&file);
        stream.open(QIODevice::ReadOnly);
        RasterImage picture;
        return picture.LoadImageFromStream(stream) ? picture.Image() : QImage();
    }
    if (bits <= 0)
        bits = m_colorsAreDirect ? m_precisions.color : m_precisions.colorIndex;
    // As rows of whole bytes.
    const qint64 rowBits = qint64(m_tiles->tile.width()) * bits * (m_colorsAreDirect ? m_colorParts : 1);
    const qint64 padding = qMax(1, rowPadding);
    // Rounded up to a multiple of the padding: 10 pixels of 24 bits are 240 bits, and with a
    // padding of 32 they become 256, which is 32 bytes.
    const qint64 paddedBits = (rowBits + padding - 1) / padding * padding;
    const bool isReadable = bits % 8 == 0 || (!m_colorsAreDirect && (bits == 1 || bits == 2 || bits == 4));
    if (compression != ctPlain || !isReadable || bits > 32 || paddedBits % 8 ||
        m_parameters->Left() < paddedBits / 8 * m_tiles->tile.height())
        return {};
    QImage picture = NewPicture(m_tiles->tile, bits);
    for (int row = 0; row < picture.height(); ++row) {
        // What must be left after this row. ReadRow takes only the cells, and the padding behind
        // them is skipped by the difference.
        const qsizetype end = m_parameters->Left() - paddedBits / 8;
        ReadRow(picture, row, bits, true);
        m_parameters->Take(m_parameters->Left() - end);
    }
    return picture;
}

void CgmReader::Tile(bool hasTwoColors)
{
    // A tile outside of an array, or one more than the array has, would have no place.
    if (!m_tiles || m_tiles->next >= m_tiles->count.width() * m_tiles->count.height())
        ThrowDamagedDrawing();
    TakeMemory(m_tiles->tile, hasTwoColors ? 1 : 32);
    const int compression = m_parameters->Index();
    const int rowPadding = m_parameters->Integer();
    QImage picture;
    if (hasTwoColors) {
        const QColor background = Color();
        const QColor foreground = Color();
        m_parameters->Bytes(); // for compressions that are not read here
        picture = ReadTwoColorTile(compression, m_tiles->tile, rowPadding,
                                   m_parameters->Take(m_parameters->Left()).toByteArray());
        if (!picture.isNull())
            picture.setColorTable({background.rgb(), foreground.rgb()});
    } else {
        const int bits = m_parameters->Integer();
        m_parameters->Bytes();
        picture = ReadColorTile(compression, rowPadding, bits);
    }
    // Counted on even when the tile cannot be read, so that those after it keep their places.
    const QPoint corner = m_tiles->GetNextCorner();
    ++m_tiles->next;
    // Tiles at the border can reach out of the picture; only the common part is shown.
    const QRect seen = QRect(corner, m_tiles->tile) & m_tiles->picture;
    m_drawing.isIncomplete |= picture.isNull();
    if (picture.isNull() || seen.isEmpty())
        return;
    const QTransform place = QTransform::fromTranslate(seen.left(), seen.top()) * m_tiles->place;
    QPainterPath frame;
    frame.addRect(QRectF({}, seen.size()));
    // The part is cut out in the tile's own pixels, hence the shift back by its corner.
    if (seen.size() != picture.size())
        picture = picture.copy(seen.translated(-corner));
    Add({.path = place.map(frame), .picture = picture, .place = place});
}

// The elements by their groups and numbers.
const QHash<int, CgmReader::Reader> &CgmReader::GetReaders()
{
    using R = CgmReader;
    using P = CgmParameters;
    // Built at the first call and then shared. Functions without captures turn into plain
    // pointers, which is why each gets the reader as an argument.
    static const QHash<int, Reader> readers{
        // The structure
        {Element(0, 5), [](R &r, P &) { r.m_ended = true; }},
        {Element(0, 8), [](R &r, P &) { r.m_figure.emplace(); }},
        {Element(0, 9), [](R &r, P &) { r.EndFigure(); }},
        {Element(0, 19), [](R &r, P &) { r.BeginTiles(); }},
        {Element(0, 20), [](R &r, P &) { r.m_tiles.reset(); }},
        {Element(0, 21), [](R &r, P &) { r.BeginObject(); }},
        {Element(0, 23), [](R &r, P &) { r.EndObject(); }},
        {Element(9, 1), [](R &r, P &) { r.ObjectAttribute(); }},
        // How numbers, colours and widths are written
        {Element(1, 3), [](R &r, P &p) { r.m_precisions.vdcIsReal = p.Enum() == 1; }},
        {Element(1, 4), [](R &r, P &p) { r.m_precisions.integer = p.Precision(); }},
        {Element(1, 5), [](R &r, P &p) { r.m_precisions.real = p.RealPrecision(); }},
        {Element(1, 6), [](R &r, P &p) { r.m_precisions.index = p.Precision(); }},
        {Element(1, 7), [](R &r, P &p) { r.m_precisions.color = p.Precision(); }},
        {Element(1, 8), [](R &r, P &p) { r.m_precisions.colorIndex = p.Precision(); }},
        {Element(1, 10), [](R &r, P &) { r.ColorExtent(); }},
        {Element(1, 12), [](R &r, P &) { r.Defaults(); }},
        {Element(1, 13),
         [](R &r, P &p) {
             // A font is chosen by its place in this list, counted from 1; a number outside it
             // gives an empty family.
             while (!p.AtEnd())
                 r.m_fonts << p.Text();
         }},
        {Element(1, 19), [](R &r, P &p) { r.m_colorParts = p.Index() == 4 ? 4 : 3; }},
        {Element(2, 1),
         [](R &r, P &p) {
             // Without a metric scale the unit stays unknown, and widths in millimetres are taken
             // as pixels.
             const bool isMetric = p.Enum() == 1;
             r.m_millimetres = isMetric ? p.Real() : 0;
         }},
        {Element(2, 2), [](R &r, P &p) { r.m_colorsAreDirect = p.Enum() == 1; }},
        {Element(2, 3), [](R &r, P &p) { r.m_lineWidthMode = WidthMode(p.Enum()); }},
        {Element(2, 5), [](R &r, P &p) { r.m_edgeWidthMode = WidthMode(p.Enum()); }},
        {Element(2, 6), [](R &r, P &) { r.Extent(); }},
        {Element(2, 7),
         [](R &r, P &) { r.m_colors[0] = r.m_drawing.background = r.DirectColor(r.m_precisions.color); }},
        {Element(2, 17), [](R &r, P &) { r.LineType(); }},
        {Element(3, 1), [](R &r, P &p) { r.m_precisions.vdcInteger = p.Precision(); }},
        {Element(3, 2), [](R &r, P &p) { r.m_precisions.vdcReal = p.RealPrecision(); }},
        {Element(3, 5), [](R &r, P &) { r.ClipRectangle(); }},
        {Element(3, 6), [](R &r, P &p) { r.m_clips = p.Enum() == 1; }},
        // What is drawn
        {Element(4, 1), [](R &r, P &) { r.Lines(); }},
        {Element(4, 2), [](R &r, P &) { r.DisjointLines(); }},
        {Element(4, 3), [](R &r, P &) { r.Markers(); }},
        {Element(4, 4), [](R &r, P &) { r.Text(false); }},
        {Element(4, 5), [](R &r, P &) { r.Text(true); }},
        {Element(4, 6), [](R &r, P &) { r.AppendText(); }},
        {Element(4, 7), [](R &r, P &) { r.Polygon(); }},
        {Element(4, 8), [](R &r, P &) { r.PolygonSet(); }},
        {Element(4, 9), [](R &r, P &) { r.CellArray(); }},
        {Element(4, 11), [](R &r, P &) { r.Rectangle(); }},
        {Element(4, 12), [](R &r, P &) { r.Circle(); }},
        {Element(4, 13), [](R &r, P &) { r.ArcByPoints(false); }},
        {Element(4, 14), [](R &r, P &) { r.ArcByPoints(true); }},
        {Element(4, 15), [](R &r, P &) { r.ArcByCenter(false, false); }},
        {Element(4, 16), [](R &r, P &) { r.ArcByCenter(true, false); }},
        {Element(4, 17), [](R &r, P &) { r.EllipseArcs(true, false); }},
        {Element(4, 18), [](R &r, P &) { r.EllipseArcs(false, false); }},
        {Element(4, 19), [](R &r, P &) { r.EllipseArcs(false, true); }},
        {Element(4, 20), [](R &r, P &) { r.ArcByCenter(false, true); }},
        {Element(4, 23), [](R &r, P &) { r.Parabola(); }},
        {Element(4, 24), [](R &r, P &) { r.Spline(false); }},
        {Element(4, 25), [](R &r, P &) { r.Spline(true); }},
        {Element(4, 26), [](R &r, P &) { r.Bezier(); }},
        {Element(4, 28), [](R &r, P &) { r.Tile(true); }},
        {Element(4, 29), [](R &r, P &) { r.Tile(false); }},
        // How it looks
        {Element(5, 2), [](R &r, P &) { r.ReadLineStyle(r.m_line); }},
        {Element(5, 3), [](R &r, P &) { r.ReadWidth(r.m_line, r.m_lineWidthMode); }},
        {Element(5, 4), [](R &r, P &) { r.m_line.color = r.Color(); }},
        {Element(5, 6), [](R &r, P &p) { r.m_markerType = p.Index(); }},
        {Element(5, 8), [](R &r, P &) { r.m_markerColor = r.Color(); }},
        {Element(5, 10), [](R &r, P &p) { r.m_text.family = r.m_fonts.value(p.Index() - 1); }},
        {Element(5, 12), [](R &r, P &p) { r.m_text.expansion = qBound(0.01, p.Real(), 100.0); }},
        {Element(5, 14), [](R &r, P &) { r.m_text.color = r.Color(); }},
        {Element(5, 15), [](R &r, P &p) { r.m_text.height = std::abs(p.Vdc()); }},
        {Element(5, 16), [](R &r, P &) { r.TextDirection(); }},
        {Element(5, 18),
         [](R &r, P &p) {
             r.m_text.horizontal = p.Enum();
             r.m_text.vertical = p.Enum();
         }},
        {Element(5, 22), [](R &r, P &p) { r.m_interior = Interior(p.Enum()); }},
        {Element(5, 23), [](R &r, P &) { r.m_fillColor = r.Color(); }},
        {Element(5, 24), [](R &r, P &p) { r.m_hatch = p.Index(); }},
        {Element(5, 27), [](R &r, P &) { r.ReadLineStyle(r.m_edge); }},
        {Element(5, 28), [](R &r, P &) { r.ReadWidth(r.m_edge, r.m_edgeWidthMode); }},
        {Element(5, 29), [](R &r, P &) { r.m_edge.color = r.Color(); }},
        {Element(5, 30), [](R &r, P &p) { r.m_showEdges = p.Enum() == 1; }},
        {Element(5, 34), [](R &r, P &) { r.ColorTable(); }},
    };
    return readers;
}
} // namespace

// In stripes: as colours, a large scan in black and white needs 32 times its memory.
QImage ScaleSmoothly(const QImage &picture, const QSize &size)
{
    constexpr qint64 stripePixels = 16'000'000;
    const qint64 pixels = qint64(picture.width()) * picture.height();
    // 40 million pixels make 3 stripes, so a result of 900 rows is done 300 at a time.
    const int rows = int(qMax(1, size.height() / (1 + pixels / stripePixels)));
    QImage scaled(size, QImage::Format_RGB32);
    for (int top = 0; top < scaled.height(); top += rows) {
        const int bottom = qMin(top + rows, size.height());
        // Both ends of a stripe are worked out the same way, so neighbours meet without a gap. The
        // product can exceed 32 bits.
        const auto toSource = [&](int y) { return int(qint64(y) * picture.height() / size.height()); };
        // When a picture is enlarged, a stripe can fall within a single row of the source and must
        // still have that one.
        const QRect source(0, toSource(top), picture.width(), qMax(1, toSource(bottom) - toSource(top)));
        const QImage stripe = (source == picture.rect() ? picture : picture.copy(source))
                                  .convertToFormat(QImage::Format_RGB32)
                                  .scaled(size.width(), bottom - top, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        // Both images have the same width and format, so their lines have equally many bytes.
        for (int y = top; y < bottom; ++y)
            std::copy_n(stripe.constScanLine(y - top), stripe.bytesPerLine(), scaled.scanLine(y));
    }
    return scaled;
}

// Group 0, number 1: the first byte is 0 and the top three bits of the second are 001. 0x2A, for
// instance, has a length of 10 in the other five.
bool IsBinaryCgm(const QByteArray &file)
{
    // The element that begins a file, with a name of any length.
    return file.size() > 2 && file[0] == 0 && (uchar(file[1]) & 0xE0) == 0x20;
}

CgmDrawing ReadCgm(const QByteArray &file)
{
    return CgmReader().Read(file);
}
