#pragma once

#include "db/table_xml.h"
#include "dbbackends/native_database.h"

#include <map>

// Where a copy of the catalogue, or of what has changed in it, is written. Its configuration describes the tables. A
// run makes the target anew, writes into it within one transaction and closes it.
class IVakDbCopy
{
public:
    virtual ~IVakDbCopy() = default;

    virtual TVakConfig &GetConfig() = 0;
    // Replaces what is there by empty tables and opens them. False when the target cannot be opened.
    virtual bool CreateDatabase() = 0;
    // Only what is closed without an exception is whole.
    virtual void Close() = 0;
    // A target without transactions keeps what was written.
    virtual void StartTransaction() {}
    virtual void CommitTransaction() {}
    virtual void RollbackTransaction() {}

    // Whether InsertRecord takes the blobs of the row along. Otherwise they follow by WriteBlobFromStream.
    virtual bool StoresBlobsInRecord() const = 0;
    // Rows keep their time stamps. An error may be raised by a later call.
    virtual void InsertRecord(const QString &table, const TVakRecord &record) = 0;
    virtual void WriteBlobFromStream(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                     const QString &blobField, QIODevice &stream, QStringList *warnings)
    {
    }

    // For documents.
    virtual QString GetPdfPath() { return GetConfig().GetPdfPath(); }
    // For what lies beside the tables, such as the full-text index; without a separator at the end.
    virtual QString GetDatabaseDirectory() = 0;
};

// A new database. Rows are collected and written in batches, so nothing is there for sure before the end of the
// transaction.
class TVakCopyToDb : public IVakDbCopy
{
public:
    // The configuration must live as long.
    explicit TVakCopyToDb(TVakConfig &config) { m_database.SetConfig(&config); }

    // One that is there, for more rows.
    void Open();
    // For work on the finished copy; a run leaves it closed.
    TVakDbs &GetDatabase() { return m_database; }

    TVakConfig &GetConfig() override { return m_database.GetConfig(); }
    bool CreateDatabase() override;
    void Close() override;
    void StartTransaction() override { m_database.StartTransaction(); }
    void CommitTransaction() override;
    void RollbackTransaction() override;
    bool StoresBlobsInRecord() const override { return false; }
    void InsertRecord(const QString &table, const TVakRecord &record) override;
    void WriteBlobFromStream(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                             const QString &blobField, QIODevice &stream, QStringList *warnings) override;
    QString GetDatabaseDirectory() override;

private:
    TVakDbsExe m_database;
    std::map<QString, TInsertCache> m_rows; // that are not written yet, by table
};
