#pragma once

#include "host/script_runner.h"

class MainWindow;

// Opens the start dialog on the sample catalogue, in the main window.
QList<ScriptCommand> StartCommands(MainWindow &window);
