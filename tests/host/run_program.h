#pragma once

struct ProgramRun {
    int exitCode = -1; // when it did not end by itself
    QString output;
};

// Starts the real program and gives it the script on standard input. The user's data lie in a folder that all runs
// share, unless another is given, so that the sample catalogue is made but once.
ProgramRun RunProgram(const QStringList &arguments, const QString &script, const QString &dataFolder = {});
// The same program with the command that opens its common forms.
ProgramRun RunFormSamples(const QString &script);
// Without a script: the name of a job of the authoring program, the catalogue and the texts.
ProgramRun RunJob(const QStringList &job, const QString &dataFolder = {});
// The answers, a line each, without "ok". A run that does not end well fails the test.
QStringList Answers(const QStringList &arguments, const QString &script, const QString &dataFolder = {});
