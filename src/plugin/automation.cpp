#include "plugin/plugin.h"

#include "base/file_system.h"
#include "base/host_services.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/text_files.h"
#include "base/translation.h"
#include "base/unattended_run.h"
#include "catalog/customer_structure.h"
#include "catalog/forms/structure_form.h"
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

struct Job {
    bool (*run)(QObject *owner, const Texts &texts); // false or raises when it failed
    int logFile;                                     // its place among the texts
};

// By the names under which batches call them.
const std::map<QByteArray, Job> jobs = {
    {"ImportProductStruture", {ImportProducts, 2}},
    {"ImportDocumentation", {ImportDocumentation, 2}},
    {"GenerateStruct", {GenerateStructure, 3}},
    {"ExportCDByStruct", {ExportMedium, 5}},
    {"CreateUpdate", {CreateUpdate, 4}},
    {"ImportUpdateRefCD", {UpdateReference, 2}},
};

// Each job writes its own log. Behind it comes what it could only say to people, and why it did not even start.
void CompleteLog(const QString &fileName, QStringList messages)
{
    if (fileName.isEmpty())
        return;
    const bool isWritten = IsExistingFile(fileName);
    if (!isWritten && messages.isEmpty())
        messages << TranslateText(u"!!Es gab nichts zu tun."_s);
    if (messages.isEmpty() || (isWritten && IsXmlFile(fileName))) // lines would damage that of an import of updates
        return;
    TUnicodeFileWriter log;
    log.OpenFile(fileName, true);
    for (const QString &message : std::as_const(messages))
        log.WriteLine(message);
    log.CloseFile();
}
} // namespace

bool RunAutomationCommand(const QByteArray &name, const QStringList &texts)
{
    const auto job = jobs.find(name);
    if (job == jobs.end())
        return false;
    const QString logFile = PathMap::FromNative(texts.at(job->second.logFile));
    const UnattendedRun unattended;
    bool succeeded = false;
    try {
        if (!logFile.isEmpty())
            DeleteFileQuiet(logFile); // that of an earlier run
        Plugin &plugin = GetPlugin();
        plugin.config.GetViewerLanguage(); // may have changed since the last command
        succeeded = job->second.run(&plugin.mainWindow, texts);
    } catch (const std::exception &e) {
        ShowExceptionMessage(e);
    }
    try {
        CompleteLog(logFile, unattended.GetMessages());
    } catch (const std::exception &e) {
        ShowExceptionMessage(e);
    }
    return succeeded;
}
