#pragma once

class TSqlSelect;
class TVakConfig;
class TVakDataBaseTable;
class TVakDbsDataBase;
class TVakRecord;
class TVakRecords;
class TVakSqlStatement;

// A query that a database object has open. 0 is none; released by CloseAbfrage.
using DbQuery = qintptr;

enum DbNotificationKind {
    dnBeforeInsert = 0,
    dnAfterInsert = 1,
    dnBeforeUpdate = 2,
    dnAfterUpdate = 3,
    dnBeforeDelete = 4,
    dnAfterDelete = 5
};

// Bits of GetDBFeatures that callers test.
enum DbFeature : quint8 {
    dfUnicode = 0x01,            // all tables hold wide text
    dfOptionalIndexes = 0x02,    // optional indexes take part in the index check
    dfTransactionalTables = 0x10 // tables are created inside one transaction
};

enum DbLimitKind { dlIndexLength = 0, dlStatementParameters = 1 };

// All database work goes through this interface: the library's own implementation works on a back end, the host-bound
// one passes each call to the host. Used from the user-interface thread only.
//
// Rows are named by key fields and key values, matched by position: every field must equal (or, in the Like operations,
// match) its value. Writes put what they had to change into warnings, when a list is given, and raise when they fail.
class IVakDbsNat
{
public:
    // Inserts pass the record, updates record and keys, deletes the keys only; deleting all rows passes neither.
    using OnDbsNotification =
        std::function<void(DbNotificationKind kind, const QString &table, const TVakRecord *record,
                           const QStringList *keyFields, const QStringList *keyValues)>;
    // Setting skip drops the current row of the query. It comes in true for rows that are marked as deleted.
    using OnDbsFilter = std::function<void(IVakDbsNat &sender, const QString &table, DbQuery query, bool &skip)>;
    using OnChangeDataBase = std::function<void(IVakDbsNat &sender)>;

    virtual ~IVakDbsNat() = default;

    // Connection and login
    virtual bool GetConnected() = 0;
    virtual void SetConnected(bool connect) = 0;
    // useStoredLogin lets the back end take the login kept in the configuration instead of asking.
    virtual void SetConnectedEx(bool connect, bool silent, bool useStoredLogin) = 0;
    virtual QString GetDatabaseAlias() = 0;
    virtual void SetDatabaseAlias(const QString &alias) = 0;
    virtual void SetDatabaseTyp(const QString &typeName) = 0;
    virtual QString GetDatabaseTyp() = 0;
    virtual TVakConfig &GetConfig() = 0; // raises when none is assigned
    virtual void SetConfig(TVakConfig *config) = 0;
    virtual void DBSSilentLogin(const QString &user, const QString &password) = 0;
    virtual void ForceLoginDlg() = 0;
    virtual QString DBSGetUser() = 0;
    virtual void SetUser(const QString &user) = 0;
    virtual QString DBSGetPassWord() = 0;
    virtual void SetPassWord(const QString &password) = 0;
    // Shows the back end's settings dialog.
    virtual void Configure() = 0;
    virtual bool IsTheSameDatabase(IVakDbsNat &other) = 0;
    // The back end behind this object; null for one that has none of its own.
    virtual TVakDbsDataBase *GetVakDbsDataBase() = 0;

    // Drivers and abilities
    virtual void GetDatabaseTypes(QStringList &ids, QStringList &names, bool restricted) = 0;
    virtual bool IsDBDriverAvailable(const QString &typeName) = 0;
    virtual bool IsCurrentDBDriverAvailable() = 0;
    virtual QString GetDBDriverErrorText(const QString &typeName) = 0;
    virtual QString GetCurrentDBDriverErrorText() = 0;
    virtual quint8 GetDBFeatures() = 0;
    virtual int GetDBLimit(int kind) = 0;
    virtual bool HasCreateTablePermission() = 0;
    virtual quint8 GetPersistStringType() = 0;
    virtual QStringList GetCacheQueries() = 0;

    // Events
    virtual bool GetDbsNotification() = 0;
    virtual void SetDbsNotification(bool on) = 0;
    virtual bool GetNotifyChangeDataBase() = 0;
    virtual void SetNotifyChangeDataBase(bool on) = 0;
    virtual void SetOnDbsNotification(const OnDbsNotification &event) = 0;
    virtual OnDbsNotification GetOnDbsNotification() = 0;
    virtual void SetOnDbsFilter(const OnDbsFilter &event) = 0;
    virtual OnDbsFilter GetOnDbsFilter() = 0;
    virtual void SetOnChangeDataBase(const OnChangeDataBase &event) = 0;
    virtual OnChangeDataBase GetOnChangeDataBase() = 0;
    virtual void ChangeDataBase() = 0;
    virtual void FireDbsNotification(DbNotificationKind kind, const QString &table, const TVakRecord *record,
                                     const QStringList *keyFields, const QStringList *keyValues) = 0;

    // Structure
    virtual bool GetStructureChangeMode() = 0;
    virtual void SetStructureChangeMode(bool on) = 0;
    virtual void CreateTable(const TVakDataBaseTable &table, QStringList *messages, bool skipHost = false) = 0;
    virtual bool TableExists(const QString &table) = 0;
    virtual bool FieldExists(const QString &table, const QString &field) = 0;
    virtual bool GetFieldInfo(const QString &table, const QString &field, quint8 &fieldType, int &length,
                              bool &caseInsensitive, bool lengthInChars) = 0;
    // One entry per index: its column names joined by ",". False when they cannot be determined.
    virtual bool GetTableIndexes(const QString &table, QStringList &indexes) = 0;

    // Transactions nest. An inner rollback undoes the inner level alone where the back end can do so.
    virtual void StartTransaction() = 0;
    virtual void CommitTransaction() = 0;
    virtual void RollbackTransaction() = 0;
    virtual int GetTransactionLevel() = 0;

    // Rows
    virtual void SetKeepTimeStamp(bool keep) = 0;
    virtual bool GetKeepTimeStamp() = 0;
    virtual void InsertRecord(const QString &table, const TVakRecord &record, QStringList *warnings) = 0;
    virtual int InsertRecords(const QString &table, const TVakRecords &records, QStringList *warnings) = 0;
    virtual void UpdateRecord(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                              const TVakRecord &record, QStringList *warnings) = 0;
    virtual void UpdateRecordLike(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                  const TVakRecord &record, QStringList *warnings) = 0;
    virtual void DeleteRecords(const QString &table, const QStringList &keyFields, const QStringList &keyValues) = 0;
    virtual void DeleteRecordsLike(const QString &table, const QStringList &keyFields,
                                   const QStringList &keyValues) = 0;
    // One row for each key; from a server many at once.
    virtual void DeleteRecordsByKeys(const QString &table, const QStringList &keyFields, const QList<QStringList> &keys)
    {
        for (const QStringList &key : keys)
            DeleteRecords(table, keyFields, key);
    }
    virtual void DeleteAllRecords(const QString &table) = 0;
    virtual bool RecordExists(const QString &table, const QStringList &keyFields, const QStringList &keyValues) = 0;
    virtual int GetTableRecordCount(const QString &table) = 0;
    virtual bool GetRecord(TVakRecord &record, const QString &table, const QStringList &keyFields,
                           const QStringList &keyValues) = 0;
    // These replace the content of records and return the number of rows.
    virtual int GetRecords(TVakRecords &records, const QString &table, const QStringList &keyFields,
                           const QStringList &keyValues) = 0;
    virtual int GetAllRecords(TVakRecords &records, const QString &table) = 0;
    virtual int GetRecordsMax(TVakRecords &records, const QString &table, const QStringList &keyFields,
                              const QStringList &keyValues, int maxRows) = 0;
    virtual int GetRecordsByAnyFields(TVakRecords &records, const QString &table, const QStringList &fields,
                                      const QStringList &values, bool upperCase) = 0;
    virtual int GetRecordsLikeByAnyFields(TVakRecords &records, const QString &table, const QStringList &fields,
                                          const QStringList &values, bool upperCase) = 0;

    // Blobs. A file or stream that is missing or too large leaves the stored blob alone and is reported in messages.
    virtual bool ReadBlobToFile(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                const QString &blobField, const QString &fileName) = 0;
    virtual bool ReadBlob(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                          const QString &blobField, QIODevice &stream) = 0;
    virtual void WriteBlobFromFile(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                   const QString &blobField, const QString &fileName, QStringList *messages) = 0;
    virtual void WriteBlobFromStream(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                     const QString &blobField, QIODevice &stream, QStringList *messages) = 0;

    // Queries. maxRows 0: no limit.
    virtual DbQuery CreateAbfrage(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                  const QStringList &orderFields = {}) = 0;
    virtual DbQuery CreateAbfrageMax(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                     int maxRows) = 0;
    virtual DbQuery CreateAbfrageTable(const QString &table, const QStringList &orderFields, int maxRows) = 0;
    virtual DbQuery CreateAbfrageFromTo(const QString &table, const QStringList &fields, const QStringList &fromValues,
                                        const QStringList &toValues, const QStringList &orderFields, int maxRows) = 0;
    virtual DbQuery CreateAbfrageSql(const TSqlSelect &select) = 0;
    virtual DbQuery CreateAbfrageSqlString(const QString &sql, const QStringList &paramNames,
                                           const QStringList &paramValues) = 0;
    virtual void NextRecord(DbQuery query) = 0;
    virtual bool IsEof(DbQuery query) = 0;
    virtual void CloseAbfrage(DbQuery query) = 0;
    virtual int GetAbfrageRecordCount(DbQuery query) = 0;
    virtual void GetAbfrageRecord(DbQuery query, TVakRecord &record) = 0;
    virtual QString GetFieldValueByName(DbQuery query, const QString &fieldName) = 0;
    virtual QString GetFieldValueByIndex(DbQuery query, int index) = 0;

    // Values and names as the back end writes them
    virtual bool ValueFitsField(const QString &value, const QString &table, const QString &field) = 0;
    // True when nothing was cut.
    virtual bool TruncateValueToField(const QString &value, const QString &table, const QString &field, bool keepStart,
                                      QString &result) = 0;
    virtual QString GetSqlFieldName(const QString &name) = 0;
    virtual QString GetSqlTableName(const QString &name) = 0;
    virtual QString GetSqlAliasName(const QString &name) = 0;
    virtual QString EncodeLikeValue(const QString &value) = 0;
    virtual QString EncodeStringValue(const QString &value) = 0;
    virtual QString GetLikeEscapeClause(const QString &value) = 0;
};

// A statement in the dialect of the configured database, which writes names and values as its back end does.
std::unique_ptr<TVakSqlStatement> CreateSqlStatement(IVakDbsNat &db);

// A transaction level that undoes itself unless it is committed.
class DbTransaction
{
public:
    explicit DbTransaction(IVakDbsNat &db) : m_db(&db) { db.StartTransaction(); }
    ~DbTransaction();
    void Commit() { std::exchange(m_db, nullptr)->CommitTransaction(); }
    DbTransaction(const DbTransaction &) = delete;
    DbTransaction &operator=(const DbTransaction &) = delete;

private:
    IVakDbsNat *m_db;
};

// For a run that writes many rows: while it lives nobody is told of each and, with keepTimeStamps, they stay as old as
// they are.
class BulkWriting
{
public:
    explicit BulkWriting(IVakDbsNat &db, bool keepTimeStamps = false);
    ~BulkWriting();
    BulkWriting(const BulkWriting &) = delete;
    BulkWriting &operator=(const BulkWriting &) = delete;

private:
    IVakDbsNat &m_db;
    const bool m_notification;
    const bool m_keepTimeStamp;
};

// Writes rows as they are. Whoever else wants to write them waits from then on until this transaction ends.
void HoldRows(IVakDbsNat &db, const QString &table, const QStringList &keyFields, const QStringList &keyValues);

// A query that is closed with its scope.
class OpenQuery
{
public:
    OpenQuery(IVakDbsNat &db, DbQuery query) : m_db(db), m_query(query) {}
    ~OpenQuery();
    operator DbQuery() const { return m_query; }
    OpenQuery(const OpenQuery &) = delete;
    OpenQuery &operator=(const OpenQuery &) = delete;

private:
    IVakDbsNat &m_db;
    const DbQuery m_query;
};
