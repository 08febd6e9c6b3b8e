#include "catalogprint/catalogue_config.h"
#include "catalogprint/catalogue_data.h"
#include "compare_with.h"
#include "db/field_types.h"
#include "large_catalogue.h"
#include "print/page_engine.h"

#include <QGuiApplication>

// The sample's book of an assembly with all below it.
static int PrintBook(LargeCatalogue &catalogue, const QString &assembly)
{
    const auto layouts = MakePrintObject<TPrintConfigList>();
    layouts->LoadList(catalogue.config);
    TPrintConfigBase &layout = *layouts->FindConfig(u"Katalog"_s);
    TVisObject vis;
    vis.Init(&catalogue.config, &catalogue.database);
    TPrintDataObjectCatalog data({.dbs = &catalogue.database, .visObject = &vis});
    data.Root = {assembly};
    data.UseDisplayFilter = true;
    data.SetPrintLanguages({u"DE"_s});
    TCVVPEngine engine;
    layout.SetDataObject(&data);
    layout.SetEngine(&engine);
    engine.NewDocument();
    layout.PrintObject();
    return data.GetModuleCount();
}

// The time for each assembly must not grow with their number: 25, 301.
static void LayOutBook(benchmark::State &state, const QString &assembly)
{
    static LargeCatalogue catalogue;
    RegisterPrintClasses();
    RegisterCataloguePrintClasses();
    PrintBook(catalogue, u"C00000"_s);
    int assemblies = 0;
    for (auto _ : state)
        assemblies += PrintBook(catalogue, assembly);
    state.counters["assembly"] =
        benchmark::Counter(assemblies, benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
    state.counters["assemblies"] = assemblies / double(state.iterations());
}
BENCHMARK_CAPTURE(LayOutBook, OfAnAssembly, u"A0000"_s)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LayOutBook, OfAMachine, u"M0000"_s)->Iterations(1)->Unit(benchmark::kMillisecond);

int main(int argc, char **argv)
{
    const QGuiApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
