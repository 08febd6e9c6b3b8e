/*
 * Puts the catalogue's database interface on top of one SQL back end that the object owns. Many
 * calls go straight through BackEnd() to that back end, while the login, the configuration
 * pointer, the event handlers and the notification switches are kept here. Which back end is made
 * depends on the id of the type, looked up in a table of factories and driver checks. Queries are
 * handles into the back end's own results: they are created, read row by row, stepped on and
 * closed, and mean nothing to another back end.
 */
#pragma once

#include "db/catalogue_db.h"
#include "dbbackends/sql_backend.h"

// Windows that the back ends ask for; the forms fill them at start. Without them a login is never asked for.
struct DatabaseDialogs {
    // Lets the user enter or change a login; false when the user cancels. server and database tell where it leads.
    std::function<bool(const QString &typeName, const QString &server, const QString &database, QString &user,
                       QString &password)>
        login;
    // Shows the settings of a back end; false when the user cancels.
    std::function<bool(TVakDbsDataBaseSQL &backEnd)> configure;
};
// One shared set, returned by reference so that the forms can assign to it. A std::function that
// nobody filled throws std::bad_function_call when it is called, so test it first.
DatabaseDialogs &GetDatabaseDialogs();

// What serves a type of database.
struct BackEndType {
    // The caller owns the result. As a std::function it also takes a lambda with captures, which
    // helps a test to hand in its own back end.
    std::function<std::unique_ptr<TVakDbsDataBaseSQL>()> create;
    // A plain function pointer: it takes static members such as
    // TVakDbsDatabaseSQLOracleNative::IsDriverInstalled, and a lambda only when that captures
    // nothing.
    bool (*isDriverInstalled)();
    QString driver;      // the name of its jar
    QString driverError; // for people, when it is not installed
};
// By the id of the type. Tests put others in their place.
std::map<QString, BackEndType> &GetBackEndTypes();
// Whether this program has the driver for a type, and if not, why.
bool IsDatabaseDriverInstalled(const QString &typeName);
QString GetDatabaseDriverError(const QString &typeName);

// The database interface over a database of the library's own. The back end is made when it is first needed, and anew
// at every connect, from the type in the configuration.
class TVakDbsNat : public IVakDbsNat
{
public:
    TVakDbsNat();
    ~TVakDbsNat() override;

    // Connection and login
    bool GetConnected() override { return m_config && m_config->HasFiles() && m_backEnd && m_backEnd->IsConnected(); }
    // Connecting and disconnecting both run through SetConnectedEx(), here neither silent nor with
    // the stored login.
    void SetConnected(bool connect) override { SetConnectedEx(connect, false, false); }
    void SetConnectedEx(bool connect, bool silent, bool useStoredLogin) override;
    // Goes through BackEnd(), so merely asking for the alias can make the back end.
    QString GetDatabaseAlias() override { return BackEnd().GetDatabaseAlias(); }
    void SetDatabaseAlias(const QString &alias) override { BackEnd().SetDatabaseAlias(alias); }
    void SetDatabaseTyp(const QString &typeName) override;
    // Looks at m_backEnd itself and answers with an empty string while there is none, so the
    // question makes no back end. The type in the configuration may already be another one, as it
    // counts only when the next back end is made.
    QString GetDatabaseTyp() override { return m_backEnd ? m_backEnd->GetDatabaseType() : QString(); }
    TVakConfig &GetConfig() override;
    // Only the pointer is kept, so the caller must keep the configuration alive as long as it is
    // set here.
    void SetConfig(TVakConfig *config) override;
    void DBSSilentLogin(const QString &user, const QString &password) override;
    // Opens no window itself. It raises a flag that the next connect looks at.
    void ForceLoginDlg() override { m_forceLogin = true; }
    QString DBSGetUser() override { return m_user; }
    // Changes the stored name only. A connection that is already open keeps the login it was made
    // with.
    void SetUser(const QString &user) override { m_user = user; }
    QString DBSGetPassWord() override { return m_password; }
    void SetPassWord(const QString &password) override { m_password = password; }
    void Configure() override;
    bool IsTheSameDatabase(IVakDbsNat &other) override;
    // The pointer leads to the object in m_backEnd. A connect puts a new one there and destroys
    // the old, so fetch the pointer again after a connect instead of keeping it.
    TVakDbsDataBase *GetVakDbsDataBase() override { return &BackEnd(); }

    // Drivers and abilities
    void GetDatabaseTypes(QStringList &ids, QStringList &names, bool restricted) override;
    bool IsDBDriverAvailable(const QString &typeName) override { return IsDatabaseDriverInstalled(typeName); }
    // Asks about the type in the configuration and not about m_backEnd, so it can be answered
    // before there is a back end.
    bool IsCurrentDBDriverAvailable() override { return IsDBDriverAvailable(GetConfig().GetDataBaseType()); }
    QString GetDBDriverErrorText(const QString &typeName) override { return GetDatabaseDriverError(typeName); }
    QString GetCurrentDBDriverErrorText() override { return GetDBDriverErrorText(GetConfig().GetDataBaseType()); }
    // A set of flags that can change while the program runs: with Oracle, dfUnicode drops out once
    // a table with columns measured in bytes has been read. Ask again rather than keep the answer.
    quint8 GetDBFeatures() override { return BackEnd().GetDBFeatures(); }
    // The Oracle back end gives 749 for dlIndexLength, 2000 for dlStatementParameters and -1 for
    // other kinds, so look for a negative answer before using it as a size.
    int GetDBLimit(int kind) override { return BackEnd().GetDBLimit(kind); }
    bool HasCreateTablePermission() override { return BackEnd().HasCreateTablePermission(); }
    quint8 GetPersistStringType() override { return BackEnd().GetPersistStringType(); }
    QStringList GetCacheQueries() override;

    // Events
    bool GetDbsNotification() override { return m_notifyChanges; }
    void SetDbsNotification(bool on) override { m_notifyChanges = on; }
    bool GetNotifyChangeDataBase() override { return m_notifyDatabase; }
    void SetNotifyChangeDataBase(bool on) override { m_notifyDatabase = on; }
    // There is one handler at a time and a new one replaces it. Code that wants to listen as well
    // must fetch the old one with GetOnDbsNotification() first and pass events on to it.
    void SetOnDbsNotification(const OnDbsNotification &event) override { m_onNotification = event; }
    OnDbsNotification GetOnDbsNotification() override { return m_onNotification; }
    void SetOnDbsFilter(const OnDbsFilter &event) override { m_onFilter = event; }
    OnDbsFilter GetOnDbsFilter() override { return m_onFilter; }
    void SetOnChangeDataBase(const OnChangeDataBase &event) override { m_onChangeDataBase = event; }
    OnChangeDataBase GetOnChangeDataBase() override { return m_onChangeDataBase; }
    void ChangeDataBase() override;
    void FireDbsNotification(DbNotificationKind kind, const QString &table, const TVakRecord *record,
                             const QStringList *keyFields, const QStringList *keyValues) override;

    // Structure
    bool GetStructureChangeMode() override { return BackEnd().structureChangeMode; }
    // The mode is a field of the back end and not of this object, so it belongs to the present
    // back end and not to the one that a later connect makes.
    void SetStructureChangeMode(bool on) override { BackEnd().structureChangeMode = on; }
    void CreateTable(const TVakDataBaseTable &table, QStringList *messages, bool skipHost) override;
    bool TableExists(const QString &table) override { return BackEnd().TableExists(table); }
    bool FieldExists(const QString &table, const QString &field) override;
    bool GetFieldInfo(const QString &table, const QString &field, quint8 &fieldType, int &length, bool &caseInsensitive,
                      bool lengthInChars) override;
    bool GetTableIndexes(const QString &table, QStringList &indexes) override;

    // Transactions
    void StartTransaction() override { BackEnd().StartTransaction(); }
    // Each StartTransaction() needs one commit or one rollback to match it. The pattern is to roll
    // back in a catch block, throw on, and commit after it.
    void CommitTransaction() override { BackEnd().CommitTransaction(); }
    void RollbackTransaction() override { BackEnd().RollbackTransaction(); }
    // Without a back end no transaction can be open, so the answer is 0 and none is made for the
    // question.
    int GetTransactionLevel() override { return m_backEnd ? m_backEnd->GetLevel() : 0; }

    // Rows
    void SetKeepTimeStamp(bool keep) override { m_keepTimeStamp = keep; }
    bool GetKeepTimeStamp() override { return m_keepTimeStamp; }
    void InsertRecord(const QString &table, const TVakRecord &record, QStringList *warnings) override;
    int InsertRecords(const QString &table, const TVakRecords &records, QStringList *warnings) override;
    // The key lists belong together by position, so both need the same length. The keys are
    // compared exactly here, as UpdateRows() gets false for like.
    void UpdateRecord(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                      const TVakRecord &record, QStringList *warnings) override
    {
        UpdateRows(table, keyFields, keyValues, record, false, warnings);
    }
    // The same path with like set to true, so one call can reach rows with different keys.
    void UpdateRecordLike(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                          const TVakRecord &record, QStringList *warnings) override
    {
        UpdateRows(table, keyFields, keyValues, record, true, warnings);
    }
    void DeleteRecords(const QString &table, const QStringList &keyFields, const QStringList &keyValues) override
    {
        DeleteRows(table, keyFields, keyValues, false);
    }
    // Differs from DeleteRecords() in the last argument alone. As the keys are compared by like,
    // one call can remove more rows than an exact key would.
    void DeleteRecordsLike(const QString &table, const QStringList &keyFields, const QStringList &keyValues) override
    {
        DeleteRows(table, keyFields, keyValues, true);
    }
    // Each entry of keys is one full key in the order of keyFields: the fields {A, B} with the
    // keys {{1, 2}, {1, 3}} stand for two keys.
    void DeleteRecordsByKeys(const QString &table, const QStringList &keyFields,
                             const QList<QStringList> &keys) override;
    void DeleteAllRecords(const QString &table) override;
    bool RecordExists(const QString &table, const QStringList &keyFields, const QStringList &keyValues) override;
    // Counted by the back end, which is not given m_onFilter here, so the filter has no say in
    // this number.
    int GetTableRecordCount(const QString &table) override { return BackEnd().CountRecords(table); }
    bool GetRecord(TVakRecord &record, const QString &table, const QStringList &keyFields,
                   const QStringList &keyValues) override;
    int GetRecords(TVakRecords &records, const QString &table, const QStringList &keyFields,
                   const QStringList &keyValues) override;
    int GetAllRecords(TVakRecords &records, const QString &table) override;
    int GetRecordsMax(TVakRecords &records, const QString &table, const QStringList &keyFields,
                      const QStringList &keyValues, int maxRows) override;
    // Shares FetchByFields() with the like variant below; the two differ in the operator they hand
    // over.
    int GetRecordsByAnyFields(TVakRecords &records, const QString &table, const QStringList &fields,
                              const QStringList &values, bool upperCase) override
    {
        return FetchByFields(records, table, fields, values, u"="_s, upperCase);
    }
    int GetRecordsLikeByAnyFields(TVakRecords &records, const QString &table, const QStringList &fields,
                                  const QStringList &values, bool upperCase) override
    {
        return FetchByFields(records, table, fields, values, u"like"_s, upperCase);
    }

    // Blobs
    bool ReadBlobToFile(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                        const QString &blobField, const QString &fileName) override;
    bool ReadBlob(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                  const QString &blobField, QIODevice &stream) override;
    void WriteBlobFromFile(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                           const QString &blobField, const QString &fileName, QStringList *messages) override;
    void WriteBlobFromStream(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                             const QString &blobField, QIODevice &stream, QStringList *messages) override;

    // Queries
    DbQuery CreateAbfrage(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                          const QStringList &orderFields) override;
    // The Oracle back end limits the rows only when maxRows is above 0; 0 or less means all of
    // them.
    DbQuery CreateAbfrageMax(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                             int maxRows) override;
    DbQuery CreateAbfrageTable(const QString &table, const QStringList &orderFields, int maxRows) override;
    DbQuery CreateAbfrageFromTo(const QString &table, const QStringList &fields, const QStringList &fromValues,
                                const QStringList &toValues, const QStringList &orderFields, int maxRows) override;
    DbQuery CreateAbfrageSql(const TSqlSelect &select) override;
    DbQuery CreateAbfrageSqlString(const QString &sql, const QStringList &paramNames,
                                   const QStringList &paramValues) override;
    // A loop tests IsEof(), reads the row and then comes here. A new query already stands on its
    // first row, so calling this before the first read would lose that row.
    void NextRecord(DbQuery query) override;
    // The handle is looked up in the present back end, so a query must not be used any more once a
    // connect has replaced the back end that gave it.
    bool IsEof(DbQuery query) override { return BackEnd().GetResult(query).IsEof(); }
    // Needed for each query that a Create method returned, also when the caller stops before the
    // end or an exception cuts the loop short.
    void CloseAbfrage(DbQuery query) override;
    int GetAbfrageRecordCount(DbQuery query) override { return BackEnd().GetResult(query).GetRecordCount(); }
    void GetAbfrageRecord(DbQuery query, TVakRecord &record) override { BackEnd().ReadRecord(query, record); }
    QString GetFieldValueByName(DbQuery query, const QString &fieldName) override;
    QString GetFieldValueByIndex(DbQuery query, int index) override { return BackEnd().GetFieldText(query, index); }

    // Values and names
    bool ValueFitsField(const QString &value, const QString &table, const QString &field) override;
    bool TruncateValueToField(const QString &value, const QString &table, const QString &field, bool keepStart,
                              QString &result) override;
    QString GetSqlFieldName(const QString &name) override { return BackEnd().GetSqlFieldName(name); }
    QString GetSqlTableName(const QString &name) override { return BackEnd().GetSqlTableName(name); }
    QString GetSqlAliasName(const QString &name) override { return BackEnd().GetSqlAliasName(name); }
    QString EncodeLikeValue(const QString &value) override { return BackEnd().EncodeLikeValue(value); }
    QString EncodeStringValue(const QString &value) override { return BackEnd().EncodeStringValue(value); }
    QString GetLikeEscapeClause(const QString &value) override { return BackEnd().GetLikeEscapeClause(value); }

private:
    // Gives a reference, so callers need no test for null. Methods that must not make a back end
    // just to answer, such as GetConnected() and GetTransactionLevel(), look at m_backEnd instead.
    TVakDbsDataBaseSQL &BackEnd();
    // The common body of UpdateRecord() and UpdateRecordLike(); like tells how the keys are
    // compared.
    void UpdateRows(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                    const TVakRecord &record, bool like, QStringList *warnings);
    void DeleteRows(const QString &table, const QStringList &keyFields, const QStringList &keyValues, bool like);
    // Closes the query.
    int FetchRecords(TVakRecords &records, const QString &table, DbQuery query);
    // sqlOperator is a piece of SQL and not a value: the methods above pass "=" or "like".
    int FetchByFields(TVakRecords &records, const QString &table, const QStringList &fields, const QStringList &values,
                      const QString &sqlOperator, bool upperCase);
    DbQuery SkipFilteredRows(DbQuery query);

    // Null until it is first needed. Putting in another destroys the old back end together with
    // the results it holds.
    std::unique_ptr<TVakDbsDataBaseSQL> m_backEnd;
    TVakConfig *m_config = nullptr; // not owned
    OnChangeDataBase m_onChangeDataBase;
    OnDbsNotification m_onNotification;
    OnDbsFilter m_onFilter;
    // The login is kept here and not in the back end, so it outlives the back end that a connect
    // replaces.
    QString m_user;
    QString m_password;
    // This switch and m_notifyDatabase are independent of each other, and both are on from the
    // start.
    bool m_notifyChanges = true;
    bool m_notifyDatabase = true;
    bool m_forceLogin = true; // the next connect asks for the login where the back end needs one
    bool m_keepTimeStamp = false;
};

// The catalogue's database object over a database that the library opens itself.
class TVakDbsExe : public TVakDbs
{
    Q_OBJECT

public:
    // The base class takes over the new TVakDbsNat, so each of these objects has its own back end,
    // login and handlers and shares no connection with another one.
    explicit TVakDbsExe(QObject *owner = nullptr) : TVakDbs(std::make_unique<TVakDbsNat>(), owner) {}
};
