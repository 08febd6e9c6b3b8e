#pragma once

#include "base/logs.h"
#include "base/user_interaction.h"

#include <concepts>
#include <functional>

// Makes a slot, or any other callback of Qt, of a function that may raise: Qt lets no exception through, so it is
// shown.
//
//     connect(button, &QPushButton::clicked, this, Guarded([this] { SaveRecord(); }));
//     connect(button, &QPushButton::clicked, this, Guarded(this, &TRecordForm::SaveRecord));
template <typename Call>
auto Guarded(Call call)
{
    return [call = std::move(call)](auto &&...arguments) mutable requires std::invocable<Call &, decltype(arguments)...>
    {
        try {
            std::invoke(call, std::forward<decltype(arguments)>(arguments)...);
        } catch (const std::exception &e) {
            ReportUnhandled(e);
        }
    };
}

template <typename Object, typename Class, typename Result, typename... Arguments>
auto Guarded(Object *object, Result (Class::*method)(Arguments...))
{
    return Guarded([object, method](Arguments... arguments) { (object->*method)(arguments...); });
}
