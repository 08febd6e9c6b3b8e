#include "hostlink/host_database.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/string_lists.h"
#include "base/translation.h"
#include "db/api_records.h"

namespace
{
constexpr int NameCapacity = 3000;

// A list for one call.
class HostList
{
public:
    explicit HostList(const QStringList &list) : m_block(WideStringsToNullBasedStringW(list))
    {
        std::for_each(list.begin(), list.end(), CheckApiText);
    }
    operator HostText() const { return m_block.get(); }

private:
    ApiChars m_block;
};

// A text that the procedure writes into a buffer, which it gets as its last two arguments.
template <typename... Parameters, typename... Arguments>
QString ReadHostText(void (*procedure)(Parameters...), int capacity, Arguments... arguments)
{
    const ApiChars buffer(AllocApiWideBuffer(capacity));
    CallHost(procedure, arguments..., buffer.get(), capacity);
    return QString::fromUtf16(buffer.get());
}
} // namespace

template <typename Signature>
Signature *TVakDbsNatDll::Need(FunctionEntry<Signature> entry, const char *operation) const
{
    Signature *procedure = Find(entry);
    if (!procedure)
        RaiseNotImplemented(operation);
    return procedure;
}

TVakDbsNatDll::Nothing TVakDbsNatDll::Refuse(const char *operation) const
{
    if (m_host)
        RefuseInPlugin(operation);
    return {};
}

QString TVakDbsNatDll::ReadLogin(FunctionEntry<void(char16_t *, qint32)> entry, const char *operation) const
{
    return m_host ? ReadHostText(Need(entry, operation), NameCapacity) : QString();
}

// Encoding can double a value.
QString TVakDbsNatDll::Convert(FunctionEntry<void(HostText, char16_t *, qint32)> entry, const QString &value) const
{
    auto *procedure = Find(entry);
    return procedure ? ReadHostText(procedure, NameCapacity + 2 * int(value.size()), ApiText(value)) : QString();
}

template <typename Argument, typename Signature>
QString TVakDbsNatDll::ReadValue(FunctionEntry<Signature> entry, DbQuery query, Argument column) const
{
    auto *release = Find(HostFunction::ReleaseValue);
    char16_t *text = release ? Ask(entry, query, column) : nullptr;
    const QString value = text ? QString::fromUtf16(text) : QString();
    if (text)
        release(text);
    return value;
}

// What the host hands over is given back also when it is damaged.

bool TVakDbsNatDll::TakeRecord(char16_t *text, TVakRecord &record) const
{
    if (!text)
        return false;
    const auto giveBack = qScopeGuard([&] { Ask(HostFunction::ReleaseRecord, text); });
    ApiTextToRecord(text, record);
    return true;
}

void TVakDbsNatDll::TakeRecords(HostRecordSet set, TVakRecords &records) const
{
    records.Clear();
    if (!set)
        return;
    const auto giveBack = qScopeGuard([&] { Ask(HostFunction::ReleaseRecords, set); });
    ApiTextsToRecords(set, records);
}

void TVakDbsNatDll::TakeList(char16_t *text, QStringList &list) const
{
    if (!text)
        return;
    const auto giveBack = qScopeGuard([&] { Ask(HostFunction::ReleaseText, &text); });
    list += NullBasedStringWToWideStrings(text);
}

void TVakDbsNatDll::FetchMessages(QStringList *messages) const
{
    char16_t *text = nullptr;
    if (messages && Ask(HostFunction::GetMessages, &text))
        TakeList(text, *messages);
}

// Connection and login

QString TVakDbsNatDll::GetDatabaseTyp()
{
    return GetConfig().GetDataBaseType();
}

TVakConfig &TVakDbsNatDll::GetConfig()
{
    if (!m_config)
        throw CVException(TranslateWideText(u"!!TVakDbs wurde kein Konfigurationsobjekt zugewiesen"_s));
    return *m_config;
}

void TVakDbsNatDll::DBSSilentLogin(const QString &user, const QString &password)
{
    if (m_host)
        CallHost(Need(HostFunction::SilentLogin, "DBSSilentLogin"), ApiText(user), ApiText(password));
}

QString TVakDbsNatDll::DBSGetUser()
{
    return ReadLogin(HostFunction::GetUser, "DBSGetUser");
}

QString TVakDbsNatDll::DBSGetPassWord()
{
    return ReadLogin(HostFunction::GetPassWord, "DBSGetPassWord");
}

void TVakDbsNatDll::GetDatabaseTypes(QStringList &ids, QStringList &names, bool restricted)
{
    ids.clear();
    names.clear();
    char16_t *idList = nullptr;
    char16_t *nameList = nullptr;
    Ask(HostFunction::GetDatabaseTypes, &idList, &nameList, HostFlag(restricted));
    TakeList(idList, ids);
    TakeList(nameList, names);
}

quint8 TVakDbsNatDll::GetDBFeatures()
{
    return quint8(Ask(HostFunction::GetDBFeatures));
}

bool TVakDbsNatDll::HasCreateTablePermission()
{
    auto *procedure = Find(HostFunction::HasCreateTablePermission);
    return !procedure || CallHost(procedure);
}

// Structure

void TVakDbsNatDll::CreateTable(const TVakDataBaseTable &table, QStringList *messages, bool skipHost)
{
    if (!skipHost)
        CallHost(Need(HostFunction::CreateTable, "CreateTable"), ApiText(table.name));
}

bool TVakDbsNatDll::TableExists(const QString &table)
{
    return Ask(HostFunction::TableExists, ApiText(table));
}

bool TVakDbsNatDll::FieldExists(const QString &table, const QString &field)
{
    quint8 type = 0;
    int length = 0;
    bool caseInsensitive = false;
    return GetFieldInfo(table, field, type, length, caseInsensitive, true);
}

bool TVakDbsNatDll::GetFieldInfo(const QString &table, const QString &field, quint8 &fieldType, int &length,
                                 bool &caseInsensitive, bool lengthInChars)
{
    qint32 type = fieldType;
    qint32 size = length;
    HostBool noCase = 0;
    bool found = false;
    if (auto *procedure = Find(HostFunction::GetFieldInfo))
        found = CallHost(procedure, ApiText(table), ApiText(field), &type, &size, &noCase, HostFlag(lengthInChars));
    else if (auto *older = Find(HostFunction::GetFieldInfoInChars))
        found = CallHost(older, ApiText(table), ApiText(field), &type, &size, HostFlag(lengthInChars));
    else
        found = Ask(HostFunction::GetFieldTypeAndLength, ApiText(table), ApiText(field), &type, &size);
    fieldType = quint8(type);
    length = size;
    caseInsensitive = noCase;
    return found;
}

bool TVakDbsNatDll::GetTableIndexes(const QString &table, QStringList &indexes)
{
    const ApiChars buffer(AllocApiWideBuffer(HostLongTextCapacity));
    if (!Ask(HostFunction::GetTableIndexes, ApiText(table), buffer.get(), HostLongTextCapacity))
        return false;
    indexes = NullBasedStringWToWideStrings(buffer.get());
    return true;
}

// Transactions

void TVakDbsNatDll::StartTransaction()
{
    Ask(HostFunction::StartTransaction);
}

void TVakDbsNatDll::CommitTransaction()
{
    Ask(HostFunction::CommitTransaction);
}

void TVakDbsNatDll::RollbackTransaction()
{
    Ask(HostFunction::RollbackTransaction);
}

int TVakDbsNatDll::GetTransactionLevel()
{
    return Ask(HostFunction::GetTransactionLevel);
}

// Writing

void TVakDbsNatDll::InsertRecord(const QString &table, const TVakRecord &record, QStringList *messages)
{
    CallHost(Need(HostFunction::InsertRecord, "InsertRecord"), ApiText(table), ApiChars(RecordToApiText(record)).get());
    FetchMessages(messages);
}

int TVakDbsNatDll::InsertRecords(const QString &table, const TVakRecords &records, QStringList *messages)
{
    if (auto *procedure = Find(HostFunction::InsertRecords)) {
        const std::unique_ptr<char16_t *, decltype(&FreeApiRecordSet)> set(RecordsToApiArray(records),
                                                                           FreeApiRecordSet);
        CallHost(procedure, ApiText(table), set.get());
        FetchMessages(messages);
    } else {
        for (const TVakRecord &record : records)
            InsertRecord(table, record, messages);
    }
    return records.Count();
}

void TVakDbsNatDll::UpdateRecord(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                 const TVakRecord &record, QStringList *messages)
{
    CallHost(Need(HostFunction::UpdateRecord, "UpdateRecord"), ApiText(table), HostList(keyFields), HostList(keyValues),
             ApiChars(RecordToApiText(record)).get());
    FetchMessages(messages);
}

void TVakDbsNatDll::UpdateRecordLike(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                     const TVakRecord &record, QStringList *messages)
{
    CallHost(Need(HostFunction::UpdateRecordLike, "UpdateRecordLike"), ApiText(table), HostList(keyFields),
             HostList(keyValues), ApiChars(RecordToApiText(record)).get());
    FetchMessages(messages);
}

void TVakDbsNatDll::DeleteRecords(const QString &table, const QStringList &keyFields, const QStringList &keyValues)
{
    CallHost(Need(HostFunction::DeleteRecords, "DeleteRecords"), ApiText(table), HostList(keyFields),
             HostList(keyValues));
}

void TVakDbsNatDll::DeleteRecordsLike(const QString &table, const QStringList &keyFields, const QStringList &keyValues)
{
    CallHost(Need(HostFunction::DeleteRecordsLike, "DeleteRecordsLike"), ApiText(table), HostList(keyFields),
             HostList(keyValues));
}

void TVakDbsNatDll::DeleteAllRecords(const QString &table)
{
    CallHost(Need(HostFunction::DeleteAllRecords, "DeleteAllRecords"), ApiText(table));
}

// Reading

bool TVakDbsNatDll::RecordExists(const QString &table, const QStringList &keyFields, const QStringList &keyValues)
{
    if (auto *procedure = Find(HostFunction::RecordExists))
        return CallHost(procedure, ApiText(table), HostList(keyFields), HostList(keyValues));
    TVakRecord record;
    return GetRecord(record, table, keyFields, keyValues);
}

int TVakDbsNatDll::GetTableRecordCount(const QString &table)
{
    if (auto *procedure = Find(HostFunction::GetTableRecordCount))
        return CallHost(procedure, ApiText(table));
    const OpenQuery query(*this, CreateAbfrageTable(table, {}, 0));
    return GetAbfrageRecordCount(query);
}

bool TVakDbsNatDll::GetRecord(TVakRecord &record, const QString &table, const QStringList &keyFields,
                              const QStringList &keyValues)
{
    return TakeRecord(Ask(HostFunction::GetRecord, ApiText(table), HostList(keyFields), HostList(keyValues)), record);
}

int TVakDbsNatDll::GetRecords(TVakRecords &records, const QString &table, const QStringList &keyFields,
                              const QStringList &keyValues)
{
    if (auto *procedure = Find(HostFunction::GetRecords))
        TakeRecords(CallHost(procedure, ApiText(table), HostList(keyFields), HostList(keyValues)), records);
    return records.Count();
}

int TVakDbsNatDll::GetAllRecords(TVakRecords &records, const QString &table)
{
    if (auto *procedure = Find(HostFunction::GetAllRecords))
        TakeRecords(CallHost(procedure, ApiText(table)), records);
    return records.Count();
}

int TVakDbsNatDll::GetRecordsMax(TVakRecords &records, const QString &table, const QStringList &keyFields,
                                 const QStringList &keyValues, int maxRows)
{
    HostRecordSet set = nullptr;
    if (auto *procedure = Find(HostFunction::GetRecordsMax))
        set = CallHost(procedure, ApiText(table), HostList(keyFields), HostList(keyValues), maxRows);
    else
        set = Ask(HostFunction::GetRecordsUnlimited, ApiText(table), HostList(keyFields), HostList(keyValues));
    if (set)
        TakeRecords(set, records);
    return records.Count();
}

int TVakDbsNatDll::GetRecordsByAnyFields(TVakRecords &records, const QString &table, const QStringList &fields,
                                         const QStringList &values, bool upperCase)
{
    if (auto *procedure = Find(HostFunction::GetRecordsByAnyFields))
        TakeRecords(CallHost(procedure, ApiText(table), HostList(fields), HostList(values), upperCase), records);
    return records.Count();
}

// Blobs

bool TVakDbsNatDll::ReadBlobToFile(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                   const QString &blobField, const QString &fileName)
{
    return Ask(HostFunction::ReadBlobToFile, ApiText(table), HostList(keyFields), HostList(keyValues),
               ApiText(blobField), ApiText(PathMap::ToNative(fileName)), 0);
}

bool TVakDbsNatDll::ReadBlob(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                             const QString &blobField, QIODevice &stream)
{
    const TempFile file(u"tmp"_s);
    if (!ReadBlobToFile(table, keyFields, keyValues, blobField, file))
        return false;
    TFastMemoryStream blob;
    blob.LoadFromFile(file);
    WriteToStream(stream, blob.Memory(), blob.size());
    return true;
}

void TVakDbsNatDll::WriteBlobFromFile(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                      const QString &blobField, const QString &fileName, QStringList *messages)
{
    CallHost(Need(HostFunction::WriteBlobFromFile, "WriteBlobFromFile"), ApiText(table), HostList(keyFields),
             HostList(keyValues), ApiText(blobField), ApiText(PathMap::ToNative(fileName)));
    FetchMessages(messages);
}

void TVakDbsNatDll::WriteBlobFromStream(const QString &table, const QStringList &keyFields,
                                        const QStringList &keyValues, const QString &blobField, QIODevice &stream,
                                        QStringList *messages)
{
    const TempFile file(u"tmp"_s);
    stream.seek(0);
    TFastMemoryStream blob;
    blob.open(QIODevice::WriteOnly);
    blob.write(stream.readAll());
    blob.SaveToFile(file);
    WriteBlobFromFile(table, keyFields, keyValues, blobField, file, messages);
}

// Queries

DbQuery TVakDbsNatDll::CreateAbfrage(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                     const QStringList &orderFields)
{
    return Ask(HostFunction::CreateAbfrage, ApiText(table), HostList(keyFields), HostList(keyValues),
               HostList(orderFields));
}

DbQuery TVakDbsNatDll::CreateAbfrageMax(const QString &table, const QStringList &keyFields,
                                        const QStringList &keyValues, int maxRows)
{
    if (auto *procedure = Find(HostFunction::CreateAbfrageMax))
        return CallHost(procedure, ApiText(table), HostList(keyFields), HostList(keyValues), maxRows);
    return Ask(HostFunction::CreateAbfrageUnlimited, ApiText(table), HostList(keyFields), HostList(keyValues));
}

DbQuery TVakDbsNatDll::CreateAbfrageTable(const QString &table, const QStringList &orderFields, int maxRows)
{
    if (auto *procedure = Find(HostFunction::CreateAbfrageTable))
        return CallHost(procedure, ApiText(table), HostList(orderFields), maxRows);
    return Ask(HostFunction::CreateAbfrageTableUnlimited, ApiText(table), HostList(orderFields));
}

DbQuery TVakDbsNatDll::CreateAbfrageFromTo(const QString &table, const QStringList &fields,
                                           const QStringList &fromValues, const QStringList &toValues,
                                           const QStringList &orderFields, int maxRows)
{
    if (auto *procedure = Find(HostFunction::CreateAbfrageFromTo)) {
        return CallHost(procedure, ApiText(table), HostList(fields), HostList(fromValues), HostList(toValues),
                        HostList(orderFields), maxRows);
    }
    return Ask(HostFunction::CreateAbfrageFromToUnlimited, ApiText(table), HostList(fields), HostList(fromValues),
               HostList(toValues), HostList(orderFields));
}

DbQuery TVakDbsNatDll::CreateAbfrageSqlString(const QString &sql, const QStringList &paramNames,
                                              const QStringList &paramValues)
{
    return Ask(HostFunction::CreateAbfrageSqlString, ApiText(sql), HostList(paramNames), HostList(paramValues));
}

void TVakDbsNatDll::NextRecord(DbQuery query)
{
    Ask(HostFunction::NextRecord, query);
}

bool TVakDbsNatDll::IsEof(DbQuery query)
{
    auto *procedure = Find(HostFunction::IsEof);
    return !procedure || CallHost(procedure, query);
}

void TVakDbsNatDll::CloseAbfrage(DbQuery query)
{
    Ask(HostFunction::CloseAbfrage, query);
}

int TVakDbsNatDll::GetAbfrageRecordCount(DbQuery query)
{
    return Ask(HostFunction::GetAbfrageRecordCount, query);
}

void TVakDbsNatDll::GetAbfrageRecord(DbQuery query, TVakRecord &record)
{
    TakeRecord(Ask(HostFunction::GetAbfrageRecord, query), record);
}

QString TVakDbsNatDll::GetFieldValueByName(DbQuery query, const QString &fieldName)
{
    return ReadValue(HostFunction::GetFieldValueByName, query, ApiText(fieldName));
}

QString TVakDbsNatDll::GetFieldValueByIndex(DbQuery query, int index)
{
    return ReadValue(HostFunction::GetFieldValueByIndex, query, index);
}

// Values and names

bool TVakDbsNatDll::ValueFitsField(const QString &value, const QString &table, const QString &field)
{
    auto *procedure = Find(HostFunction::ValueFitsField);
    return !procedure || CallHost(procedure, ApiText(value), ApiText(table), ApiText(field));
}

bool TVakDbsNatDll::TruncateValueToField(const QString &value, const QString &table, const QString &field,
                                         bool keepStart, QString &result)
{
    QString cut = value;
    if (auto *procedure = Find(HostFunction::TruncateValueToField)) {
        const ApiChars buffer(AllocApiWideBuffer(int(value.size()) + 1));
        CopyTextToWideBuffer(value, buffer.get(), value.size() + 1);
        CallHost(procedure, buffer.get(), ApiText(table), ApiText(field), HostFlag(keepStart));
        cut = QString::fromUtf16(buffer.get());
    } else {
        while (!cut.isEmpty() && !ValueFitsField(cut, table, field))
            cut.chop(1);
    }
    result = cut;
    return cut.size() == value.size();
}

QString TVakDbsNatDll::GetSqlFieldName(const QString &name)
{
    if (!m_host || m_host->Get(HostFunction::GetSqlFieldName))
        return Convert(HostFunction::GetSqlFieldName, name);
    const QString tableName = GetSqlTableName(name);
    return tableName.mid(tableName.lastIndexOf(u'.') + 1);
}

QString TVakDbsNatDll::GetSqlTableName(const QString &name)
{
    return Convert(HostFunction::GetSqlTableName, name);
}

QString TVakDbsNatDll::GetSqlAliasName(const QString &name)
{
    return Convert(HostFunction::GetSqlAliasName, name);
}

QString TVakDbsNatDll::EncodeLikeValue(const QString &value)
{
    return Convert(HostFunction::EncodeLikeValue, value);
}

QString TVakDbsNatDll::EncodeStringValue(const QString &value)
{
    return Convert(HostFunction::EncodeStringValue, value);
}

QString TVakDbsNatDll::GetLikeEscapeClause(const QString &value)
{
    return Convert(HostFunction::GetLikeEscapeClause, value);
}
