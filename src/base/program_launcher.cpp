#include "base/program_launcher.h"

#include "base/app_loop.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "base/wide_text.h"

#include <QDesktopServices>

#include <cerrno>
#include <csignal>
#include <sys/prctl.h>
#include <unistd.h>

EProgramStartError::EProgramStartError(const QString &program, int errorCode)
    : CVException(WideFormatText(TranslateWideText(u"!!Programm %s kann nicht gestartet werden"_s), {program}) +
                  u" ("_s + qt_error_string(errorCode) + u')'),
      m_errorCode(errorCode)
{
}

namespace
{
// The native path of a program that can be run.
QString FindProgram(const QString &program)
{
    if (!program.contains(u'/') && !program.contains(u'\\')) {
        const QString found = QStandardPaths::findExecutable(program);
        if (found.isEmpty())
            throw EProgramStartError(program, ENOENT);
        return found;
    }
    const QString path = PathMap::ToNative(program);
    if (access(QFile::encodeName(path).constData(), X_OK) != 0)
        throw EProgramStartError(program, errno);
    if (QFileInfo(path).isDir())
        throw EProgramStartError(program, EACCES);
    return path;
}

void Prepare(QProcess &process, const QString &program, const QStringList &arguments, const QString &workDir)
{
    process.setProgram(FindProgram(program));
    process.setArguments(arguments);
    if (!workDir.isEmpty()) {
        const QString folder = PathMap::ToNative(workDir);
        if (!QFileInfo(folder).isDir())
            throw EProgramStartError(program, ENOTDIR);
        process.setWorkingDirectory(folder);
    }
}
} // namespace

qint64 ProgramLauncher::StartDetached(const QString &program, const QStringList &arguments, const QString &workDir)
{
    QProcess process;
    Prepare(process, program, arguments, workDir);
    // The standard output is this program's, which answers scripts there.
    process.setStandardOutputFile(QProcess::nullDevice());
    qint64 processId = 0;
    if (!process.startDetached(&processId))
        throw EProgramStartError(program, ENOEXEC);
    return processId;
}

void ProgramLauncher::Start(QProcess &process, const QString &program, const QStringList &arguments,
                            const QString &workDir, const StartOptions &options)
{
    Prepare(process, program, arguments, workDir);
    process.setChildProcessModifier([endsWithThisProgram = options.endsWithThisProgram, parent = getpid()] {
        // A group of its own, because many programs are scripts that start the real one.
        setpgid(0, 0);
        if (endsWithThisProgram && (prctl(PR_SET_PDEATHSIG, SIGKILL) != 0 || getppid() != parent))
            _exit(1);
    });
    process.start(options.hasInput ? QIODevice::ReadWrite : QIODevice::ReadOnly);
    if (!process.waitForStarted(-1))
        throw EProgramStartError(program, ENOEXEC);
}

void ProgramLauncher::Close(QProcess &process, int waitMs)
{
    const auto group = pid_t(process.processId());
    if (group == 0)
        return; // it has ended
    kill(-group, SIGTERM);
    process.waitForFinished(waitMs);
    kill(-group, SIGKILL);
    process.waitForFinished(-1);
}

void ProgramLauncher::Release(std::unique_ptr<QProcess> process)
{
    if (process->state() == QProcess::NotRunning)
        return;
    // Its end would kill the program, so it owns itself until that has ended.
    QObject::connect(process.get(), &QProcess::finished, process.get(), &QObject::deleteLater);
    process.release();
}

ProgramLauncher::Result ProgramLauncher::Run(const QString &program, const QStringList &arguments,
                                             const QString &workDir, const std::function<bool()> &abort, int limitMs)
{
    constexpr int maxOutput = 1 << 20;
    constexpr int askMs = 20;

    QProcess process;
    process.setProcessChannelMode(QProcess::MergedChannels);
    Start(process, program, arguments, workDir);
    const auto endAll = qScopeGuard([&] { Close(process, 0); });

    Result result;
    QElapsedTimer lastAsked;
    lastAsked.start();
    const auto hasEnded = [&] {
        const bool ended = process.waitForFinished(0) || process.state() == QProcess::NotRunning;
        result.output += process.readAll();
        if (result.output.size() > maxOutput)
            result.output.remove(0, result.output.size() - maxOutput);
        if (!ended && abort && lastAsked.hasExpired(askMs)) {
            lastAsked.start();
            result.aborted = abort();
        }
        return ended || result.aborted;
    };
    if (!AppLoop::WaitUntil(hasEnded, limitMs))
        result.aborted = true;
    if (!result.aborted)
        result.exitCode = process.exitCode() + (process.exitStatus() == QProcess::CrashExit ? 128 : 0);
    return result;
}

QStringList ProgramLauncher::SplitArguments(const QString &parameters)
{
    QStringList arguments;
    QString argument;
    bool isArgument = false; // "" is one too
    bool quoted = false;
    for (qsizetype i = 0; i < parameters.size(); ++i) {
        const QChar ch = parameters[i];
        if (!quoted && (ch == u' ' || ch == u'\t')) {
            if (isArgument)
                arguments << std::exchange(argument, {});
            isArgument = false;
            continue;
        }
        isArgument = true;
        if (ch == u'\\') {
            qsizetype end = i;
            while (end < parameters.size() && parameters[end] == u'\\')
                ++end;
            const qsizetype count = end - i;
            const bool beforeQuote = end < parameters.size() && parameters[end] == u'"';
            argument += QString(beforeQuote ? count / 2 : count, u'\\');
            if (beforeQuote && count % 2 == 1)
                argument += parameters[end++];
            i = end - 1;
        } else if (ch == u'"') {
            quoted = !quoted;
        } else {
            argument += ch;
        }
    }
    if (isArgument)
        arguments << argument;
    return arguments;
}

bool ProgramLauncher::OpenDocument(const QString &fileOrUrl)
{
    const QUrl url(fileOrUrl);
    if (url.scheme().size() > 1) // not a drive letter
        return QDesktopServices::openUrl(url);
    const QString path = PathMap::ToNative(fileOrUrl);
    return QFile::exists(path) && QDesktopServices::openUrl(QUrl::fromLocalFile(QFileInfo(path).absoluteFilePath()));
}
