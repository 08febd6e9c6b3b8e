#pragma once

#include "dbbackends/forms/server_config_form.h"

class TVakDbsDataBaseMySQLDAC;

// Where the catalogue's database lies on a MySQL or MariaDB server.
class TDialogMySQLDACConfig : public ServerConfigForm
{
    Q_OBJECT

public:
    TDialogMySQLDACConfig(TVakDbsDataBaseMySQLDAC &backEnd, QObject *owner);

protected:
    QStringList LoadDatabases(const QString &server, const DbLogin &login) override;

private:
    QSpinBox *const m_port;
};
