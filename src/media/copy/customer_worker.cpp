#include "media/copy/customer_worker.h"

#include "base/logged_run.h"
#include "base/number_date_text.h"
#include "base/text_files.h"
#include "base/translation.h"
#include "catalog/customer_structure.h"

TBrannokCopyDBWorker::TBrannokCopyDBWorker(const QString &runName, const CopySettings &settings,
                                           const CopySelection &selection, RunReport &report)
    : TVakCopyDBWorker(settings, selection, report), m_runName(runName),
      m_isUnicodeLog(settings.source.GetConfig().IsUnicodeLogFile())
{
    const QString key = u"Plugin\\BrannokStart\\CmdLineLogFile"_s;
    TVakConfig &config = settings.source.GetConfig();
    if (config.ReadBoolAttribute(key, u"Active"_s, false))
        m_logFile = config.ReadFileName(key);
    if (const QString problem = m_logFile.isEmpty() ? QString() : FindLogProblem(m_logFile); !problem.isEmpty()) {
        report.Message(problem, mlWarning);
        m_logFile.clear();
    }
    AppendCmdLineLog(u"Starte "_s + runName);
}

TBrannokCopyDBWorker::~TBrannokCopyDBWorker()
{
    AppendCmdLineLog(u"Beende "_s + m_runName);
}

void TBrannokCopyDBWorker::AfterCopy()
{
    m_structure.CopyStructureNode({u"DOKU"_s});
    if (m_selection.nodes.isEmpty())
        return;
    const QStringList machines = FindMachinesOutsideStructure(m_records.GetSource());
    if (!machines.isEmpty())
        m_records.GetReport().Message(
            TranslateWideText(u"!!Zu diesen Maschinen führt die Navigationsstruktur nicht:"_s) + u' ' +
                machines.join(", "_L1),
            mlWarning);
}

// A run does not fail for its log.
void TBrannokCopyDBWorker::AppendCmdLineLog(const QString &line)
{
    if (m_logFile.isEmpty())
        return;
    try {
        TUnicodeFileWriter file;
        file.SetEncodingKind(m_isUnicodeLog ? ekUtf16Le : ekAnsi);
        file.OpenFile(m_logFile, true);
        file.WriteLine(AppendTimeStamp(line));
        file.CloseFile();
    } catch (const std::exception &e) {
        qWarning("%s", qUtf8Printable(GetExceptionTextW(e)));
    }
}
