#pragma once

#include "import/forms/import_wizard.h"
#include "import/price_import.h"

// The import of prices, see price_import.h.

// Shows the wizard to the author; true when prices were imported.
bool ShowPriceImport(QObject *owner);

struct PriceImportRun {
    QString files; // as in SplitFileListText
    QString logFile;
    bool isUnicodeLog = false; // UTF-16, else UTF-8
    bool deleteOld = false;    // where the settings also say so
    bool withoutCountry = false;
    bool zeroAsText = false;
};
// Runs by itself with the settings that were used last, for updates. It is seen only when its owner is. What the import
// raises comes back once all is undone.
bool RunPriceImport(TVakForm &owner, const PriceImportRun &run);
