#pragma once

#include "host/scripts/script_runner.h"

class Catalogue;
class PluginLibrary;

// Tables of the catalogue as XML files in a folder, see db/table_xml.h. Those that another system has written bring the
// files of their documents in the sub-folder "documents", and the library changes names in their rows to those that the
// catalogue uses. What this program has exported comes back as it was.

// The commands of the menu. The first one says what will be lost, and returns whether tables were replaced.
bool ChooseTablesToImport(Catalogue &catalogue, const PluginLibrary &library);
void ChooseFolderToExport(Catalogue &catalogue);

// The same without questions.
QList<ScriptCommand> TableCommands(Catalogue &catalogue, const PluginLibrary &library);
