#pragma once

#include "print/printer_port.h"

// Printers by their names, and files that keep one printer with its settings.

QStringList GetPrinterList();
QString GetDefaultPrinterName(); // empty when there is none
// As it is installed, whatever the letter case; empty when it is not.
QString FindPrinter(const QString &name);
inline bool PrinterExists(const QString &name)
{
    return !FindPrinter(name).isEmpty();
}
// The code of the paper that the printer has by default; that of A4 when there is none.
int GetPrinterPaperSize(const QString &name);
// A mode of another printer, or of another version of its driver, does not count.
bool IsDevModeForPrinter(const QString &name, const DeviceMode &mode);
// The mode when it is one for the printer, else the printer's default.
DeviceMode GetDevModeForPrinter(const QString &name, const DeviceMode &mode);
// Shows the settings of the printer; true when the user confirmed them.
bool EditDevMode(QObject *owner, const QString &name, DeviceMode &mode);

// What is printed, and how.
struct PrintJobSettings {
    QString printerName; // one that is not installed: the default printer
    DeviceMode devMode;  // counts when it is one for that printer
    int copies = 1;
    bool collate = false; // whole sets follow each other, instead of the copies of a page
    bool allPages = true; // else these, counted from 1
    int fromPage = 0;
    int toPage = 0;
    int currentPage = 0; // is offered by itself
    QString outputFile;  // takes the job in place of the printer
    int jobNo = -1;      // when one document needs several jobs
};

// Lets the user decide. Without a printer's name the dialog begins with the printer and the settings that were chosen
// in it last. With toFile the user wants a file, whose name is still to be asked for. Null: it is not offered.
bool ShowPrintDialog(QObject *owner, PrintJobSettings &settings, int maxPage, bool *toFile);

// Empty names and modes, and false, when the file is missing or holds no printer. Files of older programs, which kept
// the blocks of the system as they are, can be read too.
bool ReadPrinterSettingsFile(const QString &fileName, QString &printerName, DeviceMode &mode);
// An empty mode stands for the printer's default.
void WritePrinterSettingsFile(const QString &printerName, const DeviceMode &mode, const QString &fileName);
// Lets the user choose printer and settings for the file; true after OK.
bool ShowPrinterSetupFileDialog(const QString &fileName);
