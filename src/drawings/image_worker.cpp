/*
 * Lets a separate program render drawings and collect hotspots, and talks to it through a local
 * socket: one request block goes out, one WorkerAnswer of fixed size comes back. Both public jobs
 * go through RunWithRetry, which checks whether the worker can be used, and then Run, which starts
 * it if needed. The process is kept for further jobs until it has done MaxJobs, fails or stays
 * idle. wrUnusable means that the worker could not take the job, wrFailed that it tried without
 * success.
 */
#include "drawings/image_worker.h"

#include "base/app_loop.h"
#include "base/file_system.h"
#include "base/file_types.h"
#include "base/general_routines.h"
#include "base/program_launcher.h"
#include "base/system_environment.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "drawings/viewer_kinds.h"

#include <QLocalServer>
#include <QLocalSocket>
#include <QProcess>

namespace
{
constexpr int MaxJobs = 20;
constexpr int StartLimitMs = 60'000;

// It knows nothing of viewers that are not installed.
bool IsViewerInstalled(const QString &ext)
{
    const std::pair<bool (*)(QStringView), ViewerKind> kinds[] = {
        {IsXvlFileExt, vkXvl}, {IsJtFileExt, vkJt}, {IsIsoViewFileExt, vkCgm}, {Is3DViaFileExt, vk3DVia}};
    // True also for extensions that none of these kinds claims, such as those of SVG files. Only a
    // claimed extension whose viewer is missing gives false.
    return std::none_of(std::begin(kinds), std::end(kinds),
                        [&](const auto &kind) { return kind.first(ext) && GetInstalledViewer(kind.second).isEmpty(); });
}
} // namespace

ImageWorker &ImageWorker::Instance()
{
    // The application owns the worker and deletes it; the QPointer then becomes null instead of
    // dangling.
    static QPointer<ImageWorker> worker;
    if (!worker)
        worker = new ImageWorker(QCoreApplication::instance());
    return *worker;
}

ImageWorker::ImageWorker(QObject *parent)
    : QObject(parent), Program(FindInstalled(u"TS_ExtImageWorker"_s)), m_idleTimer(new QTimer(this))
{
    m_idleTimer->setSingleShot(true);
    connect(m_idleTimer, &QTimer::timeout, this, &ImageWorker::CloseWorker);
}

ImageWorker::~ImageWorker()
{
    CloseWorker();
}

void ImageWorker::CloseWorker()
{
    // The socket belongs to the server and is deleted with it, so the pointer is cleared first.
    // Calling this with nothing running is harmless, which the retries and the destructor rely on.
    m_connection = nullptr;
    m_server.reset();
    if (m_process)
        ProgramLauncher::Close(*m_process, 1000);
    m_process.reset();
    m_jobCount = 0;
}

bool ImageWorker::StartWorker()
{
    if (!IsExistingFile(Program))
        return false;
    const WaitCursor wait;
    m_server = std::make_unique<QLocalServer>();
    m_server->setSocketOptions(QLocalServer::UserAccessOption);
    // A new name for each start, so that several running copies of the program do not get in each
    // other's way.
    if (!m_server->listen(u"drawings-"_s + NewGuidText()))
        return false;
    m_process = std::make_unique<QProcess>();
    m_process->setProcessChannelMode(QProcess::ForwardedErrorChannel);
    ProgramLauncher::Start(*m_process, Program, {m_server->fullServerName(), GetTranslationLanguage()});
    // Ends early if the process dies before it connects. In that case, as after the time limit,
    // nextPendingConnection returns null and everything is closed again.
    AppLoop::WaitUntil(
        [this] { return m_server->hasPendingConnections() || m_process->state() == QProcess::NotRunning; },
        StartLimitMs);
    m_connection = m_server->nextPendingConnection();
    if (!m_connection)
        CloseWorker();
    return m_connection;
}

int ImageWorker::TimeoutMinutes(qint64 fileSize)
{
    // One minute per full MiB, but at least 1 and at most 3: 500 KB gives 0 and so 1, 2.5 MiB
    // gives 2, 40 MiB gives 3.
    return int(qBound(qint64(1), fileSize >> 20, qint64(3)));
}

WorkerResult ImageWorker::Run(const QByteArray &block, qint64 fileSize, WorkerAnswer &answer)
{
    // The waits below process events, so a running timer could close the worker in the middle of a
    // job. The guard starts it again on every way out, including an exception.
    m_idleTimer->stop();
    const auto startIdle = qScopeGuard([this] { m_idleTimer->start(MinuteMs); });
    if (m_jobCount >= MaxJobs || (m_connection && m_connection->state() != QLocalSocket::ConnectedState))
        CloseWorker();
    if (!m_connection && !StartWorker())
        return wrUnusable;
    ++m_jobCount;
    m_connection->write(block);
    // The answer is read as raw bytes into the struct, so both programs must agree on its layout.
    // Fewer bytes count as no answer.
    const auto hasAnswer = [&] { return m_connection->bytesAvailable() >= qint64(sizeof(answer)); };
    AppLoop::WaitUntil([&] { return hasAnswer() || m_connection->state() != QLocalSocket::ConnectedState; },
                       TimeoutMinutes(fileSize) * MinuteMs);
    if (!hasAnswer()) { // it hangs or is dead
        CloseWorker();
        return wrFailed;
    }
    m_connection->read(reinterpret_cast<char *>(&answer), sizeof(answer));
    return answer.done == 1 ? wrDone : wrFailed;
}

WorkerResult ImageWorker::RunWithRetry(const WorkerRequest &request, WorkerAnswer &answer)
{
    const QByteArray block = request.ToBlock();
    const QString ext = GetFileExtWithoutDot(request.fileName);
    const qint64 fileSize = QueryFileSize(request.fileName);
    // While it waits, events can bring another job, which is then done in this program.
    if (block.isEmpty() || fileSize < 0 || !IsViewerInstalled(ext) || std::exchange(m_busy, true))
        return wrUnusable;
    // Created only after the check, so a nested call that was turned away does not clear the flag
    // of the job still running. For the same reason m_busy is set last in the condition.
    const auto free = qScopeGuard([this] { m_busy = false; });
    // The first version of the viewer for JT drawings often needs a third start.
    const int attempts = IsJtFileExt(ext) && GetViewerVersion(vkJt) == 1 ? 3 : 2;
    try {
        WorkerResult result = Run(block, fileSize, answer);
        // Only wrFailed is tried again, each time with a new process; wrUnusable would not change.
        for (int i = 1; i < attempts && result == wrFailed; ++i) {
            CloseWorker();
            result = Run(block, fileSize, answer);
        }
        return result;
    } catch (const EProgramStartError &) {
        return wrUnusable;
    }
}

WorkerResult ImageWorker::CreateAndReadHotspotFile(const QString &fileName, THotSpotLinksArray &links,
                                                   const TLinkSource &linkSource, const TMapStrToStr &params)
{
    const TempFile resultFile(u"x-sen"_s);
    WorkerAnswer answer;
    const WorkerResult result = RunWithRetry({.command = WorkerRequest::Hotspots,
                                              .viewerVersions = BuildViewerVersionsText(),
                                              .fileName = fileName,
                                              .linkSource = linkSource,
                                              .params = params,
                                              .resultFile = resultFile},
                                             answer);
    // Emptied in any case, so a failure leaves no old rows, and needed before ReadXmlHotspots,
    // which only adds.
    links.Clear();
    if (result == wrDone)
        ReadXmlHotspots(resultFile, links);
    return result;
}

WorkerResult ImageWorker::RenderWithWorker(const QString &fileName, const QString &outFile, QSize &size)
{
    WorkerAnswer answer;
    const WorkerResult result = RunWithRetry({.command = WorkerRequest::Picture,
                                              .viewerVersions = BuildViewerVersionsText(),
                                              .fileName = fileName,
                                              .outFile = outFile,
                                              .size = size},
                                             answer);
    // After a failure the caller's size stays as it was, so it can still be used for another
    // attempt.
    if (result == wrDone)
        size = {answer.width, answer.height};
    return result;
}
