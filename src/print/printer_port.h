#pragma once

#include "base/exceptions.h"
#include "print/page_document.h"

// Printers, their settings and their jobs. Programs with forms install the system's printers; tests and trials a folder
// that gets each job as a PDF file.

// The settings of one printer, as printer drivers hand them on and settings files store them: a fixed part of 8-bit
// fields and, behind it, what only the driver reads. Empty: none.
class DeviceMode
{
public:
    DeviceMode() = default;
    // Bytes that contradict their own lengths give an empty mode.
    explicit DeviceMode(const QByteArray &bytes);
    static DeviceMode ForPrinter(const QString &printer, const QByteArray &driverData = {});

    bool IsEmpty() const { return m_bytes.isEmpty(); }
    const QByteArray &GetBytes() const { return m_bytes; }
    // Only the first 30 characters of the printer's name are kept, and compared.
    bool BelongsTo(const QString &printer) const;
    QByteArray GetDriverData() const;
    // The sheet upright, its orientation apart.
    PageSetup GetPaper() const;
    void SetPaper(const PageSetup &setup);

private:
    int Number(int offset) const;
    void SetNumber(int offset, int value);

    QByteArray m_bytes;
};

// A job that is neither ended nor aborted when it is destroyed is aborted.
class PrintJob
{
public:
    virtual ~PrintJob() = default;
    // True when the job makes the copies itself, so that each page comes once. Asked before the first one.
    virtual bool TakeCopies(int, bool /*collate*/) { return false; }
    // In tenths of a millimetre: the page as people see it, and the paper as the printer takes it, none for the one
    // that is set. The canvas serves until the next page or the end. Raises CVException when the page cannot be taken.
    virtual PrintCanvas &BeginPage(const QSize &size, const QSize &sheet) = 0;
    virtual void End() = 0; // raises CVException when the job did not reach the printer
};

// Collects the pages in a PDF file in the temporary folder. The complete one is delivered, by its native path; what
// the delivery raises is the failure of the job. The resolution is that in which pen widths count.
std::unique_ptr<PrintJob> BeginPdfJob(const QString &title, int dpi, std::function<void(const QString &path)> deliver);
// A job that becomes a PDF file. One of that name stays until the job is complete.
std::unique_ptr<PrintJob> BeginFileJob(const QString &fileName, const QString &title);
// What people read when a job cannot be printed.
CVException PrintFailure(const QString &reason);

class PrinterPort
{
public:
    virtual ~PrinterPort() = default;
    static PrinterPort &Current();
    // Returns the one installed before. Without one there are no printers.
    static std::unique_ptr<PrinterPort> Install(std::unique_ptr<PrinterPort> port);

    virtual QStringList GetPrinters() = 0;
    virtual QString GetDefaultPrinter() = 0; // empty when there is none
    virtual void GetDriverAndPort(const QString &printer, QString &driver, QString &port) = 0;
    virtual DeviceMode GetDefaultMode(const QString &printer) = 0; // empty for an unknown printer
    // Shows the printer's settings; true when the user confirmed them. The mode belongs to the printer.
    virtual bool EditMode(const QString &printer, DeviceMode &mode, QObject *owner) = 0;
    // An output file takes the job in place of the printer. Raises CVException when nothing can be printed.
    virtual std::unique_ptr<PrintJob> BeginJob(const QString &printer, const QString &title, const QString &outputFile,
                                               const DeviceMode &mode) = 0;
};

// One printer, "PDF", whose jobs become files in a folder, named by their titles.
class FolderPrinter : public PrinterPort
{
public:
    explicit FolderPrinter(const QString &folder) : m_folder(folder) {}

    QStringList GetPrinters() override;
    QString GetDefaultPrinter() override;
    void GetDriverAndPort(const QString &printer, QString &driver, QString &port) override;
    DeviceMode GetDefaultMode(const QString &printer) override;
    bool EditMode(const QString &printer, DeviceMode &mode, QObject *owner) override { return true; }
    std::unique_ptr<PrintJob> BeginJob(const QString &printer, const QString &title, const QString &outputFile,
                                       const DeviceMode &mode) override;

private:
    const QString m_folder;
};
