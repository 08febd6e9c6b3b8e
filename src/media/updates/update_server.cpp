#include "media/updates/update_server.h"

#include "base/file_system.h"
#include "base/translation.h"
#include "config/trusted_servers.h"
#include "media/transfer/web_client.h"

namespace
{
TConnectionConfig ReadConnection(TVakConfig &config)
{
    TConnectionConfig connection;
    connection.LoadFromConfig(config, updateConnectionKey, umUpload);
    return connection;
}

// An empty file, so that the next author sees it, too.
QString NoteOf(const QString &archive)
{
    return UniExtractFileDir(archive) + u"\\."_s + UniExtractFileName(archive) + u".unsent"_s;
}

// With the packages of its documents.
bool SendArchive(TCVWebClient &client, const QString &archive, RunReport &report)
{
    client.ClearJobs();
    const QString packages = StripFileExtension(archive);
    client.DownloadFolder = packages;
    for (const QString &file : ListFilesInDirectory(packages, u"*.zip"_s))
        client.AddJob(UniExtractFileName(packages) + u'\\' + UniExtractFileName(file));
    client.DownloadFolder = UniExtractFileDir(archive);
    if (IsExistingFile(archive))
        client.AddJob(UniExtractFileName(archive));
    return client.RunJobs(report);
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

void NoteAsUnsent(const QString &archive)
{
    UniForceDirectories(UniExtractFileDir(archive));
    if (const QString note = NoteOf(archive); !IsExistingFile(note)) // it can belong to another author
        WriteStringToFile(note, {});
}

bool SendUpdate(const TVakUpdates &updates, int index, TVakConfig &config, RunReport &report)
{
    TCVWebClient client;
    client.WithProgressDlg = false;
    client.ConnectionConfig = ReadConnection(config);
    client.OnError = [&](int, const QString &message) { report.Message(message, mlError); };
    client.OnSSLAuth = [&](const ServerCertificate &certificate) { return IsTrusted(certificate, config, true); };

    for (int i = 0; i < updates.Count(); ++i) {
        TVakUpdateItem &update = updates.Items(i);
        const QString archive = updates.GetFolder() + u'\\' + update.GetZipFileName();
        if (i != index && !(update.Verfuegbar && IsExistingFile(NoteOf(archive))))
            continue;
        report.Message(TranslateWideText(u"!!Update wird an den Server gesendet"_s) + u": "_s + update.UpdNr);
        if (!SendArchive(client, archive, report))
            return false;
        UniDeleteFile(NoteOf(archive));
    }
    client.ClearJobs();
    client.DownloadFolder = updates.GetFolder();
    client.AddJob(u"update.txt"_s);
    return client.RunJobs(report);
}
