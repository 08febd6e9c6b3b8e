#pragma once

#include "ui/panels.h"

#include <QImage>
#include <QPointer>

// Shows a drawing fitted into the box and, beyond 100 per cent, a part of it with scroll bars. The drawing has whole
// units, those of its links; a box has the pixels of its viewport.
class ZoomBox : public TCVVirtualScrollBox
{
    Q_OBJECT

public:
    explicit ZoomBox(QWidget *parent = nullptr);

    // Draws a part of the drawing as a picture of that size.
    std::function<QImage(const QRect &part, const QSize &size)> OnRender;
    std::function<void(const QString &reason)> OnRenderFailed; // from the event loop; there is no drawing any more
    std::function<void(QPainter &painter)> OnPaintLinks;       // over the drawing
    std::function<void()> OnViewChanged;                       // another part is seen, or another drawing

    // Also after the content has changed. An empty size is no drawing.
    void SetDrawingSize(const QSize &size);
    const QSize &GetDrawingSize() const { return m_size; }

    int GetZoom() const { return m_zoom; } // per cent; 100 shows all
    void SetZoom(int percent);             // what is in the middle, or was last asked for, stays or comes there
    // Shows the part as large as possible and returns the zoom.
    double ZoomTo(const QRect &part, int maxZoom);
    void CenterOn(QPoint point);
    void AimAt(const QPoint &point) { m_middle = point; } // nothing moves before the next zoom
    void ScrollToPoint(const QPoint &topLeft);
    void MoveBy(int dx, int dy); // pixels

    double GetScale() const; // pixels for one unit
    QPoint ToDrawing(const QPoint &point) const;
    QPoint ToBox(const QPoint &point) const;
    QRect ToBox(const QRect &rect) const { return {ToBox(rect.topLeft()), ToBox(rect.bottomRight())}; }
    QRect GetVisiblePart() const; // of the drawing
    // Null when that fails.
    QImage Render(const QRect &part, const QSize &size);

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void scrollContentsBy(int dx, int dy) override;
    bool event(QEvent *event) override;

private:
    QSize GetScaledSize() const;
    QPoint GetOffset() const; // where the drawing begins
    void UpdateScrollBars();
    void ViewChanged();

    QSize m_size;
    int m_zoom = 100;
    QPoint m_middle;  // of the view, or what is to come there as far as the drawing's edge allows
    QImage m_picture; // of the part that was seen last
    QRect m_picturePart;
};

// The whole drawing of a box with a frame around what is seen there. Dragging in it moves the box.
class PanWindow : public QWidget
{
    Q_OBJECT

public:
    PanWindow(ZoomBox &box, QWidget *parent);

    // Another drawing, or another part of it.
    void Refresh(bool newDrawing);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

private:
    QRect GetDrawingPlace() const;

    QPointer<ZoomBox> m_box;
    QImage m_picture;
};
