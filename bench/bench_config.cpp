// Opening a 50 MB configuration file against a plain walk with QXmlStreamReader, and reading one of 500,000 keys
// against one QHash look-up per level.

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "config/config_file.h"

#include <benchmark/benchmark.h>

namespace
{
constexpr int Sections = 1000;
constexpr int KeysPerSection = 500;

QString SectionName(int section)
{
    return u"Abschnitt%1"_s.arg(section);
}

QString KeyName(int key)
{
    return u"Einstellung%1"_s.arg(key);
}

// Returns the name in the stored form.
QString WriteProject(const QTemporaryDir &folder)
{
    TCVKConnector tree;
    bool created = false;
    for (int section = 0; section < Sections; ++section) {
        TCVKNodeElement &node = tree.FindOrCreateNode(u"DATABASE\\"_s + SectionName(section), created);
        for (int key = 0; key < KeysPerSection; ++key) {
            node.AddChildNamed(KeyName(key))
                .SetText(u"sEin Wert, wie er in den Einstellungen eines Katalogs steht, Nr. %1"_s.arg(key));
        }
    }
    const QString fileName = PathMap::FromNative(folder.filePath(u"project.cvk"_s));
    ReplaceAtomically(fileName, tree.ToByteArray());
    return fileName;
}

template <typename Work>
double Seconds(Work work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    return timer.nsecsElapsed() / 1e9;
}

void OpenFile(benchmark::State &state)
{
    const QTemporaryDir folder;
    const QString fileName = WriteProject(folder);
    double own = 0;
    double walk = 0;
    for (auto _ : state) {
        own += Seconds([&] {
            TVakConfigXMLFast config;
            config.AssignFile(fileName);
        });
        walk += Seconds([&] {
            QFile file(PathMap::ToNative(fileName));
            file.open(QIODevice::ReadOnly);
            QXmlStreamReader reader(&file);
            while (!reader.atEnd())
                reader.readNext();
        });
    }
    state.counters["MB"] = QueryFileSize(fileName) / 1e6;
    state.counters["ratio"] = own / walk;
}
BENCHMARK(OpenFile)->Unit(benchmark::kMillisecond)->Iterations(5);

void ReadKey(benchmark::State &state)
{
    const QTemporaryDir folder;
    const QString fileName = WriteProject(folder);
    TVakConfigXMLFast config;
    config.AssignFile(fileName);
    QHash<QString, QHash<QString, QString>> levels;
    QStringList keys;
    std::vector<std::pair<QString, QString>> parts;
    QRandomGenerator random(1);
    for (int section = 0; section < Sections; ++section) {
        for (int key = 0; key < KeysPerSection; ++key)
            levels[SectionName(section)][KeyName(key)] = u"value"_s;
    }
    const QHash<QString, QHash<QString, QHash<QString, QString>>> plain = {{u"DATABASE"_s, levels}};
    for (int i = 0; i < 100000; ++i) {
        parts.emplace_back(SectionName(random.bounded(Sections)), KeyName(random.bounded(KeysPerSection)));
        keys.append(u"DATABASE\\"_s + parts.back().first + u'\\' + parts.back().second);
    }

    const QString database = u"DATABASE"_s;
    double own = 0;
    double lookUps = 0;
    for (auto _ : state) {
        own += Seconds([&] {
            for (const QString &key : keys)
                benchmark::DoNotOptimize(config.ReadString(key));
        });
        lookUps += Seconds([&] {
            for (const auto &[section, key] : parts)
                benchmark::DoNotOptimize(*plain.constFind(database)->constFind(section)->constFind(key));
        });
    }
    state.counters["ns"] = own / state.iterations() / keys.size() * 1e9;
    state.counters["ratio"] = own / lookUps;
}
BENCHMARK(ReadKey)->Unit(benchmark::kMillisecond)->Iterations(5);
} // namespace

BENCHMARK_MAIN();
