/*
 * Runs the long jobs by name and without a person. RunAutomationCommand finds the job, sets up the
 * unattended run and the log, and passes the texts with expanded file names to RunJob, which
 * chooses the function by the kind of job. Each function takes its parameters from the texts by
 * position. Failures arrive either as false or as an exception, which becomes a message; the
 * caller gets only true or false.
 */
#include "plugin/plugin.h"

#include "base/host_services.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "base/unattended_run.h"
#include "catalog/customer_structure.h"
#include "catalog/forms/structure_form.h"
#include "hostlink/automation_jobs.h"
#include "import/documentation_import.h"
#include "import/product_hierarchy_import.h"
#include "media/cd/media_creator.h"
#include "media/updates/forms/update_manager.h"
#include "media/updates/update_creator.h"

// The long jobs of the authoring program that it can also run without a person, as from a batch.

namespace
{
using Texts = QStringList; // six; what is not given is empty

std::unique_ptr<RunReport> ShowProgress(const QString &title)
{
    return UserInteraction::Current().StartProgress(TranslateText(title), true, false);
}

// Tells whether the import was stored, not whether it was free of errors; the numbers of errors
// and warnings reach the host in both cases. A log set in the stored order is replaced.
bool RunImportJob(ImportOrder &order, const QString &logFile)
{
    order.log = {.fileName = PathMap::FromNative(logFile), .isUnicode = true, .marksLines = true, .isOfJob = true};
    // The progress is a temporary that lives until the end of this statement, so it is there just
    // as long as the import runs.
    const ImportResult result = RunImportAlone(GetPlugin().database, order, *ShowProgress(u"!!Import"_s));
    // The program passes the numbers on to whoever called it.
    HostServices &host = HostServices::Current();
    host.SetHostGlobalValue(u"ApiParamImportErrorCount"_s, QString::number(result.errors));
    host.SetHostGlobalValue(u"ApiParamImportWarningCount"_s, QString::number(result.warnings));
    return result.isStored;
}

// The stored settings are the basis, and only the files come from the command: the hierarchy, the
// texts, then the log.
bool ImportProductHierarchy(const Texts &texts)
{
    ProductImportOrder order = LoadProductImportOrder(GetPlugin().config);
    order.hierarchy.files = SplitFileListText(texts.at(0));
    order.texts.files = SplitFileListText(texts.at(1));
    return RunImportJob(order, texts.at(2));
}

// Like the import of products, but the texts name the files of the uses, those of the service
// information, then the log.
bool ImportDeviceDocumentation(const Texts &texts)
{
    DocumentationImportOrder order = LoadDocumentationImportOrder(GetPlugin().config);
    order.uses.files = SplitFileListText(texts.at(0));
    order.serviceInfos.files = SplitFileListText(texts.at(1));
    return RunImportJob(order, texts.at(2));
}

// The job gets all the texts and picks them itself. As in RunJobs for imports, the progress ends
// with the statement.
bool RunBatch(const QString &title, bool (*run)(TVakDbs &source, const QStringList &texts, RunReport &report),
              const Texts &texts)
{
    return run(GetPlugin().database, texts, *ShowProgress(title));
}

// Every update that the catalogue lacks, in the order in which they were published; true when all were installed.
bool UpdateReference(QObject *owner, const Texts &texts)
{
    return RunBatchUpdate(owner, PathMap::FromNative(texts.at(0)), PathMap::FromNative(texts.at(1)),
                          PathMap::FromNative(texts.at(2)));
}

bool GenerateStructure(QObject *owner, const Texts &texts)
{
    // The first text is a switch, the next two are handed on as a pair, and the fourth is a path.
    return RunStructureGenerator(owner, CreateBrannokStructurCreator, BrannokStructureKey, TextToBool(texts.at(0)),
                                 {texts.at(1), texts.at(2)}, PathMap::FromNative(texts.at(3)));
}

// False or raises when it failed.
bool RunJob(JobKind kind, QObject *owner, const Texts &texts)
{
    // Has no default, so that a compiler can warn when a new kind is not handled here.
    switch (kind) {
    case JobKind::ImportProducts:
        return ImportProductHierarchy(texts);
    case JobKind::ImportDocumentation:
        return ImportDeviceDocumentation(texts);
    case JobKind::MakeStructure:
        return GenerateStructure(owner, texts);
    case JobKind::MakeMedium:
        return RunBatch(u"!!Katalog erstellen"_s, ExportCDBatch, texts);
    case JobKind::MakeUpdate:
        return RunBatch(u"!!Update"_s, RunUpdateBatch, texts);
    case JobKind::UpdateReference:
        return UpdateReference(owner, texts);
    }
    return false;
}
} // namespace

// False stands for an unknown name as well as for a job that failed; an unknown name leaves
// neither a message nor a log.
bool RunAutomationCommand(const QByteArray &name, const QStringList &texts)
{
    const AutomationJob *job = FindAutomationJob(name);
    if (!job)
        return false;
    // Declared outside the try block, so it is still in force when the outer handler shows its
    // message.
    const UnattendedRun unattended;
    bool succeeded = false;
    try {
        const JobLog log(*job, texts);
        // The inner block catches what the job raises, so that the log is still completed, with
        // that message among the others. The outer one is for the log itself; if only completing
        // it fails, the result of the job stands.
        try {
            Plugin &plugin = GetPlugin();
            plugin.config.GetViewerLanguage(); // may have changed since the last command
            // The log was given the texts as they came; only the job gets the expanded names.
            succeeded = RunJob(job->kind, &plugin.mainWindow, ExpandFileNames(*job, texts));
        } catch (const std::exception &e) {
            ShowExceptionMessage(e);
        }
        log.Complete(unattended.GetMessages());
    } catch (const std::exception &e) {
        ShowExceptionMessage(e);
    }
    return succeeded;
}
