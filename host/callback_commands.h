#pragma once

#include "host/script_runner.h"

class PluginLibrary;

// Commands that do what the program does with the library: call its procedures, and set what it asks for.
QList<ScriptCommand> CallbackCommands(PluginLibrary &library);

// Runs one of the library's long jobs without a person, by its name and up to six texts. False when it failed.
bool RunJob(const PluginLibrary &library, const QStringList &nameAndTexts);
