#pragma once

#include "viewers/svg_scene.h"

// SVG drawings as pictures for printing and exporting.

// As large as fits into the size.
QImage RenderWholeDrawing(const SvgScene &scene, const QSize &size);
// Raises CVException when the file cannot be read or is no SVG drawing.
QImage RenderSvgFile(const QString &fileName, const QSize &size);
