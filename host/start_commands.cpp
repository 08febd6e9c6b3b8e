#include "host/start_commands.h"

#include "host/main_window.h"

#include "hostlink/host_link.h"
#include "serialstart/customer_start_form.h"

#include "base/host_services.h"
#include "base/java_vm.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "db/field_types.h"
#include "db/record_filter.h"
#include "db/sample_reader.h"
#include "dbbackends/native_database.h"

#include <QTemporaryDir>

#include <filesystem>

namespace
{
// What the dialog has told the host.
QStringList commandLog;

class LoggingServices : public HostServices
{
    JNIEnv *GetJniEnv() override { return JavaVm::Env(); }
    bool SendCommand(const QString &command) override
    {
        commandLog << command;
        return true;
    }
};

// The sample catalogue in a folder of its own, with the forms that work on it.
class SampleCatalogue : public QObject
{
public:
    explicit SampleCatalogue(MainWindow &window) : QObject(&window), owner(this)
    {
        const QString source = QCoreApplication::applicationDirPath() + "/../../sample"_L1;
        std::filesystem::copy(source.toStdString(), m_folder.path().toStdString(),
                              std::filesystem::copy_options::recursive);
        const QString folder = PathMap::FromNative(m_folder.path());
        m_config.SetMainConfigFile(folder + "\\catalogue.cvk"_L1, true);
        m_database.SetConfig(&m_config);
        m_database.CreateDatabase(true);
        m_database.SetConnected(true);
        WriteSampleTables(m_database, ReadSampleTables(folder, *m_config.GetDataBaseDescription()));
        m_database.OnFilterChanged = [this](TVakDbsBase &database) {
            database.GetFilter().LoadFromConfig(m_config, nullptr);
        };
        m_vis.Init(&m_config, &m_database);
        owner.SetConfig(&m_config);
        owner.SetDbs(&m_database);
        owner.SetVisObject(&m_vis);
    }

    TVakConfig &Config() { return m_config; }

private:
    QTemporaryDir m_folder;
    TVakConfigExe m_config;
    TVakDbsExe m_database;
    TVisObject m_vis;

public:
    TVakForm owner;
};
} // namespace

QList<ScriptCommand> StartCommands(MainWindow &window)
{
    const auto open = [&window](const QStringList &) {
        static QPointer<SampleCatalogue> catalogue;
        if (!catalogue) {
            HostServices::Install(std::make_unique<LoggingServices>());
            GetHostLink().procedures.Set(HostCallback::StartCatalogue, [](const THostStartRecord *start) {
                commandLog << u"start\t"_s + QString::fromUtf16(start->node ? start->node : u"");
            });
            catalogue = new SampleCatalogue(window);
        }
        const QString language = GetTranslationLanguage();
        catalogue->Config().SetViewerLanguage(language);
        for (const auto key : {"DataBaseSprache"_L1, "DokuSprache"_L1})
            catalogue->Config().WriteString("USER\\"_L1 + key, language);
        auto *panel = new QWidget;
        window.setCentralWidget(panel);
        ShowStartDialog(&catalogue->owner, TFormBrannokStartDlgEinstiegMain::New, {.parent = panel});
        return QStringList();
    };
    return {{u"start-dialog"_s, {}, u"show the start dialog on the sample catalogue"_s, open},
            {u"commands"_s, {}, u"list what the start dialog has asked the host to do"_s, [](const QStringList &) {
                 return commandLog;
             }}};
}
