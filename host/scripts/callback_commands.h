#pragma once

#include "host/scripts/script_runner.h"

class PluginLibrary;

// Commands that do what the program does with the library: call its procedures, and set what it asks for.
QList<ScriptCommand> CallbackCommands(PluginLibrary &library);
