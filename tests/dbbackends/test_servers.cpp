/*
 * Tests what shows only in talking to a server. Most tests run on a real MariaDB server: the
 * fixture holds a catalogue on it, and several tests open a second connection beside it to change
 * tables, hold locks or set up triggers that raise a chosen error. FailureText turns an exception
 * into its text, in which the tests look for the German messages. Login dialogs are global, so
 * tests that replace them put them back at the end. SQL Server is played by a thread that speaks
 * just enough of its protocol, and the last test reads a file of Oracle names.
 */
#include "support/catalogue/maria_server.h"
#include "support/catalogue/test_catalogue.h"

#include "config/login_infos.h"
#include "dbbackends/database_settings.h"
#include "dbbackends/jdbc.h"
#include "dbbackends/server_list.h"
#include "support/java_test.h"
#include "support/scripted_user.h"

#include <QTcpServer>
#include <QTcpSocket>
#include <QThread>

namespace
{
// Gives an empty text if nothing was thrown, so comparing with QString() asks whether a call
// failed at all.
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
    // Case is ignored, but ß is not taken for SS: the first search finds nothing, the second its
    // row.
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
    // Ö and Ü begin with the same byte in UTF-8. That this pattern finds nothing shows that whole
    // characters are compared.
    EXPECT_EQ(database.GetRecordsLikeByAnyFields(found, PartTable, {u"M_BESTNR"_s}, {u"GRÜ*"_s}, true), 0);
}

// The collation of the database is another one than that of its tables.
TEST_F(MariaCatalogue, ReadsTextsInTheOrderOfTheirIndex)
{
    database.SetConnected(false);
    database.SetConnected(true);
    const OpenQuery plan(database, database.CreateAbfrageSqlString(
                                       u"explain select * from %1 where S_FELD = :name "
                                       "order by S_FELD, S_TEXTNR"_s.arg(database.GetSqlTableName(TextTable)),
                                       {u"name"_s}, {u"MAT.M_TEXTNR"_s}));
    // Without `filesort` the rows come sorted from the index. `Using where` has to be there as
    // well, so that an empty field does not pass for success.
    const QString extra = database.GetFieldValueByName(plan, u"Extra"_s);
    EXPECT_TRUE(extra.contains(u"Using where"_s) && !extra.contains(u"filesort"_s)) << qPrintable(extra);
}

// Authors in several zones write rows of one catalogue.
TEST_F(MariaCatalogue, StampsRowsByTheClockOfTheServer)
{
    const QByteArray zone = qgetenv("TZ");
    const auto restore = qScopeGuard([&] {
        // Null means that the variable was not set, which is another state than empty. tzset makes
        // the C library read the changed variable.
        zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone);
        tzset();
    });
    TDateTime stamps[2];
    for (const int author : {0, 1}) {
        // The signs are those of POSIX: UTC-9 lies nine hours ahead of UTC, UTC+5 five hours
        // behind. Stamps by the local clock would be 14 hours apart, while one minute is allowed.
        qputenv("TZ", author == 0 ? "UTC-9" : "UTC+5");
        tzset();
        database.SetConnected(false);
        database.SetConnected(true);
        Insert(QString::number(author));
        TVakRecord row;
        database.GetRecord(row, PartTable, {PartNumber}, {QString::number(author)});
        stamps[author] = HexStampToDateTime(row.Value(u"T_STAMP"_s));
    }
    const double minute = 1.0 / (24 * 60);
    EXPECT_NEAR(stamps[0], stamps[1], minute);
}

TEST_F(MariaCatalogue, GoesOnWhenTheServerIsBack)
{
    MariaServer &server = MariaServer::Get();
    Insert(u"1"_s);
    // Opened before the server dies: its row must still be readable afterwards.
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
    // The server is back, but `2` went with the old connection. So both inserts fail and the
    // commit too, which ends the transaction all the same: `4` is stored, and with `1` that makes
    // two rows.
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
    // The wrong password leads to one question. The right one is then kept, so the second connect
    // asks nothing.
    database.SetPassWord(u"wrong"_s);
    EXPECT_TRUE(connect());
    EXPECT_EQ(logins, QStringList(expectedLogin));
    EXPECT_EQ(database.DBSGetPassWord(), MariaServer::password);
    EXPECT_TRUE(connect()) << "without asking";
    EXPECT_EQ(logins.size(), 1);

    cancels = true;
    config.Write(Settings::mySqlDatabase, u"nowhere"_s);
    // The expected message has to be announced before the call that shows it.
    user.Expect(u"keine solche Datenbank: nowhere"_s);
    EXPECT_FALSE(connect());
    config.Write(Settings::mySqlDatabase, name);
    config.Write(Settings::mySqlPort, 1);
    user.Expect(u"antwortet nicht: 127.0.0.1"_s);
    EXPECT_FALSE(connect());
    // The host becomes part of an address, so a text with a path and options is refused and not
    // passed on.
    config.Write(Settings::mySqlHost, u"127.0.0.1/x?user=root"_s);
    EXPECT_TRUE(FailureText([&] { connect(); }).contains(u"Ungültiger Name"_s));

    // Where nobody can be asked.
    config.Write(Settings::mySqlHost, u"127.0.0.1"_s);
    // Without a dialog the same failure arrives as an exception and not as a message.
    GetDatabaseDialogs().login = {};
    EXPECT_TRUE(FailureText([&] { connect(); }).contains(u"antwortet nicht: 127.0.0.1"_s));
    config.Write(Settings::mySqlPort, MariaServer::Get().Port());
    const QString section = u"DATABASE\\MySQLNative\\LoginInfo\\"_s;
    config.WriteBool(section + u"Auto"_s, true);
    config.WriteString(section + u"User"_s, MariaServer::user);
    config.WriteEncryptedString(section + u"Password"_s, MariaServer::password, 1);
    // Without a user the login has to come from the configuration.
    database.SetUser({});
    database.SetConnectedEx(true, false, true);
    EXPECT_TRUE(database.GetConnected());
}

// Whoever changes the password of all viewers does not find them all asking for it.
TEST_F(MariaCatalogue, TakesTheNewPasswordOfItsStoredLogin)
{
    const QString name = config.Read(Settings::mySqlDatabase);
    TJDBCConnection administrator(u"jdbc:mariadb://127.0.0.1:%1/%2"_s.arg(MariaServer::Get().Port()).arg(name),
                                  u"root"_s, {});
    const auto setPassword = [&](const QString &password) {
        // Replacing a user drops the old one with its rights, so they are granted again.
        administrator.Execute(u"create or replace user viewer identified by '%1'"_s.arg(password));
        administrator.Execute(u"grant select on %1.* to viewer"_s.arg(name));
    };
    const auto storePassword = [&](const QString &password) {
        WriteLoginInfos(config, u"MySQLNative"_s, true, u"viewer"_s, password, false);
    };
    setPassword(u"former"_s);
    storePassword(u"former"_s);
    database.SetConnected(false);
    database.SetConnectedEx(true, false, true);
    EXPECT_EQ(Count(), 0);
    setPassword(u"new"_s);
    // A password is checked only when logging in, so the open connection has to end before the new
    // one matters.
    administrator.Execute(u"kill user viewer"_s);
    QThread::msleep(1100); // until then it counts as open
    const auto restore = qScopeGuard([] { GetDatabaseDialogs() = {}; });
    GetDatabaseDialogs().login = [](auto &&...) { return false; };
    EXPECT_TRUE(FailureText([&] { Count(); }).contains(u"Passwort"_s)) << "who does not know it cancels";
    storePassword(u"new"_s);
    // The stored login is read again for the next attempt, so the call succeeds without a new
    // SetConnected.
    EXPECT_EQ(Count(), 0);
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

TEST_F(MariaCatalogue, WaitsForARowThatSomebodyHolds)
{
    Insert(u"1"_s);
    TJDBCConnection other(
        u"jdbc:mariadb://127.0.0.1:%1/%2"_s.arg(MariaServer::Get().Port()).arg(config.Read(Settings::mySqlDatabase)),
        MariaServer::user, MariaServer::password);
    database.StartTransaction();
    Insert(u"2"_s);
    other.EnterLevel(1);
    other.Execute(u"update mat set m_bestnr = 'other' where m_matnr = '1'"_s);
    // The timer belongs to this thread, so it fires only if UpdateRecord lets events through while
    // it waits. Otherwise the other side would keep the row.
    QTimer::singleShot(1500, [&] { other.LeaveLevel(1, true); });
    database.UpdateRecord(PartTable, {PartNumber}, {u"1"_s}, {{u"M_BESTNR"_s, u"own"_s}}, nullptr);
    database.CommitTransaction();
    EXPECT_EQ(Select(u"select m_bestnr from mat where m_matnr = '1'"_s), u"own"_s);
    EXPECT_EQ(Count(), 2);

    // What was saved meanwhile counts, also in a transaction that has read the row before.
    database.StartTransaction();
    Insert(u"3"_s);
    EXPECT_EQ(Select(u"select m_bestnr from mat where m_matnr = '1'"_s), u"own"_s);
    other.EnterLevel(1);
    other.Execute(u"update mat set m_bestnr = 'later' where m_matnr = '1'"_s);
    QTimer::singleShot(100, [&] { other.LeaveLevel(1, true); });
    // Sets the number to what it is already, so the order number stays that of the other side.
    // This transaction has read `own` before; after its update it must see `later` and not its old
    // snapshot.
    database.UpdateRecord(PartTable, {PartNumber}, {u"1"_s}, {{PartNumber, u"1"_s}}, nullptr);
    TVakRecord row;
    database.GetRecord(row, PartTable, {PartNumber}, {u"1"_s});
    EXPECT_EQ(row.Value(u"M_BESTNR"_s), u"later"_s);
    database.RollbackTransaction();

    // After a deadlock the server has undone all that came before.
    other.Execute(u"create trigger meet before update on mat for each row signal sqlstate '40001' set mysql_errno = "
                  "1213"_s);
    database.StartTransaction();
    Insert(u"3"_s);
    EXPECT_TRUE(FailureText([&] {
                    database.UpdateRecord(PartTable, {PartNumber}, {u"1"_s}, {{u"M_BESTNR"_s, u"new"_s}}, nullptr);
                }).contains(u"nicht gespeichert"_s));
    EXPECT_NE(FailureText([&] { Insert(u"4"_s); }), QString());
    EXPECT_NE(FailureText([&] { database.CommitTransaction(); }), QString());
    EXPECT_EQ(Count(), 2);
}

// By the user's rights, or because only administrators may write to the server for a while.
TEST_F(MariaCatalogue, TellsWhoMayOnlyRead)
{
    TJDBCConnection other(
        u"jdbc:mariadb://127.0.0.1:%1/%2"_s.arg(MariaServer::Get().Port()).arg(config.Read(Settings::mySqlDatabase)),
        MariaServer::user, MariaServer::password);
    for (const int errorCode : {1142, 1290}) {
        // Raises the error number in question on each insert, which spares changing the rights of
        // the user or the state of the server.
        other.Execute(u"create or replace trigger refuse before insert on mat for each row signal sqlstate 'HY000' set "
                      "mysql_errno = %1"_s.arg(errorCode));
        EXPECT_TRUE(FailureText([&] { Insert(u"1"_s); }).contains(u"nur lesen: katalog"_s)) << errorCode;
    }
}

// The tool that reads them makes each table as the server itself wants it.
TEST_F(MariaCatalogue, HasBackupsThatCanBeReadBack)
{
    TJDBCConnection other(
        u"jdbc:mariadb://127.0.0.1:%1/%2"_s.arg(MariaServer::Get().Port()).arg(config.Read(Settings::mySqlDatabase)),
        MariaServer::user, MariaServer::password);
    // Strict mode makes the server refuse a table definition that it would otherwise accept with a
    // warning. The setting counts for this connection alone.
    other.Execute(u"set innodb_strict_mode = 1"_s);
    const auto description = config.GetDataBaseDescription();
    for (const TVakDataBaseTable &table : *description) {
        EXPECT_EQ(FailureText([&] { other.Execute(u"create table copy like "_s + table.name.toLower()); }), QString());
        other.Execute(u"drop table if exists copy"_s);
    }
}

TEST_F(MariaCatalogue, TellsThatItWaitsForABackup)
{
    Insert(u"1"_s);
    QProcess backup;
    // The client holds the lock as long as it runs. Its output `held` comes after the lock is
    // taken, and -n lets it out at once, so waiting for it makes sure that the insert meets the
    // lock.
    backup.start(u"mariadb"_s, {u"--no-defaults"_s, u"-h127.0.0.1"_s, u"-uroot"_s,
                                u"-P"_s + QString::number(MariaServer::Get().Port()), u"-n"_s});
    backup.write("flush tables with read lock; select 'held';\n");
    ASSERT_TRUE(backup.waitForReadyRead(-1));
    ScriptedUser user;
    QString told;
    user.onWait = [&](const QString &message) {
        told = message;
        backup.closeWriteChannel(); // ends it
        backup.waitForFinished(-1);
    };
    Insert(u"2"_s);
    EXPECT_TRUE(told.contains(u"gewartet: 127.0.0.1"_s)) << qPrintable(told);
    EXPECT_EQ(Count(), 2);
}

namespace
{
// As much of SQL Server as logging in takes: it accepts everybody and answers everything with a number.
class SmallSqlServer : public QThread
{
public:
    SmallSqlServer() { start(); }
    // The thread has to end before its object goes, as run uses the members.
    ~SmallSqlServer() override
    {
        quit();
        wait();
    }
    int Port()
    {
        // Waits until the port is known. Giving the permit back lets the next call pass, too.
        m_listens.acquire();
        m_listens.release();
        return m_port;
    }

protected:
    void run() override
    {
        // Made in run and not in the constructor, so that the server and its sockets belong to
        // this thread and are served by its event loop.
        QTcpServer server;
        server.listen(QHostAddress::LocalHost);
        m_port = server.serverPort();
        m_listens.release();
        QObject::connect(&server, &QTcpServer::newConnection, &server, [&] {
            QTcpSocket *client = server.nextPendingConnection();
            QObject::connect(client, &QTcpSocket::readyRead, client, [client, request = QByteArray()]() mutable {
                request += client->readAll();
                // Each packet: type, whether it is the last, length.
                while (request.size() >= 8 && request.size() >= qFromBigEndian<quint16>(request.constData() + 2)) {
                    const bool isLogin = request[0] == 0x10;
                    const bool isLast = request[1] & 1;
                    request.remove(0, qFromBigEndian<quint16>(request.constData() + 2));
                    // A message may span several packets; one answer follows its last one.
                    if (isLast)
                        client->write(Answer(isLogin));
                }
            });
        });
        exec();
    }

private:
    static QByteArray Answer(bool isLogin)
    {
        // The order of texts, then the server's name and version.
        const QByteArray accepted = QByteArray::fromHex("e3080007050904d0003400ad0e00010701000002530051000800"
                                                        "0000fd0000000000000000");
        // One column of numbers, and one row.
        const QByteArray number = QByteArray::fromHex("8101000000010026040161"
                                                      "00d10426000000fd1000c10001000000");
        const QByteArray tokens = isLogin ? accepted : number;
        QByteArray header = QByteArray::fromHex("0401000000000100");
        // The length counts the header, too: 27 bytes of tokens make 35.
        qToBigEndian(quint16(header.size() + tokens.size()), header.data() + 2);
        return header + tokens;
    }

    QSemaphore m_listens;
    int m_port = 0;
};
} // namespace

TEST_F(JavaTest, TheDriverForSqlServerConnects)
{
    const ExpectedJavaErrors expected;
    SmallSqlServer server;
    const QString url = u"jdbc:jtds:sqlserver://127.0.0.1:%1/katalog;ssl=off;loginTimeout=10"_s;
    TJDBCConnection session(url.arg(server.Port()), u"user"_s, u"password"_s);
    EXPECT_TRUE(session.IsOpen(true));
    session.Close();
    EXPECT_FALSE(session.IsOpen(true));
    try {
        // Nobody is expected to listen on port 1, so this must throw, and the code has to say that
        // there was no answer.
        TJDBCConnection(url.arg(1), u"user"_s, u"password"_s);
        FAIL();
    } catch (const ECVJNIException &e) {
        EXPECT_EQ(e.ErrorCode, JdbcNoAnswer);
    }
}

TEST(OracleNames, AreThoseThatTheFileDescribes)
{
    const StoredTempDir folder;
    // Holds what must not count as a name: a comment, IFILE and the parts of a description,
    // indented or on the same line. One entry has two names, and both are listed. The result is
    // sorted and does not follow the file.
    folder.Write(u"tnsnames.ora"_s,
                 "# PARTS = (old)\r\nIFILE = /etc/common.ora\r\nPARTS, parts.example =\r\n  (DESCRIPTION =\r\n"
                 "    (ADDRESS = (HOST = db)(PORT = 1521)))\r\nArchive=(DESCRIPTION=(SID=A))\r\n");
    qputenv("CV_TNS_NAMES", QFile::encodeName(folder.Native()));
    const auto restore = qScopeGuard([] { qunsetenv("CV_TNS_NAMES"); });
    EXPECT_EQ(LoadOracleAliases(), QStringList({u"Archive"_s, u"PARTS"_s, u"parts.example"_s}));
}
