#pragma once

#include <QString>

class QWidget;

struct PdfSource {
    QString fileName;
    QString key = {};   // of an enciphered document
    QString title = {}; // else the one that the document itself has, or the file's name
    int page = 0;       // to be shown, from 1 on
    QString word = {};  // to be looked for; nothing is said when it is not there
};

// Shows a PDF document in a window of its own, where it can be searched and, as far as the document permits it, copied
// from and printed. One that is open already comes to the front. False, and no window, when this program cannot read
// it.
bool ShowPdfWindow(const PdfSource &source, QWidget *parent);
