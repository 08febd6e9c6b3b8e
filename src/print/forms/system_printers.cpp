/*
 * Lists the printers of the system through Qt, edits their modes and prints through CUPS. A mode
 * carries the paper and two bytes of job options, which the form for the user and the print job
 * both read back from it. BeginJob hands a job with an output file to BeginFileJob; any other
 * becomes a QueueJob. That one writes its pages as PDF files into a temporary folder, one file for
 * each run of pages with the same paper, and sends them when End is called. Until then the printer
 * gets nothing.
 */
#include "print/forms/system_printers.h"

#include "base/translation.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/vak_form.h"

#include <QPrinterInfo>
#include <cups/cups.h>

namespace
{
// What a mode keeps for these printers beside the paper: two bytes.
struct JobOptions {
    // The numbers are stored in modes and are also the index into the combo box of the form and
    // into the names in QueueJob::Send, so all three must keep one order.
    enum Sides : char { OneSide, LongEdge, ShortEdge };
    Sides sides = OneSide;
    bool gray = false;

    // The first byte is the side, the second the gray flag: LongEdge in gray gives 1, 1.
    QByteArray ToBytes() const { return QByteArray(1, sides) + char(gray); }
    static JobOptions Of(const DeviceMode &mode)
    {
        // A mode without these two bytes counts as one-sided and in colour.
        const QByteArray bytes = mode.GetDriverData();
        return bytes.size() < 2 ? JobOptions() : JobOptions{Sides(bytes[0]), bytes[1] != 0};
    }
};

PageSetup SetupOf(const QPageSize &paper, int orientation)
{
    // Measures are kept in tenths of a millimetre: A4 gives 2100 by 2970. They are those of the
    // paper as it is defined; a landscape orientation does not swap them.
    const QSizeF size = paper.size(QPageSize::Millimeter) * 10;
    return {.PaperSize = paper.windowsId() > 0 ? paper.windowsId() : CustomPaper,
            .Orientation = orientation,
            .Width = qRound(size.width()),
            .Height = qRound(size.height())};
}

DeviceMode MakeMode(const QString &printer, const JobOptions &options, const PageSetup &paper)
{
    // The options travel as driver data, from where JobOptions::Of reads them.
    DeviceMode mode = DeviceMode::ForPrinter(printer, options.ToBytes());
    mode.SetPaper(paper);
    return mode;
}

// What the user can set for a printer, as far as it can do it.
class PrinterModeForm : public TVakForm
{
public:
    PrinterModeForm(QObject *owner, const QPrinterInfo &printer, const DeviceMode &mode)
        : TVakForm(owner), m_printer(printer.printerName()), m_papers(printer.supportedPageSizes()),
          m_paper(Named(u"ComboPaper"_s, new QComboBox)), m_orientation(Named(u"ComboOrientation"_s, new QComboBox)),
          m_sides(Named(u"ComboSides"_s, new QComboBox)),
          m_gray(Named(u"CheckGray"_s, new QCheckBox(u"!!Ohne Farben drucken"_s)))
    {
        setObjectName(u"FormPrinterMode"_s);
        setWindowTitle(m_printer);
        const PageSetup current = mode.GetPaper();
        for (const QPageSize &paper : m_papers)
            m_paper->addItem(paper.name());
        // The first of several with one size: the others have no borders, or come in another way.
        for (int i = m_paper->count() - 1; i >= 0; --i) {
            // Papers without a Windows number all share CustomPaper, so these have to agree in
            // their measures as well. For the others the number is enough, even if the sizes
            // differ by a rounding. If nothing fits, the first paper stays selected.
            if (SetupOf(m_papers[i], current.Orientation) == current ||
                (current.PaperSize != CustomPaper && m_papers[i].windowsId() == current.PaperSize))
                m_paper->setCurrentIndex(i);
        }
        // Orientations count from 1, the entries of the list from 0. GetMode adds the 1 again.
        AddChoices(*m_orientation, {u"!!Hochformat"_s, u"!!Querformat"_s}, current.Orientation - 1);
        const JobOptions options = JobOptions::Of(mode);
        AddChoices(*m_sides,
                   {u"!!Einseitig"_s, u"!!Beidseitig, an der langen Seite gebunden"_s,
                    u"!!Beidseitig, an der kurzen Seite gebunden"_s},
                   options.sides);
        // With a single mode there is nothing to choose. The disabled box still shows what the
        // mode holds, and GetMode still reads it.
        m_sides->setEnabled(printer.supportedDuplexModes().size() > 1);
        m_gray->setChecked(options.gray);
        m_gray->setEnabled(printer.supportedColorModes().size() > 1);

        auto *fields = new QFormLayout;
        fields->addRow(u"!!Papier:"_s, m_paper);
        fields->addRow(u"!!Ausrichtung:"_s, m_orientation);
        fields->addRow(u"!!Seiten:"_s, m_sides);
        fields->addRow(m_gray);
        LayOutDialog(this, nullptr, new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))->addLayout(fields);
        PrepareLayout();
    }

    // Builds a new mode from the controls. The former one supplies the paper when the printer
    // names none and the list is therefore empty; then just the orientation changes.
    DeviceMode GetMode(const DeviceMode &former) const
    {
        const int orientation = m_orientation->currentIndex() + 1;
        PageSetup paper = former.GetPaper();
        paper.Orientation = orientation;
        if (m_paper->currentIndex() >= 0)
            paper = SetupOf(m_papers.at(m_paper->currentIndex()), orientation);
        return MakeMode(m_printer, {JobOptions::Sides(m_sides->currentIndex()), m_gray->isChecked()}, paper);
    }

private:
    static void AddChoices(QComboBox &list, const QStringList &texts, int selected)
    {
        for (const QString &text : texts)
            list.addItem(TranslateText(text));
        list.setCurrentIndex(selected);
    }

    const QString m_printer;
    // In the order of the entries of m_paper, whose index is used here.
    const QList<QPageSize> m_papers;
    QComboBox *const m_paper;
    QComboBox *const m_orientation;
    QComboBox *const m_sides;
    QCheckBox *const m_gray;
};

// The system prints a whole file on one paper, to which it fits the pages; those with another paper go into a file of
// their own. It begins each copy on a new sheet. Qt could send files too, but never tells whether the system took them.
class QueueJob : public PrintJob
{
public:
    QueueJob(const QPrinterInfo &printer, const QString &title, int dpi, const DeviceMode &mode)
        : m_info(printer), m_printer(printer.printerName()), m_title(title), m_dpi(dpi),
          m_options(JobOptions::Of(mode)), m_paper(PaperOf({mode.GetPaper().Width, mode.GetPaper().Height}))
    {
    }

    bool TakeCopies(int copies, bool collate) override
    {
        // Just remembered: the copies are made in End, when it is known how many files there are.
        m_copies = copies;
        m_collate = collate;
        return true;
    }

    PrintCanvas &BeginPage(const QSize &size, const QSize &sheet) override
    {
        const QPageSize paper = sheet.isEmpty() ? m_paper : FindPaper(sheet);
        // The paper is compared with that of the last file alone, so that the order of pages is
        // kept: A4, A4, A3, A4 gives three files, not two.
        if (m_files.isEmpty() || m_files.last().paper != paper) {
            // Must come before the new entry is appended, because Keep moves the finished PDF to
            // the path of the last entry.
            FinishFile();
            m_files.append({m_folder.filePath(QString::number(m_files.size())), paper});
            m_pages = BeginPdfJob(m_title, m_dpi, [this](const QString &path) { Keep(path); });
        }
        return m_pages->BeginPage(size, sheet);
    }

    void End() override
    {
        FinishFile();
        // The system sorts the copies of one file.
        const int sets = m_collate && m_files.size() > 1 ? m_copies : 1;
        QList<int> sent;
        // If a later file is refused, Send throws and the jobs that were already taken are
        // cancelled, so that no part of a document is printed alone.
        auto takeBack = qScopeGuard([&] {
            for (int job : sent)
                cupsCancelJob(m_printer.toUtf8().constData(), job);
        });
        for (int set = 0; set < sets; ++set) {
            for (const File &file : m_files)
                sent << Send(file, m_copies / sets);
        }
        takeBack.dismiss();
    }

private:
    struct File {
        QString path;
        QPageSize paper;
    };

    // Takes tenths of a millimetre. QPageSize recognises standard sizes within a small tolerance,
    // so 2100 by 2970 becomes A4.
    static QPageSize PaperOf(const QSize &sheet) { return QPageSize(QSizeF(sheet) / 10, QPageSize::Millimeter); }

    // As it is, or turned: a paper of the printer's list, else a free size. The one that is set where the printer has
    // neither: one without a driver would drop the job.
    QPageSize FindPaper(const QSize &sheet) const
    {
        // The sheet as it is comes first and keeps this place unless the sort below moves it.
        QList<QPageSize> wanted = {PaperOf(sheet), PaperOf(sheet.transposed())};
        // Rolls are as wide as what is set, but for the millimetre to which people round sizes in inches.
        std::ranges::stable_sort(wanted, {}, [this](const QPageSize &paper) {
            // The key is a bool, and false sorts first: a paper that is too wide goes behind one
            // that fits. With 297 mm set (842 points), a sheet of 420 by 297 mm is 1191 points
            // wide and goes behind its turned form with 842. The 3 points are about a millimetre.
            // Where both fit or neither does, the stable sort keeps the order.
            return paper.sizePoints().width() > m_paper.sizePoints().width() + 3;
        });
        // The order of wanted decides, not that of the printer's list.
        auto found = std::ranges::find_first_of(wanted, m_info.supportedPageSizes(), &QPageSize::isEquivalentTo);
        if (found == wanted.end())
            found = std::ranges::find_if(wanted, [this](const QPageSize &paper) {
                // A size that limiting does not change lies between the smallest and the largest
                // one in both directions.
                const QSize smallest = m_info.minimumPhysicalPageSize().sizePoints();
                const QSize largest = m_info.maximumPhysicalPageSize().sizePoints();
                return paper.sizePoints() == paper.sizePoints().expandedTo(smallest).boundedTo(largest);
            });
        return found == wanted.end() ? m_paper : *found;
    }

    // Ends the PDF that is being written, if there is one, so it can be called before the first
    // page too.
    void FinishFile()
    {
        if (m_pages)
            m_pages->End();
        m_pages.reset();
    }

    void Keep(const QString &path) const
    {
        if (!QFile::rename(path, m_files.last().path))
            throw EFCreateError(m_files.last().path);
    }

    // Returns the number that the system gave it.
    int Send(const File &file, int copies) const
    {
        // cupsAddOption enlarges the list and returns its new length; the helper below keeps both
        // up to date.
        cups_option_t *options = nullptr;
        int count = 0;
        const auto add = [&](const char *name, const QByteArray &value) {
            count = cupsAddOption(name, value.constData(), count, &options);
        };
        add("media", file.paper.key().toLatin1());
        add("copies", QByteArray::number(copies));
        add("multiple-document-handling",
            m_collate ? "separate-documents-collated-copies" : "separate-documents-uncollated-copies");
        constexpr const char *sides[] = {"one-sided", "two-sided-long-edge", "two-sided-short-edge"};
        add("sides", sides[m_options.sides]);
        if (m_options.gray)
            add("print-color-mode", "monochrome");
        // Returns the number of the job, or 0 if it was not taken.
        const int job = cupsPrintFile(m_printer.toUtf8().constData(), QFile::encodeName(file.path).constData(),
                                      m_title.toUtf8().constData(), count, options);
        // Freed before the result is looked at, as the failure leaves by an exception.
        cupsFreeOptions(count, options);
        if (job != 0)
            return job;
        // Fetched at once, because asking for the printers below can talk to CUPS again and
        // replace the last error.
        const QString reason = QString::fromUtf8(cupsLastErrorString());
        if (!QPrinterInfo::availablePrinterNames().contains(m_printer))
            throw PrintFailure(WideFormatText(TranslateText(u"!!Den Drucker %s gibt es nicht mehr"_s), {m_printer}));
        throw PrintFailure(m_printer + ": "_L1 + reason);
    }

    const QPrinterInfo m_info;
    const QString m_printer;
    const QString m_title;
    const int m_dpi;
    const JobOptions m_options;
    const QPageSize m_paper; // that is set
    int m_copies = 1;
    bool m_collate = false;
    // Removes the files together with the job. m_pages is declared later and thus destroyed
    // earlier, while the folder still exists.
    const QTemporaryDir m_folder;
    QList<File> m_files;
    std::unique_ptr<PrintJob> m_pages; // of the last file
};
} // namespace

QStringList SystemPrinters::GetPrinters()
{
    return QPrinterInfo::availablePrinterNames();
}

QString SystemPrinters::GetDefaultPrinter()
{
    const QString printer = QPrinterInfo::defaultPrinterName();
    // Without a default the first printer is taken, and without any printer the name is empty.
    return printer.isEmpty() ? GetPrinters().value(0) : printer;
}

void SystemPrinters::GetDriverAndPort(const QString &printer, QString &driver, QString &port)
{
    const QPrinterInfo info = QPrinterInfo::printerInfo(printer);
    driver = info.makeAndModel();
    port = info.location();
}

DeviceMode SystemPrinters::GetDefaultMode(const QString &printer)
{
    const QPrinterInfo info = QPrinterInfo::printerInfo(printer);
    // An unknown printer gets an empty mode.
    if (info.isNull())
        return {};
    JobOptions options;
    if (info.defaultDuplexMode() == QPrinter::DuplexLongSide)
        options.sides = JobOptions::LongEdge;
    else if (info.defaultDuplexMode() == QPrinter::DuplexShortSide)
        options.sides = JobOptions::ShortEdge;
    const QPageSize paper = info.defaultPageSize();
    // Any other duplex default counts as one-sided. A printer that names no valid paper gets A4.
    return MakeMode(printer, options, paper.isValid() ? SetupOf(paper, Portrait) : PageSetup{.PaperSize = PaperA4});
}

bool SystemPrinters::EditMode(const QString &printer, DeviceMode &mode, QObject *owner)
{
    PrinterModeForm form(owner, QPrinterInfo::printerInfo(printer), mode);
    if (!form.ShowModal())
        return false;
    // The mode is replaced after OK alone; Cancel leaves the caller's one untouched.
    mode = form.GetMode(mode);
    return true;
}

std::unique_ptr<PrintJob> SystemPrinters::BeginJob(const QString &printer, const QString &title,
                                                   const QString &outputFile, const DeviceMode &mode)
{
    // A file needs no printer, so neither the printer nor the mode is looked at.
    if (!outputFile.isEmpty())
        return BeginFileJob(outputFile, title);
    const QPrinterInfo info = QPrinterInfo::printerInfo(printer);
    if (info.isNull())
        throw PrintFailure(TranslateText(u"!!Es ist kein Drucker eingerichtet"_s));
    const QList<int> resolutions = info.supportedResolutions();
    constexpr int usualDpi = 300;
    // At least 300 dpi: a printer whose first resolution is 600 gets 600, one with 150 or without
    // any gets 300.
    const int dpi = resolutions.isEmpty() ? usualDpi : std::max(usualDpi, resolutions.first());
    return std::make_unique<QueueJob>(info, title, dpi, mode);
}
