/*
 * Connects as a client to the local socket named in its first argument and then lets the Qt event
 * loop drive the work. Requests of a fixed size come in over the socket, and one answer goes back
 * for each; results go to the files the request names. Languages, Java and host services are set
 * up before connecting, as a request may follow at once. Losing the connection ends the loop and
 * the process.
 */
#include "drawings/drawing_links.h"
#include "drawings/viewer_kinds.h"
#include "drawings/worker_request.h"

#include "base/host_services.h"
#include "base/java_bridge.h"
#include "base/java_vm.h"
#include "base/language_plugins.h"
#include "base/translation.h"
#include "config/path_settings.h"

#include <QLocalSocket>

#include <csignal>
#include <sys/prctl.h>

// Does one job after the other for the program that has started it: TS_ExtImageWorker SOCKET LANGUAGE. See ImageWorker
// for the other side.

namespace
{
struct OwnServices : HostServices {
    JNIEnv *GetJniEnv() override { return JavaVm::Env(); }
};

WorkerAnswer Answer(const WorkerRequest &request)
{
    ApplyViewerVersionsText(request.viewerVersions);
    if (request.command == WorkerRequest::Picture) {
        QSize size = request.size;
        RenderDrawingForPrint(request.fileName, request.outFile, size);
        // The size as it stands after the call, not the one requested.
        return {1, size.width(), size.height()};
    }
    THotSpotLinksArray links;
    if (!ReadDrawingHotspots(request.fileName, links, {.linkSource = request.linkSource, .params = request.params}))
        return {};
    WriteXmlHotspots(request.resultFile, links);
    return {1};
}

void AnswerNext(QLocalSocket &socket)
{
    // One signal may bring several requests or part of one: with one and a half blocks, one is
    // answered and the rest waits in the buffer for the next signal.
    while (socket.bytesAvailable() >= WorkerRequest::BlockSize) {
        // Made anew for each request, so after an exception a default answer still goes out and
        // answers stay in step with requests.
        WorkerAnswer answer;
        try {
            answer = Answer(WorkerRequest::FromBlock(socket.read(WorkerRequest::BlockSize)));
        } catch (const std::exception &e) {
            qWarning("%s", qUtf8Printable(GetExceptionTextW(e)));
        }
        socket.write(reinterpret_cast<const char *>(&answer), sizeof(answer));
    }
}
} // namespace

int main(int argc, char **argv)
{
    prctl(PR_SET_PDEATHSIG, SIGKILL); // whatever ends the program, and whatever this one is doing then
    // Must precede QApplication, which picks its platform while being constructed; no display is
    // needed then.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    if (arguments.size() != 3) {
        fputs("This program is started by others, which need it for drawings.\n", stderr);
        return 1;
    }
    PathSettings::Load().Apply();
    TCVLPluginManager languages;
    InstallLanguagePluginManager(&languages);
    SetTranslationLanguage(arguments[2]);
    // Runs on each return below, also when the start of Java fails.
    const auto endJava = qScopeGuard([] { JavaVm::Destroy(); });
    try {
        // Twice what the other programs give to Java: whatever is too large for them comes here.
        JavaVm::Start(JavaVm::AllJars(), {u"-Xmx%1m"_s.arg(2 * GetJavaMaxHeapMB())});
    } catch (const std::exception &e) {
        fprintf(stderr, "%s\n", qUtf8Printable(GetExceptionTextW(e)));
        return 1;
    }
    HostServices::Install(std::make_unique<OwnServices>());

    QLocalSocket socket;
    QObject::connect(&socket, &QLocalSocket::readyRead, &socket, [&] { AnswerNext(socket); });
    QObject::connect(&socket, &QLocalSocket::disconnected, &application, &QCoreApplication::quit);
    socket.connectToServer(arguments[1]);
    return socket.waitForConnected() ? QApplication::exec() : 1;
}
