/*
 * Writes imported rows in blocks, so that one query for each block tells which keys are stored
 * already. Add collects the rows and calls Flush when a block is full. Flush goes through them in
 * their order, changes and deletes stored rows at once, and inserts the new ones together at the
 * end.
 */
#include "import/keyed_rows.h"

#include "db/model/sql_select.h"

static constexpr size_t rowsPerBlock = 200;

KeyedRows::KeyedRows(TVakDbsBase &database, const QString &table, const QStringList &keyFields)
    : m_database(database), m_table(table), m_keyFields(keyFields)
{
    for (const QString &field : keyFields) {
        quint8 type = 0;
        int length = 0;
        bool ignoresCase = false;
        database.GetFieldInfo(table, field, type, length, ignoresCase, false);
        m_ignoresCase.push_back(ignoresCase);
    }
}

void KeyedRows::Add(ImportMode mode, const TVakRecord &record)
{
    m_rows.emplace_back(mode, record);
    if (m_rows.size() >= rowsPerBlock)
        Flush();
}

void KeyedRows::Flush()
{
    if (m_rows.empty())
        return;
    // Both collections follow the rows of this block, so that several rows with one key act as if
    // written one by one. If a stored key is deleted and then inserted, the old row goes at once
    // and the new one follows at the end; inserted and then deleted, a new key never reaches the
    // database.
    QSet<QStringList> stored = ReadStoredKeys();
    std::map<QStringList, TVakRecord> added;
    for (const auto &[mode, record] : m_rows) {
        const QStringList values = record.GetValueList(m_keyFields);
        const QStringList key = GetKey(values);
        if (mode == imDelete) {
            if (stored.remove(key))
                m_database.DeleteRecords(m_table, m_keyFields, values);
            added.erase(key);
        } else if (stored.contains(key)) {
            m_database.UpdateRecord(m_table, m_keyFields, values, record, &Warnings);
        } else if (mode == imInsert || added.contains(key)) {
            // The later record replaces the earlier one as a whole; fields are not merged. An
            // update whose key is neither stored nor added is passed over.
            added.insert_or_assign(key, record);
        }
    }
    TVakRecords records;
    for (auto &[key, record] : added)
        records.Add(std::move(record));
    m_database.InsertRecords(m_table, records, &Warnings);
    // Cleared last, because the loop above refers to these rows.
    m_rows.clear();
}

// As the database compares it.
QStringList KeyedRows::GetKey(const QStringList &values) const
{
    QStringList key = values;
    for (size_t i = 0; i < m_ignoresCase.size(); ++i) {
        // Where the field ignores case, "ab1" and "AB1" must be one key, or the second would be
        // inserted beside the first.
        if (m_ignoresCase[i])
            key[qsizetype(i)] = UpperCaseText(key[qsizetype(i)]);
    }
    return key;
}

// Of the rows that this block may change.
QSet<QStringList> KeyedRows::ReadStoredKeys()
{
    QSet<QString> firstValues;
    for (const auto &[mode, record] : m_rows)
        firstValues << record.Value(m_keyFields.first());
    TSqlSelect select;
    select.SetMainTable(m_table);
    select.fields.AddFields(m_table, m_keyFields);
    // Comparing the first field alone keeps the condition short. It can find more keys than the
    // block has, which does no harm, since Flush looks up whole keys. The fewer rows share a first
    // value, the less is read for nothing.
    for (const QString &value : std::as_const(firstValues))
        select.where.AddValueCompare(u"or"_s, m_table, m_keyFields.first(), u"="_s, value);

    QSet<QStringList> keys;
    const OpenQuery query(m_database, m_database.CreateAbfrageSql(select));
    for (; !m_database.IsEof(query); m_database.NextRecord(query)) {
        QStringList values;
        for (int i = 0; i < m_keyFields.size(); ++i)
            values << m_database.GetFieldValueByIndex(query, i);
        keys << GetKey(values);
    }
    return keys;
}
