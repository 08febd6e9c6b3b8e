/*
 * Times writing a table of parts as PDF against QPdfWriter with all places known. There are two
 * own ways: FillPages puts boxes and texts on the pages itself, PrintPages leaves that to a
 * layout. WritePdfAgainstPlacedTexts takes either as a function, exports the filled engine and
 * compares this with WritePlainPages. All of them take their texts from RowTexts and share the
 * measures of rows and columns.
 */
#include "base/run_report.h"
#include "compare_with.h"
#include "print/page_engine.h"
#include "print/print_output.h"
#include "support/print/number_table.h"

#include <QBuffer>
#include <QGuiApplication>
#include <QPdfWriter>

// In tenths of a millimetre, 45 rows of 55 from a top of 200 end at 2675, inside the 2970 of an A4
// page.
static constexpr int Rows = 45;
static constexpr int RowHeight = 55;
// Five edges make four columns, one for each text of RowTexts.
static constexpr int Columns[] = {200, 400, 800, 1700, 1900};

// The row counts on over the pages: row 45 opens the second page of FillPages with 46, HY-13145,
// Sechskantschraube M8 x 30 and 2.
static QStringList RowTexts(int row)
{
    return {QString::number(row + 1), u"HY-%1"_s.arg(13100 + row),
            row % 2 ? u"Sechskantschraube M8 x 30"_s : u"Dichtung für Ölkühler"_s, QString::number(row % 4 + 1)};
}

static void FillPages(TCVVPEngine &engine, int pages)
{
    engine.SetPaperSize(PaperA4);
    engine.NewDocument();
    for (int page = 0; page < pages; ++page) {
        if (page > 0)
            engine.AddPage();
        engine.PenWidth = 1;
        engine.FontName = u"Liberation Sans"_s;
        for (int row = 0; row < Rows; ++row) {
            const QStringList texts = RowTexts(page * Rows + row);
            const int top = 200 + row * RowHeight;
            for (int i = 0; i < texts.size(); ++i) {
                engine.Box(Columns[i], top, Columns[i + 1], top + RowHeight);
                engine.WriteText(Columns[i] + 10, top, Columns[i + 1] - 10, top + RowHeight, texts[i], 0, 2, true, 1);
            }
        }
    }
}

// The same texts and lines, with their places known.
static void WritePlainPages(const QString &fileName, int pages)
{
    QPdfWriter writer(fileName);
    // 2540 dots an inch are 100 a millimetre, so measures in tenths of a millimetre are multiplied
    // by 10 below.
    writer.setResolution(2540);
    writer.setPageMargins({});
    QPainter painter(&writer);
    QFont font(u"Liberation Sans"_s);
    // 3.6 mm, close to the size of 10 in the layout: 360 / 2540 * 72 is about 10.2 points.
    font.setPixelSize(360);
    painter.setFont(font);
    painter.setPen(QPen(Qt::black, 10));
    for (int page = 0; page < pages; ++page) {
        if (page > 0)
            writer.newPage();
        for (int row = 0; row < Rows; ++row) {
            const QStringList texts = RowTexts(page * Rows + row);
            const int top = 200 + row * RowHeight;
            for (int i = 0; i < texts.size(); ++i) {
                painter.drawRect(Columns[i] * 10, top * 10, (Columns[i + 1] - Columns[i]) * 10, RowHeight * 10);
                // drawText takes the baseline, here 4 mm below the top of a row that is 5.5 mm
                // high.
                painter.drawText(Columns[i] * 10 + 100, top * 10 + 400, texts[i]);
            }
        }
    }
}

class PartsTable : public NumberTable
{
public:
    void FillRows(int kind, TPrintTableObjectRows &rows) override
    {
        // Kind 0 is the heading, which gets the texts of row 0; the other rows follow the position
        // in the list.
        const QStringList texts = RowTexts(kind == 0 ? 0 : GetListPosition());
        for (int column = 0; column < texts.size(); ++column)
            rows.GetCell(column, 0).CellText = texts[column];
    }
};

// The same pages from a layout, which finds the places of the texts and where pages end.
static void PrintPages(TCVVPEngine &engine, int pages)
{
    const auto layout = MakePrintObject<Layout>();
    layout->Font->PrintFont.Name = u"Liberation Sans"_s;
    layout->Font->PrintFont.Size = 10;
    auto &table = layout->AddChild<TPrintSection>().AddChild<TPrintPage>().AddChild<PartsTable>();
    table.SetColumnCount(int(std::size(Columns)) - 1);
    for (int column = 0; column < table.GetColumnCount(); ++column) {
        table.SetColumnInfo(column, {.Width = double(Columns[column + 1] - Columns[column])});
        for (const int kind : {0, 1}) {
            TPrintTableObjectCell &cell = table.GetRowBlock(kind).GetCell(column, 0);
            cell.Align->Margins = {10, 0, 10, 0};
            cell.Frame->Frame.SetFrameStyle(TPrintFrame::OwnSides);
            cell.Frame->Frame.Top = cell.Frame->Frame.Left = {true, 1};
            table.GetRowBlock(kind).GetRow(0).Height->Value = RowHeight;
        }
    }
    table.Pos->Position.X = Columns[0];
    table.Pos->Position.Y = 200;
    table.Pos->Position.Height = Rows * RowHeight;
    Numbers data;
    // One of the 45 rows on a page is the heading, so 44 come from the data: 100 pages need 4400.
    data.count = pages * (Rows - 1);
    // The layout gets the address of a local object, so printing has to be done before this
    // function returns.
    layout->SetDataObject(&data);
    layout->SetEngine(&engine);
    engine.NewDocument();
    layout->PrintObject();
}

static void WritePdfAgainstPlacedTexts(benchmark::State &state, void (*fill)(TCVVPEngine &engine, int pages))
{
    // QGuiApplication keeps references to the count and the arguments, so they are declared before
    // it. It is made here because BENCHMARK_MAIN makes none and texts need its fonts.
    int argumentCount = 1;
    char name[] = "bench_print";
    char *arguments[] = {name};
    const QGuiApplication application(argumentCount, arguments);
    const QTemporaryDir folder;
    const QString fileName = folder.filePath(u"a.pdf"_s);
    const int pages = int(state.range(0));
    CompareWith(
        state,
        [&] {
            TCVVPEngine engine;
            fill(engine, pages);
            TCVPrinterPDF(engine, RunReport::None()).Export(fileName, {}, engine.GetBookMarks());
        },
        [&] { WritePlainPages(fileName, pages); });
}
BENCHMARK_CAPTURE(WritePdfAgainstPlacedTexts, document, FillPages)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WritePdfAgainstPlacedTexts, layout, PrintPages)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
