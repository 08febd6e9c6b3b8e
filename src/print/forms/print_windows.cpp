/*
 * Connects the page engine, which knows no forms, with the dialogs that serve it.
 * InstallPrintWindows puts functions into the current PrintForms, chooses the printer port and
 * registers an editor for each kind of property. The functions open modal forms on the stack and
 * hand results back through their references or their return value.
 */
#include "print/forms/print_windows.h"

#include "print/forms/field_choice.h"
#include "print/forms/filter_dialogs.h"
#include "print/forms/form_field_dialog.h"
#include "print/forms/list_dialogs.h"
#include "print/forms/print_dialog.h"
#include "print/forms/print_preview.h"
#include "print/forms/printer_panel.h"
#include "print/forms/property_dialogs.h"
#include "print/forms/system_printers.h"
#include "print/forms/text_dialog.h"
#include "print/print_forms.h"
#include "ui/form_helpers.h"

#include "base/path_map.h"

namespace
{
void ShowPreview(TCVVPEngine &engine, bool fitToMainWindow)
{
    TFormCVVakPreview form(TVakForm::GetMainForm(), engine);
    form.setWindowTitle(engine.GetPreviewCaption());
    form.ShowNote(engine.PreviewNote);
    if (engine.GetInchRulers())
        form.SetInchRulers(*engine.GetInchRulers());
    // The reference to the engine holds because ShowModal below returns before the form and its
    // handler go.
    form.OnAction = [&engine](TVakForm &owner, bool pdf) {
        if (pdf)
            engine.ExportPDF();
        else
            engine.Print(&owner);
    };
    const QWidget *mainWindow = GetMainWindow();
    if (fitToMainWindow && IsControlShowing(mainWindow)) {
        // A maximized window passes on its state; its geometry alone would give a normal window of
        // that size.
        if (mainWindow->isMaximized())
            form.setWindowState(Qt::WindowMaximized);
        else
            form.setGeometry(mainWindow->geometry());
    }
    form.ShowModal();
}

// A null toFile means that the caller cannot print to a file, and the dialog is told so. Settings
// change only after the dialog was confirmed.
bool AskHowToPrint(QObject *owner, PrintJobSettings &settings, int maxPage, bool *toFile)
{
    TFormPrintDialog dialog(owner, settings, maxPage, toFile != nullptr);
    if (!dialog.ShowModal())
        return false;
    dialog.GetSettings(settings);
    if (toFile)
        *toFile = dialog.IsForFile();
    return true;
}

bool EditSetupFile(const QString &fileName)
{
    return TFormCVPrinterSetupFileDlg(TVakForm::GetMainForm(), fileName).ShowModal();
}
} // namespace

void InstallPrintWindows()
{
    PrintForms &forms = PrintForms::Current();
    forms.preview = ShowPreview;
    forms.printDialog = AskHowToPrint;
    forms.printerSetupFileDialog = EditSetupFile;
    forms.applicationTitle = GetApplicationTitle;
    forms.chooseField = ChoosePrintField;
    // An unset and an empty variable both lead to the system's printers. The path is made absolute
    // now, so a later change of the working directory does not move the output.
    if (const QString folder = qEnvironmentVariable("CATALOGUE_PRINT_FOLDER"); !folder.isEmpty())
        PrinterPort::Install(
            std::make_unique<FolderPrinter>(PathMap::FromNative(QFileInfo(folder).absoluteFilePath())));
    else
        PrinterPort::Install(std::make_unique<SystemPrinters>());
    RegisterListPropertyEditors();
    RegisterFilterEditors();
    RegisterGeometryEditors();
    RegisterAppearanceEditors();
    RegisterFrameEditor();
    RegisterSourceEditors();
    // The class name is the key, and the cast in the editor relies on it.
    RegisterPropertyEditor(u"TPrintPropertyTextData"_s, [](TPrintProperty &property, QPoint) {
        auto &text = static_cast<TPrintPropertyTextData &>(property);
        return ExecuteTextDataDlg(text, GetTextFieldSources(text));
    });
    RegisterPropertyEditor(u"TPrintPropertyFormularFieldStyle"_s, [](TPrintProperty &property, QPoint) {
        auto &style = static_cast<TPrintPropertyFormularFieldStyle &>(property);
        return TFormFormularFieldDlg(TVakForm::GetMainForm(), style).ShowModal();
    });
}
