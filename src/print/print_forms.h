#pragma once

#include "print/printer_settings.h"

class TCVVPEngine;

// What printing needs of later folders: its windows, which print/forms/print_windows.h installs, and the viewers.
struct PrintForms {
    std::function<void(TCVVPEngine &engine, bool fitToMainWindow)> preview;
    std::function<bool(QObject *owner, PrintJobSettings &settings, int maxPage, bool *toFile)> printDialog;
    std::function<bool(const QString &fileName)> printerSetupFileDialog;
    std::function<QString()> applicationTitle;
    // Draws a vector drawing or 3D model into a PNG file of at most this size. Without a picture there is no file.
    std::function<void(const QString &fileName, const QString &outFile, QSize &size)> renderDrawing;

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
