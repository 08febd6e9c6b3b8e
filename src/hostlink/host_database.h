#pragma once

#include "db/catalogue_db.h"
#include "hostlink/host_link.h"

// The host's database, reached through its function record. Connection, transactions and queries are the host's;
// handles of queries are its own.
//
// Without a record, or where the host does not offer a procedure, questions are answered as for a database that is
// closed and empty, or through older procedures of the host. Writes raise, for they would be lost.
class TVakDbsNatDll : public IVakDbsNat
{
public:
    void SetHostRecord(const THostFunctionRecord *record) { m_host = record; }

    bool GetConnected() override { return Ask(HostFunction::GetConnected); }
    void SetConnected(bool connect) override { Ask(HostFunction::SetConnected, HostFlag(connect)); }
    void SetConnectedEx(bool connect, bool silent, bool useStoredLogin) override { SetConnected(connect); }
    QString GetDatabaseTyp() override;
    TVakConfig &GetConfig() override;
    void SetConfig(TVakConfig *config) override { m_config = config; }
    void DBSSilentLogin(const QString &user, const QString &password) override;
    QString DBSGetUser() override;
    QString DBSGetPassWord() override;
    TVakDbsDataBase *GetVakDbsDataBase() override { return nullptr; }

    void GetDatabaseTypes(QStringList &ids, QStringList &names, bool restricted) override;
    bool IsDBDriverAvailable(const QString &typeName) override { return true; }
    bool IsCurrentDBDriverAvailable() override { return true; }
    quint8 GetDBFeatures() override;
    bool HasCreateTablePermission() override;

    bool GetDbsNotification() override { return Ask(HostFunction::GetDbsNotification); }
    void SetDbsNotification(bool on) override { Ask(HostFunction::SetDbsNotification, HostFlag(on)); }
    bool GetNotifyChangeDataBase() override { return Ask(HostFunction::GetNotifyChangeDataBase); }
    void SetNotifyChangeDataBase(bool on) override { Ask(HostFunction::SetNotifyChangeDataBase, HostFlag(on)); }

    bool GetStructureChangeMode() override { return Ask(HostFunction::GetStructureChangeMode); }
    void SetStructureChangeMode(bool on) override { Ask(HostFunction::SetStructureChangeMode, HostFlag(on)); }
    // The host creates the table from its own description.
    void CreateTable(const TVakDataBaseTable &table, QStringList *messages, bool skipHost = false) override;
    bool TableExists(const QString &table) override;
    bool FieldExists(const QString &table, const QString &field) override;
    bool GetFieldInfo(const QString &table, const QString &field, quint8 &fieldType, int &length, bool &caseInsensitive,
                      bool lengthInChars) override;
    bool GetTableIndexes(const QString &table, QStringList &indexes) override;

    void StartTransaction() override;
    void CommitTransaction() override;
    void RollbackTransaction() override;
    int GetTransactionLevel() override;

    void SetKeepTimeStamp(bool keep) override { Ask(HostFunction::SetKeepTimeStamp, HostFlag(keep)); }
    bool GetKeepTimeStamp() override { return Ask(HostFunction::GetKeepTimeStamp); }
    void InsertRecord(const QString &table, const TVakRecord &record, QStringList *messages) override;
    int InsertRecords(const QString &table, const TVakRecords &records, QStringList *messages) override;
    void UpdateRecord(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                      const TVakRecord &record, QStringList *messages) override;
    void UpdateRecordLike(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                          const TVakRecord &record, QStringList *messages) override;
    void DeleteRecords(const QString &table, const QStringList &keyFields, const QStringList &keyValues) override;
    void DeleteRecordsLike(const QString &table, const QStringList &keyFields, const QStringList &keyValues) override;
    void DeleteAllRecords(const QString &table) override;
    bool RecordExists(const QString &table, const QStringList &keyFields, const QStringList &keyValues) override;
    int GetTableRecordCount(const QString &table) override;
    bool GetRecord(TVakRecord &record, const QString &table, const QStringList &keyFields,
                   const QStringList &keyValues) override;
    int GetRecords(TVakRecords &records, const QString &table, const QStringList &keyFields,
                   const QStringList &keyValues) override;
    int GetAllRecords(TVakRecords &records, const QString &table) override;
    int GetRecordsMax(TVakRecords &records, const QString &table, const QStringList &keyFields,
                      const QStringList &keyValues, int maxRows) override;
    int GetRecordsByAnyFields(TVakRecords &records, const QString &table, const QStringList &fields,
                              const QStringList &values, bool upperCase) override;

    bool ReadBlobToFile(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                        const QString &blobField, const QString &fileName) override;
    bool ReadBlob(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                  const QString &blobField, QIODevice &stream) override;
    void WriteBlobFromFile(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                           const QString &blobField, const QString &fileName, QStringList *messages) override;
    void WriteBlobFromStream(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                             const QString &blobField, QIODevice &stream, QStringList *messages) override;

    DbQuery CreateAbfrage(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                          const QStringList &orderFields = {}) override;
    DbQuery CreateAbfrageMax(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                             int maxRows) override;
    DbQuery CreateAbfrageTable(const QString &table, const QStringList &orderFields, int maxRows) override;
    DbQuery CreateAbfrageFromTo(const QString &table, const QStringList &fields, const QStringList &fromValues,
                                const QStringList &toValues, const QStringList &orderFields, int maxRows) override;
    DbQuery CreateAbfrageSqlString(const QString &sql, const QStringList &paramNames,
                                   const QStringList &paramValues) override;
    void NextRecord(DbQuery query) override;
    bool IsEof(DbQuery query) override;
    void CloseAbfrage(DbQuery query) override;
    int GetAbfrageRecordCount(DbQuery query) override;
    void GetAbfrageRecord(DbQuery query, TVakRecord &record) override;
    QString GetFieldValueByName(DbQuery query, const QString &fieldName) override;
    QString GetFieldValueByIndex(DbQuery query, int index) override;

    bool ValueFitsField(const QString &value, const QString &table, const QString &field) override;
    bool TruncateValueToField(const QString &value, const QString &table, const QString &field, bool keepStart,
                              QString &result) override;
    QString GetSqlFieldName(const QString &name) override;
    QString GetSqlTableName(const QString &name) override;
    QString GetSqlAliasName(const QString &name) override;
    QString EncodeLikeValue(const QString &value) override;
    QString EncodeStringValue(const QString &value) override;
    QString GetLikeEscapeClause(const QString &value) override;

    // Refused once there is a host: these concern the connection that it owns, or belong to the layer above.
    QString GetDatabaseAlias() override { return Refuse("GetDatabaseAlias"); }
    void SetDatabaseAlias(const QString &) override { Refuse("SetDatabaseAlias"); }
    void SetDatabaseTyp(const QString &) override { Refuse("SetDatabaseTyp"); }
    void ForceLoginDlg() override { Refuse("ForceLoginDlg"); }
    void SetUser(const QString &) override { Refuse("SetUser"); }
    void SetPassWord(const QString &) override { Refuse("SetPassWord"); }
    void Configure() override { Refuse("Configure"); }
    bool IsTheSameDatabase(IVakDbsNat &) override { return Refuse("IsTheSameDatabase"); }
    QString GetDBDriverErrorText(const QString &) override { return Refuse("GetDBDriverErrorText"); }
    QString GetCurrentDBDriverErrorText() override { return Refuse("GetCurrentDBDriverErrorText"); }
    int GetDBLimit(int) override { return Refuse("GetDBLimit"); }
    quint8 GetPersistStringType() override { return Refuse("GetPersistStringType"); }
    QStringList GetCacheQueries() override { return Refuse("GetCacheQueries"); }
    void SetOnDbsNotification(const OnDbsNotification &) override { Refuse("SetOnDbsNotification"); }
    OnDbsNotification GetOnDbsNotification() override { return Refuse("GetOnDbsNotification"); }
    void SetOnDbsFilter(const OnDbsFilter &) override { Refuse("SetOnDbsFilter"); }
    OnDbsFilter GetOnDbsFilter() override { return Refuse("GetOnDbsFilter"); }
    void SetOnChangeDataBase(const OnChangeDataBase &) override { Refuse("SetOnChangeDataBase"); }
    OnChangeDataBase GetOnChangeDataBase() override { return Refuse("GetOnChangeDataBase"); }
    void ChangeDataBase() override { Refuse("ChangeDataBase"); }
    void FireDbsNotification(DbNotificationKind, const QString &, const TVakRecord *, const QStringList *,
                             const QStringList *) override
    {
        Refuse("FireDbsNotification");
    }
    int GetRecordsLikeByAnyFields(TVakRecords &, const QString &, const QStringList &, const QStringList &,
                                  bool) override
    {
        return Refuse("GetRecordsLikeByAnyFields");
    }
    DbQuery CreateAbfrageSql(const TSqlSelect &) override { return Refuse("CreateAbfrageSql"); }

private:
    static constexpr qint32 HostFlag(bool value) { return value ? -1 : 0; }

    // The empty value of any type.
    struct Nothing {
        template <typename Value>
        operator Value() const
        {
            return {};
        }
    };
    Nothing Refuse(const char *operation) const;
    // Null where the host does not offer the procedure.
    template <typename Signature>
    Signature *Find(FunctionEntry<Signature> entry) const
    {
        return m_host ? m_host->Get(entry) : nullptr;
    }
    // Raises.
    template <typename Signature>
    Signature *Need(FunctionEntry<Signature> entry, const char *operation) const;
    // The empty value where the host does not offer the procedure.
    template <typename Result, typename... Parameters, typename... Arguments>
    Result Ask(FunctionEntry<Result(Parameters...)> entry, Arguments... arguments) const
    {
        auto *procedure = Find(entry);
        return procedure ? CallHost(procedure, arguments...) : Result();
    }
    QString ReadLogin(FunctionEntry<void(char16_t *, qint32)> entry, const char *operation) const;
    // The procedure writes its answer for the value into a buffer.
    QString Convert(FunctionEntry<void(HostText, char16_t *, qint32)> entry, const QString &value) const;
    template <typename Argument, typename Signature>
    QString ReadValue(FunctionEntry<Signature> entry, DbQuery query, Argument column) const;
    // These give the memory back to the host.
    bool TakeRecord(char16_t *text, TVakRecord &record) const;
    void TakeRecords(HostRecordSet set, TVakRecords &records) const;
    void TakeList(char16_t *text, QStringList &list) const;
    // What the last write reported, added to messages unless they are null.
    void FetchMessages(QStringList *messages) const;

    const THostFunctionRecord *m_host = nullptr;
    TVakConfig *m_config = nullptr;
};

// The database object that the library shares with its host.
class TVakDbsDll : public TVakDbs
{
    Q_OBJECT

public:
    explicit TVakDbsDll(QObject *owner = nullptr) : TVakDbs(std::make_unique<TVakDbsNatDll>(), owner) {}

    void SetHostRecord(const THostFunctionRecord *record)
    {
        static_cast<TVakDbsNatDll &>(Inner()).SetHostRecord(record);
    }
};
