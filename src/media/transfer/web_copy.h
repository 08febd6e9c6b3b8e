#pragma once

#include "media/transfer/connection_settings.h"

// What is read as a whole, as a list of updates.
constexpr qint64 maxShortAnswer = 10'000'000;

// One file that is to be fetched or sent.
struct TCVCopyJobItem {
    QString URL;                 // where the others have it: an address of the web or of FTP, or a path
    QString TargetDir;           // the folder here
    QString TargetFilename = {}; // how the file shall be called where it goes; empty: as it is

    QString GetTargetPath() const; // of a file that is fetched
};

// Moves single files over a connection.
class TCVVebCopy
{
public:
    // The settings must live as long.
    explicit TCVVebCopy(const TConnectionConfig &connection) : m_connection(connection) {}

    // Fetches or sends a file, as the connection's kind says; without one it does nothing. Tries once. A file that is
    // there keeps its old content until the new one is complete. Raises CVException, also when the run is cancelled.
    void Transfer(const TCVCopyJobItem &item, RunReport &report);
    // For short answers; longer ones than some MB raise.
    QByteArray GetIntoMemory(const QString &url, RunReport &report);
    // Why the last transfer failed: the status of a web server such as 404, 2 for files of this computer, else -1.
    int GetErrorCode() const;

    // See FileTransfer.
    int TimeoutSeconds = 180;
    qint64 MaxSize = std::numeric_limits<qint64>::max(); // of a file that is fetched
    // See FileTransfer. Only asked when the connection wants certificates to be checked.
    std::function<bool(const ServerCertificate &certificate)> OnSSLAuthentication;
    // Values by name, for web servers.
    QMap<QString, QString> Cookies;

private:
    void Prepare(const QString &url);
    ProxyServer GetProxy(const QString &url) const;
    void Download(const TCVCopyJobItem &item, RunReport &report);
    void Upload(const TCVCopyJobItem &item, RunReport &report);

    const TConnectionConfig &m_connection;
    FileTransfer m_transfer;
};
