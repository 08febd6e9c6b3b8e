#include "plugin/plugin.h"

#include "serialstart/customer_start_form.h"
#include "serialstart/fallback_language.h"

#include <span>

namespace
{
struct Command {
    const char16_t *menu; // of the host, which translates all texts
    const char16_t *caption;
    void (*run)();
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
        ShowExceptionMessage(e);
    }
}

constexpr auto plugIns = u"!!Plug-ins";
constexpr auto brannok = u"!!Brannok";
constexpr auto separator = u"-";

constexpr Command authoringCommands[] = {
    {plugIns, separator, nullptr},
    {plugIns, u"!!Brannok - Rückfallsprache einstellen...", Run<ShowFallbackLanguageDialog>},
    {plugIns, separator, nullptr},
    {plugIns, u"!!Brannok - Vorschau Startdialog...", Run<PreviewStartDialog>},
};

constexpr Command viewerCommands[] = {
    {brannok, separator, nullptr},
    {brannok, u"!!Rückfallsprache für Dokumentation einstellen...", Run<ShowFallbackLanguageDialog>},
};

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
    for (const Command &command : authoring ? std::span<const Command>(authoringCommands) : viewerCommands)
        AddHostMenuItem(command);
}
