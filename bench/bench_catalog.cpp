// The catalogue's content on a catalogue with a million rows in parts lists.

#include "base/java_vm.h"
#include "catalog/customer_structure.h"
#include "catalog/forms/module_tree.h"
#include "catalog/module_hierarchy.h"
#include "compare_with.h"
#include "db/field_types.h"
#include "large_catalogue.h"

#include <QApplication>
#include <QVBoxLayout>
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

struct Program {
    Program()
    {
        vis.Init(&catalogue.config, &catalogue.database);
        owner.SetConfig(&catalogue.config);
        owner.SetDbs(&catalogue.database);
        owner.SetVisObject(&vis);
    }

    LargeCatalogue catalogue;
    TVisObject vis;
    TVakForm owner;
};

// From the whole catalogue down to an assembly, against one query that reads all that lies above it.
void FindPath(benchmark::State &state)
{
    LargeCatalogue catalogue;
    TVakDbs &database = catalogue.database;
    const QString module = state.range(0) ? u"C12345"_s : u"M0123"_s;
    const QString query = u"WITH RECURSIVE ABOVE(V) AS (SELECT CAST('%1' AS VARCHAR(30)) UNION "
                          "SELECT K_VARI FROM ABOVE JOIN KATALOG ON K_SACH = V AND K_SVER = '' WHERE K_VARI <> V) "
                          "SELECT COUNT(*) FROM ABOVE"_s.arg(module);
    CompareWith(
        state, [&] { state.counters["steps"] = int(FindModulePath(database, {u"0"_s}, {module}, true).size()); },
        [&] { const OpenQuery rows(database, database.CreateAbfrageSqlString(query, {}, {})); });
}
BENCHMARK(FindPath)->ArgName("deep")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

// Whether each assembly lies below a machine; all of them must take ten times as long as a tenth.
void BelowMachine(benchmark::State &state)
{
    LargeCatalogue catalogue;
    for (auto _ : state) {
        TModuleSearchCache cache(catalogue.database, {u"M0001"_s});
        int below = 0;
        for (int i = 0; i < state.range(0); ++i)
            below += cache.IsBelowRoot({u"C"_s + QString::number(i).rightJustified(4, u'0')});
        state.counters["below"] = below;
    }
}
BENCHMARK(BelowMachine)->Arg(3'200)->Arg(32'000)->Iterations(1)->Unit(benchmark::kMillisecond);

// Until people see the entries: 12 assemblies or 2,000 machines.
void OpenTree(benchmark::State &state)
{
    Program program;
    QWidget window;
    new QVBoxLayout(&window);
    TFormVakTreeView view(&program.owner);
    view.EmbedInto(&window);
    window.resize(400, 900);
    window.show();
    for (auto _ : state) {
        view.SetRoot({state.range(0) ? u"LT"_s : u"M0001"_s}, {});
        QApplication::processEvents();
    }
}
BENCHMARK(OpenTree)->ArgName("machines")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// To an assembly at the lowest level, from the whole catalogue.
void SelectInTree(benchmark::State &state)
{
    Program program;
    TFormVakTreeView view(&program.owner);
    for (auto _ : state) {
        view.SetRoot({u"0"_s}, {});
        view.SelectModule({u"C12345"_s});
    }
}
BENCHMARK(SelectInTree)->Unit(benchmark::kMillisecond);
} // namespace

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    JavaVm::Destroy();
}
