#pragma once

#include "base/exceptions.h"
#include "base/run_report.h"

#include <QIODevice>
#include <QMap>
#include <QSet>

// The server through which others are reached.
struct ProxyServer {
    QString host; // empty: none, others are reached directly
    int port = 80;
    QString user = {};
    QString password = {};
    // The proxy only passes the connection on, also for HTTP. For HTTPS and FTP it always does no more.
    bool tunnel = true;
};

struct ServerCertificate {
    QString server = {}; // that has shown it, with its port
    QStringList subject; // parts such as "O=Example Inc."
    QStringList issuer;
    QString status;    // what is wrong with it
    QByteArray digest; // tells it from every other certificate
};

// Moves files over HTTP, HTTPS and FTP. Windows stay alive meanwhile; for input they wait. All operations follow
// redirections and raise CVException unless the whole file has arrived, also when the report is cancelled. The report
// gets positions in bytes. Addresses may hold blanks and other characters that people type in them.
class FileTransfer
{
public:
    int TimeoutSeconds = 10;                             // without any data
    bool AbsoluteTimeout = false;                        // the same limit is for the whole transfer
    qint64 MaxSize = std::numeric_limits<qint64>::max(); // of a file that is fetched; a server may send without end
    // Both empty: no login.
    QString User;
    QString Password;
    // Without it the environment says which one is used.
    std::optional<ProxyServer> Proxy;
    QMap<QString, QString> Cookies; // values by name
    // Whether the client opens the connections for files; with a proxy it always does.
    bool FtpPassive = true;
    bool CheckCertificates = true; // whether servers have to prove who they are
    // Asked about a certificate that the system does not trust, or that belongs to another server, before anything is
    // sent there. Without it such servers are refused. Certificates that were accepted are not asked about again.
    std::function<bool(const ServerCertificate &certificate)> OnCertificate;
    QSet<QByteArray> AcceptedCertificates; // their digests

    // After a failure the target holds any part of the file, but never the page with which a server says that it has
    // none.
    void Get(const QString &url, QIODevice &target, RunReport &report = RunReport::None());
    // As a form on a web page does it that has a field of this name for the file.
    void PostFile(const QString &url, const QString &field, const QString &fileName,
                  RunReport &report = RunReport::None());
    // To an address of FTP, which names the new file.
    void PutFile(const QString &url, const QString &fileName, RunReport &report = RunReport::None());

    // Of the last answer over HTTP, such as 404 and "Not Found"; 0 without one.
    int GetStatus() const { return m_status; }
    const QString &GetStatusText() const { return m_statusText; }

private:
    friend class RunningTransfer;

    int m_status = 0;
    QString m_statusText;
};
