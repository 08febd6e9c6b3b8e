#pragma once

#include "drawings/svg_scene.h"

// SVG drawings as pictures for printing and exporting.

// As large as fits into the size.
QImage RenderWholeDrawing(const SvgScene &scene, const QSize &size);
// The same for a file. Raises CVException when it cannot be read or drawn.
QImage RenderSvgFile(const QString &fileName, const QSize &size);
// The size of that picture. Empty for a large drawing, of which only another program knows it.
QSize MeasureSvgFile(const QString &fileName, const QSize &size);

enum SvgPictureKind { skTiff, skPng };
// Makes a picture file with a Java program that has memory of its own, so that a large drawing takes none from the
// catalogue's database. The size is that of the picture's longer side. False when there is no Java or the drawing
// cannot be drawn; the target is then as it was.
[[nodiscard]] bool ConvertSvgFile(const QString &source, const QString &target, SvgPictureKind kind, int size);
