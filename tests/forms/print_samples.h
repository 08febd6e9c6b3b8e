#pragma once

#include "forms/form_commands.h"

// The dialogs of printers and print objects, and the controls that they are made of.
std::vector<FormSample> PrintSamples();
