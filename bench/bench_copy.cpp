#include "base/path_copy.h"
#include "base/path_map.h"
#include "compare_with.h"

// Many tiny files in one folder, as media and updates have them. Twice the files must take twice the time.
static void CopyTinyFiles(benchmark::State &state)
{
    const QTemporaryDir dir;
    QDir(dir.path()).mkdir(u"in"_s);
    for (int i = 0; i < state.range(0); ++i) {
        QFile file(dir.filePath(u"in/Picture%1.png"_s.arg(i)));
        file.open(QIODevice::WriteOnly);
        file.write("tiny");
    }
    const QString source = PathMap::FromNative(dir.filePath(u"in"_s));
    int run = 0; // each into a new folder
    const auto target = [&](const QString &name) { return dir.filePath(name + QString::number(run)); };
    CompareWith(
        state,
        [&] {
            ++run;
            if (!CopyDirectoryTree(source, PathMap::FromNative(target(u"own"_s))))
                state.SkipWithError("not everything was copied");
        },
        [&] {
            const QString command = u"cp -r '%1' '%2'"_s.arg(dir.filePath(u"in"_s), target(u"plain"_s));
            if (std::system(qPrintable(command)) != 0)
                state.SkipWithError("cp failed");
        });
}
BENCHMARK(CopyTinyFiles)->Arg(4000)->Arg(8000)->Arg(16000)->Unit(benchmark::kMillisecond)->Iterations(5);

BENCHMARK_MAIN();
