#include "db/db_base.h"

#include "base/translation.h"

#include <QRandomGenerator>

// The rows of the table SPRACHE: S_FELD is "TABLE.FIELD" of the owning field, S_TEXTNR the number that the field holds,
// S_SPRACH the language, S_BENENN the text. S_TEXTID, from database version 5.4 on, names a text that several fields
// share; all its rows are kept equal language by language.

namespace
{
const QString feld = u"S_FELD"_s;
const QString textNrField = u"S_TEXTNR"_s;
const QString sprach = u"S_SPRACH"_s;
const QString benenn = u"S_BENENN"_s;
const QString textIdField = u"S_TEXTID"_s;
const QStringList rowKey = {feld, textNrField, sprach};

bool HasTextIds(IVakDbsNat &db)
{
    return db.GetConfig().GetDataBaseVersion() >= 5.4;
}

const TVakRecord *FindSpracheRow(const TVakRecords &records, const QString &fieldName, const QString &textNr,
                                 const QString &language)
{
    const int index = records.IndexOfValues(rowKey, {fieldName, textNr, language});
    return index < 0 ? nullptr : &records.GetRecord(index);
}

void SortByLanguage(TVakRecords &records)
{
    std::ranges::stable_sort(records, {}, [](const TVakRecord &record) { return record.ValueOrEmpty(sprach); });
}

// The rows of one field alone.
TVakRecords RowsOfField(const TVakRecords &records, const QString &fieldName)
{
    TVakRecords result;
    for (const TVakRecord &record : records) {
        if (record.ValueOrEmpty(feld) == fieldName)
            result.Add(record);
    }
    return result;
}
} // namespace

void TVakDbsBase::DeleteRecordWithTexts(const QString &table, const QStringList &keyFields,
                                        const QStringList &keyValues)
{
    TVakRecord record;
    if (GetRecord(record, table, keyFields, keyValues))
        DeleteRecordTextsAndRow(table, record, keyFields, keyValues, *GetConfig().GetDataBaseDescription());
}

void TVakDbsBase::DeleteRecordTextsAndRow(const QString &table, const TVakRecord &record, const QStringList &keyFields,
                                          const QStringList &keyValues, const TVakDataBaseDescription &description)
{
    const TVakDataBaseTable *described = description.FindTable(table);
    DbTransaction transaction(*this);
    for (int i = 0; described && i < record.FieldCount(); ++i) {
        const TVakDataBaseField *field = described->FindField(record.Names().at(i));
        if (field && field->MehrSprachig)
            DeleteFieldTexts(table, field->GetName(), record.Values().at(i));
    }
    DeleteRecords(table, keyFields, keyValues);
    transaction.Commit();
}

void TVakDbsBase::DeleteRecordsWithTexts(const QString &table, const QStringList &keyFields,
                                         const QStringList &keyValues)
{
    const auto description = GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    DbTransaction transaction(*this);
    if (described && described->HasMultiLanguageField()) {
        TVakRecords records;
        GetRecords(records, table, keyFields, keyValues);
        for (const TVakDataBaseField &field : described->fields) {
            if (!field.MehrSprachig)
                continue;
            for (const TVakRecord &record : records)
                DeleteFieldTexts(table, field.GetName(), record.ValueOrEmpty(field.GetName()));
        }
    }
    DeleteRecords(table, keyFields, keyValues);
    transaction.Commit();
}

QString TVakDbsBase::GetLanguageText(const QString &fieldName, const QString &language, const QString &textNr,
                                     bool useFallback)
{
    if (textNr.isEmpty())
        return {};
    const auto read = [&](const QString &code) {
        TVakRecord record;
        return GetRecord(record, TextTable, rowKey, {fieldName, textNr, code}) ? record.ValueOrEmpty(benenn).trimmed()
                                                                               : QString();
    };
    QString text = read(language);
    if (!text.isEmpty() || !useFallback)
        return text;
    for (const QString &code : GetConfig().GetLanguagesFallback()) {
        if (code == language)
            continue;
        text = read(code);
        if (!text.isEmpty())
            break;
    }
    return text;
}

QString TVakDbsBase::GetFieldLanguageText(const QString &table, const QString &field, const QString &language,
                                          const QString &textNr, bool useFallback)
{
    return GetLanguageText(table + u'.' + field, language, textNr, useFallback);
}

QString TVakDbsBase::EncodeTextNrSeed(const QString &seed)
{
    QString encoded;
    for (const QChar c : seed) {
        if (c < QChar(128))
            encoded += c;
        else
            encoded += QString::number(c.unicode(), 16).toUpper().rightJustified(c < QChar(256) ? 2 : 4, u'0');
    }
    return encoded;
}

QString TVakDbsBase::NewTextNr(const QString &fieldName, const QString &seed)
{
    constexpr int lastAttempt = 5000;
    const QString encoded = EncodeTextNrSeed(seed);
    const QString table = fieldName.section(u'.', 0, 0);
    const QString field = fieldName.section(u'.', 1);
    for (int attempt = 0; attempt <= lastAttempt; ++attempt) {
        QString candidate = encoded;
        if (attempt > 0 || encoded.isEmpty()) {
            const int number = QRandomGenerator::global()->bounded(std::numeric_limits<int>::max());
            candidate = QString::number(number, 16).toUpper() + u'_' + encoded;
        }
        QString fitting;
        TruncateValueToField(candidate, table, field, true, fitting);
        if (!RecordExists(TextTable, {feld, textNrField}, {fieldName, fitting}))
            return fitting;
    }
    const auto description = GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *texts = description->FindTable(TextTable);
    const TVakDataBaseField *number = texts ? texts->FindField(textNrField) : nullptr;
    const int length = number ? number->GetSize() : 0;
    const int needed = 4 + int(encoded.size());
    if (length >= needed)
        throw CVException(TranslateWideText(u"!!Kann keine neue Textnummer vergeben mit Startwert:"_s) + seed);
    throw CVException(WideFormatText(
        TranslateWideText(
            u"!!Länge der Materialnummer (Länge=%d) zu kurz, um eindeutige Textnummer zu bestimmen (Länge=%d)"_s),
        {length, needed}));
}

void TVakDbsBase::ReadMultiSprache(TVakMultiSprache &texts, const QString &fieldName, const QString &textNr,
                                   TVakRecords *records)
{
    TVakRecords own;
    TVakRecords &rows = records ? *records : own;
    GetRecords(rows, TextTable, {feld, textNrField}, {fieldName, textNr});
    texts.Clear();
    const bool textIds = HasTextIds(*this);
    for (const TVakRecord &row : rows) {
        texts.SetText(row.Value(sprach), row.Value(benenn));
        if (textIds)
            texts.SetTextId(row.ValueOrEmpty(textIdField));
    }
}

bool TVakDbsBase::ReadMultiSpracheByTextId(TVakMultiSprache &texts, const QString &textId)
{
    if (textId.trimmed().isEmpty())
        return false;
    texts.Clear();
    TVakRecords rows;
    GetRecords(rows, TextTable, {textIdField}, {textId});
    SortByLanguage(rows);
    for (const TVakRecord &row : rows)
        texts.SetText(row.Value(sprach), row.Value(benenn));
    if (rows.Count() > 0)
        texts.SetTextId(textId);
    return rows.Count() > 0;
}

QString TVakDbsBase::GetTextNrForTextId(const QString &fieldName, const QString &textId, const QString &seed,
                                        QStringList *warnings, TVakRecords &rows)
{
    TVakRecords sharing;
    GetRecords(sharing, TextTable, {textIdField}, {textId});
    if (sharing.Count() > 0) {
        rows = RowsOfField(sharing, fieldName);
        if (rows.Count() == 0) {
            rows = RowsOfField(sharing, sharing.GetRecord(0).Value(feld));
            for (TVakRecord &row : rows)
                row.SetValue(feld, fieldName);
            InsertRecords(TextTable, rows, warnings);
        }
        return rows.GetRecord(0).Value(textNrField);
    }

    QString textNr;
    for (const QString &wanted : {textId, seed}) {
        QString candidate;
        TruncateValueToField(wanted, TextTable, textNrField, true, candidate);
        if (!candidate.isEmpty() && !RecordExists(TextTable, {feld, textNrField}, {fieldName, candidate})) {
            textNr = candidate;
            break;
        }
    }
    if (textNr.isEmpty())
        textNr = NewTextNr(fieldName, seed);
    const TVakRecord row = {
        {feld, fieldName}, {sprach, u"DE"_s}, {textNrField, textNr}, {benenn, QString()}, {textIdField, textId}};
    InsertRecord(TextTable, row, warnings);
    rows.Add(row);
    return textNr;
}

QString TVakDbsBase::StoreMultiSprache(const QString &fieldName, const QString &seed, const QString &oldTextNr,
                                       const TVakMultiSprache &texts, QStringList *warnings)
{
    const bool textIds = HasTextIds(*this);
    const QString newId = textIds ? texts.GetTextId() : QString();
    if (oldTextNr.isEmpty() && newId.isEmpty() && texts.AllTextsEmpty())
        return {};
    TVakMultiSprache stored;
    TVakRecords rows;
    if (!oldTextNr.isEmpty())
        ReadMultiSprache(stored, fieldName, oldTextNr, &rows);
    const QString oldId = textIds ? stored.GetTextId() : QString();
    if (!newId.isEmpty() && newId != oldId)
        ReadMultiSpracheByTextId(stored, newId);
    stored.MergeTexts(texts);

    DbTransaction transaction(*this);
    QString textNr = oldTextNr;
    const bool needsNumber = stored.AllTextsEmpty() || oldTextNr.isEmpty() || oldId != newId;
    if (needsNumber) {
        if (!newId.isEmpty())
            textNr = GetTextNrForTextId(fieldName, newId, seed, warnings, rows);
        else
            textNr = stored.AllTextsEmpty() ? QString() : NewTextNr(fieldName, seed);
    }
    // The rows of a shared text stay for the other fields.
    if (!oldTextNr.isEmpty() && textNr != oldTextNr && oldId.isEmpty())
        DeleteRecords(TextTable, {feld, textNrField}, {fieldName, oldTextNr});
    if (!textNr.isEmpty()) {
        if (newId.isEmpty() || stored.LanguageCount() > 0)
            WriteSpracheRows(fieldName, textNr, stored, warnings, &rows);
        if (!newId.isEmpty())
            SyncTextIdTexts(fieldName, newId, warnings);
    }
    transaction.Commit();
    return textNr;
}

void TVakDbsBase::StoreFieldMultiSprache(const QString &table, const QStringList &keyFields,
                                         const QStringList &keyValues, const QString &field,
                                         const TVakMultiSprache &texts, QStringList *warnings, TVakRecord *record)
{
    if (keyValues.isEmpty() || keyValues.size() != keyFields.size())
        throw CVException(TranslateWideText(u"!!Ungültiger Schlüssel"_s));
    TVakRecord own;
    if (!record && !GetRecord(own, table, keyFields, keyValues))
        return;
    TVakRecord &row = record ? *record : own;
    const QString oldTextNr = row.ValueOrEmpty(field);
    DbTransaction transaction(*this);
    const QString textNr = StoreMultiSprache(table + u'.' + field, keyValues.first(), oldTextNr, texts, warnings);
    if (textNr != oldTextNr) {
        row.SetValue(field, textNr);
        UpdateRecord(table, keyFields, keyValues, row, warnings);
    }
    transaction.Commit();
}

void TVakDbsBase::DeleteFieldTexts(const QString &table, const QString &field, const QString &textNr)
{
    if (textNr.isEmpty())
        return;
    const QStringList keyFields = {feld, textNrField};
    const QStringList keyValues = {table + u'.' + field, textNr};
    if (HasTextIds(*this)) {
        TVakRecord row;
        if (!GetRecord(row, TextTable, keyFields, keyValues) || !row.ValueOrEmpty(textIdField).isEmpty())
            return;
    }
    DeleteRecords(TextTable, keyFields, keyValues);
}

void TVakDbsBase::DeleteTableTexts(const QStringList &tables)
{
    const auto description = GetConfig().GetDataBaseDescription();
    for (const QString &table : tables) {
        const TVakDataBaseTable *described = description->FindTable(table);
        if (!described || !described->HasMultiLanguageField())
            continue;
        // With the point: the name of another table may begin with this one.
        if (HasTextIds(*this))
            DeleteRecordsLike(TextTable, {feld, textIdField}, {table + u".*"_s, QString()});
        else
            DeleteRecordsLike(TextTable, {feld}, {table + u".*"_s});
    }
}

void TVakDbsBase::WriteSpracheRows(const QString &fieldName, const QString &textNr, const TVakMultiSprache &texts,
                                   QStringList *warnings, const TVakRecords *records)
{
    TVakRecords own;
    if (!records) {
        GetRecords(own, TextTable, {feld, textNrField}, {fieldName, textNr});
        records = &own;
    }
    const bool inconsistent = std::ranges::any_of(*records, [&](const TVakRecord &row) {
        return row.Value(feld) != fieldName || row.Value(textNrField) != textNr ||
               row.Value(sprach) != UpperCaseText(row.Value(sprach));
    });
    const bool textIds = HasTextIds(*this);
    TVakRecords added;
    for (const QString &language : texts.GetLanguages()) {
        TVakRecord row = {
            {feld, fieldName}, {sprach, language}, {textNrField, textNr}, {benenn, texts.GetText(language)}};
        if (textIds)
            row.SetValue(textIdField, texts.GetTextId());
        const QStringList key = {fieldName, textNr, language};
        if (inconsistent) {
            DeleteRecords(TextTable, rowKey, key);
            added.Add(row);
        } else if (const TVakRecord *old = FindSpracheRow(*records, fieldName, textNr, language)) {
            if (!old->CompareValues(row, {}, true, true))
                UpdateRecord(TextTable, rowKey, key, row, warnings);
        } else {
            added.Add(row);
        }
    }
    if (added.Count() == 0)
        return;
    try {
        DbTransaction transaction(*this);
        InsertRecords(TextTable, added, warnings);
        transaction.Commit();
    } catch (const CVException &) {
        // Rows that the caller did not know of, perhaps from another program, give way to the new ones.
        for (const TVakRecord &row : added)
            DeleteRecords(TextTable, rowKey, row.GetValueList(rowKey));
        InsertRecords(TextTable, added, warnings);
    }
}

void TVakDbsBase::SyncTextIdTexts(const QString &fieldName, const QString &textId, QStringList *warnings)
{
    TVakRecords rows;
    GetRecords(rows, TextTable, {textIdField}, {textId});
    std::map<QString, QString> master;
    for (const TVakRecord &row : rows) {
        if (row.Value(feld) == fieldName)
            master.insert_or_assign(row.Value(sprach), row.Value(benenn));
    }
    // A language that this field does not have keeps its text in the other fields.
    for (const TVakRecord &row : rows) {
        const auto text = master.find(row.Value(sprach));
        if (text == master.end() || text->second == row.Value(benenn))
            continue;
        TVakRecord changed = row;
        changed.SetValue(benenn, text->second);
        UpdateRecord(TextTable, rowKey, row.GetValueList(rowKey), changed, warnings);
    }
}

void StoreTextIdTexts(TVakDbsBase &database, const QString &textId, const TVakMultiSprache &texts,
                      QStringList *warnings)
{
    if (textId.trimmed().isEmpty())
        return;
    TVakRecords rows;
    database.GetRecords(rows, TextTable, {textIdField}, {textId});
    if (rows.Count() == 0) {
        const QString field = u"MAT.M_TEXTNR"_s;
        database.StoreMultiSprache(field, database.NewTextNr(field, {}), {}, texts, warnings);
        return;
    }
    const QString field = rows.GetRecord(0).Value(feld);
    const QString textNr = rows.GetRecord(0).Value(textNrField);
    TVakMultiSprache complete = texts;
    for (const TVakRecord &row : RowsOfField(rows, field)) {
        if (!complete.HasLanguage(row.Value(sprach)))
            complete.SetText(row.Value(sprach), row.Value(benenn));
    }
    database.StoreMultiSprache(field, textNr, textNr, complete, warnings);
}
