/*
 * Offers one database interface on top of an exchangeable inner implementation. Most operations go
 * straight through Inner(); connecting, ending transactions and writing records take a detour that
 * checks, settles or normalises first. Transactions are tracked in m_fates, so that objects
 * remembering what they wrote can learn later whether it lasted. Filter changes and the wish to
 * disconnect are passed to handlers that the owner of the object may set. Queries are handles that
 * stay open until CloseAbfrage.
 */
#pragma once

#include "base/run_report.h"
#include "config/config_facade.h"
#include "db/model/record.h"
#include "db/model/sql_dialects.h"
#include "db/model/table_names.h"
#include "db/native_db.h"

// A declaration is enough, as the class below just stores and exchanges a pointer to it.
class ReadAhead;
// Incomplete here although a unique_ptr owns one: code that destroys it has to stand where the
// full type is known.
class TVakFilter;

// What becomes of a transaction, together with those around it.
enum TransactionFate { tfOpen, tfStored, tfUndone };

// The database object that all code works with: it forwards every operation to its inner implementation, normalises
// what is written, and adds the services that every database offers. Key fields and values are lists in the same order.
class TVakDbsBase : public QObject, public IVakDbsNat, public IVakDbsFieldInfo
{
    Q_OBJECT

public:
    // Has to stay without a body here. Defaulting it in the class would ask for the complete
    // TVakFilter wherever this header is included.
    ~TVakDbsBase() override;

    // Runs synchronously from NotifyFilterChanged, whenever the filter reports a change. It holds
    // one handler: assigning a second replaces the first. It may be empty.
    std::function<void(TVakDbsBase &sender)> OnFilterChanged;
    // May forbid closing; flag tells the handler why.
    std::function<void(bool flag, bool &allow)> OnBeforeDisconnect;

    // The filter belongs to this object, so the reference is valid no longer than the object
    // itself.
    TVakFilter &GetFilter() const { return *m_filter; }
    // Called by the filter's own OnChange; calling it directly tells the handler without the
    // filter having changed.
    void NotifyFilterChanged();
    // What answers questions in place of the database, none mostly. Returns the former one.
    ReadAhead *SetReadAhead(ReadAhead *readAhead) { return std::exchange(m_readAhead, readAhead); }
    // False when a handler forbids it. True when it is closed, also when it was before.
    bool CloseConnection(bool flag);

    // For objects that remember what they have written: the answer changes when the innermost open transaction, or one
    // around it, is undone, or when all are stored. Null when none is open; then everything is stored.
    std::shared_ptr<const TransactionFate> GetTransactionFate();

    // The result asks this object for names and encodings through its callbacks and must not
    // outlive it. The leading :: is needed, since otherwise the name would find this method
    // instead of the free function.
    std::unique_ptr<TVakSqlStatement> CreateSqlStatement() { return ::CreateSqlStatement(*this); }
    // Builds the SQL text and the parameters for the configured dialect and opens the query. The
    // caller has to close it, for which OpenQuery can serve.
    DbQuery OpenSqlSelect(const TSqlSelect &select);
    // Answers through GetFieldInfo, whereas FieldExists asks the inner database its own question
    // for that.
    bool DbFieldExists(const QString &table, const QString &field);
    // The configuration key of the type's settings; key is left alone for a type that has none here.
    void GetDatabaseTypeConfigKey(const QString &typeName, QString &key);

    // Turns the values of the record into their stored forms. What cannot be read as its field's type is warned of.
    void NormalizeRecordValues(const QString &table, TVakRecord &record, bool removeMultiLanguage,
                               QStringList *warnings);

    // Writes that leave the multi-language fields aside.
    void InsertRecordWithoutTexts(const QString &table, const QStringList &keyFields, const TVakRecord &record,
                                  QStringList *warnings);
    void UpdateRecordWithoutTexts(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                  const TVakRecord &record, QStringList *warnings);
    void InsertOrUpdate(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                        const TVakRecord &record, QStringList *warnings);
    void UpdateIfExists(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                        const TVakRecord &record, QStringList *warnings);

    // Replaces the records by the rest of the query, which stays open.
    bool FetchAllRecords(DbQuery query, TVakRecords &records);
    void GetRecordsWithoutBlobs(TVakRecords &records, const QString &table, const QStringList &keyFields,
                                const QStringList &keyValues, bool addEmptyBlobFields);
    bool RecordExistsByRecord(const QString &table, const QStringList &keyFields, const TVakRecord &record);
    bool RecordExistsByPrimaryKey(const QString &table, const TVakRecord &record);
    bool ExportBlobToFile(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                          const QString &blobField, const QString &fileName);
    QString ReadBlobText(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                         const QString &blobField);
    void WriteBlobText(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                       const QString &blobField, const QString &text, QStringList *messages);

    // Texts in several languages. A field holds a text number, the table SPRACHE its texts, one row a language. Texts
    // with a text id are shared by all fields that use it and kept equal.
    void DeleteRecordWithTexts(const QString &table, const QStringList &keyFields, const QStringList &keyValues);
    void DeleteRecordTextsAndRow(const QString &table, const TVakRecord &record, const QStringList &keyFields,
                                 const QStringList &keyValues, const TVakDataBaseDescription &description);
    void DeleteRecordsWithTexts(const QString &table, const QStringList &keyFields, const QStringList &keyValues);
    // fieldName is "TABLE.FIELD".
    QString GetLanguageText(const QString &fieldName, const QString &language, const QString &textNr, bool useFallback);
    // Takes table and field apart, where GetLanguageText wants them joined with a dot.
    QString GetFieldLanguageText(const QString &table, const QString &field, const QString &language,
                                 const QString &textNr, bool useFallback);
    QString EncodeTextNrSeed(const QString &seed);
    QString NewTextNr(const QString &fieldName, const QString &seed);
    void ReadMultiSprache(TVakMultiSprache &texts, const QString &fieldName, const QString &textNr,
                          TVakRecords *records = nullptr);
    bool ReadMultiSpracheByTextId(TVakMultiSprache &texts, const QString &textId);
    // Returns the text number to keep in the owning row.
    QString StoreMultiSprache(const QString &fieldName, const QString &seed, const QString &oldTextNr,
                              const TVakMultiSprache &texts, QStringList *warnings);
    // Takes the owning row from record when it is given, and puts the new text number into it.
    void StoreFieldMultiSprache(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                const QString &field, const TVakMultiSprache &texts, QStringList *warnings,
                                TVakRecord *record = nullptr);
    void DeleteFieldTexts(const QString &table, const QString &field, const QString &textNr);
    void DeleteTableTexts(const QStringList &tables);
    void WriteSpracheRows(const QString &fieldName, const QString &textNr, const TVakMultiSprache &texts,
                          QStringList *warnings, const TVakRecords *records);
    void SyncTextIdTexts(const QString &fieldName, const QString &textId, QStringList *warnings);

    // Creation and checks. Differences between the configured and the real structure go into messages.
    // Version 0 is the current one. An empty keepTables creates all tables anew.
    bool CreateDatabase(bool setVersion, QStringList *messages = nullptr, double version = 0,
                        const QStringList &keepTables = {});
    // Leaves the other arguments at their defaults: no messages, the current version and no tables
    // to keep, so everything is created anew.
    bool CreateNewDatabase(bool setVersion) { return CreateDatabase(setVersion); }
    // Works on the description that is passed in and needs no database object. Both versions are
    // doubles, the new one first, so the compiler does not notice when they are swapped.
    static bool FixFirstCreateLengths(TVakDataBaseDescription &description, double newVersion, double oldVersion);
    bool CreateTables(const TVakDataBaseDescription &description, const QStringList &tableNames, bool allTables,
                      QStringList *messages);
    // With the texts of their rows. Inside a transaction this can be undone.
    void ClearTables(const QStringList &tables);
    bool CheckTableStructure(const QString &table, QStringList *messages, bool onlyLongerInConfig);
    bool CheckDatabaseStructure(QStringList *messages, bool onlyLongerInConfig, RunReport &report = RunReport::None());
    // Who wants the bare answer passes null for messages, as IndexesMatchDescription does.
    bool CheckTableIndexes(const QString &table, QStringList *messages, bool allIndexes);
    // Single settings of the catalogue, in the table KEYVALUE.
    QString ReadKeyValue(const QString &key);
    void WriteKeyValue(const QString &key, const QString &value);

    // IVakDbsNat
    bool GetConnected() override { return Inner().GetConnected(); }
    // Closing runs through CloseConnection, so a handler can forbid it and the database stays open
    // without an error. Opening raises CVException when the driver is not available.
    void SetConnected(bool connect) override;
    // Unlike SetConnected, closes without asking OnBeforeDisconnect. Either way of closing settles
    // the open fates as stored before the inner database disconnects.
    void SetConnectedEx(bool connect, bool silent, bool useStoredLogin) override;
    QString GetDatabaseAlias() override { return Inner().GetDatabaseAlias(); }
    void SetDatabaseAlias(const QString &alias) override { Inner().SetDatabaseAlias(alias); }
    void SetDatabaseTyp(const QString &typeName) override { Inner().SetDatabaseTyp(typeName); }
    // OpenSqlSelect hands this name to the statement when it builds the text, while
    // CreateSqlStatement chooses the dialect by the type in the configuration.
    QString GetDatabaseTyp() override { return Inner().GetDatabaseTyp(); }
    // The writing methods read the database version from it at every call, so a changed version
    // counts from the next write on.
    TVakConfig &GetConfig() override { return Inner().GetConfig(); }
    void SetConfig(TVakConfig *config) override { Inner().SetConfig(config); }
    void DBSSilentLogin(const QString &user, const QString &password) override
    {
        Inner().DBSSilentLogin(user, password);
    }
    void ForceLoginDlg() override { Inner().ForceLoginDlg(); }
    QString DBSGetUser() override { return Inner().DBSGetUser(); }
    void SetUser(const QString &user) override { Inner().SetUser(user); }
    QString DBSGetPassWord() override { return Inner().DBSGetPassWord(); }
    void SetPassWord(const QString &password) override { Inner().SetPassWord(password); }
    void Configure() override { Inner().Configure(); }
    bool IsTheSameDatabase(IVakDbsNat &other) override { return Inner().IsTheSameDatabase(other); }
    TVakDbsDataBase *GetVakDbsDataBase() override { return Inner().GetVakDbsDataBase(); }
    void GetDatabaseTypes(QStringList &ids, QStringList &names, bool restricted) override
    {
        Inner().GetDatabaseTypes(ids, names, restricted);
    }
    bool IsDBDriverAvailable(const QString &typeName) override { return Inner().IsDBDriverAvailable(typeName); }
    // SetConnectedEx asks this before it opens anything.
    bool IsCurrentDBDriverAvailable() override { return Inner().IsCurrentDBDriverAvailable(); }
    QString GetDBDriverErrorText(const QString &typeName) override { return Inner().GetDBDriverErrorText(typeName); }
    // Becomes the second part of the exception text when the driver is missing.
    QString GetCurrentDBDriverErrorText() override { return Inner().GetCurrentDBDriverErrorText(); }
    // A set of bits. CreateSqlStatement tests dfUnicode to choose between the statement classes of
    // one database type.
    quint8 GetDBFeatures() override { return Inner().GetDBFeatures(); }
    int GetDBLimit(int kind) override { return Inner().GetDBLimit(kind); }
    bool HasCreateTablePermission() override { return Inner().HasCreateTablePermission(); }
    quint8 GetPersistStringType() override { return Inner().GetPersistStringType(); }
    QStringList GetCacheQueries() override { return Inner().GetCacheQueries(); }
    bool GetDbsNotification() override { return Inner().GetDbsNotification(); }
    // Who switches this off for a while should put back the value found before, not simply true,
    // or a surrounding BulkWriting loses its effect early.
    void SetDbsNotification(bool on) override { Inner().SetDbsNotification(on); }
    bool GetNotifyChangeDataBase() override { return Inner().GetNotifyChangeDataBase(); }
    // QuietConnection changes this while the connection is closed, between disconnecting and
    // connecting.
    void SetNotifyChangeDataBase(bool on) override { Inner().SetNotifyChangeDataBase(on); }
    void SetOnDbsNotification(const OnDbsNotification &event) override { Inner().SetOnDbsNotification(event); }
    OnDbsNotification GetOnDbsNotification() override { return Inner().GetOnDbsNotification(); }
    void SetOnDbsFilter(const OnDbsFilter &event) override { Inner().SetOnDbsFilter(event); }
    OnDbsFilter GetOnDbsFilter() override { return Inner().GetOnDbsFilter(); }
    void SetOnChangeDataBase(const OnChangeDataBase &event) override { Inner().SetOnChangeDataBase(event); }
    OnChangeDataBase GetOnChangeDataBase() override { return Inner().GetOnChangeDataBase(); }
    void ChangeDataBase() override { Inner().ChangeDataBase(); }
    void FireDbsNotification(DbNotificationKind kind, const QString &table, const TVakRecord *record,
                             const QStringList *keyFields, const QStringList *keyValues) override
    {
        Inner().FireDbsNotification(kind, table, record, keyFields, keyValues);
    }
    bool GetStructureChangeMode() override { return Inner().GetStructureChangeMode(); }
    void SetStructureChangeMode(bool on) override { Inner().SetStructureChangeMode(on); }
    // A default argument is taken from the type through which the call is made: calls on this
    // class use false for skipHost, whatever an override further down declares.
    void CreateTable(const TVakDataBaseTable &table, QStringList *messages, bool skipHost = false) override
    {
        Inner().CreateTable(table, messages, skipHost);
    }
    bool TableExists(const QString &table) override { return Inner().TableExists(table); }
    bool FieldExists(const QString &table, const QString &field) override { return Inner().FieldExists(table, field); }
    // The answer is in the return value, the details in the three reference parameters.
    // IsTableUpToDate passes true for lengthInChars because it compares with the described sizes.
    bool GetFieldInfo(const QString &table, const QString &field, quint8 &fieldType, int &length, bool &caseInsensitive,
                      bool lengthInChars) override
    {
        return Inner().GetFieldInfo(table, field, fieldType, length, caseInsensitive, lengthInChars);
    }
    // Clears the list first, so names left in it from an earlier call do not mix with the result.
    bool GetTableIndexes(const QString &table, QStringList &indexes) override
    {
        indexes.clear();
        return Inner().GetTableIndexes(table, indexes);
    }
    // Needs no entry in m_fates: GetTransactionFate makes one when somebody asks.
    void StartTransaction() override { Inner().StartTransaction(); }
    // Goes through EndTransaction so that the fates follow. Ending a transaction directly on
    // Inner() would leave their holders waiting with tfOpen.
    void CommitTransaction() override { EndTransaction(true); }
    // Settles the fates of this level and of those inside as undone; the ones further out stay
    // open.
    void RollbackTransaction() override { EndTransaction(false); }
    // 0 stands for no open transaction and 1 for the outermost. The fates are sorted by this
    // number, so it has to be read before a transaction ends.
    int GetTransactionLevel() override { return Inner().GetTransactionLevel(); }
    // BulkWriting sets this for its lifetime and restores the former value afterwards.
    void SetKeepTimeStamp(bool keep) override { Inner().SetKeepTimeStamp(keep); }
    bool GetKeepTimeStamp() override { return Inner().GetKeepTimeStamp(); }
    // Writes a normalised copy from database version 4 on; record itself is not changed, so the
    // caller does not see the stored forms.
    void InsertRecord(const QString &table, const TVakRecord &record, QStringList *warnings) override;
    // Normalises the rows one by one but hands them to the inner database in a single call.
    // Returns 0 for an empty list, otherwise what the inner database answers.
    int InsertRecords(const QString &table, const TVakRecords &records, QStringList *warnings) override;
    // The key values are compared as the caller gives them. They have to be in their stored form
    // already, because normalising touches the values of record alone.
    void UpdateRecord(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                      const TVakRecord &record, QStringList *warnings) override;
    void UpdateRecordLike(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                          const TVakRecord &record, QStringList *warnings) override;
    // This class adds nothing here for the texts in SPRACHE; for rows that own such texts there is
    // DeleteRecordsWithTexts.
    void DeleteRecords(const QString &table, const QStringList &keyFields, const QStringList &keyValues) override
    {
        Inner().DeleteRecords(table, keyFields, keyValues);
    }
    void DeleteRecordsLike(const QString &table, const QStringList &keyFields, const QStringList &keyValues) override
    {
        Inner().DeleteRecordsLike(table, keyFields, keyValues);
    }
    // One inner list per key, its values in the order of keyFields: with the fields A and B, the
    // keys {1, 2} and {1, 3} stand for two combinations.
    void DeleteRecordsByKeys(const QString &table, const QStringList &keyFields,
                             const QList<QStringList> &keys) override
    {
        Inner().DeleteRecordsByKeys(table, keyFields, keys);
    }
    // The counterpart that includes the texts of the rows is ClearTables.
    void DeleteAllRecords(const QString &table) override { Inner().DeleteAllRecords(table); }
    // Asks the inner database directly; an object set with SetReadAhead has no part in the answer.
    bool RecordExists(const QString &table, const QStringList &keyFields, const QStringList &keyValues) override
    {
        return Inner().RecordExists(table, keyFields, keyValues);
    }
    int GetTableRecordCount(const QString &table) override { return Inner().GetTableRecordCount(table); }
    bool GetRecord(TVakRecord &record, const QString &table, const QStringList &keyFields,
                   const QStringList &keyValues) override;
    int GetRecords(TVakRecords &records, const QString &table, const QStringList &keyFields,
                   const QStringList &keyValues) override;
    // Goes past m_readAhead, so the rows come from the inner database even while such an object is
    // set.
    int GetAllRecords(TVakRecords &records, const QString &table) override
    {
        return Inner().GetAllRecords(records, table);
    }
    // Like GetAllRecords it does not consult m_readAhead. The limit is applied by the inner
    // database, not by cutting the list here.
    int GetRecordsMax(TVakRecords &records, const QString &table, const QStringList &keyFields,
                      const QStringList &keyValues, int maxRows) override
    {
        return Inner().GetRecordsMax(records, table, keyFields, keyValues, maxRows);
    }
    int GetRecordsByAnyFields(TVakRecords &records, const QString &table, const QStringList &fields,
                              const QStringList &values, bool upperCase) override
    {
        return Inner().GetRecordsByAnyFields(records, table, fields, values, upperCase);
    }
    int GetRecordsLikeByAnyFields(TVakRecords &records, const QString &table, const QStringList &fields,
                                  const QStringList &values, bool upperCase) override
    {
        return Inner().GetRecordsLikeByAnyFields(records, table, fields, values, upperCase);
    }
    // Straight to the inner database; the rewinding that ReadBlob does has no meaning for a file
    // name.
    bool ReadBlobToFile(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                        const QString &blobField, const QString &fileName) override
    {
        return Inner().ReadBlobToFile(table, keyFields, keyValues, blobField, fileName);
    }
    // The stream is at its start afterwards.
    bool ReadBlob(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                  const QString &blobField, QIODevice &stream) override;
    // Blobs are passed on as they are: the normalising that records get before a write does not
    // take place.
    void WriteBlobFromFile(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                           const QString &blobField, const QString &fileName, QStringList *messages) override
    {
        Inner().WriteBlobFromFile(table, keyFields, keyValues, blobField, fileName, messages);
    }
    // The stream is handed over at its current position. Who has just filled it must go back to
    // the start first, as nothing here does so.
    void WriteBlobFromStream(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                             const QString &blobField, QIODevice &stream, QStringList *messages) override
    {
        Inner().WriteBlobFromStream(table, keyFields, keyValues, blobField, stream, messages);
    }
    // The empty default for orderFields holds for calls through this class; an override that names
    // another default does not change them.
    DbQuery CreateAbfrage(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                          const QStringList &orderFields = {}) override
    {
        return Inner().CreateAbfrage(table, keyFields, keyValues, orderFields);
    }
    DbQuery CreateAbfrageMax(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                             int maxRows) override
    {
        return Inner().CreateAbfrageMax(table, keyFields, keyValues, maxRows);
    }
    DbQuery CreateAbfrageTable(const QString &table, const QStringList &orderFields, int maxRows) override
    {
        return Inner().CreateAbfrageTable(table, orderFields, maxRows);
    }
    DbQuery CreateAbfrageFromTo(const QString &table, const QStringList &fields, const QStringList &fromValues,
                                const QStringList &toValues, const QStringList &orderFields, int maxRows) override
    {
        return Inner().CreateAbfrageFromTo(table, fields, fromValues, toValues, orderFields, maxRows);
    }
    // Not forwarded to the inner method of the same name. The text is built here, so names and
    // values are mapped through the virtual methods of this object, and the finished SQL goes on
    // to CreateAbfrageSqlString.
    DbQuery CreateAbfrageSql(const TSqlSelect &select) override { return OpenSqlSelect(select); }
    // Names and values belong together by position. Selects from OpenSqlSelect arrive here as
    // well, so an override in a derived class sees those too.
    DbQuery CreateAbfrageSqlString(const QString &sql, const QStringList &paramNames,
                                   const QStringList &paramValues) override
    {
        return Inner().CreateAbfrageSqlString(sql, paramNames, paramValues);
    }
    void NextRecord(DbQuery query) override { Inner().NextRecord(query); }
    bool IsEof(DbQuery query) override { return Inner().IsEof(query); }
    // Has to follow for a query that was opened, also when reading it fails. OpenQuery does it in
    // its destructor and logs an error instead of raising it.
    void CloseAbfrage(DbQuery query) override { Inner().CloseAbfrage(query); }
    int GetAbfrageRecordCount(DbQuery query) override { return Inner().GetAbfrageRecordCount(query); }
    void GetAbfrageRecord(DbQuery query, TVakRecord &record) override { Inner().GetAbfrageRecord(query, record); }
    QString GetFieldValueByName(DbQuery query, const QString &fieldName) override
    {
        return Inner().GetFieldValueByName(query, fieldName);
    }
    QString GetFieldValueByIndex(DbQuery query, int index) override
    {
        return Inner().GetFieldValueByIndex(query, index);
    }
    bool ValueFitsField(const QString &value, const QString &table, const QString &field) override
    {
        return Inner().ValueFitsField(value, table, field);
    }
    bool TruncateValueToField(const QString &value, const QString &table, const QString &field, bool keepStart,
                              QString &result) override
    {
        return Inner().TruncateValueToField(value, table, field, keepStart, result);
    }
    // This and the five methods below are what a statement from CreateSqlStatement calls back for
    // names and values. They are called virtually, so an override in a derived class takes effect
    // in the generated SQL.
    QString GetSqlFieldName(const QString &name) override { return Inner().GetSqlFieldName(name); }
    QString GetSqlTableName(const QString &name) override { return Inner().GetSqlTableName(name); }
    QString GetSqlAliasName(const QString &name) override { return Inner().GetSqlAliasName(name); }
    QString EncodeLikeValue(const QString &value) override { return Inner().EncodeLikeValue(value); }
    QString EncodeStringValue(const QString &value) override { return Inner().EncodeStringValue(value); }
    QString GetLikeEscapeClause(const QString &value) override { return Inner().GetLikeEscapeClause(value); }

protected:
    // Protected, so objects come from derived classes. Takes over the inner database, which must
    // not be null: nothing checks it before it is used.
    TVakDbsBase(std::unique_ptr<IVakDbsNat> inner, QObject *owner);
    // Const, yet gives access that allows changes: the constness of this object does not extend to
    // the inner database.
    IVakDbsNat &Inner() const { return *m_inner; }

private:
    // The shared end of commit and rollback. An inner commit does not settle anything yet but
    // moves its fates one level out; an exception from the inner database settles them as undone
    // and is passed on.
    void EndTransaction(bool commit);
    // Ends the transactions of this level and of those inside.
    void SettleFates(int level, TransactionFate fate);

    QString GetTextNrForTextId(const QString &fieldName, const QString &textId, const QString &seed,
                               QStringList *warnings, TVakRecords &rows);

    // Declared before m_inner and therefore destroyed after it. Its OnChange refers back to this
    // object.
    std::unique_ptr<TVakFilter> m_filter;
    // Set once by the constructor; Inner() dereferences it without a check.
    std::unique_ptr<IVakDbsNat> m_inner;
    // Not owned. Whoever sets it must keep the object alive and put back the pointer that
    // SetReadAhead returned.
    ReadAhead *m_readAhead = nullptr;
    // Holds levels at which somebody asked, not every open one. After an inner commit several
    // entries can share a level. The values are shared pointers because holders read them after
    // the entry has been removed.
    std::vector<std::pair<int, std::shared_ptr<TransactionFate>>> m_fates; // by the transaction's level, ascending
};

// Stores a reusable text under its text id, wherever it is used.
void StoreTextIdTexts(TVakDbsBase &database, const QString &textId, const TVakMultiSprache &texts,
                      QStringList *warnings);
