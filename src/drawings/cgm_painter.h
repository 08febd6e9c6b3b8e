#pragma once

#include "drawings/cgm_file.h"

#include <QFont>

// How a part looks that is marked.
struct CgmMark {
    QColor color;          // invalid: it looks like the others
    bool withAreas = true; // else only lines and letters get the colour
    bool operator==(const CgmMark &) const = default;
};

// What a picture of a drawing depends on.
struct CgmView {
    QSize size;
    QTransform place;                          // from the drawing to the picture
    std::vector<bool> visible;                 // of each part
    std::vector<std::optional<CgmMark>> marks; // likewise, or none at all
    bool operator==(const CgmView &) const = default;
};

// As the file has it.
std::vector<bool> GetVisibleParts(const CgmDrawing &drawing);
// The middle of the drawing is that of the picture; 100 per cent show all of it.
QTransform PlaceCgm(const CgmDrawing &drawing, const QSize &size, const QPointF &middle, double zoom = 100);
QSize FitCgm(const CgmDrawing &drawing, const QSize &size);
void PaintCgm(QPainter &painter, const CgmDrawing &drawing, const CgmView &view, const QFont &font);
// Empty when all can be seen.
QString GetCgmWarning(const CgmDrawing &drawing);
