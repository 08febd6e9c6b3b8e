#include "db/db_base.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/translation.h"
#include "db/model/enum_set.h"
#include "db/price_text.h"
#include "db/read_ahead.h"

void TVakDbsBase::NormalizeRecordValues(const QString &table, TVakRecord &record, bool removeMultiLanguage,
                                        QStringList *warnings)
{
    TVakConfig &config = GetConfig();
    const auto description = config.GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    if (!described)
        return;
    const bool version4 = config.GetDataBaseVersion() >= 4;
    const auto warn = [&](const QString &value, const QString &marked) {
        if (warnings)
            *warnings << u'"' + value + u"\" "_s + TranslateWideText(marked);
    };
    for (int i = record.FieldCount() - 1; i >= 0; --i) {
        const TVakDataBaseField *field = described->FindField(record.Names().at(i));
        if (!field)
            continue;
        const QString value = record.Values().at(i);
        switch (field->GetFieldType()) {
        case dtBoolean:
            record.SetValueAt(i, BoolToDigitText(TextToBool(value)));
            break;
        case dtInteger:
            if (!IsIntegerText(value)) {
                warn(value, u"!!ist kein Integerwert, es wird \"0\" gespeichert."_s);
                record.SetValueAt(i, u"0"_s);
            }
            break;
        case dtPrice:
            if (version4) {
                if (!value.isEmpty() && !IsValidPriceText(value))
                    warn(value, u"!!ist kein Preis, es wird \"0.00\" gespeichert."_s);
                record.SetValueAt(i, NormalizePriceForStorage(value, &config));
            }
            break;
        case dtEnumSet:
            if (version4 && !IsSoeValue(value))
                record.SetValueAt(i, EncodeSoeList(value));
            break;
        default:
            break;
        }
        if (removeMultiLanguage && field->MehrSprachig)
            record.DeleteField(field->GetName());
    }
}

void TVakDbsBase::InsertRecordWithoutTexts(const QString &table, const QStringList &keyFields, const TVakRecord &record,
                                           QStringList *warnings)
{
    record.GetValueList(keyFields); // raises for a missing key before anything is written
    TVakRecord plain = record;
    NormalizeRecordValues(table, plain, true, warnings);
    InsertRecord(table, plain, warnings);
}

void TVakDbsBase::UpdateRecordWithoutTexts(const QString &table, const QStringList &keyFields,
                                           const QStringList &keyValues, const TVakRecord &record,
                                           QStringList *warnings)
{
    TVakRecord plain = record;
    NormalizeRecordValues(table, plain, true, warnings);
    UpdateRecord(table, keyFields, keyValues, plain, warnings);
}

void TVakDbsBase::InsertOrUpdate(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                 const TVakRecord &record, QStringList *warnings)
{
    if (RecordExists(table, keyFields, keyValues))
        UpdateRecord(table, keyFields, keyValues, record, warnings);
    else
        InsertRecord(table, record, warnings);
}

void TVakDbsBase::UpdateIfExists(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                 const TVakRecord &record, QStringList *warnings)
{
    if (RecordExists(table, keyFields, keyValues))
        UpdateRecord(table, keyFields, keyValues, record, warnings);
}

bool TVakDbsBase::GetRecord(TVakRecord &record, const QString &table, const QStringList &keyFields,
                            const QStringList &keyValues)
{
    const TVakRecords *known = m_readAhead ? m_readAhead->Find(table, keyFields, keyValues) : nullptr;
    if (!known)
        return Inner().GetRecord(record, table, keyFields, keyValues);
    record = known->Count() > 0 ? known->GetRecord(0) : TVakRecord();
    return known->Count() > 0;
}

int TVakDbsBase::GetRecords(TVakRecords &records, const QString &table, const QStringList &keyFields,
                            const QStringList &keyValues)
{
    const TVakRecords *known = m_readAhead ? m_readAhead->Find(table, keyFields, keyValues) : nullptr;
    if (!known)
        return Inner().GetRecords(records, table, keyFields, keyValues);
    records = *known;
    return records.Count();
}

bool TVakDbsBase::FetchAllRecords(DbQuery query, TVakRecords &records)
{
    records.Clear();
    while (!IsEof(query)) {
        TVakRecord record;
        GetAbfrageRecord(query, record);
        records.Add(std::move(record));
        NextRecord(query);
    }
    return true;
}

void TVakDbsBase::GetRecordsWithoutBlobs(TVakRecords &records, const QString &table, const QStringList &keyFields,
                                         const QStringList &keyValues, bool addEmptyBlobFields)
{
    const auto description = GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    records.Clear();
    if (!described)
        return;
    TSqlSelect select;
    select.SetMainTable(table);
    QStringList blobs;
    for (const TVakDataBaseField &field : described->fields) {
        if (field.GetFieldType() == dtBlob)
            blobs << field.GetName();
        else
            select.fields.AddField(table, field.GetName());
    }
    for (qsizetype i = 0; i < keyFields.size(); ++i)
        select.where.AddValueCompare(u"and"_s, table, keyFields.at(i), u"="_s, keyValues.at(i));
    {
        const OpenQuery query(*this, CreateAbfrageSql(select));
        FetchAllRecords(query, records);
    }
    if (!addEmptyBlobFields)
        return;
    for (TVakRecord &record : records) {
        for (const QString &blob : blobs)
            record.SetValue(blob, {});
    }
}

bool TVakDbsBase::RecordExistsByRecord(const QString &table, const QStringList &keyFields, const TVakRecord &record)
{
    return RecordExists(table, keyFields, record.GetValueList(keyFields));
}

bool TVakDbsBase::RecordExistsByPrimaryKey(const QString &table, const TVakRecord &record)
{
    const auto description = GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    const TVakDataBaseIndex *primary = described ? described->GetPrimaryIndex() : nullptr;
    return primary && RecordExistsByRecord(table, primary->Fields, record);
}

bool TVakDbsBase::ExportBlobToFile(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                   const QString &blobField, const QString &fileName)
{
    UniDeleteFile(fileName);
    return ReadBlobToFile(table, keyFields, keyValues, blobField, fileName);
}

QString TVakDbsBase::ReadBlobText(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                  const QString &blobField)
{
    TFastMemoryStream stream;
    if (!ReadBlob(table, keyFields, keyValues, blobField, stream))
        return {};
    QString text(stream.size() / 2, Qt::Uninitialized);
    memcpy(text.data(), stream.Memory(), size_t(text.size()) * 2);
    return text;
}

void TVakDbsBase::WriteBlobText(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                const QString &blobField, const QString &text, QStringList *messages)
{
    TFastMemoryStream stream;
    stream.write(reinterpret_cast<const char *>(text.utf16()), text.size() * 2);
    stream.seek(0);
    WriteBlobFromStream(table, keyFields, keyValues, blobField, stream, messages);
}
