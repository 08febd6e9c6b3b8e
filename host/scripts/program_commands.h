#pragma once

#include "host/main_window.h"
#include "host/scripts/script_runner.h"

// Commands that concern the program as a whole.
QList<ScriptCommand> ProgramCommands(MainWindow &window);
