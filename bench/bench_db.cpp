#include "compare_with.h"

#include "db/record_filter.h"

namespace
{
constexpr int FieldCount = 48; // as many as parts-list rows have
constexpr int RowCount = 100'000;

// A filtered read against an unfiltered one. Reading is only the making of the records here, without a database, so
// that the ratio is the worst that can be.
void FilterPartsListRows(benchmark::State &state)
{
    QStringList names = {u"K_VARI"_s, u"K_VER"_s, u"K_SACH"_s, u"K_SVER"_s, u"K_SERIEVON"_s, u"K_SERIEBIS"_s};
    while (names.size() < FieldCount)
        names << u"K_FIELD"_s + QString::number(names.size());
    const auto readRow = [&](TVakRecord &record, int row) {
        const char16_t text[] = u"0123456789";
        QStringList values;
        values.reserve(FieldCount);
        for (int i = 0; i < FieldCount; ++i)
            values << QString(reinterpret_cast<const QChar *>(text) + (row + i) % 4, 5);
        record.SetFields(names, values);
    };

    TVakFilter filter;
    filter.Defined = true;
    TVakFilterTyp criterion;
    criterion.Filtername = u"SNR"_s;
    criterion.FilterAktiv = true;
    criterion.FilterValue = {u"12345"_s};
    criterion.Filteritems.Add(
        {.Tabelle = u"KATALOG"_s, .Von = u"K_SERIEVON"_s, .Bis = u"K_SERIEBIS"_s, .Typ = fitRange});
    filter.Add(criterion);

    const auto readAll = [&](const auto &passes) {
        TVakRecord record;
        int kept = 0;
        for (int row = 0; row < RowCount; ++row) {
            readRow(record, row);
            kept += passes(record);
        }
        benchmark::DoNotOptimize(kept);
    };
    CompareWith(
        state, [&] { readAll([&](const TVakRecord &record) { return filter.PassesFilter(u"KATALOG"_s, record); }); },
        [&] { readAll([](const TVakRecord &) { return true; }); });
}
BENCHMARK(FilterPartsListRows)->Unit(benchmark::kMillisecond);
} // namespace

BENCHMARK_MAIN();
