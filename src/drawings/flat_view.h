#pragma once

#include "drawings/drawing_view.h"
#include "drawings/zoom_box.h"

class QRubberBand;

// The base of the views of flat drawings: what the user does with mouse and keys to move and zoom, and links that are
// rectangles in the drawing. A view tells the box the drawing's size and renders it.
class TCVImageViewMouseWheel : public TCVImageView
{
    Q_OBJECT

public:
    explicit TCVImageViewMouseWheel(QWidget *parent = nullptr);

    int GetZoom() const override { return m_box->GetZoom(); }
    // At most GetMaxZoom; 0 and less change nothing.
    void SetZoom(int percent) override;
    double ZoomToRect(const QRect &rect) override;
    QPoint ClientToImage(const QPoint &point) const override { return m_box->ToDrawing(point) + GetOrigin(); }
    void ScrollToImagePos(const QPoint &topLeft) override { m_box->ScrollToPoint(topLeft - GetOrigin()); }
    void ScrollBy(int dx, int dy) override { m_box->MoveBy(dx, dy); }
    void CenterOnLink(const TGearLink &link) override { m_box->CenterOn(GetLinkPlace(link).center()); }
    QRect GetExtent() const override { return {GetOrigin(), m_box->GetDrawingSize()}; }
    QRect GetVisibleImageRect() const override;
    QRectF GetVisibleShare() const override;
    void ShowPanWindow(QWidget *parent) override;
    void ClosePanWindow() override;
    // The first in their order.
    TGearLink *GetLinkAtCursor() const override;

protected:
    // Owned by the view.
    ZoomBox &GetBox() const { return *m_box; }
    // After loading; an empty size when that failed. Sizes are in the units of the links.
    void SetDrawingSize(const QSize &size);
    // The coordinates of the drawing's corner.
    virtual QPoint GetOrigin() const { return {}; }
    // Where the link is seen, from that corner on.
    QRect GetLinkPlace(const TGearLink &link) const { return GetSeenPlace(link).translated(-GetOrigin()); }
    // How far a mark reaches beyond the place of its link, in pixels as the place.
    virtual QSize GetMarkMargin(const QSize &place, bool isRound) const;
    // Over the drawing, whose lines stay visible below.
    virtual void PaintLinks(QPainter &painter) const;

    bool eventFilter(QObject *watched, QEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    Qt::CursorShape GetCursorShape() const override;
    virtual void Click();

private:
    void ZoomByUser(double percent);
    bool KeyPressed(int key);
    void MousePressed(const QMouseEvent &event);
    void MouseMoved(const QMouseEvent &event);
    void MouseReleased(const QMouseEvent &event);
    void TakeFocus();
    void ReturnFocus();

    ZoomBox *const m_box;
    QPointer<PanWindow> m_panWindow;
    QRubberBand *m_zoomFrame = nullptr;
    enum { None, Pressed, Dragging, Framing } m_mouseAction = None;
    QPoint m_pressedAt;
    QPoint m_draggedTo;
    const QPoint m_startCursorPos;
    QPointer<QWidget> m_previousFocus;
};
