// Rows and settings that the library reads through the host, against the same read from the host's own objects.

#include "compare_with.h"
#include "host/library/config_functions.h"
#include "host/library/database_functions.h"
#include "hostlink/host_config.h"
#include "hostlink/host_database.h"
#include "support/catalogue/test_catalogue.h"

#include <QApplication>

namespace
{
constexpr int RowCount = 100'000;

void ReadRows(benchmark::State &state)
{
    TestCatalogue catalogue;
    TVakRecords rows;
    for (int i = 0; i < RowCount; ++i)
        rows.Add({{u"M_MATNR"_s, QString::number(i)}, {u"M_VER"_s, u"A"_s}, {u"M_BESTNR"_s, u"Dichtungsring"_s}});
    catalogue.database.InsertRecords(u"MAT"_s, rows, nullptr);
    // OfferDatabase enters here the functions through which the library's side reaches the host's
    // database. SetHostRecord gets the address, so the record is declared before database and
    // outlives it.
    THostFunctionRecord functions;
    OfferDatabase(functions, catalogue.database);
    TVakDbsDll database;
    database.SetHostRecord(&functions);
    database.SetConfig(&catalogue.config);

    // Taking the base class lets the same code read through the library and straight from the
    // host. A wrong count marks the benchmark as failed.
    const auto read = [&](TVakDbs &source) {
        if (source.GetAllRecords(rows, u"MAT"_s) != RowCount)
            state.SkipWithError("rows are missing");
    };
    CompareWith(
        state, [&] { read(database); }, [&] { read(catalogue.database); });
}
BENCHMARK(ReadRows)->Unit(benchmark::kMillisecond);

void ReadSettings(benchmark::State &state)
{
    TestCatalogue catalogue;
    OfferConfig(catalogue.config);
    TVakConfigDll config;
    // OfferConfig comes before anything can go through CallConfig. The setting is written once on
    // the library's side and then read from both.
    config.SetDllCallBackFunction(CallConfig);
    const QString key = u"VIEWER\\Test\\Text"_s;
    config.WriteString(key, u"Dichtungsring"_s);

    // The time is that of 10,000 reads, as a single one is very short; DoNotOptimize keeps the
    // compiler from dropping the unused result.
    const auto read = [&](TVakConfig &source) {
        for (int i = 0; i < 10'000; ++i)
            benchmark::DoNotOptimize(source.ReadString(key));
    };
    CompareWith(
        state, [&] { read(config); }, [&] { read(catalogue.config); });
}
BENCHMARK(ReadSettings)->Unit(benchmark::kMillisecond);
} // namespace

int main(int argc, char **argv)
{
    return RunBenchmarks<QApplication>(argc, argv);
}
