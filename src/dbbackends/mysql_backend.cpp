#include "dbbackends/mysql_backend.h"

#include "base/translation.h"
#include "config/config_facade.h"
#include "dbbackends/database_settings.h"

#include <QRegularExpression>

namespace
{
constexpr int maxRowBytes = 65535;
constexpr int bytesPerCharacter = 4;

QString GetUrl(const QString &host, int port, const QString &database)
{
    // Rows of a batch go as one statement. Files of this computer are none of the server's business.
    return u"jdbc:mariadb://%1:%2/%3?rewriteBatchedStatements=true&allowLocalInfile=false&connectTimeout=10000"_s.arg(
        CheckedAddressPart(host), QString::number(port), CheckedAddressPart(database));
}
} // namespace

TVakDbsDataBaseMySQLDAC::TVakDbsDataBaseMySQLDAC() : TVakDbsDataBaseServer(u"MySQLNative"_s) {}

bool TVakDbsDataBaseMySQLDAC::IsDriverInstalled()
{
    return IsJdbcDriverInstalled(u"org.mariadb.jdbc.Driver"_s);
}

QStringList TVakDbsDataBaseMySQLDAC::LoadAvailableDatabases(const QString &host, int port, const QString &user,
                                                            const QString &password)
{
    TJDBCConnection session(GetUrl(host, port, {}), user, password);
    return SelectColumn(session, u"show databases"_s);
}

quint8 TVakDbsDataBaseMySQLDAC::GetDBFeatures()
{
    const quint8 features = TVakDbsDataBaseServer::GetDBFeatures() | 0x04;
    return m_isUnicode ? features : features & ~dfUnicode;
}

int TVakDbsDataBaseMySQLDAC::GetDBLimit(int kind)
{
    return kind == dlIndexLength ? 1024 : kind == dlStatementParameters ? 450 : -1;
}

QStringList TVakDbsDataBaseMySQLDAC::GetDatabaseInfo()
{
    return {u"version="_s + SelectValue(Session(), u"select version()"_s),
            u"have_innodb="_s + (m_hasInnoDb ? u"YES"_s : u"NO"_s),
            u"all tables are Unicode= "_s + TranslateWideText(m_isUnicode ? u"!!Ja"_s : u"!!Nein"_s)};
}

QStringList TVakDbsDataBaseMySQLDAC::GetPlace()
{
    return {GetConfig().Read(Settings::mySqlHost), QString::number(GetConfig().Read(Settings::mySqlPort)),
            GetConfig().Read(Settings::mySqlDatabase)};
}

// Connection

void TVakDbsDataBaseMySQLDAC::ReadSettings()
{
    TVakConfig &config = GetConfig();
    m_host = config.Read(Settings::mySqlHost);
    m_port = config.Read(Settings::mySqlPort);
    m_database = config.Read(Settings::mySqlDatabase);
    m_transactions = config.Read(Settings::mySqlTransactions);
}

TVakDbsDataBaseServer::Address TVakDbsDataBaseMySQLDAC::GetAddress() const
{
    return {GetUrl(m_host, m_port, m_database), m_host, m_database};
}

const TVakDbsDataBaseServer::ErrorCodes &TVakDbsDataBaseMySQLDAC::GetErrorCodes() const
{
    // Writing is refused by the rights, or by a server that only administrators may write to, as during a move. Too
    // many are logged in altogether, or with this user's name.
    static const ErrorCodes codes{.loginRefused = 1045,
                                  .unknownDatabase = 1049,
                                  .noAnswer = JdbcNoAnswer,
                                  .writingRefused = {1142, 1290},
                                  .tooManyUsers = {1040, 1203, 1226}};
    return codes;
}

void TVakDbsDataBaseMySQLDAC::PrepareSession(SqlSession &session)
{
    constexpr int restOfMessage = 100'000;
    ReadClock(session, u"select sysdate(6)"_s);
    m_maxBlobSize = SelectValue(session, u"select @@max_allowed_packet"_s).toLongLong() - restOfMessage;
    // The driver speaks UTF-8. Tables of other character sets hold texts as the settings say.
    m_isUnicode = session
                      .Select(u"select 1 from INFORMATION_SCHEMA.TABLES where TABLE_SCHEMA = database() and "
                              "TABLE_TYPE = 'BASE TABLE' and TABLE_COLLATION not like 'utf8%' and TABLE_COLLATION not "
                              "like 'ucs2%'"_s)
                      ->IsEof();
    const QString type = GetConfig().Read(Settings::persistStringType.Of(GetConfigSection()));
    m_persistStringType = m_isUnicode      ? pstWideString
                          : type.isEmpty() ? pstUTF8String
                                           : StringToCVPersistStringType(type);
    // Only texts that are compared as those of the tables are let the server read these in the order of an index.
    // Their collation is their own, whatever that of the database.
    session.Execute(u"set session collation_connection = coalesce((select max(TABLE_COLLATION) from "
                    "INFORMATION_SCHEMA.TABLES where TABLE_SCHEMA = database() and TABLE_COLLATION like 'utf8mb4%'), "
                    "@@collation_connection)"_s);
    m_hasInnoDb = !session
                       .Select(u"select 1 from INFORMATION_SCHEMA.ENGINES where ENGINE = 'InnoDB' and SUPPORT in "
                               "('YES', 'DEFAULT')"_s)
                       ->IsEof();
    if (m_hasInnoDb)
        PrepareTransactions(session);
}

// Who has waited for a row has to see what was saved in it meanwhile.
void TVakDbsDataBaseMySQLDAC::PrepareTransactions(SqlSession &session)
{
    m_undoesAfterWait = TextToBool(SelectValue(session, u"select @@innodb_rollback_on_timeout"_s));
    // A server that logs whole statements for its copies refuses every write with "read committed". Later versions can
    // tell of the other change instead; on the others who reads within a transaction waits, too, and not in turns.
    const bool logsStatements =
        TextToBool(SelectValue(session, u"select @@log_bin and @@binlog_format = 'STATEMENT'"_s));
    if (logsStatements && session.Select(u"show variables like 'innodb_snapshot_isolation'"_s)->IsEof()) {
        session.Execute(u"set session transaction isolation level serializable"_s);
        return;
    }
    session.Execute(logsStatements ? u"set session innodb_snapshot_isolation = 1"_s
                                   : u"set session transaction isolation level read committed"_s);
    // The window stands still while the server waits for somebody's row, so that is done in short turns.
    session.Execute(u"set session innodb_lock_wait_timeout = 1"_s);
}

TVakDbsDataBaseSQL::Conflict TVakDbsDataBaseMySQLDAC::FindConflict(int errorCode) const
{
    constexpr int rowsLocked = 1205;
    constexpr int deadlock = 1213;
    constexpr int changedMeanwhile = 1020;
    if (errorCode == rowsLocked && !m_undoesAfterWait)
        return Conflict::Repeatable;
    const bool isUndone = errorCode == rowsLocked || errorCode == deadlock || errorCode == changedMeanwhile;
    return isUndone ? Conflict::Undone : Conflict::None;
}

// With the computer. Only some servers tell everybody.
QStringList TVakDbsDataBaseMySQLDAC::FindWriters()
{
    try {
        return SelectColumn(
            Session(),
            u"select distinct concat(p.USER, ' (', substring_index(p.HOST, ':', 1), ')') from "
            "INFORMATION_SCHEMA.INNODB_TRX t join INFORMATION_SCHEMA.PROCESSLIST p on p.ID = t.TRX_MYSQL_THREAD_ID "
            "where p.DB = database() and p.ID <> connection_id()"_s);
    } catch (const std::exception &) {
        return {}; // then people only read that they wait
    }
}

// Most servers tell upper from lower case in the names of tables.
QString TVakDbsDataBaseMySQLDAC::AdaptSql(const QString &sql) const
{
    static const QRegularExpression textOrName(u"'[^']*'|\\w+"_s, QRegularExpression::UseUnicodePropertiesOption);
    const auto description = GetConfig().GetDataBaseDescription();
    QString adapted = sql;
    for (auto it = textOrName.globalMatch(sql); it.hasNext();) {
        const auto match = it.next();
        if (description->HasTable(UpperCaseText(match.captured())))
            adapted.replace(match.capturedStart(), match.capturedLength(), GetDbTableName(match.captured()));
    }
    return adapted;
}

// Reports run in a transaction in which nothing is written, and people write their selects: these get a connection that
// only reads. What a transaction has written is seen only in its own.
SqlSession &TVakDbsDataBaseMySQLDAC::GetSessionForSql(const QString &)
{
    SqlSession &session = Session();
    if (GetLevel() == 0 || session.GetLevel() > 0)
        return session;
    if (m_reader && !m_reader->IsOpen(true)) {
        DetachQueries(*m_reader);
        m_reader.reset();
    }
    if (!m_reader) {
        const DbLogin login = GetLogin();
        m_reader = OpenSession(login.user, login.password);
        m_reader->Execute(u"set session transaction read only"_s);
    }
    return *m_reader;
}

void TVakDbsDataBaseMySQLDAC::Disconnect()
{
    if (m_reader)
        DetachQueries(*m_reader);
    m_reader.reset();
    TVakDbsDataBaseServer::Disconnect();
}

// Structure

bool TVakDbsDataBaseMySQLDAC::TableExists(const QString &table)
{
    return !SelectValue(Session(),
                        u"select TABLE_NAME from INFORMATION_SCHEMA.TABLES where TABLE_SCHEMA = database() and "
                        "TABLE_NAME = ?"_s,
                        {GetDbTableName(table)})
                .isEmpty();
}

bool TVakDbsDataBaseMySQLDAC::GetTableIndexes(const QString &table, QStringList &indexes)
{
    indexes = JoinIndexColumns(*Session().Select(
        u"select INDEX_NAME, COLUMN_NAME from INFORMATION_SCHEMA.STATISTICS where TABLE_SCHEMA = database() and "
        "TABLE_NAME = ? order by INDEX_NAME, SEQ_IN_INDEX"_s,
        {GetDbTableName(table)}));
    return true;
}

// InnoDB refuses a table whose rows could become too long, and not only such rows. From 256 bytes on a text can lie
// outside of the row, which then holds where that is.
static bool IsTooWide(const TVakDataBaseTable &table,
                      const std::function<int(const TVakDataBaseField &field)> &getLength)
{
    constexpr int maxBytesInPage = 8126;
    constexpr int bytesOfLongText = 40;
    int bytes = 0;
    for (const TVakDataBaseField &field : table.fields) {
        const int length = getLength(field) * bytesPerCharacter;
        bytes += length < 256 ? length + 1 : bytesOfLongText;
    }
    return bytes > maxBytesInPage;
}

static int GetColumnLength(const TVakDataBaseTable &table, const TVakDataBaseField &field)
{
    constexpr int usualLength = 50;
    constexpr int outsideOfRow = 256 / bytesPerCharacter;
    const int length = field.GetSize();
    return length >= usualLength && length < outsideOfRow &&
                   IsTooWide(table, [](const TVakDataBaseField &f) { return f.GetSize(); })
               ? outsideOfRow
               : length;
}

// Columns that are longer only for the server's sake take what is described.
TMapStrToFieldInfo TVakDbsDataBaseMySQLDAC::ReadTableFieldInfos(const QString &table)
{
    TMapStrToFieldInfo infos = TVakDbsDataBaseServer::ReadTableFieldInfos(table);
    const auto description = GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    if (!described)
        return infos;
    for (const TVakDataBaseField &field : described->fields) {
        const auto info = infos.find(UpperCaseText(field.GetName()));
        const int length = GetColumnLength(*described, field);
        if (info != infos.end() && length > field.GetSize() && info->length == length)
            info->length = field.GetSize();
    }
    return infos;
}

QStringList TVakDbsDataBaseMySQLDAC::GetCreateTableSql(const TVakDataBaseTable &table, QStringList *messages)
{
    QStringList statements = TVakDbsDataBaseServer::GetCreateTableSql(table, messages);
    if (m_hasInnoDb && IsTooWide(table, [&](const TVakDataBaseField &field) { return GetColumnLength(table, field); }))
        statements.prepend(u"set innodb_strict_mode = 0"_s);
    return statements;
}

void TVakDbsDataBaseMySQLDAC::CheckTable(const TVakDataBaseTable &table, QStringList *messages)
{
    constexpr int maxCharacters = maxRowBytes / bytesPerCharacter;
    QStringList tooLong;
    CheckFieldLengths(table, maxCharacters, maxRowBytes, maxCharacters, &tooLong);
    if (!tooLong.isEmpty())
        throw CVException(tooLong.join(u"\r\n"_s));
    if (messages && m_transactions && !m_hasInnoDb)
        *messages << table.name + u": "_s + TranslateWideText(u"!!Datenbank unterstützt keine Transaktionstabellen"_s);
}

QString TVakDbsDataBaseMySQLDAC::GetTableOptions() const
{
    return (m_transactions && m_hasInnoDb ? u" engine = InnoDB"_s : QString()) +
           u" CHARACTER SET utf8mb4 COLLATE utf8mb4_bin"_s;
}

TVakDbsDataBaseSQL::ColumnTypes TVakDbsDataBaseMySQLDAC::GetColumnTypes(const TVakDataBaseTable &table,
                                                                        const TVakDataBaseField &field) const
{
    return {.longText = u"longtext"_s,
            .blob = u"longblob"_s,
            .boolean = u"varchar(1) not null default '0'"_s,
            .integer = u"int not null default 0"_s,
            .text = u"varchar(%1) not null default ''"_s.arg(GetColumnLength(table, field))};
}

QString TVakDbsDataBaseMySQLDAC::GetSelectSql(const QString &columns, const QString &rest, int maxRows) const
{
    const QString sql = u"select "_s + columns + u" from "_s + rest;
    return maxRows > 0 ? sql + u" limit %1"_s.arg(maxRows) : sql;
}
