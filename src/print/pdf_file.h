#pragma once

#include "print/print_canvas.h"

#include <QPdfWriter>

// In a PDF file a pen width counts tenths of a millimetre.
constexpr int PdfPenDpi = 254;

// One PDF file that is written page by page. Fonts are embedded, texts can be searched and copied.
class PdfFile
{
public:
    // The device must be open for reading and writing, empty, and live longer.
    PdfFile(QIODevice &device, const QString &title, int penDpi = PdfPenDpi);
    ~PdfFile();

    // The sheet in tenths of a millimetre. The canvas serves until the next page or Close. Raises EStreamError when the
    // device did not take the pages before.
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
    void CheckWritten() const;
    void WriteOutline();

    QIODevice &m_device;
    const double m_penUnit;
    QPdfWriter m_writer;
    QPainter m_painter;
    PrintPictures m_pictures;
    std::optional<PrintCanvas> m_canvas;
    std::vector<BookMark> m_bookMarks;
};
