#include "plugin/plugin.h"

#include "base/logs.h"
#include "base/translation.h"
#include "catalog/customer_structure.h"
#include "catalog/forms/structure_form.h"
#include "import/forms/documentation_wizard.h"
#include "import/forms/old_notes_form.h"
#include "import/forms/product_hierarchy_wizard.h"
#include "media/forms/media_wizard.h"
#include "media/updates/forms/reference_update.h"
#include "media/updates/forms/update_log_viewer.h"
#include "media/updates/forms/update_wizard.h"
#include "print/forms/viewer_print_config_dialog.h"
#include "print/forms/viewer_print_dialog.h"
#include "reports/forms/reports_dialog.h"
#include "serialstart/customer_settings.h"
#include "serialstart/customer_start_form.h"
#include "serialstart/fallback_language.h"

#include <span>

namespace
{
struct Command {
    const char16_t *menu; // of the host, which translates all texts
    const char16_t *caption;
    void (*run)();
    bool (*isEnabled)() = nullptr;  // asked when the menu opens; without it always
    bool (*hasSubject)() = nullptr; // the same; whether there is anything to which it applies
};

// A command as the host can call it. Failures are shown.
template <auto show>
void Run()
{
    try {
        Plugin &plugin = GetPlugin();
        plugin.config.GetViewerLanguage(); // may have changed since the last command
        show(&plugin.mainWindow);
    } catch (const std::exception &e) {
        ReportUnhandled(e);
    }
}

// After a catalogue that could not be opened the host has none.
bool HasCatalogue()
{
    return GetPlugin().database.GetConnected();
}

bool CanStartReports()
{
    return HasCatalogue() && GetPlugin().userAdmin.HasRight(u"Reports\\Start"_s);
}

void MakeStructure(QObject *owner)
{
    ShowStructureGenerator(owner, CreateBrannokStructurCreator, BrannokStructureKey);
}

void ShowViewerPrintSelectDialog(QObject *owner, const VersionedKey &assembly)
{
    TFormPrintViewerSelectDlg dialog(owner);
    dialog.SetAssembly(assembly);
    dialog.ShowModal();
}

VersionedKey GetActiveAssembly()
{
    VersionedKey assembly;
    GetActiveCatalogueKeys(assembly.number, assembly.version);
    return assembly;
}

void PrintAssemblyMenuClick(QObject *owner)
{
    ShowViewerPrintSelectDialog(owner, GetActiveAssembly());
}

bool HasActiveAssembly()
{
    return !GetActiveAssembly().IsEmpty();
}

bool CanPrintActiveAssembly()
{
    return HasActiveAssembly() && HasViewerPrintConfigForModule(GetActiveAssembly(), GetPlugin().database);
}

void ViewerPrintConfigMenuClick(QObject *owner)
{
    TFormPrintViewerConfigDlg(owner).ShowModal();
}

constexpr auto plugIns = u"!!Plug-ins";
constexpr auto brannok = u"!!Brannok";
constexpr auto print = u"!!D&rucken";
constexpr auto import = u"!!&Import";
constexpr auto tools = u"!!&Werkzeuge";
constexpr auto separator = u"-";

constexpr Command authoringCommands[] = {
    {plugIns, separator, nullptr},
    {plugIns, u"!!Brannok - Konfiguration...", Run<ShowBrannokConfiguration>, HasCatalogue},
    {plugIns, u"!!Brannok - Rückfallsprache einstellen...", Run<ShowFallbackLanguageDialog>, HasCatalogue},
    {plugIns, separator, nullptr},
    {plugIns, u"!!Brannok - Struktur erzeugen...", Run<MakeStructure>, HasCatalogue},
    {plugIns, separator, nullptr},
    {plugIns, u"!!Brannok - Vorschau Startdialog...", Run<PreviewStartDialog>, HasCatalogue},
    {plugIns, separator, nullptr},
    {plugIns, u"!!Brannok - Katalog erstellen...", Run<ShowMediaWizard>, HasCatalogue},
    {plugIns, u"!!Brannok - Updates erstellen...", Run<ShowUpdateDialog>, HasCatalogue},
    {plugIns, u"!!Brannok - Import Update in Referenz-CD...", Run<ShowUpdateImport>, HasCatalogue},
    {plugIns, separator, nullptr},
    {plugIns, u"!!Brannok - Anzeige Updatelog...", Run<ShowUpdateLogViewer>, HasCatalogue},
    {import, separator, nullptr},
    {import, u"!!Erweiterte Navigation - Produktstruktur...", Run<ShowProductHierarchyImport>, HasCatalogue},
    {import, u"!!Dokumentation zu Geräten...", Run<ShowDeviceDocumentationImport>, HasCatalogue},
    {plugIns, u"!!Brannok - Konfiguration des Drucks im Viewer", Run<ViewerPrintConfigMenuClick>, HasCatalogue},
    {tools, u"!!Auswertungen...", Run<ShowReportsDialog>, CanStartReports},
};

constexpr Command viewerCommands[] = {
    {brannok, separator, nullptr},
    {brannok, u"!!Rückfallsprache für Dokumentation einstellen...", Run<ShowFallbackLanguageDialog>, HasCatalogue},
    {brannok, u"!!Import Notizen Altsystem...", Run<ShowImportOldNotes>, HasCatalogue},
    {print, u"!!Baugruppe mit Unterbaugruppen drucken...", Run<PrintAssemblyMenuClick>, CanPrintActiveAssembly,
     HasActiveAssembly},
};

std::span<const Command> Commands(bool authoring)
{
    return authoring ? std::span<const Command>(authoringCommands) : viewerCommands;
}

QByteArray ToHost(const QString &text)
{
    return UTF8Mode() ? TextToUtf8(text) : TextToAnsi(text);
}

void AddHostMenuItem(const Command &command)
{
    const QString caption = QString::fromUtf16(command.caption);
    QString hint = caption;
    if (hint.endsWith("..."_L1))
        hint.chop(3);
    CallHost(AddMenuItem, ToHost(QString::fromUtf16(command.menu)).constData(), ToHost(caption).constData(),
             ToHost(hint).constData(), command.run);
}
} // namespace

void OnBuildMenus(bool authoring)
{
    if (!AddMenuItem)
        return;
    for (const Command &command : Commands(authoring))
        AddHostMenuItem(command);
}

void OfferMenuStates(THostCallbackRecord &record)
{
    OfferToHost(record, HostCallback::GetMenuState, [](void (*run)(), HostBool *enabled, HostBool *hasSubject, qint32) {
        for (const Command &command : Commands(GetPlugin().IsAtelion())) {
            if (command.run == run && command.isEnabled)
                *enabled = ToHostBool(command.isEnabled());
            if (command.run == run && command.hasSubject)
                *hasSubject = ToHostBool(command.hasSubject());
        }
        return true;
    });
}

void RegisterViewerPrintCallbacks(THostCallbackRecord &record)
{
    using namespace HostCallback;
    OfferToHost(record, GetAssemblyCommandCount, [](qintptr, qintptr) { return qint32(1); });
    OfferToHost(
        record, GetAssemblyCommandInfo,
        [](qintptr, HostText vari, HostText ver, char16_t *caption, qint32 capacity, HostBool *available, qintptr) {
            Plugin &plugin = GetPlugin();
            plugin.config.GetViewerLanguage(); // may have changed
            *available = ToHostBool(HasViewerPrintConfigForModule({ToQString(vari), ToQString(ver)}, plugin.database));
            CopyTextToWideBuffer(TranslateText(u"!!Baugruppe mit Unterbaugruppen drucken"_s), caption, capacity);
        });
    OfferToHost(record, ExecuteAssemblyCommand, [](qintptr, HostText vari, HostText ver) {
        Plugin &plugin = GetPlugin();
        plugin.config.GetViewerLanguage();
        ShowViewerPrintSelectDialog(&plugin.mainWindow, {ToQString(vari), ToQString(ver)});
    });
}
