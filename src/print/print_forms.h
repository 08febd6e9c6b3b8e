#pragma once

#include "print/printer_settings.h"

class TCVVPEngine;

// The windows of printing. The forms install them at start, see print/forms/print_windows.h.
struct PrintForms {
    std::function<void(TCVVPEngine &engine, bool fitToMainWindow)> preview;
    std::function<bool(QObject *owner, PrintJobSettings &settings, int maxPage, bool *toFile)> printDialog;
    std::function<bool(const QString &fileName)> printerSetupFileDialog;
    std::function<QString()> applicationTitle;

    static PrintForms &Current();
    // Raises CVException in a program without forms.
    template <typename Result, typename... Parameters, typename... Arguments>
    static Result Call(std::function<Result(Parameters...)> PrintForms::*form, Arguments &&...arguments)
    {
        const auto &function = Current().*form;
        if (!function)
            throw CVException(u"Programmfehler: Die Fenster zum Drucken sind nicht eingerichtet"_s);
        return function(std::forward<Arguments>(arguments)...);
    }
};
