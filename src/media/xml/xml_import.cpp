/*
 * Imports one table of an update within one transaction. Import takes the rows one by one from an
 * XmlExportReader and hands each with its blobs to a RowImporter, which looks up the primary key
 * and then deletes, updates or inserts. Inserts wait in a cache while the other changes go to the
 * database at once, so the cache must be flushed wherever a step depends on a waiting row, and
 * once more before the commit.
 */
#include "media/xml/xml_import.h"

#include "base/path_copy.h"
#include "base/translation.h"
#include "db/table_xml.h"
#include "media/xml/xml_export.h"

namespace
{
class RowImporter
{
public:
    RowImporter(TVakDbsBase &database, const QString &table, RunReport &report)
        : m_database(database), m_report(report), m_table(table),
          m_keyFields(database.GetConfig().GetDataBaseDescription()->GetPrimaryKeyFields(table)),
          m_newRows(database, table, report)
    {
    }

    void Import(const TVakRecord &row, const std::vector<XmlExportReader::Blob> &blobs)
    {
        if (m_keyFields.isEmpty()) // each row would be all rows
            throw CVException(TranslateWideText(u"!!Keine Primärschlüssel vorhanden"_s) + u": "_s + m_table);
        const QStringList key = row.GetValues(m_keyFields, false);
        constexpr int maxKeys = 1'000;
        // RecordExists cannot see rows that still wait in the cache. If key 7 comes twice, the
        // first row is written here, so the second finds it and becomes an update, not a second
        // insert. The limit keeps the set of keys small.
        if (m_newKeys.contains(key) || m_newKeys.size() == maxKeys)
            Flush(); // the same row can come again
        const bool exists = m_database.RecordExists(m_table, m_keyFields, key);
        if (row.IsDeleted()) {
            // Deleting a row that the catalogue does not have is no error.
            if (exists)
                m_database.DeleteRecords(m_table, m_keyFields, key);
            return;
        }
        if (exists) {
            Warn([&](QStringList *warnings) { m_database.UpdateRecord(m_table, m_keyFields, key, row, warnings); });
        } else {
            m_newRows.Add(row);
            m_newKeys.insert(key);
        }
        for (const XmlExportReader::Blob &blob : blobs) {
            // A row just inserted has no content to clear. In an existing row an empty file name
            // must still be written, as it removes the old content.
            if (!exists && blob.file.isEmpty())
                continue;
            Flush(); // a blob needs its row
            Warn([&](QStringList *warnings) {
                m_database.WriteBlobFromFile(m_table, m_keyFields, key, blob.field, blob.file, warnings);
            });
        }
    }

    // Rows and keys go together: a key that stayed would cause needless flushes, and one that went
    // too early would hide a waiting row.
    void Flush()
    {
        m_newRows.Flush();
        m_newKeys.clear();
    }

private:
    // Hands the write a fresh list, so that each warning reaches the report once.
    void Warn(const std::function<void(QStringList *warnings)> &write)
    {
        QStringList warnings;
        write(&warnings);
        for (const QString &warning : std::as_const(warnings))
            m_report.Message(warning, mlWarning);
    }

    TVakDbsBase &m_database;
    RunReport &m_report;
    const QString m_table;
    const QStringList m_keyFields;
    TInsertCache m_newRows;
    QSet<QStringList> m_newKeys; // of rows that may not be written yet
};
} // namespace

bool TImportXMLToTable::Import(const QString &table, const QString &folder)
{
    const auto description = m_database.GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    if (!described)
        return true;
    XmlExportReader rows(folder, m_password, *described);
    if (rows.GetMaxRowCount() == 0)
        return true;
    m_report.Step(TranslateWideText(u"!!Daten werden importiert"_s) + u" ("_s + table + u')', rows.GetMaxRowCount());
    // Declared before the transaction, so it is destroyed after it, and the bulk mode lasts until
    // the transaction has ended.
    const BulkWriting bulk(m_database, true);
    DbTransaction transaction(m_database);
    // Returning false here or in the loop leaves the transaction without its commit.
    if (table == "DOKU"_L1 && !CopyDocumentPool(folder + u"\\Doku"_s))
        return false;
    RowImporter importer(m_database, table, m_report);
    qint64 count = 0;
    for (TVakRecord row; rows.Next(row); m_report.Position(++count)) {
        if (m_report.Cancelled())
            return false;
        importer.Import(row, rows.GetBlobs());
    }
    // Rows still in the cache would miss the commit.
    importer.Flush();
    transaction.Commit();
    return true;
}

// An update without documents has no folder for them.
bool TImportXMLToTable::CopyDocumentPool(const QString &folder)
{
    if (!UniDirectoryExists(folder))
        return true;
    m_report.Step(TranslateWideText(u"!!Dokumentenpool kopieren"_s));
    return TCVPathCopy::CopyTree(folder, m_database.GetConfig().GetPdfPath(), m_report);
}
