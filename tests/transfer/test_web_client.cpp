/*
 * Runs the client against small servers in the same process and checks the files, errors and
 * requests that result, for HTTP, FTP, proxies and plain folders. The fixture gathers what the
 * callbacks tell; these lists grow during a test and are not cleared between runs, so the expected
 * values cover all runs so far. UseWeb() or UseFtp() points the client to a server, then Fetch()
 * replaces the jobs with a single one and runs it.
 */
#include "media/transfer/web_client.h"

#include "support/event_loop.h"
#include "support/stored_temp_dir.h"
#include "support/test_report.h"
#include "support/test_servers.h"

#include <QBuffer>
#include <QTcpServer>

namespace
{
class WebClient : public testing::Test
{
protected:
    WebClient()
    {
        SetKind(umDownload);
        client.DownloadFolder = dir.Path();
        client.OnError = [this](int code, const QString &message) {
            errors << code;
            messages << message;
        };
        client.OnFileDone = [this](int index) { done << index; };
    }

    // Loads the defaults for one direction from a configuration without entries. This can
    // overwrite what UseWeb() or UseFtp() have set, so it has to come before them.
    void SetKind(TConnectionConfigType kind)
    {
        TVakConfigExe config;
        config.SetMainConfigFile(dir.Path(u"main.cvk"_s), true);
        client.ConnectionConfig.LoadFromConfig(config, u"USER\\Update"_s, kind);
    }
    // Leaves the protocol alone and relies on the default, which is HTTP.
    void UseWeb(const TestWebServer &server) { client.ConnectionConfig.HttpUrl = server.Url(u"/upd/"_s); }
    void UseFtp(const TestFtpServer &server, const QString &folder)
    {
        client.ConnectionConfig.Protocol = wpFtp;
        client.ConnectionConfig.FtpServer = u"127.0.0.1"_s;
        client.ConnectionConfig.FtpPort = QString::number(server.Port());
        client.ConnectionConfig.FtpFolder = folder;
    }
    // Earlier jobs are dropped, so the result speaks for this file alone.
    bool Fetch(const QString &name)
    {
        client.ClearJobs();
        client.AddJob(name);
        return client.RunJobs();
    }

    const StoredTempDir dir;
    TCVWebClient client;
    QList<int> errors;
    QStringList messages;
    QList<int> done;
};
} // namespace

TEST_F(WebClient, LogsInAndNamesFilesAsPeopleDo)
{
    TestWebServer server;
    server.login = u"Jörg:pass word"_s;
    // The percent sign, the hash, the blank and the umlaut all have to be encoded by the client,
    // or the server would look for another path.
    server.files[u"/upd/00012/Türen 100% #1.zip"_s] = "content";
    UseWeb(server);
    client.ConnectionConfig.HttpUserId = u"Jörg"_s;
    client.ConnectionConfig.HttpPassword = u"pass word"_s;
    client.Cookies[u"a"_s] = u"1"_s;
    client.Cookies[u"b"_s] = u"2"_s;
    EXPECT_TRUE(Fetch(u"00012\\Türen 100% #1.zip"_s));
    // The folder of the job is part of the address only; the file lands directly in the download
    // folder.
    EXPECT_EQ(dir.Read(u"Türen 100% #1.zip"_s), "content");
    EXPECT_TRUE(server.requests.last().contains("Cookie: a=1; b=2\r\n"));
    // RequestUrl() takes an address that is already encoded, and "%25" must not be encoded once
    // more.
    EXPECT_EQ(client.RequestUrl(server.Url(u"/upd/00012/Türen 100%25 %231.zip"_s)), "content"_ba);

    client.ConnectionConfig.HttpPassword = u"wrong"_s;
    EXPECT_FALSE(Fetch(u"00012\\Türen 100% #1.zip"_s));
    EXPECT_EQ(client.RequestUrl(server.Url(u"/"_s)), std::nullopt);
    // A wrong password is told with the status of the server, by a job and by RequestUrl() alike.
    EXPECT_EQ(errors, (QList<int>{401, 401}));
}

// A file that was there stays as it is, and no page of an error takes its place.
TEST_F(WebClient, TellsEachFailureAndGoesOn)
{
    TestWebServer server;
    server.files = {
        {u"/upd/a.zip"_s, "first"}, {u"/upd/b.zip"_s, QByteArray(100'000, 'b')}, {u"/upd/c.zip"_s, "third"}};
    // The hook runs before the answer, so the cut applies to the very request it looks at: b.zip
    // promises 100'000 bytes and ends after 50'000.
    server.onRequest = [&] { server.cutAfter = server.requests.last().contains("b.zip") ? 50'000 : -1; };
    UseWeb(server);
    dir.Write(u"b.zip"_s, "old");
    for (const auto &name : {u"a.zip"_s, u"b.zip"_s, u"none.zip"_s})
        client.AddJob(name);
    client.AddJob(u"c.zip"_s, u"new.zip"_s);
    // This target lies outside the download folder and is refused.
    client.AddJob(u"c.zip"_s, u"..\\new.zip"_s);
    EXPECT_FALSE(client.RunJobs());
    // Job 3 stores its file as well, but only job 0, which ended before the first failure, is
    // expected to be told as done.
    EXPECT_EQ(done, QList<int>{0});
    // In the order of the jobs: b.zip breaks off, none.zip is not there, and the last target is
    // refused. Where no status of the server tells of the failure, the code is -1.
    EXPECT_EQ(errors, (QList<int>{-1, 404, -1}));
    // The "old" in the middle shows that half a download does not replace the file that was there.
    EXPECT_EQ(dir.Read(u"a.zip"_s) + dir.Read(u"b.zip"_s) + dir.Read(u"new.zip"_s), "firstoldthird");
    EXPECT_EQ(dir.Read(u"none.zip"_s), "<missing>");
}

TEST_F(WebClient, AnswersWithoutEndAreCutOff)
{
    TestWebServer server;
    server.files = {{u"/upd/a.txt"_s, QByteArray(2'000'000, 'a')}, {u"/endless"_s, QByteArray(11'000'000, 'b')}};
    UseWeb(server);
    dir.Write(u"there/a.txt"_s, QByteArray(2'000'000, 'a'));
    // The same file passes before the limit is set, so the limit alone explains the failures
    // below.
    EXPECT_TRUE(Fetch(u"a.txt"_s));
    client.MaxSize = 1'000'000;
    dir.Write(u"a.txt"_s, "old");
    EXPECT_FALSE(Fetch(u"a.txt"_s));
    client.ConnectionConfig.Protocol = wpFile;
    client.ConnectionConfig.FileFolder = dir.Path(u"there"_s);
    EXPECT_FALSE(Fetch(u"a.txt"_s));
    client.ConnectionConfig.Protocol = wpHttp;
    EXPECT_EQ(client.RequestUrl(server.Url(u"/endless"_s)), std::nullopt);
    // One message each from the download, the copy from a folder and RequestUrl().
    EXPECT_EQ(messages.filter(u"zu groß"_s).size(), 3) << messages.join(u'\n').toStdString();
    EXPECT_EQ(dir.Read(u"a.txt"_s), "old");

    // A huge page of an error must not be read to its end: less than a tenth of its 30'000'000
    // bytes may be counted, and the reason told is still 404.
    server.errorPage = QByteArray(30'000'000, 'c');
    TestReport report;
    client.ClearJobs();
    client.AddJob(u"none.txt"_s);
    EXPECT_FALSE(client.RunJobs(report));
    EXPECT_EQ(errors.last(), 404);
    EXPECT_LT(report.position, 3'000'000);
}

TEST_F(WebClient, AsksOnceAboutAnUnknownCertificateBeforeItSendsThePassword)
{
    TestWebServer server(dir.Native());
    server.files[u"/upd/a.zip"_s] = "content";
    UseWeb(server);
    client.ConnectionConfig.HttpPassword = u"secret"_s;
    // Nobody can be asked yet, and an unknown certificate is then refused.
    EXPECT_FALSE(Fetch(u"a.zip"_s));

    QList<ServerCertificate> asked;
    bool answer = false;
    client.OnSSLAuth = [&](const ServerCertificate &certificate) {
        asked << certificate;
        return answer;
    };
    EXPECT_FALSE(Fetch(u"a.zip"_s));
    // The connection ended before any request was sent, and with it the password stayed here.
    EXPECT_TRUE(server.requests.isEmpty());
    EXPECT_EQ(errors, (QList<int>{-1, -1}));
    // The comma inside "Example, Inc." must not split the name into two entries.
    EXPECT_EQ(asked.value(0).issuer, (QStringList{u"O=Example, Inc."_s, u"CN=other.example"_s}));
    // It is for another server too.
    EXPECT_TRUE(asked.value(0).status.contains("self-signed"_L1) && asked[0].status.contains("IP address"_L1));

    answer = true;
    EXPECT_TRUE(Fetch(u"a.zip"_s));
    EXPECT_TRUE(Fetch(u"a.zip"_s));
    // One question was refused and one accepted. The second download after the yes did not ask
    // again.
    EXPECT_EQ(asked.size(), 2);

    // The answer was for that server alone.
    const StoredTempDir other;
    TestWebServer stranger(other.Native());
    UseWeb(stranger);
    answer = false;
    EXPECT_FALSE(Fetch(u"a.zip"_s));
    EXPECT_EQ(asked.size(), 3);
    // The answer would still be no, so the download succeeds only because certificates are no
    // longer checked.
    client.ConnectionConfig.HttpWithCert = false;
    stranger.files = server.files;
    EXPECT_TRUE(Fetch(u"a.zip"_s));
}

TEST_F(WebClient, GoesThroughAProxy)
{
    TestWebServer proxy;
    TestWebServer web;
    TestFtpServer ftp;
    web.files[u"/upd/a.zip"_s] = "web";
    ftp.files[u"/home/b.zip"_s] = "ftp";
    TConnectionConfig &connection = client.ConnectionConfig;
    connection.HttpProxy = connection.FtpProxy = {.WithProxy = true,
                                                  .Host = u"127.0.0.1"_s,
                                                  .Port = QString::number(proxy.Port()),
                                                  .UserId = u"user"_s,
                                                  .Password = u"secret"_s};
    UseWeb(web);
    // The proxy has no files of its own and would answer a plain GET with 404, so the content can
    // only come through a tunnel.
    EXPECT_TRUE(Fetch(u"a.zip"_s));
    UseFtp(ftp, {});
    connection.FtpPassive = false; // the server could not reach this computer
    EXPECT_TRUE(Fetch(u"b.zip"_s));
    EXPECT_EQ(dir.Read(u"a.zip"_s) + dir.Read(u"b.zip"_s), "webftp");
    // One tunnel goes to the web server, one carries the commands of FTP and one its file. The
    // client therefore opened the data connection itself, although passive is off.
    ASSERT_EQ(proxy.requests.size(), 3); // FTP has a connection for the file
    for (const QByteArray &request : proxy.requests)
        EXPECT_TRUE(request.contains("Proxy-Authorization: Basic " + "user:secret"_ba.toBase64())) << request.data();
}

TEST_F(WebClient, FindsFilesInFoldersOfFtp)
{
    TestFtpServer server;
    server.files = {{u"/home/a.zip"_s, "a"}, {u"/home/pub/upd/12/DE b.zip"_s, "b"}, {u"/srv/upd/c.zip"_s, {}}};
    // The first two folders are relative to "/home", where the server starts; the third begins at
    // the root. The last file is empty and must still be made.
    const struct {
        QString folder;
        QString name;
        QByteArray content;
    } cases[] = {{{}, u"a.zip"_s, "a"}, {u"pub\\upd"_s, u"12/DE b.zip"_s, "b"}, {u"/srv/upd/"_s, u"c.zip"_s, {}}};
    for (const bool passive : {true, false}) {
        client.ConnectionConfig.FtpPassive = passive;
        for (const auto &[folder, name, content] : cases) {
            UseFtp(server, folder);
            EXPECT_TRUE(Fetch(name)) << messages.join(u'\n').toStdString();
            EXPECT_EQ(dir.Read(name.section(u'/', -1)), content);
        }
    }
    // One for each of the three cases in the active round, none in the passive one.
    EXPECT_EQ(server.commands.filter(u"EPRT"_s).size(), 3);
    EXPECT_FALSE(Fetch(u"none.zip"_s));
    EXPECT_EQ(errors, QList<int>{-1});
}

TEST_F(WebClient, SendsFiles)
{
    SetKind(umUpload);
    dir.Write(u"a.zip"_s, "content");
    dir.Write(u"empty.zip"_s, {});
    TestWebServer web;
    web.files[u"/upd"_s] = "thanks";
    UseWeb(web);
    EXPECT_TRUE(Fetch(u"a.zip"_s));
    // The address was set as "/upd/", but a form is sent to it without the last slash.
    EXPECT_TRUE(web.requests.value(0).startsWith("POST /upd "));
    EXPECT_TRUE(web.requests.value(0).contains("name=\"UploadFile\"; filename=\"a.zip\""));
    // The blank line ends the head of the form's part, and the content follows byte for byte up to
    // the line break before the boundary.
    EXPECT_TRUE(web.requests.value(0).contains("\r\n\r\ncontent\r\n"));

    TestFtpServer ftp;
    UseFtp(ftp, u"pub"_s);
    client.ClearJobs();
    client.AddJob(u"a.zip"_s, u"new.zip"_s);
    client.AddJob(u"empty.zip"_s);
    EXPECT_TRUE(client.RunJobs());
    // The server stores a file only when its data connection has closed, and that can be after the
    // run has ended.
    EXPECT_TRUE(WaitUntil([&] { return ftp.files.size() == 2; }));
    EXPECT_EQ(ftp.files,
              (QMap<QString, QByteArray>{{u"/home/pub/new.zip"_s, "content"}, {u"/home/pub/empty.zip"_s, {}}}));

    client.ConnectionConfig.Protocol = wpFile;
    client.ConnectionConfig.FileFolder = dir.Path(u"server"_s);
    // The folder "server" is not there yet, so the client has to make it.
    EXPECT_TRUE(Fetch(u"a.zip"_s));
    EXPECT_EQ(dir.Read(u"server/a.zip"_s), "content");
    for (const auto protocol : {wpHttp, wpFtp, wpFile}) {
        client.ConnectionConfig.Protocol = protocol;
        EXPECT_FALSE(Fetch(u"none.zip"_s));
    }
    // A missing file to send gives -1 with HTTP and FTP, and 2 with a folder as the target.
    EXPECT_EQ(errors, (QList<int>{-1, -1, 2}));
}

TEST_F(WebClient, EndsTheRunWhenItIsCancelled)
{
    TestWebServer server;
    server.files[u"/upd/a.zip"_s] = QByteArray(10'000'000, 'a');
    TestReport report;
    // Cancels while the second request waits for its answer, so the first file is complete and the
    // third is never asked for.
    server.onRequest = [&] {
        if (server.requests.size() == 2)
            report.Cancel();
    };
    UseWeb(server);
    for (const auto &name : {u"1.zip"_s, u"2.zip"_s, u"3.zip"_s})
        client.AddJob(u"a.zip"_s, name);
    EXPECT_FALSE(client.RunJobs(report));
    EXPECT_EQ(server.requests.size(), 2);
    EXPECT_EQ(done, QList<int>{0});
    EXPECT_EQ(report.max, 10'000'000);
    // A cancelled run fails, but it is not told as an error.
    EXPECT_TRUE(errors.isEmpty());
    // Hidden files are listed too, so that no partly received file stays behind.
    EXPECT_EQ(QDir(dir.Native()).entryList({u"*.zip"_s, u".new*"_s}, QDir::Files | QDir::Hidden),
              QStringList{u"1.zip"_s});
}

TEST_F(WebClient, LeavesServersThatFallSilent)
{
    QTcpServer server; // the system takes connections for it
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    client.ConnectionConfig.HttpUrl = u"http://127.0.0.1:%1"_s.arg(server.serverPort());
    client.AddJob(u"a.zip"_s);
    TestReport report;
    // Cancels at the first sign of progress. The client must react although the server sends
    // nothing.
    report.onShow = [&] { report.Cancel(); };
    QElapsedTimer time;
    time.start();
    EXPECT_FALSE(client.RunJobs(report));
    // restart() also sets the clock back, so the check at the end measures the second part alone.
    EXPECT_LT(time.restart(), 5000);

    FileTransfer transfer;
    // Nobody cancels this time; only the limit of one second can end the wait.
    transfer.TimeoutSeconds = 1;
    QBuffer target;
    target.open(QIODevice::WriteOnly);
    EXPECT_THROW(transfer.Get(client.ConnectionConfig.HttpUrl, target), CVException);
    EXPECT_LT(time.elapsed(), 5000);
}
