#pragma once

#include "host/scripts/script_runner.h"

class Catalogue;

// The whole program, from its command line to its exit code. Scripts also get the further commands.
int RunHost(int argc, char **argv, QList<ScriptCommand> (*moreCommands)(Catalogue &catalogue) = nullptr);
