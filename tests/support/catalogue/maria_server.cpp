/*
 * Runs a real MariaDB server for the tests that need one. The first call of Get() installs a data
 * folder, starts the server on a free port and creates the user of the tests; later calls share
 * that server. UseNewDatabase then gives each caller an empty database of its own and points the
 * configuration at it. Kill() and Start() may be called in turn to try a crash, since folder and
 * port stay the same.
 */
#include "support/catalogue/maria_server.h"

#include "config/program_settings.h"
#include "dbbackends/database_settings.h"
#include "dbbackends/jdbc.h"
#include "support/java_test.h"

#include <arpa/inet.h>
#include <csignal>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <unistd.h>

namespace
{
// Does not wait for the disk: these data end with the tests, and making a table takes a tenth of the time.
QProcessEnvironment QuickEnvironment()
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(u"LD_PRELOAD"_s, u"libeatmydata.so"_s);
    return environment;
}

// The server refuses to run as root unless it is told to.
QStringList Arguments(const QStringList &arguments)
{
    // The server programs accept --no-defaults only as the first argument; it keeps the settings
    // of the computer out of the tests.
    return QStringList(u"--no-defaults"_s) + (getuid() == 0 ? QStringList(u"--user=root"_s) : QStringList()) +
           arguments;
}

int FindFreePort()
{
    // The port stays 0, which lets the system pick a free one on bind. getsockname then writes the
    // picked port into the same structure, in network byte order.
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof(address);
    const int socket = ::socket(AF_INET, SOCK_STREAM, 0);
    if (bind(socket, reinterpret_cast<sockaddr *>(&address), size) != 0 ||
        getsockname(socket, reinterpret_cast<sockaddr *>(&address), &size) != 0)
        throw CVException(u"There is no free port"_s);
    close(socket);
    return ntohs(address.sin_port);
}

// The installer starts a server for it, which fails now and then on a busy computer.
void InstallDatabase(const QString &folder)
{
    constexpr int attempts = 3;
    constexpr int limitMs = 120'000;
    // The loop ends by success or by the exception of the third attempt, so it waits at most three
    // times two minutes.
    for (int attempt = 1;; ++attempt) {
        QProcess install;
        install.setProcessEnvironment(QuickEnvironment());
        install.start(
            u"mariadb-install-db"_s,
            Arguments({u"--datadir="_s + folder, u"--auth-root-authentication-method=normal"_s, u"--skip-test-db"_s,
                       u"--force"_s})); // also on computers that cannot look up their own name
        if (install.waitForFinished(limitMs) && install.exitCode() == 0)
            return;
        if (attempt == attempts)
            throw CVException(u"mariadb-install-db: "_s + QString::fromUtf8(install.readAll()));
        install.kill();
        // The installer has to be gone before its folder is removed, or it could still write
        // there. The next attempt needs an empty place.
        install.waitForFinished();
        QDir(folder).removeRecursively();
    }
}

TJDBCConnection Administrate(int port)
{
    // The root user has no password because the installer was told to use the normal method.
    return {u"jdbc:mariadb://127.0.0.1:%1/"_s.arg(port), u"root"_s, {}};
}
} // namespace

MariaServer &MariaServer::Get()
{
    static MariaServer server;
    return server;
}

// The order matters: the data folder must exist before the server starts, and Start() returns only
// when the server takes connections, which the session below needs.
MariaServer::MariaServer()
{
    StartJava();
    InstallDatabase(m_folder.filePath(u"data"_s));
    m_process.setProcessEnvironment(QuickEnvironment());
    m_process.setProcessChannelMode(QProcess::MergedChannels);
    m_process.setStandardOutputFile(m_folder.filePath(u"log"_s));
    // The system kills the server when the test program dies, even if no destructor runs.
    m_process.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
    m_port = FindFreePort();
    Start();
    auto session = Administrate(m_port);
    // The password holds a quote, so it is passed as a parameter and not put into the text.
    session.Update(u"create user 'katalog' identified by ?"_s, std::vector{QStringList(password)});
    session.Execute(u"grant all on *.* to 'katalog'"_s);
}

void MariaServer::Start()
{
    // "||" joins texts, as in H2, so that tests of other folders run on it.
    m_process.start(u"/usr/sbin/mariadbd"_s, Arguments({u"--datadir="_s + m_folder.filePath(u"data"_s),
                                                        u"--socket=socket"_s, u"--port="_s + QString::number(m_port),
                                                        u"--bind-address=127.0.0.1"_s, u"--innodb-flush-method=fsync"_s,
                                                        u"--skip-name-resolve"_s, u"--innodb-buffer-pool-size=64M"_s,
                                                        u"--sql-mode=PIPES_AS_CONCAT,STRICT_TRANS_TABLES"_s}));
    QByteArray log;
    // Starting the process empties the log, so after Kill() the line of the former run cannot end
    // this loop. The wait of 20 ms is also the pause between two looks; if it succeeds, the server
    // has ended by itself.
    while (!log.contains("ready for connections")) {
        if (m_process.waitForFinished(20))
            throw CVException(u"mariadbd: "_s + QString::fromUtf8(log));
        QFile file(m_folder.filePath(u"log"_s));
        if (file.open(QIODevice::ReadOnly))
            log = file.readAll();
    }
}

void MariaServer::Kill()
{
    m_process.kill();
    // Port and data files are free only after the process has ended. The destructor relies on this
    // too, as the folder is removed after it.
    m_process.waitForFinished();
}

QString MariaServer::UseNewDatabase(TVakConfig &config)
{
    // The counter never goes back, so the names katalog1, katalog2 and so on are not repeated
    // within a run.
    const QString name = u"katalog%1"_s.arg(++m_databases);
    Administrate(m_port).Execute(u"create database "_s + name);
    config.Write(Settings::databaseType, u"MySQLNative"_s);
    config.Write(Settings::mySqlHost, u"127.0.0.1"_s);
    config.Write(Settings::mySqlPort, m_port);
    config.Write(Settings::mySqlDatabase, name);
    config.Write(Settings::mySqlTransactions, true);
    return name;
}
