#include "media/updates/update_server.h"

#include "base/file_system.h"
#include "base/translation.h"
#include "media/transfer/web_client.h"

namespace
{
TConnectionConfig ReadConnection(TVakConfig &config)
{
    TConnectionConfig connection;
    connection.LoadFromConfig(config, updateConnectionKey, umUpload);
    return connection;
}
} // namespace

bool HasUpdateServer(TVakConfig &config)
{
    const TConnectionConfig connection = ReadConnection(config);
    switch (connection.Protocol) {
    case wpHttp:
        return !connection.HttpUrl.isEmpty();
    case wpFtp:
        return !connection.FtpServer.isEmpty();
    default:
        return !connection.FileFolder.isEmpty();
    }
}

bool SendUpdate(const TVakUpdates &updates, int index, TVakConfig &config, RunReport &report)
{
    TCVWebClient client;
    client.WithProgressDlg = false;
    client.ConnectionConfig = ReadConnection(config);
    client.OnError = [&](int, const QString &message) { report.Message(message, mlError); };
    client.OnSSLAuth = [&](const ServerCertificate &certificate) { return IsTrusted(certificate, config, true); };

    report.Message(TranslateWideText(u"!!Update wird an den Server gesendet"_s));
    const QString archive = updates.GetFolder() + u'\\' + updates.Items(index).GetZipFileName();
    const QString packages = StripFileExtension(archive); // of its documents
    client.DownloadFolder = packages;
    for (const QString &file : ListFilesInDirectory(packages, u"*.zip"_s))
        client.AddJob(UniExtractFileName(packages) + u'\\' + UniExtractFileName(file));
    client.DownloadFolder = updates.GetFolder();
    if (IsExistingFile(archive))
        client.AddJob(UniExtractFileName(archive));
    if (!client.RunJobs(report))
        return false;
    client.ClearJobs();
    client.AddJob(u"update.txt"_s);
    return client.RunJobs(report);
}
