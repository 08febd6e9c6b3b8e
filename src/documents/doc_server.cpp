#include "documents/doc_server.h"

#include "base/ciphers.h"
#include "base/file_system.h"
#include "base/installation_keys.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/program_starter.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "base/wide_text.h"
#include "config/user_folder.h"

#include <QMimeDatabase>
#include <QMutex>
#include <QTcpServer>
#include <QTcpSocket>
#include <QThread>

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
constexpr quint16 FirstPort = 3000;
constexpr quint16 LastPort = 3658; // browsers refuse the next one
constexpr qsizetype MaxRequestSize = 64 * 1024;
constexpr qint64 BlockSize = 256 * 1024;

// What pages can read of each other. Each site has a port of its own, so that browsers keep its pages from all others.
struct Site {
    const QString root;  // a folder, or the only file
    const bool isForAll; // gives out only what everybody may read
    quint16 port = 0;
    const QString place = PathMap::FollowLinks(root);
    QMutex mutex;
    QHash<QString, QString> keys = {}; // by native path
    QString firstKey = {};

    void AddKey(const QString &fileName, const QString &key)
    {
        const QMutexLocker lock(&mutex);
        keys[PathMap::ToNative(fileName)] = key;
        if (firstKey.isEmpty())
            firstKey = key;
    }
    QString KeyOf(const QString &nativePath)
    {
        const QMutexLocker lock(&mutex);
        return keys.value(nativePath, firstKey);
    }
};

// Deciphered documents, for the server's thread only.
class PlainCopies
{
public:
    // The name of a plain copy; empty when the document is not enciphered with this key.
    QString Get(const QString &fileName, const QString &key)
    {
        Tidy();
        const FileStamp stamp = FileStamp::Of(fileName);
        for (Copy &copy : m_copies) {
            if (copy.source == fileName && copy.key == key && copy.stamp == stamp) {
                copy.used.start();
                return copy.file->FileName();
            }
        }
        Copy copy{fileName, key, stamp, std::make_unique<TTempFileStream>(MakeTempFileName(u"tmp"_s)), {}};
        if (!DecryptFileToStream(fileName, *copy.file, key) || !copy.file->flush())
            return {};
        copy.used.start();
        m_copies.push_back(std::move(copy));
        return m_copies.back().file->FileName();
    }
    void Clear() { m_copies.clear(); }

private:
    struct Copy {
        QString source;
        QString key;
        FileStamp stamp;
        std::unique_ptr<TTempFileStream> file;
        QElapsedTimer used;
    };

    void Tidy()
    {
        std::erase_if(m_copies, [](const Copy &copy) { return copy.used.elapsed() > 20 * 60 * 1000; });
        qint64 size = 0;
        for (const Copy &copy : m_copies)
            size += copy.file->size();
        if (size > 256'000'000 && m_copies.size() > 3)
            RemoveOldest(2);
        if (m_copies.size() > 10)
            RemoveOldest(2);
    }
    // Of those that no browser is reading any more.
    void RemoveOldest(int count)
    {
        for (; count > 0 && !m_copies.empty(); --count) {
            const auto oldest = std::max_element(m_copies.begin(), m_copies.end(), [](const Copy &a, const Copy &b) {
                return a.used.elapsed() < b.used.elapsed();
            });
            if (oldest->used.elapsed() <= 30 * 1000)
                return;
            m_copies.erase(oldest);
        }
    }

    std::vector<Copy> m_copies;
};

// What people have entered can lie beside a stranger's page, wherever the medium's settings have put it.
bool IsDatabase(QFile &file)
{
    const QByteArray start = file.peek(9);
    return start.startsWith("H:2,") || start == "H2encrypt";
}

// Browsers show what names no encoding in one of their own choice.
bool IsUndeclaredUtf8(QIODevice &file, const QByteArray &type)
{
    static const QRegularExpression named(u"\\bcharset\\b|\\bencoding\\s*="_s,
                                          QRegularExpression::CaseInsensitiveOption);
    if (!type.startsWith("text/"))
        return false;
    const QByteArray content = file.readAll();
    file.seek(0);
    return content.isValidUtf8() && (type == "text/plain" || !QString::fromLatin1(content.left(1024)).contains(named));
}

QByteArray ContentTypeOf(const QString &nativePath)
{
    static const QHash<QString, QByteArray> types = {
        {u"htm"_s, "text/html"},           {u"html"_s, "text/html"},
        {u"gif"_s, "image/gif"},           {u"bmp"_s, "image/bmp"},
        {u"jpg"_s, "image/jpeg"},          {u"jpeg"_s, "image/jpeg"},
        {u"txt"_s, "text/plain"},          {u"css"_s, "text/css"},
        {u"wav"_s, "audio/x-wav"},         {u"ico"_s, "image/x-icon"},
        {u"pdf"_s, "application/pdf"},     {u"wml"_s, "text/vnd.wap.wml"},
        {u"wbmp"_s, "image/vnd.wap.wbmp"}, {u"ppt"_s, "application/mspowerpoint"}};
    const QByteArray type = types.value(QFileInfo(nativePath).suffix().toLower());
    if (!type.isEmpty())
        return type;
    const QMimeType known = QMimeDatabase().mimeTypeForFile(nativePath, QMimeDatabase::MatchExtension);
    return known.isDefault() ? "application/binary"_ba : known.name().toLatin1();
}

struct HttpRequest {
    QByteArray method;
    QString path; // in the stored form
    QHash<QByteArray, QByteArray> headers;

    static HttpRequest Parse(const QByteArray &text)
    {
        const QList<QByteArray> lines = text.split('\n');
        const QList<QByteArray> words = lines.first().trimmed().split(' ');
        HttpRequest request{words.value(0), {}, {}};
        const QByteArray address = words.value(1).split('?').first().split('#').first();
        request.path = QString::fromUtf8(QByteArray::fromPercentEncoding(address)).replace(u'/', u'\\').mid(1);
        for (const QByteArray &line : lines.mid(1)) {
            if (const qsizetype colon = line.indexOf(':'); colon > 0)
                request.headers[line.first(colon).trimmed().toLower()] = line.sliced(colon + 1).trimmed();
        }
        return request;
    }

    // A page of the web that a name server leads here, or that asks from elsewhere, gets nothing.
    bool IsFromHere(quint16 port) const
    {
        const QByteArray end = ":" + QByteArray::number(port);
        const QByteArrayList hosts = {"127.0.0.1" + end, "localhost" + end};
        const QByteArray origin = headers.value("origin");
        return hosts.contains(headers.value("host").toLower()) &&
               (origin.isEmpty() || hosts.contains(origin.toLower().replace("http://", "")));
    }
};

// Whether the program at the other end runs under this user. Anybody on the computer can reach the port.
bool IsOfThisUser(const QTcpSocket &socket)
{
    const auto place = [](const QHostAddress &address, quint16 port) {
        // As the system writes them down: the bytes of the address as a number of this machine.
        return QByteArray::number(qToBigEndian(address.toIPv4Address()), 16).rightJustified(8, '0').toUpper() + ':' +
               QByteArray::number(port, 16).rightJustified(4, '0').toUpper();
    };
    const passwd *caller = FindCaller(); // whose browser opens the documents
    const uid_t user = caller ? caller->pw_uid : getuid();
    const QByteArray peer = place(socket.peerAddress(), socket.peerPort());
    const QByteArray own = place(socket.localAddress(), socket.localPort());
    // Programs that know both kinds of addresses stand in the second list, with longer ones that end the same way.
    for (const QString &list : {u"/proc/net/tcp"_s, u"/proc/net/tcp6"_s}) {
        QFile file(list);
        if (!file.open(QIODevice::ReadOnly))
            continue;
        for (const QByteArray &line : file.readAll().split('\n')) {
            const QList<QByteArray> columns = line.simplified().split(' ');
            if (columns.size() > 7 && columns[1].endsWith(peer) && columns[2].endsWith(own))
                return columns[7].toUInt() == user;
        }
    }
    return false;
}

// The wanted part of a file; the whole file for none and for what is not understood. False when it lies outside.
bool FindRange(const QByteArray &header, qint64 size, qint64 &first, qint64 &last)
{
    first = 0;
    last = size - 1;
    static const QRegularExpression form(u"^bytes=(\\d*)-(\\d*)$"_s);
    const QRegularExpressionMatch match = form.match(QString::fromLatin1(header));
    const QString from = match.captured(1);
    const QString to = match.captured(2);
    if (from.isEmpty() && to.isEmpty())
        return true;
    if (from.isEmpty())
        first = qMax(qint64(0), size - to.toLongLong());
    else
        first = from.toLongLong();
    if (!from.isEmpty() && !to.isEmpty())
        last = qMin(last, to.toLongLong());
    return first <= last;
}

// The rights of a file and of the folders above it, up to the given one. Links in the paths are followed.
std::vector<mode_t> ReadRights(const QString &folder, const QString &file)
{
    const QString root = PathMap::FollowLinks(folder);
    std::vector<mode_t> rights;
    for (QString place = PathMap::FollowLinks(file); place.size() >= root.size(); place = QFileInfo(place).path()) {
        struct stat entry = {};
        rights.push_back(stat(QFile::encodeName(place).constData(), &entry) == 0 ? entry.st_mode : 0);
        if (place.size() == 1)
            break;
    }
    return rights;
}

// Whether a file lies where everybody has files of his own, as in /tmp.
bool LiesAmongAll(const QString &folder, const QString &file)
{
    constexpr mode_t ofAll = S_IFDIR | S_ISVTX | S_IWOTH;
    return std::ranges::any_of(ReadRights(folder, file), [](mode_t rights) { return (rights & ofAll) == ofAll; });
}

bool CanAllRead(const QString &folder, const QString &file)
{
    return std::ranges::all_of(ReadRights(folder, file),
                               [](mode_t rights) { return rights & (S_ISDIR(rights) ? S_IXOTH : S_IROTH); });
}

// Answers one request and closes the connection.
class DocumentConnection : public QObject
{
public:
    DocumentConnection(QTcpSocket *socket, std::shared_ptr<Site> site, PlainCopies &copies)
        : QObject(socket), m_socket(*socket), m_site(std::move(site)), m_copies(copies)
    {
        connect(socket, &QTcpSocket::readyRead, this, [this] { Read(); });
        connect(socket, &QTcpSocket::bytesWritten, this, [this] { SendMore(); });
        connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
    }

private:
    void Read()
    {
        if (m_answered)
            return;
        m_request += m_socket.readAll();
        const qsizetype end = m_request.indexOf("\r\n\r\n");
        if (end < 0 && m_request.size() <= MaxRequestSize)
            return;
        m_answered = true;
        try {
            Answer(HttpRequest::Parse(m_request.left(end)));
        } catch (const std::exception &) {
            Refuse("404 Not Found");
        }
    }

    void Refuse(const QByteArray &status)
    {
        const QByteArray page =
            "<html><head><title>" + status + "</title></head><body><h1>" + status + "</h1></body></html>";
        m_socket.write("HTTP/1.1 " + status + "\r\nContent-Type: text/html\r\nContent-Length: " +
                       QByteArray::number(page.size()) + "\r\nConnection: close\r\n\r\n" + page);
        m_socket.disconnectFromHost();
    }

    void Answer(const HttpRequest &request)
    {
        if (!IsOfThisUser(m_socket) || !request.IsFromHere(m_socket.localPort()))
            return Refuse("403 Forbidden");
        const QString path = NormalPath(request.path);
        const bool withBody = request.method == "GET";
        if ((!withBody && request.method != "HEAD") || !PathMap::IsInside(m_site->root, path) || !IsExistingFile(path))
            return Refuse("404 Not Found");

        const QString native = PathMap::ToNative(path);
        const QString key = m_site->KeyOf(native);
        const QString plain = key.isEmpty() ? QString() : m_copies.Get(path, key);
        m_file.setFileName(plain.isEmpty() ? native : PathMap::ToNative(plain));
        if (!m_file.open(QIODevice::ReadOnly) || IsDatabase(m_file) ||
            (plain.isEmpty() && !IsOpenIn(m_site->place, m_file)))
            return Refuse("404 Not Found");
        // Not by its name, which can lead elsewhere by now.
        const QString opened = plain.isEmpty() ? u"/proc/self/fd/%1"_s.arg(m_file.handle()) : path;
        if (m_site->isForAll && !CanAllRead(m_site->root, opened))
            return Refuse("404 Not Found");
        SendHeader(request, native);
        if (!withBody)
            m_left = 0;
        SendMore();
    }

    void SendHeader(const HttpRequest &request, const QString &native)
    {
        const QByteArray range = request.headers.value("range");
        qint64 first = 0;
        qint64 last = 0;
        const bool found = FindRange(range, m_file.size(), first, last) || range.isEmpty();
        m_left = found ? last - first + 1 : 0;
        const bool isPart = found && m_left < m_file.size();
        const QByteArray size = QByteArray::number(m_file.size());
        QByteArray header = "HTTP/1.1 "_ba + (!found   ? "416 Range Not Satisfiable"
                                              : isPart ? "206 Partial Content"
                                                       : "200 OK");
        const QByteArray type = ContentTypeOf(native);
        header += "\r\nContent-Type: " + type + (IsUndeclaredUtf8(m_file, type) ? "; charset=utf-8" : "") +
                  "\r\nContent-Length: " + QByteArray::number(m_left) + "\r\nAccept-Ranges: bytes\r\n";
        if (isPart)
            header += "Content-Range: bytes " + QByteArray::number(first) + '-' + QByteArray::number(last) + '/' +
                      size + "\r\n";
        if (!found)
            header += "Content-Range: bytes */" + size + "\r\n";
        header +=
            "Last-Modified: " +
            QLocale::c().toString(QFileInfo(native).lastModified().toUTC(), u"ddd, dd MMM yyyy hh:mm:ss"_s).toLatin1() +
            " GMT\r\n";
        // Viewers of PDF documents fetch them piece by piece and keep the pieces.
        if (!native.endsWith(".pdf"_L1, Qt::CaseInsensitive))
            header += "Cache-Control: no-cache, must-revalidate\r\n"
                      "Cache-Control: post-check=0, pre-check=0\", \"private\"\r\n";
        m_socket.write(header + "Connection: close\r\n\r\n");
        m_file.seek(first);
    }

    void SendMore()
    {
        if (!m_file.isOpen() || m_socket.bytesToWrite() > BlockSize)
            return;
        const QByteArray block = m_file.read(qMin(BlockSize, m_left));
        m_left -= block.size();
        m_socket.write(block);
        if (m_left > 0 && !block.isEmpty())
            return;
        m_file.close();
        m_socket.disconnectFromHost();
    }

    QTcpSocket &m_socket;
    std::shared_ptr<Site> m_site;
    PlainCopies &m_copies;
    QByteArray m_request;
    bool m_answered = false;
    QFile m_file;
    qint64 m_left = 0;
};

// The thread with all that lives in it.
class DocumentServer
{
public:
    static DocumentServer &Instance()
    {
        static DocumentServer server;
        return server;
    }

    ~DocumentServer() { Stop(); }

    void BeginCatalogue(const QString &folder, const QString &projectFolder)
    {
        if (m_documentFolder == folder && m_projectFolder == projectFolder)
            return;
        m_documentFolder = folder;
        m_projectFolder = projectFolder;
        m_sites.clear(); // pages that are still open go on with theirs
    }

    // What a document needs lies in the folder of all documents or else in its own. It is there alone where the reader
    // has his files.
    QString FindRoot(const QString &fileName) const
    {
        for (const QString &folder : {m_documentFolder, UniExtractFileDir(fileName)}) {
            if (!folder.isEmpty() && PathMap::IsInside(folder, fileName) && !IsOfReader(folder) &&
                (!LiesAmongAll(folder, fileName) || CanAllRead(folder, fileName)))
                return folder;
        }
        return fileName;
    }

    // Raises CVException when no port is free; the next call tries again.
    Site &GetSite(const QString &fileName)
    {
        const QString root = FindRoot(fileName);
        const bool isForAll = root != fileName && LiesAmongAll(root, fileName);
        // An administrator can have led a link on to the next edition.
        const auto known = std::ranges::find_if(m_sites, [&, place = PathMap::FollowLinks(root)](const auto &site) {
            return site->root == root && site->isForAll == isForAll && site->place == place;
        });
        return known != m_sites.end() ? **known : Start(root, isForAll);
    }
    void ForgetCopies()
    {
        if (m_thread.isRunning())
            QMetaObject::invokeMethod(m_server, [this] { m_copies.Clear(); });
    }

private:
    // A medium can be unpacked among its reader's own files, and name any others.
    bool IsOfReader(const QString &folder) const
    {
        const QString home = PathMap::FromNative(QDir::homePath());
        return PathMap::IsInside(folder, home) ||
               (!m_projectFolder.isEmpty() &&
                (PathMap::IsInside(m_projectFolder, home) || PathMap::IsInside(folder, m_projectFolder) ||
                 PathMap::IsInside(m_projectFolder + UserFolder::sharedEntries, folder) ||
                 (PathMap::IsInside(home, folder) && !PathMap::IsInside(m_projectFolder, folder))));
    }

    Site &Start(const QString &root, bool isForAll)
    {
        auto server = std::make_unique<QTcpServer>();
        // Not the port of a page that is still open since the program ran before.
        for (int attempt = 0; attempt < 1000 && !server->isListening(); ++attempt)
            server->listen(QHostAddress::LocalHost,
                           quint16(QRandomGenerator::global()->bounded(FirstPort, LastPort + 1)));
        if (!server->isListening())
            throw CVException(TranslateText(u"!!Für die Anzeige von Dokumenten ist kein Port frei."_s));
        const auto site = m_sites.emplace_back(std::make_shared<Site>(root, isForAll, server->serverPort()));
        m_server = server.release();
        QObject::connect(m_server, &QTcpServer::newConnection, m_server, [this, server = m_server, site] {
            while (QTcpSocket *socket = server->nextPendingConnection())
                new DocumentConnection(socket, site, m_copies);
        });
        m_server->moveToThread(&m_thread);
        QObject::connect(&m_thread, &QThread::finished, m_server, &QObject::deleteLater);
        if (!m_thread.isRunning()) {
            QObject::connect(qApp, &QCoreApplication::aboutToQuit, &m_thread, [this] { Stop(); });
            m_thread.start();
        }
        return *site;
    }
    void Stop()
    {
        m_thread.quit();
        m_thread.wait();
        m_copies.Clear();
        m_sites.clear();
    }

    QThread m_thread;
    QString m_documentFolder;
    QString m_projectFolder;
    std::vector<std::shared_ptr<Site>> m_sites; // of the open catalogue
    QTcpServer *m_server = nullptr;             // the last one; all live in the thread and end with it
    PlainCopies m_copies;
};
} // namespace

QString BuildDocServerUrl(const QString &fileName, const QString &key)
{
    if (IsHttpUrl(fileName))
        return fileName;
    const QString path = NormalPath(fileName);
    Site &site = DocumentServer::Instance().GetSite(path);
    if (!key.isEmpty()) { // Read here, because the keys belong to this thread; the server finds them in memory.
        InstallationKeys::Instance().Get(InstallationKeys::FileKey);
        site.AddKey(path, key);
    }
    return u"http://127.0.0.1:%1/"_s.arg(site.port) +
           QString::fromLatin1(UrlEncodeText(QString(path).replace(u'\\', u'/')));
}

void ServeDocumentFolder(const QString &folder, const QString &projectFolder)
{
    DocumentServer::Instance().BeginCatalogue(folder, projectFolder);
}

bool IsServedAlone(const QString &fileName)
{
    return DocumentServer::Instance().FindRoot(fileName) == fileName;
}

void PurgeServedDocuments()
{
    DocumentServer::Instance().ForgetCopies();
}
