/*
 * Checks how several programs, or several objects of one program, share the files of a catalogue's
 * databases: committed rows outlast a kill, unfinished transactions are undone, and a set of files
 * is exchanged as a whole. The tests of the suite OtherProgram are the bodies of child processes
 * and loop until they are killed. The class OtherProgram starts them from this same executable and
 * tells them folder and name through environment variables. Their parent tests disconnect their
 * own database while the children work and connect again to look at the result. The later tests
 * work with two database objects, with bare lock objects on temporary folders, or with an H2
 * server run as a child process.
 */
#include "support/catalogue/test_catalogue.h"

#include "base/file_system.h"
#include "base/java_bridge.h"
#include "base/shared_file.h"
#include "dbbackends/database_settings.h"
#include "dbbackends/h2_locks.h"
#include "dbbackends/jdbc.h"
#include "support/java_test.h"
#include "support/read_only_folder.h"
#include "support/scripted_user.h"

#include <QProcess>
#include <QRandomGenerator>
#include <QTest>
#include <QTimer>

// Several programs work on the same database files.

namespace
{
const char *const folderVariable = "TEST_CATALOGUE_FOLDER";
const char *const nameVariable = "TEST_WRITER_NAME";

// Another program that works on the catalogue: this test program, running only the test of this name.
class OtherProgram : public QProcess
{
public:
    // The child runs as soon as the object exists. Its error output goes straight to that of the
    // parent, while its standard output stays readable for Saved().
    OtherProgram(const TestCatalogue &catalogue, const QString &test, const QString &name)
    {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(QString::fromLatin1(folderVariable), catalogue.folder.Native());
        environment.insert(QString::fromLatin1(nameVariable), name);
        setProcessEnvironment(environment);
        setProcessChannelMode(ForwardedErrorChannel);
        // Both arguments are needed: gtest skips tests whose name begins with DISABLED_ unless
        // told otherwise, and the filter keeps the child from running the test that started it.
        // For "WritesWithoutEnd" the filter is OtherProgram.DISABLED_WritesWithoutEnd.
        start(QCoreApplication::applicationFilePath(),
              {u"--gtest_also_run_disabled_tests"_s, u"--gtest_filter=OtherProgram.DISABLED_"_s + test});
    }
    // The child does not end by itself. Waiting after the kill means that it is gone when the
    // scope ends, so a test may then examine the files it left behind.
    ~OtherProgram() override
    {
        kill();
        waitForFinished();
    }
    // The numbers in its lines "saved N".
    QList<int> Saved()
    {
        // The output is collected over all calls, so each call returns every number since the
        // start and not just the new ones.
        m_output += readAllStandardOutput();
        QList<int> numbers;
        // Only whole lines count. From "saved 1\nsaved 1", cut off before the rest of "saved 12"
        // arrives, this takes one number and not two. Without a line end lastIndexOf gives -1,
        // left(0) is empty and so is the list.
        for (const QByteArray &line : m_output.left(m_output.lastIndexOf('\n') + 1).split('\n')) {
            if (line.startsWith("saved "))
                numbers << line.mid(6).toInt();
        }
        return numbers;
    }

private:
    QByteArray m_output;
};

// The config stands before the database because the database is given its address: members are
// destroyed in reverse order, so the config outlives it.
struct OpenCatalogue {
    explicit OpenCatalogue(const QString &folder)
    {
        StartJava();
        config.SetMainConfigFile(PathMap::FromNative(folder) + u"\\project.cvk"_s, true);
        database.SetConfig(&config);
        database.SetConnected(true);
    }
    TVakConfigExe config;
    TVakDbsExe database;
};

const QByteArray picture(200'000, 'p');

// What a program saves again and again: in one transaction a row for each of these, the last with a blob.
struct SavedTable {
    QString table;
    QString name;
    QString number;
};
// The children insert in this order, except that B swaps the first two. POOL has to stay last, as
// the blob goes into the row just inserted there.
const SavedTable savedTables[] = {{u"MAT"_s, u"M_VER"_s, u"M_MATNR"_s},
                                  {u"NOTIZ"_s, u"N_SPRACH"_s, u"N_KVARI"_s}, // in the user's database
                                  {u"POOL"_s, u"P_VER"_s, u"P_IMAGES"_s}};

int CountSaved(TVakDbsExe &database, const SavedTable &table, const QString &name)
{
    TVakRecords records;
    return database.GetRecords(records, table.table, {table.name}, {name});
}
} // namespace

TEST(OtherProgram, DISABLED_SavesAgainAndAgain)
{
    OpenCatalogue catalogue(qEnvironmentVariable(folderVariable));
    TVakDbsExe &database = catalogue.database;
    const QString name = qEnvironmentVariable(nameVariable);
    std::vector<SavedTable> tables(std::begin(savedTables), std::end(savedTables));
    // B begins with NOTIZ and the others with MAT, so the programs reach for the two databases in
    // opposite order. Should they block one another for good, the parent waits in vain for three
    // saves from each.
    if (name == u"B"_s) // the user's tables first
        std::swap(tables[0], tables[1]);
    TFastMemoryStream stream;
    stream.write(picture);
    // Numbers go on where an earlier round stopped: with rows 0 to 4 in MAT the count is 5, which
    // is the next free number. This also covers a row that was committed but not reported before
    // the kill. The count uses savedTables[0], which is MAT for B as well.
    for (int i = CountSaved(database, savedTables[0], name);; ++i) {
        const QString number = QString::number(i);
        DbTransaction transaction(database);
        for (const SavedTable &table : tables)
            database.InsertRecord(table.table, {{table.name, name}, {table.number, number}}, nullptr);
        database.WriteBlobFromStream(u"POOL"_s, {u"P_VER"_s, u"P_IMAGES"_s}, {name, number}, u"P_DATA"_s, stream,
                                     nullptr);
        transaction.Commit();
        // This must follow the commit, because the parent takes each reported number as a promise
        // that the rows are there. Without the flush the line could stay in the buffer of the pipe
        // and be lost with the kill.
        printf("saved %d\n", i);
        fflush(stdout);
    }
}

TEST(SharedDatabase, NothingSavedIsLostWhenProgramsAreKilled)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    // Kept over all rounds, so that rows from earlier rounds are looked up again after later
    // kills.
    std::map<QString, QList<int>> saved;
    // An unset or unreadable variable gives 0, which makes one round.
    const int rounds = std::max(1, qEnvironmentVariableIntValue("TEST_KILL_ROUNDS"));
    for (int round = 0; round < rounds; ++round) {
        database.SetConnected(false);
        std::map<QString, OtherProgram> programs;
        // The programs are built in place, since a QProcess can be neither copied nor moved.
        for (const QString &name : {u"A"_s, u"B"_s, u"C"_s})
            programs.try_emplace(name, catalogue, u"SavesAgainAndAgain"_s, name);
        // None keeps the others from saving.
        ASSERT_TRUE(QTest::qWaitFor(
            [&] { return std::ranges::all_of(programs, [](auto &item) { return item.second.Saved().size() >= 3; }); },
            60000));
        // The random pauses of up to 199 ms let the kills hit different points of a save. They add
        // up, so the later programs go on working beside files that a killed one has just left.
        for (auto &[name, program] : programs) {
            QTest::qWait(QRandomGenerator::global()->bounded(200));
            program.kill();
        }
        // Only a finished program has delivered all its output, so Saved() is read after the wait.
        // A number that arrives this late was committed too and has to be checked.
        for (auto &[name, program] : programs) {
            program.waitForFinished();
            saved[name] += program.Saved();
        }
        database.SetConnected(true);
        for (const auto &[name, numbers] : saved) {
            for (const SavedTable &table : savedTables) {
                // Only reported numbers are required. A row committed just before the kill but not
                // yet reported may exist as well and is no error.
                for (int number : numbers)
                    EXPECT_TRUE(
                        database.RecordExists(table.table, {table.name, table.number}, {name, QString::number(number)}))
                        << qPrintable(table.table + name) << number;
            }
            // The newest reported blob is the one written closest to the kill. The list has a last
            // element because the wait above demanded at least three numbers from each program.
            TFastMemoryStream stream;
            database.ReadBlob(u"POOL"_s, {u"P_VER"_s, u"P_IMAGES"_s}, {name, QString::number(numbers.last())},
                              u"P_DATA"_s, stream);
            EXPECT_EQ(stream.Data(), picture);
        }
    }
}

TEST(OtherProgram, DISABLED_WritesWithoutEnd)
{
    OpenCatalogue catalogue(qEnvironmentVariable(folderVariable));
    TVakRecords records;
    // This transaction is not committed anywhere, so nothing written below may remain once the
    // process is killed.
    catalogue.database.StartTransaction();
    for (int i = 0;; i += 1000) {
        records.Clear();
        for (int row = i; row < i + 1000; ++row)
            records.Add({{u"M_MATNR"_s, QString::number(row)}, {u"M_BESTNR"_s, u"unfinished"_s}});
        catalogue.database.InsertRecords(u"MAT"_s, records, nullptr);
        // The same records serve the second table: each is replaced by one that holds its own
        // number under N_KVARI. The old value is read before the assignment overwrites it. Writing
        // to both tables leaves both database files with something unfinished.
        for (TVakRecord &record : records)
            record = {{u"N_KVARI"_s, record.Value(u"M_MATNR"_s)}};
        catalogue.database.InsertRecords(u"NOTIZ"_s, records, nullptr);
    }
}

TEST(SharedDatabase, UndoesWhatAKilledProgramLeftUnfinished)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    const QString password = u"secret"_s;
    // The password is set and the database created while disconnected, so that the connection
    // below already works with the protected file.
    database.SetConnected(false);
    catalogue.config.WriteEncryptedString(u"DATABASE\\H2Database\\Password"_s, password);
    ASSERT_TRUE(database.CreateDatabase(true));
    database.SetConnected(true);
    database.InsertRecord(u"MAT"_s, {{u"M_MATNR"_s, u"finished"_s}}, nullptr);
    database.InsertRecord(u"NOTIZ"_s, {{u"N_KVARI"_s, u"finished"_s}}, nullptr);
    database.SetConnected(false);
    const std::pair<QString, QString> files[] = {{u"Data/TSData.mv.db"_s, password}, {u"Data/TSLocal.mv.db"_s, {}}};
    {
        OtherProgram writer(catalogue, u"WritesWithoutEnd"_s, {});
        // H2 keeps what is not committed in memory until it is too much.
        constexpr qint64 tooMuch = 1 << 20;
        // Both files must grow beyond 1 << 20 = 1,048,576 bytes, or the kill might leave a file
        // without uncommitted data and the test would prove nothing. A new QFileInfo each time
        // avoids a remembered size, and a file that does not exist yet counts as 0.
        ASSERT_TRUE(QTest::qWaitFor(
            [&] {
                return std::ranges::all_of(files, [&](const auto &file) {
                    return QFileInfo(catalogue.folder.Native(file.first)).size() > tooMuch;
                });
            },
            60000));
    }
    // The writer was killed at the end of its block. The state is read before anything connects,
    // because connecting is what undoes the transaction.
    for (const auto &[file, filePassword] : files)
        EXPECT_EQ(FindH2FileState(catalogue.folder.Path(file), filePassword), H2FileState::InTransaction)
            << qPrintable(file);
    // Undoing needs to write, so connecting has to fail with a message that tells the user what to
    // do. The check is left out if the folder could not be made read-only.
    if (const ReadOnlyFolder data(catalogue.folder.Native(u"Data"_s)); data) {
        try {
            database.SetConnected(true);
            ADD_FAILURE() << "It was undone where nothing can be written";
        } catch (const CVException &e) {
            EXPECT_TRUE(e.Message().contains(u"muss den Katalog einmal öffnen"_s)) << e.what();
        }
    }
    database.SetConnected(true);
    // Just the row "finished", committed before the writer began, is left in each table.
    EXPECT_EQ(database.GetTableRecordCount(u"MAT"_s), 1);
    EXPECT_EQ(database.GetTableRecordCount(u"NOTIZ"_s), 1);
}

TEST(SharedDatabase, ObjectsOfOneProgramGiveWay)
{
    TestCatalogue catalogue;
    OpenCatalogue other(catalogue.folder.Native());
    TVakDbsExe &first = catalogue.database;
    TVakDbsExe &second = other.database;
    EXPECT_TRUE(first.IsTheSameDatabase(second));
    // Both objects stay connected, so each has to let the other write and then see its rows. MAT
    // holds 1 and 2 rows in the first pass, 3 and 4 in the second.
    for (int i = 0; i < 2; ++i) {
        first.InsertRecord(u"MAT"_s, {{u"M_MATNR"_s, u"first"_s + QString::number(i)}}, nullptr);
        EXPECT_EQ(second.GetTableRecordCount(u"MAT"_s), 2 * i + 1);
        second.InsertRecord(u"MAT"_s, {{u"M_MATNR"_s, u"second"_s + QString::number(i)}}, nullptr);
        EXPECT_EQ(first.GetTableRecordCount(u"MAT"_s), 2 * i + 2);
    }
}

// As when a medium is made anew in its folder.
TEST(SharedDatabase, NobodyBeginsADatabaseInPlaceOfOneThatIsTakenAwayWhileHeWaits)
{
    TestCatalogue catalogue;
    const QString data = catalogue.config.Read(Settings::h2DataFolder);
    // Holding this lock makes the insert below wait.
    auto writer = FileLock::TryLock(data + u"\\TSData.waitforwrite"_s, FileLock::Exclusive);
    ASSERT_TRUE(writer);
    // The timer can fire only while the insert waits and handles events, as both run in this
    // thread. The folder is renamed before the lock is released, otherwise the insert could still
    // go on in the old place.
    QTimer::singleShot(0, [&] {
        EXPECT_TRUE(UniRenameFile(data, data + u".alt"_s));
        writer.reset();
    });
    EXPECT_THROW(catalogue.database.InsertRecord(u"MAT"_s, {{u"M_MATNR"_s, u"1"_s}}, nullptr), CVException);
    // The timer resets the lock, so an empty one proves that the insert really waited. The next
    // check shows that no new folder was begun under the old name.
    EXPECT_FALSE(writer);
    EXPECT_FALSE(UniDirectoryExists(data));
}

TEST(SharedDatabase, WritersGoOnWithACopyWhenReadersStay)
{
    const StoredTempDir folder;
    const QString database = u"TSLocal.mv.db"_s;
    const QString copy = u"TSLocal.1.tmp"_s;
    folder.Write(database, "old");
    // Explicit modes, independent of the umask, to be compared with those of the working copy
    // below.
    ASSERT_EQ(chmod(qPrintable(folder.Native()), 0770), 0);
    ASSERT_EQ(chmod(qPrintable(folder.Native(database)), 0660), 0);
    const auto makeLock = [&] { return std::make_unique<TH2LockObject>(folder.Path(), u"TSLocal"_s, false, true); };
    const StoredTempDir other; // whose file an administrator has linked to this disk
    ASSERT_TRUE(QFile::link(folder.Native(database), other.Native(database)));
    // A colleague has replaced it there.
    ASSERT_TRUE(geteuid() != 0 || chown(qPrintable(folder.Native(database)), 65534, gid_t(-1)) == 0);
    // The reader comes in through the linked file, yet has to share locks and working copy with
    // those who use the real folder.
    const auto reader = std::make_unique<TH2LockObject>(other.Path(), u"TSLocal"_s, false, true);
    const auto writer = makeLock();
    reader->LockForRead();
    makeLock()->LockForRead(); // beside the other
    // With no time to wait for the readers, the writer turns to a copy at once while the reader
    // keeps its lock.
    writer->CopyAfterMs = 0;
    writer->LockForWrite();
    EXPECT_EQ(writer->GetActiveDir(), folder.Path(copy));
    EXPECT_EQ(folder.Read(copy + u'/' + database), "old");
    EXPECT_EQ(folder.Mode(copy), 0770u) << "the other users must go on with it";
    EXPECT_EQ(folder.Mode(copy + u'/' + database), 0660u);
    folder.Write(copy + u'/' + database, "new");
    writer->Release();

    // All others follow, and whoever finds himself alone tidies up.
    EXPECT_TRUE(reader->MustRelease());
    // The reader still holds the old files, so tidying up must leave them alone. Only after it has
    // moved to the copy and released that too does the second Cleanup() bring "new" back and
    // remove the copy.
    writer->Cleanup();
    EXPECT_EQ(folder.Read(database), "old");
    reader->LockForRead();
    EXPECT_EQ(reader->GetActiveDir(), folder.Path(copy));
    reader->Release();
    writer->Cleanup();
    EXPECT_EQ(folder.Read(database), "new");
    EXPECT_FALSE(QFile::exists(folder.Native(copy)));
    reader->LockForRead();
    EXPECT_EQ(reader->GetActiveDir(), folder.Path());
}

// Whatever ends the program: the old files count or the new ones.
TEST(SharedDatabase, AllFilesAreExchangedInOneStep)
{
    const StoredTempDir folder;
    const QString file = u"TSData.mv.db"_s;
    folder.Write(file, "old");
    // The new set has no such part. A complete exchange must therefore remove it, or an old part
    // would stand beside a new main file.
    folder.Write(file + u".1.part"_s, "old");
    TH2LockObject writer(folder.Path(), u"TSData"_s, false, false);
    TH2LockObject reader(folder.Path(), u"TSData"_s, false, false);
    const auto contentFor = [&](TH2LockObject &lock) {
        lock.LockForRead();
        const QByteArray content = OpenFileForReading(lock.GetActiveDir() + u'\\' + file)->readAll();
        lock.Release();
        return content;
    };
    // The incomplete exchange comes first, since it must leave the old files in place for the
    // complete one.
    for (const bool isComplete : {false, true}) {
        ASSERT_TRUE(writer.TryLockForWrite());
        // The callback fills a folder of its own and tells whether the set is complete. With false
        // the exchange is dropped and the old files go on counting.
        EXPECT_EQ(writer.ReplaceFiles([&](const QString &target) {
            WriteStringToFile(target + u'\\' + file, "new"_ba);
            return isComplete;
        }),
                  isComplete);
        writer.Release(); // here a program can end
        // The reader looks before anybody has tidied up, so it must find the valid files through
        // GetActiveDir() alone. Cleanup() then brings them to their usual place, which must not
        // change what counts.
        EXPECT_EQ(contentFor(reader), isComplete ? "new"_ba : "old"_ba);
        reader.Cleanup();
        EXPECT_EQ(folder.Read(file), isComplete ? "new"_ba : "old"_ba);
        EXPECT_EQ(QFile::exists(folder.Native(file + u".1.part"_s)), !isComplete);
        EXPECT_EQ(QDir(folder.Native()).entryList({u"*.tmp"_s}), QStringList());
    }
}

// A stranger's catalogue can bring a working copy, and links.
TEST(SharedDatabase, NoLinkLeadsAWorkingCopyElsewhere)
{
    const StoredTempDir folder;
    const QString database = u"Data/TSLocal.mv.db"_s, copy = u"Data/TSLocal.1.tmp/TSLocal.mv.db"_s;
    folder.Write(u"private.part"_s, "private");
    // Puts an old database in place, names TSLocal.1.tmp as its working copy and lets Cleanup()
    // take that copy over. Each case below prepares the copy first.
    const auto tidyUp = [&] {
        folder.Write(database, "old");
        folder.Write(u"Data/TSLocal.tempdbs"_s, "[Database]\r\nActTemp=TSLocal.1.tmp\r\n");
        TH2LockObject(folder.Path(u"Data"_s), u"TSLocal"_s, false, true).Cleanup();
    };
    const auto link = [&](const QString &target, const QString &name) {
        ASSERT_TRUE(QFile::link(folder.Native(target), folder.Native(name)));
    };
    // The place where a part is to go is already a link. It has to be replaced by the part;
    // writing through it would overwrite private.part.
    folder.Write(copy, "new");
    folder.Write(copy + u".1.part"_s, "stranger");
    link(u"private.part"_s, database + u".1.part"_s);
    tidyUp();
    EXPECT_EQ(folder.Read(u"private.part"_s), "private");
    EXPECT_EQ(folder.Read(database + u".1.part"_s), "stranger");

    // Here a part of the copy is itself a link. Taking it over would bring the private content
    // into the catalogue, so Cleanup() must throw and leave no such part in Data.
    folder.Write(copy, "new");
    link(u"private.part"_s, copy + u".2.part"_s);
    EXPECT_THROW(tidyUp(), EFOpenError);
    EXPECT_FALSE(QFile::exists(folder.Native(database + u".2.part"_s)));

    // Now the whole working copy is a link to another folder. The real one must go first to free
    // the name. The link is not followed, so the database stays "old" and does not become
    // "private".
    QDir(folder.Native(u"Data/TSLocal.1.tmp"_s)).removeRecursively();
    folder.Write(u"own/TSLocal.mv.db"_s, "private");
    link(u"own"_s, u"Data/TSLocal.1.tmp"_s);
    tidyUp();
    EXPECT_EQ(folder.Read(database), "old");
}

TEST(SharedDatabase, LiesOnAServer)
{
    StartJava();
    const StoredTempDir folder;
    QProcess server;
    // Starts the server and returns its port, cut from the first line of output between the last
    // colon and the next space. -ifNotExists is needed because H2 otherwise refuses to create a
    // database for a remote client.
    const auto start = [&](const QString &port) {
        server.start(u"java"_s,
                     {u"-XX:-UsePerfData"_s, u"-Dh2.bindAddress=localhost"_s, u"-Duser.home="_s + folder.Native(),
                      u"-cp"_s, u"/usr/share/java/h2.jar"_s, u"org.h2.tools.Server"_s, u"-tcp"_s, u"-tcpSSL"_s,
                      u"-tcpPort"_s, port, u"-baseDir"_s, folder.Native(), u"-ifNotExists"_s});
        server.waitForReadyRead(-1);
        const QByteArray place = server.readLine(); // "... ssl://localhost:1234 (..."
        return QString::fromLatin1(place.mid(place.lastIndexOf(':') + 1).split(' ')[0]);
    };
    const auto stop = qScopeGuard([&] {
        server.kill();
        server.waitForFinished();
    });
    // Port 0 lets the system choose a free one, so the real number has to be read from the output.
    const QString port = start(u"0"_s);
    const ExpectedJavaErrors expected;

    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"project.cvk"_s), true);
    const QString section = u"DATABASE\\H2Database\\"_s;
    config.WriteBool(section + u"ServerMode"_s, true);
    config.WriteString(section + u"Server"_s, u"localhost"_s);
    config.WriteInteger(section + u"Port"_s, port.toInt());
    config.WriteString(section + u"ServerPath"_s, u"machines"_s);
    TVakDbsExe database;
    database.SetConfig(&config);
    {
        ScriptedUser user;
        // Refusing the certificate must prevent the connection. The later connections are made
        // without a scripted user.
        user.Expect(u"Zertifikat"_s, mbNo);
        EXPECT_THROW(database.SetConnected(true), CVException);
        user.Expect(u"Zertifikat"_s, mbYes); // once
        database.SetConnected(true);
    }
    for (const QString &table : {u"MAT"_s, u"NOTIZ"_s})
        database.CreateTable(*config.GetDataBaseDescription()->FindTable(table), nullptr);
    database.StartTransaction();
    database.InsertRecord(u"MAT"_s, {{u"M_MATNR"_s, u"1"_s}}, nullptr);
    database.InsertRecord(u"NOTIZ"_s, {{u"N_KVARI"_s, u"1"_s}}, nullptr);
    // The join runs inside the open transaction and has to see the uncommitted rows of both
    // tables; after the rollback neither may remain.
    const OpenQuery query(database, database.CreateAbfrageSqlString(
                                        u"select m_matnr from mat inner join notiz on m_matnr = n_kvari"_s, {}, {}));
    EXPECT_FALSE(database.IsEof(query));
    database.RollbackTransaction();
    EXPECT_EQ(database.GetTableRecordCount(u"MAT"_s), 0);
    EXPECT_TRUE(QFile::exists(folder.Native(u"machines/TSData.mv.db"_s)));

    // The server returns on the same port, because the config still names it. The next insert has
    // to find its way to the new server without another SetConnected().
    server.kill();
    server.waitForFinished();
    start(port);
    QTest::qSleep(1000); // after each use a connection counts as open for so long
    database.InsertRecord(u"MAT"_s, {{u"M_MATNR"_s, u"2"_s}}, nullptr);
    EXPECT_EQ(database.GetTableRecordCount(u"MAT"_s), 1);

    // Somebody else holds the row.
    TVakDbsExe other;
    other.SetConfig(&config);
    other.SetConnected(true);
    other.StartTransaction();
    other.UpdateRecord(u"MAT"_s, {u"M_MATNR"_s}, {u"2"_s}, {{u"M_BESTNR"_s, u"other"_s}}, nullptr);
    // The commit runs in this same thread, so it can happen only if the update below handles
    // events while it waits for the row. The row then holds "own", as that update came last.
    QTimer::singleShot(1500, [&] { other.CommitTransaction(); });
    database.UpdateRecord(u"MAT"_s, {u"M_MATNR"_s}, {u"2"_s}, {{u"M_BESTNR"_s, u"own"_s}}, nullptr);
    EXPECT_TRUE(database.RecordExists(u"MAT"_s, {u"M_BESTNR"_s}, {u"own"_s}));
}
