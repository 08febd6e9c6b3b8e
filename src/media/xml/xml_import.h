#pragma once

#include "base/run_report.h"
#include "db/db_base.h"

// Brings the rows of an update into the catalogue: new ones are inserted, others updated or, when they are marked so,
// deleted. All rows of a table are stored or none; a caller who wants that for the whole update puts its own
// transaction around all tables.
class TImportXMLToTable
{
public:
    // The password deciphers the files of the export. What is given must live as long.
    TImportXMLToTable(TVakDbsBase &database, const QString &password, RunReport &report)
        : m_database(database), m_password(password), m_report(report)
    {
    }
    virtual ~TImportXMLToTable() = default;
    Q_DISABLE_COPY_MOVE(TImportXMLToTable)

    // From a folder that TCVExpXmlObject has written. A table that the export or the catalogue lacks is left alone.
    // False when the run was cancelled or documents could not be copied, which the report tells. Raises CVException,
    // with a text for people, when a file is damaged, missing or enciphered with another password, and when the
    // database fails.
    bool Import(const QString &table, const QString &folder);

protected:
    // Before the rows of the documents; false ends their import.
    virtual bool CopyDocumentPool(const QString &folder);

private:
    TVakDbsBase &m_database;
    const QString m_password;
    RunReport &m_report;
};

// The customer's updates bring documents in packages of their own.
class TBrannokImportXMLToTable : public TImportXMLToTable
{
public:
    using TImportXMLToTable::TImportXMLToTable;

protected:
    bool CopyDocumentPool(const QString &) override { return true; }
};
