#pragma once

#include "drawings/cgm_file.h"
#include "drawings/model_player.h"

// Shows a flat drawing whose objects are parts; the wheel zooms it and the mouse moves it. Files that are no binary CGM
// are models as ModelPlayer shows them.
class CgmPlayer : public ModelPlayer
{
    Q_OBJECT

public:
    explicit CgmPlayer(QWidget *parent = nullptr) : ModelPlayer(parent) {}

    struct Mark {
        QColor color;          // invalid: it looks like the others
        bool withAreas = true; // else only lines and letters get the colour
        bool operator==(const Mark &) const = default;
    };
    std::function<Mark(int part)> OnMarkNeeded; // how a selected part looks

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
    // What a picture of the drawing depends on.
    struct View {
        QSize size;
        QTransform place;
        std::vector<bool> visible;
        std::vector<std::optional<Mark>> marks;
        bool operator==(const View &) const = default;
    };
    bool IsFlat() const { return IsLoaded() && !m_drawing.shapes.empty(); }
    QTransform GetPlace(const QSize &size) const; // from the drawing to a picture of that size
    View GetView(const QSize &size) const;
    void PaintView(QPainter &painter, const View &view) const;

    CgmDrawing m_drawing;         // empty for other models, and there before the parts are
    std::vector<QRectF> m_bounds; // of each part with those below it
    QPointF m_middle;             // of what is seen
    double m_zoom = 100;
    View m_painted;
    QPixmap m_picture; // of that view, because hints that move over it would paint it again and again
};
