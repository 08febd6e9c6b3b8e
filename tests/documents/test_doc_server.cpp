/*
 * Runs the local document server against real files in a temporary folder and reads its raw HTTP
 * answers. BuildDocServerUrl turns the path of a document into an address, ServeDocumentFolder
 * says which folder the catalogue names for its documents, and Ask sends a request to such an
 * address, often with the path exchanged for that of a neighbour. Most tests settle which files a
 * page may reach from its own address, depending on folder, rights, origin and user. The others
 * cover ranges, encodings, enciphered documents and the download classes that fetch from the same
 * server.
 */
#include "documents/doc_server.h"
#include "documents/url_download.h"

#include "base/ciphers.h"
#include "base/installation_keys.h"
#include "base/path_map.h"
#include "support/event_loop.h"
#include "support/stored_temp_dir.h"
#include "support/test_report.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QProcess>
#include <QTcpSocket>

#include <sys/stat.h>
#include <unistd.h>

namespace
{
// The key folder is moved into the temporary folder before a test begins, so keys made here do not
// mix with those of the installation. dir is a member and therefore exists before the
// constructor's body runs.
class DocServer : public testing::Test
{
protected:
    DocServer() { InstallationKeys::SetFolder(dir.Native()); }

    // What the server answers to a request as it stands, with its port in place of "%1".
    static QByteArray Ask(const QString &url, const QByteArray &method, const QByteArray &headers = {})
    {
        // A plain socket is used because an HTTP client would tidy up paths with dots and set
        // headers of its own. While it waits, this thread handles no events, so the server has to
        // answer from outside this thread's event loop.
        const QUrl address(url);
        const QByteArray port = QByteArray::number(address.port());
        QTcpSocket socket;
        socket.connectToHost(u"127.0.0.1"_s, quint16(address.port()));
        // Headers that are passed in replace the Host line as well, so a caller who wants one must
        // repeat it.
        QByteArray sent = headers.isEmpty() ? "Host: 127.0.0.1:%1\r\n"_ba : headers;
        socket.write(method + ' ' + address.path(QUrl::FullyEncoded).toLatin1() + " HTTP/1.1\r\n" +
                     sent.replace("%1", port) + "\r\n");
        // The answer is complete when the server closes the connection; a server that kept it open
        // would cost five seconds for each request.
        socket.waitForDisconnected(5000);
        return socket.readAll();
    }

    StoredTempDir dir;
};
} // namespace

TEST_F(DocServer, GivesOutWholeFilesAndParts)
{
    const QString url = BuildDocServerUrl(dir.Write(u"Seite 1ä.txt"_s, "0123456789"));
    EXPECT_TRUE(url.startsWith("http://127.0.0.1:3"_L1));
    EXPECT_TRUE(url.endsWith("/Seite%201%C3%A4.txt"_L1)) << qPrintable(url);
    const QByteArray host = "Host: 127.0.0.1:%1\r\n";
    // Both ends of a range count, so 2-4 gives three bytes. An end beyond the file is cut to it:
    // 8-99 of ten bytes gives the last two. A start at 10 lies behind the last byte and gives 416,
    // while a unit other than bytes is ignored and the whole file is sent. An empty length means
    // that only the status is checked.
    const struct {
        QByteArray method;
        QByteArray range;
        QByteArray status;
        QByteArray length;
        QByteArray body;
    } cases[] = {{"GET", "", "200", "10", "0123456789"},
                 {"HEAD", "", "200", "10", ""},
                 {"GET", "bytes=2-4", "206", "3", "234"},
                 {"GET", "bytes=7-", "206", "3", "789"},
                 {"GET", "bytes=-2", "206", "2", "89"},
                 {"GET", "bytes=8-99", "206", "2", "89"},
                 {"GET", "bytes=10-", "416", "0", ""},
                 {"GET", "pages=1", "200", "10", "0123456789"},
                 {"POST", "", "404", "", ""}};
    for (const auto &[method, range, status, length, body] : cases) {
        const QByteArray answer = Ask(url, method, host + (range.isEmpty() ? ""_ba : "Range: " + range + "\r\n"));
        EXPECT_TRUE(answer.startsWith("HTTP/1.1 " + status)) << range.constData() << answer.constData();
        if (length.isEmpty())
            continue;
        EXPECT_TRUE(answer.contains("\r\nContent-Length: " + length + "\r\n")) << answer.constData();
        EXPECT_EQ(answer.mid(answer.indexOf("\r\n\r\n") + 4), body);
    }
}

TEST_F(DocServer, KeepsAllOtherFilesAndPagesOut)
{
    const QString url = BuildDocServerUrl(dir.Write(u"doc/a.htm"_s, "page"));
    dir.Write(u"secret.txt"_s, "secret");
    dir.Write(u"doc/pictures/b.png"_s, "picture");
    // What lies below the folder of the opened page is served with it, which the pictures of a
    // page need.
    EXPECT_TRUE(Ask(QString(url).replace("a.htm"_L1, "pictures/b.png"_L1), "GET").contains("picture"));
    EXPECT_TRUE(Ask(QString(url).replace("a.htm"_L1, "missing.htm"_L1), "GET").startsWith("HTTP/1.1 404"));
    EXPECT_TRUE(Ask(QString(url).replace("/a.htm"_L1, ""_L1), "GET").startsWith("HTTP/1.1 404"));
    // The way up is written with a plain slash, an encoded slash and an encoded backslash, since a
    // path may be decoded or mapped after it has been checked.
    for (const QString &other : {u"../secret.txt"_s, u"..%2Fsecret.txt"_s, u"pictures/..%5C..%5Csecret.txt"_s}) {
        const QByteArray answer = Ask(QString(url).replace("a.htm"_L1, other), "GET");
        EXPECT_TRUE(answer.startsWith("HTTP/1.1 404")) << answer.constData();
    }
    // Whoever can write there can exchange the folder while the page is open.
    dir.Write(u"own/secret.txt"_s, "secret");
    // The address stays the same, but doc now leads to another folder that does hold a secret.txt.
    // A check of the path's text alone would let it through.
    ASSERT_TRUE(QFile::rename(dir.Native(u"doc"_s), dir.Native(u"former"_s)) &&
                QFile::link(dir.Native(u"own"_s), dir.Native(u"doc"_s)));
    EXPECT_TRUE(Ask(QString(url).replace("a.htm"_L1, "secret.txt"_L1), "GET").startsWith("HTTP/1.1 404"));
    // Removes the link and not the folder behind it, then puts the real doc back, as the requests
    // below need a.htm again.
    ASSERT_TRUE(QFile::remove(dir.Native(u"doc"_s)) && QFile::rename(dir.Native(u"former"_s), dir.Native(u"doc"_s)));
    // A foreign host name, a foreign origin, the origin "null" and a missing Host are all refused,
    // although the path is right. The last request shows that the server's own origin is accepted.
    for (const char *headers : {"Host: evil.example:%1\r\n", "Host: 127.0.0.1:%1\r\nOrigin: http://evil.example\r\n",
                                "Host: 127.0.0.1:%1\r\nOrigin: null\r\n", "X: y\r\n"})
        EXPECT_TRUE(Ask(url, "GET", headers).startsWith("HTTP/1.1 403")) << headers;
    EXPECT_TRUE(Ask(url, "GET", "Host: 127.0.0.1:%1\r\nOrigin: http://127.0.0.1:%1\r\n").startsWith("HTTP/1.1 200"));
}

TEST_F(DocServer, GivesProgramsOfOtherUsersNothing)
{
    if (getuid() != 0)
        GTEST_SKIP() << "only root can run a program as another user";
    const QUrl url(BuildDocServerUrl(dir.Write(u"a.txt"_s, "secret")));
    // In bash, /dev/tcp opens a connection, here as descriptor 3. Percent signs in the path are
    // doubled because printf reads its first argument as a format. Both values go into one call of
    // arg, so a percent sign in the path is not taken for a place to fill.
    const QString request = u"exec 3<>/dev/tcp/127.0.0.1/%1; "
                            "printf 'GET %2 HTTP/1.1\\r\\nHost: 127.0.0.1:%1\\r\\n\\r\\n' >&3; cat <&3"_s.arg(
                                QString::number(url.port()), url.path(QUrl::FullyEncoded).replace(u'%', u"%%"_s));
    const auto askAs = [&](uid_t user) {
        QProcess program;
        // Runs in the child between fork and exec, where little more than plain system calls is
        // allowed. If the user cannot be changed, the child must end, or it would ask as root and
        // get the file.
        program.setChildProcessModifier([user] {
            if (setuid(user) != 0)
                _exit(1);
        });
        program.start(u"bash"_s, {u"-c"_s, request});
        program.waitForFinished();
        return program.readAllStandardOutput();
    };
    // The same script run by the server's own user gets the file, so the refusal below comes from
    // the user and not from a mistake in the script.
    EXPECT_TRUE(askAs(getuid()).endsWith("secret"));
    EXPECT_TRUE(askAs(65534).startsWith("HTTP/1.1 403"));
}

// A medium names the folder of its documents itself, and scripts in its pages read whatever is served.
TEST_F(DocServer, PagesReachTheFolderOfTheCatalogueThatTheyLieIn)
{
    for (const auto name :
         {"medium/doc/a/a.htm"_L1, "medium/doc/b.png"_L1, "private/key.txt"_L1, "intranet/a/a.htm"_L1,
          "intranet/b.png"_L1, "other/a.htm"_L1, "a.htm"_L1, "home/a.htm"_L1, "home/.ssh/key"_L1, "home/saved/a.htm"_L1,
          "home/saved/b.png"_L1, "medium/Entries/a.htm"_L1, "medium/Entries/b.png"_L1})
        dir.Write(name);
    dir.Write(u"medium/doc/entered.png"_s, "H:2,block:9"); // a database that the settings have put there
    // folder is what the catalogue names for its documents, opened are the pages shown one after
    // the other, and wanted is then asked for with the address of the last page. In the third case
    // a page of medium/doc was opened earlier, but the last one lies in other, and so b.png is
    // refused.
    const struct {
        QString folder;
        QStringList opened;
        QString wanted;
        bool served;
        // An author's catalogue is given without the folder of a medium. Its pages may then use
        // the home folder, but .ssh stays closed even there.
        bool isAuthor = false;
    } cases[] = {
        {u"medium\\doc"_s, {u"other\\a.htm"_s}, u"medium/doc/b.png"_s, false},
        {u"medium\\doc"_s, {u"medium\\doc\\a\\a.htm"_s}, u"medium/doc/b.png"_s, true},
        {u"medium\\doc"_s, {u"medium\\doc\\a\\a.htm"_s, u"other\\a.htm"_s}, u"medium/doc/b.png"_s, false},
        {u"private"_s, {u"medium\\doc\\a\\a.htm"_s}, u"private/key.txt"_s, false},
        {{}, {u"medium\\doc\\a\\a.htm"_s}, u"private/key.txt"_s, false}, // above the medium
        {u"intranet"_s, {u"intranet\\a\\a.htm"_s}, u"intranet/b.png"_s, true},
        {u"intranet"_s, {u"intranet\\a\\a.htm"_s, u"medium\\doc\\a\\a.htm"_s}, u"intranet/b.png"_s, false},
        {u"medium\\doc"_s, {u"a.htm"_s}, u"a.htm"_s, true}, // unpacked with the medium, beside the reader's own files
        {u"medium\\doc"_s, {u"a.htm"_s}, u"private/key.txt"_s, false},
        {u"medium\\doc"_s, {u"medium\\a.htm"_s}, u"medium/doc/b.png"_s, false}, // the same without a folder of its own
        {u"medium"_s, {u"medium\\doc\\a\\a.htm"_s}, u"medium/doc/b.png"_s, false},
        {u"medium\\doc"_s, {u"medium\\Entries\\a.htm"_s}, u"medium/Entries/b.png"_s, false},
        {u"medium\\Entries"_s, {u"medium\\entries\\a.htm"_s}, u"medium/Entries/b.png"_s, false},
        {u"medium\\doc"_s, {u"medium\\doc\\a\\a.htm"_s}, u"medium/doc/entered.png"_s, false},
        {u"medium\\doc"_s, {u"private\\../medium/doc/a\\a.htm"_s}, u"private/key.txt"_s, false},
        {u"medium\\doc"_s, {u"home\\a.htm"_s}, u"home/.ssh/key"_s, false}, // a page that the reader has
        {u"medium\\doc"_s, {u"home\\saved\\a.htm"_s}, u"home/saved/b.png"_s, false},
        {u"home"_s, {u"home\\saved\\a.htm"_s}, u"home/saved/b.png"_s, true, true}, // an author's own
        {u"home"_s, {u"home\\a.htm"_s}, u"home/.ssh/key"_s, false, true},
    };
    const QByteArray home = qgetenv("HOME");
    // The variable belongs to the whole process, so it is put back however the test ends.
    const auto restore = qScopeGuard([&] { qputenv("HOME", home); });
    qputenv("HOME", QFile::encodeName(dir.Native(u"home"_s)));
    for (const auto &[folder, opened, wanted, served, isAuthor] : cases) {
        // The empty call separates the cases, so that none starts with the folder of the one
        // before.
        ServeDocumentFolder({});
        ServeDocumentFolder(dir.Path(folder), isAuthor ? QString() : dir.Path(u"medium"_s));
        QString url;
        for (const QString &page : opened)
            url = BuildDocServerUrl(dir.Path(page));
        // Cuts the page's address behind the name of the temporary folder. This keeps the port and
        // whatever stands before the path, and wanted can be appended relative to that folder.
        const QString place =
            url.first(url.indexOf(QFileInfo(dir.Native()).fileName())) + QFileInfo(dir.Native()).fileName();
        EXPECT_EQ(Ask(place + u'/' + wanted, "GET").startsWith("HTTP/1.1 200"), served)
            << qPrintable(folder + u" "_s + opened.join(u' '));
    }
}

// Then its folders are joined with those that the reader has.
TEST_F(DocServer, PagesOfAMediumUnpackedIntoTheHomeGetNothingElse)
{
    dir.Write(u".ssh/manual.htm"_s);
    dir.Write(u".ssh/id_rsa"_s);
    const QByteArray home = qgetenv("HOME");
    const auto restore = qScopeGuard([&] { qputenv("HOME", home); });
    // Both rounds use the same files, and only HOME differs. If the medium's folder is the home,
    // id_rsa gives 404, otherwise it does not; the opened page itself is served in both.
    for (const bool isHome : {false, true}) {
        qputenv("HOME", isHome ? QFile::encodeName(dir.Native()) : "/nowhere"_ba);
        ServeDocumentFolder({});
        ServeDocumentFolder(dir.Path(u".ssh"_s), dir.Path());
        const QString page = BuildDocServerUrl(dir.Path(u".ssh\\manual.htm"_s));
        EXPECT_TRUE(Ask(page, "GET").startsWith("HTTP/1.1 200"));
        EXPECT_EQ(Ask(QString(page).replace("manual.htm"_L1, "id_rsa"_L1), "GET").startsWith("HTTP/1.1 404"), isHome);
    }
}

// As in /tmp, or in a share where each may delete only what is his.
TEST_F(DocServer, PagesInAFolderForAllGetOnlyWhatEverybodyMayRead)
{
    // own/key.txt could be read by everybody, but its folder has the rights 0700, so others cannot
    // get to it. The rights of the folders above a file count as well as its own.
    const std::pair<QString, int> files[] = {{u"manual.htm"_s, 0644},
                                             {u"pictures/a.png"_s, 0644},
                                             {u"krb5cc_1000"_s, 0600},
                                             {u"own/key.txt"_s, 0644},
                                             {u"private.htm"_s, 0600}};
    for (const auto &[name, rights] : files) {
        const QString file = PathMap::ToNative(dir.Write(u"docs/all/"_s + name));
        chmod(QFile::encodeName(file).constData(), mode_t(rights));
    }
    // Set explicitly, because the rights of newly made folders depend on the umask. In 01777 the
    // leading 1 is the sticky bit: all may write there, but delete only their own files.
    for (const auto &[name, rights] : {std::pair("", 0755),
                                       {"/docs", 0755},
                                       {"/docs/all", 01777},
                                       {"/docs/all/pictures", 0755},
                                       {"/docs/all/own", 0700}})
        chmod((QFile::encodeName(dir.Native()) + name).constData(), mode_t(rights));
    // The folder for all lies below the documents in the first round and is the documents folder
    // itself in the second.
    for (const QString &documents : {u"docs"_s, u"docs\\all"_s}) {
        ServeDocumentFolder({});
        ServeDocumentFolder(dir.Path(documents), dir.Path(u"medium"_s));
        const QString page = BuildDocServerUrl(dir.Path(u"docs\\all\\manual.htm"_s));
        const auto isServed = [&](const QString &name) {
            return Ask(QString(page).replace("manual.htm"_L1, name), "GET").startsWith("HTTP/1.1 200");
        };
        EXPECT_TRUE(isServed(u"manual.htm"_s));
        EXPECT_TRUE(isServed(u"pictures/a.png"_s));
        for (const QString &name : {u"krb5cc_1000"_s, u"own/key.txt"_s, u"private.htm"_s})
            EXPECT_FALSE(isServed(name)) << qPrintable(name);
        // The same file was refused a moment ago as a neighbour of manual.htm. Opening it by
        // itself gives it out, so this has to come after the refusals.
        const QString own = BuildDocServerUrl(dir.Path(u"docs\\all\\private.htm"_s)); // that the reader has opened
        EXPECT_TRUE(Ask(own, "GET").startsWith("HTTP/1.1 200"));
    }
}

// A page stays open in the browser, and its scripts with it.
TEST_F(DocServer, PagesOfAFormerCatalogueGetNothingOfTheNextOne)
{
    for (const auto name : {"stranger/doc/a.htm"_L1, "stranger/doc/b.htm"_L1, "own/doc/a.htm"_L1})
        dir.Write(name);
    ServeDocumentFolder(dir.Path(u"stranger\\doc"_s), dir.Path(u"stranger"_s));
    const QString former = BuildDocServerUrl(dir.Path(u"stranger\\doc\\a.htm"_s));
    // Follows the first folder without an empty call between them, as when one catalogue is opened
    // after another.
    ServeDocumentFolder(dir.Path(u"own\\doc"_s), dir.Path(u"own"_s));
    const QString own = BuildDocServerUrl(dir.Path(u"own\\doc\\a.htm"_s));
    EXPECT_TRUE(Ask(own, "GET").startsWith("HTTP/1.1 200"));
    // With its old address the former page still gets b.htm from its own folder, but nothing from
    // the new one. Nor may it ask at the new address: the request below names the former address
    // as its origin, 17 characters up to the port and four for its digits.
    EXPECT_TRUE(Ask(QString(former).replace("stranger/doc/a"_L1, "own/doc/a"_L1), "GET").startsWith("HTTP/1.1 404"));
    EXPECT_TRUE(Ask(QString(former).replace("/a.htm"_L1, "/b.htm"_L1), "GET").startsWith("HTTP/1.1 200"));
    EXPECT_TRUE(Ask(own, "GET", "Host: 127.0.0.1:%1\r\nOrigin: "_ba + former.left(21).toLatin1() + "\r\n")
                    .startsWith("HTTP/1.1 403"));
}

TEST_F(DocServer, PagesGoOnWithTheNextEditionBehindALink)
{
    const QString link = dir.Native(u"current"_s);
    // Given once, before the link exists, so the folder cannot be tied to what the link led to at
    // that time. Each edition gets a freshly built address, unlike the exchanged folder further
    // up, where the old address was used again.
    ServeDocumentFolder(dir.Path(u"current"_s));
    for (const QString &edition : {u"first"_s, u"second"_s}) {
        dir.Write(edition + u"/a.htm"_s, edition.toLatin1());
        // Finds nothing to remove in the first round, so its result is not checked.
        QFile::remove(link);
        ASSERT_TRUE(QFile::link(dir.Native(edition), link));
        EXPECT_TRUE(Ask(BuildDocServerUrl(dir.Path(u"current\\a.htm"_s)), "GET").endsWith(edition.toLatin1()));
    }
}

TEST_F(DocServer, NamesTheEncodingThatTextsDoNotName)
{
    // The type is compared up to the line end, so a plain text/html means that no charset follows.
    // In b.htm the byte D6 before an l is not valid UTF-8, c.htm names its encoding itself, and
    // e.txt begins with the mark of UTF-16. Its literal needs _ba, which keeps the zero bytes
    // inside.
    const struct {
        const char *name;
        QByteArray content;
        QByteArray type;
    } cases[] = {{"a.htm", "<p>Ölablassschraube", "text/html; charset=utf-8"},
                 {"b.htm", "<p>\xD6lablassschraube", "text/html"},
                 {"c.htm", "<meta charset='iso-8859-1'><p>Oel", "text/html"},
                 {"d.txt", "Öl", "text/plain; charset=utf-8"},
                 {"e.txt", "\xFF\xFEO\0l\0"_ba, "text/plain"},
                 {"f.png", "Öl", "image/png"}};
    for (const auto &[name, content, type] : cases) {
        const QByteArray answer = Ask(BuildDocServerUrl(dir.Write(QLatin1String(name), content)), "GET");
        EXPECT_TRUE(answer.contains("\r\nContent-Type: " + type + "\r\n")) << answer.constData();
    }
}

TEST_F(DocServer, DeciphersEachDocumentWithItsKeyAndSeesNewVersions)
{
    // Enciphers the content under the given key and returns an address that was built with this
    // key. The plain copy is overwritten each time.
    const auto write = [&](const QString &name, const QByteArray &content, const QString &key) {
        EncryptFileToFile(dir.Write(u"plain"_s, content), dir.Path(name), key);
        return BuildDocServerUrl(dir.Path(name), key);
    };
    const QByteArray large(3'000'000, 'x');
    const QString first = write(u"a.txt"_s, "first" + large, u"one"_s);
    const QString second = write(u"b.txt"_s, "second", u"two"_s);
    EXPECT_TRUE(Ask(first, "GET").endsWith("first" + large));
    EXPECT_TRUE(Ask(second, "GET").endsWith("second"));
    // Each text has six characters and is written right after the other, so neither size nor date
    // shows the change. The address stays the one from above.
    for (const char *text : {"third ", "fourth", "fifth "}) { // as long, and dated alike
        write(u"b.txt"_s, text, u"two"_s);
        EXPECT_TRUE(Ask(second, "GET").endsWith(text));
    }
    // Clearing what was deciphered must not end the address: the next request deciphers the file
    // again.
    PurgeServedDocuments();
    EXPECT_TRUE(Ask(second, "GET").endsWith("fifth "));
}

TEST_F(DocServer, DownloadsAreWholeOrNotThere)
{
    const QString url = BuildDocServerUrl(dir.Write(u"a.txt"_s, "text"));
    TCVDownloadUrl download;
    EXPECT_TRUE(download.Download(url, dir.Path(u"copy.txt"_s)));
    EXPECT_EQ(dir.Read(u"copy.txt"_s), "text");
    EXPECT_TRUE(download.Messages().isEmpty());

    // A failed download leaves no file behind, not even an empty one or one with the server's
    // error page.
    EXPECT_FALSE(download.Download(url + u"x"_s, dir.Path(u"missing.txt"_s)));
    EXPECT_EQ(dir.Read(u"missing.txt"_s), "<missing>");
    EXPECT_EQ(download.Messages().value(0), u"StatusCode: 404, Message: Not Found"_s);
    EXPECT_FALSE(download.Download(u"http://127.0.0.1:1/"_s, dir.Path(u"missing.txt"_s)));
    EXPECT_FALSE(download.Download(u"file:///etc/passwd"_s, dir.Path(u"missing.txt"_s)));
    EXPECT_EQ(dir.Read(u"missing.txt"_s), "<missing>");

    TestReport report;
    QBuffer target;
    target.open(QIODevice::WriteOnly);
    FileTransfer().Get(url, target, report);
    // The length of "text", so the report learns the full size from the answer. Once cancelled,
    // the same transfer ends with an exception instead of a result.
    EXPECT_EQ(report.max, 4);
    report.Cancel();
    EXPECT_THROW(FileTransfer().Get(url, target, report), CVException);
}
