#pragma once

#include "host/scripts/form_commands.h"

// Grids, trees and the forms that are built on them.
std::vector<FormSample> GridSamples();
