#pragma once

#include "db/model/partslist_columns.h"
#include "ui/vak_form.h"

class QListWidget;
class TFormSearchPartSetup;
class TFormStkListeFelderIntern;

// Lets authors set what the parts lists of each type and the part search show, in the configuration's variant of the
// moment.
class ListSettingsForm : public TVakForm
{
public:
    explicit ListSettingsForm(QObject *owner);

private:
    QWidget *MakeTypesPage();
    QWidget *MakeSearchPage();
    void ShowType(int index);
    void Store();

    std::vector<TEbenenDaten> m_types;
    std::vector<bool> m_changed;
    int m_type = -1; // the one in the editor
    QListWidget *const m_names;
    TFormStkListeFelderIntern *const m_columns;
    TFormSearchPartSetup *const m_search;
};
