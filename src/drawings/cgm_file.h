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
    QImage picture;        // in place of the path's colours
    QTransform place{};    // of the picture's pixels
    QImage reduced{};      // the picture in a quarter of its size, for large scans that are seen whole
    bool hasCells = false; // the picture's pixels are seen as squares when they are large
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

// Thin lines of scans stay visible.
QImage ScaleSmoothly(const QImage &picture, const QSize &size);

bool IsBinaryCgm(const QByteArray &file);
// Shapes that it does not know are left out. A damaged file, and one too large to be shown, raises CVException.
CgmDrawing ReadCgm(const QByteArray &file);
