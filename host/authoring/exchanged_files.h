#pragma once

#include "base/run_report.h"
#include "db/catalogue_db.h"

// What goes along with exported tables: the settings of their catalogue with the files that these name, such as icons,
// and the files of its documents. What belongs to one place stays there: the database, its login and folders.

// Beside the tables, in the folder of the export.
void ExportSettings(TVakConfig &config, const QString &folder);
// Into the project file of a catalogue that is not open. False when the export has none.
bool ImportSettings(const QString &folder, const QString &projectFile);

// Those that the catalogue names and that lie in the first folder, which is that of its documents or of an export. What
// an export lacks was told when it was made.
void CopyDocuments(TVakDbs &database, const QString &from, const QString &to, RunReport &report, bool tellMissing);
// In the folder of an export.
QString ExportedDocuments(const QString &folder);
