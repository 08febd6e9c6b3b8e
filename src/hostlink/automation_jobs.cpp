/*
 * Describes the jobs of a batch in a table and prepares the texts that a caller hands over for
 * them. The table tells which texts name files and which one names the log; ExpandFileNames and
 * JobLog rely on that. A JobLog has to be made before its job runs, because the constructor clears
 * away the old log, and Complete belongs after the job, as it looks at what the job has written.
 */
#include "hostlink/automation_jobs.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/shared_file.h"
#include "base/text_files.h"
#include "base/translation.h"

namespace
{
// The last two values must fit the order of the texts: GenerateStruct has its log in the fourth,
// so logFile is 3 and "0001" has its 1 there.
constexpr AutomationJob jobs[] = {
    {JobKind::ImportProducts, "ImportProductStruture", "HIERARCHY TEXTS LOG",
     "import the products of the viewer's start page", 2, "111"},
    {JobKind::ImportDocumentation, "ImportDocumentation", "USES SERVICE-INFOS LOG",
     "import the documentation of machines", 2, "111"},
    {JobKind::MakeStructure, "GenerateStruct", "WITH-DOCUMENTATION ASSEMBLY VERSION LOG",
     "make the navigation structure of an assembly, 0 for the whole catalogue", 3, "0001"},
    {JobKind::MakeMedium, "ExportCDByStruct", "FOLDER NODES VERSIONS WITHOUT-PRICES IDENTIFIER LOG", "make a medium", 5,
     "100001"},
    {JobKind::MakeUpdate, "CreateUpdate", "REFERENCE NODES VERSIONS UPDATE-FOLDER LOG",
     "make an update for those who have a medium", 4, "10011"},
    {JobKind::UpdateReference, "ImportUpdateRefCD", "UPDATE-FOLDER REFERENCE LOG",
     "install the updates on the kept copy of a medium", 2, "111"},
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
    // The longest name, ImportProductStruture, has 21 characters, so the texts line up in a
    // column.
    for (const AutomationJob &job : jobs)
        text += u"  %1 %2\n      %3\n"_s.arg(QString::fromLatin1(job.name).leftJustified(21),
                                             QString::fromLatin1(job.texts), QString::fromLatin1(job.purpose));
    return text +
           u"  Texts that are not needed are \"\". WITH-... and WITHOUT-... are 1 or 0. NODES of the navigation\n"
           "  structure, and their VERSIONS, have tabs between them. Several files are written as <a.xls|b.csv>.\n"
           "  REFERENCE is the project file of the kept copy of a medium.\n"_s;
}

QStringList ExpandFileNames(const AutomationJob &job, QStringList texts)
{
    const auto expand = [](const QString &name) {
        // These stay as they are; others start from the current folder, so "a.xls" in /work
        // becomes /work/a.xls.
        const bool isWhole = name.isEmpty() || name.startsWith(u'%') || IsFullPathName(PathMap::FromNative(name));
        return isWhole ? name : QDir::cleanPath(QFileInfo(name).absoluteFilePath());
    };
    const QByteArrayView places = job.fileNames;
    // Texts beyond the end of fileNames are left alone, and so are places for which the caller
    // gave no text.
    for (qsizetype i = 0; i < std::min(texts.size(), places.size()); ++i) {
        QString &text = texts[i];
        if (places[i] != '1')
            continue;
        if (!text.startsWith(u'<') || !text.endsWith(u'>')) {
            text = expand(text);
            continue;
        }
        // From <a.xls|b.csv> come two names, which are expanded one by one and put between the
        // brackets again.
        QStringList files = text.sliced(1, text.size() - 2).split(u'|');
        std::ranges::transform(files, files.begin(), expand);
        text = u'<' + files.join(u'|') + u'>';
    }
    if (job.logFile < texts.size())
        texts[job.logFile] = FollowOwnLinks(texts[job.logFile]);
    return texts;
}

JobLog::JobLog(const AutomationJob &job, const QStringList &texts)
    : m_fileName(PathMap::FromNative(ExpandFileNames(job, texts).value(job.logFile)))
{
    const QString path = PathMap::ToNative(m_fileName);
    // Where the folder does not allow removing the file, it is emptied instead, since Complete
    // takes an empty log for one that was not written.
    if (QFileInfo(path).isFile() && FindOwnOutput(path) < 0 && !QFile::remove(path)) // in a folder of others
        QFile::resize(path, 0);
}

void JobLog::Complete(QStringList messages) const
{
    if (m_fileName.isEmpty())
        return;
    const QFileInfo log(PathMap::ToNative(m_fileName));
    // What exists but is no regular file, such as a pipe, has no size that tells anything and
    // counts as written.
    const bool isWritten = log.exists() && (!log.isFile() || log.size() > 0);
    if (!isWritten && messages.isEmpty())
        messages << TranslateText(u"!!Es gab nichts zu tun."_s);
    // Lines would damage that of an import of updates.
    if (messages.isEmpty() || (log.isFile() && IsXmlFile(m_fileName)))
        return;
    TUnicodeFileWriter file;
    file.OpenFile(m_fileName, true);
    for (const QString &message : std::as_const(messages))
        file.WriteLine(message);
    file.CloseFile();
}
