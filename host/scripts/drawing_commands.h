#pragma once

#include "host/scripts/script_runner.h"

class Catalogue;

// Commands that look into drawings without showing them, and bring new ones into the catalogue.
QList<ScriptCommand> DrawingCommands(Catalogue &catalogue);
