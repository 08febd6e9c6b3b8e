#include "drawings/zoom_box.h"

#include "ui/guarded.h"

namespace
{
constexpr double SmallestScale = 0.000001;

// Beyond it the numbers of pixels would not fit.
int ToPixels(double length)
{
    return int(qBound(-1e9, length, 1e9));
}
} // namespace

ZoomBox::ZoomBox(QWidget *parent) : TCVVirtualScrollBox(parent)
{
    setObjectName(u"ScrollBox"_s);
    setFrameShape(QFrame::NoFrame);
    QPalette white = palette(); // as paper is, on dark desktops too
    white.setColor(viewport()->backgroundRole(), Qt::white);
    viewport()->setPalette(white);
}

void ZoomBox::SetDrawingSize(const QSize &size)
{
    m_size = size;
    m_picture = {};
    CenterOn({size.width() / 2, size.height() / 2});
}

double ZoomBox::GetScale() const
{
    if (m_size.isEmpty())
        return 100;
    // Of the whole box, so that a scroll bar that appears does not change the drawing's size.
    const double fitting = qMin(double(qMax(1, width())) / m_size.width(), double(qMax(1, height())) / m_size.height());
    return qMax(SmallestScale, fitting * m_zoom / 100);
}

QSize ZoomBox::GetScaledSize() const
{
    const double scale = GetScale();
    return {ToPixels(m_size.width() * scale), ToPixels(m_size.height() * scale)};
}

QPoint ZoomBox::GetOffset() const
{
    const QSize free = viewport()->size() - GetScaledSize();
    return {free.width() > 0 ? free.width() / 2 : -horizontalScrollBar()->value(),
            free.height() > 0 ? free.height() / 2 : -verticalScrollBar()->value()};
}

QPoint ZoomBox::ToDrawing(const QPoint &point) const
{
    const QPointF units = QPointF(point - GetOffset()) / GetScale();
    return {ToPixels(units.x()), ToPixels(units.y())};
}

QPoint ZoomBox::ToBox(const QPoint &point) const
{
    const QPointF pixels = QPointF(point) * GetScale();
    return QPoint(ToPixels(pixels.x()), ToPixels(pixels.y())) + GetOffset();
}

QRect ZoomBox::GetVisiblePart() const
{
    return QRect(ToDrawing({0, 0}), ToDrawing({viewport()->width(), viewport()->height()})) & QRect({0, 0}, m_size);
}

// Moving

void ZoomBox::UpdateScrollBars()
{
    const QSize scaled = m_size.isEmpty() ? QSize() : GetScaledSize();
    const int bar = style()->pixelMetric(QStyle::PM_ScrollBarExtent, nullptr, this);
    bool horizontal = scaled.width() > width();
    const bool vertical = scaled.height() > height() - (horizontal ? bar : 0);
    horizontal = scaled.width() > width() - (vertical ? bar : 0);
    SetScrollBarVisible(Qt::Horizontal, horizontal);
    SetScrollBarVisible(Qt::Vertical, vertical);

    const auto setRange = [](QScrollBar &scrollBar, int length, int view) {
        scrollBar.setRange(0, qMax(0, length - view));
        scrollBar.setPageStep(view);
        scrollBar.setSingleStep(qMax(1, view / 20));
    };
    setRange(*horizontalScrollBar(), scaled.width(), width() - (vertical ? bar : 0));
    setRange(*verticalScrollBar(), scaled.height(), height() - (horizontal ? bar : 0));
}

void ZoomBox::SetZoom(int percent)
{
    if (percent == m_zoom)
        return;
    m_zoom = percent;
    CenterOn(m_middle);
}

double ZoomBox::ZoomTo(const QRect &part, int maxZoom)
{
    const double zoom =
        100 * qMin(double(m_size.width()) / qMax(1, part.width()), double(m_size.height()) / qMax(1, part.height()));
    m_zoom = int(qBound(100.0, zoom, double(maxZoom)));
    CenterOn(part.topLeft() + QPoint(part.width() / 2, part.height() / 2));
    return m_zoom;
}

void ZoomBox::CenterOn(QPoint point)
{
    UpdateScrollBars();
    const double scale = GetScale();
    horizontalScrollBar()->setValue(ToPixels(point.x() * scale) - viewport()->width() / 2);
    verticalScrollBar()->setValue(ToPixels(point.y() * scale) - viewport()->height() / 2);
    m_middle = point;
    ViewChanged();
}

void ZoomBox::ScrollToPoint(const QPoint &topLeft)
{
    const double scale = GetScale();
    horizontalScrollBar()->setValue(ToPixels(topLeft.x() * scale));
    verticalScrollBar()->setValue(ToPixels(topLeft.y() * scale));
}

void ZoomBox::MoveBy(int dx, int dy)
{
    horizontalScrollBar()->setValue(horizontalScrollBar()->value() + dx);
    verticalScrollBar()->setValue(verticalScrollBar()->value() + dy);
}

void ZoomBox::scrollContentsBy(int, int)
{
    m_middle = ToDrawing({viewport()->width() / 2, viewport()->height() / 2});
    ViewChanged();
}

void ZoomBox::resizeEvent(QResizeEvent *event)
{
    const QPoint middle = m_middle; // scroll bars that come or go move the drawing
    TCVVirtualScrollBox::resizeEvent(event);
    CenterOn(middle);
}

void ZoomBox::ViewChanged()
{
    viewport()->update();
    if (OnViewChanged)
        OnViewChanged();
}

QImage ZoomBox::Render(const QRect &part, const QSize &size)
{
    try {
        return OnRender(part, size);
    } catch (const std::exception &e) {
        m_size = {}; // else every repaint would try again
        QMetaObject::invokeMethod(this, Guarded([this, text = GetExceptionTextW(e)] { OnRenderFailed(text); }),
                                  Qt::QueuedConnection);
        return {};
    }
}

void ZoomBox::paintEvent(QPaintEvent *)
{
    QPainter painter(viewport());
    if (m_size.isEmpty())
        return;
    // One unit more on each side, because those at the edges are seen in part.
    const QRect part = GetVisiblePart().adjusted(-1, -1, 1, 1) & QRect({0, 0}, m_size);
    const QSizeF size = QSizeF(part.size()) * GetScale();
    const QSize pixels = (size * devicePixelRatioF()).toSize().expandedTo({1, 1});
    const QRectF place(QPointF(part.topLeft()) * GetScale() + GetOffset(), size);
    if (m_picture.size() != pixels || m_picturePart != part)
        m_picture = Render(part, pixels);
    m_picturePart = part;
    if (m_picture.isNull())
        return;
    painter.drawImage(place, m_picture);
    Guarded(OnPaintLinks)(painter);
    if (!hasFocus())
        return;
    QStyleOptionFocusRect frame;
    frame.initFrom(this);
    frame.rect = viewport()->rect();
    style()->drawPrimitive(QStyle::PE_FrameFocusRect, &frame, &painter, this);
}

// The frame for the keyboard is painted with the drawing.
bool ZoomBox::event(QEvent *event)
{
    if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut)
        viewport()->update();
    return TCVVirtualScrollBox::event(event);
}

// The overview

PanWindow::PanWindow(ZoomBox &box, QWidget *parent) : QWidget(parent), m_box(&box)
{
    setObjectName(u"PanWindow"_s);
    if (!parent->layout())
        (new QVBoxLayout(parent))->setContentsMargins({});
    parent->layout()->addWidget(this);
    show();
}

void PanWindow::Refresh(bool newDrawing)
{
    if (newDrawing)
        m_picture = {};
    update();
}

QRect PanWindow::GetDrawingPlace() const
{
    const QSize size = m_box->GetDrawingSize().scaled(this->size(), Qt::KeepAspectRatio);
    return {QPoint(width() - size.width(), height() - size.height()) / 2, size};
}

void PanWindow::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Qt::white);
    if (!m_box || m_box->GetDrawingSize().isEmpty())
        return;
    const QRect place = GetDrawingPlace();
    const QSize pixels = place.size() * devicePixelRatioF();
    if (m_picture.size() != pixels)
        m_picture = m_box->Render(QRect({0, 0}, m_box->GetDrawingSize()), pixels);
    if (m_picture.isNull())
        return;
    painter.drawImage(place, m_picture);

    const double scale = double(place.width()) / m_box->GetDrawingSize().width();
    const QRect part = m_box->GetVisiblePart();
    const QRectF frame(QPointF(part.topLeft()) * scale + place.topLeft(), QSizeF(part.size()) * scale);
    painter.fillRect(frame, QColor(0, 0, 0, 15));
    painter.setPen(Qt::red);
    painter.drawRect(frame.toAlignedRect() & rect().adjusted(0, 0, -1, -1));
}

void PanWindow::mousePressEvent(QMouseEvent *event)
{
    mouseMoveEvent(event);
}

void PanWindow::mouseMoveEvent(QMouseEvent *event)
{
    if (!m_box || !(event->buttons() & Qt::LeftButton) || m_box->GetDrawingSize().isEmpty())
        return;
    const QRect place = GetDrawingPlace();
    const double scale = double(qMax(1, place.width())) / m_box->GetDrawingSize().width();
    m_box->CenterOn(((event->position() - place.topLeft()) / scale).toPoint());
}

#include "moc_zoom_box.cpp"
