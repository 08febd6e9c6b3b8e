#pragma once

#include "ui/vak_form.h"

class TFormDlgExportStartOpt;
class TMakeCDSelections;

// Lets authors choose where the viewer starts: at nodes of the navigation structure, or at places in the parts
// catalogue, the documentation and the circuit diagrams. Each variant of the configuration can have its own start.
class StartSettingsForm : public TVakForm
{
public:
    explicit StartSettingsForm(QObject *owner);

private:
    void Load();
    void Store();

    TFormDlgExportStartOpt *const m_options;
    TMakeCDSelections *const m_selections;
};
