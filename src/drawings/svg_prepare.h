#pragma once

#include <QStringList>

// Makes a copy of an SVG drawing for the catalogue that needs no other file and does nothing by itself: pictures that
// the drawing names lie inside, scripts and all that could start one are gone. Returns a new temporary file, which the
// caller deletes; or the drawing itself when it is compressed already and has nothing to change. Empty for a damaged
// drawing. The errors name it, and pictures that could not be taken along.
QString PrepareSvgFile(const QString &sourceName, QStringList *errors = nullptr, bool compress = true);
