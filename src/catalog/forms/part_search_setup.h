#pragma once

#include "ui/setting_edits.h"
#include "ui/vak_form.h"

class QCheckBox;
class TFormStkListeFelderIntern;

// The settings of the part search in the start dialog: in which fields of the parts people search, and which fields the
// result shows. The page is shown inside another form.
class TFormSearchPartSetup : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormSearchPartSetup(QObject *owner = nullptr);

    void SetSearchConfigKey(const QString &key);
    void LoadSettings();
    void SaveSettings();
    bool HasChanges() const; // since they were loaded

private:
    TFormStkListeFelderIntern *AddEditor(const QString &caption, quint16 typeMask);

    QCheckBox *const m_substitutions;
    SettingEdits m_settings;
    TFormStkListeFelderIntern *m_searched = nullptr;
    TFormStkListeFelderIntern *m_shown = nullptr;
};
