/*
 * Paints a CgmDrawing into a picture. PlaceCgm makes the transformation from drawing to pixels,
 * the caller puts it into a CgmView with the visibility and marks of the parts, and PaintCgm goes
 * through the shapes in their order, skipping hidden ones and those outside the picture. Marks
 * change pens and brushes of copies, so the drawing itself stays as it was read. Visibility and
 * marks are indexed by part number, which is why the parts must be counted exactly as ModelPlayer
 * does it.
 */
#include "drawings/cgm_painter.h"

#include "base/translation.h"

#include <QFontInfo>
#include <QPainter>

namespace
{
// Pictures have their first row at the top; place may turn them over.
void PaintPicture(QPainter &painter, const CgmShape &shape, const QTransform &place, const QSize &canvas)
{
    // Turned or enlarged pictures are left to the painter's transformation. Others are shrunk
    // here, with only the part that is seen being scaled.
    const QImage &picture = shape.picture;
    const QRectF exact = place.mapRect(QRectF(picture.rect()));
    const bool isUpright = qFuzzyIsNull(place.m12()) && qFuzzyIsNull(place.m21());
    if (!isUpright || exact.width() > picture.width()) {
        painter.setRenderHint(QPainter::SmoothPixmapTransform, !shape.hasCells);
        painter.setTransform(place);
        painter.drawImage(0, 0, picture);
        painter.resetTransform();
        return;
    }
    // Whole pixels leave no gaps between the tiles of a picture.
    const QRect whole(QPoint(qRound(exact.left()), qRound(exact.top())),
                      QPoint(qRound(exact.right()) - 1, qRound(exact.bottom()) - 1));
    const QRect seen = whole & QRect({0, 0}, canvas);
    if (seen.isEmpty())
        return;
    // The reduced picture serves as long as it need not be enlarged. With 4000 pixels in the
    // original and 1000 in the reduced one, a target 800 wide takes the reduced one and a target
    // 1500 wide the original. Without a reduced picture its width is 0, so the original is taken.
    const QImage &source = whole.width() <= shape.reduced.width() ? shape.reduced : picture;
    const QTransform toSource =
        QTransform::fromTranslate(-whole.left(), -whole.top()) *
        QTransform::fromScale(double(source.width()) / whole.width(), double(source.height()) / whole.height());
    // The section is widened to whole source pixels, and the target is then computed back from it.
    // Scaling the section to the seen rectangle instead would shift and stretch the picture
    // slightly at the edges.
    QRect part = toSource.mapRect(QRectF(seen)).toAlignedRect() & source.rect();
    const QRect target = toSource.inverted().mapRect(QRectF(part)).toRect();
    // The section was found as if nothing were mirrored. In a mirrored picture those pixels come
    // from the opposite end: of 1000 columns, a section at 100 that is 300 wide moves to 600.
    if (place.m11() < 0)
        part.moveLeft(source.width() - part.left() - part.width());
    if (place.m22() < 0)
        part.moveTop(source.height() - part.top() - part.height());
    const QImage shown = part == source.rect() ? source : source.copy(part);
    painter.drawImage(target.topLeft(), ScaleSmoothly(shown, target.size()).mirrored(place.m11() < 0, place.m22() < 0));
}

void PaintShape(QPainter &painter, const CgmShape &shape, const CgmView &view, const CgmMark *mark)
{
    const QTransform &place = view.place;
    if (!shape.picture.isNull()) {
        PaintPicture(painter, shape, shape.place * place, view.size);
        return;
    }
    QPen pen = shape.pen;
    QBrush brush = shape.brush;
    // The path is mapped before it is drawn, so the painter does not scale the pen. A width of 0.5
    // at 4 pixels per unit becomes 2; cosmetic pens are in pixels already.
    if (!pen.isCosmetic())
        pen.setWidthF(pen.widthF() * place.m11());
    if (mark && mark->color.isValid()) {
        // With areas, text gets a coloured box behind it and a filled shape a coloured filling,
        // while its outline keeps its colour. Without areas, letters and outlines are coloured and
        // fillings stay. Shapes without a filling get a coloured line in both cases.
        const bool isArea = brush.style() != Qt::NoBrush;
        if (shape.isText && mark->withAreas)
            painter.fillRect(place.mapRect(shape.bounds), mark->color); // the text stays readable
        else if (shape.isText || (isArea && mark->withAreas))
            brush.setColor(mark->color);
        if (!isArea || !mark->withAreas)
            pen.setColor(mark->color);
    }
    painter.setPen(pen);
    painter.setBrush(brush);
    // Not through the painter's transformation: the path would keep what the painter makes of it, a lot of memory.
    painter.drawPath(place.map(shape.path));
}

// In the corner below.
void PaintWarning(QPainter &painter, const QSize &size, const QString &warning, QFont font)
{
    // QFontInfo gives pixels even for a font that is set in points, where QFont::pixelSize() is
    // -1. A picture 3000 pixels high gets at least 50.
    font.setPixelSize(qMax(QFontInfo(font).pixelSize(), size.height() / 60)); // readable in print, too
    painter.setFont(font);
    // The clip of the last shape may still be set and would cut the text off.
    painter.setClipping(false);
    painter.setPen(Qt::red);
    const int margin = font.pixelSize() / 2;
    const QRect all = QRect({0, 0}, size).adjusted(margin, margin, -margin, -margin);
    constexpr int corner = Qt::AlignLeft | Qt::AlignBottom;
    painter.fillRect(painter.boundingRect(all, corner, warning), Qt::white);
    painter.drawText(all, corner, warning);
}

// In the order in which ModelPlayer numbers them.
void AddVisibleParts(const XmlNode &parent, bool isVisible, std::vector<bool> &visible)
{
    for (const auto &child : parent.children) {
        if (child->name != "Part"_L1)
            continue;
        // A part is entered before its children, and a hidden part hides all below it. The flag is
        // handed on as a plain bool, so it stays valid while the vector grows.
        visible.push_back(isVisible && child->Attribute(u"visible"_s) != "false"_L1);
        AddVisibleParts(*child, visible.back(), visible);
    }
}
} // namespace

std::vector<bool> GetVisibleParts(const CgmDrawing &drawing)
{
    std::vector<bool> visible;
    // Needs the model, which CgmPlayer moves out of its drawing; there the player's own visibility
    // is used.
    AddVisibleParts(*drawing.model, true, visible);
    return visible;
}

QTransform PlaceCgm(const CgmDrawing &drawing, const QSize &size, const QPointF &middle, double zoom)
{
    const QSizeF whole = drawing.extent.size();
    // The tighter direction decides: an extent of 200 by 100 in 800 by 600 pixels gives min(4, 6)
    // = 4, and 8 at a zoom of 200. The transformations below apply from left to right, so the
    // middle goes to the origin before scaling.
    const double scale = qMin(size.width() / whole.width(), size.height() / whole.height()) * zoom / 100;
    return QTransform::fromTranslate(-middle.x(), -middle.y()) * QTransform::fromScale(scale, scale) *
           QTransform::fromTranslate(size.width() / 2.0, size.height() / 2.0);
}

QSize FitCgm(const CgmDrawing &drawing, const QSize &size)
{
    // A very long and thin drawing would round to a side of 0 pixels.
    return drawing.extent.size().scaled(size, Qt::KeepAspectRatio).toSize().expandedTo({1, 1});
}

void PaintCgm(QPainter &painter, const CgmDrawing &drawing, const CgmView &view, const QFont &font)
{
    painter.fillRect(QRect({0, 0}, view.size), drawing.background);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    // The picture's area in drawing coordinates. The comparisons below let shapes without width or
    // height pass, such as a level line, which QRectF::intersects would refuse.
    const QRectF seen = view.place.inverted().mapRect(QRectF(QPointF(), view.size));
    QRectF clip;
    for (const CgmShape &shape : drawing.shapes) {
        if ((shape.part >= 0 && !view.visible[size_t(shape.part)]) || shape.bounds.left() > seen.right() ||
            shape.bounds.right() < seen.left() || shape.bounds.top() > seen.bottom() ||
            shape.bounds.bottom() < seen.top())
            continue;
        // The clip is set when it changes, not for each shape. The null start value means that the
        // painter must come without a clip.
        if (shape.clip != clip) {
            clip = shape.clip;
            painter.setClipRect(view.place.mapRect(clip), clip.isNull() ? Qt::NoClip : Qt::ReplaceClip);
        }
        const bool canBeMarked = shape.part >= 0 && !view.marks.empty();
        const std::optional<CgmMark> mark = canBeMarked ? view.marks[size_t(shape.part)] : std::nullopt;
        PaintShape(painter, shape, view, mark ? &*mark : nullptr);
    }
    if (drawing.isIncomplete)
        PaintWarning(painter, view.size, GetCgmWarning(drawing), font);
}

QString GetCgmWarning(const CgmDrawing &drawing)
{
    return drawing.isIncomplete ? TranslateText(u"!!Formen dieser Zeichnung fehlen hier, weil sie nicht lesbar sind."_s)
                                : QString();
}
