#pragma once

#include "host/scripts/script_runner.h"

// Commands that do what a person does with menus and windows. They reach only what a person can reach now: a component
// that is hidden, disabled or behind a modal window is a failure.
QList<ScriptCommand> WindowCommands(ScriptRunner &runner);
