// The part of the page engine that shows, prints and saves the document.

#include "print/page_engine.h"

#include "base/file_system.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "print/print_forms.h"
#include "print/print_output.h"

namespace
{
// The caller must hold the report until the output has ended, because the output components work
// with a reference to it.
std::unique_ptr<RunReport> StartOutput(const QString &title)
{
    constexpr bool canCancel = true;
    constexpr bool delayed = true;
    return UserInteraction::Current().StartProgress(title, canCancel, delayed);
}
} // namespace

QString TCVVPEngine::GetPreviewCaption() const
{
    // The replacement works on a copy, so the title itself keeps its line breaks.
    return TranslateText(u"!!Druckvorschau"_s) + " - "_L1 + QString(m_title).replace("\r\n"_L1, " "_L1);
}

void TCVVPEngine::Preview(bool fitToMainWindow)
{
    PrintForms::Call(&PrintForms::preview, *this, fitToMainWindow);
}

void TCVVPEngine::Print(QObject *owner)
{
    const QString question =
        u"!!Es wurden für den Ausdruck spezielle Drucker definiert. Soll mit diesen gedruckt werden?"_s;
    // The question comes only when page printers are defined. Any answer but yes leads to the
    // ordinary dialog.
    if (HasPagePrinters() &&
        MessageDialogOwned(TranslateText(question), mtConfirmation, {mbYes, mbNo}, mbYes, owner) == mbYes)
        PrintWithPagePrinters();
    else
        PrintWithDialog(owner);
}

void TCVVPEngine::PrintWithDialog(QObject *owner)
{
    PrintJobSettings settings{.collate = true};
    // Read before the dialog opens, so that it starts with the printer and settings of the setup
    // file.
    ReadPrinterSettingsFile(PrinterSetupFile, settings.printerName, settings.devMode);
    bool toFile = false;
    if (!ShowPrintDialog(owner, settings, GetPageCount(), &toFile))
        return;
    const FileRequest request{.open = false,
                              .title = TranslateText(u"!!Speichern"_s),
                              .filter = TranslateText(u"!!Alle Dateien(*.*)|*.*"_s),
                              .defaultExt = u"pdf"_s};
    // The file name is asked for only when the user chose a file; cancelling that question prints
    // nothing.
    if (!toFile || UserInteraction::Current().ChooseFile(request, settings.outputFile))
        PrintPages(settings);
}

bool TCVVPEngine::PrintDocument()
{
    // Page printers split the document into several jobs, so a wish for an output file, by flag or
    // by name, keeps it in one job.
    if (HasPagePrinters() && !UseOutputFile && OutputFileName.isEmpty())
        return PrintWithPagePrinters();
    PrintJobSettings settings{.copies = Copies, .collate = Collate, .outputFile = OutputFileName};
    // The named printer wins when it exists; the setup file is read only otherwise.
    if (PrinterExists(PrinterName))
        settings.printerName = PrinterName;
    else
        ReadPrinterSettingsFile(PrinterSetupFile, settings.printerName, settings.devMode);
    return PrintPages(settings);
}

bool TCVVPEngine::PrintWithPagePrinters()
{
    int jobNo = 0;
    for (int first = 1, last = 0; first <= GetPageCount(); first = last + 1) {
        const TCVPagePrinter printer = GetPagePrinter(first);
        // Looks one page ahead and stops at the last page. With printers A, A, B, A the runs are 1
        // to 2, 3 and 4, so A gets two jobs and the page order is kept.
        for (last = first; last < GetPageCount() && GetPagePrinter(last + 1).Name == printer.Name;)
            ++last;
        PrintJobSettings settings{.allPages = false, .fromPage = first, .toPage = last, .jobNo = ++jobNo};
        // Pages without a printer of their own use the general setup file.
        ReadPrinterSettingsFile(printer.Name.isEmpty() ? PrinterSetupFile : printer.SettingsFile, settings.printerName,
                                settings.devMode);
        // A job that was not completed ends the loop, so later runs are not started.
        if (!PrintPages(settings))
            return false;
    }
    return true;
}

bool TCVVPEngine::PrintPages(const PrintJobSettings &settings)
{
    // The progress title leaves out the application's name, which the job title below includes.
    const std::unique_ptr<RunReport> report =
        StartOutput(TranslateText(u"!!Drucken..."_s) + ' ' + GetJobTitle(settings.jobNo, false));
    return TCVPrinterBasicPrint(*this, *report).Print(GetJobTitle(settings.jobNo, true), settings);
}

bool TCVVPEngine::ExportPDF(QString fileName)
{
    if (fileName.isEmpty()) {
        // The title is only a suggestion for the dialog, made fit for a file name first. The same
        // variable then receives the user's choice.
        fileName = ReplaceInvalidFileNameChars(m_title + ".pdf"_L1);
        const FileRequest request{.open = false,
                                  .title = TranslateText(u"!!Speichern"_s),
                                  .filter = TranslateText(u"!!PDF-Dateien (*.pdf)|*.pdf"_s),
                                  .defaultExt = u"PDF"_s};
        if (!UserInteraction::Current().ChooseFile(request, fileName))
            return false;
    }
    const std::unique_ptr<RunReport> report =
        StartOutput(TranslateText(u"!!Erzeuge"_s) + ' ' + UniExtractFileName(fileName));
    return TCVPrinterPDF(*this, *report).Export(fileName, m_title, m_bookMarks);
}

QString TCVVPEngine::GetJobTitle(int jobNo, bool withAppTitle) const
{
    QString title = withAppTitle ? PrintForms::Call(&PrintForms::applicationTitle) + " - "_L1 : QString();
    // Cleaned before the number is added. Job 2 of a document "List" becomes "List - 2"; job 0
    // stands for a single job and gets no number.
    title = ReplaceInvalidFileNameChars(title + m_title);
    return jobNo > 0 ? title + " - "_L1 + QString::number(jobNo) : title;
}

bool TCVVPEngine::EditPrinterSetupFile(const QString &fileName)
{
    return ShowPrinterSetupFileDialog(fileName);
}
