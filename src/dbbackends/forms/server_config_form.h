#pragma once

#include "dbbackends/forms/configure_form.h"

class NameCombo;

// For catalogues in one database among others on a server. Offers the names of both.
class ServerConfigForm : public TConfigureForm
{
    Q_OBJECT

protected:
    // Every server has the main database, which people log in to before they choose another.
    ServerConfigForm(TVakDbsDataBaseSQL &backEnd, QObject *owner, const Setting<QString> &server,
                     const Setting<QString> &database, const QString &mainDatabase);

    bool CheckSettings() override;
    virtual QStringList LoadDatabases(const QString &server, const DbLogin &login) = 0;
    // Then the login is empty.
    virtual bool UsesSystemLogin() const { return false; }
    void ServerChanged();

    NameCombo *const m_server;
    NameCombo *const m_database;

private:
    QStringList LookUpDatabases();

    const Setting<QString> m_serverSetting;
    const QString m_mainDatabase;
};
