#pragma once

#include "base/host_services.h"
#include "base/logs.h"
#include "base/user_interaction.h"
#include "hostlink/host_api.h"

#include <QPointer>
#include <QWidget>

// The host that the library runs in.
struct HostLink {
    THostFunctionRecord *functions = nullptr;
    // What was taken out of the callback records: each procedure comes from the last record that offered it.
    THostCallbackRecord procedures;
    QString version;
    bool isTooOld = false;
    QHash<QString, QPointer<QWidget>> windows; // by the names that the host gave them

    template <typename Signature>
    void Take(const THostCallbackRecord &record, CallbackEntry<Signature> entry)
    {
        if (Signature *procedure = record.Get(entry))
            procedures.Set(entry, procedure);
    }
};
HostLink &GetHostLink();

// The library's HostServices: it asks the host.
std::unique_ptr<HostServices> MakeHostServices();

// Sends a command, its code first, to the host's window "MAINWINDOW". Returns whether the host carried it out, or could
// do so.
bool SendHostCommand(const QStringList &command, HostCommandEvent::Kind kind = HostCommandEvent::Execute);

// Calls a procedure of the host. What it throws comes out as CVException.
template <typename Result, typename... Parameters, typename... Arguments>
Result CallHost(Result (*procedure)(Parameters...), Arguments &&...arguments)
{
    try {
        return procedure(std::forward<Arguments>(arguments)...);
    } catch (const std::exception &e) {
        // Not GetExceptionTextW: the host's classes are its own.
        throw CVException(QString::fromUtf8(e.what()));
    }
}

// For operations that only a program with files and a database of its own can carry out.
[[noreturn]] void RefuseInPlugin(const char *operation);
[[noreturn]] void RaiseNotImplemented(const char *operation);

// Puts a procedure of the library, a lambda without captures, into the record if there is room for it. What it raises
// is shown to the user and never reaches the host, which gets 0.
//
//     OfferToHost(record, HostCallback::FilterExists, [] { return true; });
template <typename Procedure, typename Result, typename... Parameters>
void OfferToHost(THostCallbackRecord &record, CallbackEntry<Result(Parameters...)> entry, Procedure)
{
    record.Set(entry, [](Parameters... arguments) -> Result {
        try {
            if constexpr (std::is_same_v<std::invoke_result_t<Procedure, Parameters...>, bool>)
                return ToHostBool(Procedure()(arguments...));
            else
                return Procedure()(arguments...);
        } catch (const std::exception &e) {
            ReportUnhandled(e);
            return Result();
        }
    });
}
