#pragma once

#include "import/forms/import_wizard.h"

// The import of the customer's products, see product_hierarchy_import.h. Its settings can differ between the variants
// of the configuration.

// Shows the wizard to the author.
void ShowProductHierarchyImport(QObject *owner);
// Runs by itself with the settings that were used last. The files are given as in SplitFileListText.
ImportResult ImportProductHierarchy(QObject *owner, const QString &hierarchyFiles, const QString &textFiles,
                                    const QString &logFile);
