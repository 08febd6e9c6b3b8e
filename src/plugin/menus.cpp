#include "plugin/plugin.h"

#include "base/logs.h"
#include "catalog/customer_structure.h"
#include "catalog/forms/structure_form.h"
#include "serialstart/customer_start_form.h"
#include "serialstart/fallback_language.h"

#include <span>

namespace
{
struct Command {
    const char16_t *menu; // of the host, which translates all texts
    const char16_t *caption;
    void (*run)();
    bool (*isEnabled)() = nullptr; // asked when the menu opens; without it always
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

void MakeStructure(QObject *owner)
{
    ShowStructureGenerator(owner, CreateBrannokStructurCreator, BrannokStructureKey);
}

constexpr auto plugIns = u"!!Plug-ins";
constexpr auto brannok = u"!!Brannok";
constexpr auto separator = u"-";

constexpr Command authoringCommands[] = {
    {plugIns, separator, nullptr},
    {plugIns, u"!!Brannok - Rückfallsprache einstellen...", Run<ShowFallbackLanguageDialog>, HasCatalogue},
    {plugIns, separator, nullptr},
    {plugIns, u"!!Brannok - Struktur erzeugen...", Run<MakeStructure>, HasCatalogue},
    {plugIns, separator, nullptr},
    {plugIns, u"!!Brannok - Vorschau Startdialog...", Run<PreviewStartDialog>, HasCatalogue},
};

constexpr Command viewerCommands[] = {
    {brannok, separator, nullptr},
    {brannok, u"!!Rückfallsprache für Dokumentation einstellen...", Run<ShowFallbackLanguageDialog>, HasCatalogue},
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
    OfferToHost(record, HostCallback::GetMenuState, [](void (*run)(), HostBool *enabled, HostBool *, qint32) {
        for (const Command &command : Commands(GetPlugin().IsAtelion())) {
            if (command.run == run && command.isEnabled)
                *enabled = ToHostBool(command.isEnabled());
        }
        return true;
    });
}
