#include "base/logged_run.h"

#include "base/number_date_text.h"

LoggedRun::LoggedRun(RunReport &report, const RunLog &log, bool timeStamps)
    : m_report(report), m_marksLines(log.marksLines), m_timeStamps(timeStamps)
{
    if (log.fileName.isEmpty())
        return;
    m_logFile.emplace();
    m_logFile->SetEncodingKind(log.isUnicode ? ekUtf16Le : ekUtf8Bom);
    WriteToLogFile([&] { m_logFile->OpenFile(log.fileName); });
}

void LoggedRun::Restart()
{
    RunReport::Restart();
    m_errors = m_warnings = 0;
}

void LoggedRun::LogFramed(const QString &text, TMessageLogType type)
{
    const QString stars(54, u'*');
    Message(stars);
    Message(text, type, true);
    Message(stars);
}

void LoggedRun::LogWarnings(QStringList &warnings)
{
    for (const QString &warning : std::exchange(warnings, {}))
        Message(warning, mlWarning);
}

void LoggedRun::ShowPosition(const QString &, qint64, qint64)
{
    ShowIn(m_report);
}

void LoggedRun::ShowMessage(const QString &text, TMessageLogType type, bool highlight)
{
    m_errors += type == mlError;
    m_warnings += type == mlWarning;
    QString line = highlight && m_timeStamps ? AppendTimeStamp(text) : text;
    if (m_marksLines && type == mlError)
        line.prepend("[E] "_L1);
    else if (m_marksLines && type == mlWarning)
        line.prepend("[W] "_L1);
    m_report.Message(line, type, highlight);
    WriteToLogFile([&] {
        m_logFile->WriteLine(line);
        m_logFile->Flush();
    });
}

// The run matters more than its log.
void LoggedRun::WriteToLogFile(const std::function<void()> &write)
{
    try {
        if (m_logFile)
            write();
    } catch (const std::exception &e) {
        m_logFile.reset();
        Message(GetExceptionTextW(e), mlWarning);
    }
}
