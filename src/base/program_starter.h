#pragma once

#include "base/program_launcher.h"

#include <QProcess>

enum TProcessOption {
    poNoteExit = 1, // watch the program until it ends
    poForceExit = 2 // the same, and close it when the starter stops or goes
};
Q_DECLARE_FLAGS(TProcessOptions, TProcessOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(TProcessOptions)

// Starts a program beside the user interface. All signals arrive from the event loop, never inside Start. Paths have
// the stored form. Setters do nothing while a program is being watched.
class TCVStartExtPrg : public QObject
{
    Q_OBJECT

public:
    // Exit codes of the starter's own, beside those of programs, which are below 256.
    enum ExitCode : quint32 {
        FileNotFound = 2,
        StillRunning = 259,
        ForceExitEnded = 50001, // with poForceExit: the program has ended by itself
        Terminated = 50002,     // the program was killed or has crashed
        StartFailed = 50003,
        AdminNeeded = 500050
    };

    explicit TCVStartExtPrg(QObject *parent = nullptr);
    ~TCVStartExtPrg() override;

    QString GetAppPathAndName() const;
    void SetAppPathAndName(const QString &value);
    // Folder and name of the same; the folder has no "\" at its end.
    QString GetAppPath() const { return m_appPath; }
    void SetAppPath(const QString &value);
    QString GetAppFilename() const { return m_appFilename; }
    void SetAppFilename(const QString &value);
    // The parameters. A text that holds several goes through ProgramLauncher::SplitArguments.
    QStringList GetCmdLine() const { return m_cmdLine; }
    void SetCmdLine(const QStringList &value);
    TProcessOptions GetWaitOptions() const { return m_waitOptions; }
    void SetWaitOptions(TProcessOptions value);
    QString StartPath; // the working folder; the program's own when empty
    bool NeedAdmin = false;

    bool IsAppReady() const { return m_appReady; } // the program was started
    bool IsActive() const { return m_process != nullptr; }

    // Stops what runs before.
    void Start();
    // No signal follows. The program goes on unless it is to be closed by force.
    void Stop();

Q_SIGNALS:
    void OnAppStarted();
    void OnProgress(); // about every 10 ms while a program is being watched
    // At the end of every run, also of a good one with code 0 and no text; at once, with StillRunning, for a program
    // that is not watched.
    void OnError(quint32 exitCode, const QString &errMsg);
    void OnAppFinished(quint32 exitCode); // the last signal of a run; 0 for a program that was not watched

private:
    void Queue(std::function<void()> signal);
    void Report(quint32 exitCode, const QString &errMsg, quint32 finishedCode);
    void HandleFinished();

    QString m_appPath;
    QString m_appFilename;
    QStringList m_cmdLine;
    TProcessOptions m_waitOptions;
    bool m_appReady = false;
    int m_run = 0; // what is queued for an earlier run is dropped
    std::unique_ptr<QProcess> m_process;
    QTimer m_progress;
};

// These raise CVException when the program cannot be started: errorFormat with the program and the system's error code,
// or the launcher's own text without one.
void StartProcess(const QString &program, const QStringList &arguments, const QString &workDir = {},
                  const QString &errorFormat = {});
// Returns the program's exit code; windows stay alive. onAbort is asked every 20 ms; true ends the program, and the
// result is TCVStartExtPrg::StillRunning.
int StartProcessAndWait(const QString &program, const QStringList &arguments, const std::function<bool()> &onAbort = {},
                        const QString &workDir = {}, const QString &errorFormat = {});

// Opens a document or address with the user's program for it, or starts a program. False when that is not possible.
bool ShellOpenFile(const QString &file, const QStringList &arguments = {}, const QString &directory = {});
// Verb: "open" or empty as above; "print" sends a document to the default printer; "runas" starts a program with
// administrator rights and returns when the user has confirmed or refused that.
bool ShellExecuteVerb(const QString &file, const QString &verb, const QStringList &arguments = {},
                      const QString &directory = {});
// The user who has confirmed administrator rights for this program; null when nobody has.
const struct passwd *FindCaller();
// Starts a program for that user, without these rights. Where there is none, it is the same as ShellOpenFile.
bool StartForCaller(const QString &program, const QStringList &arguments);
