/*
 * Declares the script commands that build, update and query a catalogue's search indexes.
 */
#pragma once

#include "host/script_runner.h"

class Catalogue;

QList<ScriptCommand> SearchCommands(Catalogue &catalogue);
