// Sorting a table of 200,000 rows by two columns, against std::stable_sort on keys that are ready.

#include "base/text_table.h"
#include "compare_with.h"

namespace
{
constexpr int RowCount = 200'000;

// Few groups with many parts each, in no order.
T2DStringArray MakeTable()
{
    T2DStringArray table;
    for (int row = 0; row < RowCount; ++row) {
        // 7919 is a prime that doesn't divide RowCount, so each number from 0 to 199,999 comes up
        // exactly once, in scattered order: row 1 gives 7919, row 26 gives 5894. The remainder by
        // 500 makes 500 groups of 400 parts.
        const int mixed = int(row * 7919LL % RowCount);
        table.AddRow({u"Baugruppe %1"_s.arg(mixed % 500), u"Zylinderkopf %1"_s.arg(mixed), QString::number(row)});
    }
    return table;
}

void Sort(benchmark::State &state, enFeldTyp type)
{
    const T2DStringArray table = MakeTable();
    using Keys = std::pair<QString, QString>;
    std::vector<Keys> ready;
    for (int row = 0; row < RowCount; ++row) {
        const auto key = [&](int col) {
            const QString &cell = table.GetCell(col, row);
            // Made before the clock starts, so the plain side only compares and moves finished
            // text, while ours starts from the cells.
            return UpperCaseText(type == feAutomatic ? MakeNaturalSortKey(cell) : cell);
        };
        ready.emplace_back(key(0), key(1));
    }
    CompareWith(
        state,
        [&] {
            // Sorts a copy, since the table itself would be in order after the first run. The
            // plain side copies for the same reason.
            T2DStringArray copy = table;
            copy.SortTyped({0, 1}, {}, {type, type});
            benchmark::DoNotOptimize(copy);
        },
        [&] {
            std::vector<Keys> copy = ready;
            std::stable_sort(copy.begin(), copy.end());
            benchmark::DoNotOptimize(copy);
        });
}
BENCHMARK_CAPTURE(Sort, Text, feNormal)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Sort, Natural, feAutomatic)->Unit(benchmark::kMillisecond);
} // namespace

BENCHMARK_MAIN();
