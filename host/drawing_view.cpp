#include "host/drawing_view.h"

#include "base/translation.h"
#include "ui/program_colors.h"

#include <QBuffer>
#include <QImageReader>

DrawingView::DrawingView(QWidget *parent) : QWidget(parent)
{
    setMouseTracking(true);
}

void DrawingView::SetDrawing(const QByteArray &file, const QList<Hotspot> &hotspots)
{
    m_file = file;
    m_hotspots = hotspots;
    m_image = {};
    QBuffer buffer(&m_file);
    QImageReader reader(&buffer);
    m_size = reader.size();
    m_linkSpace = QSizeF(m_size) * (reader.format().startsWith("svg") ? 1000 : 1);
    SetHovered({});
    update();
}

void DrawingView::MarkHotspots(const QString &text)
{
    m_marked = text;
    update();
}

QRect DrawingView::DrawingPlace() const
{
    const QSize size = m_size.scaled(this->size(), Qt::KeepAspectRatio);
    return {QPoint((width() - size.width()) / 2, (height() - size.height()) / 2), size};
}

QRectF DrawingView::ShownPlace(const Hotspot &hotspot) const
{
    const QRect drawing = DrawingPlace();
    const double scale = drawing.width() / m_linkSpace.width();
    return {drawing.topLeft() + QPointF(hotspot.place.topLeft()) * scale, QSizeF(hotspot.place.size()) * scale};
}

QString DrawingView::HotspotAt(const QPointF &point) const
{
    for (const Hotspot &hotspot : m_hotspots) {
        if (ShownPlace(hotspot).contains(point))
            return hotspot.text;
    }
    return {};
}

void DrawingView::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Qt::white);
    if (m_size.isEmpty()) {
        if (!m_file.isEmpty())
            painter.drawText(rect(), Qt::AlignCenter | Qt::TextWordWrap,
                             TranslateText(u"!!Diese Zeichnung lässt sich hier nicht anzeigen."_s));
        return;
    }
    const QRect place = DrawingPlace();
    const QSize pixels = place.size() * devicePixelRatio();
    if (m_image.size() != pixels) {
        QBuffer buffer(&m_file);
        QImageReader reader(&buffer);
        reader.setScaledSize(pixels);
        m_image = reader.read();
    }
    painter.drawImage(place, m_image);

    painter.setRenderHint(QPainter::Antialiasing);
    const QColor color = GetProgramColor(COLOR_HIGHLIGHT);
    QColor filling = color;
    filling.setAlphaF(0.35f);
    for (const Hotspot &hotspot : m_hotspots) {
        const bool marked = hotspot.text == m_marked;
        if (!marked && hotspot.text != m_hovered)
            continue;
        painter.setPen(QPen(color, 2));
        painter.setBrush(marked ? QBrush(filling) : Qt::NoBrush);
        painter.drawEllipse(ShownPlace(hotspot));
    }
}

void DrawingView::mousePressEvent(QMouseEvent *event)
{
    const QString text = HotspotAt(event->position());
    if (event->button() == Qt::LeftButton && !text.isEmpty() && OnHotspot)
        OnHotspot(text);
}

void DrawingView::mouseDoubleClickEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton && !HotspotAt(event->position()).isEmpty() && OnActivate)
        OnActivate();
}

void DrawingView::mouseMoveEvent(QMouseEvent *event)
{
    SetHovered(HotspotAt(event->position()));
}

void DrawingView::leaveEvent(QEvent *)
{
    SetHovered({});
}

void DrawingView::SetHovered(const QString &text)
{
    if (std::exchange(m_hovered, text) == text)
        return;
    setCursor(text.isEmpty() ? Qt::ArrowCursor : Qt::PointingHandCursor);
    setToolTip(text.isEmpty() || !OnHint ? QString() : OnHint(text));
    update();
}

#include "moc_drawing_view.cpp"
