/*
 * Times the printing of catalogue books, first the layout alone and then the whole way to a PDF
 * file. PrintBook is the common path: it loads the layout, joins it to the data and an engine,
 * lays out the pages and lends the finished engine to a callback. The PDF benchmark exports in
 * that callback and then has WritePlainPages draw the same page objects with a bare QPainter for
 * comparison. AddBook makes its input from rows of the sample, and TakePeakMemory tells what a
 * print needed.
 */
#include "base/path_map.h"
#include "catalogprint/catalogue_config.h"
#include "catalogprint/catalogue_data.h"
#include "catalogprint/forms/catalogue_print.h"
#include "compare_with.h"
#include "db/field_types.h"
#include "drawings/svg_render.h"
#include "large_catalogue.h"
#include "print/page_engine.h"

#include <QApplication>
#include <QDir>
#include <QPainter>
#include <QPdfWriter>

#include <ctime>

// The sample's book of an assembly with all below it. What is given still finds the pictures.
static int PrintBook(TestCatalogue &catalogue, const QString &assembly,
                     const std::function<void(TCVVPEngine &engine)> &use = {})
{
    const auto layouts = MakePrintObject<TPrintConfigList>();
    layouts->LoadList(catalogue.config);
    // The configuration must hold a layout of this name, as the result is used without a check.
    TPrintConfigBase &layout = *layouts->FindConfig(u"Katalog"_s);
    TVisObject vis;
    vis.Init(&catalogue.config, &catalogue.database);
    TPrintDataObjectCatalog data({.dbs = &catalogue.database, .visObject = &vis});
    data.Root = {assembly};
    data.UseDisplayFilter = true;
    data.SetPrintLanguages({u"DE"_s});
    TCVVPEngine engine;
    // The layout needs both its data and its engine before PrintObject, and the engine needs a new
    // document to put the pages into.
    layout.SetDataObject(&data);
    layout.SetEngine(&engine);
    engine.NewDocument();
    layout.PrintObject();
    // Engine and data live until the end of this function, so the callback must finish its work
    // with them and keep no reference.
    if (use)
        use(engine);
    return data.GetModuleCount();
}

// The time for each assembly must not grow with their number: 25, 301.
static void LayOutBook(benchmark::State &state, const QString &assembly)
{
    // Static, so the benchmarks that use this function share one catalogue and the costly filling
    // happens once.
    static LargeCatalogue catalogue;
    RegisterPrintClasses();
    RegisterCataloguePrintClasses();
    // A small book before the loop keeps what happens only at first use out of the time.
    PrintBook(catalogue, u"C00000"_s);
    int assemblies = 0;
    for (auto _ : state)
        assemblies += PrintBook(catalogue, assembly);
    // The sum already covers all iterations, so a simple rate is enough, inverted to the time for
    // one assembly: 301 assemblies in 3.01 s give 10 ms.
    state.counters["assembly"] =
        benchmark::Counter(assemblies, benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
    state.counters["assemblies"] = assemblies / double(state.iterations());
}
BENCHMARK_CAPTURE(LayOutBook, OfAnAssembly, u"A0000"_s)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LayOutBook, OfAMachine, u"M0000"_s)->Iterations(1)->Unit(benchmark::kMillisecond);

// Below the machine "BOOK" lie assemblies with a drawing of the sample and ten parts each.
static void AddBook(SampleCatalogue &catalogue, int assemblies)
{
    TVakDbs &database = catalogue.database;
    // Rows of the sample serve as patterns: a head, an entry that names an assembly, a part and a
    // picture. Fields that are not set below keep the sample's values.
    TVakRecord head, entry, part, image;
    database.GetRecord(head, u"KATALOG"_s, {u"K_VARI"_s, u"K_SACH"_s}, {u"HY-110"_s, u"HY-110"_s});
    database.GetRecord(entry, u"KATALOG"_s, {u"K_VARI"_s, u"K_SACH"_s}, {u"HY-100"_s, u"HY-110"_s});
    database.GetRecord(part, u"KATALOG"_s, {u"K_VARI"_s, u"K_POS"_s}, {u"HY-110"_s, u"1"_s});
    database.GetRecord(image, u"IMAGES"_s, {u"I_TIFFNAME"_s}, {u"HY-110"_s});
    TVakRecords rows, images;
    // Takes the row by value, so the pattern stays as it was. Number 12 becomes 00012 in K_LFDNR
    // and 12 in K_SEQNR.
    const auto add = [&rows](TVakRecord row, const QString &assembly, int number) {
        row.SetValue(u"K_VARI"_s, assembly);
        row.SetValue(u"K_LFDNR"_s, QString::number(number).rightJustified(5, u'0'));
        row.SetValue(u"K_SEQNR"_s, QString::number(number));
        rows.Add(row);
    };
    head.SetValue(u"K_SACH"_s, u"BOOK"_s);
    add(head, u"BOOK"_s, 0);
    const QDir drawings(QStringLiteral(SOURCE_DIR "/sample/drawings"));
    const QStringList files = drawings.entryList({u"*.svg"_s});
    // Twelve rows for an assembly: its entry in BOOK, its own head and ten parts. With the head of
    // BOOK, 30 assemblies make 361 rows.
    for (int i = 1; i <= assemblies; ++i) {
        const QString name = u"BOOK-%1"_s.arg(i);
        head.SetValue(u"K_SACH"_s, name);
        entry.SetValue(u"K_SACH"_s, name);
        add(entry, u"BOOK"_s, i);
        add(head, name, 0);
        for (int number = 1; number <= 10; ++number)
            add(part, name, number);
        // The drawings are used in turn, so the folder must hold at least one. Each is stored
        // under the assembly's name, which gives every assembly a picture of its own even where
        // the content repeats.
        database.WritePoolImageFromFile({name}, nullptr,
                                        PathMap::FromNative(drawings.filePath(files.at(i % files.size()))), {}, {});
        image.SetValue(u"I_TIFFNAME"_s, name);
        image.SetValue(u"I_IMAGES"_s, name);
        images.Add(image);
    }
    database.InsertRecords(u"KATALOG"_s, rows, nullptr);
    database.InsertRecords(u"IMAGES"_s, images, nullptr);
}

// The same pictures and texts, with their places known.
static void WritePlainPages(const TCVVPEngine &engine, const QString &fileName)
{
    QPdfWriter writer(fileName);
    // At 254 dots per inch a unit is a tenth of a millimetre. The coordinates of the page objects
    // are used unscaled, and without margins they count from the corner of the paper.
    writer.setResolution(254);
    writer.setPageMargins({});
    QPainter painter(&writer);
    painter.setRenderHint(QPainter::LosslessImageRendering); // as lines need it
    for (int page = 0; page < engine.GetPageCount(); ++page) {
        // The writer begins with a page of its own; a new one here would leave the first empty.
        if (page > 0)
            writer.newPage();
        for (const auto &object : engine.GetPage(page)->Objects) {
            // Texts and pictures are drawn; objects of other kinds are passed over.
            if (const auto *text = dynamic_cast<const TVPEWideStringTextObject *>(object.get())) {
                QFont font(text->Text.fontName);
                font.setPointSizeF(text->Text.fontSize);
                painter.setFont(font);
                painter.drawText(text->Text.box, text->Text.text);
            } else if (const auto *picture = dynamic_cast<const TVPEPictureObject *>(object.get())) {
                // The name is in the stored form, which RenderSvgFile takes as it is, while QImage
                // needs the native path.
                const QString name = picture->FileName;
                painter.drawImage(QRect(picture->Left, picture->Top, picture->Width, picture->Height),
                                  name.endsWith(u".svg"_s) ? RenderSvgFile(name, {4000, 4000})
                                                           : QImage(PathMap::ToNative(name)));
            }
        }
    }
}

// The most memory since the last call, in MB.
static double TakePeakMemory()
{
    QFile status(u"/proc/self/status"_s);
    double peak = 0;
    if (status.open(QIODevice::ReadOnly)) {
        const QByteArray text = status.readAll();
        // The line gives the peak of resident memory in kB, as in "VmHWM: 204800 kB", which
        // becomes 200. The 6 skips the label.
        peak = text.sliced(text.indexOf("VmHWM:") + 6).trimmed().split(' ').first().toDouble() / 1024;
    }
    if (QFile reset(u"/proc/self/clear_refs"_s); reset.open(QIODevice::WriteOnly))
        reset.write("5");
    return peak;
}

// From the database to the PDF file. Memory must grow with the pages at most, not with the pictures.
static void PrintBookAsPdf(benchmark::State &state)
{
    using Clock = std::chrono::steady_clock;
    const auto secondsSince = [](Clock::time_point start) {
        return std::chrono::duration<double>(Clock::now() - start).count();
    };
    SampleCatalogue catalogue;
    InstallCataloguePrint(catalogue.config);
    AddBook(catalogue, int(state.range(0)));
    // A book of one assembly first, as above, so that first use is not timed.
    PrintBook(catalogue, u"BOOK-1"_s);
    for (auto _ : state) {
        // The result is dropped: the call is made to forget the peak of what ran before.
        TakePeakMemory();
        const auto start = Clock::now();
        const std::clock_t processorStart = std::clock();
        PrintBook(catalogue, u"BOOK"_s, [&](TCVVPEngine &engine) {
            // The callback starts when the layout is finished, so this is the time of the layout
            // alone.
            const double layout = secondsSince(start);
            engine.ExportPDF(catalogue.folder.Path(u"book.pdf"_s));
            const double own = secondsSince(start);
            state.counters["cpu"] = double(std::clock() - processorStart) / CLOCKS_PER_SEC; // of all threads
            // Memory and processor time are taken before the plain pages are written, which would
            // otherwise count as well.
            state.counters["MB"] = TakePeakMemory();
            const auto plainStart = Clock::now();
            WritePlainPages(engine, catalogue.folder.Native(u"plain.pdf"_s));
            state.counters["pages"] = engine.GetPageCount();
            state.counters["layout"] = layout;
            state.counters["write"] = own - layout;
            // With 2 s for the layout, 3 s for the export and 2.5 s for the plain pages the ratio
            // is 2. The plain pages are also part of the iteration's own time, so the counters are
            // what to compare.
            state.counters["ratio"] = own / secondsSince(plainStart);
        });
    }
}
BENCHMARK(PrintBookAsPdf)->Arg(30)->Arg(300)->Iterations(1)->Unit(benchmark::kMillisecond);

int main(int argc, char **argv)
{
    return RunBenchmarks<QApplication>(argc, argv);
}
