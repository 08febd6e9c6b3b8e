// A million parts-list rows as records, against plain lists of texts.

#include "compare_with.h"
#include "db/model/record.h"

namespace
{
constexpr int RowCount = 1'000'000;
// The order counts: Read takes K_SACH, K_MATNR and K_SEQNR from places 3, 8 and 14 of this list.
const QStringList Names = {u"K_VARI"_s,  u"K_VER"_s,      u"K_LFDNR"_s,    u"K_SACH"_s,  u"K_SVER"_s,
                           u"K_ART"_s,   u"K_POS"_s,      u"K_EBENE"_s,    u"K_MATNR"_s, u"K_MVER"_s,
                           u"K_MENGE"_s, u"K_MENGEART"_s, u"K_BESTFLAG"_s, u"T_STAMP"_s, u"K_SEQNR"_s};

// Fifteen numbers that count up from the row's own: row 7 holds the texts 7 to 21. All can be read
// back as integers.
QStringList MakeRow(int row)
{
    QStringList values;
    values.reserve(Names.size());
    for (int i = 0; i < Names.size(); ++i)
        values.append(QString::number(row + i));
    return values;
}

void Fill(benchmark::State &state)
{
    // Both sides make the same texts and destroy them within the timed call, so the difference is
    // what records cost beyond lists.
    CompareWith(
        state,
        [] {
            TVakRecords records;
            for (int row = 0; row < RowCount; ++row)
                records.Add({Names, MakeRow(row)});
        },
        [] {
            std::vector<QStringList> lists;
            for (int row = 0; row < RowCount; ++row)
                lists.push_back(MakeRow(row));
        });
}
BENCHMARK(Fill)->Iterations(2);

// Three numbers of each row, by the names of their fields against known places.
void Read(benchmark::State &state)
{
    // Filled once before the timing; both sides read these same records, and the difference is the
    // search for a field by its name.
    TVakRecords records;
    for (int row = 0; row < RowCount; ++row)
        records.Add({Names, MakeRow(row)});
    CompareWith(
        state,
        [&] {
            for (const TVakRecord &record : records)
                for (const QString &name : {u"K_SACH"_s, u"K_MATNR"_s, u"K_SEQNR"_s})
                    benchmark::DoNotOptimize(record.FieldByName(name).GetAsInt64());
        },
        [&] {
            for (const TVakRecord &record : records)
                for (int place : {3, 8, 14})
                    benchmark::DoNotOptimize(record.Values().at(place).toLongLong());
        });
}
BENCHMARK(Read)->Iterations(3);
} // namespace

BENCHMARK_MAIN();
