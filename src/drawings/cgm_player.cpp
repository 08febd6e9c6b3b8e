/*
 * Shows a CGM drawing in a ModelPlayer, which keeps the tree of parts, while the shapes stay here.
 * When the drawing is not flat, the methods hand over to the base class. The view is held as a
 * zoom and a middle in drawing coordinates, from which GetPlace makes the transformation for
 * painting and for finding parts. LookAt fills the bounds of the parts after loading; zooming with
 * a selection, centring and hit tests index into them and need it to have run.
 */
#include "drawings/cgm_player.h"

#include "base/translation.h"

namespace
{
constexpr double MaxZoom = 6000;
constexpr double HitDistance = 4; // pixels

double DistanceTo(const QPointF &point, const QLineF &line)
{
    // Projects the point onto the line and keeps the foot between its ends. A line without length
    // counts as its first point.
    const QPointF along = line.p2() - line.p1();
    const double length = QPointF::dotProduct(along, along);
    const double part = length > 0 ? QPointF::dotProduct(point - line.p1(), along) / length : 0;
    return QLineF(point, line.pointAt(qBound(0.0, part, 1.0))).length();
}

bool IsHit(const CgmShape &shape, const QPointF &point, double distance)
{
    if (!shape.bounds.adjusted(-distance, -distance, distance, distance).contains(point))
        return false;
    // Text is hit anywhere in its box, filled shapes and those without a pen anywhere inside. The
    // rest must be hit near the line, so that what lies within an outline can still be picked.
    if (shape.isText || (shape.pen.style() == Qt::NoPen && shape.path.contains(point)) ||
        (shape.brush.style() != Qt::NoBrush && shape.path.contains(point)))
        return true;
    const QList<QPolygonF> outlines = shape.path.toSubpathPolygons();
    return std::any_of(outlines.begin(), outlines.end(), [&](const QPolygonF &outline) {
        for (qsizetype i = 1; i < outline.size(); ++i) {
            if (DistanceTo(point, {outline[i - 1], outline[i]}) <= distance)
                return true;
        }
        return false;
    });
}
} // namespace

std::unique_ptr<XmlNode> CgmPlayer::ReadModel(const QByteArray &file)
{
    m_drawing = {};
    m_bounds.clear();
    // Otherwise an equal view of the next drawing would leave the old picture on the screen.
    m_painted = {};
    if (!IsBinaryCgm(file) && !IsModel(file))
        throw CVException(TranslateText(u"!!Die Datei enthält keine binäre CGM-Zeichnung."_s));
    if (!IsBinaryCgm(file))
        return ModelPlayer::ReadModel(file);
    m_drawing = ReadCgm(file);
    // From here on the drawing has shapes but no model; names, parents and visibility come from
    // the base class.
    return std::move(m_drawing.model);
}

void CgmPlayer::LookAt(const QList<int> &parts)
{
    if (!IsFlat()) {
        ModelPlayer::LookAt(parts);
        return;
    }
    // Each shape widens its own part and all parts above it, so a group encloses its members.
    // Parts without shapes keep a null rectangle.
    if (m_bounds.empty()) {
        m_bounds.resize(size_t(GetPartCount()));
        for (const CgmShape &shape : m_drawing.shapes) {
            for (int part = shape.part; part >= 0; part = GetParent(part))
                m_bounds[size_t(part)] |= shape.bounds;
        }
    }
    QRectF seen;
    for (int part : parts)
        seen |= m_bounds[size_t(part)];
    m_zoom = 100;
    m_middle = m_drawing.extent.center();
    if (!seen.isEmpty()) {
        // The factor 50 instead of 100 lets the parts fill about half of the view: 100 by 100 in a
        // drawing of 1000 by 800 gives 50 * min(10, 8) = 400 per cent.
        const QSizeF whole = m_drawing.extent.size();
        // With something around it.
        m_zoom = qBound(100.0, 50 * qMin(whole.width() / seen.width(), whole.height() / seen.height()), MaxZoom);
        m_middle = seen.center();
    }
    update();
}

QSize CgmPlayer::GetFittingSize(const QSize &size) const
{
    if (!IsFlat())
        return size;
    return FitCgm(m_drawing, size);
}

void CgmPlayer::SetZoom(double percent)
{
    const double zoom = qBound(100.0, percent, MaxZoom);
    if (IsFlat() && zoom > m_zoom && !GetSelection().isEmpty()) {
        // What is marked and seen stays so.
        const QPointF marked = m_bounds[size_t(GetSelection().first())].center();
        // Still uses the old zoom, so it must come before the new one is stored: what counts is
        // whether the mark was seen until now.
        if (rect().contains(GetPlace(size()).map(marked).toPoint()))
            m_middle = marked;
    }
    m_zoom = zoom;
    // The exact comparison works because qBound returns the limit itself. At 100 per cent all is
    // shown, so the drawing is centred again.
    if (m_zoom == 100)
        m_middle = m_drawing.extent.center();
    update();
}

QTransform CgmPlayer::GetPlace(const QSize &size) const
{
    return PlaceCgm(m_drawing, size, m_middle, m_zoom);
}

CgmView CgmPlayer::GetView(const QSize &size) const
{
    CgmView view{size, GetPlace(size), {}, {}};
    const QSet<int> selected(GetSelection().begin(), GetSelection().end());
    // Parts stand behind those that they belong to.
    for (int part = 0; part < GetPartCount(); ++part) {
        view.visible.push_back(IsVisible(part));
        // A part that is not selected takes over the mark of its parent, which has a smaller
        // number and is already in the list. With part 3 selected, its child 4 gets the same mark,
        // and so do the children of 4.
        const int parent = GetParent(part);
        if (selected.contains(part))
            view.marks.emplace_back(OnMarkNeeded ? OnMarkNeeded(part) : CgmMark{Qt::red});
        else
            view.marks.push_back(parent < 0 ? std::nullopt : view.marks[size_t(parent)]);
    }
    return view;
}

QString CgmPlayer::GetLoadWarning() const
{
    return GetCgmWarning(m_drawing);
}

void CgmPlayer::Paint(QPainter &painter, const QSize &size) const
{
    if (IsFlat())
        PaintCgm(painter, m_drawing, GetView(size), font());
    else
        ModelPlayer::Paint(painter, size);
}

void CgmPlayer::paintEvent(QPaintEvent *event)
{
    if (!IsFlat()) {
        ModelPlayer::paintEvent(event);
        return;
    }
    // Painted in device pixels to stay sharp: 800 by 600 at a ratio of 1.5 becomes 1200 by 900.
    const QSize pixels = (QSizeF(size()) * devicePixelRatioF()).toSize();
    // Repaints when size, place, visibility or marks differ from the last picture; otherwise the
    // stored one is shown again.
    if (CgmView view = GetView(pixels); view != m_painted || m_picture.isNull()) {
        m_painted = std::move(view);
        m_picture = QPixmap(pixels);
        QPainter painter(&m_picture);
        PaintCgm(painter, m_drawing, m_painted, font());
        painter.end();
        // Set after painting, as a painter would otherwise scale coordinates that are in device
        // pixels already.
        m_picture.setDevicePixelRatio(devicePixelRatioF());
    }
    QPainter(this).drawPixmap(0, 0, m_picture);
}

// What is hit exactly, else the smallest part around the point: many are drawn as outlines.
int CgmPlayer::PartAt(const QPointF &point) const
{
    if (!IsFlat())
        return ModelPlayer::PartAt(point);
    const QTransform place = GetPlace(size());
    const QPointF at = place.inverted().map(point);
    const auto &shapes = m_drawing.shapes;
    // Searches backwards, since the shape painted last lies on top. The tolerance is turned into
    // drawing units: 4 pixels at 2 pixels per unit are 2 units.
    const auto hit = std::find_if(shapes.rbegin(), shapes.rend(), [&](const CgmShape &shape) {
        return shape.part >= 0 && IsVisible(shape.part) && IsHit(shape, at, HitDistance / place.m11());
    });
    if (hit != shapes.rend())
        return hit->part;
    int smallest = -1;
    const auto area = [&](int part) {
        const QRectF &bounds = m_bounds[size_t(part)];
        return bounds.width() * bounds.height();
    };
    for (int part = 0; part < GetPartCount(); ++part) {
        // With equal areas the later part wins, so a child is preferred to a parent with the same
        // bounds.
        if (IsVisible(part) && m_bounds[size_t(part)].contains(at) && (smallest < 0 || area(part) <= area(smallest)))
            smallest = part;
    }
    return smallest;
}

void CgmPlayer::Drag(const QPointF &moved)
{
    // The middle moves against the mouse: 20 pixels to the right at 4 pixels per unit move it 5
    // units to the left.
    if (IsFlat())
        m_middle -= moved / GetPlace(size()).m11();
    else
        ModelPlayer::Drag(moved);
}

// The point stays where it is.
void CgmPlayer::Zoom(double factor, const QPointF &around)
{
    if (!IsFlat()) {
        ModelPlayer::Zoom(factor, around);
        return;
    }
    // Taken before SetZoom, which may also move the middle to the marked part. The difference
    // measured afterwards corrects both. At 100 per cent the drawing stays centred instead. The
    // update that SetZoom asks for is painted later and so includes the correction.
    const QPointF before = GetPlace(size()).inverted().map(around);
    SetZoom(m_zoom * factor);
    if (m_zoom > 100)
        m_middle += before - GetPlace(size()).inverted().map(around);
    if (OnZoomChanged)
        OnZoomChanged();
}

void CgmPlayer::CenterOn(int part)
{
    // At 100 per cent the whole drawing is in view and keeps its centre.
    if (!IsFlat() || m_zoom <= 100)
        return;
    m_middle = m_bounds[size_t(part)].center();
    update();
}

#include "moc_cgm_player.cpp"
