#pragma once

#include "dbbackends/forms/server_config_form.h"

class TVakDbsDatabaseADOMSSQL;

// Where the catalogue's database lies on a Microsoft SQL Server.
class TDialogADOMSSQLConfig : public ServerConfigForm
{
    Q_OBJECT

public:
    TDialogADOMSSQLConfig(TVakDbsDatabaseADOMSSQL &backEnd, QObject *owner);

protected:
    QStringList LoadDatabases(const QString &server, const DbLogin &login) override;
    bool UsesSystemLogin() const override { return m_systemLogin->isChecked(); }

private:
    QComboBox *const m_network;
    QCheckBox *const m_systemLogin;
};
