/*
 * Times the inserting and reading of parts-list rows with H2 in files and then with a MariaDB
 * server. For each, Measure lets the database object do its part, disconnects it and starts a Java
 * program on the same database, which reports its own two times. The results are printed side by
 * side with their ratio. If one database fails, the program ends with 1, and the server is not
 * tried after a failure with H2.
 */
#include "dbbackends/database_settings.h"
#include "support/catalogue/maria_server.h"
#include "support/catalogue/test_catalogue.h"

#include <QProcess>
#include <ctime>
#include <iostream>

// Parts-list rows through the database object against the same statements in a plain Java program.

namespace
{
constexpr int InsertedRows = 100'000;
constexpr int ReadRows = 1'000'000;

// Inserts the rows from first up to but not including last, in one transaction. Fifty rows make an
// assembly: row 123 belongs to ASSEMBLY2, with position 23 and K_LFDNR 10023. Adding 10000 keeps
// that number at five digits.
void Insert(TVakDbsExe &database, int first, int last)
{
    const QStringList names = {u"K_VARI"_s,  u"K_VER"_s,      u"K_LFDNR"_s,    u"K_SACH"_s,  u"K_SVER"_s,
                               u"K_ART"_s,   u"K_POS"_s,      u"K_EBENE"_s,    u"K_MATNR"_s, u"K_MVER"_s,
                               u"K_MENGE"_s, u"K_MENGEART"_s, u"K_BESTFLAG"_s, u"T_STAMP"_s, u"K_SEQNR"_s};
    DbTransaction transaction(database);
    TVakRecords records;
    for (int i = first; i < last; ++i) {
        const QString row = QString::number(i % 50);
        const QString number = QString::number(i);
        records.Add({names,
                     {u"ASSEMBLY"_s + QString::number(i / 50), u"00"_s, QString::number(i % 50 + 10000),
                      u"ASSEMBLY"_s + number, u"00"_s, u"0"_s, row, u"PARTS"_s, u"4711-"_s + number, u"00"_s,
                      QString::number(i % 7), u"PCS"_s, u"1"_s, u"60000000"_s, row}});
        // Sends a batch of 1,000, or what is left at the end. The records must be cleared
        // afterwards, or the next batch would insert them again.
        if (records.Count() == 1000 || i + 1 == last) {
            database.InsertRecords(u"KATALOG"_s, records, nullptr);
            records.Clear();
        }
    }
    transaction.Commit();
}

// Of this thread's processor time: what other programs do at the same time counts less. With a server waiting counts.
qint64 Milliseconds(bool isServer)
{
    // The clocks have different starting points, so a result has a meaning only as the difference
    // of two calls with the same argument.
    timespec time;
    clock_gettime(isServer ? CLOCK_MONOTONIC : CLOCK_THREAD_CPUTIME_ID, &time);
    return time.tv_sec * 1000 + time.tv_nsec / 1'000'000;
}

qint64 Read(TVakDbsExe &database)
{
    // Adding up the lengths makes use of each value, and a sum of 0 tells the caller that nothing
    // was read.
    qint64 length = 0;
    TVakRecord record;
    for (const OpenQuery query(database, database.CreateAbfrageTable(u"KATALOG"_s, {}, 0)); !database.IsEof(query);
         database.NextRecord(query)) {
        database.GetAbfrageRecord(query, record);
        for (const QString &value : record.Values())
            length += value.size();
    }
    return length;
}

bool Measure(const char *name, TestCatalogue &catalogue, const QStringList &connection)
{
    // The first element is the JDBC address, the next two are user and password, in the order the
    // Java program gets them.
    const bool isServer = !connection[0].startsWith("jdbc:h2:"_L1);
    // Rows 100,000 to 999,999 go in untimed. The timed insert adds the first 100,000, so that a
    // full million is there to be read.
    Insert(catalogue.database, InsertedRows, ReadRows); // Java is slow until it has compiled what runs often
    const qint64 start = Milliseconds(isServer);
    Insert(catalogue.database, 0, InsertedRows);
    const qint64 insertMs = Milliseconds(isServer) - start;
    const qint64 startReading = Milliseconds(isServer);
    if (Read(catalogue.database) == 0)
        return false;
    const qint64 readMs = Milliseconds(isServer) - startReading;
    // Lets go of the database before another process opens it.
    catalogue.database.SetConnected(false);

    QProcess java;
    java.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    // Given a source file, java compiles and runs it in one step.
    java.start(u"java"_s, QStringList{u"-cp"_s, u"/usr/share/java/h2.jar:/usr/share/java/mariadb-java-client.jar"_s,
                                      QStringLiteral(SOURCE_DIR "/bench/PlainJdbc.java")} +
                              connection + QStringList{QString::number(InsertedRows), QString::number(ReadRows)});
    if (!java.waitForFinished(-1) || java.exitCode() != 0)
        return false;
    // The program prints the time for inserting on the first line and that for reading on the
    // second.
    const QByteArrayList plain = java.readAll().split('\n');
    const auto print = [name](const char *what, qint64 own, const QByteArray &plain) {
        std::cout << name << ", " << what << ": " << own << " ms, plain Java " << plain.constData() << " ms, ratio "
                  << double(own) / plain.toDouble() << std::endl;
    };
    print("inserting 100,000 rows", insertMs, plain[0]);
    print("reading 1,000,000 rows", readMs, plain[1]);
    return true;
}
} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    TestCatalogue files;
    if (!Measure("H2", files,
                 {u"jdbc:h2:split:"_s + files.folder.Native(u"Data/TSData"_s) + u";WRITE_DELAY=0"_s, u"cv"_s, u"qz"_s}))
        return 1;
    // Made after H2 is done, so the server is needed only then.
    TestCatalogue server(u"MySQLNative"_s);
    // This address is for the Java program. The option lets the driver join the inserts of a batch
    // into fewer statements.
    const QString address = u"jdbc:mariadb://127.0.0.1:%1/%2?rewriteBatchedStatements=true"_s.arg(
        QString::number(MariaServer::Get().Port()), server.config.Read(Settings::mySqlDatabase));
    return Measure("MariaDB", server, {address, MariaServer::user, MariaServer::password}) ? 0 : 1;
}
