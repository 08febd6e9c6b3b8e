/*
 * Runs print jobs and PDF exports against printers that write into a temporary folder, then reads
 * the files back with pdftotext, pdfinfo, pdfimages and qpdf. The fixture installs such a port and
 * offers an engine to fill with pages; a test hands the engine to a printing class and checks the
 * result, the files or what the port has noted down. The port and PrintForms::Current() are state
 * of the whole program, so the fixture sets them before each test and takes them back afterwards.
 */
#include "base/file_system.h"
#include "print/list_printer.h"
#include "print/print_forms.h"
#include "print/print_output.h"
#include "support/file_size_limit.h"
#include "support/picture_file.h"
#include "support/run_tool.h"
#include "support/scripted_user.h"
#include "support/stored_temp_dir.h"
#include "support/test_report.h"

namespace
{
const QString oddPrinter = u"Büro & <Flur> mit einem Namen, der sehr lang ist"_s;

// As those of the system: it makes the copies, and looks for the papers that pages have of their own.
struct QueueJob : PrintJob {
    QueueJob(std::unique_ptr<PrintJob> file, QList<QSize> &sheets) : file(std::move(file)), sheets(sheets) {}
    // True tells the caller that the copies are made here, so it hands over the pages once: three
    // copies of pages 1 and 2 leave a file with "1 2".
    bool TakeCopies(int, bool) override { return true; }
    PrintCanvas &BeginPage(const QSize &size, const QSize &sheet) override
    {
        sheets << sheet;
        return file->BeginPage(size, sheet);
    }
    void End() override { file->End(); }

    const std::unique_ptr<PrintJob> file;
    QList<QSize> &sheets;
};

// Two printers that write into a folder.
class TwoPrinters : public FolderPrinter
{
public:
    explicit TwoPrinters(const QString &folder) : FolderPrinter(folder) {}
    QStringList GetPrinters() override { return {u"PDF"_s, oddPrinter}; }
    DeviceMode GetDefaultMode(const QString &printer) override
    {
        return GetPrinters().contains(printer) ? DeviceMode::ForPrinter(printer, "driver") : DeviceMode();
    }
    std::unique_ptr<PrintJob> BeginJob(const QString &printer, const QString &title, const QString &outputFile,
                                       const DeviceMode &mode) override
    {
        jobs << printer + ": "_L1 + title;
        std::unique_ptr<PrintJob> job = FolderPrinter::BeginJob(printer, title, outputFile, mode);
        // Just the chosen branch is evaluated, so job is moved from once. The wrapped job still
        // writes its file, which lets tests read the pages of either printer.
        return printer == oddPrinter ? std::make_unique<QueueJob>(std::move(job), sheets) : std::move(job);
    }

    QStringList jobs;
    QList<QSize> sheets; // of the pages on the odd one
};

struct PrintOutput : testing::Test {
    PrintOutput()
    {
        auto port = std::make_unique<TwoPrinters>(folder.Path());
        printers = port.get();
        former = PrinterPort::Install(std::move(port));
        PrintForms::Current().applicationTitle = [] { return u"Katalog"_s; };
        engine.SetTitle(u"Liste: 1/2"_s);
    }
    ~PrintOutput() override
    {
        // Install hands back the port that it replaces, so the unused result ends the life of
        // TwoPrinters here.
        PrinterPort::Install(std::move(former));
        PrintForms::Current() = {};
    }

    void WritePages(int count)
    {
        engine.NewDocument();
        for (int page = 1; page <= count; ++page) {
            if (page > 1)
                engine.AddPage();
            engine.WriteText(100, 100, 2000, 300, QString::number(page), 0, 0, false, 1);
        }
    }
    // The texts of all pages, one after the other.
    QString PagesOf(const QString &fileName) const
    {
        // The dash sends the text to standard output. The form feed that pdftotext puts after a
        // page counts as white space, so simplified() turns it into one blank together with the
        // line breaks: three pages read "1 2 3".
        return QString::fromUtf8(RunTool(u"pdftotext"_s, {folder.Native(fileName), u"-"_s})).simplified();
    }
    // Hidden files are listed too, so a temporary file with a leading dot that was left behind is
    // noticed.
    QStringList Files() const { return QDir(folder.Native()).entryList(QDir::Files | QDir::Hidden); }

    StoredTempDir folder;
    TwoPrinters *printers;
    std::unique_ptr<PrinterPort> former;
    TCVVPEngine engine;
    TestReport report;
};
} // namespace

TEST_F(PrintOutput, PrintsTheWantedPagesAsOftenAsWanted)
{
    WritePages(5);
    // Copies 0 count as one, and the range is cut to the pages that exist: 0 to 2 becomes 1 to 2,
    // and 5 to 9 becomes page 5. Collated copies repeat the whole range, others repeat page by
    // page. The odd printer gets each page once, as its job makes the copies itself.
    const struct {
        PrintJobSettings settings;
        const char *pages;
    } cases[] = {
        {{}, "1 2 3 4 5"},
        {{.copies = 3, .collate = true, .allPages = false, .fromPage = 2, .toPage = 4}, "2 3 4 2 3 4 2 3 4"},
        {{.copies = 3, .allPages = false, .fromPage = 2, .toPage = 4}, "2 2 2 3 3 3 4 4 4"},
        {{.copies = 0, .allPages = false, .fromPage = 0, .toPage = 2}, "1 2"},
        {{.allPages = false, .fromPage = 5, .toPage = 9}, "5"},
        {{.printerName = oddPrinter, .copies = 3, .allPages = false, .fromPage = 1, .toPage = 2}, "1 2"},
    };
    for (const auto &[settings, pages] : cases) {
        EXPECT_TRUE(TCVPrinterBasicPrint(engine, report).Print(u"a"_s, settings));
        EXPECT_EQ(PagesOf(u"a.pdf"_s).toStdString(), pages);
    }
    // The range begins after page 5, so there is nothing to print. That counts as success, and no
    // further file appears.
    EXPECT_TRUE(TCVPrinterBasicPrint(engine, report).Print({}, {.allPages = false, .fromPage = 7, .toPage = 9}));
    EXPECT_EQ(Files(), QStringList(u"a.pdf"_s)) << "a job without pages";
}

TEST_F(PrintOutput, GivesPagesTheirSheetsAndLeavesThePrinterThePaperOfOthers)
{
    engine.NewDocument();
    // Lengths are tenths of a millimetre. This paper is noted as a sheet of 2970 by 4200 and stays
    // upright there, while the landscape page in the file is 420 by 297 millimetres.
    engine.SetPaperSize(8);
    engine.SetOrientation(Landscape);
    engine.AddPage();
    engine.SetPaperSize(CustomPaper);
    engine.SetPageWidth(1000);
    engine.SetPageHeight(500);
    engine.AddPage();
    // The width of 1000 carries over from the page before, so this page measures 100 by 200
    // millimetres, and the printer is given an empty sheet size.
    engine.SetPaperSize(NoPaper);
    engine.SetPageHeight(2000);
    TCVPrinterBasicPrint(engine, report).Print(u"a"_s, {.printerName = oddPrinter});
    EXPECT_EQ(printers->sheets, (QList<QSize>{{2970, 4200}, {1000, 500}, {}}));
    const QByteArray info = RunTool(u"pdfinfo"_s, {u"-l"_s, u"3"_s, folder.Native(u"a.pdf"_s)});
    QStringList sizes; // in millimetres
    for (const auto &match : QRegularExpression(u"size:\\s+([\\d.]+) x ([\\d.]+)"_s).globalMatch(QString(info)))
        sizes << u"%1x%2"_s.arg(qRound(match.captured(1).toDouble() * 25.4 / 72))
                     .arg(qRound(match.captured(2).toDouble() * 25.4 / 72));
    EXPECT_EQ(sizes, (QStringList{u"420x297"_s, u"100x50"_s, u"100x200"_s})) << info.toStdString();

    // The preview and PDF files show that of the default printer, unless something would be cut off.
    engine.SetPageWidth(2100);
    engine.SetPageHeight(2970);
    // The index counts from zero, so 2 is the third page. Letter is 2794 high and would cut off a
    // page of 2970, so the page keeps its own size; paper 8 is large enough and is used instead.
    EXPECT_EQ(engine.GetPageSize(2, 1), QSize(2100, 2970)) << "Letter is shorter";
    EXPECT_EQ(engine.GetPageSize(2, 8), QSize(2970, 4200));
}

TEST_F(PrintOutput, PagesWithTheirOwnPrintersBecomeJobsOfTheirOwn)
{
    const QString settingsFile = folder.Path(u"b.prs"_s);
    WritePrinterSettingsFile(oddPrinter, {}, settingsFile);
    WritePages(1);
    engine.AddPagePrinter(u"Umschlag"_s, settingsFile);
    engine.SelectPagePrinter(u"Umschlag"_s);
    engine.AddPage();
    engine.SelectPagePrinter({});
    engine.AddPage();
    engine.AddPage();
    ScriptedUser user;
    EXPECT_TRUE(engine.PrintDocument());
    // Four pages make two jobs, not one for each page. A title consists of application, document
    // and a number, with underscores in place of the colon and the slash of the document title.
    EXPECT_EQ(printers->jobs,
              (QStringList{oddPrinter + ": Katalog - Liste_ 1_2 - 1"_L1, u"PDF: Katalog - Liste_ 1_2 - 2"_s}));
}

TEST_F(PrintOutput, NothingIsLostWhenItCannotBeFinished)
{
    WritePages(40);
    folder.Write(u"old.pdf"_s, "old");
    const TCVVPBookMark noMarks;
    const auto save = [&](const QString &name) {
        return TCVPrinterPDF(engine, report).Export(folder.Path(name), {}, noMarks);
    };
    const auto temporaryFiles = [] {
        return QDir(PathMap::ToNative(GetTempDirectory())).entryList({u"*.pdf"_s}, QDir::Files);
    };
    const QStringList before = temporaryFiles();
    {
        // Holds for this block: a file cannot grow beyond 10000 bytes, and forty pages need more.
        // The old file is read again after the limit has ended.
        const FileSizeLimit disk(10'000);
        const auto print = [&] { return TCVPrinterBasicPrint(engine, report).Print(u"old"_s, {}); };
        for (const std::function<bool()> &run : {std::function<bool()>(print), {[&] { return save(u"old.pdf"_s); }}}) {
            try {
                run();
                ADD_FAILURE() << "written on a full disk";
            } catch (const CVException &e) {
                EXPECT_TRUE(e.Message().contains(".pdf"_L1)) << e.what();
                EXPECT_TRUE(e.Message().contains(SystemErrorText(EFBIG))) << e.what();
            }
        }
    }
    EXPECT_EQ(folder.Read(u"old.pdf"_s), "old");
    EXPECT_EQ(temporaryFiles(), before);

    report.onShow = [this] { report.Cancel(); };
    EXPECT_FALSE(save(u"old.pdf"_s));
    EXPECT_FALSE(TCVPrinterBasicPrint(engine, report).Print(u"old"_s, {}));
    EXPECT_EQ(folder.Read(u"old.pdf"_s), "old");
    // There is no older file to protect here, so the pages that were finished are kept in a file,
    // although the call returns false.
    EXPECT_FALSE(save(u"new.pdf"_s));
    RunTool(u"qpdf"_s, {u"--check"_s, folder.Native(u"new.pdf"_s)}); // a whole file with the pages that were done
    EXPECT_EQ(Files().size(), 2);
}

TEST_F(PrintOutput, EntriesBelowAPageThatWasNotPrintedStayInTheOutline)
{
    WritePages(2);
    const auto add = [](TCVVPBookMark &parent, const QString &caption, int page) -> TCVVPBookMark & {
        auto mark = std::make_unique<TCVVPBookMark>();
        mark->Caption = caption;
        mark->Page = page;
        return parent.AddChild(std::move(mark));
    };
    TCVVPBookMark &machine = add(engine.GetBookMarks(), u"Maschine"_s, 0);
    // Page counts from zero and the document has two pages, so 2 does not exist. That entry is
    // left out, and its child moves up to the machine, with page 1 given as 2 by qpdf, which
    // counts from one.
    add(add(machine, u"Fehlt"_s, 2), u"Getriebe"_s, 1);
    ScriptedUser user;
    EXPECT_TRUE(engine.ExportPDF(folder.Path(u"a.pdf"_s)));
    const QJsonObject json =
        QJsonDocument::fromJson(RunTool(u"qpdf"_s, {u"--json"_s, u"--json-key=outlines"_s, folder.Native(u"a.pdf"_s)}))
            .object();
    const QJsonObject first = json[u"outlines"_s][0].toObject();
    EXPECT_EQ(first[u"title"_s], u"Maschine"_s);
    EXPECT_EQ(first[u"kids"_s][0][u"title"_s], u"Getriebe"_s);
    EXPECT_EQ(first[u"kids"_s][0][u"destpageposfrom1"_s], 2);
}

TEST_F(PrintOutput, PicturesAreStoredOnceHoweverOftenTheyArePrinted)
{
    const QString logo = folder.Write(u"logo.png"_s, PictureFile(300, 200));
    WritePages(3);
    for (int page = 1; page <= 3; ++page) {
        engine.CurrentPage = page;
        engine.Picture(100, 500, 600, 900, logo);
    }
    EXPECT_TRUE(TCVPrinterPDF(engine, report).Export(folder.Path(u"a.pdf"_s), {}, engine.GetBookMarks()));
    const QString images = QString(RunTool(u"pdfimages"_s, {u"-list"_s, folder.Native(u"a.pdf"_s)}));
    QSet<QString> objects;
    // The first two lines of the list are headings; field 10, counted from zero, is the object
    // number.
    for (const QString &line : images.split(u'\n', Qt::SkipEmptyParts).sliced(2))
        objects << line.simplified().section(u' ', 10, 10);
    EXPECT_EQ(images.count(u'\n'), 2 + 3) << images.toStdString();
    EXPECT_EQ(objects.size(), 1) << images.toStdString();
}

TEST_F(PrintOutput, PrinterSettingsComeBackFromTheirFile)
{
    const QString fileName = folder.Path(u"a.prs"_s);
    DeviceMode mode = DeviceMode::ForPrinter(oddPrinter, "driver");
    mode.SetPaper({.PaperSize = 8});
    WritePrinterSettingsFile(oddPrinter, mode, fileName);
    QString name;
    DeviceMode read;
    EXPECT_TRUE(ReadPrinterSettingsFile(fileName, name, read));
    EXPECT_EQ(name, oddPrinter);
    EXPECT_EQ(read.GetBytes(), mode.GetBytes());
    EXPECT_TRUE(IsDevModeForPrinter(oddPrinter, read));
    EXPECT_FALSE(IsDevModeForPrinter(oddPrinter, DeviceMode::ForPrinter(oddPrinter, "newer driver")));

    // As older programs wrote it: the names of driver, printer and port, then the mode.
    const QByteArray names = "\x08\0\x0c\0\x10\0\0\0drv\0PDF\0lpt\0"_ba;
    const auto old = [&](int length) {
        return QByteArray(20, '\0') + char(length) + QByteArray(3, '\0') + names + QByteArray(4, '\0') +
               mode.GetBytes();
    };
    folder.Write(u"a.prs"_s, old(int(names.size())));
    EXPECT_TRUE(ReadPrinterSettingsFile(fileName, name, read));
    EXPECT_EQ(name, u"PDF"_s);
    EXPECT_EQ(read.GetBytes(), mode.GetBytes());
    // The first one ends at byte 30, within the names that start at byte 24. The second claims a
    // length far beyond the three bytes that follow it.
    for (const QByteArray &damaged : {old(int(names.size())).left(30), QByteArray(20, '\0') + "\xff\xff\xff\xff___"_ba,
                                      "<?xml version=\"1.0\"?><CORVANE><Printer"_ba, ""_ba}) {
        folder.Write(u"a.prs"_s, damaged);
        EXPECT_FALSE(ReadPrinterSettingsFile(fileName, name, read)) << damaged.toStdString();
        // Both still hold values from the successful read above, so a failed read has to empty
        // them.
        EXPECT_TRUE(name.isEmpty() && read.IsEmpty());
    }
}

TEST_F(PrintOutput, ListsShowEveryWordOfTheirCells)
{
    QStringList words;
    for (int i = 0; i < 1500; ++i)
        words << u"w%1"_s.arg(i);
    T2DStringArray table;
    table.SetColCount(3);
    table.SetRowCount(2);
    table.SetCell(0, 0, u"Kurz"_s);
    table.SetCell(2, 0, words.join(u' '));
    // Without a blank there is no place to wrap, so this has to be broken inside the word.
    table.SetCell(1, 1, u"x"_s.repeated(3000));

    TCVSimplePrinter list;
    list.Title = u"Teile"_s;
    list.SetColumnCount(3);
    for (int column = 0; column < 3; ++column) {
        list.SetColumnWidth(column, column == 2 ? 2 : 1);
        list.SetColumnCaption(column, u"Spalte"_s);
    }
    ScriptedUser user;
    PrintForms::Current().printDialog = [](QObject *, PrintJobSettings &settings, int, bool *) {
        settings.printerName = u"PDF"_s;
        return true;
    };
    list.Execute(table, false);
    const QString text = PagesOf(u"Katalog - Teile.pdf"_s);
    EXPECT_GT(list.GetEngine().GetPageCount(), 2);
    qsizetype from = 0;
    for (const QString &word : words) {
        // Searching from the last find also checks that the words keep their order.
        from = text.indexOf(word, from);
        ASSERT_GE(from, 0) << word.toStdString();
    }
    // No caption or title set here contains an x, so the count shows that no letter was lost or
    // doubled at a break.
    EXPECT_EQ(text.count(u'x'), 3000);
    EXPECT_TRUE(text.contains(u"Seite %1"_s.arg(list.GetEngine().GetPageCount())));
}
