/*
 * Checks what SendUpdate brings to an FTP server or into a folder, what it brings along from
 * earlier updates and when it refuses. An author's folder has a list, update.txt, a file for each
 * update and beside it a folder of the same name with packages of documents. The list on the
 * server decides what is sent: it tells what is offered already and whether it belongs to the same
 * author's list. So the tests change one of the two lists and look at what arrives.
 */
#include "media/updates/update_server.h"

#include "base/file_system.h"
#include "media/transfer/connection_settings.h"
#include "support/stored_temp_dir.h"
#include "support/test_report.h"
#include "support/test_servers.h"

#include <gtest/gtest.h>

namespace
{
void SendToFolder(TVakConfigExe &config, const StoredTempDir &dir)
{
    // The main file is set before the connection is saved to the configuration. The folder
    // "server" is not created here; a later test relies on that to see that nothing was sent.
    config.SetMainConfigFile(dir.Path(u"main.cvk"_s), true);
    TConnectionConfig connection;
    connection.Protocol = wpFile;
    connection.FileFolder = dir.Path(u"server"_s);
    connection.SaveToConfig(config, updateConnectionKey, umUpload);
}
} // namespace

TEST(UpdateServer, GetsAnUpdateAndThenTheList)
{
    const StoredTempDir dir;
    TVakConfigExe config;
    config.SetMainConfigFile(dir.Path(u"main.cvk"_s), true);
    TVakUpdates updates;
    updates.Folder = dir.Path(u"updates"_s);
    updates.Add();
    updates.Save();
    const QByteArray list = dir.Read(u"updates/update.txt"_s);
    dir.Write(u"updates/update_00001.zip"_s, "data");
    dir.Write(u"updates/update_00001/DE.zip"_s, "documents");
    // The updates are there, but no connection has been saved yet.
    EXPECT_FALSE(HasUpdateServer(config));

    TestFtpServer server;
    server.folders = {u"/home"_s, u"/pub"_s};
    TConnectionConfig connection;
    connection.Protocol = wpFtp;
    connection.FtpServer = u"127.0.0.1"_s;
    connection.FtpPort = QString::number(server.Port());
    // The server knows only /home and /pub, so the folder for the updates is still missing there.
    connection.FtpFolder = u"/pub/new"_s;
    connection.SaveToConfig(config, updateConnectionKey, umUpload);
    ASSERT_TRUE(HasUpdateServer(config));
    TestReport report;
    EXPECT_TRUE(SendUpdate(updates, 0, config, report)) << report.messages.join(u'\n').toStdString();
    // The whole map is compared, so a file too many fails as well as one that is missing.
    EXPECT_EQ(server.files, (QMap<QString, QByteArray>{{u"/pub/new/update.txt"_s, list},
                                                       {u"/pub/new/update_00001.zip"_s, "data"},
                                                       {u"/pub/new/update_00001/DE.zip"_s, "documents"}}))
        << server.commands.join(u'\n').toStdString();

    // A night without the server: nobody is told of the update. The next one brings along what is not offered yet.
    const auto publish = [&](const QString &port) {
        const TVakUpdateItem &update = updates.Add();
        updates.Save();
        const QString name = u"updates/update_"_s + update.UpdNr;
        dir.Write(name + u".zip"_s, "data");
        dir.Write(name + u"/DE.zip"_s, "documents");
        connection.FtpPort = port;
        connection.SaveToConfig(config, updateConnectionKey, umUpload);
        // Only the list stays on the server. What is there after the call was therefore sent by
        // this call, and files that the list already names must not come again.
        server.files.removeIf([](const auto &file) { return !file.key().endsWith(u"update.txt"_s); });
        return SendUpdate(updates, updates.Count() - 1, config, report);
    };
    // Nothing is expected to answer on port 1, so update 00002 stays behind.
    EXPECT_FALSE(publish(u"1"_s));
    EXPECT_FALSE(report.messages.filter(u"[E]"_s).isEmpty());
    updates.Add().Verfuegbar = false;
    const auto expectNew = [&](const QStringList &numbers) {
        EXPECT_TRUE(publish(QString::number(server.Port()))) << report.messages.join(u'\n').toStdString();
        // The keys of a QMap are sorted, and the expected names must be in the same order. The dot
        // comes before the underscore and before the slash, so the list is first, and each zip
        // file stands before the folder of its packages.
        QStringList expected = {connection.FtpFolder + u"/update.txt"_s};
        for (const QString &number : numbers) {
            const QString name = connection.FtpFolder + u"/update_"_s + number;
            expected << name + u".zip"_s << name + u"/DE.zip"_s;
        }
        EXPECT_EQ(server.files.keys(), expected);
    };
    // 00003 is not available and is left out, while 00002 is made up for. The next call then has
    // only 00005 to send.
    expectNew({u"00002"_s, u"00004"_s});
    expectNew({u"00005"_s});
    // Now the list is gone, too, so everything available counts as new, even 00001.
    server.files.clear();
    expectNew({u"00001"_s, u"00002"_s, u"00004"_s, u"00005"_s, u"00006"_s});
}

// A new computer, an author with a folder of his own, or a list that was lost would take away what dealers have not
// installed yet.
TEST(UpdateServer, KeepsTheUpdatesOfAnotherFolder)
{
    const StoredTempDir dir;
    TVakConfigExe config;
    SendToFolder(config, dir);
    TestReport report;
    QDateTime time = QDateTime::currentDateTime();
    const auto publish = [&](TVakUpdates &updates, const QStringList &changed = {}) {
        TVakUpdateItem &update = updates.Add();
        // The time is shared by all calls and grows by a millisecond with each, so no two updates
        // of either list have the same one, however fast the test runs.
        update.ContentTime = ContentTime::Of(time = time.addMSecs(1));
        updates.Save();
        WriteStringToFile(updates.GetFolder() + u'\\' + update.GetZipFileName(), "data");
        return SendUpdate(updates, updates.Count() - 1, config, report, changed);
    };
    TVakUpdates updates, others;
    updates.Folder = dir.Path(u"updates"_s);
    others.Folder = dir.Path(u"others"_s);
    EXPECT_TRUE(publish(updates)) << "the server is empty";
    updates.Add();
    updates.Save();
    // This update has no file and no time of its contents, and sending it still succeeds. That is
    // why it may be missing from the list in the next step.
    EXPECT_TRUE(SendUpdate(updates, 1, config, report));
    updates.Delete(1);
    EXPECT_TRUE(publish(updates)) << "the last one brought nothing";
    updates.Delete(1);
    // The server still offers the update that was just deleted. Its number is handed over as a
    // change that the author wants.
    EXPECT_TRUE(publish(updates, {u"00003"_s})) << "one was deleted";
    const QByteArray former = dir.Read(u"updates/update.txt"_s);
    updates.Items(1).Verfuegbar = false;
    EXPECT_TRUE(publish(updates)) << "one was taken back";
    const QByteArray list = dir.Read(u"server/update.txt"_s);
    // The folder gets the list from before the update was taken back, while the server has the
    // newer one. A second object reads it, as the first still knows the present state.
    dir.Write(u"updates/update.txt"_s, former);
    TVakUpdates old;
    old.Folder = updates.Folder;
    old.Load();
    EXPECT_FALSE(publish(old)) << "its list is an old one";
    // The failed attempt has saved its old list into the folder, so the right one is put back.
    dir.Write(u"updates/update.txt"_s, list);
    for (int i = 0; i < 5; ++i) // also under the same numbers
        EXPECT_FALSE(publish(others));
    // Each of the five attempts names the first update of the server that would be lost.
    EXPECT_EQ(report.messages.filter(u"Update 00001"_s).size(), 5) << report.messages.join(u'\n').toStdString();
    EXPECT_EQ(dir.Read(u"server/update.txt"_s), list);
    // The refused attempts have left the server as it was, so its own author can still go on.
    EXPECT_TRUE(publish(updates));
    QFile::remove(dir.Native(u"server/update.txt"_s));
    // Without a list on the server there is nothing that could be taken away, and a foreign folder
    // is accepted.
    EXPECT_TRUE(publish(others)) << "its author begins anew";
}

// Colleagues, and whoever has sent the catalogue, can write into the folder and its list, too.
TEST(UpdateServer, GetsNothingFromOutsideOfTheFolder)
{
    const StoredTempDir dir;
    TVakConfigExe config;
    SendToFolder(config, dir);
    dir.Write(u"own/letters.zip"_s);
    dir.Write(u"disk/update_00001/DE.zip"_s);
    ASSERT_TRUE(QFile::link(dir.Native(u"disk"_s), dir.Native(u"updates"_s))); // as a whole it can lie elsewhere
    ASSERT_TRUE(QFile::link(dir.Native(u"own"_s), dir.Native(u"disk/linked"_s)));
    ASSERT_TRUE(QFile::link(dir.Native(u"own/letters.zip"_s), dir.Native(u"disk/letters.zip"_s)));
    TVakUpdates updates;
    updates.Folder = dir.Path(u"updates"_s);
    TVakUpdateItem &update = updates.Add();
    TestReport report;
    // An update takes along the folder that is named like its file without the ending. So
    // "linked.zip" leads through a link to the folder "own", and "..\own.zip" leads there
    // directly. The other two mean the file itself, once through a link and once by its path.
    for (const QString &name : {u"linked.zip"_s, u"letters.zip"_s, u"..\\own\\letters.zip"_s, u"..\\own.zip"_s}) {
        update.Zipdatei = name;
        EXPECT_FALSE(SendUpdate(updates, 0, config, report)) << qPrintable(name);
        EXPECT_TRUE(report.messages.last().contains("letters.zip"_L1));
    }
    // All four were refused before anything was created at the target.
    EXPECT_FALSE(QFile::exists(dir.Native(u"server"_s)));
    // Without a name of its own the update uses the one made from its number, update_00001, and
    // the package in the folder of that name arrives.
    update.Zipdatei.clear();
    updates.Save();
    EXPECT_TRUE(SendUpdate(updates, 0, config, report)) << report.messages.join(u'\n').toStdString();
    EXPECT_TRUE(QFile::exists(dir.Native(u"server/update_00001/DE.zip"_s)));
}

// A project file can come from anybody.
TEST(UpdateServer, IsNoFolderAmongTheAuthorsOwnFiles)
{
    const StoredTempDir dir;
    TVakConfigExe config;
    SendToFolder(config, dir);
    TVakUpdates updates;
    updates.Folder = dir.Path(u"updates"_s);
    updates.Add();
    updates.Save();
    TestReport report;
    for (const QString &folder : {u"%HOME%"_s, u"%HOME%\\.config"_s}) {
        // Only the target folder is replaced; the rest of the connection stays as SendToFolder has
        // saved it.
        config.WriteString(updateConnectionKey + u"\\Upload\\File\\Folder"_s, folder);
        EXPECT_FALSE(SendUpdate(updates, 0, config, report));
        EXPECT_FALSE(IsExistingFile(ExpandEnvironmentVariables(folder) + u"\\update.txt"_s));
    }
}
