#pragma once

#include "host/script_runner.h"

// Commands that look into drawings without showing them.
QList<ScriptCommand> DrawingCommands();
