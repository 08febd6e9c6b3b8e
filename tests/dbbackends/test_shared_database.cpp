#include "support/catalogue/test_catalogue.h"

#include "base/java_bridge.h"
#include "dbbackends/h2_locks.h"
#include "support/java_test.h"

#include <QProcess>
#include <QRandomGenerator>
#include <QTest>

// Several programs work on the same database files.

namespace
{
const char *const folderVariable = "TEST_CATALOGUE_FOLDER";
const char *const nameVariable = "TEST_WRITER_NAME";

// Another program that works on the catalogue: this test program, running only the test of this name.
class OtherProgram : public QProcess
{
public:
    OtherProgram(const TestCatalogue &catalogue, const QString &test, const QString &name)
    {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(QString::fromLatin1(folderVariable), catalogue.folder.Native());
        environment.insert(QString::fromLatin1(nameVariable), name);
        setProcessEnvironment(environment);
        setProcessChannelMode(ForwardedErrorChannel);
        start(QCoreApplication::applicationFilePath(),
              {u"--gtest_also_run_disabled_tests"_s, u"--gtest_filter=OtherProgram.DISABLED_"_s + test});
    }
    ~OtherProgram() override
    {
        kill();
        waitForFinished();
    }
    // The numbers in its lines "saved N".
    QList<int> Saved()
    {
        m_output += readAllStandardOutput();
        QList<int> numbers;
        for (const QByteArray &line : m_output.left(m_output.lastIndexOf('\n') + 1).split('\n')) {
            if (line.startsWith("saved "))
                numbers << line.mid(6).toInt();
        }
        return numbers;
    }

private:
    QByteArray m_output;
};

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
    TFastMemoryStream stream;
    stream.write(picture);
    for (int i = CountSaved(database, savedTables[0], name);; ++i) {
        const QString number = QString::number(i);
        DbTransaction transaction(database);
        for (const SavedTable &table : savedTables)
            database.InsertRecord(table.table, {{table.name, name}, {table.number, number}}, nullptr);
        database.WriteBlobFromStream(u"POOL"_s, {u"P_VER"_s, u"P_IMAGES"_s}, {name, number}, u"P_DATA"_s, stream,
                                     nullptr);
        transaction.Commit();
        printf("saved %d\n", i);
        fflush(stdout);
    }
}

TEST(SharedDatabase, NothingSavedIsLostWhenProgramsAreKilled)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    std::map<QString, QList<int>> saved;
    const int rounds = std::max(2, qEnvironmentVariableIntValue("TEST_KILL_ROUNDS"));
    for (int round = 0; round < rounds; ++round) {
        database.SetConnected(false);
        {
            const QString test = u"SavesAgainAndAgain"_s;
            OtherProgram first(catalogue, test, u"A"_s);
            OtherProgram second(catalogue, test, u"B"_s);
            ASSERT_TRUE(QTest::qWaitFor([&] { return !first.Saved().isEmpty() && !second.Saved().isEmpty(); }, 60000));
            QTest::qWait(QRandomGenerator::global()->bounded(500));
            first.kill();
            QTest::qWait(QRandomGenerator::global()->bounded(100));
            second.kill();
            first.waitForFinished();
            second.waitForFinished();
            saved[u"A"_s] += first.Saved();
            saved[u"B"_s] += second.Saved();
        }
        database.SetConnected(true);
        for (const auto &[name, numbers] : saved) {
            for (const SavedTable &table : savedTables) {
                for (int number : numbers)
                    EXPECT_TRUE(
                        database.RecordExists(table.table, {table.name, table.number}, {name, QString::number(number)}))
                        << qPrintable(table.table + name) << number;
            }
            TFastMemoryStream stream;
            database.ReadBlob(u"POOL"_s, {u"P_VER"_s, u"P_IMAGES"_s}, {name, QString::number(numbers.last())},
                              u"P_DATA"_s, stream);
            EXPECT_EQ(stream.Data(), picture);
        }
    }
}

TEST(SharedDatabase, ObjectsOfOneProgramGiveWay)
{
    TestCatalogue catalogue;
    OpenCatalogue other(catalogue.folder.Native());
    TVakDbsExe &first = catalogue.database;
    TVakDbsExe &second = other.database;
    EXPECT_TRUE(first.IsTheSameDatabase(second));
    for (int i = 0; i < 2; ++i) {
        first.InsertRecord(u"MAT"_s, {{u"M_MATNR"_s, u"first"_s + QString::number(i)}}, nullptr);
        EXPECT_EQ(second.GetTableRecordCount(u"MAT"_s), 2 * i + 1);
        second.InsertRecord(u"MAT"_s, {{u"M_MATNR"_s, u"second"_s + QString::number(i)}}, nullptr);
        EXPECT_EQ(first.GetTableRecordCount(u"MAT"_s), 2 * i + 2);
    }
}

TEST(SharedDatabase, WritersGoOnWithACopyWhenReadersStay)
{
    const StoredTempDir folder;
    const QString database = u"TSLocal.mv.db"_s;
    const QString copy = u"TSLocal.1.tmp"_s;
    folder.Write(database, "old");
    const auto makeLock = [&] { return std::make_unique<TH2LockObject>(folder.Path(), u"TSLocal"_s, false, true); };
    const auto reader = makeLock();
    const auto writer = makeLock();
    reader->LockForRead();
    makeLock()->LockForRead(); // beside the other
    writer->CopyAfterMs = 0;
    writer->LockForWrite();
    EXPECT_EQ(writer->GetActiveDir(), folder.Path(copy));
    EXPECT_EQ(folder.Read(copy + u'/' + database), "old");
    folder.Write(copy + u'/' + database, "new");
    writer->Release();

    // All others follow, and whoever finds himself alone tidies up.
    EXPECT_TRUE(reader->MustRelease());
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

TEST(SharedDatabase, LiesOnAServer)
{
    StartJava();
    const StoredTempDir folder;
    const QString keys = folder.Native(u".h2.keystore"_s); // made by the server
    const QString trust = u"javax.net.ssl.trustStore"_s;
    QProcess server;
    server.start(u"java"_s, {u"-Duser.home="_s + folder.Native(), u"-D"_s + trust + u'=' + keys,
                             u"-D"_s + trust + u"Password=h2pass"_s, u"-cp"_s, u"/usr/share/java/h2.jar"_s,
                             u"org.h2.tools.Server"_s, u"-tcp"_s, u"-tcpSSL"_s, u"-tcpPort"_s, u"0"_s, u"-baseDir"_s,
                             folder.Native(), u"-ifNotExists"_s});
    const auto stop = qScopeGuard([&] {
        server.kill();
        server.waitForFinished();
    });
    ASSERT_TRUE(server.waitForReadyRead());
    const QByteArray place = server.readLine(); // "... ssl://localhost:1234 (..."
    SetJavaSystemProperty(trust, keys);
    SetJavaSystemProperty(trust + u"Password"_s, u"h2pass"_s);

    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"project.cvk"_s), true);
    const QString section = u"DATABASE\\H2Database\\"_s;
    config.WriteBool(section + u"ServerMode"_s, true);
    config.WriteString(section + u"Server"_s, u"localhost"_s);
    config.WriteInteger(section + u"Port"_s, place.mid(place.lastIndexOf(':') + 1).split(' ')[0].toInt());
    config.WriteString(section + u"ServerPath"_s, u"machines"_s);
    TVakDbsExe database;
    database.SetConfig(&config);
    database.SetConnected(true);
    for (const QString &table : {u"MAT"_s, u"NOTIZ"_s})
        database.CreateTable(*config.GetDataBaseDescription()->FindTable(table), nullptr);
    database.StartTransaction();
    database.InsertRecord(u"MAT"_s, {{u"M_MATNR"_s, u"1"_s}}, nullptr);
    database.InsertRecord(u"NOTIZ"_s, {{u"N_KVARI"_s, u"1"_s}}, nullptr);
    const OpenQuery query(database, database.CreateAbfrageSqlString(
                                        u"select m_matnr from mat inner join notiz on m_matnr = n_kvari"_s, {}, {}));
    EXPECT_FALSE(database.IsEof(query));
    database.RollbackTransaction();
    EXPECT_EQ(database.GetTableRecordCount(u"MAT"_s), 0);
    EXPECT_TRUE(QFile::exists(folder.Native(u"machines/TSData.mv.db"_s)));
}
