// The texts of a grid's cells, each against a look-up of its field by table and name.

#include "compare_with.h"
#include "db/field_types.h"
#include "support/catalogue/test_catalogue.h"

#include <QApplication>

namespace
{
constexpr int CellCount = 300'000;
const QString Table = u"MAT"_s;

// Prepares an enumerated field beside the plain ones and asks for the same cell's text again and
// again, so both benchmarks differ only in field and value.
void ShowCells(benchmark::State &state, const QString &field, const QString &value)
{
    TestCatalogue catalogue;
    TVakDataBaseDescription description;
    catalogue.config.AssignDataBaseDescription(description);
    // The field must be in the written description before vis is initialised with the
    // configuration.
    description.AddField(Table, u"M_REIHE"_s, {}, 50, dtEnum, 0, ltUserDefined, false);
    catalogue.config.WriteDataBaseDescription(description);
    // Ties the field to the enumeration "Reihe", whose tokens T0 to T99 follow.
    catalogue.database.InsertRecord(u"ENUMLINK"_s, {{u"E_FELD"_s, u"MAT.M_REIHE"_s}, {u"E_VALUE"_s, u"Reihe"_s}},
                                    nullptr);
    for (int i = 0; i < 100; ++i) {
        catalogue.database.InsertRecord(
            u"ENUM"_s, {{u"E_NAME"_s, u"Reihe"_s}, {u"E_TOKEN"_s, u"T"_s + QString::number(i)}}, nullptr);
    }
    // Filled from the description with the new field in it, so the plain look-up finds both
    // fields.
    QHash<QString, QHash<QString, int>> types;
    for (const TVakDataBaseTable &table : description)
        for (const TVakDataBaseField &known : table.fields)
            types[table.name][known.GetName()] = known.GetFieldType();

    TVisObject vis;
    vis.Init(&catalogue.config, &catalogue.database);
    const QString language = u"DE"_s;
    CompareWith(
        state,
        [&] {
            for (int i = 0; i < CellCount; ++i)
                benchmark::DoNotOptimize(vis.GetValueDisplayText(Table, field, value, language));
        },
        [&] {
            for (int i = 0; i < CellCount; ++i)
                benchmark::DoNotOptimize(types.constFind(Table)->value(field));
        });
}

void PlainText(benchmark::State &state)
{
    ShowCells(state, u"M_MATNR"_s, u"4711"_s);
}
BENCHMARK(PlainText)->Iterations(5);

// T42 is one of the hundred tokens, so the text comes by way of the enumeration, unlike the value
// in PlainText.
void Token(benchmark::State &state)
{
    ShowCells(state, u"M_REIHE"_s, u"T42"_s);
}
BENCHMARK(Token)->Iterations(5);
} // namespace

int main(int argc, char **argv)
{
    return RunBenchmarks<QApplication>(argc, argv);
}
