#pragma once

#include "base/exceptions.h"
#include "base/run_report.h"

#include <QFile>
#include <QPointer>
#include <QTimer>

// One command of a script. A failure is raised as CVException.
struct ScriptCommand {
    QString name;
    // As the help shows them. Those in brackets can be left out, "..." stands for any number more.
    QString arguments;
    QString help;
    // Returns the lines of the answer.
    std::function<QStringList(const QStringList &arguments)> run;
};

// For commands that answer with the messages of a run.
class ScriptReport : public RunReport
{
public:
    QStringList messages;

protected:
    void ShowMessage(const QString &text, TMessageLogType, bool) override { messages << text; }
};

// Runs the program from a file or from standard input, a command a line, and answers on standard output: the lines that
// were asked for, then "ok". The first failure answers "error: ..." and ends the program with exit code 1.
//
// A line runs when the program waits for input. A command that opens a modal window is answered as soon as that window
// waits, and the next lines act on it; a command that keeps the program busy, with or without showing progress, holds
// the next line back.
class ScriptRunner : public QObject
{
public:
    void AddCommands(const QList<ScriptCommand> &commands) { m_commands += commands; }
    QString Help() const;

    // "-" is standard input. Ends the program after the last line.
    void Start(const QString &fileName);

    // For commands: holds answer and next line back until the condition is met. Fails with the message when the limit
    // has passed first; without a message the time is simply over.
    void WaitFor(std::function<bool()> condition, int limitMs, const QString &failure = {});

private:
    struct Running {
        int loopLevel;
        bool answered = false;
    };
    struct Pause {
        std::function<bool()> condition;
        QDeadlineTimer limit;
        QString failure;
    };

    void ReadInput();
    void CheckPause();
    bool IsReady() const;
    void Step();
    QStringList Run(const QString &line);
    void Answer(const QStringList &lines);
    void Fail(const QString &message);

    QList<ScriptCommand> m_commands;
    QFile m_file;
    std::unique_ptr<QSocketNotifier> m_input;
    QByteArray m_unread;
    bool m_atEnd = false;
    bool m_ended = false;
    QTimer m_step;
    QTimer m_pauseCheck;
    std::optional<Pause> m_pause;
    std::vector<Running> m_running; // the innermost one last
};
