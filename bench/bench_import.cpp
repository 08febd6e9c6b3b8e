/*
 * Times the reading of a spreadsheet and an import of prices from a text file. The first is an
 * ordinary benchmark. ComparePrices runs once after it and measures for itself: reading the file
 * alone, then the import, then a Java program for as many rows. If the import or the Java program
 * fails, the exit code is 1.
 */
#include "compare_with.h"

#include "import/price_import.h"
#include "import/sheet_file.h"

#include "base/zip_archive.h"
#include "support/catalogue/test_catalogue.h"

#include <QProcess>
#include <QXmlStreamReader>
#include <ctime>
#include <iostream>

namespace
{
// The messages of ComparePrices spell this number out, so they have to change with it.
constexpr int RowCount = 100'000;

// A spreadsheet against walking its XML alone.
void ReadSpreadsheet(benchmark::State &state)
{
    const StoredTempDir folder;
    T2DStringArray table;
    for (int i = 0; i < RowCount; ++i)
        table.AddRow({u"T"_s + QString::number(i), u"Teil"_s, QString::number(i) + u",50"_s, u"EUR"_s, u"DE"_s});
    const QString file = folder.Path(u"prices.xlsx"_s);
    SheetFile::SaveTextTable(file, table);
    // Unpacked beforehand, so the plain side just walks the XML, while SheetFile starts from the
    // packed file in each run.
    const QByteArray sheet =
        ZipArchive::Open(file)->Read(u"xl/worksheets/sheet1.xml"_s, std::numeric_limits<qint64>::max());
    CompareWith(
        state, [&] { benchmark::DoNotOptimize(SheetFile(file).UsedRange().rows); },
        [&] {
            QXmlStreamReader xml(sheet);
            while (!xml.atEnd())
                xml.readNext();
        });
}
BENCHMARK(ReadSpreadsheet)->Unit(benchmark::kMillisecond)->Iterations(5);

// Of this thread: what other programs do at the same time counts less.
qint64 ProcessorMs()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    // Whole milliseconds: 2 s and 345,678,901 ns give 2345. Time spent waiting is not in it.
    return time.tv_sec * 1000 + time.tv_nsec / 1'000'000;
}

qint64 MemoryKB()
{
    QFile status(u"/proc/self/status"_s);
    if (!status.open(QIODevice::ReadOnly))
        return 0;
    static const QRegularExpression resident(u"VmRSS:\\s*(\\d+)"_s);
    return resident.match(QString::fromLatin1(status.readAll())).captured(1).toLongLong();
}

void ReadAll(const QString &file, int columns)
{
    TCVExcel reader;
    reader.SetAsciiOptions({.Separator = u";"_s});
    reader.Open(file);
    QStringList cells;
    // Each row overwrites the cells of the one before, as the cost of reading is all that is
    // wanted.
    for (int row = 0; reader.GetRow(row, columns, cells); ++row) {
    }
}

// Prices into an empty table, but for reading the file, against the same rows in a plain Java program.
bool ComparePrices()
{
    TestCatalogue catalogue;
    QByteArray prices;
    for (int i = 0; i < RowCount; ++i)
        prices += 'T' + QByteArray::number(i) + ';' + QByteArray::number(i) + ",50;EUR;DE\n";
    ImportTable table{.files = {catalogue.folder.Write(u"prices.csv"_s, prices)},
                      .textOptions = {.Separator = u";"_s},
                      .hasHeader = false};
    // In the order of the cells in a line such as T7;7,50;EUR;DE.
    for (const QString &field : {u"MaterialNr"_s, u"Preis Preis"_s, u"Preis WKZ"_s, u"Preis LKZ"_s})
        table.mapping.Columns.push_back({.SystemFields = {field}});

    const qint64 memory = MemoryKB();
    const qint64 start = ProcessorMs();
    ReadAll(table.files.first(), table.mapping.Count());
    const qint64 read = ProcessorMs();
    std::cout << "reading a text file of 100,000 rows: " << read - start << " ms, " << MemoryKB() - memory
              << " KB more memory" << std::endl;
    RunReport report;
    ImportRun run(catalogue.database, report);
    if (!run.Execute([&] { return PriceImport(run, table, {}).Execute(); }))
        return false;
    // The import reads the file once more, so the time of ReadAll is taken off: with 200 ms for
    // reading and 1500 ms from there to here, 1300 ms are left.
    const qint64 own = ProcessorMs() - read - (read - start);
    // H2 lets one process at a time open a database like this, so it is let go before the Java
    // program starts.
    catalogue.database.SetConnected(false);

    const QString database = PathMap::ToNative(catalogue.config.GetLocalDataBaseFolder()) + "/TSLocal"_L1;
    QProcess java;
    // Errors go straight to the console, so the output read below is the number alone.
    java.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    java.start(u"java"_s, {u"-cp"_s, u"/usr/share/java/h2.jar"_s, QStringLiteral(SOURCE_DIR "/bench/PlainPrices.java"),
                           u"jdbc:h2:split:"_s + database + u";WRITE_DELAY=0"_s, QString::number(RowCount)});
    // -1 waits without a limit; false also comes when java cannot be started.
    if (!java.waitForFinished(-1) || java.exitCode() != 0)
        return false;
    const double plain = java.readAll().toDouble();
    std::cout << "importing 100,000 prices: " << own << " ms, plain Java " << plain << " ms, ratio "
              << double(own) / plain << std::endl;
    return true;
}
} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return ComparePrices() ? 0 : 1;
}
