#include "plugin/plugin.h"

#include "base/file_system.h"
#include "base/installation_keys.h"
#include "base/logs.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/system_environment.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "catalog/forms/document_services.h"
#include "catalog/forms/documents_page.h"
#include "catalog/forms/drawing_services.h"
#include "catalogprint/forms/catalogue_print.h"
#include "config/path_settings.h"
#include "db/icon_container.h"
#include "db/plugin_filter.h"
#include "db/record_filter.h"
#include "dbbackends/forms/configure_form.h"
#include "documents/doc_server.h"
#include "drawings/viewer_kinds.h"
#include "hostlink/host_translation.h"
#include "media/transfer/forms/transfer_dialog.h"
#include "media/updates/forms/update_forms.h"
#include "serialstart/filter_dialog.h"
#include "ui/form_helpers.h"
#include "ui/message_dialogs.h"
#include "ui/program_colors.h"

#define PLUGIN_EXPORT extern "C" __attribute__((visibility("default")))

namespace
{
bool utf8Mode = true;
// No object with a destructor: in a host that ends by exit() it would free windows when Qt is gone.
Plugin *plugin = nullptr;

void FreePlugin()
{
    delete std::exchange(plugin, nullptr);
}
} // namespace

Plugin &GetPlugin()
{
    if (!plugin)
        throw CVException(u"The library is not set up"_s);
    return *plugin;
}

bool UTF8Mode()
{
    return utf8Mode;
}

Plugin::Services::Services(QWidget *hostWindow)
{
    PathSettings::Load().Apply();
    GetHostLink().functions = GetExportFunktionRecordW ? GetExportFunktionRecordW() : nullptr;
    HostServices::Install(MakeHostServices());
    languages.FileName = QFileInfo(PathMap::ToNative(ModuleFileNameAnsi())).completeBaseName();
    InstallLanguagePluginManager(&languages);
    InstallTranslationHooks();
    ApplyTheme();
    InstallUserWindows(hostWindow);
    InstallDatabaseDialogs();
    InstallDrawingServices();
    InstallDocumentServices();
    InstallViewerFilterDialog();
    InstallTransferDialog();
    InstallUpdateForms();
    RegisterDocumentsPage();
}

Plugin::Services::~Services()
{
    RemovePluginFilter();
    RemoveTranslationHooks();
    InstallLanguagePluginManager(nullptr);
    UserInteraction::Install(nullptr); // nobody could close a window any more
    HostServices::Install(nullptr);
    GetHostLink() = {};
}

Plugin::Plugin(QWidget *hostWindow) : m_services(hostWindow)
{
    config.SetDllCallBackFunction(CallConfig);
    config.SetDllUTF8Mode(utf8Mode);
    database.SetHostRecord(GetHostLink().functions);
    database.SetConfig(&config);
    m_isAtelion = config.GetPelmarIstRunning();
    config.GetViewerLanguage(); // makes it the language of all texts

    InstallCataloguePrint(config);
    const auto prepareViewers = [this] {
        const QString folder = UniExtractFileDir(config.GetMainConfigFile());
        InstallationKeys::SetCatalogueFolder(PathMap::ToNative(folder));
        SetLastingFolder(PathMap::ToNative(folder));
        LoadViewerVersions(config);
        ServeDocumentFolder(config.GetPdfPath(), m_isAtelion ? QString() : folder);
    };
    prepareViewers();
    QObject::connect(&mainWindow, &TFormDllMainWindow::DatabaseWasChanged, &mainWindow, prepareViewers);

    userAdmin.SetDbs(&database);
    userAdmin.SetCurrentUser(GetLoginUserName(true, true));
    values.Init(&config, &database);

    mainWindow.SetConfig(&config);
    mainWindow.SetDbs(&database);
    mainWindow.SetUserAdmin(&userAdmin);
    mainWindow.SetVisObject(&values);
    mainWindow.CenterOnMonitor();
    mainWindow.InstallAppEvents(m_isAtelion);

    // The host shows the catalogue with the same filter.
    database.OnFilterChanged = [this](TVakDbsBase &) {
        auto *notify = GetHostLink().procedures.Get(HostCallback::DatabaseNotification);
        if (notify && !m_loadingFilter)
            CallHost(notify, &mainWindow, 0, 0);
    };
    const auto notifyPluginFilter = [] {
        if (TGlobalFilterObject *filter = GetGlobalFilterObject()) {
            filter->Notify();
            GetFilterWrapper()->FilterChanged();
        }
    };
    QObject::connect(&mainWindow, &TFormDllMainWindow::DatabaseWasChanged, &mainWindow, notifyPluginFilter);
    QObject::connect(&mainWindow, &TFormDllMainWindow::FilterWasChanged, &mainWindow, notifyPluginFilter);

    if (m_isAtelion || !SetApplicationIconFromConfig(config))
        QApplication::setWindowIcon(GetNamedPicture(u"ImgPardoDavidavEdit_32"_s).Icon());
}

Plugin::~Plugin() = default;

void Plugin::SetPluginWindowTitle()
{
    QString title = TranslateText(u"!!TESSARO Atelion"_s);
    if (!m_isAtelion) {
        // The viewer is called as its catalogue says.
        TVakMultiSprache name;
        config.ReadMultiSprache(u"VIEWER\\ProgName"_s, name);
        title = name.GetText(config.GetViewerLanguage());
        if (title.isEmpty())
            title = u"TESSARO"_s;
    }
    mainWindow.SetCaption(title);
    SetApplicationTitle(title);
    if (QWidget *window = GetMainWindow())
        window->setWindowTitle(title);
}

void Plugin::ReadDatabase()
{
    ClearSchematicDocumentCache();
    values.Reload();
    if (!database.GetConnected())
        return;
    userAdmin.Reload();
    ReloadFilter();
}

void Plugin::ReloadFilter()
{
    if (!database.GetConnected())
        return;
    m_loadingFilter = true;
    const auto loaded = qScopeGuard([this] { m_loadingFilter = false; });
    database.GetFilter().LoadFromConfig(config, GetFilterWrapper());
}

PLUGIN_EXPORT void InitW(QWidget *hostWindow, THostCallbackRecord *callbacks)
{
    try {
        if (!plugin) {
            plugin = new Plugin(hostWindow);
            QObject::connect(qApp, &QCoreApplication::aboutToQuit, qApp, FreePlugin);
            qAddPostRoutine(FreePlugin); // a host that runs no event loop
        }
        OnBuildMenus(plugin->IsAtelion());
        plugin->SetPluginWindowTitle();
        if (callbacks)
            ExchangeCallbacks(*callbacks);
        plugin->ReadDatabase();
    } catch (const std::exception &e) {
        ReportUnhandled(e);
    }
}

PLUGIN_EXPORT void SetUTF8Mode(qint32 value)
{
    utf8Mode = (value & 0xFF) != 0;
    if (plugin)
        plugin->config.SetDllUTF8Mode(utf8Mode);
}

PLUGIN_EXPORT bool GetUTF8Mode()
{
    return utf8Mode;
}
