#pragma once

#include "drawings/cgm_painter.h"
#include "drawings/model_player.h"

// Shows a flat drawing whose objects are parts; the wheel zooms it and the mouse moves it. Files that are no binary CGM
// are models as ModelPlayer shows them.
class CgmPlayer : public ModelPlayer
{
    Q_OBJECT

public:
    explicit CgmPlayer(QWidget *parent = nullptr) : ModelPlayer(parent) {}

    std::function<CgmMark(int part)> OnMarkNeeded; // how a selected part looks

    // All of it, as large as fits into a size. Models that are no flat drawing fill the size.
    QSize GetFittingSize(const QSize &size) const;
    int GetZoom() const { return qRound(m_zoom); } // per cent; 100 shows all
    void SetZoom(double percent);
    std::function<void()> OnZoomChanged; // by the user
    void CenterOn(int part);             // when not all is seen

    QString GetLoadWarning() const override;

protected:
    std::unique_ptr<XmlNode> ReadModel(const QByteArray &file) override;
    void LookAt(const QList<int> &parts) override;
    void Paint(QPainter &painter, const QSize &size) const override;
    int PartAt(const QPointF &point) const override;
    void Drag(const QPointF &moved) override;
    void Zoom(double factor, const QPointF &around) override;
    void paintEvent(QPaintEvent *event) override;

private:
    bool IsFlat() const { return IsLoaded() && !m_drawing.shapes.empty(); }
    QTransform GetPlace(const QSize &size) const; // from the drawing to a picture of that size
    CgmView GetView(const QSize &size) const;

    CgmDrawing m_drawing;         // empty for other models, and there before the parts are
    std::vector<QRectF> m_bounds; // of each part with those below it
    QPointF m_middle;             // of what is seen
    double m_zoom = 100;
    CgmView m_painted;
    QPixmap m_picture; // of that view, because hints that move over it would paint it again and again
};
