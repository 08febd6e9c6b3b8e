/*
 * Runs a built program as a child process, feeds it a script on standard input and returns its
 * exit code with what it wrote to standard output. The public functions only choose the arguments
 * and the program; Run does the work. Answers is the strict one, which turns any exit code but 0
 * into an exception.
 */
#include "host/run_program.h"

#include <QProcess>
#include <QTemporaryDir>

static ProgramRun Run(const QStringList &arguments, const QString &input, const QString &dataFolder,
                      const QString &name = u"cataloghost"_s)
{
    // Made at the first call and deleted when the test process ends. Runs without a folder of
    // their own therefore see what earlier ones have left.
    static const QTemporaryDir sharedFolder;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(u"XDG_DATA_HOME"_s, dataFolder.isEmpty() ? sharedFolder.path() : dataFolder);
    QProcess program;
    program.setProcessEnvironment(environment);
    // Errors appear among the messages of the test itself, so that the output read below holds
    // answers only.
    program.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    program.start(QStringLiteral(BUILD_DIR "/bin/") + name, arguments);
    program.write(input.toUtf8());
    // The end of the input tells the program that no more commands follow. What was written is
    // still in a buffer and is sent while waitForFinished runs.
    program.closeWriteChannel();
    constexpr int limitMs = 300'000; // other work can slow the computer down
    // A crash and a timeout both give -1, together with the output so far. After a timeout, the
    // destructor of QProcess kills the program.
    const bool ended = program.waitForFinished(limitMs) && program.exitStatus() == QProcess::NormalExit;
    return {ended ? program.exitCode() : -1, QString::fromUtf8(program.readAllStandardOutput())};
}

ProgramRun RunProgram(const QStringList &arguments, const QString &script, const QString &dataFolder)
{
    return Run(arguments + QStringList{u"--script"_s, u"-"_s}, script, dataFolder);
}

ProgramRun RunFormSamples(const QString &script)
{
    return Run({u"--script"_s, u"-"_s}, script, {}, u"form_samples"_s);
}

ProgramRun RunJob(const QStringList &job, const QString &dataFolder)
{
    return Run(QStringList(u"--job"_s) + job, {}, dataFolder);
}

QStringList Answers(const QStringList &arguments, const QString &script, const QString &dataFolder)
{
    const ProgramRun run = RunProgram(arguments, script, dataFolder);
    if (run.exitCode != 0) // ends the test, which would look for answers that are not there
        throw std::runtime_error(qPrintable(u"%1: %2"_s.arg(run.exitCode).arg(run.output)));
    QStringList lines = run.output.split(u'\n', Qt::SkipEmptyParts);
    // Only lines that are exactly "ok" go. Empty lines have been skipped above, so an empty value
    // leaves no line that could be counted.
    lines.removeAll(u"ok"_s);
    return lines;
}
