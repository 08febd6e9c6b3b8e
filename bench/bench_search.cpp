// Searches on a catalogue with a million rows in parts lists.

#include "compare_with.h"
#include "large_catalogue.h"
#include "search/navigation_index.h"
#include "search/part_index.h"
#include "search/part_search.h"

#include <QApplication>
#include <QElapsedTimer>

namespace
{
void ReadAll(TVakDbsBase &database, const QString &sql)
{
    const OpenQuery query(database, database.CreateAbfrageSqlString(sql, {}, {}));
    for (; !database.IsEof(query); database.NextRecord(query))
        benchmark::DoNotOptimize(database.GetFieldValueByIndex(query, 0));
}

// The first part whose text contains something rare, against the database's search for all of them.
void FindFirstPart(benchmark::State &state)
{
    LargeCatalogue catalogue;
    if (state.range(0)) {
        catalogue.config.WriteBool(u"DATABASE\\Creator\\SearchIndexMatIndexActive"_s, true);
        catalogue.config.WriteStringList(u"DATABASE\\Creator\\SearchIndexMatIndexFields"_s, {u"M_TEXTNR"_s});
        TVakMatSearchIndexCreator().Execute(catalogue.database, ibAlways, RunReport::None());
    }
    TStuecklistenFelder columns;
    columns.AddFeld(std::make_unique<TStuecklistenFeld>(u"MAT.M_TEXTNR"_s));
    catalogue.config.ApplyDataBaseDescription(columns);
    int size = 770; // H2 would give the result of the same select again
    double milliseconds = 0;
    CompareWith(
        state,
        [&] {
            QElapsedTimer timer;
            timer.start();
            TPartSearch search;
            search.Start(catalogue.database, columns, {u"*ventil %1*"_s.arg(++size)}, u"DE"_s);
            TVakRecord part;
            while (!search.Next(part)) {
                if (!search.IsSearching())
                    throw CVException(u"nothing found"_s);
            }
            milliseconds += double(timer.nsecsElapsed()) / 1e6;
        },
        [&] {
            ReadAll(catalogue.database,
                    u"select S_TEXTNR from SPRACHE where upper(S_BENENN) like '%VENTIL %1%'"_s.arg(size));
        });
    state.counters["ms"] = milliseconds / double(state.iterations());
}
BENCHMARK(FindFirstPart)->ArgName("index")->Arg(0)->Arg(1)->Iterations(20)->Unit(benchmark::kMillisecond);

// Bringing the index of the assemblies up to date when nothing has changed, against reading what it is made of.
void BuildNavigationIndex(benchmark::State &state)
{
    LargeCatalogue catalogue;
    const auto build = [&] {
        TVakSearchIndexCreator().Execute(catalogue.database, false, ibAlways, RunReport::None());
    };
    build();
    CompareWith(state, build, [&] {
        ReadAll(catalogue.database, u"select K_VARI, K_VER, K_SACH, K_SVER from KATALOG where K_SACH <> ''"_s);
        ReadAll(catalogue.database, u"select T_ID, T_VARI, T_VER from TREEID"_s);
        ReadAll(catalogue.database, u"select T_PARENT, T_CHILD from TREEMOD"_s);
    });
}
BENCHMARK(BuildNavigationIndex)->Iterations(3)->Unit(benchmark::kMillisecond);
} // namespace

int main(int argc, char **argv)
{
    return RunBenchmarks<QApplication>(argc, argv);
}
