#include "print/printer_port.h"

#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "print/pdf_file.h"

#include <QtEndian>

namespace
{
// Where the fixed part keeps its fields; each number has two bytes.
enum DeviceModeField {
    NameSize = 32,
    SizeField = 36,
    DriverSizeField = 38,
    MaskField = 40, // which fields count; four bytes
    OrientationField = 44,
    PaperField = 46,
    LengthField = 48,
    WidthField = 50,
    FixedSize = 156
};
constexpr int ComparedNameLength = 30;
constexpr quint32 HasOrientation = 1, HasPaper = 2, HasLength = 4, HasWidth = 8;

class NoPrinters : public PrinterPort
{
public:
    QStringList GetPrinters() override { return {}; }
    QString GetDefaultPrinter() override { return {}; }
    void GetDriverAndPort(const QString &, QString &, QString &) override {}
    DeviceMode GetDefaultMode(const QString &) override { return {}; }
    bool EditMode(const QString &, DeviceMode &, QObject *) override { return false; }
    std::unique_ptr<PrintJob> BeginJob(const QString &, const QString &, const QString &, const DeviceMode &) override
    {
        throw PrintFailure(TranslateText(u"!!Es ist kein Drucker eingerichtet"_s));
    }
};

std::unique_ptr<PrinterPort> &InstalledPort()
{
    static std::unique_ptr<PrinterPort> port = std::make_unique<NoPrinters>();
    return port;
}

class PdfJob : public PrintJob
{
public:
    PdfJob(const QString &title, int dpi, std::function<void(const QString &path)> deliver)
        : m_file(MakeTempFileName(u"pdf"_s)), m_pdf(m_file, title, dpi), m_deliver(std::move(deliver))
    {
    }
    PrintCanvas &BeginPage(const QSize &size, const QSize &) override { return m_pdf.NewPage(size); }
    void End() override
    {
        m_pdf.Close();
        m_deliver(m_file.QFile::fileName());
    }

private:
    TTempFileStream m_file;
    PdfFile m_pdf;
    const std::function<void(const QString &path)> m_deliver;
};
} // namespace

DeviceMode::DeviceMode(const QByteArray &bytes) : m_bytes(bytes)
{
    if (bytes.size() < WidthField + 2 || Number(SizeField) + Number(DriverSizeField) > bytes.size())
        m_bytes.clear();
    else
        m_bytes.truncate(Number(SizeField) + Number(DriverSizeField));
}

DeviceMode DeviceMode::ForPrinter(const QString &printer, const QByteArray &driverData)
{
    DeviceMode mode;
    mode.m_bytes = printer.toLocal8Bit().left(NameSize - 1).leftJustified(FixedSize, '\0') + driverData;
    mode.SetNumber(SizeField, FixedSize);
    mode.SetNumber(DriverSizeField, int(driverData.size()));
    mode.SetPaper({.PaperSize = PaperA4});
    return mode;
}

int DeviceMode::Number(int offset) const
{
    return qFromLittleEndian<quint16>(m_bytes.constData() + offset);
}

void DeviceMode::SetNumber(int offset, int value)
{
    qToLittleEndian<quint16>(quint16(value), m_bytes.data() + offset);
}

bool DeviceMode::BelongsTo(const QString &printer) const
{
    return !IsEmpty() && m_bytes.left(NameSize).split('\0').first().left(ComparedNameLength) ==
                             printer.toLocal8Bit().left(ComparedNameLength);
}

QByteArray DeviceMode::GetDriverData() const
{
    return IsEmpty() ? QByteArray() : m_bytes.mid(Number(SizeField), Number(DriverSizeField));
}

PageSetup DeviceMode::GetPaper() const
{
    if (IsEmpty())
        return {.PaperSize = PaperA4};
    PageSetup setup{.PaperSize = Number(PaperField), .Orientation = Number(OrientationField)};
    constexpr int otherCustomPaper = 0x7FFF; // of some drivers
    if (setup.PaperSize == otherCustomPaper)
        setup.PaperSize = CustomPaper;
    setup.Width = Number(WidthField);
    setup.Height = Number(LengthField);
    PaperSizeTable(setup.PaperSize, setup.Width, setup.Height);
    return setup;
}

void DeviceMode::SetPaper(const PageSetup &setup)
{
    quint32 mask = qFromLittleEndian<quint32>(m_bytes.constData() + MaskField) | HasOrientation | HasPaper;
    mask = setup.PaperSize == CustomPaper ? mask | HasLength | HasWidth : mask & ~(HasLength | HasWidth);
    qToLittleEndian(mask, m_bytes.data() + MaskField);
    SetNumber(PaperField, setup.PaperSize);
    SetNumber(OrientationField, setup.Orientation == Portrait ? Portrait : Landscape);
    SetNumber(WidthField, setup.Width);
    SetNumber(LengthField, setup.Height);
}

std::unique_ptr<PrintJob> BeginPdfJob(const QString &title, int dpi, std::function<void(const QString &path)> deliver)
{
    return std::make_unique<PdfJob>(title, dpi, std::move(deliver));
}

std::unique_ptr<PrintJob> BeginFileJob(const QString &fileName, const QString &title)
{
    if (!CanWriteFile(fileName))
        throw EFCreateError(fileName);
    return BeginPdfJob(title, PdfPenDpi,
                       [fileName](const QString &path) { CopyFileWithProgress(PathMap::FromNative(path), fileName); });
}

CVException PrintFailure(const QString &reason)
{
    return CVException(TranslateText(u"!!Druck kann nicht begonnen werden"_s) + ":\n"_L1 + reason);
}

PrinterPort &PrinterPort::Current()
{
    return *InstalledPort();
}

std::unique_ptr<PrinterPort> PrinterPort::Install(std::unique_ptr<PrinterPort> port)
{
    if (!port)
        port = std::make_unique<NoPrinters>();
    return std::exchange(InstalledPort(), std::move(port));
}

QStringList FolderPrinter::GetPrinters()
{
    return {u"PDF"_s};
}

QString FolderPrinter::GetDefaultPrinter()
{
    return u"PDF"_s;
}

void FolderPrinter::GetDriverAndPort(const QString &, QString &driver, QString &port)
{
    driver = u"PDF"_s;
    port = m_folder;
}

DeviceMode FolderPrinter::GetDefaultMode(const QString &printer)
{
    return printer == GetDefaultPrinter() ? DeviceMode::ForPrinter(printer) : DeviceMode();
}

std::unique_ptr<PrintJob> FolderPrinter::BeginJob(const QString &, const QString &title, const QString &outputFile,
                                                  const DeviceMode &)
{
    return BeginFileJob(outputFile.isEmpty() ? m_folder + u'\\' + title + ".pdf"_L1 : outputFile, title);
}
