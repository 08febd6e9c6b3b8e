#pragma once

#include "host/scripts/script_runner.h"

class Catalogue;

struct FormSample {
    QString name;
    std::function<void()> open;
};

// Commands that open the dialogs every other window is made of, with sample data, so that they can be looked at and
// tried without the feature that needs them.
QList<ScriptCommand> FormCommands(Catalogue &catalogue);
