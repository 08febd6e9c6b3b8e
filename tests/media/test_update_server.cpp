#include "media/updates/update_server.h"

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
