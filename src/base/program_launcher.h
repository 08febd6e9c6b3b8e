#pragma once

#include "base/exceptions.h"

class QProcess;

// A program that cannot be started.
class EProgramStartError : public CVException
{
public:
    // The system's error code.
    EProgramStartError(const QString &program, int errorCode);
    int ErrorCode() const { return m_errorCode; }

private:
    int m_errorCode;
};

// Starts other programs, always with a list of arguments and never through a shell. Programs and folders have the
// stored or the native form, a program without a folder is looked up on the search path; arguments are passed on as
// they are. What cannot be started raises EProgramStartError.
namespace ProgramLauncher
{
struct Result {
    int exitCode = 0;     // 128 and the signal's number for a program that has crashed or was killed
    bool aborted = false; // stopped, with all it had started, because the caller asked for it or the limit passed
    QByteArray output;    // what the program wrote, both channels, at most the last megabyte
};

// Starts the program and leaves it running. Returns the process id.
qint64 StartDetached(const QString &program, const QStringList &arguments, const QString &workDir = {});

// Runs the program to its end while windows stay alive. abort is asked about every 20 ms; limitMs -1: no limit.
Result Run(const QString &program, const QStringList &arguments, const QString &workDir = {},
           const std::function<bool()> &abort = {}, int limitMs = -1);

struct StartOptions {
    bool hasInput = false;            // the caller writes to its standard input
    bool endsWithThisProgram = false; // however that ends; only for the main thread
};
// The same for callers that watch the program themselves. They set its channels before.
void Start(QProcess &process, const QString &program, const QStringList &arguments, const QString &workDir = {},
           const StartOptions &options = {});
// Asks a program from Start, and all that it has started, to close and kills them after the time given.
void Close(QProcess &process, int waitMs);
// Leaves such a program running, also beyond the end of this one.
void Release(std::unique_ptr<QProcess> process);

// Splits one text of parameters as programs expect it: blanks separate, double quotes hold together, \" is a quote and
// \\" a "\" before the end of the quotes; any other "\" stands for itself.
QStringList SplitArguments(const QString &parameters);

// Opens a document, folder or address with the program that the user's system has for it; false for a missing file.
// When there is no such program, the user learns that later. The only way there for what a catalogue names: raises
// CVException for what can start programs, and asks the user about other kinds of files that are no usual documents.
bool OpenDocument(const QString &fileOrUrl);
} // namespace ProgramLauncher
