#pragma once

#include "forms/form_commands.h"

// Grids, trees and the forms that are built on them.
std::vector<FormSample> GridSamples();
