// The catalogue's content on a catalogue with a million rows in parts lists.

#include "base/java_vm.h"
#include "catalog/customer_structure.h"
#include "db/field_types.h"
#include "large_catalogue.h"

#include <QApplication>
#include <benchmark/benchmark.h>

namespace
{
// The navigation structure: 4,000 rows when the way down ends at the machines, 600,000 when it goes on to the last
// assembly. A row must take the same time in both.
void MakeStructure(benchmark::State &state)
{
    LargeCatalogue catalogue;
    TVisObject vis;
    vis.Init(&catalogue.config, &catalogue.database);
    if (!state.range(0))
        catalogue.config.WriteStringList(BrannokStructureKey + u"\\EngineListTyps"_s, {u"BAUGRUPPE"_s});
    for (auto _ : state) {
        CreateBrannokStructurCreator(catalogue.database, vis, RunReport::None())
            ->Execute(BrannokStructureKey, {.startModule = {u"LT"_s}});
    }
    const int rows = catalogue.database.GetTableRecordCount(StructureTable);
    state.counters["rows"] = rows;
    state.counters["time/row"] =
        benchmark::Counter(rows, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(MakeStructure)->ArgName("whole")->Arg(0)->Arg(1)->Iterations(1)->Unit(benchmark::kMillisecond);
} // namespace

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    JavaVm::Destroy();
}
