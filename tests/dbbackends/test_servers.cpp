#include "support/catalogue/maria_server.h"
#include "support/catalogue/test_catalogue.h"

#include "dbbackends/database_settings.h"
#include "dbbackends/jdbc.h"
#include "support/java_test.h"
#include "support/scripted_user.h"

namespace
{
QString FailureText(const std::function<void()> &call)
{
    try {
        call();
    } catch (const std::exception &e) {
        return GetExceptionTextW(e);
    }
    return {};
}

struct MariaCatalogue : testing::Test {
    void Insert(const QString &number) { database.InsertRecord(PartTable, {{PartNumber, number}}, nullptr); }
    int Count() { return database.GetTableRecordCount(PartTable); }
    QString Select(const QString &sql)
    {
        const OpenQuery query(database, database.CreateAbfrageSqlString(sql, {}, {}));
        return database.GetFieldValueByIndex(query, 0);
    }

    TestCatalogue catalogue{u"MySQLNative"_s};
    TVakDbsExe &database = catalogue.database;
    TVakConfig &config = catalogue.config;
    const ExpectedJavaErrors expected;
};
} // namespace

TEST_F(MariaCatalogue, HoldsTextsThatOtherProgramsCanRead)
{
    const QString text = u"Größe 😀"_s;
    database.InsertRecord(PartTable, {{PartNumber, u"1"_s}, {u"M_BESTNR"_s, text}}, nullptr);
    EXPECT_EQ(Select(u"select hex(m_bestnr) from mat"_s), QString::fromLatin1(text.toUtf8().toHex().toUpper()));
    TVakRecords found;
    EXPECT_EQ(database.GetRecordsByAnyFields(found, PartTable, {u"M_BESTNR"_s}, {u"GRÖSSE 😀"_s}, true), 0);
    EXPECT_EQ(database.GetRecordsByAnyFields(found, PartTable, {u"M_BESTNR"_s}, {u"GRÖßE 😀"_s}, true), 1);

    // Tables from before hold the bytes of UTF-8 in a character set of single bytes.
    auto session = TJDBCConnection(
        u"jdbc:mariadb://127.0.0.1:%1/%2"_s.arg(MariaServer::Get().Port()).arg(config.Read(Settings::mySqlDatabase)),
        MariaServer::user, MariaServer::password);
    session.Execute(u"delete from mat"_s);
    session.Execute(u"alter table mat convert to character set latin1"_s);
    session.Execute(u"insert into mat (m_matnr, m_bestnr) values ('2', _latin1 x'4772C3B6C39F65')"_s);
    database.SetConnected(false);
    database.SetConnected(true);
    TVakRecord row;
    ASSERT_TRUE(database.GetRecord(row, PartTable, {PartNumber}, {u"2"_s}));
    EXPECT_EQ(row.Value(u"M_BESTNR"_s), u"Größe"_s);
    database.InsertRecord(PartTable, {{PartNumber, u"3"_s}, {u"M_BESTNR"_s, text}}, nullptr);
    EXPECT_TRUE(database.RecordExists(PartTable, {u"M_BESTNR"_s}, {text}));
    EXPECT_EQ(database.GetRecordsLikeByAnyFields(found, PartTable, {u"M_BESTNR"_s}, {u"GRÖ*"_s}, true), 2);
    EXPECT_EQ(database.GetRecordsLikeByAnyFields(found, PartTable, {u"M_BESTNR"_s}, {u"GRÜ*"_s}, true), 0);
}

TEST_F(MariaCatalogue, GoesOnWhenTheServerIsBack)
{
    MariaServer &server = MariaServer::Get();
    Insert(u"1"_s);
    const OpenQuery query(database, database.CreateAbfrageTable(PartTable, {}, 0));
    server.Kill();
    EXPECT_TRUE(FailureText([&] { Count(); }).contains(u"antwortet nicht"_s));
    EXPECT_TRUE(FailureText([&] { Insert(u"2"_s); }).contains(u"antwortet nicht"_s));
    EXPECT_TRUE(database.GetConnected());
    server.Start();
    EXPECT_EQ(Count(), 1);
    EXPECT_EQ(database.GetFieldValueByName(query, PartNumber), u"1"_s);

    // Half a transaction is none.
    database.StartTransaction();
    Insert(u"2"_s);
    server.Kill();
    server.Start();
    EXPECT_NE(FailureText([&] { Insert(u"3"_s); }), QString());
    EXPECT_TRUE(FailureText([&] { Insert(u"3"_s); }).contains(u"war unterbrochen"_s));
    EXPECT_NE(FailureText([&] { database.CommitTransaction(); }), QString());
    EXPECT_EQ(Count(), 1);
    Insert(u"4"_s);
    EXPECT_EQ(Count(), 2);
}

TEST_F(MariaCatalogue, ExplainsWhyItCannotBeOpened)
{
    ScriptedUser user;
    QStringList logins; // as they are offered; each is answered with the right password
    const auto restore = qScopeGuard([] { GetDatabaseDialogs() = {}; });
    bool cancels = false;
    GetDatabaseDialogs().login = [&](const QString &, const QString &server, const QString &name, QString &login,
                                     QString &password) {
        logins << server + u'/' + name + u'/' + login;
        password = MariaServer::password;
        return !cancels;
    };
    const auto connect = [&] {
        database.SetConnected(false);
        database.SetConnected(true);
        return database.GetConnected();
    };
    const QString name = config.Read(Settings::mySqlDatabase);
    const QString expectedLogin = u"127.0.0.1/"_s + name + u"/katalog"_s;
    database.SetPassWord(u"wrong"_s);
    EXPECT_TRUE(connect());
    EXPECT_EQ(logins, QStringList(expectedLogin));
    EXPECT_EQ(database.DBSGetPassWord(), MariaServer::password);
    EXPECT_TRUE(connect()) << "without asking";
    EXPECT_EQ(logins.size(), 1);

    cancels = true;
    config.Write(Settings::mySqlDatabase, u"nowhere"_s);
    user.Expect(u"keine solche Datenbank: nowhere"_s);
    EXPECT_FALSE(connect());
    config.Write(Settings::mySqlDatabase, name);
    config.Write(Settings::mySqlPort, 1);
    user.Expect(u"antwortet nicht: 127.0.0.1"_s);
    EXPECT_FALSE(connect());
    config.Write(Settings::mySqlHost, u"127.0.0.1/x?user=root"_s);
    EXPECT_TRUE(FailureText([&] { connect(); }).contains(u"Ungültiger Name"_s));

    // Where nobody can be asked.
    config.Write(Settings::mySqlHost, u"127.0.0.1"_s);
    GetDatabaseDialogs().login = {};
    EXPECT_TRUE(FailureText([&] { connect(); }).contains(u"antwortet nicht: 127.0.0.1"_s));
    config.Write(Settings::mySqlPort, MariaServer::Get().Port());
    const QString section = u"DATABASE\\MySQLNative\\LoginInfo\\"_s;
    config.WriteBool(section + u"Auto"_s, true);
    config.WriteString(section + u"User"_s, MariaServer::user);
    config.WriteEncryptedString(section + u"Password"_s, MariaServer::password, 1);
    database.SetUser({});
    database.SetConnectedEx(true, false, true);
    EXPECT_TRUE(database.GetConnected());
}

TEST_F(MariaCatalogue, IsSharedByPrograms)
{
    TVakConfigExe otherConfig;
    otherConfig.SetMainConfigFile(config.GetMainConfigFile(), true);
    TVakDbsExe other;
    other.SetConfig(&otherConfig);
    other.SetUser(MariaServer::user);
    other.SetPassWord(MariaServer::password);
    other.SetConnected(true);
    EXPECT_TRUE(database.IsTheSameDatabase(other));

    database.StartTransaction();
    Insert(u"1"_s);
    EXPECT_EQ(other.GetTableRecordCount(PartTable), 0);
    other.InsertRecord(PartTable, {{PartNumber, u"2"_s}}, nullptr); // need not wait
    database.CommitTransaction();
    EXPECT_EQ(other.GetTableRecordCount(PartTable), 2);
    EXPECT_EQ(Count(), 2);
}
