/*
 * Compares the program's web client with curl in downloading a file of 1,000,000,000 bytes from a
 * web server on the same machine. The server comes first, because its output names the port that
 * both addresses need. Both sides store the file as copy.zip in the folder it is served from.
 */
#include "compare_with.h"
#include "media/transfer/web_client.h"

#include "base/path_map.h"

#include <QTemporaryDir>

// A large update, fetched by us and by the program curl. The files lie in memory: a disk would hide the difference.
static void FetchLargeUpdate(benchmark::State &state)
{
    const QTemporaryDir folder(u"/dev/shm/bench-XXXXXX"_s);
    QFile file(folder.filePath(u"update.zip"_s));
    // Setting the size is enough: the content reads as zeros without being written.
    if (!file.open(QIODevice::WriteOnly) || !file.resize(1'000'000'000))
        return state.SkipWithError("cannot write the update");
    QProcess server;
    server.setWorkingDirectory(folder.path());
    // Port 0 lets the system pick a free one. Without -u, Python would hold back the line with the
    // port in its buffer, and the wait below would run out.
    server.start(u"python3"_s, {u"-um"_s, u"http.server"_s, u"--bind"_s, u"127.0.0.1"_s, u"0"_s});
    server.waitForReadyRead();
    const QString port = QString::fromLatin1(server.readAll()).section(u"port "_s, 1).section(u' ', 0, 0);
    const QString url = "http://127.0.0.1:"_L1 + port;

    TVakConfigExe config;
    config.SetMainConfigFile(PathMap::FromNative(folder.filePath(u"main.cvk"_s)), true);
    TCVWebClient client;
    client.ConnectionConfig.LoadFromConfig(config, u"USER\\Update"_s, umDownload);
    client.ConnectionConfig.HttpUrl = url;
    client.DownloadFolder = PathMap::FromNative(folder.path());
    client.AddJob(u"update.zip"_s, u"copy.zip"_s);
    CompareWith(
        state,
        [&] {
            if (!client.RunJobs())
                state.SkipWithError("the download failed");
        },
        [&] {
            QProcess::execute(u"curl"_s, {u"-so"_s, folder.filePath(u"copy.zip"_s), url + "/update.zip"_L1});
        });
    server.kill();
    server.waitForFinished();
}
// Real time, because curl and the server work in other processes, whose processor time doesn't
// show in ours.
BENCHMARK(FetchLargeUpdate)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);

int main(int argc, char **argv)
{
    return RunBenchmarks<QCoreApplication>(argc, argv);
}
