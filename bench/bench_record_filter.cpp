// Parts-list rows read with the filter for serial numbers, against the same rows read without it.

#include "compare_with.h"
#include "db/record_filter.h"
#include "support/catalogue/test_catalogue.h"

#include <QApplication>

namespace
{
// A multiple of 50, so that the last parts list is as full as the others.
constexpr int RowCount = 100'000;
const QString Table = u"KATALOG"_s;

// Both sides run the same select, and the filter is applied to rows already fetched, so the ratio
// shows what PassesFilter adds to reading the table.
void ReadPartsLists(benchmark::State &state)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    TVakRecords rows;
    for (int i = 0; i < RowCount; ++i) {
        // Makes 2,000 parts lists of 50 rows: row 123 gets K_VARI 2, K_LFDNR 10023 and K_POS 23.
        rows.Add({{u"K_VARI"_s, QString::number(i / 50)},
                  {u"K_VER"_s, u""_s},
                  {u"K_LFDNR"_s, QString::number(10000 + i % 50)},
                  {u"K_SACH"_s, QString::number(i)},
                  {u"K_SVER"_s, u""_s},
                  {u"K_POS"_s, QString::number(i % 50)},
                  {u"K_MENGE"_s, u"100"_s}});
    }
    database.InsertRecords(Table, rows, nullptr);

    // The range is that of the numbers in these two fields.
    TVakFilterTyp criterion;
    criterion.Filtername = u"SNR"_s;
    criterion.FilterAktiv = true;
    criterion.FilterValue = {u"25"_s};
    // K_POS runs from 0 to 49 and K_MENGE is 100 throughout, so 25 lies within the range of rows
    // with K_POS up to 25 and below that of the others.
    criterion.Filteritems.Add({.Tabelle = Table, .Von = u"K_POS"_s, .Bis = u"K_MENGE"_s, .Typ = fitRange});
    TVakFilter filter;
    filter.Defined = true;
    filter.Add(criterion);

    const auto readAll = [&](const auto &passes) {
        const OpenQuery query(database, database.CreateAbfrageTable(Table, {}, 0));
        TVakRecord record;
        int kept = 0;
        for (; !database.IsEof(query); database.NextRecord(query)) {
            database.GetAbfrageRecord(query, record);
            // A bool counts as 0 or 1. The sum uses each result, so the compiler can't drop the
            // call.
            kept += passes(record);
        }
        return kept;
    };
    const auto readUnfiltered = [&] { return readAll([](const TVakRecord &) { return true; }); };
    // Missing rows would make the reading look faster than it is, so their number is checked
    // before the timed runs.
    if (readUnfiltered() != RowCount)
        state.SkipWithError("rows are missing");
    CompareWith(
        state,
        [&] {
            benchmark::DoNotOptimize(
                readAll([&](const TVakRecord &record) { return filter.PassesFilter(Table, record); }));
        },
        [&] { benchmark::DoNotOptimize(readUnfiltered()); });
}
BENCHMARK(ReadPartsLists)->Iterations(10);
} // namespace

int main(int argc, char **argv)
{
    return RunBenchmarks<QApplication>(argc, argv);
}
