#include "plugin/plugin.h"

#include "base/host_services.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "base/unattended_run.h"
#include "catalog/customer_structure.h"
#include "catalog/forms/structure_form.h"
#include "hostlink/automation_jobs.h"
#include "import/forms/documentation_wizard.h"
#include "import/forms/product_hierarchy_wizard.h"
#include "media/cd/media_creator.h"
#include "media/updates/forms/update_manager.h"
#include "media/updates/update_creator.h"

// The long jobs of the authoring program that it can also run without a person, as from a batch.

namespace
{
using Texts = QStringList; // six; what is not given is empty

// The program passes the numbers on to whoever called it.
bool TellResult(const ImportResult &result)
{
    HostServices &host = HostServices::Current();
    host.SetHostGlobalValue(u"ApiParamImportErrorCount"_s, QString::number(result.errors));
    host.SetHostGlobalValue(u"ApiParamImportWarningCount"_s, QString::number(result.warnings));
    return result.isStored;
}

bool ImportProducts(QObject *owner, const Texts &texts)
{
    return TellResult(ImportProductHierarchy(owner, texts.at(0), texts.at(1), texts.at(2)));
}

bool ImportDocumentation(QObject *owner, const Texts &texts)
{
    return TellResult(ImportDeviceDocumentation(owner, texts.at(0), texts.at(1), texts.at(2)));
}

bool RunBatch(const QString &title, bool (*run)(TVakDbs &source, const QStringList &texts, RunReport &report),
              const Texts &texts)
{
    const auto report = UserInteraction::Current().StartProgress(TranslateText(title), true, false);
    return run(GetPlugin().database, texts, *report);
}

// Every update that the catalogue lacks, in the order in which they were published; true when all were installed.
bool UpdateReference(QObject *owner, const Texts &texts)
{
    return RunBatchUpdate(owner, PathMap::FromNative(texts.at(0)), PathMap::FromNative(texts.at(1)),
                          PathMap::FromNative(texts.at(2)));
}

bool ExportMedium(QObject *, const Texts &texts)
{
    return RunBatch(u"!!Katalog erstellen"_s, ExportCDBatch, texts);
}

bool CreateUpdate(QObject *, const Texts &texts)
{
    return RunBatch(u"!!Update"_s, RunUpdateBatch, texts);
}

bool GenerateStructure(QObject *owner, const Texts &texts)
{
    return RunStructureGenerator(owner, CreateBrannokStructurCreator, BrannokStructureKey, TextToBool(texts.at(0)),
                                 {texts.at(1), texts.at(2)}, PathMap::FromNative(texts.at(3)));
}

// False or raises when it failed.
using Job = bool (*)(QObject *owner, const Texts &texts);

const std::map<QByteArray, Job> jobs = {
    {"ImportProductStruture", ImportProducts},
    {"ImportDocumentation", ImportDocumentation},
    {"GenerateStruct", GenerateStructure},
    {"ExportCDByStruct", ExportMedium},
    {"CreateUpdate", CreateUpdate},
    {"ImportUpdateRefCD", UpdateReference},
};
} // namespace

bool RunAutomationCommand(const QByteArray &name, const QStringList &texts)
{
    const AutomationJob *job = FindAutomationJob(name);
    if (!job)
        return false;
    const UnattendedRun unattended;
    bool succeeded = false;
    try {
        const JobLog log(*job, texts);
        try {
            Plugin &plugin = GetPlugin();
            plugin.config.GetViewerLanguage(); // may have changed since the last command
            succeeded = jobs.at(name)(&plugin.mainWindow, texts);
        } catch (const std::exception &e) {
            ShowExceptionMessage(e);
        }
        log.Complete(unattended.GetMessages());
    } catch (const std::exception &e) {
        ShowExceptionMessage(e);
    }
    return succeeded;
}
