#pragma once

#include "host/script_runner.h"

class PluginLibrary;

// Lets the library do a long job of the authoring program by itself, as batches do: first its name, then up to six
// texts. Nobody is asked. Raises CVException when it failed; its log says why.
void RunJob(const PluginLibrary &library, const QStringList &job);

// Commands that do what the program does with the library: call its procedures, and set what it asks for.
QList<ScriptCommand> CallbackCommands(PluginLibrary &library);
