/*
 * Walks through a table block by block, each block being a query that starts at the last key
 * delivered. Open chooses key, block size and start, Next opens queries as needed and hands out
 * one row for each call, and if ranges cannot be used a single query reads the whole table. The
 * database must outlive the reading, since only a pointer to it is kept.
 */
#include "db/block_reader.h"

#include "db/database_setup.h"

bool TVakDbsBlockReader::Open(TVakDbsBase &database, const QString &table)
{
    Close();
    if (!database.TableExists(table))
        return false;
    const auto description = database.GetConfig().GetDataBaseDescription();
    m_keyFields = description->GetPrimaryKeyFields(table);
    if (m_keyFields.isEmpty())
        throw CVException(u"Kein passender Index gefunden!"_s);
    // Of 20000 rows, a table with three long text fields gets 20000 / 4 = 5000 for a block.
    m_blockSize = description->HasBlobField(table)
                      ? std::min(100, m_configuredBlockSize)
                      : std::max(1, m_configuredBlockSize / (description->CountLongTextFields(table) + 1));
    m_database = &database;
    m_table = table;
    // Without the index every block would sort the table again.
    m_wholeTable = !IndexesMatchDescription(database, table, false);
    RemoveMissingFields(database, table, m_keyFields);
    m_atStart = true;
    m_startKey.clear();
    // The lowest start for each key field: the smallest 32-bit number, or an empty text.
    for (const QString &field : m_keyFields) {
        const bool integer = description->IsIntegerField(table, field);
        m_startKey << (integer ? QString::number(std::numeric_limits<qint32>::min()) : QString());
    }
    try {
        OpenBlock();
    } catch (const std::exception &) {
        if (m_wholeTable)
            throw;
        m_wholeTable = true; // not every database can select a range
        OpenBlock();
    }
    return true;
}

void TVakDbsBlockReader::OpenBlock()
{
    m_rowsInBlock = 0;
    if (m_wholeTable)
        m_query.emplace(*m_database, m_database->CreateAbfrageTable(m_table, {}, 0));
    else
        // One more, since a block begins with the last row of the one before.
        m_query.emplace(*m_database, m_database->CreateAbfrageFromTo(m_table, m_keyFields, m_startKey, {}, m_keyFields,
                                                                     m_blockSize + 1));
}

bool TVakDbsBlockReader::Next(TVakRecord &record)
{
    if (!m_database)
        return false;
    if (!m_query)
        OpenBlock();
    // A full block drops its query below, so reaching the end here means the end of the table.
    while (!m_database->IsEof(*m_query)) {
        m_database->GetAbfrageRecord(*m_query, record);
        m_database->NextRecord(*m_query);
        if (m_wholeTable)
            return true;
        // Only the first row can be the repeated one. If it was deleted meanwhile, the first row
        // is a new one and is delivered.
        if (m_rowsInBlock == 0 && !m_atStart && record.MatchesValues(m_keyFields, m_startKey))
            continue;
        if (++m_rowsInBlock == m_blockSize) {
            m_startKey = record.GetValueList(m_keyFields);
            m_atStart = false;
            m_query.reset();
        }
        return true;
    }
    Close();
    return false;
}

void TVakDbsBlockReader::Close()
{
    m_query.reset();
    m_database = nullptr;
}
