#pragma once

#include "db/db_base.h"

// Whole tables as XML, for moving them between databases and for rebuilding a table whose structure has changed. Table
// T in a folder is T.XML, which lists the part files T1.XML, T2.XML ... of up to 10,000 rows, and one file for each
// blob. With a key text the XML files are enciphered.

class TExportTableToXMLClass
{
public:
    TExportTableToXMLClass(TVakDbsBase &database, const QString &folder) : m_database(database), m_folder(folder) {}

    // Clearing accept leaves the row out.
    std::function<void(const QString &table, const TVakRecord &record, bool &accept)> OnFilterRecord;
    bool BlobSubFolders = false; // blobs of large tables spread over folders of their own
    bool AskOnMismatch = false;  // let the user stop when fewer rows were read than the table has
    bool WarningPrefix = false;  // "[W] " before warnings
    bool ShowCounts = true;      // the progress tells the number of rows

    // False when the run was cancelled or the database has no such table; then no T.XML lists the part files. Raises
    // CVException when something could not be read or written.
    bool ExportTable(const QString &table, const QString &keyText, QStringList *warnings,
                     RunReport &report = RunReport::None());
    // Of the last export, blobs too.
    const QStringList &WrittenFiles() const { return m_writtenFiles; }

private:
    TVakDbsBase &m_database;
    const QString m_folder;
    QStringList m_writtenFiles;
};

// Adapts a row of an older catalogue before it is inserted.
using ConvertImportedRecord = std::function<void(const QString &table, TVakRecord &record, double sourceVersion)>;

struct TableImportOptions {
    QString keyText = {};
    // Rows from an older catalogue are adapted; 0: they have this one's version.
    double sourceVersion = 0;
    // In place of the adaption that is built in.
    ConvertImportedRecord onConvertRecord = {};
    // Gets every file that belongs to the import.
    QStringList *usedFiles = nullptr;
};

// Whether the files of a table can take the place of its rows. Raises CVException for files that are missing, damaged
// or enciphered with another key, and for those that another program has written in a way that would lose rows: with
// other elements or without keys. Returns a text about fields that the catalogue does not have; empty when there are
// none.
QString CheckTableXml(TVakDbsBase &database, const QString &table, const QString &folder,
                      RunReport &report = RunReport::None());

// Replaces the content of the table, which is created anew when its structure is not the configured one; inside a
// transaction that raises. All files are read and checked first, as above: what raises CVException changes nothing, nor
// does a failure while the rows are written. False when the run was cancelled.
bool ImportTableFromXml(TVakDbsBase &database, const QString &table, const QString &folder,
                        const TableImportOptions &options, RunReport &report = RunReport::None());

// Rebuilds a table whose structure differs from the configured one and keeps its rows. When values are longer than
// their new fields the user is asked first; without a dialog that raises. False: the table was left as it is. Raises
// CVException when the table cannot be rebuilt, as inside a transaction; it is then as it was, or the message names the
// folder with its content. The former version is that of the catalogue when the rows were written; 0: this one.
bool ConvertTable(TVakDbsBase &database, const QString &table, bool showDialog,
                  const ConvertImportedRecord &onConvertRecord = {}, double formerVersion = 0);

// Inserts rows in batches. Warnings go to the report.
class TInsertCache
{
public:
    TInsertCache(TVakDbsBase &database, const QString &table, RunReport &report = RunReport::None())
        : m_database(database), m_table(table), m_report(report)
    {
    }
    virtual ~TInsertCache() = default;
    TInsertCache(const TInsertCache &) = delete;
    TInsertCache &operator=(const TInsertCache &) = delete;

    void Add(const TVakRecord &record);
    // Must be called at the end: rows that are still held then are lost with the cache.
    virtual void Flush();

protected:
    TVakDbsBase &m_database;
    const QString m_table;
    RunReport &m_report;
    TVakRecords m_records;
};
