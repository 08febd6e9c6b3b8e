/*
 * Offers the commands by which scripts build and query search indexes.
 */
#pragma once

#include "host/scripts/script_runner.h"

class Catalogue;

QList<ScriptCommand> SearchCommands(Catalogue &catalogue);
