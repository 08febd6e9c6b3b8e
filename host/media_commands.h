/*
 * Declares the factory for script commands that work on a catalogue.
 */
#pragma once

#include "host/script_runner.h"

class Catalogue;

QList<ScriptCommand> MediaCommands(Catalogue &catalogue);
