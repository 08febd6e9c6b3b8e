#pragma once

#include "db/model/record.h"
#include "db/native_db.h"
#include "dbbackends/sql_session.h"

struct DbLogin {
    QString user;
    QString password;
    bool ask = false;       // show the login dialog first
    bool silent = false;    // no dialogs and no messages
    bool useStored = false; // take the login that the configuration keeps
};

// What all back ends share: the statements behind the operations of the database object. A back end adds how it
// connects, what its dialect has of its own, and how it makes tables.
class TVakDbsDataBaseSQL : public TVakDbsDataBase
{
public:
    using TVakDbsDataBase::TVakDbsDataBase;
    ~TVakDbsDataBaseSQL() override;

    virtual bool IsConnected() = 0;
    // The login may be replaced by what the user entered. After a cancelled login it is not connected.
    virtual void Connect(DbLogin &login) = 0;
    // What is not committed is lost. Open queries keep their rows.
    virtual void Disconnect() = 0;
    // The one that it is connected with; connecting with it again asks nobody.
    virtual DbLogin GetLogin() const { return {}; }
    virtual QStringList GetCacheQueries() = 0;

    virtual bool TableExists(const QString &table) = 0;
    virtual bool GetTableIndexes(const QString &table, QStringList &indexes) = 0;
    // Drops the table if there is one. Uncommitted changes are committed where the database does so.
    virtual void CreateTable(const TVakDataBaseTable &table, QStringList *messages);
    // The same as lines for people who give it to their server themselves. Needs no connection.
    QStringList GetCreateTableScript(const TVakDataBaseTable &table, QStringList *messages);

    // However many rows it writes, a transaction is stored or undone as a whole.
    void StartTransaction() { ++m_level; }
    void CommitTransaction() { EndLevel(true); }
    void RollbackTransaction() { EndLevel(false); }
    int GetLevel() const { return m_level; }
    // Those of this program, in all databases. Another number says that what was read before may be outdated.
    static quint64 CountWrites() { return m_writes; }

    // Outside a transaction all rows are written or none.
    virtual void InsertRecords(const QString &table, std::span<const TVakRecord> records);
    virtual void UpdateRecord(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                              const TVakRecord &record, bool like);
    void DeleteRecords(const QString &table, const QStringList &keyFields, const QList<QStringList> &keys, bool like);
    void DeleteAllRecords(const QString &table);
    // For T_STAMP. On a server it is that of the server's clock: those of its users differ, and lie in several zones.
    QString GetStampOfNow() const { return DateTimeToHexStamp(Now() + m_clockAhead); }
    // An empty blob is stored as null.
    void WriteBlob(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                   const QString &blobField, const QByteArray &blob);
    bool RecordExists(const QString &table, const QStringList &keyFields, const QStringList &keyValues);
    int CountRecords(const QString &table, const QStringList &keyFields = {}, const QStringList &keyValues = {});

    // Queries. maxRows 0: no limit.
    DbQuery OpenSelect(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                       const QStringList &orderFields, int maxRows, bool like);
    // With what the blobs hold; other queries can leave that out.
    DbQuery OpenWithBlobs(const QString &table, const QStringList &keyFields, const QStringList &keyValues);
    // The rows whose key lies between two, both included; an empty list leaves that side open.
    DbQuery OpenFromTo(const QString &table, const QStringList &keyFields, const QStringList &fromValues,
                       const QStringList &toValues, const QStringList &orderFields, int maxRows);
    // Any select with parameters "?". logText is what the message log shows in its place.
    DbQuery OpenSql(const QString &sql, const QStringList &values, const QString &logText = {});
    // From the current row on the query has only those rows that meet the select's comparisons with values: the
    // database may find more, see TVakNonUnicodeDBSqlStatement.
    void CheckRows(DbQuery query, const TSqlSelect &select);
    void CloseQuery(DbQuery query);
    ResultSet &GetResult(DbQuery query);
    const QString &GetAbfrageTableName(DbQuery query); // empty for any select
    QString GetFieldText(DbQuery query, int column);
    void ReadRecord(DbQuery query, TVakRecord &record);

protected:
    // The connection for statements on one table.
    virtual SqlSession &GetSession(const QString &table, bool write) = 0;
    // Runs what changes the rows that meet the condition, for each of these rows of its values.
    virtual void ChangeRows(const QString &table, const QString &where, std::span<const QStringList> rows,
                            const std::function<void(SqlSession &session)> &change)
    {
        Write(table, int(rows.size()), change);
    }
    // For a select that may join tables. People write their own ones, for reports: these run in a transaction and must
    // not be able to change anything. H2 sessions see to that for each select; elsewhere it takes one that only reads.
    virtual SqlSession &GetSessionForSql(const QString &sql) = 0;
    // Whether somebody has replaced what connections read from, so that a select that failed can be repeated.
    virtual bool IsReplaced() { return false; }
    // Statements come from people too, who write names as other databases take them.
    virtual QString AdaptSql(const QString &sql) const { return sql; }
    // What has become of a write that met those of others: it can be repeated, or its whole transaction is undone.
    enum class Conflict { None, Repeatable, Undone };
    virtual Conflict FindConflict(int errorCode) const { return Conflict::None; }
    // Who holds the rows that are waited for, as far as the database tells.
    virtual QStringList FindWriters() { return {}; }
    // Runs what writes rows, again while others hold them. When it raises, it has changed nothing.
    virtual void RunWrite(SqlSession &session, const std::function<void()> &write);
    // Ends a transaction level of all connections.
    virtual void LeaveLevel(int level, bool commit) = 0;

    virtual void ReadSettings() = 0;

    // The dialect. "select top 10 * from table where ..." for a limit.
    virtual QString GetSelectSql(const QString &columns, const QString &rest, int maxRows) const;
    // What makes the table and its indexes.
    virtual QStringList GetCreateTableSql(const TVakDataBaseTable &table, QStringList *messages);
    // What columns are made of. The text is for one of the field's length.
    struct ColumnTypes {
        QString longText, blob, boolean, integer, text;
    };
    virtual ColumnTypes GetColumnTypes(const TVakDataBaseTable &table, const TVakDataBaseField &field) const = 0;
    QString GetColumnType(const TVakDataBaseTable &table, const TVakDataBaseField &field) const;
    virtual void CheckTable(const TVakDataBaseTable &table, QStringList *messages) {}
    // As it is written where the table is made or dropped.
    virtual QString GetNewTableName(const QString &table) const { return GetDbTableName(table); }
    // What follows "delete from t" to reach all rows quickly.
    virtual QString GetConditionForAll(const QString &) const { return {}; }
    // What follows the columns of "create table t (...)".
    virtual QString GetTableOptions() const { return {}; }
    // What whole rows are read with. "(BLOB)" may stand in place of a blob.
    virtual QString GetAllColumns(const QString &table) { return u"*"_s; }

    // The select gives the server's time as "yyyy-mm-dd hh:nn:ss", with any fractions.
    void ReadClock(SqlSession &session, const QString &sql);
    TMapStrToFieldInfo ReadTableFieldInfos(const QString &table) override;
    // Queries that read from this connection fetch what is left.
    void DetachQueries(const SqlSession &session);
    bool HasOpenQueries(const SqlSession &session) const;

private:
    struct Query {
        DbQuery handle;
        QString table;
        const SqlSession *session;
        std::unique_ptr<ResultSet> rows;
    };

    Query &FindQuery(DbQuery query);
    // Without a table it may join several.
    std::unique_ptr<ResultSet> Select(const QString &table, const QString &sql, const QStringList &values = {},
                                      const SqlSession **used = nullptr);
    DbQuery OpenQuery(const QString &table, const QString &sql, const QStringList &values);
    QStringList EncodeValues(const QString &table, const QStringList &fields, const QStringList &values, bool like);
    void Write(const QString &table, int rowCount, const std::function<void(SqlSession &session)> &write);
    void EndLevel(bool commit);
    void BeginAgain(SqlSession &session, bool isFirstWrite);

    std::vector<Query> m_queries;
    int m_level = 0;
    TDateTime m_clockAhead = 0; // how far the server's clock is before ours
    inline static quint64 m_writes = 0;
};

// Raises CVException, with the place in front of its text, unless every field has its value.
void CheckValueCount(const QStringList &fields, const QStringList &values, const QString &place = {});

// Names go into the text of statements, and some come from outside. Raises CVException for one that would be more than
// a name.
const QString &CheckedName(const QString &name);

// Drivers know parameters by their place. Turns ":name" into "?", outside of texts, and brings the values into the
// order of the statement. One that is used twice has its value twice.
QString PlaceParameters(const QString &sql, const QStringList &names, QStringList &values);

// One entry for each index: its columns. The rows name index and column, in this order.
QStringList JoinIndexColumns(ResultSet &rows);

// The parts of statements that all back ends write alike.
QString BuildWhereClause(const TVakDbsDataBase &backEnd, const QStringList &fields, const QString &sqlOperator);
QString GetOrderByClause(const TVakDbsDataBase &backEnd, const QStringList &fields);
