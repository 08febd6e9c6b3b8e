#pragma once

#include "base/file_transfer.h"

#include <QMap>

class QTcpServer;
class QTcpSocket;

// Small servers on free ports of this computer. They live in the event loop of the test.

// A web server that is also a proxy.
class TestWebServer
{
public:
    // With a folder for its certificate, which no system trusts, it speaks HTTPS.
    explicit TestWebServer(const QString &certificateFolder = {});
    ~TestWebServer();
    Q_DISABLE_COPY(TestWebServer)

    QString Url(const QString &path) const; // "/a.txt"
    int Port() const;

    QMap<QString, QByteArray> files; // by path; all others are not found
    QByteArray errorPage = "<html>an error page</html>";
    QString login;     // "user:password"; empty: everybody
    int cutAfter = -1; // ends each answer after so many bytes of the file
    std::function<void()> onRequest = [] {};
    QList<QByteArray> requests; // head and body

private:
    void Serve(QTcpSocket &client);
    void PassOn(QTcpSocket &client, const QByteArray &target);
    QByteArray Answer(const QByteArray &request) const;

    const std::unique_ptr<QTcpServer> m_server;
    const bool m_isSecure;
};

// Serves one folder in memory.
class TestFtpServer
{
public:
    TestFtpServer();
    ~TestFtpServer();
    Q_DISABLE_COPY(TestFtpServer)

    int Port() const;

    QMap<QString, QByteArray> files; // by full path: "/pub/a.txt"
    QStringList folders;             // that are there; empty: all
    QStringList commands;

private:
    struct Session;
    const std::unique_ptr<QTcpServer> m_server;
};
