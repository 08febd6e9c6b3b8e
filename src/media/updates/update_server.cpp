#include "media/updates/update_server.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "base/wide_text.h"
#include "config/trusted_servers.h"
#include "media/transfer/web_client.h"

#include <QTemporaryDir>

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

// The last one that people can get there, if it never was in the folder of these updates: they would lose it together
// with the former list. Empty also when the server has none, or does not show it.
QString FindForeignUpdate(const QString &updateFolder, TCVWebClient &client, RunReport &report)
{
    const QTemporaryDir folder;
    TVakUpdates there, here;
    there.Folder = client.DownloadFolder = PathMap::FromNative(folder.path());
    client.AddJob(u"update.txt"_s);
    int last = client.RunJobs(report) && there.Load() ? there.Count() - 1 : -1;
    while (last >= 0 && !there.CanBeInstalled(there.Items(last)))
        --last;
    if (last < 0)
        return {};
    TVakUpdateItem &update = there.Items(last);
    here.Folder = updateFolder;
    here.Load(); // after the other one: colleagues send from here, too
    const int index = here.IndexOfUpdNr(update.UpdNr);
    const bool isHere = index >= 0 && here.Items(index).GetContentTime() == update.GetContentTime();
    const QString archive = here.GetFolder() + u'\\' + update.GetZipFileName(); // stays when it is deleted here
    return isHere || (IsExistingFile(archive) && !IsExistingFile(NoteOf(archive))) ? QString() : update.UpdNr;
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
    client.OnSSLAuth = [&](const ServerCertificate &certificate) { return IsTrusted(certificate, config, true); };
    client.ConnectionConfig.Kind = umDownload;
    if (const QString number = FindForeignUpdate(updates.Folder, client, report); !number.isEmpty()) {
        report.Message(
            WideFormatText(
                TranslateWideText(
                    u"!!Der Server hat das Update %s, das in diesem Verzeichnis fehlt. Es wurde nichts gesendet, sonst "
                    "könnte es niemand mehr installieren. Wählen Sie das Verzeichnis der früheren Updates, oder holen "
                    "Sie alle Dateien des Servers in dieses, und erstellen Sie Ihr Update dann noch einmal. Wenn die "
                    "früheren niemand mehr braucht, löschen Sie am Server update.txt, und senden Sie noch einmal."_s),
                {number}),
            mlError);
        return false;
    }
    client.ConnectionConfig.Kind = umUpload;
    client.OnError = [&](int, const QString &message) { report.Message(message, mlError); };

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
