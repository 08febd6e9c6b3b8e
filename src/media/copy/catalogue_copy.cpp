#include "media/copy/catalogue_copy.h"

#include "base/file_system.h"
#include "db/backend_base.h"

bool TVakCopyToDb::CreateDatabase()
{
    if (!m_database.CreateDatabase(false))
        return false;
    Open();
    if (TVakDbsDataBase *backEnd = m_database.GetVakDbsDataBase())
        backEnd->BeginMaking();
    return m_database.GetConnected();
}

void TVakCopyToDb::Open()
{
    m_rows.clear();
    m_database.SetConnected(true);
    m_database.SetDbsNotification(false);
    m_database.SetKeepTimeStamp(true);
}

void TVakCopyToDb::Close()
{
    m_rows.clear();
    m_database.SetKeepTimeStamp(false);
    m_database.SetConnected(false);
}

void TVakCopyToDb::CommitTransaction()
{
    for (auto &[table, rows] : m_rows)
        rows.Flush();
    m_database.CommitTransaction();
}

void TVakCopyToDb::RollbackTransaction()
{
    m_rows.clear();
    m_database.RollbackTransaction();
}

void TVakCopyToDb::InsertRecord(const QString &table, const TVakRecord &record)
{
    m_rows.try_emplace(table, m_database, table).first->second.Add(record);
}

void TVakCopyToDb::WriteBlobFromStream(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                       const QString &blobField, QIODevice &stream, QStringList *warnings)
{
    if (const auto rows = m_rows.find(table); rows != m_rows.end())
        rows->second.Flush();
    m_database.WriteBlobFromStream(table, keyFields, keyValues, blobField, stream, warnings);
}

QString TVakCopyToDb::GetDatabaseDirectory()
{
    return UniExtractFileDir(GetConfig().GetMainConfigFile());
}
