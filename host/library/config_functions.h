#pragma once

#include "config/config_facade.h"

// Lets the library work with the settings through CallConfig. They must live until the library has ended. One for each
// process.
void OfferConfig(TVakConfig &config);
