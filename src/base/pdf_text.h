#pragma once

#include "base/exceptions.h"

// Writes the text of a PDF document into a file, in UTF-8, and, where that is wanted, an XML file with a "Page" element
// for each page that holds its words and web links with their places in points, from the upper left corner. Needs the
// Java machine. Raises CVException for a document that is damaged or needs a password; there are no files then.
void ExtractPdfWords(const QString &pdfFile, const QString &textFile, const QString &xmlFile = {});

// How each page is turned to be seen: 0, 90, 180 or 270 degrees clockwise. Raises as well.
QList<int> ReadPdfRotations(const QString &pdfFile);
