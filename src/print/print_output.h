#pragma once

#include "print/printer_settings.h"

class PdfFile;
class PrintSource;
class RunReport;
class TCVVPBookMark;

// Documents on their way out of the program.

// Prints in one job.
class TCVPrinterBasicPrint
{
public:
    TCVPrinterBasicPrint(const PrintSource &source, RunReport &report) : m_source(source), m_report(report) {}
    // False when it was cancelled; then, and after an exception, nothing is printed.
    bool Print(const QString &docTitle, const PrintJobSettings &settings);

private:
    bool PrintPages(PrintJob &job);
    bool PrintPage(PrintJob &job, int index, int copy);

    const PrintSource &m_source;
    RunReport &m_report;
    int m_first = 0; // pages from 0
    int m_last = -1;
    int m_sets = 1;       // how often the pages are printed from first to last
    int m_pageCopies = 1; // how often each of them is in a set
    qint64 m_printed = 0;
};

// Writes a PDF file with an outline.
class TCVPrinterPDF
{
public:
    TCVPrinterPDF(const PrintSource &source, RunReport &report) : m_source(source), m_report(report) {}
    // False when it was cancelled. Then, and after an exception, an old file stays as it was. Without one, a cancelled
    // run leaves the pages that were done.
    bool Export(const QString &fileName, const QString &title, const TCVVPBookMark &bookMarks);

private:
    bool WritePages(PdfFile &pdf);
    void WriteBookMarks(PdfFile &pdf, const QString &key, const TCVVPBookMark &node, const QString &shownKey);

    const PrintSource &m_source;
    RunReport &m_report;
};
