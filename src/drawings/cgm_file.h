#pragma once

#include "base/xml_node.h"

#include <QImage>
#include <QPainterPath>
#include <QPen>

// Something that a drawing shows. Its coordinates are those of the drawing, with y going down.
struct CgmShape {
    int part = -1; // the object that it belongs to, by the number that ModelPlayer gives it
    QPainterPath path;
    QPen pen = Qt::NoPen;
    QBrush brush;
    QImage picture;     // in place of the path's colours
    QTransform place{}; // of the picture's pixels
    bool isText = false;
    QRectF bounds{};
    QRectF clip{}; // null: all is seen
};

// The first picture of a binary CGM file (ISO/IEC 8632-3).
struct CgmDrawing {
    std::unique_ptr<XmlNode> model; // its objects as parts, see ModelPlayer
    std::vector<CgmShape> shapes;   // in the order in which they are painted
    QRectF extent;
    QColor background = Qt::white;
    bool isIncomplete = false; // has shapes that cannot be read
};

bool IsBinaryCgm(const QByteArray &file);
// Shapes that it does not know are left out. A damaged file, and one too large to be shown, raises CVException.
CgmDrawing ReadCgm(const QByteArray &file);
