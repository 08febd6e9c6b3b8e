#pragma once

#include "db/db_base.h"
#include "db/xml_rows.h"

// The rows that a table holds before others are imported, known by checksums of all they contain. What the import
// brings in the same form stays as it is: most of a table that comes anew every night has not changed.
class StoredRows
{
public:
    // More rows are never deleted one by one: a file of H2 forgets the end of so large a transaction, and then has some
    // of the rows again.
    static constexpr size_t MostToDelete = 50'000;
    struct TooManyToDelete {
    };

    // The database and the table must live as long. Without keeping rows all of them go.
    StoredRows(TVakDbsBase &database, const TVakDataBaseTable &table, bool keepsRows);

    // Whether the table has this row, which then stays. Each is found once. The blobs are files of the folder.
    bool Keep(const TVakRecord &row, const std::vector<XmlRowReader::Blob> &blobs, const QString &folder);
    // Those that were not kept. From then on there is none. Raises TooManyToDelete before it changes anything.
    void DeleteOthers();

private:
    using Checksum = std::array<quint64, 2>;
    struct Row {
        Checksum content;
        Checksum key;
        bool isKept = false;
    };
    // What a blob field of the current row holds.
    using ReadBlob = std::function<QByteArray(const QString &field)>;

    void ForEach(const std::function<void(const TVakRecord &row)> &look);
    Checksum SumContent(const TVakRecord &row, const ReadBlob &readBlob);
    Checksum SumKey(const TVakRecord &row);
    void AddValue(const QString &value);
    Checksum TakeSum();

    TVakDbsBase &m_database;
    const TVakDataBaseTable &m_table;
    const QStringList m_keyFields;
    bool m_deletesAll;
    QCryptographicHash m_hash{QCryptographicHash::Md5};
    std::vector<Row> m_rows; // in the order of their content
};
