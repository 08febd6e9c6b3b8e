/*
 * Answers the library's requests by calling procedures that the host has put into its function and
 * callback records, reached through the one HostLink. A lookup comes first, and where the record
 * or the procedure is missing, the result is empty and nothing is called. Texts come back in
 * buffers allocated here, or in memory that the host has to take back. Commands go another way, as
 * an event sent to a window that the host registered by name.
 */
#include "hostlink/host_link.h"

#include "base/string_lists.h"
#include "base/translation.h"
#include "db/api_records.h"

namespace
{
class Host : public HostServices
{
public:
    JNIEnv_ *GetJniEnv() override
    {
        auto *procedure = Find(HostFunction::GetJavaEnvironment);
        return procedure ? CallHost(procedure) : nullptr;
    }

    QStringList GetHostValueList(const QString &name) override
    {
        auto *procedure = Find(HostFunction::GetValueList);
        const ApiChars buffer(AllocApiWideBuffer(HostLongTextCapacity));
        // A false answer from the host counts the same as a missing procedure, and the buffer is
        // then not read.
        if (!procedure || !CallHost(procedure, ApiText(name), buffer.get(), HostLongTextCapacity))
            return {};
        return NullBasedStringWToWideStrings(buffer.get());
    }

    void SetHostValueList(const QString &name, const QStringList &list) override
    {
        if (auto *procedure = Find(HostFunction::SetValueList))
            CallHost(procedure, ApiText(name), ApiChars(WideStringsToNullBasedStringW(list)).get());
    }

    std::optional<QString> GetHostValue(const QString &name) override
    {
        // Comes from the callback procedures, not from the function record, so it can work even
        // while functions is null.
        auto *procedure = GetHostLink().procedures.Get(HostCallback::GetNamedValue);
        const ApiChars buffer(AllocApiWideBuffer(HostTextCapacity));
        if (!procedure || !CallHost(procedure, ApiText(name), buffer.get(), HostTextCapacity))
            return std::nullopt;
        return QString::fromUtf16(buffer.get());
    }

    QStringList GetHostTextList(const QString &name) override
    {
        char16_t *text = nullptr;
        auto *procedure = Find(HostFunction::GetTextList);
        // Looked up before the call, because a list fetched without ReleaseText could not be given
        // back.
        auto *release = Find(HostFunction::ReleaseText);
        if (!procedure || !release)
            return {};
        CallHost(procedure, ApiText(name), &text);
        // Runs after the result has been built, so text is still valid while the list is made from
        // it.
        const auto giveBack = qScopeGuard([&] { release(&text); });
        return NullBasedStringWToWideStrings(text);
    }

private:
    template <typename Signature>
    static Signature *Find(FunctionEntry<Signature> entry)
    {
        const THostFunctionRecord *functions = GetHostLink().functions;
        return functions ? functions->Get(entry) : nullptr;
    }
};
} // namespace

HostLink &GetHostLink()
{
    static HostLink link;
    return link;
}

std::unique_ptr<HostServices> MakeHostServices()
{
    return std::make_unique<Host>();
}

bool SendHostCommand(const QStringList &command, HostCommandEvent::Kind kind)
{
    // The map holds QPointers: a window deleted since its registration comes out as null, just
    // like a name that was never registered.
    QWidget *window = GetHostLink().windows.value(u"MAINWINDOW"_s);
    if (!window)
        return false;
    const QString text = command.join(u'\t');
    HostCommandEvent event(kind, ApiText(text));
    // sendEvent returns only after the window has handled the event, so an event on the stack is
    // enough.
    return QCoreApplication::sendEvent(window, &event);
}

void RefuseInPlugin(const char *operation)
{
    throw CVException(
        TranslateWideText(u"!!Funktion: %1 kann in Plugin nicht verwendet werden"_s).arg(QLatin1StringView(operation)));
}

void RaiseNotImplemented(const char *operation)
{
    throw CVException(TranslateWideText(u"!!Funktion: %1 ist nicht implementiert"_s).arg(QLatin1StringView(operation)));
}
