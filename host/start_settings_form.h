#pragma once

#include "ui/vak_form.h"

class QStackedWidget;
class TFormDlgExportStartOpt;
class TFormSelectStartNodePanel;
class TVakStructTreeView;

// Lets authors choose where the viewer starts: at nodes of the navigation structure, or at places in the parts
// catalogue, the documentation and the circuit diagrams. Each variant of the configuration can have its own start.
class StartSettingsForm : public TVakForm
{
public:
    explicit StartSettingsForm(QObject *owner);

private:
    bool HasStructure() const;
    bool UsesStructure() const;
    void Load();
    void ShowStartType();
    void Store();

    TFormDlgExportStartOpt *const m_options;
    TFormSelectStartNodePanel *const m_places;
    TVakStructTreeView *const m_structure;
    QStackedWidget *const m_pages;
};
