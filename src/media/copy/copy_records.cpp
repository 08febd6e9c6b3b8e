#include "media/copy/copy_records.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "db/block_reader.h"
#include "db/plugin_hooks.h"
#include "db/read_ahead.h"
#include "db/record_filter.h"

namespace
{
const QString stampField = u"T_STAMP"_s;
const QStringList textKey = {u"S_FELD"_s, u"S_TEXTNR"_s};

QStringList ReadTextLanguages(const CopySettings &settings)
{
    TVakConfig &config = settings.GetLanguageConfig();
    return settings.allLanguages ? config.GetAllLanguages() : config.GetDataBaseLanguages();
}
} // namespace

QString Indented(const QString &text)
{
    return QString(10, u' ') + text;
}

QString CopyCounts::GetSummary() const
{
    const int rows = records + deletions;
    if (schematics > 0) {
        return WideFormatText(
            TranslateWideText(
                rows == 1 ? u"!!%d Datensatz, %d Zeichnung(en), %d Dokument(e), %d Schaltpläne wurden übernommen"_s
                          : u"!!%d Datensätze, %d Zeichnung(en), %d Dokument(e), %d Schaltpläne wurden übernommen"_s),
            {rows, drawings, documents, schematics});
    }
    return WideFormatText(
        TranslateWideText(rows == 1 ? u"!!%d Datensatz, %d Zeichnung(en), %d Dokument(e) wurden übernommen"_s
                                    : u"!!%d Datensätze, %d Zeichnung(en), %d Dokument(e) wurden übernommen"_s),
        {rows, drawings, documents});
}

RecordCopier::RecordCopier(const CopySettings &settings, RunReport &report)
    : m_settings(settings), m_report(report), m_description(settings.source.GetConfig().GetDataBaseDescription()),
      m_languages(ReadTextLanguages(settings))
{
    if (settings.wrapper)
        settings.wrapper->GetCopyDBTables(m_dependentTables, m_wholeTables);
    m_measured.start();
}

// Reading

const RecordCopier::TableInfo &RecordCopier::GetTableInfo(const QString &table)
{
    const auto [entry, added] = m_tables.try_emplace(table);
    TableInfo &info = entry->second;
    if (added)
        info.table = m_description->FindTable(table);
    if (!added || !info.table)
        return info;
    info.keyFields = m_description->GetPrimaryKeyFields(table);
    for (const TVakDataBaseField &field : info.table->fields) {
        if (field.GetFieldType() == dtBlob)
            info.blobFields << field.GetName();
        if (field.MehrSprachig)
            info.textFields << field.GetName();
    }
    return info;
}

bool RecordCopier::PassesFilter(const QString &table, const TVakRecord &record) const
{
    switch (m_settings.filter) {
    case umNormal:
        return m_settings.source.GetFilter().PassesFilter(table, record);
    case umOrgDB:
        return !m_settings.reference || m_settings.reference->GetFilter().PassesFilter(table, record);
    case umIgnore:
        break;
    }
    return true;
}

RecordCopier::SmallTable::SmallTable(TVakDbs &source, const QString &table)
{
    constexpr int maxRows = 10'000;
    isSmall = source.GetTableRecordCount(table) <= maxRows;
    if (isSmall)
        source.GetAllRecords(rows, table);
}

TVakRecords RecordCopier::ReadAll(const QString &table, const QStringList &keyFields, const QStringList &keyValues)
{
    TVakRecords found;
    if (!m_description->HasTable(table))
        return found;
    SmallTable &small = m_smallTables.try_emplace(table, m_settings.source, table).first->second;
    if (!small.isSmall) {
        m_settings.source.GetRecords(found, table, keyFields, keyValues);
        return found;
    }
    const auto [entry, added] = small.places.try_emplace(keyFields);
    auto &places = entry->second;
    for (int i = small.rows.Count() - 1; added && i >= 0; --i)
        places.insert(small.rows.GetRecord(i).GetValueList(keyFields), i);
    for (auto place = places.constFind(keyValues); place != places.cend() && place.key() == keyValues; ++place)
        found.Add(small.rows.GetRecord(*place));
    return found;
}

TVakRecords RecordCopier::ReadRecords(const QString &table, const QStringList &keyFields, const QStringList &keyValues)
{
    TVakRecords passed;
    for (TVakRecord &row : ReadAll(table, keyFields, keyValues)) {
        if (PassesFilter(table, row))
            passed.Add(std::move(row));
    }
    return passed;
}

// Copying

TVakRecords RecordCopier::CopyRecords(const QString &table, const QStringList &keyFields, const QStringList &keyValues)
{
    TVakRecords rows = ReadRecords(table, keyFields, keyValues);
    CopyRecordList(table, rows, keyFields, keyValues);
    return rows;
}

int RecordCopier::CopyRecordList(const QString &table, const TVakRecords &records, const QStringList &keyFields,
                                 const QStringList &keyValues)
{
    const TableInfo &info = GetTableInfo(table);
    if (!info.table)
        return 0;
    TVakRecords references;
    QHash<QStringList, const TVakRecord *> left; // those that the source may lack, by their keys
    if (IsUpdate())
        m_settings.reference->GetRecords(references, table, keyFields, keyValues);
    for (const TVakRecord &reference : references)
        left.insert(reference.GetValues(info.keyFields, false), &reference);

    int written = 0;
    for (const TVakRecord &record : records) {
        if (!IsUpdate() || !IsSame(info, record, left.take(record.GetValues(info.keyFields, false)))) {
            Write(info, record);
            ++written;
        }
        CopyTexts(info, record);
    }
    for (const TVakRecord &reference : references) {
        if (left.contains(reference.GetValues(info.keyFields, false)) && IsGone(table, info.keyFields, reference, true))
            SendDeletion(info, reference);
    }
    return written;
}

void RecordCopier::CopyRecord(const QString &table, const TVakRecord &record, bool compare)
{
    const TableInfo &info = GetTableInfo(table);
    if (!compare || !IsSameAsReference(info, record))
        Write(info, record);
    CopyTexts(info, record);
}

void RecordCopier::CopyTable(const QString &table)
{
    const TableInfo &info = GetTableInfo(table);
    TVakDbsBlockReader reader;
    if (!info.table || !reader.Open(m_settings.source, table))
        return;
    m_report.Message(info.table->GetDisplayText() + u' ' + TranslateWideText(u"!!wird durchsucht"_s));
    for (TVakRecord record; !IsCancelled() && reader.Next(record); CountRow()) {
        if (PassesFilter(table, record) && !m_pluginRows.contains(GetRowId(info, record)))
            CopyRecord(table, record);
    }
    reader.Close();
    CompareTable(table, true);

    QStringList tables;
    TVakRecords records;
    if (m_wholeTables.contains(table) && !IsCancelled() &&
        m_settings.wrapper->FilterCopyRecords(table, tables, records)) {
        m_report.Message(WideFormatText(TranslateWideText(u"!!Benötigte Daten zu %s wird durchsucht"_s),
                                        {info.table->GetDisplayText()}));
        CopyPluginRecords(tables, records);
    }
}

void RecordCopier::Write(const TableInfo &info, const TVakRecord &record)
{
    if (!info.table)
        return;
    TVakRecord row = record;
    for (const QString &name : record.Names()) {
        if (!info.table->FindField(name))
            row.DeleteField(name);
    }
    if (IsUpdate() && row.HasField(stampField)) {
        row.SetValue(stampField, u"UPD"_s);
        m_sent.insert(GetRowId(info, row));
    }
    m_settings.target.InsertRecord(info.table->name, row);
    if (info.table->name != TextTable)
        ++counts.records;
    if (!m_settings.target.StoresBlobsInRecord())
        WriteBlobs(info, record);

    if (!m_dependentTables.contains(info.table->name))
        return;
    m_pluginRows.insert(GetRowId(info, record));
    QStringList tables;
    TVakRecords records;
    if (m_settings.wrapper->CopyTableRecords(info.table->name, info.keyFields, record.GetValueList(info.keyFields),
                                             tables, records))
        CopyPluginRecords(tables, records);
}

void RecordCopier::WriteBlobs(const TableInfo &info, const TVakRecord &record)
{
    const QString &table = info.table->name;
    for (const QString &field : info.blobFields) {
        const bool isDrawing = table == "POOL"_L1 && field == "P_DATA"_L1;
        const bool isStored = !record.ValueOrEmpty(field).isEmpty();
        if (!isStored && !isDrawing)
            continue;
        const QStringList key = record.GetValueList(info.keyFields);
        TFastMemoryStream blob;
        QStringList warnings;
        if (isStored && m_settings.source.ReadBlob(table, info.keyFields, key, field, blob))
            m_settings.target.WriteBlobFromStream(table, info.keyFields, key, field, blob, &warnings);
        else if (isDrawing)
            warnings << WideFormatText(
                TranslateWideText(u"!!Leeres BLOB-Feld erkannt für DB-Feld \"%s\", ID=\"%s\""_s),
                {m_settings.source.GetConfig().GetFieldDisplayName(table, field), key.join(u',')});
        for (const QString &warning : std::as_const(warnings))
            m_report.Message(Indented(warning), mlWarning);
    }
}

void RecordCopier::ReadTexts(const QString &table, const TVakRecord &record)
{
    for (const QString &field : GetTableInfo(table).textFields)
        ReadAll(TextTable, textKey, {table + u'.' + field, record.ValueOrEmpty(field)});
}

void RecordCopier::CopyTexts(const TableInfo &info, const TVakRecord &record)
{
    for (const QString &field : info.textFields) {
        const QString number = record.ValueOrEmpty(field);
        const QString fullName = info.table->name + u'.' + field;
        QSet<QString> &copied = m_texts[fullName];
        if (number.isEmpty() || copied.contains(number))
            continue;
        copied.insert(number);
        TVakRecords texts;
        for (TVakRecord &text : ReadRecords(TextTable, textKey, {fullName, number})) {
            if (m_languages.contains(text.ValueOrEmpty(u"S_SPRACH"_s)))
                texts.Add(std::move(text));
        }
        CopyRecordList(TextTable, texts, textKey, {fullName, number});
    }
}

QStringList RecordCopier::GetRowId(const TableInfo &info, const TVakRecord &record) const
{
    return QStringList(info.table ? info.table->name : QString()) + record.GetValues(info.keyFields, false);
}

void RecordCopier::CopyPluginRecords(const QStringList &tables, const TVakRecords &records)
{
    for (int i = 0; i < records.Count() && !IsCancelled(); ++i, CountRow()) {
        const QString table = tables.value(i);
        const TVakRecord &record = records.GetRecord(i);
        if (table == PartTable) {
            OnCopyMaterial(record.GetKey(PartNumber, u"M_VER"_s));
        } else if (table == RowTable) {
            OnCopyAssembly(record.GetKey(u"K_VARI"_s, u"K_VER"_s));
        } else if (const QStringList row = GetRowId(GetTableInfo(table), record); !m_pluginRows.contains(row)) {
            m_pluginRows.insert(row);
            CopyRecord(table, record);
        }
    }
}

// Comparing

bool RecordCopier::IsSameAsReference(const TableInfo &info, const TVakRecord &record)
{
    TVakRecord reference;
    return IsUpdate() && info.table &&
           IsSame(info, record,
                  m_settings.reference->GetRecord(reference, info.table->name, info.keyFields,
                                                  record.GetValueList(info.keyFields))
                      ? &reference
                      : nullptr);
}

TVakRecord RecordCopier::Comparable(const TableInfo &info, const TVakRecord &record) const
{
    TVakRecord row = record;
    for (const QString &name : record.Names()) {
        const TVakDataBaseField *field = info.table->FindField(name);
        if (!field || field->GetFieldType() == dtBlob)
            row.DeleteField(name);
        else if (field->IsBoolean())
            row.SetBooleanValue(name, record.FieldByName(name).GetAsBoolean());
    }
    return row;
}

bool RecordCopier::IsSame(const TableInfo &info, const TVakRecord &record, const TVakRecord *reference)
{
    if (!info.table)
        return false;
    if (!reference)
        return info.table->name == TextTable && record.ValueOrEmpty(u"S_BENENN"_s).isEmpty();
    if (!Comparable(info, record).SameValues(Comparable(info, *reference), {}, true))
        return false;
    const QStringList key = record.GetValueList(info.keyFields);
    const auto read = [&](TVakDbs &database, const QString &field) {
        TFastMemoryStream blob;
        database.ReadBlob(info.table->name, info.keyFields, key, field, blob);
        return blob.readAll();
    };
    return std::all_of(info.blobFields.begin(), info.blobFields.end(), [&](const QString &field) {
        const bool isEmpty = record.ValueOrEmpty(field).isEmpty();
        return isEmpty == reference->ValueOrEmpty(field).isEmpty() &&
               (isEmpty || read(m_settings.source, field) == read(*m_settings.reference, field));
    });
}

bool RecordCopier::IsGone(const QString &table, const QStringList &keyFields, const TVakRecord &reference,
                          bool filteredIsGone)
{
    TVakRecord record;
    return !m_settings.source.GetRecord(record, table, keyFields, reference.GetValueList(keyFields)) ||
           (filteredIsGone && !PassesFilter(table, record));
}

void RecordCopier::DeleteRecord(const QString &table, TVakRecord key)
{
    if (HasField(table, stampField))
        key.SetValue(stampField, {});
    SendDeletion(GetTableInfo(table), key);
}

void RecordCopier::SendDeletion(const TableInfo &info, const TVakRecord &reference)
{
    const QStringList id = GetRowId(info, reference);
    if (!reference.HasField(stampField) || m_sent.contains(id))
        return;
    m_sent.insert(id);
    TVakRecord row = Comparable(info, reference); // the blobs are gone
    row.SetValue(stampField, u"DEL"_s);
    m_settings.target.InsertRecord(info.table->name, row);
    ++counts.deletions;
}

void RecordCopier::CompareTable(const QString &table, bool filteredIsGone, const QList<QStringList> &keys)
{
    const TableInfo &info = GetTableInfo(table);
    TVakDbsBlockReader reader;
    if (!IsUpdate() || !info.table || IsCancelled() || !reader.Open(*m_settings.reference, table))
        return;
    m_report.Message(info.table->GetDisplayText() + u' ' + TranslateWideText(u"!!CD wird verglichen"_s));
    const auto fieldsOf = [&](const TVakRecord &row) {
        const auto key = std::ranges::find_if(
            keys, [&](const QStringList &fields) { return !row.GetValueList(fields).join(QString()).isEmpty(); });
        return key == keys.end() ? info.keyFields : *key;
    };
    constexpr qsizetype rowsAtOnce = 500;
    for (bool isMore = true; isMore && !IsCancelled();) {
        QList<TVakRecord> references;
        QHash<QStringList, QList<QStringList>> values; // by their fields
        for (TVakRecord row; references.size() < rowsAtOnce && (isMore = reader.Next(row)); CountRow()) {
            references << row;
            values[fieldsOf(row)] << row.GetValueList(fieldsOf(row));
        }
        ReadAhead readAhead(m_settings.source);
        for (const auto &[fields, rows] : values.asKeyValueRange())
            readAhead.Read(table, fields, rows);
        for (const TVakRecord &reference : std::as_const(references)) {
            if (IsGone(table, fieldsOf(reference), reference, filteredIsGone))
                SendDeletion(info, reference);
        }
    }
}

// Progress

void RecordCopier::CountRow()
{
    m_report.Position(++m_rowsRead, [this] { return GetProgressText(); });
}

QString RecordCopier::GetProgressText()
{
    if (IsUpdate())
        return counts.GetSummary() + u" ("_s + CountText(m_rowsRead) + u' ' +
               TranslateWideText(u"!!Datensätze wurden durchsucht"_s) + u')';
    constexpr int minuteMs = 60'000;
    constexpr int intervalMs = 10'000;
    if (m_rowsRead > m_rowsMeasured + 100 && m_measured.hasExpired(intervalMs)) {
        m_rowsPerMinute = double(m_rowsRead - m_rowsMeasured) * minuteMs / double(m_measured.restart());
        m_rowsMeasured = m_rowsRead;
    }
    return counts.GetSummary() + WideFormatText(u" (%.1f/min)"_s, {m_rowsPerMinute});
}
