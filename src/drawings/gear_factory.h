#pragma once

#include "drawings/drawing_view.h"

// Which view shows a drawing, and how it becomes a picture for printing, by the format of its file. A new format is one
// line in the table of gear_factory.cpp.

// Makes a view of one class.
using TGearClass = TCVImageView *(*)(QWidget *parent);
template <typename View>
TCVImageView *MakeView(QWidget *parent)
{
    return new View(parent);
}

// For a file extension, with or without ".", in any letter case. What is no other format is a picture.
TGearClass GetGearClass(const QString &ext);

// A drawing as large as fits into the size. A format that cannot be printed gives a picture that says so. The settings
// are those of the viewer, such as passwords. Raises CVException.
QImage DrawWholeDrawing(const QString &fileName, const QSize &size, const TMapStrToStr &params = {});
// How large that picture gets. Empty where only drawing it tells.
QSize MeasureWholeDrawing(const QString &fileName, const QSize &size);
// The same into a new picture file; the size becomes that of the picture. Pictures are printed as they are: for them,
// and for a missing file, nothing happens.
void RenderDrawingToPicture(const QString &fileName, const QString &outFile, QSize &size,
                            const TMapStrToStr &params = {});
