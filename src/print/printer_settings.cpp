#include "print/printer_settings.h"

#include "base/base64.h"
#include "base/file_system.h"
#include "base/path_map.h"
#include "base/wide_text.h"
#include "config/dom_config_file.h"
#include "print/print_forms.h"

#include <QtEndian>

namespace
{
// Two blocks of the system, each behind a head whose last four bytes are its length. The first holds the offsets of
// the names of driver, printer and port, and these.
bool ReadOldPrinterSettings(const QByteArray &content, QString &printerName, DeviceMode &mode)
{
    constexpr qsizetype headSize = 24;
    constexpr qsizetype modeHeadSize = 4;
    if (content.size() <= headSize)
        return false;
    const quint32 namesSize = qFromLittleEndian<quint32>(content.constData() + headSize - 4);
    if (namesSize < 4 || namesSize > quint32(content.size() - headSize))
        return false;
    const QByteArray names = content.mid(headSize, namesSize);
    const quint16 nameOffset = qFromLittleEndian<quint16>(names.constData() + 2);
    printerName = QString::fromLocal8Bit(names.mid(nameOffset).split('\0').first());
    mode = DeviceMode(content.mid(headSize + namesSize + modeHeadSize));
    return true;
}

void ReadPrinterNodes(const XmlNode &node, QString &printerName, DeviceMode &mode)
{
    for (const auto &child : node.children) {
        // Older programs escaped the name twice.
        if (child->name == "Printer"_L1 && !child->attributes.empty())
            printerName = UnescapeXmlText(child->Attribute(u"Name"_s));
        else if (child->name == "DevMode_B64"_L1 && !child->text.isEmpty())
            mode = DeviceMode(DecodeBase64(child->text.toLatin1()));
        ReadPrinterNodes(*child, printerName, mode);
    }
}

struct LastChoice {
    QString printerName;
    DeviceMode devMode;
};
LastChoice &GetLastChoice()
{
    static LastChoice choice;
    return choice;
}
} // namespace

PrintForms &PrintForms::Current()
{
    static PrintForms forms;
    return forms;
}

QStringList GetPrinterList()
{
    return PrinterPort::Current().GetPrinters();
}

QString GetDefaultPrinterName()
{
    return PrinterPort::Current().GetDefaultPrinter();
}

QString FindPrinter(const QString &name)
{
    for (const QString &printer : GetPrinterList()) {
        if (UpperCaseText(printer) == UpperCaseText(name))
            return printer;
    }
    return {};
}

int GetPrinterPaperSize(const QString &name)
{
    return PrinterPort::Current().GetDefaultMode(name).GetPaper().PaperSize;
}

bool IsDevModeForPrinter(const QString &name, const DeviceMode &mode)
{
    return mode.BelongsTo(name) &&
           mode.GetBytes().size() == PrinterPort::Current().GetDefaultMode(name).GetBytes().size();
}

DeviceMode GetDevModeForPrinter(const QString &name, const DeviceMode &mode)
{
    return IsDevModeForPrinter(name, mode) ? mode : PrinterPort::Current().GetDefaultMode(name);
}

bool EditDevMode(QObject *owner, const QString &name, DeviceMode &mode)
{
    mode = GetDevModeForPrinter(name, mode);
    return !mode.IsEmpty() && PrinterPort::Current().EditMode(name, mode, owner);
}

bool ShowPrintDialog(QObject *owner, PrintJobSettings &settings, int maxPage, bool *toFile)
{
    const bool isFree = settings.printerName.isEmpty();
    PrintJobSettings chosen = settings;
    if (isFree) {
        chosen.printerName = GetLastChoice().printerName;
        chosen.devMode = GetLastChoice().devMode;
    }
    if (!PrintForms::Call(&PrintForms::printDialog, owner, chosen, maxPage, toFile))
        return false;
    settings = chosen;
    settings.devMode = GetDevModeForPrinter(settings.printerName, settings.devMode);
    if (isFree)
        GetLastChoice() = {settings.printerName, settings.devMode};
    return true;
}

bool ReadPrinterSettingsFile(const QString &fileName, QString &printerName, DeviceMode &mode)
{
    printerName.clear();
    mode = {};
    QFile file(PathMap::ToNative(fileName));
    if (!IsExistingFile(fileName) || !file.open(QIODevice::ReadOnly))
        return false;
    const QByteArray content = file.readAll();
    if (!content.left(40).contains("<?xml"))
        return ReadOldPrinterSettings(content, printerName, mode);
    try {
        ReadPrinterNodes(*XmlNode::Read(content), printerName, mode);
        return true;
    } catch (const CVException &) {
        return false; // damaged: as good as none
    }
}

void WritePrinterSettingsFile(const QString &printerName, const DeviceMode &mode, const QString &fileName)
{
    XmlNode root(u"CORVANE"_s);
    root.SetAttribute(u"Version"_s, u"1.1"_s);
    XmlNode &printer = root.AddChild(u"Printer"_s);
    printer.SetAttribute(u"Name"_s, printerName);
    const DeviceMode stored = mode.IsEmpty() ? PrinterPort::Current().GetDefaultMode(printerName) : mode;
    if (!stored.IsEmpty())
        printer.AddChild(u"DevMode_B64"_s, QString::fromLatin1(EncodeBase64(stored.GetBytes())));
    root.WriteFile(fileName, {});
}

bool ShowPrinterSetupFileDialog(const QString &fileName)
{
    return PrintForms::Call(&PrintForms::printerSetupFileDialog, fileName);
}
