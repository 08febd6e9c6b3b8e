#include "hostlink/automation_jobs.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/text_files.h"
#include "base/translation.h"

namespace
{
constexpr AutomationJob jobs[] = {
    {"ImportProductStruture", "HIERARCHY TEXTS LOG", "import the products of the viewer's start page", 2},
    {"ImportDocumentation", "USES SERVICE-INFOS LOG", "import the documentation of machines", 2},
    {"GenerateStruct", "WITH-DOCUMENTATION ASSEMBLY VERSION LOG", "make the navigation structure", 3},
    {"ExportCDByStruct", "FOLDER NODES VERSIONS WITHOUT-PRICES IDENTIFIER LOG", "make a medium", 5},
    {"CreateUpdate", "REFERENCE NODES VERSIONS UPDATE-FOLDER LOG", "make an update for those who have a medium", 4},
    {"ImportUpdateRefCD", "UPDATE-FOLDER REFERENCE LOG", "install the updates on the kept copy of a medium", 2},
};
} // namespace

std::span<const AutomationJob> AutomationJobs()
{
    return jobs;
}

const AutomationJob *FindAutomationJob(const QByteArray &name)
{
    const auto *job = std::ranges::find_if(jobs, [&](const AutomationJob &known) { return name == known.name; });
    return job == std::end(jobs) ? nullptr : job;
}

QString DescribeAutomationJobs()
{
    QString text;
    for (const AutomationJob &job : jobs)
        text += u"  %1 %2\n      %3\n"_s.arg(QString::fromLatin1(job.name).leftJustified(21),
                                             QString::fromLatin1(job.texts), QString::fromLatin1(job.purpose));
    return text +
           u"  Texts that are not needed are \"\". WITH-... and WITHOUT-... are 1 or 0. NODES of the navigation\n"
           "  structure, and their VERSIONS, have tabs between them. Several files are written as <a.xls|b.csv>.\n"
           "  REFERENCE is the project file of the kept copy of a medium.\n"_s;
}

JobLog::JobLog(const AutomationJob &job, const QStringList &texts)
    : m_fileName(PathMap::FromNative(texts.value(job.logFile)))
{
    if (!m_fileName.isEmpty())
        DeleteFileQuiet(m_fileName);
}

void JobLog::Complete(QStringList messages) const
{
    if (m_fileName.isEmpty())
        return;
    const bool isWritten = IsExistingFile(m_fileName);
    if (!isWritten && messages.isEmpty())
        messages << TranslateText(u"!!Es gab nichts zu tun."_s);
    if (messages.isEmpty() || (isWritten && IsXmlFile(m_fileName))) // lines would damage that of an import of updates
        return;
    TUnicodeFileWriter log;
    log.OpenFile(m_fileName, true);
    for (const QString &message : std::as_const(messages))
        log.WriteLine(message);
    log.CloseFile();
}
