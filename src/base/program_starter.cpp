/*
 * Starts programs for callers that want signals, a result code or a verb such as "open" or
 * "runas", on top of ProgramLauncher. TCVStartExtPrg watches at most one process: Start first
 * calls Stop, then starts the program and either watches it or lets it go, and the outcome reaches
 * the owner through signals sent by Queue. m_run numbers the runs, so signals of an earlier one
 * are dropped. The free functions need no such object; some of them switch to the administrator or
 * back to the user who called.
 */
#include "base/program_starter.h"

#include "base/app_loop.h"
#include "base/file_system.h"
#include "base/path_map.h"
#include "base/system_environment.h"
#include "base/translation.h"

#include <pwd.h>
#include <unistd.h>

TCVStartExtPrg::TCVStartExtPrg(QObject *parent) : QObject(parent)
{
    m_progress.setInterval(10);
    connect(&m_progress, &QTimer::timeout, this, &TCVStartExtPrg::OnProgress);
}

TCVStartExtPrg::~TCVStartExtPrg()
{
    Stop();
}

// Joined in the stored form with "\"; ProgramLauncher turns it into a native path.
QString TCVStartExtPrg::GetAppPathAndName() const
{
    return m_appPath.isEmpty() || m_appFilename.isEmpty() ? m_appFilename : m_appPath + u'\\' + m_appFilename;
}

void TCVStartExtPrg::SetAppPathAndName(const QString &value)
{
    SetAppPath(UniExtractFileDir(value));
    SetAppFilename(UniExtractFileName(value));
}

void TCVStartExtPrg::SetAppPath(const QString &value)
{
    if (!IsActive())
        m_appPath = StripTrailingDelimiters(value);
}

void TCVStartExtPrg::SetAppFilename(const QString &value)
{
    if (!IsActive())
        m_appFilename = value;
}

void TCVStartExtPrg::SetCmdLine(const QStringList &value)
{
    if (!IsActive())
        m_cmdLine = value;
}

// Fixed while a program is active, because Stop and HandleFinished read the options again to
// decide how the run ends.
void TCVStartExtPrg::SetWaitOptions(TProcessOptions value)
{
    if (!IsActive())
        m_waitOptions = value;
}

void TCVStartExtPrg::Start()
{
    // Ends or releases the former program and makes its queued signals void before the new run
    // begins.
    Stop();
    m_appReady = false;
    const QString program = GetAppPathAndName();
    if (!IsExistingFile(program)) {
        Report(FileNotFound, TranslateWideText(u"!!Datei nicht gefunden:"_s) + program, 0);
        return;
    }
    if (NeedAdmin && !IsUserAdmin()) {
        Report(AdminNeeded, {}, 0);
        return;
    }
    const QString workDir = StartPath.isEmpty() ? m_appPath : StartPath;
    try {
        // With any option set the program is watched through m_process; with none it is detached
        // and m_process stays empty. The member is assigned only after a successful start, so a
        // failure leaves nothing to stop.
        if (m_waitOptions) {
            auto process = std::make_unique<QProcess>();
            process->setStandardOutputFile(QProcess::nullDevice());
            process->setStandardErrorFile(QProcess::nullDevice());
            ProgramLauncher::Start(*process, program, m_cmdLine, workDir);
            m_process = std::move(process);
        } else {
            ProgramLauncher::StartDetached(program, m_cmdLine, workDir);
        }
    } catch (const EProgramStartError &e) {
        Report(StartFailed, e.Message(), 0);
        return;
    }
    m_appReady = true;
    Queue([this] { Q_EMIT OnAppStarted(); });
    // Nobody will see the end of a detached program, so both final signals follow OnAppStarted
    // directly, with StillRunning as the code.
    if (!m_process) {
        Report(StillRunning, {}, 0);
        return;
    }
    m_progress.start();
    // HandleFinished deletes the QProcess, which must not happen inside its own signal; queuing
    // lets that signal return first.
    connect(m_process.get(), &QProcess::finished, this, [this] { Queue([this] { HandleFinished(); }); });
}

void TCVStartExtPrg::Stop()
{
    ++m_run;
    m_progress.stop();
    if (!m_process)
        return;
    // Must come before Close, which waits for the end and would otherwise set off the handler for
    // a run that was stopped.
    m_process->disconnect(this);
    if (m_waitOptions & poForceExit) {
        constexpr int closeMs = 40;
        ProgramLauncher::Close(*m_process, closeMs);
        m_process.reset();
    } else {
        ProgramLauncher::Release(std::move(m_process));
    }
}

// Delivers from the event loop, after the caller has returned. A signal queued in run 3 is dropped
// if Stop has raised m_run to 4 by then.
void TCVStartExtPrg::Queue(std::function<void()> signal)
{
    const auto ifCurrent = [this, run = m_run, signal = std::move(signal)] {
        if (run == m_run)
            signal();
    };
    QMetaObject::invokeMethod(this, ifCurrent, Qt::QueuedConnection);
}

// OnError comes with successful ends too, then without a text. The two are queued separately, so a
// handler of OnError that calls Start or Stop prevents the OnAppFinished.
void TCVStartExtPrg::Report(quint32 exitCode, const QString &errMsg, quint32 finishedCode)
{
    Queue([=, this] { Q_EMIT OnError(exitCode, errMsg); });
    Queue([=, this] { Q_EMIT OnAppFinished(finishedCode); });
}

void TCVStartExtPrg::HandleFinished()
{
    m_progress.stop();
    const bool wasKilled = m_process->exitStatus() == QProcess::CrashExit;
    // The exit code is read before the reset deletes the process. With poForceExit it goes to
    // OnError alone, and OnAppFinished gets ForceExitEnded.
    const quint32 exitCode = wasKilled ? Terminated : quint32(m_process->exitCode());
    m_process.reset();
    Report(exitCode, wasKilled ? TranslateWideText(u"!!Fehler oder Abbruch durch Benutzer"_s) : QString(),
           m_waitOptions & poForceExit ? quint32(ForceExitEnded) : exitCode);
}

template <typename Call>
static auto StartOrRaise(const QString &program, const QString &errorFormat, const Call &start)
{
    try {
        return start();
    } catch (const EProgramStartError &e) {
        // Without a format the original exception passes on, with its type and ErrorCode.
        if (errorFormat.isEmpty())
            throw;
        throw CVException(WideFormatText(errorFormat, {program, e.ErrorCode()}));
    }
}

void StartProcess(const QString &program, const QStringList &arguments, const QString &workDir,
                  const QString &errorFormat)
{
    StartOrRaise(program, errorFormat, [&] { return ProgramLauncher::StartDetached(program, arguments, workDir); });
}

int StartProcessAndWait(const QString &program, const QStringList &arguments, const std::function<bool()> &onAbort,
                        const QString &workDir, const QString &errorFormat)
{
    const ProgramLauncher::Result result =
        StartOrRaise(program, errorFormat, [&] { return ProgramLauncher::Run(program, arguments, workDir, onAbort); });
    // StillRunning stands for an abort here, although Run has ended the program by then.
    return result.aborted ? int(TCVStartExtPrg::StillRunning) : result.exitCode;
}

namespace
{
// Documents on a foreign disk often have the right to be run as well.
bool IsProgram(const QString &path)
{
    QFile file(path);
    if (!QFileInfo(file).isExecutable() || !file.open(QIODevice::ReadOnly))
        return false;
    const QByteArray start = file.read(4);
    // The literal is split because "E" is a hexadecimal digit and would be read as part of \x7F.
    return start == "\x7F"
                    "ELF" ||
           start.startsWith("#!");
}

// Starts the program through the system's question for the administrator's password.
bool StartAsAdmin(const QString &program, const QStringList &arguments, const QString &directory)
{
    QStringList call = {u"env"_s}; // the administrator's own environment has no display
    for (const char *name : {"DISPLAY", "XAUTHORITY", "WAYLAND_DISPLAY", "XDG_RUNTIME_DIR"}) {
        if (qEnvironmentVariableIsSet(name))
            call << QLatin1String(name) + u'=' + qEnvironmentVariable(name);
    }
    auto process = std::make_unique<QProcess>();
    process->setStandardOutputFile(QProcess::nullDevice());
    ProgramLauncher::Start(*process, u"pkexec"_s, call + QStringList(program) + arguments, directory);
    // Once the user has confirmed, the process turns from the question into the program.
    const auto isAsking = [&] {
        // pkexec replaces itself with the program under the same process id, so the name changes
        // on consent. Start has waited for exec, so the name is already pkexec at the first look.
        QFile nameFile(u"/proc/%1/comm"_s.arg(process->processId()));
        return nameFile.open(QIODevice::ReadOnly) && nameFile.readAll() == "pkexec\n";
    };
    AppLoop::WaitUntil([&] { return process->waitForFinished(0) || !isAsking(); }, -1);
    // A process that has ended by now counts as refused or failed.
    const bool isRunning = process->state() == QProcess::Running;
    ProgramLauncher::Release(std::move(process));
    return isRunning;
}
} // namespace

bool ShellOpenFile(const QString &file, const QStringList &arguments, const QString &directory)
{
    return ShellExecuteVerb(file, u"open"_s, arguments, directory);
}

const passwd *FindCaller()
{
    // pkexec sets this variable to the id of the user who called it; without administrator rights
    // it is ignored. The result lies in getpwuid's own storage, which a later call may overwrite.
    const QByteArray id = qgetenv("PKEXEC_UID");
    return geteuid() == 0 && !id.isEmpty() ? getpwuid(id.toUInt()) : nullptr;
}

bool StartForCaller(const QString &program, const QStringList &arguments)
{
    const passwd *caller = FindCaller();
    if (!caller)
        return ShellOpenFile(program, arguments);
    // setpriv takes on the caller's user, group and further groups; env then replaces the
    // administrator's home folder and removes the variable that FindCaller reads.
    const QStringList call = {u"--reuid=%1"_s.arg(caller->pw_uid),
                              u"--regid=%1"_s.arg(caller->pw_gid),
                              u"--init-groups"_s,
                              u"env"_s,
                              u"--unset=PKEXEC_UID"_s,
                              u"HOME="_s + QFile::decodeName(caller->pw_dir),
                              PathMap::ToNative(program)};
    try {
        ProgramLauncher::StartDetached(u"setpriv"_s, call + arguments);
        return true;
    } catch (const EProgramStartError &) {
        return false;
    }
}

bool ShellExecuteVerb(const QString &file, const QString &verb, const QStringList &arguments, const QString &directory)
{
    const QString path = PathMap::ToNative(file);
    try {
        if (verb == "runas"_L1)
            return StartAsAdmin(path, arguments, directory);
        if (verb == "print"_L1)
            return ProgramLauncher::Run(u"lp"_s, {path}).exitCode == 0;
        if (!verb.isEmpty() && verb != "open"_L1)
            return false;
        // Documents and addresses go on to OpenDocument, without the arguments. Its CVException
        // for a refused kind passes through, since only EProgramStartError becomes false here.
        if (!IsProgram(path))
            return ProgramLauncher::OpenDocument(file);
        ProgramLauncher::StartDetached(path, arguments, directory);
        return true;
    } catch (const EProgramStartError &) {
        return false;
    }
}
