/*
 * Compares the rows of an import with those in a table by checksums, so that equal ones can stay
 * and the others go. The constructor reads the whole table and sorts the sums, Keep looks up an
 * imported row and marks its match, and DeleteOthers deletes what has no mark. New rows may be
 * inserted only after DeleteOthers: it would delete those with the key of an old row, and without
 * any match it empties the table.
 */
#include "db/stored_rows.h"

#include "base/file_system.h"
#include "db/block_reader.h"

StoredRows::StoredRows(TVakDbsBase &database, const TVakDataBaseTable &table)
    : m_database(database), m_table(table),
      m_keyFields(database.GetConfig().GetDataBaseDescription()->GetPrimaryKeyFields(table.name))
{
    const int count = database.GetTableRecordCount(table.name);
    if (count == 0)
        return;
    m_rows.reserve(size_t(count));
    ForEach([&](const TVakRecord &row) {
        const QStringList key = row.GetValueList(m_keyFields);
        const Checksum content = SumContent(row, [&](const QString &field) {
            QBuffer blob;
            blob.open(QIODevice::ReadWrite);
            if (!row.ValueOrEmpty(field).isEmpty())
                m_database.ReadBlob(m_table.name, m_keyFields, key, field, blob);
            return blob.data();
        });
        // The content has to be summed up before this, as both sums are built in the same m_hash.
        m_rows.push_back({content, SumKey(row)});
    });
    std::ranges::sort(m_rows, {}, &Row::content);
}

void StoredRows::ForEach(const std::function<void(const TVakRecord &row)> &look)
{
    TVakDbsBlockReader reader;
    reader.Open(m_database, m_table.name);
    for (TVakRecord row; reader.Next(row);)
        look(row);
}

bool StoredRows::Keep(const TVakRecord &row, const std::vector<XmlRowReader::Blob> &blobs, const QString &folder)
{
    if (m_rows.empty())
        return false;
    const Checksum content = SumContent(row, [&](const QString &field) {
        // A blob without an entry or a file counts as empty, just as an empty field does in the
        // constructor.
        const auto blob = std::ranges::find(blobs, field, &XmlRowReader::Blob::field);
        return blob == blobs.end() || blob->file.isEmpty()
                   ? QByteArray()
                   : OpenFileForReading(RequireExportFile(folder, blob->file))->readAll();
    });
    const auto found = std::ranges::lower_bound(m_rows, content, {}, &Row::content);
    // Marks the row and tells whether it was still free: a second equal row of the import gets
    // false.
    return found != m_rows.end() && found->content == content && !std::exchange(found->isKept, true);
}

void StoredRows::DeleteOthers()
{
    constexpr qsizetype rowsAtOnce = 1000;
    std::vector<Checksum> others;
    for (const Row &row : m_rows) {
        if (!row.isKept)
            others.push_back(row.key);
    }
    const bool isAll = others.size() == m_rows.size();
    m_rows = {};
    if (others.empty())
        return;
    if (isAll) {
        m_database.DeleteAllRecords(m_table.name);
        return;
    }
    std::ranges::sort(others);
    QList<QStringList> keys;
    const auto deleteRows = [&] { m_database.DeleteRecordsByKeys(m_table.name, m_keyFields, std::exchange(keys, {})); };
    // Only sums were held in memory, so a second pass over the table finds the keys that belong to
    // them.
    ForEach([&](const TVakRecord &row) {
        if (!std::ranges::binary_search(others, SumKey(row)))
            return;
        keys << row.GetValueList(m_keyFields);
        if (keys.size() == rowsAtOnce)
            deleteRows();
    });
    deleteRows();
}

// Rows from other systems get the time of their import, which says nothing about them.
StoredRows::Checksum StoredRows::SumContent(const TVakRecord &row, const ReadBlob &readBlob)
{
    constexpr int timeStampLength = 8;
    // Goes by the table and not by the record, so stored and imported rows are summed in the same
    // order of fields.
    for (const TVakDataBaseField &field : m_table.fields) {
        const QString &name = field.GetName();
        if (field.GetFieldType() == dtBlob) {
            const QByteArray blob = readBlob(name);
            // The size in front keeps the end of a blob apart from the value after it.
            AddValue(QString::number(blob.size()));
            m_hash.addData(blob);
        } else if (const QString value = row.ValueOrEmpty(name);
                   name != "T_STAMP"_L1 || value.size() != timeStampLength) {
            AddValue(value);
        }
    }
    return TakeSum();
}

StoredRows::Checksum StoredRows::SumKey(const TVakRecord &row)
{
    for (const QString &field : m_keyFields)
        AddValue(row.ValueOrEmpty(field));
    return TakeSum();
}

void StoredRows::AddValue(const QString &value)
{
    // The closing zero is summed too and separates the values: "AB", "C" and "A", "BC" give
    // different sums.
    const qsizetype sizeWithEnd = value.size() + 1;
    m_hash.addData({reinterpret_cast<const char *>(value.utf16()), sizeWithEnd * qsizetype(sizeof(char16_t))});
}

StoredRows::Checksum StoredRows::TakeSum()
{
    Checksum sum;
    // Copied before the reset, after which the view no longer holds this result.
    memcpy(sum.data(), m_hash.resultView().data(), sizeof sum);
    m_hash.reset();
    return sum;
}
