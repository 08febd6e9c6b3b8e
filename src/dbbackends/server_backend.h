#pragma once

#include "dbbackends/jdbc.h"
#include "dbbackends/sql_backend.h"

#include <QElapsedTimer>

// A catalogue in one database on a server, reached over one connection. When the server has closed it, as it does
// overnight or when it is started anew, the next statement connects again. Only a transaction ends with its connection:
// nothing more is written in it, and it cannot be committed.
class TVakDbsDataBaseServer : public TVakDbsDataBaseSQL
{
public:
    using TVakDbsDataBaseSQL::TVakDbsDataBaseSQL;
    ~TVakDbsDataBaseServer() override;

    bool IsConnected() override { return m_connected; }
    void Connect(DbLogin &login) override;
    void Disconnect() override;
    DbLogin GetLogin() const override { return {.user = m_user, .password = m_password}; }
    QStringList GetCacheQueries() override;

protected:
    // Where the database is, for its driver and for people.
    struct Address {
        QString url;
        QString server; // none: the database is an alias that its driver knows
        QString database;
    };
    // How the server and its driver number the usual failures.
    struct ErrorCodes {
        int loginRefused;
        int unknownDatabase;
        int noAnswer;
        QList<int> writingRefused = {}; // to this user
        QList<int> tooManyUsers = {};   // none: it is not told apart
    };

    virtual Address GetAddress() const = 0;
    virtual const ErrorCodes &GetErrorCodes() const = 0;
    // The system vouches for the user, so there is no login to ask for.
    virtual bool UsesSystemLogin() const { return false; }
    virtual std::unique_ptr<SqlSession> OpenSession(const QString &user, const QString &password);
    // Asks the server what the statements depend on, and sets what they need. Runs for every new connection.
    virtual void PrepareSession(SqlSession &session) {}

    SqlSession &Session();
    SqlSession &GetSession(const QString &, bool) override { return Session(); }
    SqlSession &GetSessionForSql(const QString &) override { return Session(); }
    void LeaveLevel(int level, bool commit) override;
    void RunWrite(SqlSession &session, const std::function<void()> &write) override;
    // Without the blobs: the driver would fetch all of them.
    QString GetAllColumns(const QString &table) override;

private:
    void OpenWithLogin(const DbLogin &login);
    // With the login that it had. The password may have another one by now, which is asked for then.
    void OpenAgain();
    QString Explain(const ECVJNIException &e) const;
    void CloseSession();

    std::unique_ptr<SqlSession> m_session; // none while the server does not answer
    QString m_user;
    QString m_password;
    bool m_usesStoredLogin = false; // that of the configuration
    bool m_connected = false;
    bool m_isOpening = false;
    QElapsedTimer m_lastUse;
};

// What people enter becomes part of an address, where some characters would begin something else.
const QString &CheckedAddressPart(const QString &text);
