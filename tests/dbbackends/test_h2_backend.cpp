/*
 * Runs the H2 backend on real database files in temporary folders and checks both what it returns
 * and what it leaves on the disk. The tests work through a TVakDbsExe, and open files directly
 * with TJDBCConnection where they play a stranger, a customer or another program. Parts lie in
 * Data/TSData and notes in Data/TSLocal, what all users of a medium enter lies in its Entries
 * folder, and what one reader enters lies in his own directory. A database is closed with
 * SetConnected(false) before its file is read, replaced or damaged. Tests that need a read-only or
 * small disk are skipped where mounting is not allowed.
 */
#include "support/catalogue/maria_server.h"
#include "support/catalogue/test_catalogue.h"

#include "base/file_system.h"
#include "base/path_copy.h"
#include "base/system_environment.h"
#include "config/login_infos.h"
#include "config/medium_identity.h"
#include "config/program_settings.h"
#include "dbbackends/h2_backend.h"
#include "dbbackends/h2_user_tables.h"
#include "support/java_test.h"
#include "support/read_only_folder.h"
#include "support/scripted_user.h"
#include "support/small_disk.h"

#include <QDirIterator>
#include <QTest>
#include <sys/stat.h>
#include <thread>

namespace
{
// Notes are kept in another database file than the parts, so a query that joins the two has to
// reach across both files.
const QString notes = u"NOTIZ"_s;
const QString settings = u"DATABASE\\H2Database\\"_s;

// Returns the message of what the call throws, or an empty text when it succeeds. Callers
// therefore use an empty result as proof of success. Errors from Java are announced as expected
// for the duration of the call.
QString ErrorText(const std::function<void()> &call)
{
    const ExpectedJavaErrors expected;
    try {
        call();
    } catch (const std::exception &e) {
        return GetExceptionTextW(e);
    }
    return {};
}

// The database of all in a medium, without its extension.
QString EntriesOf(const QString &medium)
{
    const QDir folder(medium + "/Entries"_L1);
    // Cuts the six characters of ".mv.db" off the first name found. The folder must hold at least
    // one database, since chopped may not remove more characters than there are.
    return folder.filePath(folder.entryList({u"*.mv.db"_s}, QDir::Files).value(0).chopped(6));
}
} // namespace

TEST(H2Backend, JoinsTheTablesOfTheUserWithTheCatalogue)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    const QString join = u"select m_matnr, n_titel from mat inner join notiz on m_matnr = n_kvari"_s;
    const auto count = [&](const QString &sql, const QStringList &values = {}) {
        const OpenQuery query(database, database.CreateAbfrageSqlString(sql, values, values));
        return database.GetAbfrageRecordCount(query);
    };
    EXPECT_EQ(count(join), 0);

    // Both sides are seen before they are stored, and neither after they were taken back.
    database.StartTransaction();
    database.InsertRecord(PartTable, {{PartNumber, u"1"_s}}, nullptr);
    database.InsertRecord(notes, {{u"N_KVARI"_s, u"1"_s}, {u"N_TITEL"_s, u"note"_s}}, nullptr);
    EXPECT_EQ(count(join), 1);
    EXPECT_EQ(count(u"select * from notiz where n_titel = ?"_s, {u"note"_s}), 1);
    database.RollbackTransaction();
    EXPECT_EQ(count(join), 0);

    // The note comes first this time and no transaction is open, so each row is stored by itself
    // in its own file and the join still finds the pair.
    database.InsertRecord(notes, {{u"N_KVARI"_s, u"1"_s}}, nullptr);
    database.InsertRecord(PartTable, {{PartNumber, u"1"_s}}, nullptr);
    EXPECT_EQ(count(join), 1);
    // Creating a table that exists replaces it by an empty one. The part is still there, so the
    // join drops to 0 because of the notes alone.
    database.CreateTable(*catalogue.config.GetDataBaseDescription()->FindTable(notes), nullptr);
    EXPECT_EQ(count(join), 0);
}

// People write queries themselves, and a select can do more than read.
TEST(H2Backend, QueriesChangeNothing)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    database.InsertRecord(PartTable, {{PartNumber, u"1"_s}}, nullptr);
    database.InsertRecord(notes, {{u"N_KVARI"_s, u"1"_s}}, nullptr);
    const QString file = catalogue.folder.Native(u"written"_s);
    // If runscript got through, the part would be gone and the join at the end of tryAll would
    // find nothing.
    const QString script = catalogue.folder.Write(u"script.sql"_s, "delete from MAT;");
    const QString join = u"select m_matnr from mat inner join notiz on m_matnr = n_kvari"_s;
    // Each statement must raise an error, whether when the query is made or when it is closed.
    // They name MAT alone, NOTIZ alone and both together, so the catalogue, the user's tables and
    // queries across the two are all tried.
    const auto tryAll = [&] {
        for (const QString &sql :
             {u"delete from MAT"_s,
              u"select 1; delete from MAT"_s,
              u"select 1; delete from NOTIZ"_s,
              u"select 1; drop table MAT"_s,
              u"select * from old table(delete from MAT)"_s,
              u"select * from old table(delete from NOTIZ)"_s,
              join + u"; delete from NOTIZ"_s,
              u"select * from old table(delete from NOTIZ where N_KVARI in (select M_MATNR from MAT))"_s,
              u"explain analyze delete from MAT"_s,
              u"with x as (select 1) delete from MAT"_s,
              u"select * into T from MAT"_s,
              u"select 1; create table T as select * from MAT"_s,
              u"select 1; create alias F for \"java.lang.System.exit\""_s,
              u"select 1; alter user CV admin true"_s,
              u"select 1; set password 'x'"_s,
              u"select 1; shutdown"_s,
              u"select file_write('x', '%1')"_s.arg(file),
              u"call file_write('x', '%1')"_s.arg(file),
              u"call csvwrite('%1', 'select * from MAT')"_s.arg(file),
              u"select csvwrite('%1', 'select 1') from MAT"_s.arg(file),
              u"script to '%1'"_s.arg(file),
              u"select 1; backup to '%1'"_s.arg(file),
              u"select 1; runscript from '%1'"_s.arg(PathMap::ToNative(script)),
              u"select * from link_schema('L', '', 'jdbc:h2:%1', 'sa', '', 'PUBLIC')"_s.arg(file),
              u"select file_read('/etc/passwd')"_s})
            EXPECT_NE(ErrorText([&] { database.CloseAbfrage(database.CreateAbfrageSqlString(sql, {}, {})); }),
                      QString())
                << qPrintable(sql);
        // Proves after the whole list that both tables still have their row and that the
        // connection still answers. The file check catches statements that wrote something
        // although they reported an error.
        const OpenQuery query(database, database.CreateAbfrageSqlString(join, {}, {}));
        EXPECT_FALSE(database.IsEof(query));
        EXPECT_EQ(QDir(catalogue.folder.Native()).entryList({u"written*"_s}), QStringList());
    };
    tryAll(); // open for writing
    // The inserts before had opened the database for writing. After a new start it is opened for
    // reading, where other checks could apply, so the list runs a second time.
    database.SetConnected(false);
    database.SetConnected(true);
    tryAll();                             // for reading
    database.DeleteAllRecords(PartTable); // the program itself may
    EXPECT_EQ(database.GetTableRecordCount(PartTable), 0);
}

// Whoever made a database can have put programs into it, which H2 would run when it opens the file.
TEST(H2Backend, OpensOnlyDatabasesWithoutForeignPrograms)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    // The table has umlauts in its name and in a field, and a unique index of the user's own. The
    // check for foreign programs reads such definitions too and must let them pass, which the last
    // line of the test confirms.
    TVakDataBaseTable table = *catalogue.config.GetDataBaseDescription()->FindTable(PartTable);
    table.name = u"GERÄTE"_s;
    table.fields.emplace_back(u"GRÖSSE"_s);
    TVakDataBaseIndex &index = table.userIndexes.emplace_back();
    index.Fields = {u"GRÖSSE"_s, PartNumber};
    index.Unique = true;
    database.CreateTable(table, nullptr); // what the program itself can make
    database.SetConnected(false);
    const QString file = u"Data/TSData.mv.db"_s;
    // Read after closing, so that the bytes are a complete database to which each round can
    // return.
    const QByteArray original = catalogue.folder.Read(file);
    const QString written = catalogue.folder.Native(u"written"_s);
    // Opens the file with the program's own account but past the backend, as somebody who prepares
    // a database would. The connection is a temporary and ends with the statement, which frees the
    // file for the next opening.
    const auto run = [&](const QString &sql) {
        const QString url = u"jdbc:h2:split:"_s + catalogue.folder.Native(u"Data/TSData"_s);
        TJDBCConnection(url, u"cv"_s, u"qz"_s).Execute(sql);
    };
    // Each statement is paired with the name under which the object must appear in the error. The
    // computed column A + 1 and the constant start nothing themselves, yet they are refused like
    // the others.
    for (const auto &[sql, name] : {
             std::pair(u"create trigger T before insert on MAT as 'org.h2.api.Trigger create() throws Exception { "
                       "new java.io.File(\"%1\").createNewFile(); return new org.h2.api.Trigger() { public void "
                       "fire(java.sql.Connection c, Object[] o, Object[] n) {} }; }'"_s,
                       u"TRIGGER \"PUBLIC\".\"T\""_s),
             std::pair(u"create alias F for 'java.lang.System.exit'"_s, u"ALIAS \"PUBLIC\".\"F\""_s),
             std::pair(u"create linked table L('org.h2.Driver', 'jdbc:h2:%1', 'sa', '', 'INFORMATION_SCHEMA', "
                       "'TABLES')"_s,
                       u"LINKED TABLE \"PUBLIC\".\"L\""_s),
             std::pair(u"create table T (A int default file_write('x', '%1'))"_s, u"TABLE \"PUBLIC\".\"T\""_s),
             std::pair(u"create table T (A int, B int generated always as (A + 1))"_s, u"TABLE \"PUBLIC\".\"T\""_s),
             std::pair(u"create view V as select file_write('x', '%1')"_s, u"VIEW \"PUBLIC\".\"V\""_s),
             std::pair(u"create constant C value 1"_s, u"CONSTANT \"PUBLIC\".\"C\""_s),
         }) {
        // Not every statement has a place for the file name, and arg is meant for texts with one.
        run(sql.contains(u"%1"_s) ? sql.arg(written) : sql);
        // Preparing the object can already create the file. It is removed here so that one found
        // later can only come from the opening under test.
        for (const QString &made : QDir(catalogue.folder.Native()).entryList({u"written*"_s}))
            QFile::remove(catalogue.folder.Native(made));
        const QString text = ErrorText([&] { database.SetConnected(true); });
        // The message must name the very object, for example TRIGGER "PUBLIC"."T", so that
        // somebody can find and remove it.
        EXPECT_TRUE(text.contains(u"fremde Programme"_s) && text.contains(name)) << qPrintable(sql + u'\n' + text);
        EXPECT_EQ(QDir(catalogue.folder.Native()).entryList({u"written*"_s}), QStringList()) << qPrintable(sql);
        // Puts the clean file back; otherwise the next round could be refused because of the
        // object of this one.
        catalogue.folder.Write(file, original);
    }
    // H2 takes a file of this name when there is no other.
    run(u"create alias F for 'java.lang.System.exit'"_s);
    // The usual file is gone after the rename, so the refusal shows that the file H2 would fall
    // back to is checked as well.
    QFile::rename(catalogue.folder.Native(file), catalogue.folder.Native(file + u".newFile"_s));
    EXPECT_TRUE(ErrorText([&] { database.SetConnected(true); }).contains(u"fremde Programme"_s));
    catalogue.folder.Write(file, original);
    database.SetConnected(true);
    EXPECT_TRUE(database.TableExists(table.name));
}

// Another account exchanges the file all the time, so also between the check and the opening.
TEST(H2Backend, OpensTheFileThatWasChecked)
{
    const TestCatalogue catalogue;
    const auto urlOf = [&](const QString &name) { return u"jdbc:h2:split:"_s + catalogue.folder.Native(name); };
    const QString written = catalogue.folder.Native(u"written"_s);
    TJDBCConnection(urlOf(u"good"_s), u"cv"_s, u"qz"_s).Execute(u"create table T (A int)"_s);
    TJDBCConnection(urlOf(u"bad"_s), u"cv"_s, u"qz"_s)
        .Execute(
            u"create linked table L('org.h2.Driver', 'jdbc:h2:%1', 'sa', '', 'INFORMATION_SCHEMA', 'TABLES')"_s.arg(
                written));
    const auto find = [&] { return QDir(catalogue.folder.Native()).entryList({u"written*"_s}); };
    // Making the linked table in bad can write the file already. From here on it can only appear
    // when a bad database is really opened.
    for (const QString &made : find())
        QFile::remove(catalogue.folder.Native(made));
    std::atomic<bool> isDone = false;
    std::thread other([&] {
        // Even rounds bring the good database and odd rounds the bad one. The copy is made under
        // another name and then moved over shared.mv.db in one step, so whoever opens it meets one
        // whole file or the other, but no half of one.
        for (int round = 0; !isDone; ++round) {
            const QString next = catalogue.folder.Native(u"next"_s);
            QFile::copy(catalogue.folder.Native(round % 2 ? u"bad.mv.db"_s : u"good.mv.db"_s), next);
            // The plain rename replaces an existing target, which QFile::rename refuses to do.
            rename(QFile::encodeName(next).constData(),
                   QFile::encodeName(catalogue.folder.Native(u"shared.mv.db"_s)).constData());
        }
    });
    int opened = 0;
    // Adds 1 for each attempt without an error text. A result strictly between 0 and 60 shows that
    // both the good and the bad file were met, without which the last check would prove nothing.
    for (int attempt = 0; attempt < 60; ++attempt)
        opened += ErrorText([&] { TJDBCConnection(urlOf(u"shared"_s), u"cv"_s, u"qz"_s); }).isEmpty();
    // Must be set before join, because the thread goes round until it sees it.
    isDone = true;
    other.join();
    EXPECT_GT(opened, 0);
    EXPECT_LT(opened, 60);
    EXPECT_EQ(find(), QStringList());
}

TEST(H2Backend, WritesIntoNoLinkInPlaceOfItsNextFile)
{
    TestCatalogue catalogue;
    catalogue.database.SetConnected(false);
    catalogue.folder.Write(u"private.txt"_s);
    // This is the name under which H2's split file system would look for the second piece of the
    // database. The link leads to a file that has nothing to do with it.
    const QString part = catalogue.folder.Native(u"Data/TSData.mv.db.1.part"_s);
    ASSERT_TRUE(QFile::link(catalogue.folder.Native(u"private.txt"_s), part));
    const QString text = ErrorText([&] { catalogue.database.SetConnected(true); });
    EXPECT_TRUE(text.contains(part + u": Dort liegt eine Verknüpfung"_s)) << qPrintable(text);
    // Write without a content has put "x" there, and the refused opening must not have changed it.
    EXPECT_EQ(catalogue.folder.Read(u"private.txt"_s), "x");
}

// Other programs keep tables of their own in a catalogue, and people open it with H2's tools.
TEST(H2Backend, OpensDatabasesToWhichCustomersHaveAdded)
{
    TestCatalogue catalogue;
    catalogue.database.SetConnected(false);
    {
        // DB_CLOSE_DELAY=-1 keeps the database open after its last connection has ended. That is
        // why the list of statements ends with a shutdown; without it the file would still be in
        // use when the catalogue is opened below.
        TJDBCConnection session(
            u"jdbc:h2:split:%1;DB_CLOSE_DELAY=-1;CACHE_SIZE=9999"_s.arg(catalogue.folder.Native(u"Data/TSData"_s)),
            u"cv"_s, u"qz"_s);
        // The list gathers what the check for foreign programs has to tolerate: defaults that are
        // numbers, texts, dates or current_timestamp, comments with quotes in them, references
        // between tables, a descending index, another user and his rights.
        for (
            const QString &sql :
            {u"create table ERP_ORDERS (ID int auto_increment primary key, PRICE decimal(10, 2) default 0.5, "
             "MADE timestamp default current_timestamp, STATE nvarchar(20) default 'zu prüfen' comment 'it''s', "
             "DONE boolean default false, DAY_ date default date '2020-01-31')"_s,
             u"create table ERP_ROWS (ID int references ERP_ORDERS on delete cascade, ROW_ bigint, unique(ID, ROW_))"_s,
             u"create index ERP_NEWEST on ERP_ORDERS (MADE desc)"_s, u"comment on table MAT is 'Teile'"_s,
             u"create user ERP password 'x'"_s, u"grant select on schema PUBLIC to ERP"_s, u"shutdown"_s})
            session.Execute(sql);
    }
    catalogue.database.SetConnected(true);
    EXPECT_TRUE(catalogue.database.TableExists(PartTable));
    catalogue.database.DeleteAllRecords(PartTable); // it was open for reading
}

TEST(H2Backend, OpenQueriesOutliveTheirConnection)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    TVakRecords records;
    // All numbers have five digits, so their order as text is the order of counting and the loop
    // below can predict each value.
    for (int i = 0; i < 1000; ++i)
        records.Add({{PartNumber, QString::number(10000 + i)}});
    database.InsertRecords(PartTable, records, nullptr);
    // Opens the database anew for reading, so that the deletion further down has to change the
    // connection while the query is still in use.
    database.SetConnected(false);
    database.SetConnected(true);

    const OpenQuery query(database, database.CreateAbfrageTable(PartTable, {PartNumber}, 0));
    for (int i = 0; i < 300; ++i)
        database.NextRecord(query);
    // The query stands at row 300 by now. It must keep its 1000 rows and its position although
    // they are deleted and its connection is replaced; the next value read is 10300.
    database.DeleteAllRecords(PartTable); // needs a connection for writing
    EXPECT_EQ(database.GetAbfrageRecordCount(query), 1000);
    for (int i = 300; i < 1000; ++i) {
        ASSERT_FALSE(database.IsEof(query));
        ASSERT_EQ(database.GetFieldValueByName(query, PartNumber), QString::number(10000 + i));
        database.NextRecord(query);
    }
    EXPECT_TRUE(database.IsEof(query));
}

// When the rows that are left are one branch of their tree in the file, H2 by itself keeps the former tree.
TEST(H2Backend, DeletedRowsStayDeleted)
{
    const TestCatalogue catalogue;
    constexpr int rows = 6000;
    constexpr int firstBranch = 4800;
    // Each call opens the file, runs the statements, counts the rows and closes the file
    // explicitly. The count comes from the session that made the change, so it says nothing yet
    // about what was stored; for that the function is called again without statements.
    const auto change = [&](bool inTransaction, const QStringList &statements) {
        TJDBCConnection session(u"jdbc:h2:split:"_s + catalogue.folder.Native(u"T"_s), u"cv"_s, u"qz"_s);
        session.EnterLevel(int(inTransaction));
        for (const QString &sql : statements)
            session.Execute(sql);
        session.LeaveLevel(1, true);
        const QString count = SelectValue(session, u"select count(*) from T"_s);
        session.CloseH2File();
        return count.toInt();
    };
    for (const bool inTransaction : {false, true}) {
        // The numbers are padded to nine digits, such as 000004800, so that comparing them as text
        // gives the same result as comparing numbers.
        const QString insert = u"insert into T select lpad(x, 9, '0') from system_range(1, %1)"_s.arg(rows);
        ASSERT_EQ(change(false, {u"drop table if exists T"_s, u"create table T (A char(9) primary key)"_s, insert}),
                  rows);
        change(inTransaction, {u"delete from T where A <= lpad(%1, 9, '0')"_s.arg(firstBranch)});
        // A new session on the closed file must find 6000 - 4800 = 1200 rows. If the former tree
        // had been kept, the deleted ones would be back.
        EXPECT_EQ(change(false, {}), rows - firstBranch);
    }
}

TEST(H2Backend, GivesBackSpaceWhenItIsClosed)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    database.SetConnected(false);
    // A password with a space and a character outside Latin-1, so rewriting the file on closing
    // must also work for an encrypted database with such a key.
    catalogue.config.WriteEncryptedString(settings + u"Password"_s, u"geheim €"_s);
    TFastMemoryStream picture;
    picture.SetSize(700'000);
    const QStringList key = {u"P_IMAGES"_s};
    constexpr int pictureCount = 30;
    // Several times: a thread that still removed blobs at the end would damage only some of the files.
    for (int round = 0; round < 3; ++round) {
        ASSERT_TRUE(database.CreateDatabase(round > 0));
        database.SetConnected(true);
        // Thirty pictures of 700,000 bytes make about 21 MB. All but number 0 are deleted again,
        // which leaves the file mostly empty while it is open.
        for (int i = 0; i < pictureCount; ++i) {
            database.InsertRecord(u"POOL"_s, {{key[0], QString::number(i)}}, nullptr);
            database.WriteBlobFromStream(u"POOL"_s, key, {QString::number(i)}, u"P_DATA"_s, picture, nullptr);
        }
        for (int i = 1; i < pictureCount; ++i)
            database.DeleteRecords(u"POOL"_s, key, {QString::number(i)});
        const QFileInfo file(catalogue.folder.Native(u"Data/TSData.mv.db"_s));
        const qint64 openSize = file.size();
        // Closing puts a smaller file in place of this one. The access mode is set to an unusual
        // value to see that the new file takes it over.
        ASSERT_EQ(chmod(qPrintable(file.filePath()), 0660), 0);
        database.SetConnected(false);
        // One picture in thirty is left, so a third of the former size is a generous limit that
        // still fails when no space is given back.
        EXPECT_LT(QFileInfo(file.filePath()).size(), openSize / 3);
        EXPECT_EQ(catalogue.folder.Mode(u"Data/TSData.mv.db"_s), 0660u)
            << "others of a shared folder are locked out, or strangers let in";
        database.SetConnected(true);
        // The remaining picture must be whole, since a smaller file alone could also mean lost
        // data.
        TFastMemoryStream stored;
        EXPECT_TRUE(database.ReadBlob(u"POOL"_s, key, {u"0"_s}, u"P_DATA"_s, stored));
        EXPECT_EQ(stored.size(), picture.size());
        database.DeleteRecords(u"POOL"_s, key, {u"0"_s}); // without a question
        database.SetConnected(false);
    }
}

// H2 goes on in another file after 1 GB; here after 16 MB.
TEST(H2Backend, GivesBackSpaceOfSeveralFiles)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    database.SetConnected(false);
    const QDir data(catalogue.folder.Native(u"Data"_s));
    const QString file = data.filePath(u"TSData.mv.db"_s);
    ASSERT_EQ(chmod(qPrintable(file), 0660), 0);
    const auto change = [&](const std::function<void(TJDBCConnection &)> &statements) {
        // The 24 sets the size of a piece to 2 to the power of 24, which is 16,777,216 bytes.
        TJDBCConnection session(u"jdbc:h2:split:24:"_s + data.filePath(u"TSData"_s), u"cv"_s, u"qz"_s);
        statements(session);
        session.CloseH2File();
    };
    change([](TJDBCConnection &session) {
        const QByteArray picture(1'000'000, 'x');
        // Forty pictures of 1,000,000 bytes do not fit into two pieces, so a third one named
        // .2.part comes into being.
        for (int i = 0; i < 40; ++i) {
            const QStringList row = {QString::number(i)};
            session.Update(u"insert into POOL (P_DATA, P_IMAGES) values (?, ?)"_s, {&row, 1}, &picture);
        }
    });
    // An administrator can have linked the first one to a larger disk, where its users may make no others.
    const QDir disk(catalogue.folder.Native());
    // All pieces move, but only the first gets a link in the old place. The others must be found
    // next to the file the link leads to, or the count of 40 would fail.
    for (const QString &part : data.entryList({u"TSData.mv.db*"_s}))
        ASSERT_TRUE(QFile::rename(data.filePath(part), disk.filePath(part)));
    ASSERT_TRUE(QFile::link(disk.filePath(u"TSData.mv.db"_s), file));
    database.SetConnected(true);
    EXPECT_EQ(database.GetTableRecordCount(u"POOL"_s), 40);
    database.SetConnected(false);
    // Removes the link and not the database behind it, so the pieces can then move back under
    // their names.
    QFile::remove(file);
    for (const QString &part : disk.entryList({u"TSData.mv.db*"_s}))
        ASSERT_TRUE(QFile::rename(disk.filePath(part), data.filePath(part)));

    change([](TJDBCConnection &session) { session.Execute(u"delete from POOL where P_IMAGES <> '39'"_s); });
    // Deleting the pictures did not shrink anything yet. Without this check the test could pass
    // although there were no further pieces to remove.
    ASSERT_TRUE(QFile::exists(file + u".2.part"_s));
    database.SetConnected(true);
    // Writes a row so that closing has a changed database to deal with. After it the two later
    // pieces must be gone and the first must hold all that is left.
    database.InsertRecord(PartTable, {{PartNumber, u"1"_s}}, nullptr);
    database.SetConnected(false);
    EXPECT_EQ(data.entryList({u"TSData*"_s}), QStringList(u"TSData.mv.db"_s));
    // The limit is 10 MiB, while the one picture left has about 1 MB.
    EXPECT_LT(QFileInfo(file).size(), 10 << 20);
    EXPECT_EQ(catalogue.folder.Mode(u"Data/TSData.mv.db"_s), 0660u);

    database.SetConnected(true);
    EXPECT_EQ(database.GetTableRecordCount(PartTable), 1);
    EXPECT_EQ(database.GetTableRecordCount(u"POOL"_s), 1);
    database.DeleteAllRecords(PartTable); // without a question
}

TEST(H2Backend, ComparesWithoutCaseWhereTheIndexDoes)
{
    TestCatalogue catalogue;
    quint8 type = 0;
    int length = 0;
    bool caseInsensitive = false;
    ASSERT_TRUE(catalogue.database.GetFieldInfo(u"SPRACHE"_s, u"S_BENENN"_s, type, length, caseInsensitive, true));
    EXPECT_TRUE(caseInsensitive);
}

TEST(H2Backend, RefusesWhatItCannotOpenAndHarmsNothing)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    database.SetConnected(false);
    const QString file = u"Data/TSData.mv.db"_s;
    // The bytes of a complete database with an empty password, from which the damaged versions
    // further down are made.
    const QByteArray original = catalogue.folder.Read(file);
    const auto connect = [&] { database.SetConnected(true); };

    // A wrong password, then the right one.
    catalogue.config.WriteEncryptedString(settings + u"Password"_s, u"secret"_s);
    EXPECT_TRUE(ErrorText(connect).startsWith(u"Datenbankanmeldung fehlgeschlagen"_s));
    EXPECT_FALSE(database.GetConnected());
    EXPECT_EQ(catalogue.folder.Read(file), original);
    ASSERT_TRUE(database.CreateDatabase(false));
    connect();
    database.InsertRecord(PartTable, {{PartNumber, u"hidden text"_s}}, nullptr);
    database.SetConnected(false);
    // The text is stored and the database closed, so it would be readable in the file if the
    // password did not also encrypt it.
    EXPECT_FALSE(catalogue.folder.Read(file).contains("hidden text"));
    catalogue.config.WriteEncryptedString(settings + u"Password"_s, u"other"_s);
    EXPECT_TRUE(ErrorText(connect).startsWith(u"Datenbankanmeldung fehlgeschlagen"_s));
    catalogue.config.WriteEncryptedString(settings + u"Password"_s, u"secret"_s);
    connect();
    EXPECT_EQ(database.GetTableRecordCount(PartTable), 1);
    database.SetConnected(false);
    // Back to the empty password, with which the saved bytes can be opened again.
    catalogue.config.WriteEncryptedString(settings + u"Password"_s, {});

    // Made by a newer version, damaged, or made by an old one.
    QByteArray newer = original;
    // The replacement is as long as the text it replaces, so everything else in the file keeps its
    // position and only the format number is wrong.
    newer.replace("format:2", "format:9");
    const std::pair<QByteArray, QString> refused[] = {
        {newer, u"beschädigt"_s}, {original.left(5000), u"nicht lesen"_s}, {"no database"_ba, u"nicht lesen"_s}};
    // Each of the three contents must be refused with its own reason, and the file must stay as it
    // is, because somebody may still want to rescue it.
    for (const auto &[content, reason] : refused) {
        catalogue.folder.Write(file, content);
        const QString text = ErrorText(connect);
        EXPECT_TRUE(text.startsWith(u"Datenbankanmeldung fehlgeschlagen"_s) && text.contains(reason))
            << qPrintable(text);
        EXPECT_EQ(catalogue.folder.Read(file), content);
    }
    // Leaves the first three blocks of 4096 bytes. That is enough to be recognised as a database
    // but not to contain its tables.
    const QByteArray withoutTables = original.left(12288); // nobody is asked whether to go on with that
    catalogue.folder.Write(file, withoutTables);
    EXPECT_TRUE(ErrorText(connect).contains(u"beschädigt"_s));
    EXPECT_EQ(catalogue.folder.Read(file), withoutTables);
    catalogue.folder.Write(file, original); // a backup
    // After all the refusals the same object can still open a good file. The count is 0 because
    // the saved bytes are older than the part entered above.
    connect();
    EXPECT_EQ(database.GetTableRecordCount(PartTable), 0);
    database.SetConnected(false);
    QFile::remove(catalogue.folder.Native(file));
    // A missing file is no error: the connection succeeds and shows no tables.
    connect();
    EXPECT_FALSE(database.TableExists(PartTable));
    database.SetConnected(false);
    EXPECT_FALSE(QFile::exists(catalogue.folder.Native(file))); // no empty one in its place

    catalogue.folder.Write(file, original);
    // A file with the older ending is met with a refusal. An empty new database must not appear
    // beside it, for it would hide the old one from then on.
    QFile::rename(catalogue.folder.Native(file), catalogue.folder.Native(u"Data/TSData.h2.db"_s));
    EXPECT_TRUE(ErrorText(connect).contains(u"älteren Version"_s));
    EXPECT_FALSE(QFile::exists(catalogue.folder.Native(file)));

    // Everything behind a semicolon in an H2 address is read as an option, and INIT would run its
    // SQL on opening. A folder name with such an ending has to be refused before it becomes part
    // of the address.
    catalogue.config.WriteString(settings + u"Verzeichnis\\Data"_s, u"Data;INIT=drop all objects"_s);
    EXPECT_TRUE(ErrorText(connect).contains(u"Ungültiger Verzeichnisname"_s));
}

// As after a copy that was cut off.
TEST(H2Backend, GoesOnWithTheLastWholeStateOfADamagedFile)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    TVakConfig &config = catalogue.config;
    config.WriteBool(u"VIEWER\\CD-Start"_s, true); // a medium
    config.SetFileForKey(u"USER"_s, config.MakeUserCfg(config.GetMainConfigFile()), true);
    DeleteDirectory(config.GetCatalogUserDirectory(), true); // that of another test
    ScriptedUser user;
    const QString question = u"letzten vollständigen Stand"_s;
    const auto look = [&] {
        database.SetConnected(true);
        EXPECT_EQ(database.GetTableRecordCount(PartTable), 1);
        EXPECT_EQ(database.GetTableRecordCount(notes), 1);
        database.SetConnected(false);
    };
    database.InsertRecord(PartTable, {{PartNumber, u"1"_s}}, nullptr);
    // Closing between the two inserts gives the databases more than one saved state, so that
    // something whole is left when the end of a file is missing.
    database.SetConnected(false);
    database.SetConnected(true);
    database.InsertRecord(notes, {{u"N_KVARI"_s, u"1"_s}}, nullptr);
    database.SetConnected(false);

    // The database of all has no fixed name, so it is looked up once and made relative, like the
    // two other names in the loop.
    const QString entries = QDir(catalogue.folder.Native()).relativeFilePath(EntriesOf(catalogue.folder.Native()));
    for (const QString &file : {u"Data/TSData"_s, u"Data/TSLocal"_s, entries}) {
        SCOPED_TRACE(qPrintable(file));
        // Takes away the last 4096 bytes. What was stored before must still be found in the rest.
        const QByteArray damaged = catalogue.folder.Read(file + u".mv.db"_s).chopped(4096);
        catalogue.folder.Write(file + u".mv.db"_s, damaged);
        const ExpectedJavaErrors expected;
        user.Expect(question, mbNo);
        // After a no, a damaged file in Data keeps the whole catalogue closed. Damaged entries do
        // not: the catalogue opens without them, the note is missing and the user hears that
        // nothing can be saved.
        if (file.startsWith(u"Data"_s)) {
            EXPECT_THROW(database.SetConnected(true), CVException);
        } else {
            user.Expect(u"lassen sich nicht speichern"_s); // and no empty one is offered
            database.SetConnected(true);
            EXPECT_EQ(database.GetTableRecordCount(notes), 0);
            database.SetConnected(false);
        }
        // On a medium that cannot be written, a yes still shows the last whole state, but the file
        // itself has to stay damaged. The comparison that follows covers this case and the earlier
        // no.
        if (const ReadOnlyFolder medium(catalogue.folder.Native()); medium) {
            user.Expect(question, mbYes);
            look();
        }
        EXPECT_EQ(catalogue.folder.Read(file + u".mv.db"_s), damaged);
        // Where writing is possible, a yes puts a repaired file in place and keeps the damaged one
        // beside it with _1 in its name.
        user.Expect(question, mbYes);
        look();
        EXPECT_EQ(catalogue.folder.Read(file + u"_1.mv.db"_s), damaged);
        // The repaired file must open like any other, which also makes the catalogue whole again
        // for the next name in the loop.
        look(); // without a question
    }
}

// By somebody who knows of no locks, as the next edition of a medium is.
TEST(H2Backend, WaitsWhileAnotherFileIsCopiedOverItsOwn)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    const QString file = u"Data/TSData.mv.db"_s;
    const auto insert = [&](const QString &number) {
        database.InsertRecord(PartTable, {{PartNumber, number}}, nullptr);
        database.SetConnected(false);
    };
    insert(u"1"_s);
    // Holds one part, while the file on the disk soon holds two. The number of parts therefore
    // tells later which of the two was read.
    const QByteArray next = catalogue.folder.Read(file);
    database.SetConnected(true);
    insert(u"2"_s);
    database.SetConnected(true);
    EXPECT_EQ(database.GetTableRecordCount(PartTable), 2);

    // Half a file lies there for 500 ms, as during a slow copy. The count must wait for the other
    // half and then give 1; a 2 would come from the file that was replaced.
    catalogue.folder.Write(file, next.first(next.size() / 2));
    // Declared after the catalogue and the bytes it uses, so the thread is joined before they are
    // destroyed.
    const std::jthread rest([&] {
        QThread::msleep(500);
        catalogue.folder.Write(file, next);
    });
    EXPECT_EQ(database.GetTableRecordCount(PartTable), 1);

    // Restored from a backup, while a list shows what was saved last.
    database.InsertRecord(PartTable, {{PartNumber, u"3"_s}}, nullptr);
    const OpenQuery list(database, database.CreateAbfrageTable(PartTable, {PartNumber}, 0));
    // The copy has the same content but is another file. Part 4 must go into the file that now has
    // the name and not into the one that was moved away.
    ASSERT_TRUE(QFile::rename(catalogue.folder.Native(file), catalogue.folder.Native(u"former"_s)));
    catalogue.folder.Write(file, catalogue.folder.Read(u"former"_s));
    QTest::qWait(500);
    insert(u"4"_s);
    database.SetConnected(true);
    EXPECT_TRUE(database.RecordExists(PartTable, {PartNumber}, {u"4"_s}));
    database.SetConnected(false);
}

TEST(H2Backend, TellsWhatHasBecomeOfItsFiles)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    const QString data = catalogue.folder.Native(u"Data"_s), away = data + " away"_L1;
    int saved = 0;
    // The number of saved parts goes up only after the commit. A save that throws leaves it alone,
    // so the next one tries the same part numbers again, which works only if nothing of the failed
    // attempt was kept.
    const auto save = [&] {
        DbTransaction transaction(database);
        for (int i = 0; i < 600; ++i)
            database.InsertRecord(PartTable, {{PartNumber, QString::number(saved + i)}}, nullptr);
        transaction.Commit();
        saved += 600;
    };
    save();
    // Waits with the event loop running until the database has been idle long enough to let go of
    // its file. Before that, moving the folder would not be noticed.
    const auto waitUntilClosed = [&] { QTest::qWait(700); };
    waitUntilClosed();

    ASSERT_TRUE(QFile::rename(data, away)); // its share has gone
    EXPECT_TRUE(ErrorText(save).contains(u"nicht mehr verbunden"_s));
    // Names a folder that may not be made anew when it is missing. Creating Data\Index must fail
    // for that reason, although nothing else stands in its way.
    SetLastingFolder(data);
    EXPECT_FALSE(UniForceDirectories(catalogue.folder.Path("Data\\Index")));
    SetLastingFolder({});
    EXPECT_FALSE(QFile::exists(data)) << "it would be in the way when the share returns";
    ASSERT_TRUE(QFile::rename(away, data));
    save();
    waitUntilClosed();

    std::optional<ReadOnlyFolder> protection;
    // The shared lock of a reader holds the save up. After 1200 ms the timer protects the folder
    // and then frees the lock, so the save meets the protection after it has waited.
    auto reader = FileLock::TryLock(catalogue.folder.Path("Data\\TSData"), FileLock::Shared);
    // The timer belongs to this same thread and can fire only because the waiting save keeps the
    // event loop going. The order inside matters too: released first, the lock would let the save
    // through.
    QTimer::singleShot(1200, qApp, [&] {
        protection.emplace(data);
        reader.reset();
    });
    const QString error = ErrorText(save);
    // Where mounting is not allowed the folder stays writable, and then the result of the save is
    // not judged.
    EXPECT_TRUE(!*protection || error.startsWith(u"Die Datenbank ist schreibgeschützt"_s)) << qPrintable(error);
    protection.reset();
    waitUntilClosed();

    // Outside a transaction an exchanged file is simply opened again. Within one that would mix
    // two states, so reading after the file has been emptied must end with a message.
    DbTransaction transaction(database); // nothing is opened anew in it
    EXPECT_TRUE(database.RecordExists(PartTable, {PartNumber}, {u"1"_s}));
    catalogue.folder.Write(u"Data/TSData.mv.db"_s, {});
    TVakRecords parts;
    EXPECT_TRUE(ErrorText([&] { database.GetRecords(parts, PartTable, {}, {}); }).contains(u"gerade ersetzt"_s));
}

TEST(H2Backend, GoesOnWhenTheDiskWasFull)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    database.SetConnected(false);
    // The disk is mounted over Data and hides the files of the catalogue, so a database has to be
    // made on it before anything else.
    const SmallDisk disk(catalogue.folder.Native(u"Data"_s), 4000);
    if (!disk)
        GTEST_SKIP() << "mounting is not allowed here";
    ASSERT_TRUE(database.CreateDatabase(false));
    database.SetConnected(true);
    database.InsertRecord(PartTable, {{PartNumber, u"1"_s}}, nullptr);
    disk.Fill();
    const auto insertMany = [&] {
        DbTransaction transaction(database);
        for (int i = 2; i < 20000; ++i)
            database.InsertRecord(PartTable, {{PartNumber, QString::number(i)}}, nullptr);
        transaction.Commit();
    };
    // Only the first line of the message is compared, since more can follow after the line break.
    EXPECT_EQ(ErrorText(insertMany).section(u"\r\n"_s, 0, 0), u"Der Datenträger ist voll"_s);
    // The failed transaction must leave nothing behind, and the connection must still answer while
    // the disk is full.
    EXPECT_EQ(database.GetTableRecordCount(PartTable), 1);

    // Makes room by removing the file that filled the disk. The same object then goes on with
    // number 2, which the failed transaction had used as well.
    QFile::remove(catalogue.folder.Native(u"Data/filling"_s));
    database.InsertRecord(PartTable, {{PartNumber, u"2"_s}}, nullptr);
    database.SetConnected(false);
    database.SetConnected(true); // without a question about its state
    EXPECT_EQ(database.GetTableRecordCount(PartTable), 2);
    database.SetConnected(false);
}

TEST(H2Backend, ReadsFromFoldersThatCannotBeWritten)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    database.InsertRecord(PartTable, {{PartNumber, u"1"_s}}, nullptr);
    database.SetConnected(false);
    const QString local = catalogue.folder.Native(u"Local"_s);
    QDir().mkdir(local);
    // The user's tables move into a folder of their own, so that Data can be protected while notes
    // can still be stored.
    QFile::rename(catalogue.folder.Native(u"Data/TSLocal.mv.db"_s), local + u"/TSLocal.mv.db"_s);
    catalogue.config.WriteString(settings + u"Verzeichnis\\Local"_s, u"Local"_s);
    catalogue.config.SetPelmarIstRunning(true); // only then is a new folder noticed

    // Connected before the protection begins, so the backend has to notice by itself that the
    // folder can no longer be written.
    database.SetConnected(true);
    const ReadOnlyFolder data(catalogue.folder.Native(u"Data"_s)); // from now on
    if (!data)
        GTEST_SKIP() << "mounting is not allowed here";

    EXPECT_EQ(database.GetTableRecordCount(PartTable), 1);
    // A refused change to the catalogue must not spoil the transaction it happens in: the note
    // that follows is committed all the same.
    DbTransaction transaction(database);
    EXPECT_TRUE(ErrorText([&] { database.DeleteAllRecords(PartTable); }).contains(u"schreibgeschützt"_s));
    EXPECT_FALSE(database.HasCreateTablePermission());
    database.InsertRecord(notes, {{u"N_KVARI"_s, u"1"_s}}, nullptr);
    transaction.Commit();
    const OpenQuery query(database, database.CreateAbfrageSqlString(
                                        u"select m_matnr from mat inner join notiz on m_matnr = n_kvari"_s, {}, {}));
    EXPECT_FALSE(database.IsEof(query));
    database.SetConnected(false);
}

// On a medium people order and take notes all the same. What they have entered is there in each copy and edition.
TEST(H2Backend, KeepsWhatUsersOfAMediumEnter)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    TVakConfig &config = catalogue.config;
    config.WriteBool(u"VIEWER\\CD-Start"_s, true); // a medium
    config.SetFileForKey(u"USER"_s, config.MakeUserCfg(config.GetMainConfigFile()), true);
    DeleteDirectory(config.GetCatalogUserDirectory(), true); // that of another test
    const QString prices = u"PREISE"_s;
    // The title also serves as the running number, so that several notes on the same part do not
    // collide.
    const auto insertNote = [&](const QString &title) {
        database.InsertRecord(notes, {{u"N_KVARI"_s, u"1"_s}, {u"N_LFDNR"_s, title}, {u"N_TITEL"_s, title}}, nullptr);
    };
    database.InsertRecord(PartTable, {{PartNumber, u"1"_s}}, nullptr);
    database.InsertRecord(prices, {{u"P_MATNR"_s, u"1"_s}, {u"P_PREIS"_s, u"5"_s}}, nullptr);
    // Closes before the folder is protected, so that all is stored by then, and closes again
    // before the protection ends. The result tells whether the medium could be protected at all;
    // after the first call this is known.
    const auto openFixed = [&](const std::function<void()> &use) {
        database.SetConnected(false);
        const ReadOnlyFolder medium(catalogue.folder.Native());
        if (!medium)
            return false;
        database.SetConnected(true);
        use();
        database.SetConnected(false);
        return true;
    };
    const bool isAllowed = openFixed([&] {
        EXPECT_EQ(database.GetTableRecordCount(notes), 0);
        // A program was ended while it made the database for this user.
        const QString own = PathMap::ToNative(config.GetCatalogUserDirectory() + u"\\Private"_s);
        QDir().mkpath(own);
        ASSERT_TRUE(QFile(own + u"/TSLocalNew.mv.db"_s).open(QIODevice::WriteOnly));
        DbTransaction transaction(database);
        insertNote(u"1"_s);
        transaction.Commit();
        insertNote(u"2"_s);
        // The user's own database takes in notes, not changes to the catalogue: the prices stay
        // protected.
        EXPECT_NE(ErrorText([&] { database.DeleteAllRecords(prices); }), QString());
        const OpenQuery query(database,
                              database.CreateAbfrageSqlString(u"select m_matnr from mat inner join notiz on m_matnr = "
                                                              "n_kvari inner join preise on m_matnr = p_matnr"_s,
                                                              {}, {}));
        // The query joins parts and prices of the medium with the two notes of the user, one from
        // the transaction and one from outside it.
        EXPECT_EQ(database.GetAbfrageRecordCount(query), 2);
    });
    if (!isAllowed)
        GTEST_SKIP() << "mounting is not allowed here";

    // The next one has no prices, longer numbers and a field more.
    database.SetConnected(true);
    database.DeleteAllRecords(prices);
    TVakDataBaseDescription description = *config.GetDataBaseDescription();
    // One character longer than a part number could be so far. His own database still has the
    // former length and lacks N_EXTRA, so both have to be brought up to date before the update
    // below can work.
    const QString longNumber(description.GetTypeLength(ltMatNr) + 1, u'x');
    description.SetTypeLength(ltMatNr, int(longNumber.size()));
    description.FindTable(notes)->fields.emplace_back(u"N_EXTRA"_s);
    config.WriteDataBaseDescription(description);
    openFixed([&] {
        EXPECT_EQ(database.GetTableRecordCount(prices), 0);
        EXPECT_EQ(database.GetTableRecordCount(notes), 2);
        database.UpdateRecord(notes, {u"N_TITEL"_s}, {u"2"_s}, {{u"N_KVARI"_s, longNumber}, {u"N_EXTRA"_s, u"4"_s}},
                              nullptr);
        EXPECT_TRUE(database.RecordExists(notes, {u"N_KVARI"_s, u"N_EXTRA"_s}, {longNumber, u"4"_s}));
    });

    // A copy that can be written holds what all enter from now on. He sees both there.
    const QByteArray edition = catalogue.folder.Read(u"Data/TSLocal.mv.db"_s);
    // The medium can be written now, but notes 1 and 2 still come from the user's own database.
    // Note 3 goes into Entries and not into Data/TSLocal, whose bytes are compared afterwards.
    database.SetConnected(true);
    EXPECT_EQ(database.GetTableRecordCount(notes), 2);
    insertNote(u"3"_s);
    database.SetConnected(false);
    EXPECT_EQ(catalogue.folder.Read(u"Data/TSLocal.mv.db"_s), edition) << "the next one may take its place now";
    ScriptedUser user;
    openFixed([&] {
        EXPECT_EQ(database.GetTableRecordCount(notes), 3);
        // Nothing was said at the first two notes, since nobody had entered anything for all yet.
        // Now there is an Entries database, and the user is told that note 4 stays with him.
        user.Expect(u"Nur Sie sehen es"_s);
        insertNote(u"4"_s);
    });
    EXPECT_EQ(QDir(catalogue.folder.Native(u"Entries"_s)).entryList({u"*.mv.db"_s}, QDir::Files).size(), 1);

    // It can be unlocked while it is open.
    std::optional<ReadOnlyFolder> lock(std::in_place, catalogue.folder.Native());
    database.SetConnected(true);
    EXPECT_EQ(database.GetTableRecordCount(notes), 4);
    // Note 5 is entered after the protection has gone and without connecting again, and it must
    // reach Entries.
    lock.reset();
    insertNote(u"5"_s);
    database.SetConnected(false);
    // Takes away what only this user had, notes 1, 2 and 4, so that the rest shows what all others
    // see.
    DeleteDirectory(config.GetCatalogUserDirectory(), true);
    database.SetConnected(true);
    EXPECT_EQ(database.GetTableRecordCount(notes), 2) << "of all: 3 and 5";
    database.SetConnected(false);
}

// On a share somebody else may make the first entry, so it is no disc though it has none yet.
TEST(H2Backend, KeepsInSightWhatAReaderWasTheFirstToEnter)
{
    TestCatalogue source;
    source.database.SetConnected(false);
    source.config.WriteBool(u"VIEWER\\CD-Start"_s, true);           // a medium
    DeleteDirectory(source.config.GetCatalogUserDirectory(), true); // that of another test
    const StoredTempDir folder;
    // Mounted under the name of a network share, which is what tells this medium from a disc. The
    // catalogue is copied only afterwards, because the mount hides what lay in the folder before.
    const SmallDisk share(folder.Native(), 100'000, "//server/share");
    if (!share)
        GTEST_SKIP() << "mounting is not allowed here";
    CopyDirectoryTree(source.folder.Path(), folder.Path(u"medium"_s));
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"medium\\"_s) + UniExtractFileName(source.config.GetMainConfigFile()), true);
    config.SetFileForKey(u"USER"_s, config.MakeUserCfg(config.GetMainConfigFile()), true);
    TVakDbsExe reader;
    reader.SetConfig(&config);
    const auto enter = [&](const QString &title) {
        reader.InsertRecord(notes, {{u"N_KVARI"_s, title}, {u"N_TITEL"_s, title}}, nullptr);
    };
    ScriptedUser user;
    const QString entries = folder.Native(u"medium/Entries"_s);
    {
        // The protection ends with this block, while the connection is still open. From the
        // reconnection on the medium can be written.
        const ReadOnlyFolder protection(folder.Native());
        reader.SetConnected(true);
        user.Expect(u"Nur Sie sehen es"_s);
        enter(u"first"_s);
    }
    reader.SetConnected(false);
    reader.SetConnected(true);
    // Being able to write does not turn his note into one for all: he still sees it, and no
    // Entries folder is made for it.
    EXPECT_EQ(reader.GetTableRecordCount(notes), 1);
    EXPECT_FALSE(QFile::exists(entries));
    reader.SetConnected(false);
}

// Some only read a catalogue that others write, and may write it one day themselves.
TEST(H2Backend, ChangesWhatPeopleHaveEnteredWhereItLies)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    TVakConfig &config = catalogue.config;
    const QString quotations = u"ORDERTAB"_s, items = u"ORDERITEM"_s, baskets = u"BESTELL"_s;
    TVakDataBaseDescription description = *config.GetDataBaseDescription();
    for (const auto &[table, fields] :
         {std::pair(quotations, u"O_ID,O_DISPID,O_CTIME,O_COMMENT"_s), {items, u"OI_OID,OI_MATNR"_s}}) {
        // The two tables are added to the description before CreateTables, which makes them in the
        // database from there.
        description.AddTable(table, {}, 6);
        for (const QString &field : fields.split(u','))
            description.FindTable(table)->fields.emplace_back(field);
    }
    config.WriteDataBaseDescription(description);
    ASSERT_TRUE(database.CreateTables(*config.GetDataBaseDescription(), {}, true, nullptr));
    database.SetConnected(false);
    TVakConfigExe authorConfig;
    // A second person on the same files, with a configuration of his own. Only the first person
    // gets a user configuration further down.
    TVakDbsExe colleague;
    authorConfig.SetMainConfigFile(config.GetMainConfigFile(), true);
    colleague.SetConfig(&authorConfig);
    config.SetFileForKey(u"USER"_s, config.MakeUserCfg(config.GetMainConfigFile()), true);
    DeleteDirectory(config.GetCatalogUserDirectory(), true); // that of another test

    // One person works at a time, and closing at the end puts his changes into the files where the
    // other can find them.
    const auto work = [](TVakDbsExe &person, const std::function<void()> &use) {
        person.SetConnected(true);
        use();
        person.SetConnected(false);
    };
    // Gives one word for each part of a quotation: the comment followed by the part number, such
    // as A1. They are sorted with capitals first, so D1 comes before a1.
    const auto list = [](TVakDbsExe &person) {
        QStringList rows;
        const QString sql = u"select o_comment, oi_matnr from ordertab inner join orderitem on o_id = oi_oid"_s;
        for (const OpenQuery query(person, person.CreateAbfrageSqlString(sql, {}, {})); !person.IsEof(query);
             person.NextRecord(query))
            rows << person.GetFieldValueByIndex(query, 0) + person.GetFieldValueByIndex(query, 1);
        rows.sort();
        return rows.join(u' ');
    };
    const auto addPart = [&](TVakDbsExe &person, const QString &id, const QString &part) {
        person.InsertRecord(items, {{u"OI_OID"_s, id}, {u"OI_MATNR"_s, part}}, nullptr);
    };
    const auto quote = [&](TVakDbsExe &person, const QString &id) {
        DbTransaction transaction(person);
        // Also runs where the quotations cannot be written, and must not keep the reader from
        // entering his own there.
        HoldRows(person, quotations, {u"O_ID"_s}, {u"A"_s});
        person.InsertRecord(quotations, {{u"O_ID"_s, id}, {u"O_COMMENT"_s, id}}, nullptr);
        addPart(person, id, u"1"_s);
        transaction.Commit();
    };
    const auto comment = [&](const QString &id, const QString &text) {
        database.UpdateRecord(quotations, {u"O_ID"_s}, {id}, {{u"O_COMMENT"_s, text}}, nullptr);
    };
    work(colleague, [&] { quote(colleague, u"A"_s); });

    ScriptedUser user;
    std::optional<ReadOnlyFolder> protection(std::in_place, catalogue.folder.Native());
    if (!*protection)
        GTEST_SKIP() << "mounting is not allowed here";
    work(database, [&] {
        database.InsertRecord(baskets, {{u"B_USER"_s, u"me"_s}}, nullptr); // of which nobody needs to be told
        // Quotation A belongs to the colleague and lies in the protected database. Neither
        // changing nor deleting it may be passed off as done in the reader's own.
        for (const auto &change : {std::function([&] { comment(u"A"_s, u"x"_s); }),
                                   std::function([&] { database.DeleteRecords(quotations, {u"O_ID"_s}, {u"A"_s}); })})
            EXPECT_TRUE(ErrorText(change).contains(u"schreibgeschützt"_s));
        user.Expect(u"Nur Sie sehen es"_s); // once, and after the transaction
        quote(database, u"B"_s);
        quote(database, u"C"_s);
        comment(u"B"_s, u"b"_s);
        // Quotation C is his own and disappears again from both tables, so A1 of the colleague and
        // his changed b1 are left.
        database.DeleteRecords(quotations, {u"O_ID"_s}, {u"C"_s});
        database.DeleteRecords(items, {u"OI_OID"_s}, {u"C"_s});
        EXPECT_EQ(list(database), u"A1 b1"_s);
        TVakDbsDataBase &backend = *database.GetVakDbsDataBase();
        // Asked about the table, IsPrivate tells where a new entry would go. Asked about a key, it
        // tells where this row lies. B is his own and A is not, although one query shows both.
        EXPECT_TRUE(backend.IsPrivate(quotations));
        EXPECT_TRUE(backend.IsPrivate(quotations, u"O_ID"_s, u"B"_s));
        EXPECT_FALSE(backend.IsPrivate(quotations, u"O_ID"_s, u"A"_s));
    });
    protection.reset();

    // From now on he may write. What he has entered for himself stays so.
    work(database, [&] {
        // New entries now go to the others as well, although quotation B still lies in his own
        // database.
        EXPECT_FALSE(database.GetVakDbsDataBase()->IsPrivate(quotations));
        quote(database, u"D"_s);
        comment(u"A"_s, u"a"_s);
        comment(u"B"_s, u"bb"_s);
        // A part follows its quotation: the second one of A goes to where all can see it, that of
        // B stays with him.
        addPart(database, u"A"_s, u"2"_s);
        addPart(database, u"B"_s, u"2"_s);
        EXPECT_EQ(list(database), u"D1 a1 a2 bb1 bb2"_s);
        EXPECT_EQ(database.GetTableRecordCount(baskets), 1);
    });
    work(colleague, [&] {
        // The colleague sees D and both parts of A but nothing of B. The three items are 1 and 2
        // of A and 1 of D; neither the part of B nor the basket has come across.
        EXPECT_EQ(list(colleague), u"D1 a1 a2"_s);
        EXPECT_EQ(colleague.GetTableRecordCount(items), 3);
        EXPECT_EQ(colleague.GetTableRecordCount(baskets), 0);
    });
    work(database, [&] {
        // Deletes his own quotations and those of all others in one call, which the colleague then
        // confirms.
        database.DeleteAllRecords(quotations);
        EXPECT_EQ(database.GetTableRecordCount(quotations), 0);
    });
    work(colleague, [&] { EXPECT_EQ(colleague.GetTableRecordCount(quotations), 0); });
}

// Copies of a catalogue in one folder, with notes whose titles are single letters.
class Editions
{
public:
    Editions()
    {
        // The database has to be closed, because Add copies its files from the disk.
        m_source.database.SetConnected(false);
        DeleteDirectory(m_source.config.GetCatalogUserDirectory(), true); // that of another test
    }
    TVakConfigExe &GetConfig() { return m_source.config; }
    QString Native(const QString &name = {}) const { return m_folder.Native(name); }
    QString Path(const QString &name) const { return m_folder.Path(name); }
    void Add(const QString &name) { CopyDirectoryTree(m_source.folder.Path(), m_folder.Path(name)); }
    void Copy(const QString &from, const QString &to) { CopyDirectoryTree(m_folder.Path(from), m_folder.Path(to)); }
    // Returns what somebody sees there in the end.
    QString Open(const QString &name, const std::function<void(TVakDbsExe &)> &use = {})
    {
        // Configuration and database object are made anew on each call, so nothing is remembered
        // between two starts except what lies in files. The list is read after use has run and is
        // sorted, so the order of entering does not matter.
        TVakConfigExe config;
        config.SetMainConfigFile(m_folder.Path(name) + u'\\' + UniExtractFileName(m_source.config.GetMainConfigFile()),
                                 true);
        config.SetFileForKey(u"USER"_s, config.MakeUserCfg(config.GetMainConfigFile()), true);
        TVakDbsExe person;
        person.SetConfig(&config);
        person.SetConnected(true);
        if (use)
            use(person);
        QString titles;
        for (const OpenQuery query(person, person.CreateAbfrageTable(notes, {u"N_TITEL"_s}, 0)); !person.IsEof(query);
             person.NextRecord(query))
            titles += person.GetFieldValueByName(query, u"N_TITEL"_s);
        std::ranges::sort(titles);
        return titles;
    }
    static auto Enter(const QString &titles, const QString &part = {})
    {
        // Captures by value, since the function runs later, when the arguments are gone. "ab"
        // gives two notes, a on part a and b on part b. With a part given, all go to that part
        // under the same number 00001.
        return [=](TVakDbsExe &person) {
            for (const QChar title : titles)
                person.InsertRecord(notes,
                                    {{u"N_KVARI"_s, part.isEmpty() ? QString(title) : part},
                                     {u"N_LFDNR"_s, u"00001"_s},
                                     {u"N_TITEL"_s, title}},
                                    nullptr);
        };
    }

private:
    TestCatalogue m_source;
    StoredTempDir m_folder;
};

// In whatever order he uses them.
TEST(H2Backend, ShowsWhatAReaderEnteredInAllCopies)
{
    Editions editions;
    editions.Add(u"pumps"_s);
    editions.Open(u"pumps"_s, Editions::Enter(u"x"_s));
    // Added from the pattern after x was entered in pumps, so cranes does not contain x.
    editions.Add(u"cranes"_s);
    ScriptedUser user;
    {
        const ReadOnlyFolder protection(editions.Native());
        if (!protection)
            GTEST_SKIP() << "mounting is not allowed here";
        // What he enters follows him: in cranes he sees his a and b from pumps next to c. The x
        // belongs to pumps itself and is not shown in cranes.
        for (const auto &[copy, entered, seen] :
             {std::tuple(u"pumps"_s, u"ab"_s, u"abx"_s), {u"cranes"_s, u"c"_s, u"abc"_s}}) {
            user.Expect(u"Nur Sie sehen es"_s);
            EXPECT_EQ(editions.Open(copy, Editions::Enter(entered)), seen);
        }
    }
    // Now that pumps can be written, the deletion still has to reach his own note a. It is gone in
    // cranes as well, while x remains in pumps.
    EXPECT_EQ(
        editions.Open(u"pumps"_s, [](TVakDbsExe &person) { person.DeleteRecords(notes, {u"N_KVARI"_s}, {u"a"_s}); }),
        u"bcx"_s);
    EXPECT_EQ(editions.Open(u"cranes"_s), u"bc"_s);
}

// A catalogue can lack a table until somebody needs it.
TEST(H2Backend, TakesWhatAReaderIsTheFirstToEnter)
{
    Editions editions;
    editions.Add(u"pumps"_s);
    // Removes the table past the backend. The reader's note must be accepted although the medium
    // has no table for it.
    TJDBCConnection(u"jdbc:h2:split:"_s + editions.Native(u"pumps/Data/TSLocal"_s), u"cv"_s, u"qz"_s)
        .Execute(u"drop table NOTIZ"_s);
    ScriptedUser user;
    {
        const ReadOnlyFolder protection(editions.Native());
        if (!protection)
            GTEST_SKIP() << "mounting is not allowed here";
        user.Expect(u"Nur Sie sehen es"_s);
        EXPECT_EQ(editions.Open(u"pumps"_s, Editions::Enter(u"a"_s)), u"a"_s);
    }
    // The first note for all needs the missing table to be made, and his own note a must still be
    // shown beside it.
    EXPECT_EQ(editions.Open(u"pumps"_s, Editions::Enter(u"b"_s)), u"ab"_s);
}

// Whoever may write takes over what was entered in another edition: in a medium without entries, and whenever he wants.
TEST(H2Backend, AddsWhatWasEnteredInAnotherEdition)
{
    Editions editions;
    const QString companies = u"USERTAB"_s, addresses = u"ADDRESS"_s;
    TVakDataBaseDescription description = *editions.GetConfig().GetDataBaseDescription();
    for (const auto &[table, fields] :
         {std::pair(companies, u"U_ID,U_COMPANY,U_NAME"_s), {addresses, u"A_ID,A_UID,A_NAME,A_CITY"_s}}) {
        description.AddTable(table, {}, 6);
        for (const QString &field : fields.split(u','))
            description.FindTable(table)->fields.emplace_back(field);
    }
    editions.GetConfig().WriteDataBaseDescription(description);
    editions.GetConfig().WriteBool(u"VIEWER\\CD-Start"_s, true); // media
    for (const QString &name : {u"2025"_s, u"2026"_s, u"2027"_s}) {
        // Each medium gets its own date before it is copied, such as 20250101T000000000, and so
        // counts as another edition.
        editions.GetConfig().Write(Settings::mediumDataTime, name + u"0101T000000000"_s);
        editions.Add(name);
    }
    editions.Open(u"2025"_s, Editions::Enter(u"x"_s, u"c"_s)); // with the number of another note
    ScriptedUser user;
    // Answers the question from which edition to take entries with none. Without this the notes of
    // 2025 could get into 2026.
    user.Enter({});
    EXPECT_EQ(editions.Open(u"2026"_s, Editions::Enter(u"abc"_s)), u"abc"_s);
    const QString formerEntries = PathMap::FromNative(EntriesOf(editions.Native(u"2025"_s)) + ".mv.db"_L1);
    const FileStamp stamp = FileStamp::Of(formerEntries);
    editions.Open(u"2025"_s, [](TVakDbsExe &person) {
        DbTransaction transaction(person);
        person.InsertRecord(u"BESTELL"_s, {{u"B_USER"_s, u"me"_s}}, nullptr);
        transaction.Commit();
    });
    // The stamp was taken before the basket was stored, so an unchanged one shows that the file
    // for all was not written.
    EXPECT_EQ(FileStamp::Of(formerEntries), stamp) << "a basket is nobody else's business";
    editions.Open(u"2025"_s, [](TVakDbsExe &person) { person.DeleteRecords(notes, {u"N_KVARI"_s}, {u"none"_s}); });
    // A medium that cannot be written takes nothing over, so no answer is prepared here and none
    // may be asked for.
    if (const ReadOnlyFolder protection(editions.Native()); protection) {
        EXPECT_EQ(editions.Open(u"2027"_s), QString());
    }
    const QString written = editions.Native(u"written"_s); // by what a stranger has called a field
    // The column's name is itself a piece of SQL. Taken into a statement without quotes it would
    // write the file, whose absence is checked after all the takeovers.
    TJDBCConnection(u"jdbc:h2:split:"_s + EntriesOf(editions.Native(u"2026"_s)), u"cv"_s, u"qz"_s)
        .Execute(u"alter table NOTIZ add column \"FILE_WRITE('x', '%1')\" varchar"_s.arg(written));
    // The first start declines and shows nothing. That does not settle the matter: the second
    // start asks again and brings a, b and c.
    for (const std::optional<QString> &chosen : {std::optional<QString>(), std::optional(u"2026"_s)}) {
        user.Enter(chosen);
        EXPECT_EQ(editions.Open(u"2027"_s), chosen ? u"abc"_s : QString());
    }
    editions.Open(u"2027"_s, [](TVakDbsExe &person) { person.DeleteRecords(notes, {u"N_TITEL"_s}, {u"b"_s}); });
    // After the takeover the editions go separate ways. A later d does not come by itself, and the
    // deleted b does not return.
    editions.Open(u"2026"_s, Editions::Enter(u"d"_s));
    EXPECT_EQ(editions.Open(u"2027"_s), u"ac"_s);
    const auto add = [&](const QString &name) {
        return [&, name](TVakDbsExe &person) {
            const QString file = UniExtractFileName(editions.GetConfig().GetMainConfigFile());
            QStringList different;
            // True means that something was added, so the same call directly afterwards must
            // return false.
            EXPECT_TRUE(person.GetVakDbsDataBase()->AddEntries(editions.Path(name + u'\\' + file), &different));
            EXPECT_FALSE(person.GetVakDbsDataBase()->AddEntries(editions.Path(name + u'\\' + file), &different));
            EXPECT_EQ(different, QStringList());
        };
    };
    // Asked for expressly, the takeover brings d and also b again, which had been deleted here.
    EXPECT_EQ(editions.Open(u"2027"_s, add(u"2026"_s)), u"abcd"_s);
    // The x has the same part and number as note c. It must get a place beside it and not be
    // dropped or replace it.
    EXPECT_EQ(editions.Open(u"2027"_s, add(u"2025"_s)), u"abcdx"_s);
    EXPECT_EQ(editions.Open(u"2026"_s,
                            [&](TVakDbsExe &person) {
                                const QString itself = person.GetConfig().GetMainConfigFile();
                                // A medium has nothing to add to itself, and its notes must not be
                                // doubled by trying.
                                EXPECT_FALSE(person.GetVakDbsDataBase()->AddEntries(itself, nullptr));
                            }),
              u"abcd"_s);
    EXPECT_FALSE(QFile::exists(written));

    // A medium in which somebody has entered something is copied over this one. That is added once.
    user.Enter({});
    editions.Add(u"stick"_s);
    editions.Open(u"stick"_s, Editions::Enter(u"s"_s));
    // The copy lays the Entries database of stick beside the one that 2027 already has. The next
    // start adds its s to the notes there.
    editions.Copy(u"stick"_s, u"2027"_s);
    EXPECT_EQ(editions.Open(u"2027"_s), u"abcdsx"_s);
    // Deletes what came with the copied file. The file has been dealt with, so the next start must
    // not bring s back.
    editions.Open(u"2027"_s, [](TVakDbsExe &person) { person.DeleteRecords(notes, {u"N_TITEL"_s}, {u"s"_s}); });
    EXPECT_EQ(editions.Open(u"2027"_s), u"abcdx"_s);
    // The same goes for copies of itself, once somebody has entered something there.
    for (const auto &[copy, entered] : {std::pair(u"shop"_s, u"t"_s), {u"home"_s, u"h"_s}}) {
        editions.Copy(u"stick"_s, copy);
        editions.Open(copy, Editions::Enter(entered));
    }
    editions.Open(u"stick"_s, Editions::Enter(u"u"_s));
    // The copy of home lands on shop last, so the Entries of shop hold t, u, h and the common s in
    // several databases.
    for (const QString &copy : {u"stick"_s, u"home"_s})
        editions.Copy(copy, u"shop"_s);
    // AddEntries has to look into all databases of shop, since no start has yet put them together
    // there.
    EXPECT_EQ(editions.Open(u"home"_s, add(u"shop"_s)), u"hstu"_s) << "though nobody has opened it since";
    EXPECT_EQ(editions.Open(u"shop"_s), u"hstu"_s);
    // Other names count for nothing: behind a semicolon H2 would read options.
    for (const QString &name : {u"TSLocal"_s, u"TSLocal;CACHE_SIZE=9"_s})
        QFile::copy(EntriesOf(editions.Native(u"stick"_s)) + ".mv.db"_L1,
                    editions.Native(u"2027/Entries/%1.mv.db"_s.arg(name)));
    EXPECT_EQ(editions.Open(u"2027"_s), u"abcdx"_s);
    const auto damage = [&](const QString &name) {
        // Opening for writing empties the file first, so that only this one word is left of it.
        QFile entries(EntriesOf(editions.Native(name)) + ".mv.db"_L1);
        ASSERT_TRUE(entries.open(QIODevice::WriteOnly));
        entries.write("damaged");
    };
    {
        const ExpectedJavaErrors expected;
        damage(u"stick"_s);
        editions.Copy(u"stick"_s, u"2027"_s);
        user.Expect(u"nicht übernehmen"_s); // nobody hears it twice
        // One message is prepared for two starts: the unreadable file is reported once and then
        // passed over in silence, and the notes are there both times.
        for (int start = 0; start < 2; ++start)
            EXPECT_EQ(editions.Open(u"2027"_s), u"abcdx"_s);
    }

    // What was corrected there later is named, and comes when somebody wants it. What was corrected or added here
    // stays. Notes that say the same are the same.
    const auto enter = [&](const QString &stamp, const QStringList &cities) {
        return [&, stamp, cities](TVakDbsExe &person) {
            // Keeps the time stamps given here. Stamps of the present moment would make the row
            // entered last the newer one each time.
            const BulkWriting withTheirStamps(person, true);
            person.InsertRecord(notes, {{u"N_TITEL"_s, u"same"_s}, {u"T_STAMP"_s, stamp}}, nullptr);
            person.InsertRecord(companies, {{u"U_ID"_s, u"C"_s}, {u"U_NAME"_s, u"Huber"_s}, {u"T_STAMP"_s, stamp}},
                                nullptr);
            for (const QString &city : cities) // the later one is in small letters
                person.InsertRecord(addresses,
                                    {{u"A_ID"_s, city.left(1).toUpper()},
                                     {u"A_UID"_s, u"C"_s},
                                     {u"A_CITY"_s, city},
                                     {u"T_STAMP"_s, city.front().isLower() ? u"2"_s : u"1"_s}},
                                    nullptr);
        };
    };
    // Isny was corrected later in 2026, Lindau later in 2027. Ulm exists only in 2026 and Aach
    // only in 2027, so each case of the comparison occurs once.
    editions.Open(u"2026"_s, enter(u"2"_s, {u"isny"_s, u"Lindau"_s, u"Ulm"_s}));
    editions.Open(u"2027"_s, enter(u"1"_s, {u"Isny"_s, u"lindau"_s, u"Aach"_s}));
    editions.Open(u"2027"_s, [&](TVakDbsExe &person) {
        const QString file = editions.Path(u"2026\\"_s + UniExtractFileName(editions.GetConfig().GetMainConfigFile()));
        const auto getCities = [&] {
            TVakRecords rows;
            person.GetRecords(rows, addresses, {}, {});
            QStringList cities;
            for (const TVakRecord &row : rows)
                cities << row.Value(u"A_CITY"_s);
            cities.sort(Qt::CaseInsensitive);
            return cities.join(u' ');
        };
        QStringList different;
        EXPECT_TRUE(person.GetVakDbsDataBase()->AddEntries(file, &different));
        // Two rows are newer over there, the person and the address in Isny. Both are listed under
        // the person's name.
        EXPECT_EQ(different, QStringList(2, u"Huber"_s)) << "he has no firm";
        EXPECT_EQ(getCities(), u"Aach Isny lindau Ulm"_s);
        // With a list to fill, newer rows were only named. With nullptr they are taken: Isny
        // becomes isny, while lindau stays, because the later version is already here.
        EXPECT_TRUE(person.GetVakDbsDataBase()->AddEntries(file, nullptr));
        EXPECT_EQ(getCities(), u"Aach isny lindau Ulm"_s);
    });
    editions.Open(u"2026"_s, [&](TVakDbsExe &person) { // other programs can leave the addresses of who is gone
        // The changed address in 2026 has no company any more. Taking it over must neither fail
        // nor remove the company that is still here.
        person.DeleteRecords(companies, {u"U_ID"_s}, {u"C"_s});
        person.UpdateRecord(addresses, {u"A_ID"_s}, {u"I"_s}, {{u"A_CITY"_s, u"Bregenz"_s}}, nullptr);
    });
    editions.Open(u"2027"_s, [&](TVakDbsExe &person) {
        const QString file = editions.Path(u"2026\\"_s + UniExtractFileName(editions.GetConfig().GetMainConfigFile()));
        person.GetVakDbsDataBase()->AddEntries(file, nullptr);
        EXPECT_EQ(person.GetTableRecordCount(companies), 1);
    });

    // An administrator has linked its database to a larger disk.
    const QString data = editions.Native(u"2026/Data/TSData.mv.db"_s), larger = editions.Native(u"TSData.mv.db"_s);
    const QString seen = editions.Open(u"2026"_s);
    EXPECT_TRUE(QFile::rename(data, larger) && QFile::link(larger, data));
    // The entries belong to the medium and not to where its database really lies, so the link must
    // change nothing of what is seen.
    EXPECT_EQ(editions.Open(u"2026"_s), seen);

    // He hears at once when that fails, and gets what can be read.
    {
        const ExpectedJavaErrors expected;
        // Medium 2025 now holds its own entries and those of 2026, and one of the files is
        // damaged. The other one can be read and gives the same notes as 2026.
        editions.Copy(u"2026"_s, u"2025"_s);
        damage(u"2025"_s);
        // Without entries 2027 is treated like a new medium again and asks from which edition to
        // take them.
        DeleteDirectory(editions.Path(u"2027\\Entries"_s), true);
        user.Enter(u"2025"_s);
        user.Expect(u"nicht übernehmen"_s);
        EXPECT_EQ(editions.Open(u"2027"_s), seen);
    }

    // A stranger's medium can name a folder of whoever opens it. That does not come onto the medium.
    editions.Copy(u"2026\\Entries"_s, u"private"_s);
    // The copied file gets the plain name TSLocal, so that it looks like the private database of
    // somebody in a folder outside the medium.
    QFile::rename(EntriesOf(editions.Native(u"2026"_s)).replace("2026/Entries"_L1, "private"_L1) + ".mv.db"_L1,
                  editions.Native(u"private/TSLocal.mv.db"_s));
    editions.GetConfig().WriteString(settings + u"Verzeichnis\\Local"_s, editions.Path(u"private"_s));
    editions.Add(u"2028"_s);
    // The configuration copied into 2028 names that folder for the local tables. Entering z must
    // not create Entries, for then the private notes would travel on with the medium.
    editions.Open(u"2028"_s, Editions::Enter(u"z"_s));
    EXPECT_FALSE(QFile::exists(editions.Native(u"2028/Entries"_s)));
}

// Wearing parts are ordered again and again.
TEST(H2Backend, TakesTheSameBasketAlongEachTime)
{
    Editions editions;
    editions.Add(u"pumps"_s);
    ScriptedUser user;
    const QString baskets = u"BESTELL"_s;
    // The same row is entered, found and deleted three times. A count of 1 in each round shows
    // that the earlier deletion does not hide the new basket and that no old one returns.
    for (int order = 0; order < 3; ++order) {
        {
            const ReadOnlyFolder protection(editions.Native());
            if (!protection)
                GTEST_SKIP() << "mounting is not allowed here";
            editions.Open(u"pumps"_s, [&](TVakDbsExe &reader) {
                reader.InsertRecord(baskets, {{u"B_USER"_s, u"me"_s}, {u"B_PARTNO"_s, u"1"_s}}, nullptr);
            });
        }
        editions.Open(u"pumps"_s, [&](TVakDbsExe &person) {
            EXPECT_EQ(person.GetTableRecordCount(baskets), 1);
            // Deleted where the medium can be written, though it was entered while that was not
            // possible.
            person.DeleteRecords(baskets, {u"B_USER"_s}, {u"me"_s}); // it is sent
        });
    }
}

// A full disk keeps nobody from looking at a medium, and the next time he can enter something.
TEST(H2Backend, ShowsAFixedMediumWithoutRoomForTheUser)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    TVakConfig &config = catalogue.config;
    config.WriteBool(u"VIEWER\\CD-Start"_s, true); // a medium
    config.SetFileForKey(u"USER"_s, config.MakeUserCfg(config.GetMainConfigFile()), true);
    database.SetConnected(false);
    const ReadOnlyFolder medium(catalogue.folder.Native());
    const QString own = PathMap::ToNative(config.GetCatalogUserDirectory());
    const QDir places(own + "/Private"_L1);
    QDir(places).removeRecursively(); // those of another test
    if (!medium)
        GTEST_SKIP() << "mounting is not allowed here";
    const auto enter = [&] { database.InsertRecord(notes, {{u"N_KVARI"_s, u"1"_s}}, nullptr); };
    {
        // Mounted over the user's own directory and filled at once, so that his database cannot be
        // made. The medium must open all the same.
        const SmallDisk disk(own, 64);
        disk.Fill();
        database.SetConnected(true);
        EXPECT_EQ(database.GetTableRecordCount(notes), 0);
        // Entering fails with a message, and the note must not appear to be there afterwards.
        EXPECT_NE(ErrorText(enter), QString());
        EXPECT_EQ(database.GetTableRecordCount(notes), 0);
        database.SetConnected(false);
        // An unfinished database left here would be in the way at the next start, so the whole
        // directory is searched.
        EXPECT_FALSE(QDirIterator(own, {u"*.db"_s}, QDir::Files, QDirIterator::Subdirectories).hasNext());
    }
    // The small disk is unmounted by now and the directory has room again.
    database.SetConnected(true);
    enter();
    EXPECT_EQ(database.GetTableRecordCount(notes), 1);
    database.SetConnected(false);

    // Nothing is made anew before the user has said so.
    const QString file = places.filePath(u"TSLocal"_s);
    QFile damaged(file + ".mv.db"_L1);
    // ReadWrite keeps the rest of the file. Overwritten are the first two blocks of 4096 bytes,
    // where H2 keeps both copies of its file header, so there is no older state to go back to.
    ASSERT_TRUE(damaged.open(QIODevice::ReadWrite) && damaged.write(QByteArray(8192, 'x')) > 0);
    damaged.close();
    ScriptedUser user;
    // After a no the medium is shown without notes, entering fails and the damaged file stays
    // where it is. After a yes the damaged file is kept under the name with _1, and a new database
    // takes the note.
    for (const TMsgDlgBtn answer : {mbNo, mbYes}) {
        user.Expect(u"neue Datei"_s, answer);
        database.SetConnected(true);
        EXPECT_EQ(database.GetTableRecordCount(notes), 0);
        EXPECT_EQ(ErrorText(enter).isEmpty(), answer == mbYes);
        database.SetConnected(false);
        EXPECT_EQ(QFile::exists(file + "_1.mv.db"_L1), answer == mbYes);
    }
}
