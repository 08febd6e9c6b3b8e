/*
 * Serves the catalogue from an Oracle database through Oracle's thin JDBC driver, supplying what
 * is particular to Oracle and leaving the general course to TVakDbsDataBaseServer. ReadSettings()
 * fills the alias and the owner, on which the address, the session and the structure queries rest,
 * so it has to run before a connection is opened. Reading a table's fields also notes whether its
 * columns are measured in bytes, and GetDBFeatures() answers from those notes. Text columns
 * default to one blank, because Oracle treats an empty string as null.
 */
#include "dbbackends/oracle_backend.h"

#include "config/config_facade.h"
#include "dbbackends/database_settings.h"
#include "dbbackends/server_list.h"

namespace
{
// Also serves as a mark: GetColumnTypes() creates long texts with this length when CLOBs are off,
// and ReadTableFieldInfos() recognises them by it. Both must use the same number.
constexpr int longestText = 4000; // of a column that is no CLOB
}

TVakDbsDatabaseSQLOracleNative::TVakDbsDatabaseSQLOracleNative() : TVakDbsDataBaseServer(u"OracleNative"_s)
{
    m_persistStringType = pstWideString; // the driver speaks Unicode
    // Goes with the "DEFAULT ' ' not null" of GetColumnTypes(): Oracle would take an empty text
    // for null and refuse it in such a column.
    m_blanksForEmpty = true;
}

bool TVakDbsDatabaseSQLOracleNative::IsDriverInstalled()
{
    return IsJdbcDriverInstalled(u"oracle.jdbc.OracleDriver"_s);
}

quint8 TVakDbsDatabaseSQLOracleNative::GetDBFeatures()
{
    const quint8 features = TVakDbsDataBaseServer::GetDBFeatures();
    // A single table measured in bytes takes dfUnicode away for the whole database. The answer
    // covers the tables whose fields have been read in this session.
    return m_tablesInBytes.isEmpty() ? features : features & ~dfUnicode;
}

int TVakDbsDatabaseSQLOracleNative::GetDBLimit(int kind)
{
    return kind == dlIndexLength ? 749 : kind == dlStatementParameters ? 2000 : -1;
}

QString TVakDbsDatabaseSQLOracleNative::GetDbTableName(const QString &name) const
{
    // With the owner VAK, the table "Address" becomes "VAK.address". The case does not matter to
    // Oracle, as the name is not quoted.
    return m_owner + u'.' + LowerCaseText(name);
}

QStringList TVakDbsDatabaseSQLOracleNative::GetDatabaseInfo()
{
    QStringList info = {u"VERSION="_s + SelectValue(Session(), u"select banner from v$version"_s)};
    // The limits are an extra: when they can't be read, a warning is logged and the version is
    // still returned. The version is read outside the try, so a failure there reaches the caller.
    try {
        for (const auto rows = Session().Select(u"select * from user_resource_limits"_s); !rows->IsEof(); rows->Next())
            info << rows->Row().value(0) + u'=' + rows->Row().value(1);
    } catch (const std::exception &e) {
        qWarning("The limits of the user are unknown: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
    return info;
}

QStringList TVakDbsDatabaseSQLOracleNative::GetPlace()
{
    // Reads the configuration and not m_alias and m_owner, so the answer is right even before
    // ReadSettings() has run.
    return {GetConfig().Read(Settings::oracleAlias), GetConfig().Read(Settings::oracleOwner)};
}

// Connection

void TVakDbsDatabaseSQLOracleNative::ReadSettings()
{
    TVakConfig &config = GetConfig();
    m_alias = config.Read(Settings::oracleAlias);
    // Checked because the owner becomes part of the SQL text, in GetDbTableName() and in
    // PrepareSession(), where no parameter can stand for a name.
    m_owner = CheckedName(config.Read(Settings::oracleOwner));
    m_insertsForUpdate = config.Read(Settings::oracleInsertsForUpdate);
    m_clobs = config.Read(Settings::oracleClobs);
    m_initStatements = config.Read(Settings::oracleInitStatements);
}

TVakDbsDataBaseServer::Address TVakDbsDatabaseSQLOracleNative::GetAddress() const
{
    // The alias CAT gives "jdbc:oracle:thin:@CAT". There is no host or port in it; the driver
    // finds them by the alias in the folder that OpenSession() sets.
    return {u"jdbc:oracle:thin:@"_s + CheckedAddressPart(m_alias), {}, m_alias};
}

const TVakDbsDataBaseServer::ErrorCodes &TVakDbsDatabaseSQLOracleNative::GetErrorCodes() const
{
    // Oracle's own error numbers without prefix or leading zeros, so ORA-01017 is 1017. The object
    // is static because a reference to it is returned.
    static const ErrorCodes codes{
        .loginRefused = 1017, .unknownDatabase = 12154, .noAnswer = 17002, .writingRefused = {1031}};
    return codes;
}

std::unique_ptr<SqlSession> TVakDbsDatabaseSQLOracleNative::OpenSession(const QString &user, const QString &password)
{
    // Has to come before the base class connects, since the driver needs the folder to resolve the
    // alias. The property holds for the whole Java machine, not just for this session.
    SetJavaSystemProperty(u"oracle.net.tns_admin"_s, GetOracleNamesFolder()); // where its driver looks for the alias
    return TVakDbsDataBaseServer::OpenSession(user, password);
}

void TVakDbsDatabaseSQLOracleNative::PrepareSession(SqlSession &session)
{
    // The new session may lead to another database or owner, so what was learnt about the tables
    // of the last one is dropped.
    m_tablesInBytes.clear();
    ReadClock(session, u"select to_char(systimestamp, 'YYYY-MM-DD HH24:MI:SS.FF3') from dual"_s);
    // Lets names without an owner, as GetSqlTableName() gives them, find the owner's tables even
    // when somebody else logs in.
    session.Execute(u"alter session set current_schema = "_s + m_owner);
    // The configured statements run last and in their order, so they can override what was set
    // above. Blank entries are skipped.
    for (const QString &statement : std::as_const(m_initStatements)) {
        if (!statement.trimmed().isEmpty())
            session.Execute(statement);
    }
}

// Rows

QString TVakDbsDatabaseSQLOracleNative::GetSelectSql(const QString &columns, const QString &rest, int maxRows) const
{
    const QString sql = u"select "_s + columns + u" from "_s + rest;
    // Oracle numbers the rows before it sorts them, so rownum beside an "order by" would pick some
    // rows and then sort those. With the sorted select inside, a maxRows of 5 takes the first five
    // of the sorted rows.
    return maxRows > 0 ? u"select * from ("_s + sql + u") where rownum <= "_s + QString::number(maxRows) : sql;
}

// Where it is set, rows that change are replaced, for the sake of triggers that wait for that.
void TVakDbsDatabaseSQLOracleNative::UpdateRecord(const QString &table, const QStringList &keyFields,
                                                  const QStringList &keyValues, const TVakRecord &record, bool like)
{
    // Tables with long fields take the plain update even when replacing is set, as replacing means
    // reading whole rows and inserting them again.
    if (!m_insertsForUpdate || TableHasLongFields(table))
        return TVakDbsDataBaseServer::UpdateRecord(table, keyFields, keyValues, record, like);
    std::vector<TVakRecord> rows;
    // The 0 means no limit. Each row that is deleted below must have been read here, or it would
    // be lost.
    const DbQuery query = OpenSelect(table, keyFields, keyValues, {}, 0, like);
    for (ResultSet &result = GetResult(query); !result.IsEof(); result.Next())
        ReadRecord(query, rows.emplace_back());
    CloseQuery(query);

    // Several rows count as changed without a comparison. With no matching row this stays false
    // and nothing is written.
    bool hasChanged = rows.size() > 1;
    for (TVakRecord &row : rows) {
        for (int i = 0; i < record.FieldCount(); ++i) {
            const TVakField field = record.GetField(i);
            // A new T_STAMP alone is no change, so saving an equal record leaves the row and its
            // triggers alone. The comparison must come before SetValue(), which overwrites the old
            // value.
            hasChanged = hasChanged ||
                         (field.GetName() != "T_STAMP"_L1 && row.ValueOrEmpty(field.GetName()) != field.GetAsString());
            row.SetValue(field.GetName(), field.GetAsString());
        }
    }
    if (!hasChanged)
        return;
    // Deleting and inserting must succeed together: without the transaction, a failed insert would
    // leave the rows deleted.
    StartTransaction();
    try {
        // DeleteRecords() takes a list of keys, so the one key is wrapped in braces.
        DeleteRecords(table, keyFields, {keyValues}, like);
        InsertRecords(table, rows);
    } catch (...) {
        RollbackTransaction();
        throw;
    }
    CommitTransaction();
}

// Structure

bool TVakDbsDatabaseSQLOracleNative::TableExists(const QString &table)
{
    // Oracle keeps unquoted names in upper case, so both are raised to match. The view shows only
    // what the user may access, so a table without rights counts as missing.
    return !SelectValue(Session(), u"select TABLE_NAME from ALL_TAB_COLUMNS where OWNER = ? and TABLE_NAME = ?"_s,
                        {UpperCaseText(m_owner), UpperCaseText(table)})
                .isEmpty();
}

TMapStrToFieldInfo TVakDbsDatabaseSQLOracleNative::ReadTableFieldInfos(const QString &table)
{
    const auto description = GetConfig().GetDataBaseDescription();
    TMapStrToFieldInfo infos;
    const auto rows = Session().Select(u"select COLUMN_NAME, CHAR_USED, CHAR_LENGTH, DATA_TYPE from ALL_TAB_COLUMNS "
                                       "where OWNER = ? and TABLE_NAME = ?"_s,
                                       {UpperCaseText(m_owner), UpperCaseText(table)});
    for (; !rows->IsEof(); rows->Next()) {
        const QStringList &row = rows->Row();
        const QString name = UpperCaseFieldName(row[0]);
        const QString &type = row[3];
        // A type that is not named below stays a text of length 0.
        TFieldInfo info{.fieldType = dtString, .length = 0};
        if (type == "VARCHAR2"_L1) {
            info.length = row[2].toInt();
            // A VARCHAR2 of 4000 may be a long text or an ordinary one, and only the description
            // can tell: described as dtMemo it becomes a memo, described as dtString it stays a
            // text of 4000. A field that is not described counts as a text.
            const TVakDataBaseField *field = description->FindField(table, name);
            const int described = field ? field->GetFieldType() : int(dtString);
            if (info.length == longestText && (described == dtMemo || described == dtPicture || described == dtEnumSet))
                info.fieldType = dtMemo;
            // B means that the length counts bytes, so letters that take several bytes fill the
            // column sooner. One such column marks the whole table, under the name as it was
            // passed in.
            if (row[1] == 'B'_L1)
                m_tablesInBytes.insert(table);
        } else if (type == "NUMBER"_L1) {
            info.fieldType = dtInteger;
        } else if (type == "BLOB"_L1) {
            info.fieldType = dtBlob;
        } else if (type == "CLOB"_L1) {
            info.fieldType = dtMemo;
        }
        infos.insert(name, info);
    }
    return infos;
}

bool TVakDbsDatabaseSQLOracleNative::GetTableIndexes(const QString &table, QStringList &indexes)
{
    // The order puts the columns of one index next to each other and in their place within the
    // index before they are joined.
    indexes = JoinIndexColumns(*Session().Select(
        u"select INDEX_NAME, COLUMN_NAME from ALL_IND_COLUMNS where TABLE_OWNER = ? and TABLE_NAME = ? order by "
        "INDEX_NAME, COLUMN_POSITION"_s,
        {UpperCaseText(m_owner), UpperCaseText(table)}));
    return true;
}

QStringList TVakDbsDatabaseSQLOracleNative::GetCreateTableSql(const TVakDataBaseTable &table, QStringList *messages)
{
    const QString name = GetDbTableName(table.name);
    // In tables with the users' own data, the role for reading gets full rights too.
    const QString readers = GetConfig().IsUserDataTable(table.name) ? u"grant all on "_s : u"grant select on "_s;
    // The grants come after the base class's statements, because the table must exist before
    // rights on it can be given.
    return TVakDbsDataBaseServer::GetCreateTableSql(table, messages)
           << u"grant all on "_s + name + u" to CORVANE_VAK_USER_WRITE"_s
           << readers + name + u" to CORVANE_VAK_USER_READONLY"_s;
}

TVakDbsDataBaseSQL::ColumnTypes TVakDbsDatabaseSQLOracleNative::GetColumnTypes(const TVakDataBaseTable &,
                                                                               const TVakDataBaseField &field) const
{
    // CHAR makes the length count characters, so tables created here are not noted in
    // m_tablesInBytes.
    const QString text = u"varchar(%1 CHAR) DEFAULT '%2' not null"_s;
    // The first arg() fills the length and the second the default: a field of size 40 gives
    // "varchar(40 CHAR) DEFAULT ' ' not null", and a boolean is a text of one character that
    // starts as '0'.
    return {.longText = m_clobs ? u"CLOB DEFAULT ' ' not null"_s : text.arg(longestText).arg(u" "_s),
            .blob = u"BLOB"_s,
            .boolean = text.arg(1).arg(0),
            .integer = u"NUMBER(11) DEFAULT 0 NOT NULL"_s,
            .text = text.arg(field.GetSize()).arg(u" "_s)};
}
