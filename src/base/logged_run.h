#pragma once

#include "base/run_report.h"
#include "base/text_files.h"

#include <optional>

// Whether a text says that a disk is full, in our words or in those of the system or of Java.
bool TellsOfFullDisk(const QString &text);

// What a failure says to people. Where Java explains it in brackets, its words are left out: CVJNIFail.log has them.
QString WithoutJavaDetails(const QString &text);

struct RunLog {
    QString fileName;        // written anew with the first message; empty: none
    bool isUnicode = false;  // UTF-16, else UTF-8
    bool marksLines = false; // "[E] " before errors and "[W] " before warnings
    bool isOfJob = false;    // named by who calls the job, who may replace any file
};

// Why this cannot be written; empty when it can. A catalogue can be a stranger's, so the log that its settings name
// replaces only logs, and becomes nothing that other programs read.
QString FindLogProblem(const RunLog &log, const QString &extension = QStringLiteral("log"));

// Stands before the report of a run: counts errors and warnings, and writes all messages to a log file as well.
class LoggedRun : public RunReport
{
public:
    // The report must live as long. Time stamps follow highlighted lines.
    LoggedRun(RunReport &report, const RunLog &log, bool timeStamps);

    // For the next run with the same log.
    void Restart();

    // Between lines of stars.
    void LogFramed(const QString &text, TMessageLogType type = mlNormal);
    void LogWarnings(QStringList &warnings); // takes them

    int GetErrorCount() const { return m_errors; }
    int GetWarningCount() const { return m_warnings; }
    bool WasDiskFull() const { return m_wasDiskFull; } // as one of the messages said

protected:
    void ShowPosition(const QString &text, qint64 position, qint64 max) override;
    void ShowMessage(const QString &text, TMessageLogType type, bool highlight) override;

private:
    void WriteToLogFile(const QString &line);

    RunReport &m_report;
    RunLog m_log; // its name is empty after a failure
    const bool m_timeStamps;
    std::optional<TUnicodeFileWriter> m_logFile;
    int m_errors = 0;
    int m_warnings = 0;
    bool m_wasDiskFull = false;
};
