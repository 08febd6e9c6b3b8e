#pragma once

#include "import/forms/import_wizard.h"

// The import of the machines' documentation, see documentation_import.h.

// Shows the wizard to the author.
void ShowDeviceDocumentationImport(QObject *owner);
// Runs by itself with the settings that were used last. The files are given as in SplitFileListText.
ImportResult ImportDeviceDocumentation(QObject *owner, const QString &usageFiles, const QString &teiSeiFiles,
                                       const QString &logFile);
