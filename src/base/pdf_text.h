#pragma once

#include "base/exceptions.h"

#include <QRectF>

// Writes the text of a PDF document into a file, in UTF-8, and, where that is wanted, an XML file with a "Page" element
// for each page that holds its words and web links with their places in points, from the upper left corner. Needs the
// Java machine. Raises CVException for a document that is damaged or needs a password; there are no files then.
// Where only some pages are damaged and the caller wants to know that, the files hold what could be read.
void ExtractPdfWords(const QString &pdfFile, const QString &textFile, const QString &xmlFile = {},
                     bool *hasDamagedPages = nullptr);

// A place that leads to another page, or to an address, or has a comment. Pages count from 0; the place is in points
// from the lower left corner of the page as it lies in the file.
struct PdfFileLink {
    int page;
    QRectF place;
    int targetPage; // -1 for an address
    QString address;
    QString comment;
};
// Raises as well.
QList<PdfFileLink> ReadPdfLinks(const QString &pdfFile);

// Runs what Java does with a PDF document. Raises CVException with a reason for people when that is the document.
void WithPdfErrors(const std::function<void()> &run);

// How each page is turned to be seen: 0, 90, 180 or 270 degrees clockwise. Raises as well.
QList<int> ReadPdfRotations(const QString &pdfFile);

// Writes a copy in which notes and filled-in fields have a picture, also where the program that made them left it to
// the viewer. The copy has no protection. Raises as well.
void DrawPdfNotes(const QString &pdfFile, const QString &targetFile);
