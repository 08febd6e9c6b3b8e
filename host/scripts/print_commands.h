#pragma once

#include "host/scripts/script_runner.h"

class Catalogue;

// Commands that show, save and print a sample document and the catalogue's parts lists.
QList<ScriptCommand> PrintCommands(Catalogue &catalogue);
