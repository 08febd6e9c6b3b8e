/*
 * Publishes updates on the server or in the folder that the config names. SendUpdate first fetches
 * the server's update.txt and compares it with the list on disk, because its own list will replace
 * the one there. Only if nothing would be lost does it send the archives, and the new update.txt
 * after them. One client does both, so its connection is switched to download for the comparison
 * and back to upload before sending.
 */
#include "media/updates/update_server.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "base/wide_text.h"
#include "config/medium_files.h"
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

// With the packages of its documents. Others can write into the list and its folder, too, where names and links can
// lead to the author's own files.
bool SendArchive(TCVWebClient &client, const QString &folder, const QString &archive, RunReport &report)
{
    client.ClearJobs();
    // The packages lie in a folder named like the archive: for 00012.zip these are the zip files
    // in 00012. The archive itself may be absent.
    QStringList files = ListFilesInDirectory(StripFileExtension(archive), u"*.zip"_s);
    if (IsExistingFile(archive))
        files << archive;
    for (const QString &file : std::as_const(files)) {
        // Jobs run only after the loop, so a single name outside the folder keeps back everything
        // that belongs to this archive.
        if (!PathMap::IsInside(folder, file)) {
            report.Message(PathMap::ToNative(file) + u": "_s +
                               TranslateText(u"!!Der Name führt aus dem Zielordner hinaus"_s),
                           mlError);
            return false;
        }
        client.DownloadFolder = UniExtractFileDir(file);
        // The server gets the path relative to the folder. With C:\Upd, 6 characters long,
        // C:\Upd\00012.zip is cut after 7 and leaves 00012.zip. The folder must therefore have no
        // delimiter at its end.
        client.AddJob(file.sliced(folder.size() + 1));
    }
    return client.RunJobs(report);
}

// What people can get there; nothing where the server has no list, or does not show it.
TVakUpdates ReadOffered(TCVWebClient &client, RunReport &report)
{
    // Deleted on return, so the caller can use the loaded entries but no longer their folder.
    const QTemporaryDir folder;
    TVakUpdates offered;
    offered.Folder = client.DownloadFolder = PathMap::FromNative(folder.path());
    client.AddJob(u"update.txt"_s);
    if (client.RunJobs(report))
        offered.Load();
    // Runs backwards, so that a deletion does not move entries that are still to be tested.
    for (int i = offered.Count() - 1; i >= 0; --i) {
        if (!offered.Items(i).Verfuegbar)
            offered.Delete(i);
    }
    return offered;
}

// Others can have given its number to another one.
bool HasUpdate(const TVakUpdates &updates, const TVakUpdateItem &update)
{
    const int index = updates.IndexOfUpdNr(update.UpdNr);
    return index >= 0 && updates.Items(index).GetContentTime() == update.GetContentTime();
}
} // namespace

bool HasUpdateServer(TVakConfig &config)
{
    const TConnectionConfig connection = ReadConnection(config);
    // Tells only whether an address is entered for the chosen protocol; no connection is made.
    switch (connection.Protocol) {
    case wpHttp:
        return !connection.HttpUrl.isEmpty();
    case wpFtp:
        return !connection.FtpServer.isEmpty();
    default:
        return !connection.FileFolder.isEmpty();
    }
}

bool SendUpdate(const TVakUpdates &updates, int index, TVakConfig &config, RunReport &report,
                const QStringList &changed)
{
    TCVWebClient client;
    client.WithProgressDlg = false;
    client.ConnectionConfig = ReadConnection(config);
    client.OnSSLAuth = [&](const ServerCertificate &certificate) { return IsTrusted(certificate, config, true); };
    if (client.ConnectionConfig.Protocol == wpFile) {
        const QString folder = StripTrailingDelimiters(client.ConnectionConfig.FileFolder, true);
        // A folder as target is checked before anything is read from it or written to it.
        if (const QString problem = FindPlaceProblem(config, folder); !problem.isEmpty()) {
            report.Message(problem, mlError);
            return false;
        }
    }
    client.ConnectionConfig.Kind = umDownload;
    const TVakUpdates offered = ReadOffered(client, report);
    TVakUpdates here;
    here.Folder = updates.Folder;
    here.Load(); // after the other one: colleagues send from here, too
    for (int i = 0; i < offered.Count(); ++i) {
        const TVakUpdateItem &update = offered.Items(i);
        // An entry without a content time does not hold up the sending, nor does one that the
        // caller names as changed. Example: the server offers 7 and 8, and the list here has only
        // the same 7; then 8 stops everything, unless it is in changed.
        if (update.ContentTime.isEmpty() || changed.contains(update.UpdNr) || HasUpdate(here, update))
            continue;
        report.Message(
            WideFormatText(
                TranslateWideText(
                    u"!!Der Server hat das Update %s, das in dieser Liste fehlt. Es wurde nichts gesendet, sonst "
                    "könnte es niemand mehr installieren. Wählen Sie das Verzeichnis der früheren Updates, oder holen "
                    "Sie alle Dateien des Servers in dieses, und erstellen Sie Ihr Update dann noch einmal. Wenn es "
                    "niemand mehr bekommen soll, löschen Sie am Server update.txt, und senden Sie noch einmal."_s),
                {update.UpdNr}),
            mlError);
        return false;
    }
    client.ConnectionConfig.Kind = umUpload;
    // Set after the list was fetched, so that this handler does not report a server that has no
    // list yet.
    client.OnError = [&](int, const QString &message) { report.Message(message, mlError); };

    for (int i = 0; i < updates.Count(); ++i) {
        TVakUpdateItem &update = updates.Items(i);
        const QString archive = updates.GetFolder() + u'\\' + update.GetZipFileName();
        // The update at index is sent in any case. Others go along when they are available and the
        // server lacks them or has another content under their number, so that an earlier failed
        // sending is made up for.
        if (i != index && (!update.Verfuegbar || HasUpdate(offered, update)))
            continue;
        report.Message(TranslateWideText(u"!!Update wird an den Server gesendet"_s) + u": "_s + update.UpdNr);
        // Leaving here keeps the server's update.txt as it was, so that it does not announce
        // archives that did not arrive.
        if (!SendArchive(client, updates.GetFolder(), archive, report))
            return false;
    }
    client.ClearJobs();
    client.DownloadFolder = updates.GetFolder();
    // The list goes last, when the archives that it announces are in place.
    client.AddJob(u"update.txt"_s);
    return client.RunJobs(report);
}
