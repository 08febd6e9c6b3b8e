#pragma once

#include "dbbackends/server_backend.h"

// The catalogue in one database of a MySQL or MariaDB server.
class TVakDbsDataBaseMySQLDAC : public TVakDbsDataBaseServer
{
public:
    TVakDbsDataBaseMySQLDAC();

    static bool IsDriverInstalled();
    // The names of the databases that a login sees on a server.
    static QStringList LoadAvailableDatabases(const QString &host, int port, const QString &user,
                                              const QString &password);

    quint8 GetDBFeatures() override;
    int GetDBLimit(int kind) override;
    qint64 GetMaxBlobSize() override { return m_maxBlobSize; }
    // The way in which all tables hold their texts.
    bool IsUnicodeTable(const QString &) override { return m_isUnicode; }
    QString GetLikeEscapeClause(const QString &) const override { return {}; } // the backslash always escapes
    QStringList GetDatabaseInfo() override;
    QStringList GetPlace() override;
    void Disconnect() override;
    bool TableExists(const QString &table) override;
    bool GetTableIndexes(const QString &table, QStringList &indexes) override;

protected:
    void ReadSettings() override;
    Address GetAddress() const override;
    const ErrorCodes &GetErrorCodes() const override;
    void PrepareSession(SqlSession &session) override;
    Conflict FindConflict(int errorCode) const override;
    QStringList FindWriters() override;
    QString AdaptSql(const QString &sql) const override;
    SqlSession &GetSessionForSql(const QString &sql) override;
    QString GetSelectSql(const QString &columns, const QString &rest, int maxRows) const override;
    TMapStrToFieldInfo ReadTableFieldInfos(const QString &table) override;
    QStringList GetCreateTableSql(const TVakDataBaseTable &table, QStringList *messages) override;
    ColumnTypes GetColumnTypes(const TVakDataBaseTable &table, const TVakDataBaseField &field) const override;
    void CheckTable(const TVakDataBaseTable &table, QStringList *messages) override;
    QString GetTableOptions() const override;

private:
    void PrepareTransactions(SqlSession &session);

    QString m_host;
    int m_port = 0;
    QString m_database;
    bool m_transactions = false;
    bool m_isUnicode = true;
    bool m_hasInnoDb = true;
    bool m_undoesAfterWait = false; // the whole transaction, when its patience for a row ends
    qint64 m_maxBlobSize = std::numeric_limits<qint64>::max(); // until it is connected
    std::unique_ptr<SqlSession> m_reader;                      // cannot write; only there once it was needed
};
