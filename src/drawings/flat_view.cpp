/*
 * Lets the user move, zoom and click a drawing that a ZoomBox shows, and paints the links over it.
 * Input arrives in eventFilter: keys and focus come from the box itself, the mouse from the widget
 * it draws in. A left press opens a gesture whose state lives in m_mouseAction, movement may turn
 * it into a drag, and the release ends it as a click, a frame or nothing. Whatever moves the view
 * goes through the box, whose OnViewChanged then brings the pan window and the hint up to date.
 * Keyboard focus is borrowed while the mouse is over the drawing and handed back afterwards.
 */
#include "drawings/flat_view.h"

#include "ui/form_helpers.h"
#include "ui/guarded.h"

TCVImageViewMouseWheel::TCVImageViewMouseWheel(QWidget *parent)
    : TCVImageView(parent), m_box(new ZoomBox), m_startCursorPos(QCursor::pos())
{
    SetViewControl(m_box);
    m_box->OnRenderFailed = [this](const QString &reason) { ShowMessagePanel(reason.toHtmlEscaped()); };
    m_box->OnPaintLinks = [this](QPainter &painter) { PaintLinks(painter); };
    m_box->OnViewChanged = Guarded([this] {
        if (m_panWindow)
            m_panWindow->Refresh(false);
        UpdateLinkHint(); // another link may have come under the mouse
    });
}

// Qt's focus proxy would be a second place where Tab stops.
void TCVImageViewMouseWheel::focusInEvent(QFocusEvent *event)
{
    // The reason is passed on because eventFilter decides by it whether the focus goes back at
    // once.
    m_box->setFocus(event->reason());
}

void TCVImageViewMouseWheel::SetDrawingSize(const QSize &size)
{
    m_box->SetDrawingSize(size);
    if (m_panWindow)
        m_panWindow->Refresh(true);
    // Queued, so the listener runs from the event loop after the loading code has returned, and
    // not at all if the view is gone by then.
    if (AsyncLoading && OnLoaded)
        QMetaObject::invokeMethod(this, Guarded(OnLoaded), Qt::QueuedConnection);
}

void TCVImageViewMouseWheel::SetZoom(int percent)
{
    // Only the upper end is limited here, so a program may go below 100; the user cannot, see
    // ZoomByUser.
    if (percent > 0)
        m_box->SetZoom(qMin(percent, GetMaxZoom()));
}

double TCVImageViewMouseWheel::ZoomToRect(const QRect &rect)
{
    const QPoint topLeft = m_box->ToDrawing(rect.topLeft());
    // QRect::bottomRight lies one pixel inside: from x 10 with width 50 it gives 59. Adding the
    // width gives 60, the true edge.
    const QPoint size = m_box->ToDrawing(rect.topLeft() + QPoint(rect.width(), rect.height())) - topLeft;
    return m_box->ZoomTo({topLeft, QSize(size.x(), size.y())}, GetMaxZoom());
}

QRect TCVImageViewMouseWheel::GetVisibleImageRect() const
{
    return GetZoom() > 100 ? m_box->GetVisiblePart().translated(GetOrigin()) : QRect();
}

QRectF TCVImageViewMouseWheel::GetVisibleShare() const
{
    const QSizeF size = m_box->GetDrawingSize();
    const QRectF part = m_box->GetVisiblePart();
    // An empty part also covers a view without a drawing, whose size must not become a divisor
    // below. Otherwise a part from 250 with width 500 in a drawing 1000 wide gives 0.25 and 0.5.
    if (part.isEmpty() || GetZoom() <= 100)
        return TCVImageView::GetVisibleShare();
    return {part.x() / size.width(), part.y() / size.height(), part.width() / size.width(),
            part.height() / size.height()};
}

void TCVImageViewMouseWheel::ShowPanWindow(QWidget *parent)
{
    ClosePanWindow();
    m_panWindow = new PanWindow(*m_box, parent);
}

void TCVImageViewMouseWheel::ClosePanWindow()
{
    // The QPointer becomes null with the window, also when its parent deletes it, so a repeated
    // call does nothing.
    delete m_panWindow;
}

// Links

TGearLink *TCVImageViewMouseWheel::GetLinkAtCursor() const
{
    if (GetMousePos().x() < 0)
        return nullptr;
    const QPoint point = m_box->ToDrawing(GetMousePos());
    for (int i = 0; i < GetLinkCount(); ++i) {
        if (GetLinkPlace(GetLink(i)).contains(point))
            return &GetLink(i);
    }
    return nullptr;
}

QSize TCVImageViewMouseWheel::GetMarkMargin(const QSize &place, bool isRound) const
{
    // An ellipse inside the place would cut off its corners. A fifth on each side makes 70 x 28
    // out of 50 x 20; that factor of 1.4 is about the root of 2, with which an ellipse runs
    // through the corners.
    return isRound ? place / 5 : QSize(0, 0);
}

void TCVImageViewMouseWheel::PaintLinks(QPainter &painter) const
{
    // Multiplying leaves black lines black and gives white paper the link's colour.
    painter.setCompositionMode(QPainter::CompositionMode_Multiply);
    const QRect seen = m_box->viewport()->rect();
    for (int i = 0; i < GetLinkCount(); ++i) {
        const TGearLink &link = GetLink(i);
        const LinkLook look = GetLinkLook(link);
        QRect place = m_box->ToBox(GetLinkPlace(link));
        const QSize margin = GetMarkMargin(place.size(), look.style == lsEllipse || look.style == lsEllipseFull);
        place.adjust(-margin.width(), -margin.height(), margin.width(), margin.height());
        // Tested after the margin is added, so a mark that only reaches into view with its rim is
        // still painted.
        if (look.style == lsNone || !place.intersects(seen))
            continue;
        painter.setPen(look.color);
        painter.setBrush(look.style == lsFull || look.style == lsEllipseFull ? QBrush(look.color) : Qt::NoBrush);
        if (look.style == lsLine)
            painter.drawLine(place.bottomLeft(), place.bottomRight());
        else if (look.style == lsRect || look.style == lsFull)
            painter.drawRect(place);
        else
            painter.drawEllipse(place);
    }
}

// Mouse and keys

bool TCVImageViewMouseWheel::eventFilter(QObject *watched, QEvent *event)
{
    const bool handledBefore = TCVImageView::eventFilter(watched, event);
    if (watched == m_box) {
        // A key that KeyPressed does not know returns false and goes on to the box.
        if (event->type() == QEvent::KeyPress)
            return KeyPressed(static_cast<QKeyEvent *>(event)->key());
        if (event->type() == QEvent::FocusIn) {
            const Qt::FocusReason reason = static_cast<QFocusEvent *>(event)->reason();
            if (reason == Qt::ActiveWindowFocusReason || reason == Qt::PopupFocusReason)
                ReturnFocus();
        }
        return handledBefore;
    }
    switch (event->type()) {
    case QEvent::Wheel:
        if (!(m_viewOptions & voNoWheelZoom))
            ZoomByUser(static_cast<QWheelEvent *>(event)->angleDelta().y() > 0 ? GetZoom() * 1.2 : GetZoom() / 1.2);
        // Swallowed even when zooming is switched off, so the wheel does not scroll the box
        // instead.
        return true;
    case QEvent::MouseButtonPress:
        MousePressed(*static_cast<QMouseEvent *>(event));
        break;
    case QEvent::MouseMove:
        MouseMoved(*static_cast<QMouseEvent *>(event));
        break;
    case QEvent::MouseButtonRelease:
        MouseReleased(*static_cast<QMouseEvent *>(event));
        break;
    case QEvent::Leave:
        ReturnFocus();
        break;
    default:
        break;
    }
    return handledBefore;
}

void TCVImageViewMouseWheel::ZoomByUser(double percent)
{
    // At 110 the minus key asks for 85 and gets 100, the whole drawing.
    SetZoom(qBound(100, int(std::nearbyint(percent)), GetMaxZoom()));
    Guarded([this] { FireZoomChange(); })();
}

bool TCVImageViewMouseWheel::KeyPressed(int key)
{
    const int dx = qMax(2, m_box->width() / 10);
    const int dy = qMax(2, m_box->height() / 10);
    switch (key) {
    case Qt::Key_PageUp:
        FireScrollPage(-1);
        return true;
    case Qt::Key_PageDown:
        FireScrollPage(1);
        return true;
    case Qt::Key_End:
        FireScrollPage(INT_MAX);
        return true;
    case Qt::Key_Home:
        FireScrollPage(INT_MIN + 2);
        return true;
    case Qt::Key_Left:
        ScrollBy(-dx, 0);
        return true;
    case Qt::Key_Right:
        ScrollBy(dx, 0);
        return true;
    case Qt::Key_Up:
        ScrollBy(0, -dy);
        return true;
    case Qt::Key_Down:
        ScrollBy(0, dy);
        return true;
    case Qt::Key_Plus:
        ZoomByUser(GetZoom() + 25);
        return true;
    case Qt::Key_Minus:
        ZoomByUser(GetZoom() - 25);
        return true;
    default:
        return false;
    }
}

void TCVImageViewMouseWheel::MousePressed(const QMouseEvent &event)
{
    if (event.button() != Qt::LeftButton)
        return;
    // m_pressedAt stays for the threshold and the frame, while m_draggedTo follows the mouse
    // during a drag.
    m_pressedAt = m_draggedTo = event.position().toPoint();
    m_mouseAction = Pressed;
    // With a listener for frames every left press starts one, so the drawing is then not dragged
    // with the mouse.
    if (!(event.modifiers() & Qt::ShiftModifier) && !OnFrame)
        return;
    m_mouseAction = Framing;
    if (!m_zoomFrame)
        m_zoomFrame = new QRubberBand(QRubberBand::Rectangle, m_box->viewport());
    m_zoomFrame->setGeometry({m_pressedAt, QSize()});
    m_zoomFrame->show();
}

void TCVImageViewMouseWheel::MouseMoved(const QMouseEvent &event)
{
    const QPoint point = event.position().toPoint();
    if (m_mouseAction == None)
        TakeFocus();
    if (m_mouseAction == Framing)
        m_zoomFrame->setGeometry(QRect(m_pressedAt, point).normalized());
    // Until the threshold is passed the gesture stays a press, so a slightly shaky click still
    // counts as one.
    if (m_mouseAction == Pressed && AllowMouseRepos && GetZoom() > 100 &&
        (point - m_pressedAt).manhattanLength() >= QApplication::startDragDistance())
        m_mouseAction = Dragging;
    if (m_mouseAction != Dragging)
        return;
    // Moving the mouse from 100 to 90 scrolls by 10, so the drawing follows the hand. The first
    // step also makes up for the distance to the threshold.
    ScrollBy(m_draggedTo.x() - point.x(), m_draggedTo.y() - point.y());
    m_draggedTo = point;
}

void TCVImageViewMouseWheel::MouseReleased(const QMouseEvent &event)
{
    if (event.button() != Qt::LeftButton)
        return;
    // Reset before any listener runs and before the cursor is chosen again. A release without a
    // press recorded here, such as the second one of a double click, finds None and triggers
    // nothing.
    const auto action = std::exchange(m_mouseAction, None);
    if (m_zoomFrame)
        m_zoomFrame->hide();
    const QRect frame = QRect(m_pressedAt, event.position().toPoint()).normalized();
    // Press and release on the same point give a width of 1; from 100 to 102 it is 3, the smallest
    // that counts.
    const bool isFrame = action == Framing && frame.width() > 2 && frame.height() > 2;
    // Shift is read at the release, so it can still be pressed or let go while the frame is drawn.
    if (isFrame && OnFrame && !(event.modifiers() & Qt::ShiftModifier)) {
        Guarded([&] { OnFrame({ClientToImage(frame.topLeft()), ClientToImage(frame.bottomRight())}); })();
    } else if (isFrame) {
        ZoomToRect(frame);
        Guarded([this] { FireZoomChange(); })();
    }
    // Where frames are listened for, one too small to count is a click; otherwise a click with
    // Shift does nothing.
    if (action == Pressed || (action == Framing && OnFrame && !isFrame))
        Click();
    UpdateLinkHint();
}

void TCVImageViewMouseWheel::Click()
{
    TGearLink *link = GetLinkAtCursor();
    if (!link)
        return;
    m_box->AimAt(GetLinkPlace(*link).center());
    TellLater(OnLinkClick, link);
}

// The keys belong to the drawing while the mouse is over it. A window that opens under a resting mouse keeps its focus.
void TCVImageViewMouseWheel::TakeFocus()
{
    const QPoint moved = QCursor::pos() - m_startCursorPos;
    // Measured from where the mouse was when the view was created: 5 pixels both ways are not
    // enough, 6 in one direction are.
    if ((qAbs(moved.x()) <= 5 && qAbs(moved.y()) <= 5) || m_box->hasFocus() || !isActiveWindow())
        return;
    m_previousFocus = QApplication::focusWidget();
    FocusControlSafe(m_box);
}

// While a menu or a dialog lies over the drawing its keys stay: whoever comes back from there goes on with it, unless
// the mouse has gone elsewhere meanwhile.
void TCVImageViewMouseWheel::ReturnFocus()
{
    if (m_box->rect().contains(m_box->mapFromGlobal(QCursor::pos())))
        return;
    // If the user has meanwhile put the focus elsewhere, it stays there.
    if (m_previousFocus && m_box->hasFocus())
        FocusControlSafe(m_previousFocus);
    // Forgotten in either case, so a later visit does not hand the focus to an outdated widget.
    m_previousFocus = nullptr;
}

Qt::CursorShape TCVImageViewMouseWheel::GetCursorShape() const
{
    if (m_mouseAction == Dragging)
        return Qt::ClosedHandCursor;
    if (GetLinkAtCursor())
        return Qt::PointingHandCursor;
    // The open hand needs the same zoom and permission as the start of a drag in MouseMoved, and
    // the view's flag besides.
    return GetViewFlags() & vfDraggable && AllowMouseRepos && GetZoom() > 100 ? Qt::OpenHandCursor : Qt::ArrowCursor;
}

#include "moc_flat_view.cpp"
