#pragma once

#include "print/printer_port.h"

// The printers that the system knows. Jobs reach it as PDF files.
class SystemPrinters : public PrinterPort
{
public:
    QStringList GetPrinters() override;
    QString GetDefaultPrinter() override;
    void GetDriverAndPort(const QString &printer, QString &driver, QString &port) override;
    DeviceMode GetDefaultMode(const QString &printer) override;
    bool EditMode(const QString &printer, DeviceMode &mode, QObject *owner) override;
    std::unique_ptr<PrintJob> BeginJob(const QString &printer, const QString &title, const QString &outputFile,
                                       const DeviceMode &mode) override;
};
