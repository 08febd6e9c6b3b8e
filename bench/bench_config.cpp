/*
 * Times how TVakConfigXMLFast handles a large project file. One benchmark opens the file and
 * compares that with a QXmlStreamReader that walks the same XML; the other reads 100,000 keys and
 * compares them with look-ups in nested hashes. WriteProject makes the file for both, and
 * SectionName and KeyName name the keys in the file as well as those asked for, so each key is
 * found.
 */
#include "base/path_map.h"
#include "base/shared_file.h"
#include "compare_with.h"
#include "config/config_file.h"

static constexpr int Sections = 1000;
static constexpr int KeysPerSection = 500;

static QString SectionName(int section)
{
    return u"Abschnitt%1"_s.arg(section);
}

static QString KeyName(int key)
{
    return u"Einstellung%1"_s.arg(key);
}

// A project file of 50 MB with 500,000 keys; the name in the stored form.
static QString WriteProject(const QTemporaryDir &folder)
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
    // The file lies in the caller's temporary folder and goes with it, so the folder must live as
    // long as the name is used.
    const QString fileName = PathMap::FromNative(folder.filePath(u"project.cvk"_s));
    ReplaceAtomically(fileName, tree.ToByteArray());
    return fileName;
}

static void OpenFileAgainstWalkingXml(benchmark::State &state)
{
    const QTemporaryDir folder;
    const QString fileName = WriteProject(folder);
    CompareWith(
        state,
        [&fileName] {
            // A new object in each run, so nothing is kept from the last one.
            TVakConfigXMLFast config;
            config.AssignFile(fileName);
        },
        [&fileName] {
            QFile file(PathMap::ToNative(fileName));
            file.open(QIODevice::ReadOnly);
            QXmlStreamReader reader(&file);
            while (!reader.atEnd())
                reader.readNext();
        });
}
BENCHMARK(OpenFileAgainstWalkingXml)->Unit(benchmark::kMillisecond);

static void ReadKeysAgainstOneHashPerLevel(benchmark::State &state)
{
    const QTemporaryDir folder;
    TVakConfigXMLFast config;
    // Read once before the timing; what is measured is the look-up alone.
    config.AssignFile(WriteProject(folder));
    QHash<QString, QHash<QString, QHash<QString, QString>>> plain;
    for (int section = 0; section < Sections; ++section) {
        for (int key = 0; key < KeysPerSection; ++key)
            plain[u"DATABASE"_s][SectionName(section)][KeyName(key)] = u"value"_s;
    }
    QStringList keys;
    std::vector<std::array<QString, 3>> parts;
    // A fixed seed gives the same keys in the same order in each run.
    QRandomGenerator random(1);
    for (int i = 0; i < 100000; ++i) {
        parts.push_back(
            {u"DATABASE"_s, SectionName(random.bounded(Sections)), KeyName(random.bounded(KeysPerSection))});
        // The same key in one piece, such as DATABASE\Abschnitt7\Einstellung42, which the
        // configuration has to take apart itself. The hashes get the three parts ready.
        keys.append(parts.back()[0] + u'\\' + parts.back()[1] + u'\\' + parts.back()[2]);
    }
    CompareWith(
        state,
        [&keys, &config] {
            for (const QString &key : keys)
                benchmark::DoNotOptimize(config.ReadString(key));
        },
        [&parts, &plain] {
            // The look-ups need no check, because the parts are drawn from the ranges that filled
            // the hashes.
            for (const auto &[root, section, key] : parts)
                benchmark::DoNotOptimize(*plain.constFind(root)->constFind(section)->constFind(key));
        });
}
BENCHMARK(ReadKeysAgainstOneHashPerLevel)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
