/*
 * Keeps the panels that the host asks for and gives it their addresses as handles. The host reads
 * the entries by index, creates a panel from one and passes its handle with the later calls until
 * it frees the panel. A handle is searched in RelInfoHandles before it is used, and an unknown one
 * raises EListError. Embedding puts the main panel of a form into a host window, where an event
 * from the host then stands for idle time. In the other direction, related data goes to the host
 * as a record that lives for one call.
 */
#include "hostlink/host_panels.h"

#include "base/number_date_text.h"
#include "base/paths.h"
#include "db/api_records.h"
#include "hostlink/host_records.h"
#include "hostlink/main_window.h"

namespace
{
constexpr int linkFollowed = 16;

// Those that the host has made; the main window owns them.
std::vector<QPointer<TRelatedInfoBase>> RelInfoHandles;

// Compares addresses only, so a number from the host is not dereferenced before it is known to be
// a panel. A panel deleted elsewhere has become null in the list and matches nothing, not even the
// handle 0.
auto FindPanel(qintptr handle)
{
    return std::find_if(RelInfoHandles.begin(), RelInfoHandles.end(), [handle](const TRelatedInfoBase *panel) {
        return panel && reinterpret_cast<qintptr>(panel) == handle;
    });
}

TRelatedInfoBase &GetRelInfoByHandle(qintptr handle)
{
    const auto found = FindPanel(handle);
    if (found == RelInfoHandles.end())
        throw EListError(u"Indexfehler bei Handles (GetRelInfoByHandle)"_s);
    return **found;
}

// Shows a form of the panel in a window of the host. Returns 0 when the panel has no such form.
qintptr EmbedForm(qintptr handle, QWidget *parent, bool (TDllRelatedInfoBase::*embed)(QWidget *))
{
    // The cast gives null for a panel of another class, which then answers 0 just as if the form
    // were missing.
    auto *panel = qobject_cast<TDllRelatedInfoBase *>(&GetRelInfoByHandle(handle));
    return panel && (panel->*embed)(parent);
}

// Checks the indexes that come from the host: with three entries, 0 to 2 pass.
bool IsEntry(int index)
{
    return index >= 0 && index < RelatedInfoEntryCount();
}

// As the host reads it: NAME=value, joined with tabs.
QString DescribeEntry(const TRelatedInfoEntry &entry)
{
    QStringList parts;
    // An empty value is left out together with its name, so a reader has to take an absent name as
    // an empty text.
    const auto add = [&parts](const char *name, const QString &value) {
        if (!value.isEmpty())
            parts << QLatin1StringView(name) + u'=' + value;
    };
    add("SectionKey", entry.SectionKey);
    add("BaseKey", entry.BaseKey);
    add("DisplayText", entry.DisplayText);
    if (CompareVersionStrings(GetHostLink().version, u"4.1.2.0"_s) < 0) {
        add("IsAtelionVisible", BoolToDigitText(entry.Options.testFlag(reoAtelion)));
        add("DefaultVisible", BoolToDigitText(entry.Options.testFlag(reoDefVisible)));
        add("IsCommonInfo", BoolToDigitText(entry.Options.testFlag(reoCommonEntry)));
    } else {
        add("Options", RelatedInfoOptionsToText(entry.Options));
    }
    add("DefMinWidth", QString::number(entry.DefMinWidth));
    add("DefMinHeight", QString::number(entry.DefMinHeight));
    add("DefPercentWidth", QString::number(entry.DefPercentWidth));
    add("DefPercentHeight", QString::number(entry.DefPercentHeight));
    add("ActWidth", QString::number(entry.ActWidth));
    add("ActHeight", QString::number(entry.ActHeight));
    return parts.join(u'\t');
}

qintptr CreatePanel(int index)
{
    // 0 cannot be mistaken for a panel, because real handles are addresses.
    if (!IsEntry(index))
        return 0;
    const TRelatedInfoEntry &entry = GetRelatedInfoEntry(index);
    TRelatedInfoBase *panel = entry.PanelClass(GetDllMainWindow());
    panel->PanelFormClass = entry.PanelFormClass;
    // The list only watches the panel and does not keep it alive. When the main window deletes it,
    // the entry turns null and later searches pass over it.
    RelInfoHandles.emplace_back(panel);
    return reinterpret_cast<qintptr>(panel);
}

void FreePanel(qintptr handle)
{
    const auto found = FindPanel(handle);
    if (found == RelInfoHandles.end())
        throw EListError(u"Indexfehler bei Handles (DoRelInfoFree)"_s);
    // The panel is deleted at the end of the scope, after its entry has left the list. Code that
    // runs during the deletion therefore no longer finds the handle.
    const std::unique_ptr<TRelatedInfoBase> panel(*found);
    RelInfoHandles.erase(found);
}
} // namespace

// Works for both forms of a panel: ensure creates the form, and form refers to the member of the
// panel that holds it, so the check after the call sees what ensure has left there.
bool TDllRelatedInfoBase::Embed(QWidget *parent, TRelatedInfoBaseForm *(TRelatedInfoBase::*ensure)(),
                                const QPointer<TRelatedInfoBaseForm> &form)
{
    // Only a window to show it in is a reason to create the form. Taking back one that was never
    // made must not create it, and then returns false.
    if (parent)
        (this->*ensure)();
    if (!form)
        return false;
    // The data is loaded before the form moves into the window, so it does not appear there with
    // the contents of an earlier use.
    if (parent)
        form->LoadFromPanel(*this);
    form->EmbedInto(parent);
    return true;
}

void TDllRelatedInfoBaseForm::ShowRelatedInfo(const TRelInfoData &data)
{
    SendRelatedInfoToHost(data);
}

// Tells the widget around the main panel that a link was followed. The event is posted, so it is
// handled after the present call has returned, and Qt's event queue deletes it. While the main
// panel still lies in the form itself, nobody is told.
void TDllRelatedInfoBaseForm::NotifyHostContainer()
{
    QWidget *container = GetMainPanel() ? GetMainPanel()->parentWidget() : nullptr;
    if (container && container != this)
        QCoreApplication::postEvent(container, new HostPanelEvent(linkFollowed, 0));
}

void TDllRelatedInfoBaseForm::EmbedInto(QWidget *parent)
{
    // Set before the panel moves, so that events sent to it in its new place already arrive in
    // eventFilter. Embedding again is harmless, because Qt keeps a filter object only once for
    // each watched object.
    if (GetMainPanel())
        GetMainPanel()->installEventFilter(this);
    TRelatedInfoBaseForm::EmbedInto(parent);
}

bool TDllRelatedInfoBaseForm::eventFilter(QObject *object, QEvent *event)
{
    // Only the host's event, and only on the main panel, means idle time; the rest goes the usual
    // way.
    if (event->type() != HostPanelEvent::Number || object != GetMainPanel())
        return TRelatedInfoBaseForm::eventFilter(object, event);
    Guarded([this] { ApplicationIdle(); })();
    ForEachOwnedForm([](TVakForm &form) {
        form.ApplicationIdle();
        return true;
    });
    // The event ends here and does not reach the main panel.
    return true;
}

void SendRelatedInfoToHost(const TRelInfoData &data)
{
    auto *procedure = GetHostLink().procedures.Get(HostCallback::ShowRelatedInfo);
    if (!procedure)
        return;
    TRelInfoRecord record;
    FillRelInfoRecord(record, data);
    // The texts of the record are freed once the call is over, also when it throws, so the host
    // has to copy what it wants to keep.
    const auto release = qScopeGuard([&] { FreeRelInfoRecord(record); });
    CallHost(procedure, &record);
}

void RefreshAllRelInfoPanels()
{
    // Walks over a copy, because FilterChanged may lead to panels being created or freed, which
    // would upset a loop over the list itself. The copied QPointers still turn null when a panel
    // is deleted meanwhile, hence the check in each round.
    for (const QPointer<TRelatedInfoBase> &panel : std::vector(RelInfoHandles)) {
        if (panel)
            Guarded([&] { panel->FilterChanged(); })();
    }
}

void InstallRelInfoCallbacks(THostCallbackRecord &record)
{
    using namespace HostCallback;
    OfferToHost(record, RelInfoGetCount, [] { return RelatedInfoEntryCount(); });
    // A text of 10 characters goes out as 11 with its zero when the capacity is 20, but as 10
    // without it when the capacity is 10. A wrong index leaves the buffer untouched.
    OfferToHost(record, RelInfoGetEntry, [](qint32 index, char16_t *description, qint32 capacity) {
        if (!IsEntry(index) || capacity <= 0)
            return;
        // Without the zero at the end when it does not fit.
        const QString text = DescribeEntry(GetRelatedInfoEntry(index));
        MoveWideChars(ApiText(text), description, std::min<qsizetype>(text.size() + 1, capacity));
    });
    OfferToHost(record, RelInfoCreate, [](qint32 index) { return CreatePanel(index); });
    OfferToHost(record, RelInfoFree, [](qintptr panel) { FreePanel(panel); });
    OfferToHost(record, RelInfoSaveSettings,
                [](qintptr panel, HostText key) { GetRelInfoByHandle(panel).SaveSettings(QString::fromUtf16(key)); });
    OfferToHost(record, RelInfoLoadSettings,
                [](qintptr panel, HostText key) { GetRelInfoByHandle(panel).LoadSettings(QString::fromUtf16(key)); });
    OfferToHost(record, RelInfoEmbedPanelForm, [](qintptr panel, QWidget *parent) {
        return EmbedForm(panel, parent, &TDllRelatedInfoBase::EmbedPanelForm);
    });
    OfferToHost(record, RelInfoEmbedDetailForm, [](qintptr panel, QWidget *parent) {
        return EmbedForm(panel, parent, &TDllRelatedInfoBase::EmbedDetailForm);
    });
    OfferToHost(record, RelInfoSetData, [](qintptr panel, const TRelInfoRecord *data) {
        ReadRelInfoRecord(*data, GetRelInfoByHandle(panel).data);
    });
    OfferToHost(record, RelInfoHasContent, [](qintptr panel) { return GetRelInfoByHandle(panel).HasContent(); });
    OfferToHost(record, RelInfoHasContentEx, [](qintptr panel) { return GetRelInfoByHandle(panel).HasContentEx(); });
    OfferToHost(record, RelInfoSetValue, [](qintptr panel, HostText name, HostText value) {
        GetRelInfoByHandle(panel).SetValue(QString::fromUtf16(name), QString::fromUtf16(value));
    });
    // At most HostTextCapacity - 1 characters are written, so the last place keeps its zero and
    // ends the text; a longer value is cut.
    OfferToHost(record, RelInfoGetValue, [](qintptr panel, HostText name, char16_t *value) {
        QString text;
        GetRelInfoByHandle(panel).GetValue(QString::fromUtf16(name), text);
        // The host's buffer is full of zeros.
        MoveWideChars(ApiText(text), value, std::min<qsizetype>(text.size(), HostTextCapacity - 1));
    });
    OfferToHost(record, RelInfoCommand,
                [](qintptr panel, qint32 command) { GetRelInfoByHandle(panel).HostCommand(command); });
    OfferToHost(record, RelInfoGetPreferredSize, [](qintptr panel, qint32 *width, qint32 *height) {
        // Fetched before either number is written: if this raises, the host gets 0 and its two
        // variables stay as they were.
        const QSize size = GetRelInfoByHandle(panel).GetPreferredSize();
        *width = size.width();
        *height = size.height();
        return true;
    });
}

#include "moc_host_panels.cpp"
