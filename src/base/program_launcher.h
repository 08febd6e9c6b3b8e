#pragma once

#include "base/exceptions_streams.h"

// Starts other programs, always with a list of arguments and never through a shell. Programs and folders have the stored
// or the native form; arguments are passed on as they are.
namespace ProgramLauncher
{
struct Result {
    int exitCode = 0;
    bool aborted = false; // stopped because the caller asked for it or the limit passed
    QByteArray output;    // what the program wrote, both channels, at most the last megabyte
};

// Starts the program and leaves it running. Raises CVException when it cannot be started. Returns the process id.
qint64 StartDetached(const QString &program, const QStringList &arguments, const QString &workDir = {});

// Runs the program to its end while windows stay alive. abort is asked about every 20 ms; limitMs -1: no limit. Raises
// CVException when the program cannot be started.
Result Run(const QString &program, const QStringList &arguments, const QString &workDir = {},
           const std::function<bool()> &abort = {}, int limitMs = -1);

// Splits one text of parameters as programs expect it: blanks separate, double quotes hold together, \" is a quote.
QStringList SplitArguments(const QString &parameters);

// Opens a document, folder or address with the program that the user's system has for it; false when there is none.
bool OpenDocument(const QString &fileOrUrl);
} // namespace ProgramLauncher
