#pragma once

#include "host/scripts/script_runner.h"

class Catalogue;
class PluginLibrary;
class RunReport;

// Replaces tables of the catalogue by those that another system has written into the folder, as db/table_xml.h
// describes them, with the files of documents in its sub-folder "documents". The library changes names in the rows to
// those that the catalogue uses, and finds the files. Returns what people should know about them. False in done, and
// nothing changed, when the run was cancelled; raises CVException when it fails.
QStringList ImportTables(Catalogue &catalogue, const PluginLibrary &library, const QString &folder, RunReport &report,
                         bool &done);
// The command of the menu. Returns whether tables were imported.
bool ChooseTablesToImport(Catalogue &catalogue, const PluginLibrary &library);

QList<ScriptCommand> ImportCommands(Catalogue &catalogue, const PluginLibrary &library);
