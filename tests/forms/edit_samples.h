#pragma once

#include "forms/form_commands.h"

// Forms with edits for all kinds of fields, and the dialogs of databases, on the open catalogue.
std::vector<FormSample> EditSamples(Catalogue &catalogue);
