#pragma once

#include "dbbackends/forms/configure_form.h"

class NameCombo;
class TVakDbsDatabaseADOMSSQL;

// Where the catalogue's database lies on a Microsoft SQL Server.
class TDialogADOMSSQLConfig : public TConfigureForm
{
    Q_OBJECT

public:
    TDialogADOMSSQLConfig(TVakDbsDatabaseADOMSSQL &backEnd, QObject *owner);

protected:
    bool CheckSettings() override;

private:
    void ServerChanged();
    QStringList LookUpDatabases();

    NameCombo *const m_server;
    NameCombo *const m_database;
    QComboBox *const m_network;
    QCheckBox *const m_systemLogin;
};
