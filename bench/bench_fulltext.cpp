// The full-text index against plain Lucene that gets the texts ready made, in the same Java machine.

#include "base/java_vm.h"
#include "compare_with.h"
#include "search/fulltext_index.h"
#include "support/java_test.h"
#include "support/run_tool.h"
#include "support/stored_temp_dir.h"

#include <QApplication>

#include <random>

namespace
{
constexpr int wordCount = 50'000;

// A few words are in nearly every text, most of them in few.
QString MakeText(std::mt19937 &random)
{
    // The fourth power pulls the word numbers towards 0: a share of 0.5 gives 0.0625 * 50,000 =
    // 3125, so about half of the words drawn lie below wort3125.
    std::uniform_real_distribution<double> share(0, 1);
    QString text;
    for (int i = 0; i < 500; ++i)
        text += u"wort%1 "_s.arg(int(std::pow(share(random), 4) * wordCount));
    return text;
}

// The class of the file PlainLucene.java.
JavaMethods plainLucene("PlainLucene");
const auto addPlainText = plainLucene.Static("addText", "(Ljava/lang/String;)V");
const auto writePlainIndex = plainLucene.Static("write", "(Ljava/lang/String;)V");

// Each key holds the place in the list, so no two texts share one. An error of opening or closing
// becomes an exception, so no times are taken from half an index.
void WriteTexts(const QString &folder, const QStringList &texts)
{
    TCVLucene index(folder);
    if (index.WriteOpen(true) != 0)
        throw CVException(index.GetLastError());
    for (int i = 0; i < texts.size(); ++i)
        index.AddTextFile(u"DE\t%1\t"_s.arg(i), texts[i], 45000);
    if (index.WriteClose() != 0)
        throw CVException(index.GetLastError());
}

void IndexTenThousandTexts(benchmark::State &state)
{
    const StoredTempDir folder;
    // Without a seed the generator starts from the same state each time, so every run has the same
    // texts.
    std::mt19937 random;
    QStringList texts;
    for (int i = 0; i < 10'000; ++i) {
        texts << MakeText(random);
        addPlainText.Call(texts.last());
    }
    CompareWith(
        state, [&] { WriteTexts(folder.Path(u"Own"_s), texts); },
        [&] { writePlainIndex.Call(PathMap::ToNative(folder.Path(u"Plain"_s))); });
}
// With a fixed count the library need not call the function several times to find one, which would
// make all texts anew.
BENCHMARK(IndexTenThousandTexts)->Iterations(5)->Unit(benchmark::kMillisecond);

// From the words to the keys of all documents that have them.
void SearchInHundredThousandTexts(benchmark::State &state)
{
    // Static, as the function is entered anew for each query: the first call writes the index, the
    // later ones find it there.
    static const StoredTempDir folder;
    const QString path = folder.Path(u"Index"_s);
    if (!IndexExists(path)) {
        std::mt19937 random;
        QStringList texts;
        for (int i = 0; i < 100'000; ++i)
            texts << MakeText(random);
        WriteTexts(path, texts);
    }
    const QString queries[] = {u"wort20000"_s, u"wort5"_s,    u"+wort300 +wort4000"_s,
                               u"wort1234*"_s, u"*rt23456"_s, u"\"wort5 wort7\""_s};
    const QString &query = queries[state.range(0)];
    state.SetLabel(query.toStdString());
    TCVLucene index(path);
    const TCVLucene::Reading reading(index);
    qsizetype count = 0;
    const auto search = [&] { count = index.FindDocumentKeys(query).size(); };
    // A search outside the loop keeps the cost of the first one out of the times.
    search();
    for (auto _ : state)
        search();
    state.counters["found"] = double(count);
}
// Both ends count, so 0 to 5 are the six places in queries; a further query needs a higher end.
BENCHMARK(SearchInHundredThousandTexts)->DenseRange(0, 5)->Iterations(20)->Unit(benchmark::kMillisecond);
} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    const QTemporaryDir classes;
    // The class has to be compiled before the Java machine starts with its folder in the class
    // path.
    RunTool(u"javac"_s, {u"-cp"_s, u"/usr/share/java/lucene3-core.jar"_s, u"-d"_s, classes.path(),
                         QStringLiteral(SOURCE_DIR "/bench/PlainLucene.java")});
    JavaVm::Start(JavaVm::AllJars() << classes.path());
    StartJava();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    JavaVm::Destroy();
}
