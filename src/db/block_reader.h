#pragma once

#include "db/db_base.h"

// Reads all rows of a table in the order of its primary key, in blocks, so that no query stays open for long. Rows that
// are inserted or deleted meanwhile do no harm.
class TVakDbsBlockReader
{
public:
    explicit TVakDbsBlockReader(int blockSize = 20000) : m_configuredBlockSize(blockSize) {}
    ~TVakDbsBlockReader() { Close(); }
    TVakDbsBlockReader(const TVakDbsBlockReader &) = delete;
    TVakDbsBlockReader &operator=(const TVakDbsBlockReader &) = delete;

    // False when the database has no such table. Raises CVException when the table is described without primary key.
    bool Open(TVakDbsBase &database, const QString &table);
    // False at the end.
    bool Next(TVakRecord &record);
    void Close();

private:
    void OpenBlock();

    const int m_configuredBlockSize;
    int m_blockSize = 0; // smaller for tables with long values
    TVakDbsBase *m_database = nullptr;
    QString m_table;
    QStringList m_keyFields;
    QStringList m_startKey; // of the block; but for the first one that of the row read last
    bool m_atStart = true;
    bool m_wholeTable = false; // read with one query
    int m_rowsInBlock = 0;
    std::optional<OpenQuery> m_query;
};
