/*
 * Reaches a Microsoft SQL Server through the jTDS driver and supplies the SQL, column types,
 * limits and error codes that are special to it. ReadSettings fills the members from which
 * GetAddress builds the URL, and PrepareSession then asks the new session for version, collation
 * and snapshot state. These answers stay in members and later decide on column types, on the
 * warning about the collation and on whether creating a table also switches snapshot isolation.
 * While they are empty, no snapshots are used or switched.
 */
#include "dbbackends/mssql_backend.h"

#include "base/number_date_text.h"
#include "base/paths.h"
#include "base/translation.h"
#include "config/config_facade.h"
#include "dbbackends/database_settings.h"

#include <QRegularExpression>

namespace
{
// server is "name", "name\instance", "name,port" or all of it.
QString GetUrl(const QString &server, const QString &database, const QString &networkLibrary, bool systemLogin)
{
    // "srv\inst, 1433" gives "srv", "inst" and "1433". A port that is not a number, as in
    // "srv,abc", does not match and ends in the exception.
    static const QRegularExpression parts(u"^([^\\\\,]*)(?:\\\\([^,]*))?(?:,\\s*(\\d+))?$"_s);
    const auto match = parts.match(server.trimmed());
    if (!match.hasMatch())
        throw CVException(TranslateWideText(u"!!Ungültiger Name:"_s) + u' ' + server);
    const auto part = [&](int number) { return CheckedAddressPart(match.captured(number)); };
    QString url = u"jdbc:jtds:sqlserver://"_s + part(1);
    if (match.hasCaptured(3))
        url += u':' + part(3);
    // The port belongs before the slash and the database right after it; whatever follows the
    // first semicolon is a property, so the instance can only be added from here on.
    url += u'/' + CheckedAddressPart(database) + u";useLOBs=false;loginTimeout=10;socketKeepAlive=true"_s;
    if (match.hasCaptured(2))
        url += u";instance="_s + part(2);
    if (networkLibrary == "dbnmpntw"_L1)
        url += u";namedPipe=true"_s;
    return systemLogin ? url + u";useKerberos=true"_s : url;
}
} // namespace

QStringList LoadAvailableDatabases(const QString &server, const QString &networkLibrary, const QString &user,
                                   const QString &password)
{
    // The list is read from master, so no database needs to be chosen yet. An empty user switches
    // the URL to Kerberos.
    TJDBCConnection session(GetUrl(server, u"master"_s, networkLibrary, user.isEmpty()), user, password);
    return SelectColumn(session, u"SELECT name FROM sysdatabases order by name"_s);
}

TVakDbsDatabaseADOMSSQL::TVakDbsDatabaseADOMSSQL() : TVakDbsDataBaseServer(u"ADOMSSQL"_s)
{
    m_persistStringType = pstWideString;
}

bool TVakDbsDatabaseADOMSSQL::IsDriverInstalled()
{
    return IsJdbcDriverInstalled(u"net.sourceforge.jtds.jdbc.Driver"_s);
}

int TVakDbsDatabaseADOMSSQL::GetDBLimit(int kind)
{
    // The index length counts characters: nvarchar takes two bytes for each, so 450 fill an index
    // key of 900 bytes. Other kinds get -1.
    return kind == dlIndexLength ? 450 : kind == dlStatementParameters ? 1000 : -1;
}

bool TVakDbsDatabaseADOMSSQL::HasCreateTablePermission()
{
    try {
        return TextToBool(SelectValue(Session(), u"SELECT HAS_PERMS_BY_NAME(db_name(), 'DATABASE', 'CREATE TABLE')"_s));
    } catch (const std::exception &) {
        return true; // old servers do not tell; they refuse it then
    }
}

QString TVakDbsDatabaseADOMSSQL::EncodeLikeValue(const QString &text) const
{
    QString pattern = text;
    // The opening bracket must be replaced first, or the brackets added for % and _ would be
    // escaped again. * and ? become wildcards only after this step, so they stay unescaped: "a_b*"
    // turns into "a[_]b*" and then "a[_]b%".
    pattern.replace(u'[', u"[[]"_s).replace(u'%', u"[%]"_s).replace(u'_', u"[_]"_s);
    return EncodeStringValue(pattern).replace(u'*', u'%').replace(u'?', u'_');
}

QStringList TVakDbsDatabaseADOMSSQL::GetDatabaseInfo()
{
    QStringList info = {u"VERSION="_s + SelectValue(Session(), u"select @@VERSION"_s)};
    const auto rows = Session().Select(u"exec sp_helpdb ?"_s, {m_database});
    // If the column is absent, indexOf gives -1, for which value() returns an empty text instead
    // of failing.
    info << u"DB-Size="_s + rows->Row().value(rows->Names().indexOf("DB_SIZE"_L1));
    if (!m_collation.isEmpty())
        info << u"Collation="_s + m_collation;
    if (!m_snapshotStateName.isEmpty())
        info << u"Snapshot isolation state ="_s + m_snapshotStateName;
    return info;
}

void TVakDbsDatabaseADOMSSQL::GetReplicationState(bool &published, bool &subscribed)
{
    const auto options = Session().Select(u"exec sp_helpreplicationdboption ?"_s, {m_database});
    const auto isOn = [&](const QString &column) {
        return !options->IsEof() && TextToBool(options->Row().value(options->Names().indexOf(column)));
    };
    // Either kind of publication is enough. Without a row isOn answers false for both.
    published = isOn(u"TRANSPUBLISH"_s) || isOn(u"MERGEPUBLISH"_s);
    subscribed = !Session().Select(u"exec sp_helppullsubscription"_s)->IsEof();
}

QStringList TVakDbsDatabaseADOMSSQL::GetPlace()
{
    // Read from the settings and not from the members, so the answer does not depend on an earlier
    // ReadSettings.
    return {UpperCaseText(GetConfig().Read(Settings::msSqlServer)), GetConfig().Read(Settings::msSqlDatabase)};
}

// Connection

void TVakDbsDatabaseADOMSSQL::ReadSettings()
{
    TVakConfig &config = GetConfig();
    m_server = config.Read(Settings::msSqlServer);
    m_database = config.Read(Settings::msSqlDatabase);
    m_network = config.Read(Settings::msSqlNetwork);
    m_systemLogin = config.Read(Settings::msSqlSystemLogin);
    m_snapshots = config.Read(Settings::msSqlSnapshots);
    m_maxTypes = config.Read(Settings::msSqlMaxTypes);
    const QString type = config.Read(Settings::persistStringType.Of(GetConfigSection()));
    m_persistStringType = type.isEmpty() ? pstWideString : StringToCVPersistStringType(type);
}

TVakDbsDataBaseServer::Address TVakDbsDatabaseADOMSSQL::GetAddress() const
{
    return {GetUrl(m_server, m_database, m_network, m_systemLogin), m_server, m_database};
}

const TVakDbsDataBaseServer::ErrorCodes &TVakDbsDatabaseADOMSSQL::GetErrorCodes() const
{
    // Static because the caller gets a reference that must outlive the call.
    static const ErrorCodes codes{
        .loginRefused = 18456, .unknownDatabase = 4060, .noAnswer = JdbcNoAnswer, .writingRefused = {229}};
    return codes;
}

void TVakDbsDatabaseADOMSSQL::PrepareSession(SqlSession &session)
{
    ReadClock(session, u"select convert(varchar(23), getdate(), 121)"_s);
    m_version = SelectValue(session, u"SELECT SERVERPROPERTY('productversion')"_s);
    // Needs m_version from the line before and sets m_snapshotState for the line after, so this
    // order must stay. The isolation level is set only if the database allows it already, since
    // the server refuses to read under SNAPSHOT otherwise.
    ReadDatabaseProperties(session);
    if (m_snapshots && m_snapshotState == '1'_L1)
        session.Execute(u"SET TRANSACTION ISOLATION LEVEL SNAPSHOT"_s);
}

TVakDbsDataBaseSQL::Conflict TVakDbsDatabaseADOMSSQL::FindConflict(int errorCode) const
{
    constexpr int deadlock = 1205;
    constexpr int changedMeanwhile = 3960; // since the snapshot that the transaction reads
    // With both errors the server has already rolled back the whole transaction, so repeating just
    // the failed statement would not do.
    return errorCode == deadlock || errorCode == changedMeanwhile ? Conflict::Undone : Conflict::None;
}

void TVakDbsDatabaseADOMSSQL::ReadDatabaseProperties(SqlSession &session)
{
    QStringList properties;
    // For an older server the list stays empty and value() below yields empty texts, which also
    // clears what an earlier server left in the members. The indexes 0 to 2 follow the order of
    // the selected columns.
    if (CompareVersionStrings(m_version, u"9.00"_s) >= 0) // older ones have neither
        properties = session
                         .Select(u"select collation_name, snapshot_isolation_state, snapshot_isolation_state_desc "
                                 "from sys.databases where name = ?"_s,
                                 {m_database})
                         ->Row();
    m_collation = properties.value(0);
    m_snapshotState = properties.value(1);
    m_snapshotStateName = properties.value(2);
}

// Structure

bool TVakDbsDatabaseADOMSSQL::TableExists(const QString &table)
{
    // lower() is applied to the column only, so under a case sensitive collation the name from
    // GetDbTableName has to be in lower case to match.
    return !SelectValue(Session(), u"select TABLE_NAME from INFORMATION_SCHEMA.TABLES where lower(TABLE_NAME) = ?"_s,
                        {GetDbTableName(table)})
                .isEmpty();
}

bool TVakDbsDatabaseADOMSSQL::GetTableIndexes(const QString &table, QStringList &indexes)
{
    try {
        const auto rows = Session().Select(u"exec sp_helpindex ?"_s, {GetDbTableName(table)});
        // Keys arrive as "A, B" and are appended as "A,B"; entries already in the list are kept.
        for (const qsizetype column = rows->Names().indexOf("INDEX_KEYS"_L1); !rows->IsEof(); rows->Next())
            indexes << rows->Row().value(column).remove(u' ');
        return true;
    } catch (const std::exception &e) {
        qWarning("The indexes of a table are unknown: %s", qUtf8Printable(GetExceptionTextW(e)));
        return false;
    }
}

void TVakDbsDatabaseADOMSSQL::CreateTable(const TVakDataBaseTable &table, QStringList *messages)
{
    // Asked before the tables are created, as the cached state decides it. Without reading the
    // properties again afterwards, the next table would bring the same ALTER DATABASE once more.
    const bool changesSnapshots = !GetSnapshotSql().isEmpty();
    TVakDbsDataBaseServer::CreateTable(table, messages);
    if (changesSnapshots)
        ReadDatabaseProperties(Session());
}

QString TVakDbsDatabaseADOMSSQL::GetSnapshotSql() const
{
    // Only the exact opposite of the setting leads to a statement: "0" when snapshots are wanted,
    // "1" when not. An empty state, or one in which the server is still switching, gives none.
    if (m_snapshotState != (m_snapshots ? "0"_L1 : "1"_L1))
        return {};
    // A closing bracket in the name is doubled to stay part of it: "a]b" becomes [a]]b].
    return u"ALTER DATABASE ["_s + QString(m_database).replace(u']', u"]]"_s) + u"] SET ALLOW_SNAPSHOT_ISOLATION "_s +
           (m_snapshots ? u"ON"_s : u"OFF"_s);
}

QStringList TVakDbsDatabaseADOMSSQL::GetCreateTableSql(const TVakDataBaseTable &table, QStringList *messages)
{
    const QStringList statements = TVakDbsDataBaseServer::GetCreateTableSql(table, messages);
    const QString snapshots = GetSnapshotSql();
    // The switch goes in front, ahead of the statements for the table.
    return snapshots.isEmpty() ? statements : QStringList(snapshots) + statements;
}

void TVakDbsDatabaseADOMSSQL::CheckTable(const TVakDataBaseTable &table, QStringList *messages)
{
    constexpr int maxRowBytes = 8060;
    // What follows only produces messages, so without a list there is nothing to do.
    if (!messages)
        return;
    if (table.name != "BEST_H"_L1 && table.name != "BESTELL"_L1)
        CheckVariableRowLength(table, maxRowBytes, messages);
    // "Latin1_General_CI_AS" leads to the warning, "Latin1_General_CS_AS" does not, nor does an
    // unknown, empty collation.
    if (!m_collation.contains("_CI_"_L1))
        return;
    const QString warning =
        WideFormatText(TranslateWideText(u"!!Sortierung der Datenbank ist Case insensitive (%s)."_s), {m_collation});
    // The list may be shared by several tables; the three lines are added together, so finding the
    // first is enough to avoid repeating them.
    if (!messages->contains(warning))
        *messages << warning << TranslateWideText(u"!!Bitte Datenbank auf eine Case sensitive Sortierung einstellen."_s)
                  << TranslateWideText(u"!!Bei einer Case insensitiven Sortierung ist u.U. kein CD-Export möglich"_s);
}

TVakDbsDataBaseSQL::ColumnTypes TVakDbsDatabaseADOMSSQL::GetColumnTypes(const TVakDataBaseTable &,
                                                                        const TVakDataBaseField &field) const
{
    const bool isWide = m_persistStringType == pstWideString;
    // The setting alone is not enough, as the max types exist only from version 9 on. They replace
    // ntext and image; narrow long text stays "text" either way.
    const bool hasMaxTypes = m_maxTypes && CompareVersionStrings(m_version, u"9.00"_s) >= 0;
    const QString text = isWide ? u"nvarchar(%1) not null DEFAULT ('%2')"_s : u"varchar(%1) not null DEFAULT ('%2')"_s;
    return {.longText = !isWide       ? u"text"_s
                        : hasMaxTypes ? u"nvarchar(max)"_s
                                      : u"ntext"_s,
            .blob = hasMaxTypes ? u"varbinary(max)"_s : u"image"_s,
            .boolean = text.arg(1).arg(0),
            .integer = u"int not null DEFAULT 0"_s,
            .text = text.arg(field.GetSize()).arg(QString())};
}
