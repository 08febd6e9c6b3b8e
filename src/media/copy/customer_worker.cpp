#include "media/copy/customer_worker.h"

#include "base/logged_run.h"
#include "base/number_date_text.h"
#include "base/text_files.h"
#include "base/translation.h"
#include "catalog/customer_structure.h"
#include "catalog/module_hierarchy.h"
#include "config/program_settings.h"

TBrannokCopyDBWorker::TBrannokCopyDBWorker(const QString &runName, const CopySettings &settings,
                                           const CopySelection &selection, RunReport &report)
    : TVakCopyDBWorker(settings, selection, report), m_runName(runName),
      m_isUnicodeLog(settings.source.GetConfig().IsUnicodeLogFile())
{
    const QString key = u"Plugin\\BrannokStart\\CmdLineLogFile"_s;
    TVakConfig &config = settings.source.GetConfig();
    if (config.ReadBoolAttribute(key, u"Active"_s, false))
        m_logFile = config.ReadFileName(key);
    if (const QString problem = m_logFile.isEmpty() ? QString() : FindLogProblem({.fileName = m_logFile});
        !problem.isEmpty()) {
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
    if (m_records.GetSettings().data && !m_selection.nodes.isEmpty() && !m_records.IsCancelled())
        ReportMissing();
}

// What the author sees and the receivers will not.
void TBrannokCopyDBWorker::ReportMissing()
{
    TVakDbs &source = m_records.GetSource();
    RunReport &report = m_records.GetReport();
    const QList<VersionedKey> opened = ReadStructureMachines(source);
    QSet<VersionedKey> machines(opened.begin(), opened.end());
    QStringList unreachable;
    for (const VersionedKey &machine :
         ReadMachines(source, ReadEngineListTyps(source.GetConfig(), BrannokStructureKey))) {
        if (!machines.contains(machine))
            unreachable << TrimText(machine.number + u' ' + machine.version);
        machines.insert(machine);
    }
    WarnOfNames(report, TranslateText(u"!!Zu diesen Maschinen führt die Navigationsstruktur nicht:"_s), unreachable);
    const auto isCopied = [this](const VersionedKey &assembly) { return m_assemblies.IsCopied(assembly); };
    if (m_records.GetSettings().documents && source.GetConfig().Read(Settings::withDocuments)) {
        const QString text = u"!!Zu diesen Kapiteln der Dokumentation führen die gewählten Knoten nicht:"_s;
        WarnOfNames(report, TranslateText(text), m_chapters.FindMissing(machines, isCopied));
    }
    WarnOfClosedRows(source, report, isCopied);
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
