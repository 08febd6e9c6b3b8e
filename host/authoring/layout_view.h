#pragma once

#include "print/print_tree.h"

#include <QWidget>

// A page of a layout with its objects as frames, which can be selected, moved, and sized at their corners.
class LayoutView : public QWidget
{
    Q_OBJECT

public:
    explicit LayoutView(QWidget *parent = nullptr);

    // The page that the object is or lies on, else the first one in it. The object must live until the next call.
    void ShowObject(TPrintConfigBaseObject *object);

    std::function<void(TPrintPageObject &object)> OnSelect;
    std::function<void()> OnChange; // the selected object has another place

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    class Painter;
    TPrintPageObject *ObjectAt(const Painter &painter, QPoint point) const;
    void KeepInside(TPrintPosition &position) const; // of the page or band

    TPrintPage *m_page = nullptr;
    TPrintPageObject *m_selected = nullptr;
    bool m_isDragged = false;
    int m_corner = 0; // that is dragged, 0: the whole object
    QPoint m_dragStart;
    TPrintPosition m_startPosition;
};
