#pragma once

#include "dbbackends/server_backend.h"

// The catalogue in one database of a Microsoft SQL Server.
class TVakDbsDatabaseADOMSSQL : public TVakDbsDataBaseServer
{
public:
    TVakDbsDatabaseADOMSSQL();

    static bool IsDriverInstalled();

    quint8 GetDBFeatures() override { return TVakDbsDataBaseServer::GetDBFeatures() | 0x04; }
    int GetDBLimit(int kind) override;
    bool HasCreateTablePermission() override;
    QString EncodeLikeValue(const QString &text) const override;
    QString GetLikeEscapeClause(const QString &) const override { return {}; } // brackets escape
    QStringList GetDatabaseInfo() override;
    void GetReplicationState(bool &published, bool &subscribed) override;
    QStringList GetPlace() override;
    bool TableExists(const QString &table) override;
    bool GetTableIndexes(const QString &table, QStringList &indexes) override;
    void CreateTable(const TVakDataBaseTable &table, QStringList *messages) override;

protected:
    void ReadSettings() override;
    Address GetAddress() const override;
    const ErrorCodes &GetErrorCodes() const override;
    bool UsesSystemLogin() const override { return m_systemLogin; }
    void PrepareSession(SqlSession &session) override;
    Conflict FindConflict(int errorCode) const override;
    QString GetNewTableName(const QString &table) const override { return u"dbo."_s + GetDbTableName(table); }
    QStringList GetCreateTableSql(const TVakDataBaseTable &table, QStringList *messages) override;
    ColumnTypes GetColumnTypes(const TVakDataBaseTable &table, const TVakDataBaseField &field) const override;
    void CheckTable(const TVakDataBaseTable &table, QStringList *messages) override;

private:
    void ReadDatabaseProperties(SqlSession &session);
    // What switches the snapshots of the database on or off, when they are not as the settings say.
    QString GetSnapshotSql() const;

    QString m_server;
    QString m_database;
    QString m_network;
    bool m_systemLogin = false;
    bool m_snapshots = false;
    bool m_maxTypes = false;
    // Of the server that was connected last.
    QString m_version;
    QString m_collation;
    QString m_snapshotState; // "1": on
    QString m_snapshotStateName;
};

// The names of the databases on a server. Without a user the system's login counts.
QStringList LoadAvailableDatabases(const QString &server, const QString &networkLibrary, const QString &user,
                                   const QString &password);
