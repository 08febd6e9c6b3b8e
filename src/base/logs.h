#pragma once

#include "base/exceptions.h"
#include "base/run_report.h"

// Appends lines to a rolling set of time-stamped files in one folder: a file that has reached its limit is followed by
// a new one, and only the newest files stay. No file is open between two lines, so several programs can share the
// folder.
class TVakLog
{
public:
    TVakLog();

    QString Prefix = u"Log"_s; // the file names begin with it
    QString Directory;         // "Log" beside the program
    int MaxSizeKB = 500;       // -1: no limit
    int MaxFiles = 10;         // -1: all stay
    QString LinePrefix;        // in front of every formatted line
    bool IsOptional = false;   // what cannot be written is left out without a word

    // Raises CVException when the line could not be written. In a folder that cannot be written nothing happens; that
    // is reported once.
    void WriteLine(const QString &line);
    // The text with its time and kind; an empty text and "----------" stay as they are.
    QString FormatLine(const QString &text, TMessageLogType kind, bool withTime) const;
    // The usual case: a formatted line with its time.
    void Write(const QString &text, TMessageLogType kind = mlNormal) { WriteLine(FormatLine(text, kind, true)); }

    bool CheckLogDirectory();
    bool DeleteOldFiles(); // true when every deletion worked
    QStringList ListLogFiles() const;
    QString GetNewestLogFile() const; // empty when there is none
    bool IsLogFileFull(const QString &fileName) const;
    QString GetFileMask() const { return Prefix + u"_*.log"_s; }
    const QString &CurrentFile() const { return m_currentFile; }

private:
    QString m_currentFile;
    bool m_warned = false;
};

// For a run whose messages go to a log.
class LogReport : public RunReport
{
public:
    explicit LogReport(TVakLog &log) : m_log(log) {}

protected:
    void ShowMessage(const QString &text, TMessageLogType type, bool) override { m_log.Write(text, type); }

private:
    TVakLog &m_log;
};

// Writes a failure that no code has handled, with the place where it arose, to "QVDFail.log" in the user's documents
// folder, and shows it. Called where calls of the host enter the library, and where a program catches what is left. In
// the library it is active only when a file named like the library with the extension ".map" lies beside it. Returns
// whether the failure was shown. Never raises.
bool LogAndShowException(const std::exception &e);
// For the last catch, above which nobody handles an exception: logs it where that is switched on and shows it always.
void ReportUnhandled(const std::exception &e);

// Trace hook at start, end and error points; it has no effect.
inline void DebugOutput(const QString &) {}
