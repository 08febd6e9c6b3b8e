/*
 * Connects the library with its host by exchanging functions through one record. Take fetches a
 * function that the host provides, and OfferToHost enters one of the library's own. The offered
 * functions capture nothing and ask for the plugin or the host link anew at each call, so they do
 * not depend on the exchange still running. Most pass the event on to the main window, after
 * bringing the plugin's own state up to date where that is needed.
 */
#include "plugin/plugin.h"

#include "base/java_bridge.h"
#include "base/java_vm.h"
#include "base/paths.h"
#include "base/string_lists.h"
#include "base/translation.h"
#include "db/api_records.h"

namespace
{
// Hosts must be at least as new as the one with their first two numbers, or as the first.
const QStringList MinHostVersions = {u"6.0.27.0"_s};

bool IsVersionAccepted(const QString &version)
{
    bool matched = false;
    bool accepted = true;
    for (const QString &minimum : MinHostVersions) {
        if (!VersionPrefixEqual(version, minimum, 2))
            continue;
        matched = true;
        // Of several entries with the same first two numbers, the version must satisfy all.
        accepted = accepted && CompareVersionStrings(version, minimum) >= 0;
    }
    return matched ? accepted : CompareVersionStrings(version, MinHostVersions.first()) >= 0;
}

// The translation overwrites the host's own buffer, which must have room for HostTextCapacity.
// Outside the UTF-8 mode the text stays as it is.
void TranslateHostText(char *text)
{
    GetPlugin().config.GetViewerLanguage(); // may have changed
    if (UTF8Mode())
        CopyTextToAnsiBuffer(text, HostTextCapacity, TextToUtf8(TranslateWideText(Utf8ToText(text))));
}

// For hosts that start the Java machine after the library was loaded. They may do so where nobody can answer a message.
void TellJavaClassPath(char16_t *classPath, qint32 capacity)
{
    QStringList missing;
    CopyTextToWideBuffer(JavaVm::FindJars(missing).join(u'|'), classPath, capacity);
    for (const QString &jar : missing)
        qWarning("%s is missing", qUtf8Printable(jar));
}

// The window hears of the change before the database is read again. The filter follows only when
// there is a connection, as it may have failed with the new database.
void TellDatabaseChanged()
{
    Plugin &plugin = GetPlugin();
    plugin.mainWindow.HostDatabaseChanged();
    plugin.ReadDatabase();
    if (plugin.database.GetConnected())
        plugin.mainWindow.HostFilterChanged();
}

void TellApplicationEvent(int kind, HostText name, HostText recordText, const char *ansiLines, HostText lines)
{
    TVakRecord record;
    ApiTextToRecord(recordText, record);
    // A null pointer becomes an empty array here. Empty texts are not split below, so that they
    // give no lines instead of perhaps a single empty one.
    const QByteArray ansiText = ansiLines;
    const QString text = QString::fromUtf16(lines);
    GetPlugin().mainWindow.HostEvent(kind, QString::fromUtf16(name), record,
                                     ansiText.isEmpty() ? QByteArrayList() : SplitAnsiText(ansiText, "\r\n"),
                                     text.isEmpty() ? QStringList() : SplitText(text, u"\r\n"_s));
}
} // namespace

void ExchangeCallbacks(THostCallbackRecord &record)
{
    using namespace HostCallback;
    HostLink &host = GetHostLink();
    const bool authoring = GetPlugin().IsAtelion();

    OfferToHost(record, TranslateInPlace, [](char *text) {
        TranslateHostText(text);
        return true;
    });
    // The two are taken together or not at all, so neither is ever there without the other.
    if (record.Has(FindTextId) && record.Has(GetTextById)) {
        host.Take(record, FindTextId);
        host.Take(record, GetTextById);
    }
    host.Take(record, StartDialogState);
    OfferToHost(record, CheckHostVersion, [](HostText version) {
        GetHostLink().version = QString::fromUtf16(version);
        const bool accepted = IsVersionAccepted(GetHostLink().version);
        // Once set, this stays, even if a later call brings an accepted version. In the authoring
        // program it is not set here, though the host still gets the refusal as the result.
        GetHostLink().isTooOld |= !accepted && !GetPlugin().IsAtelion();
        return accepted;
    });
    if (!authoring)
        OfferToHost(record, IsHostTooOld, [] { return GetHostLink().isTooOld; });
    OfferToHost(record, DatabaseChanged, [] { TellDatabaseChanged(); });
    host.Take(record, DatabaseNotification);
    // The filter is loaded before the window is told, so that the window finds the new one.
    OfferToHost(record, FilterChanged, [] {
        GetPlugin().ReloadFilter();
        GetPlugin().mainWindow.HostFilterChanged();
    });
    // Can only turn a yes into a no: when closing is already refused, the window is not asked.
    OfferToHost(record, QueryClose, [](HostBool force, HostBool *canClose) {
        if (*canClose)
            *canClose = ToHostBool(GetPlugin().mainWindow.QueryHostCanClose(force));
    });
    OfferToHost(record, ApplicationEvent,
                [](qint32 kind, HostText name, HostText row, const char *ansiLines, HostText lines) {
                    TellApplicationEvent(kind, name, row, ansiLines, lines);
                });
    OfferToHost(record, SetElevated, [](HostBool on) {
        GetPlugin().userAdmin.SetElevatedMode(on, true); // the host tells the user
        return true;
    });
    host.Take(record, GetNamedValue);
    OfferToHost(record, RegisterWindow, [](HostText name, QWidget *window) {
        GetPlugin().mainWindow.RegisterHostWindow(QString::fromUtf16(name), window);
    });
    // The pointer has no type, but it is freed as wide characters just as in ReleaseText, so only
    // such blocks may come here.
    OfferToHost(record, ReleaseBlock, [](void *memory) { FreeWideChars(static_cast<char16_t *>(memory)); });
    OfferToHost(record, ReleaseRecords, [](HostRecordSet records) { FreeApiRecordSet(records); });
    OfferToHost(record, ReleaseText, [](char16_t *text) { FreeWideChars(text); });
    OfferToHost(record, HostCallback::GetJavaClassPath,
                [](char16_t *classPath, qint32 capacity) { TellJavaClassPath(classPath, capacity); });
    host.Take(record, ShowParts);
    host.Take(record, ShowPartsWithPath);

    OnFillHostRecord(record, authoring);

    OfferToHost(record, LanguageChanged, [] {
        GetPlugin().mainWindow.HostLanguageChanged();
        GetPlugin().SetPluginWindowTitle();
    });
    OfferToHost(record, MoveToMonitor, [](qint32 index) { GetPlugin().mainWindow.MoveToMonitor(index); });
}
