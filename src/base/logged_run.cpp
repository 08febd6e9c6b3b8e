/*
 * Passes the messages of a run to another report, counts errors and warnings, and copies the lines
 * to a log file. Each message comes through ShowMessage, which gives the finished line first to
 * the report and then to WriteToLogFile. That opens the file with the first line, and a failure
 * there becomes a warning and ends only the logging.
 */
#include "base/logged_run.h"

#include "base/exceptions.h"
#include "base/file_system.h"
#include "base/java_bridge.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/translation.h"

QString FindLogProblem(const RunLog &log, const QString &extension)
{
    const QString type = QFileInfo(PathMap::FollowLinks(log.fileName)).suffix();
    const bool isLog = log.isOfJob || SameTextNoCase(type, extension);
    // Lines are written in place, so one's own can lie in a folder of somebody else.
    const QFileInfo present(PathMap::ToNative(log.fileName));
    // An existing writable file that is not XML is accepted at once; otherwise CanWriteFile
    // decides.
    const bool isOwn = present.isFile() && present.isWritable() && !IsXmlFile(log.fileName);
    if (isLog && (isOwn || CanWriteFile(log.fileName)))
        return {};
    return (isLog ? TranslateWideText(u"!!Logdatei kann nicht erstellt werden"_s)
                  : TranslateWideText(u"!!Der Name einer Logdatei muss hier mit .%1 enden"_s).arg(extension)) +
           u": "_s + PathMap::ToNative(log.fileName);
}

bool TellsOfFullDisk(const QString &text)
{
    return text.contains(SystemErrorText(ENOSPC)) || text.contains(SystemErrorText(EDQUOT)) ||
           text.contains(qt_error_string(ENOSPC)) || text.contains("No space left on device"_L1);
}

QString WithoutJavaDetails(const QString &text)
{
    // Without the mark indexOf gives -1, and left(-1) returns the whole text.
    return text.left(text.indexOf("\r\n("_L1 + JavaFailureMark));
}

LoggedRun::LoggedRun(RunReport &report, const RunLog &log, bool timeStamps)
    : m_report(report), m_log(log), m_timeStamps(timeStamps)
{
}

void LoggedRun::Restart()
{
    // The log file stays open, so the next run's lines follow the last one's. After a failed write
    // the log stays off.
    RunReport::Restart();
    m_errors = m_warnings = 0;
    m_wasDiskFull = false;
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
    // Emptied before the first message goes out, so no warning can be reported twice.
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
    // Tests the full text, since the words about the disk may stand in the Java part that is cut
    // off next.
    m_wasDiskFull = m_wasDiskFull || TellsOfFullDisk(text);
    const QString reason = WithoutJavaDetails(text);
    QString line = highlight && m_timeStamps ? AppendTimeStamp(reason) : reason;
    if (m_log.marksLines && type == mlError)
        line.prepend("[E] "_L1);
    else if (m_log.marksLines && type == mlWarning)
        line.prepend("[W] "_L1);
    m_report.Message(line, type, highlight);
    WriteToLogFile(line);
}

// The run matters more than its log.
void LoggedRun::WriteToLogFile(const QString &line)
{
    if (m_log.fileName.isEmpty())
        return;
    try {
        if (!m_logFile) {
            if (const QString problem = m_log.isOfJob ? QString() : FindLogProblem(m_log); !problem.isEmpty())
                throw CVException(problem);
            m_logFile.emplace(m_log.fileName, m_log.isUnicode ? ekUtf16Le : ekUtf8Bom);
        }
        m_logFile->WriteLine(line);
        m_logFile->Flush();
    } catch (const std::exception &e) {
        // Must come before the warning, which returns to this method through ShowMessage: with the
        // name still set, a lasting failure would recurse without end.
        m_log.fileName.clear();
        Message(GetExceptionTextW(e), mlWarning);
    }
}
