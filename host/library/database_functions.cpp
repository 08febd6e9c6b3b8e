#include "host/library/database_functions.h"

#include "base/string_lists.h"
#include "db/api_records.h"
#include "hostlink/host_records.h"

// The procedures carry no object, so they find the database here. What fails is thrown, as the library expects it.

namespace
{
TVakDbs *database = nullptr;
QStringList messages; // of the last write

QStringList List(HostText list)
{
    return NullBasedStringWToWideStrings(list);
}

QStringList *NewMessages()
{
    messages.clear();
    return &messages;
}

TVakRecord Record(HostText text)
{
    TVakRecord record;
    ApiTextToRecord(text, record);
    return record;
}

// Runs a read that fills records.
template <typename Read>
HostRecordSet ReadRecords(Read read)
{
    TVakRecords records;
    read(records);
    return RecordsToApiArray(records);
}

void OfferState(THostFunctionRecord &record)
{
    using namespace HostFunction;
    record.Set(StartTransaction, [] { database->StartTransaction(); });
    record.Set(CommitTransaction, [] { database->CommitTransaction(); });
    record.Set(RollbackTransaction, [] { database->RollbackTransaction(); });
    record.Set(GetTransactionLevel, [] { return database->GetTransactionLevel(); });
    record.Set(SetConnected, [](qint32 connect) { database->SetConnected(connect != 0); });
    record.Set(GetConnected, [] { return ToHostBool(database->GetConnected()); });
    record.Set(SetDbsNotification, [](qint32 on) { database->SetDbsNotification(on != 0); });
    record.Set(GetDbsNotification, [] { return ToHostBool(database->GetDbsNotification()); });
    record.Set(SetStructureChangeMode, [](qint32 on) { database->SetStructureChangeMode(on != 0); });
    record.Set(GetStructureChangeMode, [] { return ToHostBool(database->GetStructureChangeMode()); });
    record.Set(SetNotifyChangeDataBase, [](qint32 on) { database->SetNotifyChangeDataBase(on != 0); });
    record.Set(GetNotifyChangeDataBase, [] { return ToHostBool(database->GetNotifyChangeDataBase()); });
    record.Set(SetKeepTimeStamp, [](qint32 keep) { database->SetKeepTimeStamp(keep != 0); });
    record.Set(GetKeepTimeStamp, [] { return ToHostBool(database->GetKeepTimeStamp()); });
    record.Set(SilentLogin, [](HostText user, HostText password) {
        database->DBSSilentLogin(ToQString(user), ToQString(password));
    });
    record.Set(GetPassWord, [](char16_t *password, qint32 capacity) {
        CopyTextToWideBuffer(database->DBSGetPassWord(), password, capacity);
    });
    record.Set(GetUser,
               [](char16_t *user, qint32 capacity) { CopyTextToWideBuffer(database->DBSGetUser(), user, capacity); });
    record.Set(GetDBFeatures, [] { return qint32(database->GetDBFeatures()); });
    record.Set(GetDatabaseTypes, [](char16_t **ids, char16_t **names, qint32 restricted) {
        QStringList idList;
        QStringList nameList;
        database->GetDatabaseTypes(idList, nameList, restricted != 0);
        *ids = WideStringsToNullBasedStringW(idList);
        *names = WideStringsToNullBasedStringW(nameList);
    });
    record.Set(HasCreateTablePermission, [] { return ToHostBool(database->HasCreateTablePermission()); });
}

void OfferRows(THostFunctionRecord &record)
{
    using namespace HostFunction;
    record.Set(GetRecords, [](HostText table, HostText names, HostText values) {
        return ReadRecords(
            [&](TVakRecords &records) { database->GetRecords(records, ToQString(table), List(names), List(values)); });
    });
    record.Set(GetRecordsUnlimited, record.Get(GetRecords));
    record.Set(GetRecordsMax, [](HostText table, HostText names, HostText values, qint32 maxRows) {
        return ReadRecords([&](TVakRecords &records) {
            database->GetRecordsMax(records, ToQString(table), List(names), List(values), maxRows);
        });
    });
    record.Set(GetAllRecords, [](HostText table) {
        return ReadRecords([&](TVakRecords &records) { database->GetAllRecords(records, ToQString(table)); });
    });
    record.Set(GetRecordsByAnyFields, [](HostText table, HostText names, HostText values, qint32 upperCase) {
        return ReadRecords([&](TVakRecords &records) {
            database->GetRecordsByAnyFields(records, ToQString(table), List(names), List(values),
                                            (upperCase & 0xFF) != 0);
        });
    });
    record.Set(GetRecord, [](HostText table, HostText names, HostText values) -> char16_t * {
        TVakRecord row;
        return database->GetRecord(row, ToQString(table), List(names), List(values)) ? RecordToApiText(row) : nullptr;
    });
    record.Set(RecordExists, [](HostText table, HostText names, HostText values) {
        return ToHostBool(database->RecordExists(ToQString(table), List(names), List(values)));
    });
    record.Set(GetTableRecordCount, [](HostText table) { return database->GetTableRecordCount(ToQString(table)); });

    record.Set(InsertRecord, [](HostText table, HostText row) {
        database->InsertRecord(ToQString(table), Record(row), NewMessages());
    });
    record.Set(InsertRecords, [](HostText table, const char16_t *const *rows) {
        TVakRecords records;
        ApiTextsToRecords(rows, records);
        database->InsertRecords(ToQString(table), records, NewMessages());
    });
    record.Set(UpdateRecord, [](HostText table, HostText names, HostText values, HostText row) {
        database->UpdateRecord(ToQString(table), List(names), List(values), Record(row), NewMessages());
    });
    record.Set(UpdateRecordLike, [](HostText table, HostText names, HostText values, HostText row) {
        database->UpdateRecordLike(ToQString(table), List(names), List(values), Record(row), NewMessages());
    });
    record.Set(DeleteRecords, [](HostText table, HostText names, HostText values) {
        database->DeleteRecords(ToQString(table), List(names), List(values));
    });
    record.Set(DeleteRecordsLike, [](HostText table, HostText names, HostText values) {
        database->DeleteRecordsLike(ToQString(table), List(names), List(values));
    });
    record.Set(DeleteAllRecords, [](HostText table) { database->DeleteAllRecords(ToQString(table)); });
    record.Set(GetMessages, [](char16_t **text) {
        *text = messages.isEmpty() ? nullptr : WideStringsToNullBasedStringW(messages);
        return ToHostBool(*text);
    });

    record.Set(ReadBlobToFile,
               [](HostText table, HostText names, HostText values, HostText blobField, HostText fileName, qintptr) {
                   return ToHostBool(database->ReadBlobToFile(ToQString(table), List(names), List(values),
                                                              ToQString(blobField), FromHostPath(ToQString(fileName))));
               });
    record.Set(WriteBlobFromFile,
               [](HostText table, HostText names, HostText values, HostText blobField, HostText fileName) {
                   database->WriteBlobFromFile(ToQString(table), List(names), List(values), ToQString(blobField),
                                               FromHostPath(ToQString(fileName)), NewMessages());
               });

    record.Set(ReleaseRecord, FreeWideChars);
    record.Set(ReleaseRecords, FreeApiRecordSet);
    record.Set(ReleaseValue, FreeWideChars);
    record.Set(ReleaseText, [](char16_t **text) { FreeWideChars(std::exchange(*text, nullptr)); });
}

void OfferQueries(THostFunctionRecord &record)
{
    using namespace HostFunction;
    record.Set(CreateAbfrage, [](HostText table, HostText names, HostText values, HostText orderFields) {
        return database->CreateAbfrage(ToQString(table), List(names), List(values), List(orderFields));
    });
    record.Set(CreateAbfrageMax, [](HostText table, HostText names, HostText values, qint32 maxRows) {
        return database->CreateAbfrageMax(ToQString(table), List(names), List(values), maxRows);
    });
    record.Set(CreateAbfrageUnlimited, [](HostText table, HostText names, HostText values) {
        return database->CreateAbfrageMax(ToQString(table), List(names), List(values), 0);
    });
    record.Set(CreateAbfrageTable, [](HostText table, HostText orderFields, qint32 maxRows) {
        return database->CreateAbfrageTable(ToQString(table), List(orderFields), maxRows);
    });
    record.Set(CreateAbfrageTableUnlimited, [](HostText table, HostText orderFields) {
        return database->CreateAbfrageTable(ToQString(table), List(orderFields), 0);
    });
    record.Set(CreateAbfrageFromTo, [](HostText table, HostText names, HostText fromValues, HostText toValues,
                                       HostText orderFields, qint32 maxRows) {
        return database->CreateAbfrageFromTo(ToQString(table), List(names), List(fromValues), List(toValues),
                                             List(orderFields), maxRows);
    });
    record.Set(CreateAbfrageFromToUnlimited,
               [](HostText table, HostText names, HostText fromValues, HostText toValues, HostText orderFields) {
                   return database->CreateAbfrageFromTo(ToQString(table), List(names), List(fromValues), List(toValues),
                                                        List(orderFields), 0);
               });
    record.Set(CreateAbfrageSqlString, [](HostText sql, HostText names, HostText values) {
        return database->CreateAbfrageSqlString(ToQString(sql), List(names), List(values));
    });
    record.Set(NextRecord, [](HostQuery query) { database->NextRecord(query); });
    record.Set(IsEof, [](HostQuery query) { return ToHostBool(database->IsEof(query)); });
    record.Set(CloseAbfrage, [](HostQuery query) { database->CloseAbfrage(query); });
    record.Set(GetAbfrageRecordCount, [](HostQuery query) { return database->GetAbfrageRecordCount(query); });
    record.Set(GetAbfrageRecord, [](HostQuery query) {
        TVakRecord row;
        database->GetAbfrageRecord(query, row);
        return RecordToApiText(row);
    });
    record.Set(GetFieldValueByName, [](HostQuery query, HostText field) {
        return NewWideChars(database->GetFieldValueByName(query, ToQString(field)));
    });
    record.Set(GetFieldValueByIndex, [](HostQuery query, qint32 index) {
        return NewWideChars(database->GetFieldValueByIndex(query, index));
    });
}

bool ReadFieldInfo(HostText table, HostText field, qint32 *type, qint32 *length, HostBool *caseInsensitive,
                   qint32 lengthInChars)
{
    quint8 fieldType = 0;
    bool noCase = false;
    const bool found =
        database->GetFieldInfo(ToQString(table), ToQString(field), fieldType, *length, noCase, lengthInChars != 0);
    *type = fieldType;
    *caseInsensitive = ToHostBool(noCase);
    return found;
}

void OfferStructure(THostFunctionRecord &record)
{
    using namespace HostFunction;
    record.Set(CreateTable, [](HostText name) {
        const TRefVakDataBaseDescription description = database->GetConfig().GetDataBaseDescription();
        const TVakDataBaseTable *table = description->FindTable(ToQString(name));
        if (!table)
            throw CVException(u"there is no description of the table "_s + ToQString(name));
        database->CreateTable(*table, NewMessages());
    });
    record.Set(TableExists, [](HostText table) { return ToHostBool(database->TableExists(ToQString(table))); });
    record.Set(GetFieldInfo, [](HostText table, HostText field, qint32 *type, qint32 *length, HostBool *caseInsensitive,
                                qint32 lengthInChars) {
        return ToHostBool(ReadFieldInfo(table, field, type, length, caseInsensitive, lengthInChars));
    });
    record.Set(GetFieldInfoInChars,
               [](HostText table, HostText field, qint32 *type, qint32 *length, qint32 lengthInChars) {
                   HostBool caseInsensitive = 0;
                   return ToHostBool(ReadFieldInfo(table, field, type, length, &caseInsensitive, lengthInChars));
               });
    record.Set(GetFieldTypeAndLength, [](HostText table, HostText field, qint32 *type, qint32 *length) {
        HostBool caseInsensitive = 0;
        return ToHostBool(ReadFieldInfo(table, field, type, length, &caseInsensitive, -1));
    });
    record.Set(GetTableIndexes, [](HostText table, char16_t *list, qint32 capacity) {
        QStringList indexes;
        const bool known = database->GetTableIndexes(ToQString(table), indexes);
        if (known)
            CopyListToWideBuffer(indexes, list, capacity);
        return ToHostBool(known);
    });
}

void OfferEncoding(THostFunctionRecord &record)
{
    using namespace HostFunction;
    record.Set(ValueFitsField, [](HostText value, HostText table, HostText field) {
        return ToHostBool(database->ValueFitsField(ToQString(value), ToQString(table), ToQString(field)));
    });
    record.Set(TruncateValueToField, [](char16_t *value, HostText table, HostText field, qint32 keepStart) {
        const QString whole = ToQString(value);
        QString result;
        database->TruncateValueToField(whole, ToQString(table), ToQString(field), keepStart != 0, result);
        CopyTextToWideBuffer(result, value, whole.size() + 1);
    });
    record.Set(GetSqlAliasName, [](HostText name, char16_t *result, qint32 capacity) {
        CopyTextToWideBuffer(database->GetSqlAliasName(ToQString(name)), result, capacity);
    });
    record.Set(GetSqlTableName, [](HostText name, char16_t *result, qint32 capacity) {
        CopyTextToWideBuffer(database->GetSqlTableName(ToQString(name)), result, capacity);
    });
    record.Set(GetSqlFieldName, [](HostText name, char16_t *result, qint32 capacity) {
        CopyTextToWideBuffer(database->GetSqlFieldName(ToQString(name)), result, capacity);
    });
    record.Set(EncodeLikeValue, [](HostText value, char16_t *result, qint32 capacity) {
        CopyTextToWideBuffer(database->EncodeLikeValue(ToQString(value)), result, capacity);
    });
    record.Set(EncodeStringValue, [](HostText value, char16_t *result, qint32 capacity) {
        CopyTextToWideBuffer(database->EncodeStringValue(ToQString(value)), result, capacity);
    });
    record.Set(GetLikeEscapeClause, [](HostText value, char16_t *result, qint32 capacity) {
        CopyTextToWideBuffer(database->GetLikeEscapeClause(ToQString(value)), result, capacity);
    });
}
} // namespace

void OfferDatabase(THostFunctionRecord &record, TVakDbs &offered)
{
    database = &offered;
    messages.clear();
    OfferState(record);
    OfferRows(record);
    OfferQueries(record);
    OfferStructure(record);
    OfferEncoding(record);
}

void RemoveNewerDatabaseFunctions(THostFunctionRecord &record)
{
    using namespace HostFunction;
    const auto remove = [&record](auto... entries) { (record.Set(entries, nullptr), ...); };
    remove(RecordExists, GetRecordsMax, GetTableRecordCount, InsertRecords, CreateAbfrageMax, CreateAbfrageTable,
           CreateAbfrageFromTo, GetFieldInfo, GetFieldInfoInChars, TruncateValueToField, GetSqlFieldName);
}
