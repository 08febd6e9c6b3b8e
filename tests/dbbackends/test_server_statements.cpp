/*
 * Checks the SQL that the backends for MySQL, SQL Server and Oracle would send, without any
 * server. OnNotedServer derives from a backend and hands it a NotedSession in place of a real one;
 * that session writes each statement into a NotedServer and answers selects from the rows a test
 * has put there. So a test sets the configuration and the answers, calls the backend and compares
 * what was noted. Calls that need a session come after connecting, while the scripts for tables
 * are made without it.
 */
#include "support/catalogue/test_catalogue.h"

#include "dbbackends/database_settings.h"
#include "dbbackends/mssql_backend.h"
#include "dbbackends/mysql_backend.h"
#include "dbbackends/oracle_backend.h"

namespace
{
// Notes what a server would be told. Selects find the answer that their text contains, or no row.
struct NotedServer {
    QStringList statements;
    // Each key is a part of a select's text. The map tries them in sorted order, so where two fit
    // the same select, the smaller key wins.
    QMap<QString, QList<std::pair<QString, QString>>> answers; // names and values of one row
    int refusal = 0;                                           // the error of the next change
};

class NotedRows : public ResultSet
{
public:
    explicit NotedRows(const QList<std::pair<QString, QString>> &row)
    {
        auto columns = std::make_shared<Columns>();
        for (const auto &[name, value] : row) {
            columns->Add(name, {});
            m_row << value;
        }
        m_columns = columns;
        m_eof = row.isEmpty();
    }
    void Next() override
    {
        m_row.clear();
        m_eof = true;
    }
    int GetRecordCount() override { return !m_eof; }
    QByteArray ReadBlob(int) override { return {}; }
};

class NotedSession : public SqlSession
{
public:
    explicit NotedSession(NotedServer &server) : m_server(server) {}

    void Execute(const QString &sql) override { m_server.statements << sql; }
    void Update(const QString &sql, std::span<const QStringList> rows, const QByteArray *) override
    {
        for (const QStringList &row : rows)
            m_server.statements << sql + u" <- "_s + row.join(u'|');
        // The statement is noted before it is refused, so a refused change shows in the list as
        // well. The error is reset with the throw: the next attempt succeeds.
        if (m_server.refusal != 0) {
            ECVJNIException e(u"refused"_s);
            e.ErrorCode = std::exchange(m_server.refusal, 0);
            throw e;
        }
    }
    std::unique_ptr<ResultSet> Select(const QString &sql, const QStringList &values) override
    {
        m_server.statements << (values.isEmpty() ? sql : sql + u" <- "_s + values.join(u'|'));
        for (auto answer = m_server.answers.cbegin(); answer != m_server.answers.cend(); ++answer) {
            if (sql.contains(answer.key()))
                return std::make_unique<NotedRows>(answer.value());
        }
        return std::make_unique<NotedRows>(QList<std::pair<QString, QString>>());
    }
    QStringList GetCachedStatements() override { return {}; }
    bool IsOpen(bool) override { return true; }
    void Close() override {}

protected:
    void Begin(int level) override { m_server.statements << u"begin %1"_s.arg(level); }
    void End(int level, bool commit) override
    {
        m_server.statements << (commit ? u"commit %1"_s : u"rollback %1"_s).arg(level);
    }

private:
    NotedServer &m_server;
};

template <typename BackEnd>
struct OnNotedServer : BackEnd {
    explicit OnNotedServer(TVakConfig &config) { this->SetConfig(&config); }
    // Hides the Connect of the backend and forgets what that has said to the server, so that tests
    // see just what their own calls cause.
    void Connect()
    {
        DbLogin login;
        BackEnd::Connect(login);
        server.statements.clear();
    }
    std::unique_ptr<SqlSession> OpenSession(const QString &, const QString &) override
    {
        return std::make_unique<NotedSession>(server);
    }
    using BackEnd::GetAddress;

    NotedServer server;
};

struct ServerStatements : testing::Test {
    ServerStatements()
    {
        config.SetMainConfigFile(folder.Path(u"project.cvk"_s), true);
        table.fields.emplace_back(u"K_VARI"_s).SetSize(20);
        table.fields.emplace_back(u"K_TEXT"_s).SetFieldType(dtMemo);
        table.fields.emplace_back(u"K_ANZ"_s).SetFieldType(dtInteger);
        table.fields.emplace_back(u"K_BILD"_s).SetFieldType(dtBlob);
        table.fields.emplace_back(u"K_JA"_s).SetFieldType(dtBoolean);
        // The unique index becomes the primary key within the table, the other one a statement of
        // its own.
        table.indexes = {{.Fields = {u"K_VARI"_s}, .Unique = true}, {.Fields = {u"K_ANZ"_s, u"K_VARI"_s}}};
    }
    QStringList Script(TVakDbsDataBaseSQL &backEnd)
    {
        QStringList script = backEnd.GetCreateTableScript(table, &warnings);
        script.removeAll(QString());
        return script;
    }

    StoredTempDir folder;
    TVakConfigExe config;
    TVakDataBaseTable table{u"KATALOG"_s};
    QStringList warnings;
};
} // namespace

TEST_F(ServerStatements, MakeTablesOnEachServer)
{
    OnNotedServer<TVakDbsDataBaseMySQLDAC> mySql(config);
    EXPECT_EQ(
        Script(mySql),
        (QStringList{u"drop table katalog;"_s,
                     u"create table katalog (k_vari varchar(20) not null default '',k_text longtext,k_anz int not "
                     "null default 0,k_bild longblob,k_ja varchar(1) not null default '0', primary key(k_vari)) "
                     "CHARACTER SET utf8mb4 COLLATE utf8mb4_bin;"_s,
                     u"create index katalog1 on katalog (k_anz,k_vari);"_s}));
    OnNotedServer<TVakDbsDatabaseADOMSSQL> msSql(config);
    EXPECT_EQ(
        Script(msSql),
        (QStringList{u"drop table dbo.katalog;"_s,
                     u"create table dbo.katalog (k_vari nvarchar(20) not null DEFAULT (''),k_text ntext,k_anz int "
                     "not null DEFAULT 0,k_bild image,k_ja nvarchar(1) not null DEFAULT ('0'), primary "
                     "key(k_vari));"_s,
                     u"create index katalog1 on katalog (k_anz,k_vari);"_s}));
    // Oracle takes an empty text for null, so the default of its text columns is a blank. The
    // owner stands before the name of each table, and two roles get their rights.
    config.Write(Settings::oracleOwner, u"CAT"_s);
    OnNotedServer<TVakDbsDatabaseSQLOracleNative> oracle(config);
    EXPECT_EQ(
        Script(oracle),
        (QStringList{u"drop table CAT.katalog;"_s,
                     u"create table CAT.katalog (k_vari varchar(20 CHAR) DEFAULT ' ' not null,k_text varchar(4000 "
                     "CHAR) DEFAULT ' ' not null,k_anz NUMBER(11) DEFAULT 0 NOT NULL,k_bild BLOB,k_ja varchar(1 "
                     "CHAR) DEFAULT '0' not null, primary key(k_vari));"_s,
                     u"create index CAT.katalog1 on CAT.katalog (k_anz,k_vari);"_s,
                     u"grant all on CAT.katalog to CORVANE_VAK_USER_WRITE;"_s,
                     u"grant select on CAT.katalog to CORVANE_VAK_USER_READONLY;"_s}));
    EXPECT_EQ(warnings, QStringList());

    // What is too long is said before; only MySQL refuses it at once.
    table.fields[0].SetSize(17000);
    EXPECT_THROW(Script(mySql), CVException);
    Script(msSql);
    ASSERT_EQ(warnings.size(), 1);
    EXPECT_TRUE(warnings[0].contains(u"8060"_s));
}

TEST_F(ServerStatements, AskSqlServerWhatItIs)
{
    config.Write(Settings::msSqlServer, u"SRV\\KAT,1444"_s);
    config.Write(Settings::msSqlDatabase, u"Masch]inen"_s);
    config.Write(Settings::msSqlSnapshots, true);
    config.Write(Settings::msSqlMaxTypes, true);
    OnNotedServer<TVakDbsDatabaseADOMSSQL> backEnd(config);
    NotedServer &server = backEnd.server;
    server.answers = {{u"SERVERPROPERTY"_s, {{u"V"_s, u"11.0.2100.60"_s}}},
                      {u"sys.databases"_s,
                       {{u"collation_name"_s, u"Latin1_General_CI_AS"_s},
                        {u"snapshot_isolation_state"_s, u"0"_s},
                        {u"snapshot_isolation_state_desc"_s, u"OFF"_s}}},
                      {u"sp_helpindex"_s, {{u"index_name"_s, u"PK"_s}, {u"index_keys"_s, u"k_vari, k_ver"_s}}},
                      {u"sp_helpreplicationdboption"_s, {{u"transpublish"_s, u"0"_s}, {u"mergepublish"_s, u"1"_s}}}};
    backEnd.Connect();
    EXPECT_TRUE(backEnd.GetAddress().url.startsWith(u"jdbc:jtds:sqlserver://SRV:1444/Masch]inen;"_s));
    EXPECT_TRUE(backEnd.GetAddress().url.endsWith(u";instance=KAT"_s));

    for (int i = 0; i < 2; ++i)
        backEnd.CreateTable(table, &warnings);
    // Within brackets a closing one is doubled, or the name would end after Masch.
    EXPECT_EQ(server.statements.filter(u"ALTER"_s).constFirst(),
              u"ALTER DATABASE [Masch]]inen] SET ALLOW_SNAPSHOT_ISOLATION ON"_s);
    EXPECT_EQ(server.statements.filter(u"nvarchar(max)"_s).size(), 2);
    EXPECT_EQ(warnings.size(), 3) << "the collation is told of once";
    // The wildcards of SQL Server are put in brackets to stand for themselves, while * and ?
    // become % and _. So the [ turns into [[], and the ] after the 1 needs nothing.
    EXPECT_EQ(backEnd.EncodeLikeValue(u"50%_A*[1]?"_s), u"50[%][_]A%[[]1]_"_s);
    QStringList indexes;
    EXPECT_TRUE(backEnd.GetTableIndexes(u"KATALOG"_s, indexes));
    EXPECT_EQ(indexes, QStringList(u"k_vari,k_ver"_s));
    // Both start as the opposite of what is expected, so the call has to set them. One kind of
    // publishing is enough to count as published.
    bool published = false;
    bool subscribed = true;
    backEnd.GetReplicationState(published, subscribed);
    EXPECT_TRUE(published);
    EXPECT_FALSE(subscribed);
}

TEST_F(ServerStatements, BeginAgainWhenOthersHaveChangedTheSnapshot)
{
    constexpr int changedMeanwhile = 3960;
    OnNotedServer<TVakDbsDatabaseADOMSSQL> backEnd(config);
    backEnd.Connect();
    const auto update = [&](const QString &number) {
        backEnd.server.refusal = changedMeanwhile;
        backEnd.UpdateRecord(PartTable, {PartNumber}, {number}, {{u"M_BESTNR"_s, u"A"_s}}, false);
    };
    backEnd.StartTransaction();
    update(u"1"_s);
    const QString statement = u"update mat set m_bestnr = ? where (m_matnr = ?) <- A|1"_s;
    // The refused change was the first in its transaction, so nothing else is lost by starting
    // again: roll back, begin, repeat. The second update may not do this, as the transaction then
    // holds the first change, and repeating just the second would store half.
    EXPECT_EQ(backEnd.server.statements,
              (QStringList{u"begin 1"_s, statement, u"rollback 1"_s, u"begin 1"_s, statement}));
    EXPECT_THROW(update(u"2"_s), CVException) << "the first change is undone, too";
    backEnd.RollbackTransaction();
}

TEST_F(ServerStatements, ReplaceRowsInOracleWhereThatIsWanted)
{
    config.Write(Settings::oracleOwner, u"CAT"_s);
    config.Write(Settings::oracleInsertsForUpdate, true);
    config.Write(Settings::oracleInitStatements, {u"alter session set nls_sort = binary"_s, u" "_s});
    OnNotedServer<TVakDbsDatabaseSQLOracleNative> backEnd(config);
    NotedServer &server = backEnd.server;
    DbLogin login;
    // Calls the backend's own Connect, as the one of OnNotedServer would drop the statements that
    // are checked here. The blank among the initial statements is not sent.
    static_cast<TVakDbsDatabaseSQLOracleNative &>(backEnd).Connect(login);
    // No answer is prepared for the time, so the backend takes its own clock. 0.01 of a day is
    // about 14 minutes.
    EXPECT_NEAR(HexStampToDateTime(backEnd.GetStampOfNow()), Now(), 0.01) << "this server does not tell its time";
    EXPECT_EQ(server.statements.filter(u"alter"_s),
              (QStringList{u"alter session set current_schema = CAT"_s, u"alter session set nls_sort = binary"_s}));
    // The row as the server holds it. Its blank stands for an empty text, so an update to an empty
    // number finds no difference.
    server.answers = {{u"select * from CAT.mat"_s, {{u"M_MATNR"_s, u"1"_s}, {u"M_BESTNR"_s, u" "_s}}}};
    const auto update = [&](const QString &number) {
        server.statements.clear();
        backEnd.UpdateRecord(PartTable, {PartNumber}, {u"1"_s}, {{u"M_BESTNR"_s, number}, {u"T_STAMP"_s, u"5"_s}},
                             false);
        return server.statements.filter(QRegularExpression(u"^(begin|commit|delete|insert)"_s));
    };
    EXPECT_EQ(update({}), QStringList()) << "nothing but the time has changed";
    // The new row takes 1 from the old one, and A7 and 5 from the update. Deletion and insertion
    // share a transaction, so a failure in between cannot lose the row.
    EXPECT_EQ(
        update(u"A7"_s),
        (QStringList{u"begin 1"_s, u"delete from CAT.mat where (m_matnr = ?) <- 1"_s,
                     u"insert into CAT.mat (m_matnr,m_bestnr,t_stamp) values (?,?,?) <- 1|A7|5"_s, u"commit 1"_s}));
    backEnd.CloseQuery(backEnd.OpenSelect(PartTable, {PartNumber}, {u"50%*"_s}, {PartNumber}, 5, true));
    // Oracle counts rownum before it sorts, so the limit has to stand outside the sorted select.
    // The pattern 50%* becomes 50\%%: the first % is escaped, the second is the wildcard.
    EXPECT_EQ(server.statements.constLast(),
              QString(u"select * from (select * from CAT.mat where (m_matnr like ? ESCAPE '\\') order by m_matnr) "
                      "where rownum <= 5 <- 50\\%%"_s));
    // The owner goes into the statement as text and not as a parameter, so one that holds more
    // than a name is refused.
    config.Write(Settings::oracleOwner, u"CAT; drop user cat"_s);
    EXPECT_THROW(Script(backEnd), CVException);
}
