#pragma once

#include "dbbackends/server_backend.h"

// The catalogue in the tables of one owner in an Oracle database. Oracle knows no empty text, so one blank stands for
// it.
class TVakDbsDatabaseSQLOracleNative : public TVakDbsDataBaseServer
{
public:
    TVakDbsDatabaseSQLOracleNative();

    static bool IsDriverInstalled();

    quint8 GetDBFeatures() override;
    int GetDBLimit(int kind) override;
    bool IsUnicodeTable(const QString &table) override { return !m_tablesInBytes.contains(table); }
    QString GetDbTableName(const QString &name) const override;
    // Statements that join tables name columns by table or alias, and no owner may stand there. The session knows it.
    QString GetSqlTableName(const QString &name) const override { return LowerCaseText(name); }
    QString GetSqlAliasName(const QString &name) const override { return LowerCaseText(name); }
    QStringList GetDatabaseInfo() override;
    QStringList GetPlace() override;
    bool TableExists(const QString &table) override;
    bool GetTableIndexes(const QString &table, QStringList &indexes) override;
    void UpdateRecord(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                      const TVakRecord &record, bool like) override;

protected:
    void ReadSettings() override;
    Address GetAddress() const override;
    const ErrorCodes &GetErrorCodes() const override;
    std::unique_ptr<SqlSession> OpenSession(const QString &user, const QString &password) override;
    void PrepareSession(SqlSession &session) override;
    QString GetSelectSql(const QString &columns, const QString &rest, int maxRows) const override;
    TMapStrToFieldInfo ReadTableFieldInfos(const QString &table) override;
    QStringList GetCreateTableSql(const TVakDataBaseTable &table, QStringList *messages) override;
    ColumnTypes GetColumnTypes(const TVakDataBaseTable &table, const TVakDataBaseField &field) const override;

private:
    QString m_alias;
    QString m_owner;
    bool m_insertsForUpdate = false;
    bool m_clobs = false;
    QStringList m_initStatements;
    QSet<QString> m_tablesInBytes; // their columns hold so many bytes, not characters
};
