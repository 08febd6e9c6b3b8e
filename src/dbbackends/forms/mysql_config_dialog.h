#pragma once

#include "dbbackends/forms/configure_form.h"

class NameCombo;
class TVakDbsDataBaseMySQLDAC;

// Where the catalogue's database lies on a MySQL or MariaDB server.
class TDialogMySQLDACConfig : public TConfigureForm
{
    Q_OBJECT

public:
    TDialogMySQLDACConfig(TVakDbsDataBaseMySQLDAC &backEnd, QObject *owner);

protected:
    bool CheckSettings() override;

private:
    void ServerChanged();
    QStringList LookUpDatabases();

    NameCombo *const m_server;
    QSpinBox *const m_port;
    NameCombo *const m_database;
};
