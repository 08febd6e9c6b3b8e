/*
 * Sends the pages of a PrintSource either to a printer job or into a PDF file. Print settles the
 * page range and the copies in members that PrintPages and PrintPage then read, so those two only
 * make sense within a call of Print. Export writes the pages through WritePages and only then the
 * outline through WriteBookMarks. Both ways report a page to the RunReport before drawing it and
 * stop at that point when the run was cancelled.
 */
#include "print/print_output.h"

#include "base/file_system.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "print/page_engine.h"
#include "print/pdf_file.h"

// What cannot be drawn is named in the messages of the run.
static void PaintPage(const PrintSource &source, int index, PrintCanvas &canvas, RunReport &report)
{
    // Has to be set before the source paints, so that failures on this page reach the report as
    // warnings.
    canvas.OnFailure = [&report](const QString &message) { report.Message(message, mlWarning); };
    source.PaintPage(index, canvas);
}

bool TCVPrinterBasicPrint::Print(const QString &docTitle, const PrintJobSettings &settings)
{
    const int pageCount = m_source.GetPageCount();
    // The pages in the settings count from 1, the members from 0: pages 3 to 99 of a document with
    // 10 give 2 and 9. An empty range counts as success below, before any job is begun.
    m_first = settings.allPages ? 0 : std::max(0, settings.fromPage - 1);
    m_last = settings.allPages ? pageCount - 1 : std::min(pageCount, settings.toPage) - 1;
    if (m_first > m_last)
        return true;

    const QString installed = FindPrinter(settings.printerName);
    const QString printer = installed.isEmpty() ? GetDefaultPrinterName() : installed;
    const DeviceMode mode = GetDevModeForPrinter(printer, settings.devMode);
    const std::unique_ptr<PrintJob> job = PrinterPort::Current().BeginJob(
        printer, docTitle.isEmpty() ? u"No Title"_s : docTitle, settings.outputFile, mode);
    // Copies that the job takes over must not be made by the loops as well. Otherwise 3 copies of
    // 2 pages run as 1 2 1 2 1 2 when collated, and as 1 1 1 2 2 2 when not.
    int copies = std::max(1, settings.copies);
    if (job->TakeCopies(copies, settings.collate))
        copies = 1;
    m_sets = settings.collate ? copies : 1;
    m_pageCopies = settings.collate ? 1 : copies;
    m_printed = 0;
    m_report.Step({}, qint64(m_sets) * (m_last - m_first + 1) * m_pageCopies);
    if (!PrintPages(*job))
        return false;
    job->End();
    return true;
}

bool TCVPrinterBasicPrint::PrintPages(PrintJob &job)
{
    for (int set = 1; set <= m_sets; ++set) {
        for (int page = m_first; page <= m_last; ++page) {
            for (int copy = 1; copy <= m_pageCopies; ++copy) {
                // At least one of the two counts is 1, so a single number is enough to tell which
                // copy it is.
                if (!PrintPage(job, page, m_sets > 1 ? set : copy))
                    return false;
            }
        }
    }
    return true;
}

bool TCVPrinterBasicPrint::PrintPage(PrintJob &job, int index, int copy)
{
    m_report.Position(++m_printed, [&] {
        const QString page = QString::number(index + 1);
        const QString last = QString::number(m_last + 1);
        return m_sets * m_pageCopies > 1
                   ? WideFormatText(TranslateText(u"!!Seite %s bis %s Kopie %s"_s), {page, last, QString::number(copy)})
                   : WideFormatText(TranslateText(u"!!Seite %s bis %s"_s), {page, last});
    });
    if (m_report.Cancelled())
        return false;
    const PageSetup &setup = m_source.GetPage(index)->Setup;
    const QSize size = m_source.GetPageSize(index, NoPaper);
    const QSize sheet = setup.Orientation == Landscape ? size.transposed() : size;
    PaintPage(m_source, index, job.BeginPage(size, setup.PaperSize == NoPaper ? QSize() : sheet), m_report);
    return true;
}

bool TCVPrinterPDF::Export(const QString &fileName, const QString &title, const TCVVPBookMark &bookMarks)
{
    struct KeepOldFile {
    };
    const WaitCursor waiting;
    const bool isNew = !IsExistingFile(fileName);
    bool finished = false;
    try {
        ReplaceAtomically(fileName, [&](QIODevice &device) {
            PdfFile pdf(device, title);
            finished = WritePages(pdf);
            // A cancelled run leaves the replacement by an exception when there is an old file.
            // With a new name it goes on to Close, so that the pages done so far make a file,
            // without an outline.
            if (finished)
                WriteBookMarks(pdf, {}, bookMarks, {});
            else if (!isNew)
                throw KeepOldFile();
            pdf.Close();
        });
    } catch (const KeepOldFile &) {
    }
    return finished;
}

bool TCVPrinterPDF::WritePages(PdfFile &pdf)
{
    const int defaultPaper = GetPrinterPaperSize(GetDefaultPrinterName());
    const int count = m_source.GetPageCount();
    m_report.Step({}, count);
    for (int page = 0; page < count; ++page) {
        m_report.Position(page + 1, [&] {
            return WideFormatText(TranslateText(u"!!Seite %s bis %s"_s),
                                  {QString::number(page + 1), QString::number(count)});
        });
        if (m_report.Cancelled())
            return false;
        PaintPage(m_source, page, pdf.NewPage(m_source.GetPageSize(page, defaultPaper)), m_report);
    }
    return true;
}

// What lies below a page that is not there hangs on the nearest entry above that is shown.
void TCVPrinterPDF::WriteBookMarks(PdfFile &pdf, const QString &key, const TCVVPBookMark &node, const QString &shownKey)
{
    for (int i = 0; i < node.GetCount(); ++i) {
        const TCVVPBookMark &child = node.GetChild(i);
        // The key is the place in the tree, ";0;2" for the third child of the first entry. It also
        // grows through entries that are not shown, while shownKey stays at the last one that is.
        const QString childKey = key + u';' + QString::number(i);
        const bool isShown = child.Page < m_source.GetPageCount();
        if (isShown)
            pdf.AddBookMark(shownKey, childKey, child.Caption, child.Page);
        WriteBookMarks(pdf, childKey, child, isShown ? childKey : shownKey);
    }
}
