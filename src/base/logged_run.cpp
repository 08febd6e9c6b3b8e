#include "base/logged_run.h"

#include "base/exceptions.h"
#include "base/file_system.h"
#include "base/file_types.h"
#include "base/java_bridge.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/translation.h"

// Also for a link that leads to one.
static bool IsLogOrFree(const QString &fileName)
{
    const QFileInfo file(PathMap::ToNative(fileName));
    return (!file.exists() && !file.isSymbolicLink()) ||
           IsExtInList(QFileInfo(file.canonicalFilePath()).suffix(), {"log"_L1, "txt"_L1, "xml"_L1});
}

static QString ExplainOtherFile(const QString &fileName)
{
    return TranslateWideText(
               u"!!Diese Datei gibt es schon, und ihr Name endet nicht mit .log, .txt oder .xml. Sie wird "
               "nicht durch eine Logdatei ersetzt:"_s) +
           u' ' + PathMap::ToNative(fileName);
}

QString FindLogProblem(const QString &fileName)
{
    if (!IsLogOrFree(fileName))
        return ExplainOtherFile(fileName);
    return CanWriteFile(fileName) ? QString() : TranslateWideText(u"!!Logdatei kann nicht erstellt werden"_s);
}

bool TellsOfFullDisk(const QString &text)
{
    return text.contains(SystemErrorText(ENOSPC)) || text.contains(SystemErrorText(EDQUOT)) ||
           text.contains(qt_error_string(ENOSPC)) || text.contains("No space left on device"_L1);
}

QString WithoutJavaDetails(const QString &text)
{
    return text.left(text.indexOf("\r\n("_L1 + JavaFailureMark));
}

LoggedRun::LoggedRun(RunReport &report, const RunLog &log, bool timeStamps)
    : m_report(report), m_marksLines(log.marksLines), m_timeStamps(timeStamps)
{
    if (log.fileName.isEmpty())
        return;
    if (!log.isOfJob && !IsLogOrFree(log.fileName)) {
        Message(ExplainOtherFile(log.fileName), mlWarning);
        return;
    }
    m_logFile.emplace();
    m_logFile->SetEncodingKind(log.isUnicode ? ekUtf16Le : ekUtf8Bom);
    WriteToLogFile([&] { m_logFile->OpenFile(log.fileName); });
}

void LoggedRun::Restart()
{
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
    m_wasDiskFull = m_wasDiskFull || TellsOfFullDisk(text);
    const QString reason = WithoutJavaDetails(text);
    QString line = highlight && m_timeStamps ? AppendTimeStamp(reason) : reason;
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
