/*
 * Wraps an inner database so that callers get normalised writes, checked connecting and knowledge
 * of how their transactions end. Writes pass through a normalised copy of the record before they
 * reach the inner database; selects become SQL text and parameters first. The list m_fates links
 * transaction levels with answers handed out earlier, and both ending a transaction and closing
 * the connection settle them. The small guard classes undo in their destructors what was begun,
 * and log failures there instead of raising them.
 */
#include "db/db_base.h"

#include "base/translation.h"
#include "db/model/database_types.h"
#include "db/record_filter.h"

namespace
{
// Ends with an empty line, as the driver's own error text is appended directly.
const QString driverProblem =
    u"ERROR!: The database can not be opened, because of an problem with the database driver:\r\n\r\n"_s;
}

DbTransaction::~DbTransaction()
{
    // With a null pointer there is nothing left to undo; otherwise leaving the scope rolls the
    // transaction back.
    if (!m_db)
        return;
    try {
        m_db->RollbackTransaction();
    } catch (const std::exception &e) {
        qWarning("A transaction could not be rolled back: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
}

// Both settings are read before either is changed, so guards can be nested: an inner one finds
// notifications off and leaves them off, and the outer one restores the original state. With
// keepTimeStamps false the time stamp setting stays as it is.
BulkWriting::BulkWriting(IVakDbsNat &db, bool keepTimeStamps)
    : m_db(db), m_notification(db.GetDbsNotification()), m_keepTimeStamp(db.GetKeepTimeStamp())
{
    db.SetDbsNotification(false);
    if (keepTimeStamps)
        db.SetKeepTimeStamp(true);
}

BulkWriting::~BulkWriting()
{
    try {
        m_db.SetDbsNotification(m_notification);
        m_db.SetKeepTimeStamp(m_keepTimeStamp);
    } catch (const std::exception &e) {
        qWarning("Notifications could not be switched on again: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
}

// Writes the first key field with the value it already has. The rows thus count as written for the
// transaction while their contents, and through BulkWriting their time stamps, stay the same. Both
// lists need at least one entry.
void HoldRows(IVakDbsNat &db, const QString &table, const QStringList &keyFields, const QStringList &keyValues)
{
    const BulkWriting asTheyAre(db, true);
    db.UpdateRecord(table, keyFields, keyValues, {{keyFields.constFirst(), keyValues.constFirst()}}, nullptr);
}

OpenQuery::~OpenQuery()
{
    try {
        m_db.CloseAbfrage(m_query);
    } catch (const std::exception &e) {
        qWarning("A query could not be closed: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
}

TVakDbsBase::TVakDbsBase(std::unique_ptr<IVakDbsNat> inner, QObject *owner)
    : QObject(owner), m_filter(std::make_unique<TVakFilter>()), m_inner(std::move(inner))
{
    // Capturing this is fine because the filter belongs to this object and does not outlive it.
    m_filter->OnChange = [this](TVakFilter &) { NotifyFilterChanged(); };
}

// Defined here because destroying the filter needs the complete TVakFilter, which the header
// merely declares.
TVakDbsBase::~TVakDbsBase() = default;

void TVakDbsBase::NotifyFilterChanged()
{
    if (OnFilterChanged)
        OnFilterChanged(*this);
}

bool TVakDbsBase::CloseConnection(bool flag)
{
    // A database that is closed already gives true without the handler being asked.
    if (!GetConnected())
        return true;
    bool allow = true;
    if (OnBeforeDisconnect)
        OnBeforeDisconnect(flag, allow);
    if (allow) {
        SettleFates(1, tfStored);
        Inner().SetConnected(false);
    }
    return allow;
}

void TVakDbsBase::SetConnected(bool connect)
{
    if (!connect) {
        // The answer is dropped: when the handler forbids closing, the database simply stays
        // connected. Who needs to know calls CloseConnection.
        CloseConnection(false);
        return;
    }
    SetConnectedEx(true, false, false);
}

void TVakDbsBase::SetConnectedEx(bool connect, bool silent, bool useStoredLogin)
{
    // OnBeforeDisconnect is not asked on this path, so closing this way cannot be forbidden.
    if (!connect)
        SettleFates(1, tfStored);
    else if (!IsCurrentDBDriverAvailable())
        throw CVException(driverProblem + GetCurrentDBDriverErrorText());
    Inner().SetConnectedEx(connect, silent, useStoredLogin);
}

std::shared_ptr<const TransactionFate> TVakDbsBase::GetTransactionFate()
{
    const int level = GetTransactionLevel();
    if (level == 0)
        return nullptr;
    // Entries are made when somebody first asks at a level. Two calls at level 2 share one object;
    // a level at which nobody asked has none.
    if (m_fates.empty() || m_fates.back().first != level)
        m_fates.emplace_back(level, std::make_shared<TransactionFate>(tfOpen));
    return m_fates.back().second;
}

void TVakDbsBase::SettleFates(int level, TransactionFate fate)
{
    // Working from the back is enough, as the levels ascend. Holders share the object and still
    // read the final value after its entry is gone.
    while (!m_fates.empty() && m_fates.back().first >= level) {
        *m_fates.back().second = fate;
        m_fates.pop_back();
    }
}

// Example with fates a at level 1 and b at level 2: committing level 2 leaves b open and moves it
// to level 1. A rollback of level 1 then makes both undone, a commit makes both stored. Rolling
// back level 2 at once would settle b alone.
void TVakDbsBase::EndTransaction(bool commit)
{
    // Read before the inner database ends the transaction, since that changes the level. Without
    // entries there is nothing to settle and the level is not asked for.
    const int level = m_fates.empty() ? 0 : GetTransactionLevel();
    try {
        commit ? Inner().CommitTransaction() : Inner().RollbackTransaction();
    } catch (...) {
        // A commit that raises counts as undone, so nobody goes on relying on what it should have
        // written.
        SettleFates(level, tfUndone);
        throw;
    }
    if (!commit || level <= 1)
        return SettleFates(level, commit || level == 0 ? tfStored : tfUndone);
    // What an inner transaction has written can still be undone with the one around it.
    for (auto &[fateLevel, fate] : m_fates)
        fateLevel = std::min(fateLevel, level - 1);
}

std::unique_ptr<TVakSqlStatement> CreateSqlStatement(IVakDbsNat &db)
{
    const QString type = db.GetConfig().GetDataBaseType();
    const TVakSqlStatementClass create = GetSqlStatementClass(type, db.GetDBFeatures() & dfUnicode);
    if (!create)
        throw CVException(TranslateWideText(u"!!Keine SQL-Datenbank: "_s) + type);
    auto statement = create();
    // The callbacks hold db by reference, so the statement must not outlive it.
    statement->OnMapFieldName = [&db](const QString &name) { return db.GetSqlFieldName(name); };
    statement->OnMapTableName = [&db](const QString &name) { return db.GetSqlTableName(name); };
    statement->OnMapAliasName = [&db](const QString &name) { return db.GetSqlAliasName(name); };
    statement->OnEncodeValue = [&db](const QString &value) { return db.EncodeStringValue(value); };
    statement->OnEncodeLikeValue = [&db](const QString &value) { return db.EncodeLikeValue(value); };
    statement->OnGetLikeSuffix = [&db](const QString &value) { return db.GetLikeEscapeClause(value); };
    return statement;
}

DbQuery TVakDbsBase::OpenSqlSelect(const TSqlSelect &select)
{
    const auto statement = ::CreateSqlStatement(*this);
    const QString sql = statement->BuildSelectSql(*this, GetDatabaseTyp(), select, false, true);
    QStringList names;
    QStringList values;
    // The values travel beside the SQL text as parameters; they are fetched once the text has been
    // built.
    statement->GetParameters(names, values);
    return CreateAbfrageSqlString(sql, names, values);
}

bool TVakDbsBase::DbFieldExists(const QString &table, const QString &field)
{
    quint8 type = 0;
    int length = 0;
    bool caseInsensitive = false;
    // The details are thrown away; what counts is whether the field could be described.
    return GetFieldInfo(table, field, type, length, caseInsensitive, false);
}

void TVakDbsBase::GetDatabaseTypeConfigKey(const QString &typeName, QString &key)
{
    const DatabaseType *type = FindDatabaseType(typeName);
    if (type && type->IsFiles())
        key = type->filesKey;
}

void TVakDbsBase::InsertRecord(const QString &table, const TVakRecord &record, QStringList *warnings)
{
    // The caller's record stays as it was. Below database version 4 the values are written as
    // given.
    TVakRecord normalized = record;
    if (GetConfig().GetDataBaseVersion() >= 4)
        NormalizeRecordValues(table, normalized, false, warnings);
    Inner().InsertRecord(table, normalized, warnings);
}

int TVakDbsBase::InsertRecords(const QString &table, const TVakRecords &records, QStringList *warnings)
{
    // Nothing to write: the inner database is not touched.
    if (records.Count() == 0)
        return 0;
    TVakRecords normalized = records;
    if (GetConfig().GetDataBaseVersion() >= 4) {
        for (TVakRecord &record : normalized)
            NormalizeRecordValues(table, record, false, warnings);
    }
    return Inner().InsertRecords(table, normalized, warnings);
}

void TVakDbsBase::UpdateRecord(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                               const TVakRecord &record, QStringList *warnings)
{
    TVakRecord normalized = record;
    if (GetConfig().GetDataBaseVersion() >= 4)
        NormalizeRecordValues(table, normalized, false, warnings);
    // The key values go on unchanged; normalising covers the record alone.
    Inner().UpdateRecord(table, keyFields, keyValues, normalized, warnings);
}

void TVakDbsBase::UpdateRecordLike(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                   const TVakRecord &record, QStringList *warnings)
{
    TVakRecord normalized = record;
    if (GetConfig().GetDataBaseVersion() >= 4)
        NormalizeRecordValues(table, normalized, false, warnings);
    Inner().UpdateRecordLike(table, keyFields, keyValues, normalized, warnings);
}

bool TVakDbsBase::ReadBlob(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                           const QString &blobField, QIODevice &stream)
{
    const bool read = Inner().ReadBlob(table, keyFields, keyValues, blobField, stream);
    // Rewound even when nothing was read, so the stream has to allow seeking.
    stream.seek(0);
    return read;
}
