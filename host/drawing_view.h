#pragma once

#include <QImage>
#include <QWidget>

// A place in a drawing that stands for an entry of the parts list.
struct Hotspot {
    QString text; // the entry's position
    QRect place;  // in thousandths of the units of an SVG file, in the pixels of a picture
};

// Shows a drawing as large as there is room for it, with the hotspots that are marked and the one under the mouse.
class DrawingView : public QWidget
{
    Q_OBJECT

public:
    explicit DrawingView(QWidget *parent = nullptr);

    // The content of a file in any format that Qt reads; empty for none.
    void SetDrawing(const QByteArray &file, const QList<Hotspot> &hotspots);
    void MarkHotspots(const QString &text);

    std::function<void(const QString &text)> OnHotspot; // clicked
    std::function<void()> OnActivate;                   // double-clicked
    std::function<QString(const QString &text)> OnHint;

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;

private:
    QRect DrawingPlace() const;
    QRectF ShownPlace(const Hotspot &hotspot) const;
    // The text of the hotspot there; empty when there is none.
    QString HotspotAt(const QPointF &point) const;
    void SetHovered(const QString &text);

    QByteArray m_file;
    QList<Hotspot> m_hotspots;
    QSize m_size;       // of the drawing, in its own units
    QSizeF m_linkSpace; // the same in those of the hotspots
    QImage m_image;     // as large as it was last shown
    QString m_marked;
    QString m_hovered;
};
