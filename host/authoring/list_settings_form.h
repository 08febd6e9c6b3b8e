#pragma once

#include "db/model/partslist_columns.h"
#include "ui/vak_form.h"

class QListWidget;
class TBaseFormListEdit;
class TFormSearchPartSetup;
class TFormStkListeFelderIntern;

// Lets authors set what parts lists of each type, the part search and the search window show, in the configuration's
// variant of the moment.
class ListSettingsForm : public TVakForm
{
public:
    explicit ListSettingsForm(QObject *owner);

private:
    QWidget *MakeTypesPage();
    QWidget *MakeSearchPage();
    QWidget *MakeWindowPage();
    void ShowType(int index);
    void Store();

    std::vector<TEbenenDaten> m_types;
    std::vector<bool> m_changed;
    int m_type = -1; // the one in the editor
    QListWidget *const m_names;
    TFormStkListeFelderIntern *const m_columns;
    TFormSearchPartSetup *const m_search;
    TBaseFormListEdit *const m_searchPages;
};
