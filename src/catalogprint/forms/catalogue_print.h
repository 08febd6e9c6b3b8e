#pragma once

#include "catalogprint/catalogue_data.h"
#include "print/page_engine.h"
#include "print/print_forms.h"

class TVakForm;

// Where a printed catalogue goes.
struct CatalogueOutput {
    enum Mode : quint8 { PreviewOrPrinter = 0, PdfOrPrinter = 1, DeviceOfLayout = 2, PrinterWithDefaults = 3 };

    Mode mode = PreviewOrPrinter;
    QString deviceName = u"PREVIEW"_s; // this, "PDF", a printer, or a device of the configuration
    QString setupFile;                 // settings of the printer; one that does not exist is ignored
    int copies = 1;
    QString outputFile; // of the PDF, or in place of the printer; without it the user is asked for the PDF
};

// Prints into a new document of the engine. False when nothing was printed, or when it was cancelled.
bool LayOutPages(TPrintConfigBase &layout, TPrintDataObjectBase &data, TCVVPEngine &engine); // shows its progress
bool LayOutPages(TPrintConfigBase &layout, TPrintDataObjectBase &data, TCVVPEngine &engine, RunReport &report);

// The pages of a catalogue, or of what lies below an assembly, as a configuration lays them out. Their drawings are
// files that live as long as this.
class CatalogueDocument
{
public:
    // The form gives the catalogue. Without languages it is printed in that of the database.
    CatalogueDocument(const TVakForm &form, const VersionedKey &assembly, const QStringList &languages = {});
    bool Print(TPrintConfigBase &layout) { return LayOutPages(layout, Data, Engine); }

    TCVVPEngine Engine;
    TPrintDataObjectCatalog Data;
};

// Lays out and puts out. What was ready when the run was cancelled can still be seen in the preview.
void PrintProcessCatalogPrint(TVakForm &owner, CataloguePrint print, const CatalogueOutput &output, RunReport &report);

// Makes everything ready that prints a catalogue. Host and library call it once at start; the settings live as long as
// they print.
void InstallCataloguePrint(TVakConfig &config);
