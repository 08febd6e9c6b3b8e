/*
 * Runs a small web server with CONNECT tunnels and a small FTP server on free local ports, both
 * driven by Qt signals in the thread of the test. A web connection gathers bytes until head and
 * body are complete, records the request, runs the test's hook and then either answers once and
 * closes or becomes a tunnel. An FTP connection keeps a session from command to command: EPSV or
 * EPRT must come before STOR or RETR, which take their data connection from it. Tests fill and
 * read the public maps and lists directly.
 */
#include "support/test_servers.h"

#include "support/run_tool.h"

#include <QSslKey>
#include <QSslServer>
#include <QTcpSocket>

namespace
{
QSslConfiguration NewCertificate(const QString &folder)
{
    const QString key = folder + "/key.pem"_L1;
    const QString certificate = folder + "/certificate.pem"_L1;
    RunTool(u"openssl"_s,
            {u"req"_s, u"-x509"_s, u"-newkey"_s, u"ec"_s, u"-pkeyopt"_s, u"ec_paramgen_curve:P-256"_s, u"-nodes"_s,
             u"-subj"_s, u"/O=Example, Inc./CN=other.example"_s, u"-keyout"_s, key, u"-out"_s, certificate});
    QFile keyFile(key);
    // QSslKey reads from the open device, and the algorithm given to it must be the one that
    // openssl was asked for.
    keyFile.open(QIODevice::ReadOnly);
    QSslConfiguration configuration = QSslConfiguration::defaultConfiguration();
    configuration.setPrivateKey(QSslKey(&keyFile, QSsl::Ec));
    configuration.setLocalCertificateChain(QSslCertificate::fromPath(certificate));
    return configuration;
}

// Callers see a QTcpServer with and without TLS, since QSslServer derives from it and hands out
// its sockets through the same queue. Without a port listen() lets the system choose a free one,
// so several servers can run side by side.
std::unique_ptr<QTcpServer> NewServer(const QString &certificateFolder = {})
{
    std::unique_ptr<QTcpServer> server;
    if (certificateFolder.isEmpty()) {
        server = std::make_unique<QTcpServer>();
    } else {
        auto secure = std::make_unique<QSslServer>();
        secure->setSslConfiguration(NewCertificate(certificateFolder));
        server = std::move(secure);
    }
    EXPECT_TRUE(server->listen(QHostAddress::LocalHost));
    return server;
}

// The searched text starts with the line break before the header, so the request line cannot
// match. For "Content-Length" the value begins 14 + 4 bytes after the match: the name, the line
// break, the colon and the space. Upper and lower case count. A missing header gives an empty
// array, which toLongLong() turns into 0.
QByteArray ValueOf(const QByteArray &request, const QByteArray &header)
{
    const qsizetype start = request.indexOf("\r\n" + header + ": ");
    return start < 0 ? QByteArray() : request.mid(start + header.size() + 4).split('\r').constFirst();
}
} // namespace

TestWebServer::TestWebServer(const QString &certificateFolder)
    : m_server(NewServer(certificateFolder)), m_isSecure(!certificateFolder.isEmpty())
{
    // This signal comes when a socket is already in the queue, with TLS after the handshake.
    QObject::connect(m_server.get(), &QTcpServer::pendingConnectionAvailable, m_server.get(), [this] {
        while (QTcpSocket *client = m_server->nextPendingConnection())
            Serve(*client);
    });
}

TestWebServer::~TestWebServer() = default;

int TestWebServer::Port() const
{
    return m_server->serverPort();
}

QString TestWebServer::Url(const QString &path) const
{
    // The path goes in last, because a following arg() would take "%25" in it for a place marker.
    return u"%1://127.0.0.1:%2%3"_s.arg(m_isSecure ? u"https"_s : u"http"_s).arg(Port()).arg(path);
}

void TestWebServer::Serve(QTcpSocket &client)
{
    // The buffer lives in the copy of the lambda that connect() keeps, so each connection has its
    // own and it grows from one readyRead to the next.
    const auto read = [this, &client, request = QByteArray()]() mutable {
        request += client.readAll();
        // While the head is incomplete, indexOf() gives -1 and bodyStart is 3, so the function
        // waits for more. Without Content-Length the request ends with its head.
        const qsizetype bodyStart = request.indexOf("\r\n\r\n") + 4;
        if (bodyStart < 4 || request.size() < bodyStart + ValueOf(request, "Content-Length").toLongLong())
            return;
        requests << request;
        // Runs after the request is recorded and before it is answered, so the hook can look at it
        // and still change files or cutAfter for this very answer.
        onRequest();
        if (request.startsWith("CONNECT ")) {
            PassOn(client, request.split(' ').at(1));
            return;
        }
        client.write(Answer(request));
        client.disconnectFromHost();
    };
    QObject::connect(&client, &QTcpSocket::readyRead, &client, read);
    // Bytes that came before the slot was connected bring no further signal, so it is sent by
    // hand.
    if (client.bytesAvailable())
        Q_EMIT client.readyRead();
}

void TestWebServer::PassOn(QTcpSocket &client, const QByteArray &target)
{
    // Removes the slot that Serve() has connected, whose receiver is the client itself. From here
    // on the bytes belong to the tunnel and must not be gathered as a request.
    client.disconnect(&client);
    auto *server = new QTcpSocket(&client);
    server->connectToHost(QString::fromLatin1(target.split(':').at(0)), target.split(':').at(1).toUShort());
    // The client hears of success only when the far side is connected, so it does not start to
    // talk too early.
    QObject::connect(server, &QTcpSocket::connected, &client,
                     [&client] { client.write("HTTP/1.1 200 Connected\r\n\r\n"); });
    QObject::connect(server, &QTcpSocket::readyRead, &client, [&client, server] { client.write(server->readAll()); });
    // When one end closes, the other is closed too, after what still waits for it has been sent.
    QObject::connect(server, &QTcpSocket::disconnected, &client, [&client] { client.disconnectFromHost(); });
    QObject::connect(&client, &QTcpSocket::readyRead, server, [&client, server] { server->write(client.readAll()); });
    QObject::connect(&client, &QTcpSocket::disconnected, server, [server] { server->disconnectFromHost(); });
}

QByteArray TestWebServer::Answer(const QByteArray &request) const
{
    // The size is given apart from the content, so a cut answer still promises the whole file:
    // with 100 bytes and cutAfter 40 the head says 100, 40 follow and the connection closes.
    const auto answer = [](const QByteArray &status, const QByteArray &content, qsizetype size) {
        return "HTTP/1.1 " + status + "\r\nContent-Length: " + QByteArray::number(size) + "\r\n\r\n" + content;
    };
    // The login is checked before the path, so a wrong password gives 401 even for a file that is
    // not there.
    if (!login.isEmpty() && ValueOf(request, "Authorization") != "Basic " + login.toUtf8().toBase64())
        return answer("401 Unauthorized", errorPage, errorPage.size());
    // The keys of files are plain text: a request for "/100%25.zip" finds "/100%.zip".
    const QString path = QString::fromUtf8(QByteArray::fromPercentEncoding(request.split(' ').at(1)));
    if (!files.contains(path))
        return answer("404 Not Found", errorPage, errorPage.size());
    const QByteArray file = files[path];
    // mid() takes a length of -1 as everything up to the end.
    return answer("200 OK", file.mid(0, cutAfter), file.size());
}

// One client of an FTP server.
struct TestFtpServer::Session {
    void Handle(const QString &command, const QString &value);
    void Reply(const QString &text) { client->write(text.toUtf8() + "\r\n"); }
    // The connection for a file; the client was told where to open it, or told where it waits.
    QTcpSocket *OpenData();
    QString PathOf(const QString &name) const
    {
        // In "/home" the name "a" becomes "/home/a". The root counts as empty here, or "/a" would
        // get two slashes.
        return name.startsWith(u'/') ? name : (folder == "/"_L1 ? QString() : folder) + u'/' + name;
    }
    bool HasFolder(const QString &path) const
    {
        return server->folders.isEmpty() || path.isEmpty() || path == "/"_L1 || server->folders.contains(path);
    }

    TestFtpServer *server;
    QTcpSocket *client;
    QString folder = u"/home"_s;
    QTcpServer *passive = nullptr;
    int activePort = 0;
};

TestFtpServer::TestFtpServer() : m_server(NewServer())
{
    QObject::connect(m_server.get(), &QTcpServer::newConnection, m_server.get(), [this] {
        QTcpSocket *client = m_server->nextPendingConnection();
        // The lambda below keeps its own copy of the session and is mutable, so the folder and the
        // data port last from one command to the next.
        Session session{this, client};
        session.Reply(u"220 Ready"_s);
        QObject::connect(client, &QTcpSocket::readyRead, client, [this, client, session]() mutable {
            // Half a line stays in the socket until its end arrives, and several lines that came
            // together are all handled.
            while (client->canReadLine()) {
                const QString line = QString::fromUtf8(client->readLine()).trimmed();
                commands << line;
                session.Handle(line.section(u' ', 0, 0), line.section(u' ', 1));
            }
        });
    });
}

TestFtpServer::~TestFtpServer() = default;

int TestFtpServer::Port() const
{
    return m_server->serverPort();
}

QTcpSocket *TestFtpServer::Session::OpenData()
{
    if (passive) {
        // Passive: the client comes to us, perhaps a little later than its command, so this waits
        // up to five seconds.
        EXPECT_TRUE(passive->hasPendingConnections() || passive->waitForNewConnection(5000));
        return passive->nextPendingConnection();
    }
    auto *data = new QTcpSocket(client);
    // Active: the call returns before the connection stands. What is written until then is kept by
    // the socket.
    data->connectToHost(QHostAddress::LocalHost, quint16(activePort));
    return data;
}

void TestFtpServer::Session::Handle(const QString &command, const QString &value)
{
    static const QMap<QString, QString> simple = {{u"USER"_s, u"331 Password"_s},
                                                  {u"PASS"_s, u"230 Welcome"_s},
                                                  {u"PWD"_s, u"257 \"/home\""_s},
                                                  {u"TYPE"_s, u"200 Good"_s},
                                                  {u"QUIT"_s, u"221 Bye"_s}};
    // The client waits for the end without serving the events of this thread, so it is told at once.
    static const QString transferred = u"150 Begin\r\n226 End"_s;
    if (simple.contains(command)) {
        Reply(simple[command]);
    } else if (command == "CWD"_L1 && HasFolder(PathOf(value))) {
        folder = PathOf(value);
        Reply(u"250 Good"_s);
    } else if (command == "MKD"_L1 && HasFolder(PathOf(value).section(u'/', 0, -2))) {
        // The folder above had to be there: for "/pub/new" that is "/pub", for "/pub" the empty
        // path, which counts as the root.
        server->folders << PathOf(value);
        Reply(u"257 Made"_s);
    } else if (command == "EPSV"_L1) {
        passive = new QTcpServer(client);
        passive->listen(QHostAddress::LocalHost);
        Reply(u"229 Extended (|||%1|)"_s.arg(passive->serverPort()));
    } else if (command == "EPRT"_L1) {
        activePort = value.section(u'|', 3, 3).toInt();
        Reply(u"200 Good"_s);
    } else if (command == "STOR"_L1) {
        Reply(transferred);
        QTcpSocket *data = OpenData();
        // The file enters the map when the client closes the data connection, which is after it
        // was told of the end, so a test has to wait for it. The path is worked out now, before
        // another CWD can change the folder.
        QObject::connect(data, &QTcpSocket::disconnected, client,
                         [server = server, data, path = PathOf(value)] { server->files[path] = data->readAll(); });
    } else if (!server->files.contains(PathOf(value))) {
        // A CWD into a folder that is not there also falls through to this point and gets 500.
        Reply(command == "SIZE"_L1 || command == "RETR"_L1 ? u"550 Not found"_s : u"500 Unknown"_s);
    } else if (command == "SIZE"_L1) {
        Reply(u"213 %1"_s.arg(server->files[PathOf(value)].size()));
    } else {
        Reply(transferred);
        QTcpSocket *data = OpenData();
        data->write(server->files[PathOf(value)]);
        data->disconnectFromHost();
    }
}
