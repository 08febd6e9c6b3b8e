/*
 * Shows one page of a print layout and turns mouse actions on it into selecting, moving and
 * resizing. ShowObject sets the page and the selection, and without a page there is nothing to
 * paint or drag. Painting, presses and moves build a short-lived Painter, which converts between
 * pixels and tenths of a millimetre. A press stores the corner, the mouse point and the position;
 * a move computes the new position from these; the release lays the page out again and reports the
 * change.
 */
#include "host/authoring/layout_view.h"

#include "ui/guarded.h"

#include <QMouseEvent>
#include <QPainter>

constexpr double smallest = 10; // side of an object

// The page that the object is or lies on, else the first one in it.
static TPrintPage *FindPage(TPrintConfigBaseObject &object)
{
    if (auto *page = dynamic_cast<TPrintPage *>(&object))
        return page;
    // Looks upwards first, then depth-first through the children. The result is null when there is
    // no page in either direction.
    TPrintPage *found = object.FindParentOfClass<TPrintPage>();
    for (int i = 0; !found && i < object.GetChildCount(); ++i)
        found = FindPage(object.GetChild(i));
    return found;
}

class LayoutView::Painter : public TPrintPainter
{
public:
    explicit Painter(const LayoutView &view) : m_view(view)
    {
        SetPageSize(view.m_page->GetPrintWidth(), view.m_page->GetPrintHeight());
        SetClientSize(view.width(), view.height());
    }
    QPoint GetOrigin() const override { return {10, 10}; }
    bool IsSelected(const TPrintPageObject &object) const override { return &object == m_view.m_selected; }
    bool ShowHandles(const TPrintPageObject &object) const override { return IsSelected(object); }
    // In tenths of a millimetre.
    QPointF Length(QPoint pixels) const
    {
        // Measured on a long distance, since Scale gives whole pixels and a short one would lose
        // much to rounding. If 10'000 units take 800 pixels, 4 pixels are 50 units, or 5 mm. The
        // lower bound of 1 prevents a division by zero.
        constexpr int longLength = 10'000;
        return QPointF(pixels) * longLength / std::max(1, Scale(longLength));
    }
    QPointF PagePoint(QPoint point) const { return Length(point - QPoint(GetOffsetX(), GetOffsetY())); }

private:
    const LayoutView &m_view;
};

LayoutView::LayoutView(QWidget *parent) : QWidget(parent)
{
    setObjectName(u"Layout"_s);
    // Moves must arrive without a pressed button too, for the resize cursor over the corners.
    setMouseTracking(true);
}

void LayoutView::ShowObject(TPrintConfigBaseObject *object)
{
    // Null when the object is no TPrintPageObject; its page is then shown without a selection.
    m_selected = dynamic_cast<TPrintPageObject *>(object);
    m_page = object ? FindPage(*object) : nullptr;
    // The stored start position belongs to the earlier selection, so a drag cannot go on with the
    // new one.
    m_isDragged = false;
    if (m_page)
        m_page->LayoutChildren();
    update();
}

void LayoutView::paintEvent(QPaintEvent *)
{
    if (!m_page)
        return;
    QPainter canvas(this);
    Painter painter(*this);
    painter.Canvas = &canvas;
    const auto onScreen = [&](const QRectF &rect) {
        return QRect(painter.GetOffsetX() + painter.Scale(rect.left()),
                     painter.GetOffsetY() + painter.Scale(rect.top()), painter.Scale(rect.width()),
                     painter.Scale(rect.height()));
    };
    const QRect sheet = onScreen(QRectF(0, 0, m_page->GetPrintWidth(), m_page->GetPrintHeight()));
    canvas.fillRect(sheet, Qt::white);
    canvas.setPen(Qt::gray);
    canvas.drawRect(sheet);
    canvas.setClipRect(sheet.adjusted(-4, -4, 5, 5)); // corners stay whole
    for (const TPrintPageObject *object : m_page->ChildrenOfClass<TPrintPageObject>())
        object->PaintLayout(painter);
    if (!m_selected)
        return;
    // Where two share a place, the selected one can be read.
    canvas.fillRect(onScreen(m_selected->GetDesignRect()), Qt::white);
    m_selected->PaintLayout(painter);
}

// What is seen there: the last one painted, which is the selected one with what lies in it.
TPrintPageObject *LayoutView::ObjectAt(const Painter &painter, QPoint point) const
{
    const QPointF place = painter.PagePoint(point);
    TPrintPageObject *found = nullptr;
    // Siblings are visited in paint order and a later hit replaces an earlier one. Children are
    // searched only where their parent contains the point.
    const std::function<void(const TPrintConfigBaseObject &)> search = [&](const TPrintConfigBaseObject &parent) {
        for (TPrintPageObject *object : parent.ChildrenOfClass<TPrintPageObject>()) {
            if (!object->GetDesignRect().contains(place))
                continue;
            found = object;
            search(*object);
        }
    };
    // Inside the selected object nothing else is considered, even where a sibling overlaps it.
    if (m_selected && m_selected->GetDesignRect().contains(place)) {
        found = m_selected;
        search(*m_selected);
    } else {
        search(*m_page);
    }
    return found;
}

void LayoutView::mousePressEvent(QMouseEvent *event)
{
    if (!m_page || event->button() != Qt::LeftButton)
        return;
    const Painter painter(*this);
    // A corner of the selection wins over any object under the mouse.
    m_corner = m_selected ? m_selected->HitCorner(painter, event->pos()) : 0;
    TPrintPageObject *object = m_corner > 0 ? m_selected : ObjectAt(painter, event->pos());
    if (!object)
        return;
    if (object != m_selected && OnSelect)
        Guarded(OnSelect)(*object);
    // OnSelect may have called ShowObject meanwhile. If the pressed object is the selected one by
    // now, the same press also starts the drag.
    m_isDragged = object == m_selected;
    m_dragStart = event->pos();
    m_startPosition = object->Pos->Position;
}

void LayoutView::mouseMoveEvent(QMouseEvent *event)
{
    if (!m_page || !m_selected)
        return;
    const Painter painter(*this);
    if (!m_isDragged) {
        const std::optional<Qt::CursorShape> cursor = m_selected->GetResizeCursor(painter, event->pos());
        setCursor(cursor.value_or(Qt::ArrowCursor));
        return;
    }
    constexpr int grid = 5;
    // Rounds to half millimetres: 123 / 5 = 24.6 becomes 25, thus 125.
    const auto onGrid = [](double length) { return double(qRound(length / grid) * grid); };
    const QPointF moved = painter.Length(event->pos() - m_dragStart);
    TPrintPosition &position = m_selected->Pos->Position;
    // Each move starts from the position at the press, so rounding does not add up.
    position = m_startPosition;
    const bool left = m_corner == 1 || m_corner == 3;
    const bool top = m_corner == 1 || m_corner == 2;
    if (m_corner == 0 || left)
        position.X = std::max(0.0, onGrid(m_startPosition.X + moved.x()));
    if (m_corner == 0 || top)
        position.Y = std::max(0.0, onGrid(m_startPosition.Y + moved.y()));
    if (m_corner > 0) {
        // At a left corner the right edge stays: X 50 and width 100, dragged 20 to the left, give
        // X 30 and width 120. The minimum width takes precedence over this.
        position.Width = std::max(smallest, left ? m_startPosition.Width + m_startPosition.X - position.X
                                                 : onGrid(m_startPosition.Width + moved.x()));
        position.Height = std::max(smallest, top ? m_startPosition.Height + m_startPosition.Y - position.Y
                                                 : onGrid(m_startPosition.Height + moved.y()));
    }
    KeepInside(position);
    update();
}

void LayoutView::KeepInside(TPrintPosition &position) const
{
    const TPrintConfigBaseObject &parent = *m_selected->GetParent();
    const QRectF page(0, 0, m_page->GetPrintWidth(), m_page->GetPrintHeight());
    const QPointF room = (parent.GetUsedRect() & page).bottomRight() - parent.GetContainerRect();
    if (m_corner == 0) {
        // An object wider than the room goes to 0. Without the inner max, the upper bound of clamp
        // could fall below the lower one, which is undefined.
        position.X = std::clamp(position.X, 0.0, std::max(0.0, room.x() - position.Width));
        position.Y = std::clamp(position.Y, 0.0, std::max(0.0, room.y() - position.Height));
    } else {
        // The room that is left is the value and the present width the upper bound, so this can
        // only shrink: with room 1000 and X 900, 150 becomes 100. The caller has made the width at
        // least the minimum, as clamp requires.
        position.Width = std::clamp(room.x() - position.X, smallest, position.Width);
        position.Height = std::clamp(room.y() - position.Y, smallest, position.Height);
    }
}

void LayoutView::mouseReleaseEvent(QMouseEvent *)
{
    // Ends the drag in any case. A click that left the object where it was is not reported as a
    // change.
    if (!std::exchange(m_isDragged, false) || m_selected->Pos->Position.Equals(m_startPosition))
        return;
    m_page->LayoutChildren();
    update();
    if (OnChange)
        Guarded(OnChange)();
}

#include "moc_layout_view.cpp"
