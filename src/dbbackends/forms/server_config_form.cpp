/*
 * Lets people choose a server and then one of its databases, and keeps the login that belongs to
 * the server named at the moment. A change of the server's name replaces that login and drops the
 * known databases. When their list opens, a login is asked for if one is needed, and the names are
 * fetched with it.
 */
#include "dbbackends/forms/server_config_form.h"

#include "base/translation.h"
#include "dbbackends/forms/name_combo.h"
#include "dbbackends/native_database.h"
#include "dbbackends/server_list.h"
#include "ui/form_helpers.h"

ServerConfigForm::ServerConfigForm(TVakDbsDataBaseSQL &backEnd, QObject *owner, const Setting<QString> &server,
                                   const Setting<QString> &database, const QString &mainDatabase)
    : TConfigureForm(backEnd, owner), m_server(new NameCombo), m_database(new NameCombo), m_serverSetting(server),
      m_mainDatabase(mainDatabase)
{
    m_server->setMinimumWidth(TextWidth(*this, 40));
    m_server->OnLookUp = [type = backEnd.GetDatabaseType()] { return LoadAvailableServerlist(type); };
    m_database->OnLookUp = [this] { return LookUpDatabases(); };
    m_database->LookUpFailure = TranslateText(u"!!<Datenbanken nicht bestimmbar>"_s);
    Add(serverName, server, m_server->lineEdit());
    Add(serverDatabase, database, m_database->lineEdit());
    connect(m_server, &QComboBox::editTextChanged, this, [this] { ServerChanged(); });
}

void ServerConfigForm::ServerChanged()
{
    const bool isOwnServer = m_server->currentText() == Config().Read(m_serverSetting);
    // The stored login belongs to the stored server. Any other name starts with an empty one, so
    // that a password is not sent to a server it was not meant for.
    m_login = isOwnServer ? BackEnd().GetLogin() : DbLogin();
    m_database->Forget();
}

QStringList ServerConfigForm::LookUpDatabases()
{
    const QString server = m_server->currentText();
    DbLogin login = UsesSystemLogin() ? DbLogin() : m_login;
    // Without a server, or when the login dialog returns false, the list is simply empty and
    // nothing is raised.
    if (server.isEmpty() || (!UsesSystemLogin() && login.user.isEmpty() &&
                             !GetDatabaseDialogs().login(server, {}, m_mainDatabase, login.user, login.password)))
        return {};
    const QStringList names = LoadDatabases(server, login);
    // Not reached when LoadDatabases raises, so a mistyped password is not kept and the next
    // opening of the list asks again.
    m_login = login;
    return names;
}

bool ServerConfigForm::CheckSettings()
{
    RememberServer(BackEnd().GetDatabaseType(), m_server->currentText());
    return true;
}

#include "moc_server_config_form.cpp"
