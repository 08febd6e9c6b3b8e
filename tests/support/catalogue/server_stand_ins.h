#pragma once

#include "config/config_facade.h"

// With the login of MariaServer. Neither SQL Server nor Oracle can be had here. H2 speaks much of their languages and
// takes their place, with what the back ends ask their dictionaries. Each call gives the configuration a new, empty
// database, and the type of database its stand-in for the rest of the program.
void UseNewSqlServer(TVakConfig &config);
void UseNewOracle(TVakConfig &config);
