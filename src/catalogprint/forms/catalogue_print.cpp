/*
 * Lays out a catalogue and sends it to preview, PDF or printer. CatalogueDocument holds the data
 * and the engine of one run, LayOutPages connects them with a layout while it is printed into the
 * engine, and PrintProcessCatalogPrint then chooses the output. InstallCataloguePrint enters these
 * functions, the dialogs and the print classes into the shared tables of the print system and has
 * to run before a catalogue is printed through them.
 */
#include "catalogprint/forms/catalogue_print.h"

#include "catalogprint/catalogue_config.h"
#include "catalogprint/forms/catalogue_dialogs.h"
#include "catalogprint/forms/order_list_print.h"
#include "catalogprint/orders/order_print_objects.h"

#include "base/file_system.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "db/module_heading.h"
#include "db/plugin_filter.h"
#include "db/renames.h"
#include "drawings/drawing_import.h"
#include "drawings/gear_factory.h"
#include "print/forms/print_windows.h"
#include "ui/vak_form.h"

CatalogueDocument::CatalogueDocument(const TVakForm &form, const VersionedKey &assembly, const QStringList &languages)
    : Data({.dbs = &form.GetDbs(), .visObject = &form.GetVisObject(), .plugins = form.GetFilterWrapper()})
{
    Data.Root = assembly;
    Data.UseDisplayFilter = true;
    // The first language leads: {"EN", "DE"} gives "EN". Without any, the language of the database
    // is used, also as the only print language, so that the list is never empty.
    Data.Language = languages.value(0, form.GetDataBaseLanguage());
    Data.SetPrintLanguages(languages.isEmpty() ? QStringList(Data.Language) : languages);
    Engine.SetTitle(GetModuleHeadingLineIfHead(form.GetDbs(), form.GetVisObject(), form.GetFilterWrapper(), assembly,
                                               TranslateText(u"!!Gesamter Katalog"_s), form.GetDataBaseLanguage(),
                                               form.GetViewerLanguage(), true));
}

bool LayOutPages(TPrintConfigBase &layout, TPrintDataObjectBase &data, TCVVPEngine &engine)
{
    constexpr bool canCancel = true;
    constexpr bool delayed = true;
    // A layout without a name shows the title of the document in the progress display.
    const QString title = layout.Name->Value.isEmpty() ? engine.GetTitle() : layout.Name->Value;
    return LayOutPages(layout, data, engine, *UserInteraction::Current().StartProgress(title, canCancel, delayed));
}

bool LayOutPages(TPrintConfigBase &layout, TPrintDataObjectBase &data, TCVVPEngine &engine, RunReport &report)
{
    data.SetReport(report);
    layout.SetDataObject(&data);
    layout.SetEngine(&engine);
    // Runs on every way out, also after an exception. The layout outlives the data, engine and
    // report of a run and would otherwise keep pointers to them.
    const auto release = qScopeGuard([&] {
        data.SetReport(RunReport::None());
        layout.SetDataObject(nullptr);
        layout.SetEngine(nullptr);
    });
    engine.SetInchRulers(layout.MassSystem->Value == msInches);
    engine.NewDocument();
    // Has to exist before PrintObject, so that it covers the whole run whose renames it reports.
    const RenameWatch renames(data.GetDbs());
    const bool isPrinted = layout.PrintObject();
    // A cancelled run ends without the warning.
    if (const QString warning = renames.GetWarning(); !warning.isEmpty() && !report.Cancelled())
        ShowInfoMessage(warning);
    return isPrinted;
}

// The settings of the printer that the output names; empty when it has none of its own.
static QString GetSetupFile(const CatalogueOutput &output, const TPrintConfigBase &config, TPrintDataObjectBase &data)
{
    QString fileName = output.setupFile;
    if (output.mode == CatalogueOutput::DeviceOfLayout) {
        // The settings of the layout take precedence over a setup file named in the output.
        fileName = config.WriteDeviceSetupFile(output.deviceName);
        // The data object keeps track of the file, so it has to stay alive until printing is over.
        data.AddTempFile(fileName);
    } else if (output.mode == CatalogueOutput::PrinterWithDefaults && fileName.isEmpty()) {
        // Default settings are written only where the output names no file of its own.
        fileName = MakeTempFileName(u"prs"_s);
        data.AddTempFile(fileName);
        WritePrinterSettingsFile(output.deviceName, {}, fileName);
    }
    return IsExistingFile(fileName) ? fileName : QString();
}

void PrintProcessCatalogPrint(TVakForm &owner, CataloguePrint print, const CatalogueOutput &output, RunReport &report)
{
    CatalogueDocument document(owner, print.assembly, print.languages);
    // Replaces the choice of the constructor, which takes the first of the languages.
    document.Data.Language = print.language;
    for (const QString &name : print.namedValues.Keys())
        document.Data.SetNamedValue(name, print.namedValues.GetValueDef(name));
    TCVVPEngine &engine = document.Engine;
    engine.SetPrinterSetupFile(GetSetupFile(output, *print.config, document.Data));
    LayOutPages(*print.config, document.Data, engine, report);
    // Comes before the test for cancelling, so that a preview still shows the pages laid out so
    // far, whereas nothing is exported or printed after a cancelled run.
    if (output.mode == CatalogueOutput::PreviewOrPrinter && output.deviceName == "PREVIEW"_L1) {
        engine.Preview(true);
        return;
    }
    if (report.Cancelled())
        return;
    if (output.mode == CatalogueOutput::PdfOrPrinter && output.deviceName == "PDF"_L1) {
        engine.ExportPDF(output.outputFile);
        return;
    }
    engine.UseOutputFile = !output.outputFile.isEmpty();
    engine.OutputFileName = output.outputFile;
    // At least one copy is printed: 0 gives one pass, 3 gives three. The pages are laid out just
    // once for all of them.
    for (int copy = 0; copy < std::max(1, output.copies); ++copy)
        engine.PrintDocument();
}

void InstallCataloguePrint(TVakConfig &config)
{
    InstallPrintWindows();
    PrintForms::Current().printCatalogue = [](TVakForm &owner, CataloguePrint print, RunReport &report) {
        PrintProcessCatalogPrint(owner, std::move(print), {}, report);
    };
    PrintForms::Current().measureDrawing = MeasureWholeDrawing;
    // The configuration is captured by reference and must live as long as this function can be
    // called. Its parameters are read anew for each drawing.
    PrintForms::Current().drawDrawing = [&config](const QString &fileName, const QSize &size) {
        TMapStrToStr params;
        LoadXvlSecurityParams(config, params);
        return DrawWholeDrawing(fileName, size, params);
    };
    PrintForms::Current().chooseOrderField = ChooseOrderField;
    RegisterCataloguePropertyEditors();
    RegisterPrintClasses();
    RegisterCataloguePrintClasses();
    RegisterOrderPrintClasses();
}
