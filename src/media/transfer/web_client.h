#pragma once

#include "media/transfer/web_copy.h"

// The window that shows a transfer.
class TransferDisplay : public RunReport
{
public:
    // Called before each file.
    virtual void SetMode(TConnectionConfigType kind, const QString &url) = 0;
    // Makes one; the forms provide it.
    static std::function<std::unique_ptr<TransferDisplay>()> New;
};

// Fetches or sends files that are named relative to a connection, whatever its protocol is:
//
//     TCVWebClient client;
//     client.OnError = [&](int, const QString &message) { report.Message(message, mlError); };
//     client.ConnectionConfig.LoadFromConfig(config, u"USER\\Update"_s, umDownload);
//     client.DownloadFolder = folder;
//     client.AddJob(u"update.txt"_s);
//     if (client.RunJobs(report))
//         ...
class TCVWebClient
{
public:
    // Has to be complete before jobs are added.
    TConnectionConfig ConnectionConfig;
    // The folder here, also for files that are sent.
    QString DownloadFolder;

    // The file may lie in a folder below that of the connection. Without a new name it keeps its own.
    const TCVCopyJobItem &AddJob(const QString &fileName, const QString &newName = {});
    void ClearJobs() { m_jobs.clear(); }

    // Tries each file once and goes on after a failure. True when all have arrived; a cancelled run ends at once.
    bool RunJobs(RunReport &report = RunReport::None());
    // The answer of a web server; nothing after a failure, or when the connection is none to the web.
    std::optional<QByteArray> RequestUrl(const QString &url, RunReport &report = RunReport::None());

    // How long a server may be silent.
    int TimeoutSeconds = 180;
    qint64 MaxSize = std::numeric_limits<qint64>::max(); // of a file that is fetched
    // Shows a window of its own while files are on their way.
    bool WithProgressDlg = true;
    // Values by name, for web servers.
    QMap<QString, QString> Cookies;

    // For each file that failed: the status of a web server such as 404, 2 for files of this computer, else -1; and a
    // text for people.
    std::function<void(int code, const QString &message)> OnError;
    // Not after a failure.
    std::function<void(int index)> OnFileDone;
    // Asked about a certificate that the system does not trust, once; without it such servers are refused.
    std::function<bool(const ServerCertificate &certificate)> OnSSLAuth;

private:
    void ReportError(const std::exception &error);

    TCVVebCopy m_copy{ConnectionConfig};
    std::vector<TCVCopyJobItem> m_jobs;
};
