/*
 * Measures how long the program takes to write a table of 200,000 rows as XML, relative to H2
 * writing the same table as CSV. The rows are inserted once, in one transaction, before the
 * comparison begins. Both sides then take turns on the same database, and each alters one row
 * before it exports.
 */
#include "compare_with.h"

#include "db/table_xml.h"
#include "dbbackends/jdbc.h"
#include "support/catalogue/test_catalogue.h"

namespace
{
constexpr int RowCount = 200'000;

void InsertParts(TVakDbsBase &database)
{
    const QStringList names = {u"K_VARI"_s,  u"K_VER"_s,   u"K_LFDNR"_s,    u"K_SACH"_s,  u"K_POS"_s,
                               u"K_MATNR"_s, u"K_MENGE"_s, u"K_MENGEART"_s, u"K_SEQNR"_s, u"K_EBENE"_s};
    DbTransaction transaction(database);
    TVakRecords records;
    for (int i = 0; i < RowCount; ++i) {
        // Row 123 becomes K_LFDNR 10023 of ASSEMBLY2. Fifty rows share an assembly, and the two
        // fields together stay unique.
        const QString row = QString::number(i % 50 + 10000);
        const QString number = QString::number(i);
        records.Add({names,
                     {u"ASSEMBLY"_s + QString::number(i / 50), u"00"_s, row, u"ASSEMBLY"_s + number, row,
                      u"4711-"_s + number, u"1"_s, u"PCS"_s, row, u"PARTS"_s}});
        // Writes in batches of 1,000. RowCount is a multiple of that, so the list is empty at the
        // commit; with another count the rest would have to be written after the loop.
        if (records.Count() == 1000) {
            database.InsertRecords(u"KATALOG"_s, records, nullptr);
            records.Clear();
        }
    }
    transaction.Commit();
}

// A table as XML against H2's own export.
void ExportTable(benchmark::State &state)
{
    TestCatalogue catalogue;
    TVakDbsBase &database = catalogue.database;
    InsertParts(database);
    // H2 would give the result of the same select again, unless the table has changed.
    const auto change = [&] {
        // Gives the first row, number 10000 of ASSEMBLY0, a random K_POS, so the table differs
        // from its state at the last export.
        database.UpdateRecord(u"KATALOG"_s, {u"K_LFDNR"_s, u"K_VARI"_s}, {u"10000"_s, u"ASSEMBLY0"_s},
                              {{u"K_POS"_s, NewGuidText().left(8)}}, nullptr);
    };
    CompareWith(
        state,
        [&] {
            change();
            TExportTableToXMLClass(database, catalogue.folder.Path(u"xml"_s)).ExportTable(u"KATALOG"_s, {}, nullptr);
        },
        [&] {
            change();
            // Queries of the program may write no files; a connection of its own may.
            TJDBCConnection(u"jdbc:h2:split:"_s + catalogue.folder.Native(u"Data/TSData"_s), u"cv"_s, u"qz"_s)
                .Execute(u"call csvwrite('"_s + catalogue.folder.Native(u"table.csv"_s) +
                         u"', 'select * from katalog')"_s);
        });
}
BENCHMARK(ExportTable)->Unit(benchmark::kMillisecond)->Iterations(5);
} // namespace

int main(int argc, char **argv)
{
    return RunBenchmarks<QCoreApplication>(argc, argv);
}
