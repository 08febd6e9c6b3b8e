#pragma once

#include "base/user_interaction.h"
#include "hostlink/host_api.h"

// The host that the library runs in.
struct HostLink {
    THostFunctionRecord *functions = nullptr;
    // What was taken out of the callback records: each procedure comes from the last record that offered it.
    THostCallbackRecord procedures;

    template <typename Signature>
    void Take(const THostCallbackRecord &record, CallbackEntry<Signature> entry)
    {
        if (Signature *procedure = record.Get(entry))
            procedures.Set(entry, procedure);
    }
};
HostLink &GetHostLink();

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

// Puts a procedure of the library into the record, if there is room for it. What it raises is shown to the user and
// never reaches the host, which gets 0.
//
//     OfferToHost<FilterChanged>(record, HostCallback::FilterChanged);
template <auto procedure, typename Result, typename... Parameters>
void OfferToHost(THostCallbackRecord &record, CallbackEntry<Result(Parameters...)> entry)
{
    record.Set(entry, [](Parameters... arguments) -> Result {
        try {
            return procedure(arguments...);
        } catch (const std::exception &e) {
            ShowExceptionMessage(e);
            return Result();
        }
    });
}
