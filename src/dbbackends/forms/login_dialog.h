#pragma once

#include "ui/vak_form.h"

class QFormLayout;
class QLineEdit;

// Asks for the login to a database. An empty user is the one who logged in last; the password is never kept.
class TVakLoginDialog : public TVakForm
{
    Q_OBJECT

public:
    // Without a server the database is a file or an alias.
    TVakLoginDialog(const QString &typeName, const QString &server, const QString &database, const QString &user,
                    const QString &password);

    // False, and the values as they were, when the user cancels.
    bool Execute(QString &user, QString &password);

private:
    QLineEdit *const m_user;
    QLineEdit *const m_password;
};

// Whom the dialog offers first. Only the name is remembered.
QString ReadLastLoginName();
void WriteLastLoginName(const QString &user);
