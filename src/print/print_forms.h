#pragma once

#include "print/printer_settings.h"

#include "base/containers.h"
#include "db/model/versioned_key.h"

class RunReport;
class TCVVPEngine;
class TPrintConfigBase;
class TVakBestellListeBase;
class TVakForm;

// An assembly with everything below it, or the whole catalogue for the root.
struct CataloguePrint {
    std::unique_ptr<TPrintConfigBase> config;
    VersionedKey assembly;
    TMapStrToStr namedValues; // for the texts of the configuration
    QStringList languages;
    QString language; // of the drawings
};

// What printing needs of later folders: its windows, which print/forms/print_windows.h installs, the viewers, and the
// print of a catalogue.
struct PrintForms {
    std::function<void(TCVVPEngine &engine, bool fitToMainWindow)> preview;
    std::function<bool(QObject *owner, PrintJobSettings &settings, int maxPage, bool *toFile)> printDialog;
    std::function<bool(const QString &fileName)> printerSetupFileDialog;
    std::function<QString()> applicationTitle;
    std::function<QString(TPrintConfigBase &config, const QStringList &tables, const QString &current,
                          quint16 fieldTypes, int level)>
        chooseField;
    std::function<QString(TVakBestellListeBase &adapter, const QString &current, int level)> chooseOrderField;
    // A vector drawing or 3D model as a picture of at most this size, and the size of that picture, which is empty
    // where only drawing it tells.
    std::function<QImage(const QString &fileName, const QSize &size)> drawDrawing;
    std::function<QSize(const QString &fileName, const QSize &size)> measureDrawing;
    // Lays out the pages and shows them in the preview until the user closes it. The owner gives the catalogue.
    std::function<void(TVakForm &owner, CataloguePrint print, RunReport &report)> printCatalogue;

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
