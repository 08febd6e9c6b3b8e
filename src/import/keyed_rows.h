#pragma once

#include "db/db_base.h"
#include "import/column_mapping.h"

// Stores imported rows by their key. It works in blocks: row by row takes three times as long.
class KeyedRows
{
public:
    // The key begins with the field that tells most rows apart.
    KeyedRows(TVakDbsBase &database, const QString &table, const QStringList &keyFields);

    // Insert also changes a row that is there.
    void Add(ImportMode mode, const TVakRecord &record);
    // Must be called at the end: rows that are still held then are lost.
    void Flush();
    // What the database had to say.
    QStringList Warnings;

private:
    QStringList GetKey(const QStringList &values) const;
    QSet<QStringList> ReadStoredKeys();

    TVakDbsBase &m_database;
    const QString m_table;
    const QStringList m_keyFields;
    std::vector<bool> m_ignoresCase; // for each of them
    std::vector<std::pair<ImportMode, TVakRecord>> m_rows;
};
