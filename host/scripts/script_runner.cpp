/*
 * Reads script lines as they arrive, runs one whenever the event loop has nothing left to do, and
 * prints its answer. ReadInput collects bytes, IsReady decides whether a step may follow, and Step
 * takes one line to Run and on to Answer or Fail. Modal windows start event loops inside a
 * command, so Step can be entered again while an outer call still waits; m_running keeps one entry
 * for each such call. A pause set by WaitFor holds everything back until CheckPause ends it and
 * answers.
 */
#include "host/scripts/script_runner.h"

#include "base/program_launcher.h"

#include <QAbstractEventDispatcher>
#include <QSocketNotifier>
#include <QThread>

#include <cstdio>
#include <unistd.h>

QString ScriptRunner::Help() const
{
    // The widest name with its arguments sets the column, and two more spaces keep the help text
    // apart from it.
    qsizetype width = 0;
    for (const ScriptCommand &command : m_commands)
        width = std::max(width, command.name.size() + 1 + command.arguments.size());
    QString help;
    for (const ScriptCommand &command : m_commands)
        help += "  "_L1 + (command.name + u' ' + command.arguments).leftJustified(width + 2) + command.help + u'\n';
    return help;
}

void ScriptRunner::Start(const QString &fileName)
{
    m_file.setFileName(fileName);
    // Unbuffered, because ReadInput reads from the handle itself and would miss bytes that QFile
    // had already taken.
    const bool open = fileName == "-"_L1 ? m_file.open(stdin, QIODevice::ReadOnly | QIODevice::Unbuffered)
                                         : m_file.open(QIODevice::ReadOnly | QIODevice::Unbuffered);
    if (!open)
        throw EFOpenError(fileName);
    m_input = std::make_unique<QSocketNotifier>(m_file.handle(), QSocketNotifier::Read);
    connect(m_input.get(), &QSocketNotifier::activated, this, &ScriptRunner::ReadInput);

    m_step.setSingleShot(true);
    connect(&m_step, &QTimer::timeout, this, &ScriptRunner::Step);
    m_pauseCheck.setInterval(10);
    connect(&m_pauseCheck, &QTimer::timeout, this, &ScriptRunner::CheckPause);
    // The event loop waits once everything else is done; code that only lets events through never does.
    const auto *dispatcher = QAbstractEventDispatcher::instance();
    connect(dispatcher, &QAbstractEventDispatcher::awake, &m_step, &QTimer::stop);
    // The timer with no delay keeps the loop from sleeping and calls Step instead. It is stopped
    // on waking, so a step asked for earlier does not run while there is other work.
    connect(dispatcher, &QAbstractEventDispatcher::aboutToBlock, this, [this] {
        if (IsReady())
            m_step.start(0);
    });
}

void ScriptRunner::ReadInput()
{
    char block[4096];
    const ssize_t size = read(m_file.handle(), block, sizeof block);
    if (size > 0) {
        m_unread.append(block, size);
    } else {
        // At the end of a file the notifier would go on firing. A read error is treated as the
        // end, too.
        m_input->setEnabled(false);
        m_atEnd = true;
    }
}

bool ScriptRunner::IsReady() const
{
    if (m_pause || m_ended)
        return false;
    // A command started at loop level 1 is still busy while the level is 1. Once a modal window
    // raises it to 2, the script may go on.
    if (!m_running.empty()) {
        // A command that still runs is ready only when it has started an event loop of its own, as modal windows do.
        if (QThread::currentThread()->loopLevel() <= m_running.back().loopLevel)
            return false;
        if (!m_running.back().answered)
            return true;
    }
    // An unfinished line waits for its line break, unless the input is over.
    return m_atEnd || m_unread.contains('\n');
}

void ScriptRunner::Step()
{
    // The command has opened a window that now waits, so it is answered here although Run has not
    // returned. The next line is left to another step.
    if (!m_running.empty() && !m_running.back().answered) {
        m_running.back().answered = true;
        Answer({});
        return;
    }
    // No line break means the input is over: a rest is run as the last line, and if there is none
    // the program ends.
    const qsizetype end = m_unread.indexOf('\n');
    const QString line = QString::fromUtf8(end < 0 ? m_unread : m_unread.left(end)).trimmed();
    m_unread = end < 0 ? QByteArray() : m_unread.mid(end + 1);
    if (end < 0 && line.isEmpty()) {
        m_ended = true;
        QCoreApplication::exit(0);
        return;
    }
    if (line.isEmpty() || line.startsWith(u'#'))
        return;

    // Entered before Run, which may come back to Step through a nested loop. Inner calls remove
    // their own entries before this one continues, so back() is this command again.
    m_running.push_back({QThread::currentThread()->loopLevel()});
    QStringList answer;
    QString failure;
    try {
        answer = Run(line);
    } catch (const std::exception &e) {
        failure = GetExceptionTextW(e);
    }
    const bool answered = m_running.back().answered;
    m_running.pop_back();
    // A failure counts even after "ok" was printed for the opened window. With a pause the answer
    // is left to CheckPause.
    if (!failure.isEmpty())
        Fail(failure);
    else if (!answered && !m_pause)
        Answer(answer);
}

QStringList ScriptRunner::Run(const QString &line)
{
    QStringList arguments = ProgramLauncher::SplitArguments(line);
    const QString name = arguments.takeFirst();
    const auto command = std::find_if(m_commands.cbegin(), m_commands.cend(),
                                      [&](const ScriptCommand &known) { return known.name == name; });
    if (command == m_commands.cend())
        throw CVException(u"there is no command \"%1\""_s.arg(name));
    // "FILE PICTURE WIDTH HEIGHT [worker]" needs four arguments and allows five; "KIND FOLDER
    // [NODE...]" needs two and has no upper limit.
    const QStringList expected = command->arguments.split(u' ', Qt::SkipEmptyParts);
    const auto needed = std::count_if(expected.cbegin(), expected.cend(),
                                      [](const QString &argument) { return !argument.startsWith(u'['); });
    const bool anyNumber = command->arguments.contains("..."_L1);
    if (arguments.size() < needed || (!anyNumber && arguments.size() > expected.size()))
        throw CVException(u"use: %1 %2"_s.arg(name, command->arguments));
    return command->run(arguments);
}

void ScriptRunner::WaitFor(std::function<bool()> condition, int limitMs, const QString &failure)
{
    // There is one pause at a time, and a new one replaces it. Step sees it after the command
    // returns and prints no answer.
    m_pause = Pause{std::move(condition), QDeadlineTimer(limitMs), failure};
    m_pauseCheck.start();
}

void ScriptRunner::CheckPause()
{
    if (!m_pause)
        return;
    // The condition is tested before the limit, so it still counts when it is met at the last
    // check.
    const bool met = m_pause->condition();
    if (!met && !m_pause->limit.hasExpired())
        return;
    m_pauseCheck.stop();
    const QString failure = met ? QString() : m_pause->failure;
    m_pause.reset();
    if (failure.isEmpty())
        Answer({});
    else
        Fail(failure);
}

void ScriptRunner::Answer(const QStringList &lines)
{
    for (const QString &line : lines)
        printf("%s\n", qUtf8Printable(line));
    puts("ok");
    // Output to a pipe is buffered, and whoever waits for "ok" would not get it without this.
    fflush(stdout);
}

void ScriptRunner::Fail(const QString &message)
{
    // Only the first failure is reported. m_ended also keeps IsReady from letting another line
    // run.
    if (m_ended)
        return;
    printf("error: %s\n", qUtf8Printable(message));
    fflush(stdout);
    m_ended = true;
    QCoreApplication::exit(1);
}
