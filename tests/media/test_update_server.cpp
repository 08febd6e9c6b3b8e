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

    // Without the update nobody is told of it.
    server.files.clear();
    connection.FtpPort = u"1"_s;
    connection.SaveToConfig(config, updateConnectionKey, umUpload);
    EXPECT_FALSE(SendUpdate(updates, 0, config, report));
    EXPECT_FALSE(report.messages.filter(u"[E]"_s).isEmpty());
}
