#pragma once

#include "db/db_base.h"
#include "db/xml_rows.h"

// The rows that a table holds before others are imported, known by checksums of all they contain. What the import
// brings in the same form stays as it is: most of a table that comes anew every night has not changed.
class StoredRows
{
public:
    // The database and the table must live as long.
    StoredRows(TVakDbsBase &database, const TVakDataBaseTable &table);

    // Whether the table has this row, which then stays. Each is found once. The blobs are files of the folder.
    bool Keep(const TVakRecord &row, const std::vector<XmlRowReader::Blob> &blobs, const QString &folder);
    // Those that were not kept. From then on there is none.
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
    QCryptographicHash m_hash{QCryptographicHash::Md5};
    std::vector<Row> m_rows; // in the order of their content
};
