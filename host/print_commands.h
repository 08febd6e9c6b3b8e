#pragma once

#include "host/script_runner.h"

// Commands that show, save and print a sample document.
QList<ScriptCommand> PrintCommands();
