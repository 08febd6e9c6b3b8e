/*
 * Compares our document server with Python's by fetching one file from both over HTTP. The file is
 * written first, then Python serves its folder, and one function fetches from either address, 20
 * times in a run.
 */
#include "compare_with.h"
#include "documents/doc_server.h"

#include "base/file_transfer.h"
#include "base/path_map.h"

#include <QBuffer>
#include <QTemporaryDir>

// Documents of the size given, fetched one after the other from our server and from that of Python.
static void Fetch(benchmark::State &state)
{
    constexpr int fetches = 20;
    const QTemporaryDir folder;
    QFile file(folder.filePath(u"a.pdf"_s));
    if (!file.open(QIODevice::WriteOnly) || !file.write(QByteArray(state.range(0), 'x')))
        return state.SkipWithError("cannot write the document");
    // Closing writes out what is still buffered, before a server reads the file.
    file.close();
    QProcess python;
    python.setWorkingDirectory(folder.path());
    // Port 0 lets the system choose a free one. Unbuffered output (-u) brings the line that names
    // it at once.
    python.start(u"python3"_s, {u"-um"_s, u"http.server"_s, u"--bind"_s, u"127.0.0.1"_s, u"0"_s});
    python.waitForReadyRead();
    const QString port = QString::fromLatin1(python.readAll()).section(u"port "_s, 1).section(u' ', 0, 0);
    const auto fetch = [](const QString &url) {
        for (int i = 0; i < fetches; ++i) {
            QBuffer content;
            content.open(QIODevice::WriteOnly);
            FileTransfer().Get(url, content);
        }
    };
    const QString own = BuildDocServerUrl(PathMap::FromNative(file.fileName()));
    CompareWith(
        state, [&] { fetch(own); }, [&] { fetch(u"http://127.0.0.1:%1/a.pdf"_s.arg(port)); });
    python.kill();
    python.waitForFinished();
}
BENCHMARK(Fetch)->Arg(10'000)->Arg(20'000'000)->UseRealTime();

int main(int argc, char **argv)
{
    return RunBenchmarks<QCoreApplication>(argc, argv);
}
