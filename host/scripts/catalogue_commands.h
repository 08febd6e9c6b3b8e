#pragma once

#include "host/scripts/script_runner.h"

class Catalogue;

// Commands that open catalogues and look into them.
QList<ScriptCommand> CatalogueCommands(Catalogue &catalogue);
