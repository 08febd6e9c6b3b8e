#include "media/updates/update_server.h"

#include "base/file_system.h"
#include "media/transfer/connection_settings.h"
#include "support/stored_temp_dir.h"
#include "support/test_report.h"
#include "support/test_servers.h"

#include <gtest/gtest.h>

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
    EXPECT_FALSE(HasUpdateServer(config));

    TestFtpServer server;
    server.folders = {u"/home"_s, u"/pub"_s};
    TConnectionConfig connection;
    connection.Protocol = wpFtp;
    connection.FtpServer = u"127.0.0.1"_s;
    connection.FtpPort = QString::number(server.Port());
    connection.FtpFolder = u"/pub/new"_s;
    connection.SaveToConfig(config, updateConnectionKey, umUpload);
    ASSERT_TRUE(HasUpdateServer(config));
    TestReport report;
    EXPECT_TRUE(SendUpdate(updates, 0, config, report)) << report.messages.join(u'\n').toStdString();
    EXPECT_EQ(server.files, (QMap<QString, QByteArray>{{u"/pub/new/update.txt"_s, list},
                                                       {u"/pub/new/update_00001.zip"_s, "data"},
                                                       {u"/pub/new/update_00001/DE.zip"_s, "documents"}}))
        << server.commands.join(u'\n').toStdString();

    // A night without the server: nobody is told of the update. The next one brings it along.
    server.files.clear();
    const auto publish = [&](const QString &port) {
        const TVakUpdateItem &update = updates.Add();
        updates.Save();
        const QString name = u"updates/update_"_s + update.UpdNr;
        NoteAsUnsent(dir.Write(name + u".zip"_s, "data"));
        dir.Write(name + u"/DE.zip"_s, "documents");
        connection.FtpPort = port;
        connection.SaveToConfig(config, updateConnectionKey, umUpload);
        return SendUpdate(updates, updates.Count() - 1, config, report);
    };
    EXPECT_FALSE(publish(u"1"_s));
    EXPECT_FALSE(report.messages.filter(u"[E]"_s).isEmpty());
    updates.Add().Verfuegbar = false;
    NoteAsUnsent(dir.Path(u"updates\\"_s + updates.Items(2).GetZipFileName()));
    for (const QStringList &sent : {QStringList{u"00002"_s, u"00004"_s}, QStringList{u"00005"_s}}) {
        server.files.clear();
        EXPECT_TRUE(publish(QString::number(server.Port()))) << report.messages.join(u'\n').toStdString();
        QStringList expected = {u"/pub/new/update.txt"_s};
        for (const QString &number : sent) {
            const QString name = u"/pub/new/update_"_s + number;
            expected << name + u".zip"_s << name + u"/DE.zip"_s;
        }
        EXPECT_EQ(server.files.keys(), expected);
    }
}

// A new computer, or an author with a folder of his own, would take away all that dealers have not installed yet.
TEST(UpdateServer, KeepsTheUpdatesOfAnotherFolder)
{
    const StoredTempDir dir;
    TVakConfigExe config;
    config.SetMainConfigFile(dir.Path(u"main.cvk"_s), true);
    TConnectionConfig connection;
    connection.Protocol = wpFile;
    connection.FileFolder = dir.Path(u"server"_s);
    connection.SaveToConfig(config, updateConnectionKey, umUpload);
    TestReport report;
    QDateTime time = QDateTime::currentDateTime();
    const auto publish = [&](TVakUpdates &updates) {
        TVakUpdateItem &update = updates.Add();
        update.ContentTime = ContentTime::Of(time = time.addMSecs(1));
        const QString archive = updates.GetFolder() + u'\\' + update.GetZipFileName();
        NoteAsUnsent(archive);
        WriteStringToFile(archive, "data");
        updates.Save();
        return SendUpdate(updates, updates.Count() - 1, config, report);
    };
    TVakUpdates updates, others;
    updates.Folder = dir.Path(u"updates"_s);
    others.Folder = dir.Path(u"others"_s);
    EXPECT_TRUE(publish(updates)) << "the server is empty";
    updates.Add();
    updates.Save();
    EXPECT_TRUE(SendUpdate(updates, 1, config, report));
    updates.Delete(1);
    EXPECT_TRUE(publish(updates)) << "the last one brought nothing";
    updates.Delete(1);
    EXPECT_TRUE(publish(updates)) << "the last one was deleted";
    updates.Items(1).Verfuegbar = false;
    EXPECT_TRUE(publish(updates)) << "one was taken back";
    const QByteArray list = dir.Read(u"server/update.txt"_s);
    for (int i = 0; i < 5; ++i) // also under the same numbers
        EXPECT_FALSE(publish(others));
    EXPECT_EQ(report.messages.filter(u"Update 00005"_s).size(), 5) << report.messages.join(u'\n').toStdString();
    EXPECT_EQ(dir.Read(u"server/update.txt"_s), list);
    EXPECT_TRUE(publish(updates));
    QFile::remove(dir.Native(u"server/update.txt"_s));
    EXPECT_TRUE(publish(others)) << "its author begins anew";
}
