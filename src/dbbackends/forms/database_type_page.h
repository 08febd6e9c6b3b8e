#pragma once

#include "dbbackends/forms/configure_form.h"

class QGroupBox;
class QPushButton;

// The page on which the type of a database and its settings are chosen for somebody else's catalogue: it shows and
// changes only its own values, never the live configuration. It is shown inside another form.
class TFormDBConfiguration : public TPelmarOptForm
{
    Q_OBJECT

public:
    explicit TFormDBConfiguration(QObject *owner = nullptr);

    // First of all.
    void FillTypes();
    void SelectType(const QString &id);
    QString GetSelectedType() const; // empty when none is selected
    // Shows the settings of the selected type, where it has a dialog for them.
    void EditValues();

    bool ExcludeLocalTypes = false; // those that only a program on this computer reaches cannot be chosen
    DBConfigureValues Values;
    TConfigureForm::EditLogin OnEditLogin; // for the dialogs

private:
    void DisableLocalTypes();
    void ShowMissingDrivers();
    void UpdateButtons();

    QGroupBox *const m_typeBox;
    QButtonGroup m_types; // in the order of the ids
    QStringList m_ids;
    QPushButton *const m_settings;
    QPushButton *const m_info;
    QCheckBox *const m_createOnDelete;
};
