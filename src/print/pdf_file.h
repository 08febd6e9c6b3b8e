#pragma once

#include "print/print_canvas.h"

#include <QPdfWriter>

// One PDF file that is written page by page. Fonts are embedded, texts can be searched and copied.
class PdfFile
{
public:
    // The device must be open for reading and writing, empty, and live longer.
    PdfFile(QIODevice &device, const QString &title);
    ~PdfFile();

    // The sheet in tenths of a millimetre. The canvas serves until the next page or Close.
    PrintCanvas &NewPage(const QSize &sheet);
    // A node of the outline below the one with the parent's key; an empty key is the root. Page -1 leads nowhere.
    void AddBookMark(const QString &parentKey, const QString &key, const QString &caption, int page);
    // Must be called at the end. Raises EStreamError when the device did not take everything.
    void Close();

private:
    struct BookMark {
        QString parentKey;
        QString key;
        QString caption;
        int page;
    };
    void WriteOutline();

    QIODevice &m_device;
    QPdfWriter m_writer;
    QPainter m_painter;
    PrintPictures m_pictures;
    std::optional<PrintCanvas> m_canvas;
    std::vector<BookMark> m_bookMarks;
};
