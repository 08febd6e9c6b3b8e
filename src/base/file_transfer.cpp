/*
 * Fetches and sends files over HTTP, HTTPS and FTP with libcurl while the program's windows stay
 * alive. Each public operation builds a short-lived RunningTransfer, gives it a target, a form or
 * a source, and then calls Run, which turns failures into exceptions. Run calls Perform, which
 * repeats the transfer after an accepted certificate or a refused upload folder, and PerformAlive
 * drives one pass. Meanwhile libcurl calls back for data, headers, progress and certificates.
 * These callbacks leave what they find in the RunningTransfer and the status in the caller's
 * FileTransfer, where Run looks once libcurl has returned.
 */
#include "base/file_transfer.h"

#include "base/app_loop.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "base/wide_text.h"

#include <curl/curl.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

#include <QUrl>

#include <sys/socket.h>

namespace
{
// Gives one "key=value" text for each entry of the name, in the order of the certificate.
QStringList PartsOfName(const X509_NAME *name)
{
    QStringList parts;
    for (int i = 0; i < X509_NAME_entry_count(name); ++i) {
        const X509_NAME_ENTRY *entry = X509_NAME_get_entry(name, i);
        const char *key = OBJ_nid2sn(OBJ_obj2nid(X509_NAME_ENTRY_get_object(entry)));
        unsigned char *value = nullptr;
        // A negative size means that the value could not be converted. It counts as 0 below, so
        // the part then ends after the "=".
        const int size = ASN1_STRING_to_UTF8(&value, X509_NAME_ENTRY_get_data(entry));
        parts << QString::fromLatin1(key) + u'=' + QString::fromUtf8(reinterpret_cast<char *>(value), qMax(0, size));
        OPENSSL_free(value);
    }
    return parts;
}

ServerCertificate Describe(const QUrl &server, const X509 *certificate, const QStringList &problems)
{
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    // The digest covers the whole certificate and is the key in AcceptedCertificates, so a renewed
    // certificate of the same server is asked about again.
    X509_digest(certificate, EVP_sha256(), digest, &size);
    constexpr int httpsPort = 443;
    // An address without a port is shown with ":443", one that names 8443 with ":8443".
    return {.server = server.host() + u':' + QString::number(server.port(httpsPort)),
            .subject = PartsOfName(X509_get_subject_name(certificate)),
            .issuer = PartsOfName(X509_get_issuer_name(certificate)),
            .status = problems.join(u", "_s),
            .digest = QByteArray(reinterpret_cast<char *>(digest), int(size))};
}

// All that is wrong with the certificate of a server; empty when the system trusts it.
QStringList FindProblems(X509_STORE_CTX *certificates)
{
    // The index is reserved once for the process. Being static, it can be used in the callback
    // below without a capture, which a plain function pointer for OpenSSL could not have.
    static const int index = X509_STORE_CTX_get_ex_new_index(0, nullptr, nullptr, nullptr, nullptr);
    QStringList problems;
    X509_STORE_CTX_set_ex_data(certificates, index, &problems);
    X509_STORE_CTX_set_verify_cb(certificates, [](int isGood, X509_STORE_CTX *certificates) {
        auto &problems = *static_cast<QStringList *>(X509_STORE_CTX_get_ex_data(certificates, index));
        const int error = X509_STORE_CTX_get_error(certificates);
        const QString text = QString::fromLatin1(X509_verify_cert_error_string(error));
        // The same error can come up for several certificates of the chain; it is listed once.
        if (!isGood && !problems.contains(text))
            problems << text;
        return 1; // go on, to find the others
    });
    // Verification can also fail without a call of the callback. The general text keeps the list
    // from being empty then, since the caller takes an empty list as success.
    if (X509_verify_cert(certificates) <= 0 && problems.isEmpty())
        problems << QString::fromLatin1(X509_verify_cert_error_string(X509_V_ERR_UNSPECIFIED));
    return problems;
}

// The windows live on between the pieces, and that of the run can cancel it also while nothing comes.
CURLcode PerformAlive(CURL *curl, RunReport &report)
{
    // Declared before the guard below, so that it is destroyed after it: the handle has to leave
    // the multi handle before that is cleaned up. Perform can then add the same handle to a new
    // one for its next pass.
    const std::unique_ptr<CURLM, decltype(&curl_multi_cleanup)> multi(curl_multi_init(), curl_multi_cleanup);
    curl_multi_add_handle(multi.get(), curl);
    const auto removed = qScopeGuard([&] {
        // libcurl would say goodbye to an FTP server and wait for its answer, for up to two minutes.
        curl_socket_t socket = CURL_SOCKET_BAD;
        if (curl_easy_getinfo(curl, CURLINFO_ACTIVESOCKET, &socket) == CURLE_OK && socket != CURL_SOCKET_BAD)
            shutdown(socket, SHUT_RDWR);
        curl_multi_remove_handle(multi.get(), curl);
    });
    // The wait ends early when data comes and after 20 ms otherwise, so a cancelled report is
    // noticed soon even with a silent server. ProcessMessages may run other code of the program,
    // so the settings, the report and the devices have to live until this returns.
    for (int running = 1; running;) {
        if (curl_multi_perform(multi.get(), &running) != CURLM_OK)
            return CURLE_FAILED_INIT;
        if (running)
            curl_multi_poll(multi.get(), nullptr, 0, 20, nullptr);
        AppLoop::ProcessMessages();
        if (report.Cancelled())
            return CURLE_ABORTED_BY_CALLBACK;
    }
    int left = 0;
    // The message belongs to the multi handle. Its result is copied into the return value before
    // the guard removes the handle.
    const CURLMsg *message = curl_multi_info_read(multi.get(), &left);
    return message ? message->data.result : CURLE_FAILED_INIT;
}
} // namespace

// One transfer, with what libcurl asks and tells meanwhile.
class RunningTransfer
{
public:
    // Keeps references to the settings and the report; both have to outlive the transfer.
    RunningTransfer(FileTransfer &settings, const QString &url, RunReport &report);

    template <typename Value>
    void Set(CURLoption option, Value value)
    {
        // The function takes variable arguments, so nothing converts the value to the type that
        // the option expects. That is why callers write 1L, long(...) or curl_off_t(...): a plain
        // int could be read wrongly.
        curl_easy_setopt(m_curl.get(), option, value);
    }
    void Receive(QIODevice &target) { m_target = &target; }
    void SendForm(const QString &field, const QString &fileName);
    void Send(QIODevice &source);
    void Run();

private:
    void SetText(CURLoption option, const QString &text) { Set(option, text.toUtf8().constData()); } // it is copied
    void SetServers();
    CURLcode Perform();
    QUrl GetServer() const;

    // Plain functions for libcurl, which hands back the pointer to the transfer. They don't throw
    // errors of files through its C code but keep them in m_fileError, and Run raises them.
    static size_t Write(char *data, size_t size, size_t count, RunningTransfer *transfer);
    static size_t Read(char *data, size_t size, size_t count, RunningTransfer *transfer);
    static size_t ReadHeader(char *data, size_t size, size_t count, RunningTransfer *transfer);
    static int TellProgress(RunningTransfer *transfer, curl_off_t toReceive, curl_off_t received, curl_off_t toSend,
                            curl_off_t sent);
    static CURLcode PrepareTls(CURL *curl, SSL_CTX *tls, RunningTransfer *transfer);
    static int CheckCertificate(X509_STORE_CTX *certificates, void *context);

    FileTransfer &m_settings;
    const QString m_url;
    RunReport &m_report;
    std::unique_ptr<curl_mime, decltype(&curl_mime_free)> m_form; // has to outlive the handle
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> m_curl;
    QIODevice *m_target = nullptr; // null: nobody wants the answer
    QIODevice *m_source = nullptr;
    curl_off_t m_total = 0; // not known
    qint64 m_received = 0;
    qint64 m_ignored = 0;
    std::optional<EStreamError> m_fileError;
    std::optional<ServerCertificate> m_refused;
    char m_error[CURL_ERROR_SIZE] = "";
};

// Results where no usable answer came at all. Run puts a sentence about the silent server before
// the technical reason for these.
static bool IsServerSilent(CURLcode result)
{
    return result == CURLE_COULDNT_RESOLVE_PROXY || result == CURLE_COULDNT_RESOLVE_HOST ||
           result == CURLE_COULDNT_CONNECT || result == CURLE_OPERATION_TIMEDOUT || result == CURLE_GOT_NOTHING;
}

static CURL *NewHandle()
{
    // The static makes the global setup run once, at the first transfer; its result holds for all
    // later ones.
    static const CURLcode initialized = curl_global_init(CURL_GLOBAL_DEFAULT);
    CURL *curl = initialized == CURLE_OK ? curl_easy_init() : nullptr;
    if (!curl)
        throw CVException(u"libcurl"_s);
    return curl;
}

// Sets what all kinds of transfer share. The handle keeps the address of this object for its
// callbacks, so the object has to stay where it is.
RunningTransfer::RunningTransfer(FileTransfer &settings, const QString &url, RunReport &report)
    : m_settings(settings), m_url(url), m_report(report), m_form(nullptr, curl_mime_free),
      m_curl(NewHandle(), curl_easy_cleanup)
{
    // Encoding turns blanks and other typed characters into a valid address, such as "a b" into
    // "a%20b".
    Set(CURLOPT_URL, QUrl(url).toEncoded().constData());
    Set(CURLOPT_PROTOCOLS_STR, "http,https,ftp");
    Set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    Set(CURLOPT_FOLLOWLOCATION, 1L);
    Set(CURLOPT_MAXREDIRS, 10L);
    Set(CURLOPT_FTP_FILEMETHOD, long(CURLFTPMETHOD_SINGLECWD));
    Set(CURLOPT_NOSIGNAL, 1L);
    Set(CURLOPT_BUFFERSIZE, 256L * 1024);
    Set(CURLOPT_ERRORBUFFER, m_error);
    constexpr int connectSeconds = 30; // who is there answers at once
    // With a TimeoutSeconds of 10 connecting may take 10 seconds, with 60 only 30.
    Set(CURLOPT_CONNECTTIMEOUT, long(std::min(settings.TimeoutSeconds, connectSeconds)));
    // Less than one byte per second for TimeoutSeconds ends the transfer. A slow one that keeps
    // moving goes on, unless AbsoluteTimeout limits the whole time as well; 0 there means no
    // limit.
    Set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    Set(CURLOPT_LOW_SPEED_TIME, long(settings.TimeoutSeconds));
    Set(CURLOPT_TIMEOUT, settings.AbsoluteTimeout ? long(settings.TimeoutSeconds) : 0L);
    Set(CURLOPT_WRITEFUNCTION, Write);
    Set(CURLOPT_WRITEDATA, this);
    Set(CURLOPT_HEADERFUNCTION, ReadHeader);
    Set(CURLOPT_HEADERDATA, this);
    Set(CURLOPT_NOPROGRESS, 0L);
    Set(CURLOPT_XFERINFOFUNCTION, TellProgress);
    Set(CURLOPT_XFERINFODATA, this);
    SetServers();
}

void RunningTransfer::SetServers()
{
    if (!m_settings.User.isEmpty() || !m_settings.Password.isEmpty()) {
        SetText(CURLOPT_USERNAME, m_settings.User);
        SetText(CURLOPT_PASSWORD, m_settings.Password);
    }
    QStringList cookies;
    for (auto cookie = m_settings.Cookies.cbegin(); cookie != m_settings.Cookies.cend(); ++cookie)
        cookies << cookie.key() + u'=' + cookie.value();
    if (!cookies.isEmpty())
        SetText(CURLOPT_COOKIE, cookies.join(u"; "_s));
    if (const std::optional<ProxyServer> &proxy = m_settings.Proxy) {
        SetText(CURLOPT_PROXY, proxy->host);
        Set(CURLOPT_PROXYPORT, long(proxy->port));
        Set(CURLOPT_NOPROXY, "");
        // Without a tunnel libcurl would ask an HTTP proxy to fetch the FTP address by itself,
        // instead of speaking FTP with the server.
        Set(CURLOPT_HTTPPROXYTUNNEL, long(proxy->tunnel || m_url.startsWith("ftp:"_L1, Qt::CaseInsensitive)));
        // Otherwise ReadHeader would take the proxy's own reply to the tunnel request for the
        // status of the server, and an FTP transfer, which should keep status 0, would get one.
        Set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
        if (!proxy->user.isEmpty()) {
            SetText(CURLOPT_PROXYUSERNAME, proxy->user);
            SetText(CURLOPT_PROXYPASSWORD, proxy->password);
        }
    }
    // In this mode the server connects back to the client, which cannot work through a proxy. A
    // proxy entry with an empty host counts as none.
    if (!m_settings.FtpPassive && (!m_settings.Proxy || m_settings.Proxy->host.isEmpty()))
        Set(CURLOPT_FTPPORT, "-");
    if (!m_settings.CheckCertificates) {
        Set(CURLOPT_SSL_VERIFYPEER, 0L);
        Set(CURLOPT_SSL_VERIFYHOST, 0L);
    } else if (m_settings.OnCertificate) {
        // If libcurl compared the name too, it would still refuse a certificate for another name
        // after the user has accepted it.
        Set(CURLOPT_SSL_VERIFYHOST, 0L); // CheckCertificate does it
        Set(CURLOPT_SSL_CTX_FUNCTION, PrepareTls);
        Set(CURLOPT_SSL_CTX_DATA, this);
    }
}

void RunningTransfer::SendForm(const QString &field, const QString &fileName)
{
    // libcurl reads the file of the form by itself, so Read and m_source are not used here. A file
    // that it cannot open raises before the server is contacted.
    m_form.reset(curl_mime_init(m_curl.get()));
    curl_mimepart *part = curl_mime_addpart(m_form.get());
    curl_mime_name(part, field.toUtf8().constData());
    if (curl_mime_filedata(part, QFile::encodeName(PathMap::ToNative(fileName)).constData()) != CURLE_OK)
        throw EFOpenError(fileName);
    Set(CURLOPT_MIMEPOST, m_form.get());
}

void RunningTransfer::Send(QIODevice &source)
{
    m_source = &source;
    Set(CURLOPT_UPLOAD, 1L);
    Set(CURLOPT_FTP_CREATE_MISSING_DIRS, long(CURLFTP_CREATE_DIR_RETRY));
    // The size is announced before the data, so the source has to know it and must not change in
    // length during the transfer.
    Set(CURLOPT_INFILESIZE_LARGE, curl_off_t(source.size()));
    Set(CURLOPT_READFUNCTION, Read);
    Set(CURLOPT_READDATA, this);
}

size_t RunningTransfer::Write(char *data, size_t size, size_t count, RunningTransfer *transfer)
{
    // Headers come before the content, so the status is already known here. Error pages and
    // unwanted answers are counted but not kept; after a million bytes the 0 makes libcurl stop
    // with CURLE_WRITE_ERROR.
    if (!transfer->m_target || transfer->m_settings.m_status >= 300) { // the page of an error
        constexpr qint64 maxPage = 1'000'000;
        transfer->m_ignored += qint64(size * count);
        return transfer->m_ignored > maxPage ? 0 : size * count;
    }
    // Counted before the test, so Run can tell by m_received that the limit was the cause. With a
    // MaxSize of 1000 and 900 bytes stored, a piece of 200 gives 1100: nothing of it is written,
    // and the target keeps 900.
    transfer->m_received += qint64(size * count);
    if (transfer->m_received > transfer->m_settings.MaxSize)
        return 0;
    const qint64 written = transfer->m_target->write(data, qint64(size * count));
    if (written != qint64(size * count))
        transfer->m_fileError = EWriteError(*transfer->m_target);
    // Any count other than the one offered makes libcurl stop; a failed write of -1 becomes 0.
    return size_t(qMax(qint64(0), written));
}

size_t RunningTransfer::Read(char *data, size_t size, size_t count, RunningTransfer *transfer)
{
    const qint64 read = transfer->m_source->read(data, qint64(size * count));
    if (read >= 0)
        return size_t(read);
    transfer->m_fileError = EReadError(*transfer->m_source);
    return CURL_READFUNC_ABORT;
}

size_t RunningTransfer::ReadHeader(char *data, size_t size, size_t count, RunningTransfer *transfer)
{
    const QByteArray line = QByteArray(data, qsizetype(size * count)).trimmed();
    // Each answer begins with such a line, so after a redirection the last one counts. "HTTP/1.1
    // 404 Not Found" gives 404 and "Not Found"; "HTTP/2 404" leaves the text empty.
    if (line.startsWith("HTTP/")) {
        const QString status = QString::fromLatin1(line).section(u' ', 1);
        transfer->m_settings.m_status = status.section(u' ', 0, 0).toInt();
        transfer->m_settings.m_statusText = status.section(u' ', 1);
    }
    return size * count;
}

int RunningTransfer::TellProgress(RunningTransfer *transfer, curl_off_t toReceive, curl_off_t received,
                                  curl_off_t toSend, curl_off_t sent)
{
    const bool sends = transfer->m_form || transfer->m_source;
    const curl_off_t total = sends ? toSend : toReceive;
    // The total is often unknown, 0, at first. The report gets a new step only when the number
    // changes, not at each call.
    if (std::exchange(transfer->m_total, total) != total)
        transfer->m_report.Step({}, total);
    transfer->m_report.Position(sends ? sent : received);
    // Anything but 0 makes libcurl end with CURLE_ABORTED_BY_CALLBACK.
    return transfer->m_report.Cancelled();
}

// Also after redirections.
QUrl RunningTransfer::GetServer() const
{
    const char *url = "";
    curl_easy_getinfo(m_curl.get(), CURLINFO_EFFECTIVE_URL, &url);
    return QUrl(QString::fromUtf8(url));
}

CURLcode RunningTransfer::PrepareTls(CURL *, SSL_CTX *tls, RunningTransfer *transfer)
{
    const QByteArray host = transfer->GetServer().host(QUrl::FullyEncoded).toLatin1();
    X509_VERIFY_PARAM *rules = SSL_CTX_get0_param(tls);
    // A numeric address is compared with the addresses in the certificate. Where the first call
    // fails, the host is taken as a name. Without either rule the certificate of any other server
    // would pass, so the connection is given up.
    if (host.isEmpty() || (!X509_VERIFY_PARAM_set1_ip_asc(rules, host.constData()) &&
                           !X509_VERIFY_PARAM_set1_host(rules, host.constData(), size_t(host.size()))))
        return CURLE_SSL_CONNECT_ERROR;
    // Replaces OpenSSL's own verification; FindProblems runs it from within CheckCertificate.
    SSL_CTX_set_cert_verify_callback(tls, CheckCertificate, transfer);
    return CURLE_OK;
}

int RunningTransfer::CheckCertificate(X509_STORE_CTX *certificates, void *context)
{
    auto &transfer = *static_cast<RunningTransfer *>(context);
    const QStringList problems = FindProblems(certificates);
    if (!problems.isEmpty()) {
        const ServerCertificate certificate =
            Describe(transfer.GetServer(), X509_STORE_CTX_get0_cert(certificates), problems);
        if (!transfer.m_settings.AcceptedCertificates.contains(certificate.digest)) {
            // Only noted here, in the middle of the handshake. Returning 0 ends the connection,
            // and Perform asks the question afterwards.
            transfer.m_refused = certificate;
            return 0;
        }
    }
    // For an accepted certificate the last error is still set. libcurl looks at this result after
    // the handshake and would refuse the connection.
    X509_STORE_CTX_set_error(certificates, X509_V_OK);
    return 1;
}

// People may take longer for an answer than a server waits. So each question ends the connection, before anything was
// sent, and the next one knows the answer.
CURLcode RunningTransfer::Perform()
{
    bool isFolderMade = false;
    for (;;) {
        // The settings may have been used before. An old 404 would make Write drop the content and
        // Run report a failure.
        m_settings.m_status = 0;
        m_settings.m_statusText.clear();
        m_refused.reset();
        const CURLcode result = PerformAlive(m_curl.get(), m_report);
        // libcurl makes the last folder of a path, and the others only when it goes through them one by one.
        if (result == CURLE_REMOTE_ACCESS_DENIED && m_source && !std::exchange(isFolderMade, true)) {
            // Done once at most: a second refusal is returned as the result.
            Set(CURLOPT_FTP_FILEMETHOD, long(CURLFTPMETHOD_MULTICWD));
            // Part of the source may have been read already; the new attempt has to send it from
            // the start.
            m_source->seek(0);
            continue;
        }
        // m_refused is set only by CheckCertificate, which is installed only when OnCertificate
        // exists, so the call has a function. After a "no" m_refused stays set, and Run names the
        // reason.
        if (!m_refused || !m_settings.OnCertificate(*m_refused))
            return result;
        m_settings.AcceptedCertificates << m_refused->digest;
    }
}

void RunningTransfer::Run()
{
    // For messages only; the transfer itself uses m_url with the login. "//name:word@host/x"
    // becomes "//host/x".
    static const QRegularExpression login(u"(?<=//)[^/]*@"_s); // some people put their password into the address
    const QString url = QString(m_url).remove(login);
    if (url.isEmpty())
        throw CVException(TranslateText(u"!!Es ist keine Adresse angegeben."_s));
    const CURLcode result = Perform();
    // The order of these tests matters. A failed read of the source also ends with
    // CURLE_ABORTED_BY_CALLBACK and would look like a cancellation by the user; a full disk or a
    // file that is too large would show only libcurl's general write error.
    if (m_fileError)
        throw *m_fileError;
    if (m_received > m_settings.MaxSize)
        throw CVException(url + u": "_s + TranslateText(u"!!Der Inhalt ist zu groß"_s));
    if (result == CURLE_ABORTED_BY_CALLBACK)
        throw CVException(TranslateText(u"!!Abbruch durch Benutzer!"_s));
    if (m_refused) {
        throw CVException(url + u": "_s + TranslateText(u"!!Das Zertifikat des Servers wurde abgelehnt"_s) + u" ("_s +
                          m_refused->status + u')');
    }
    const int status = m_settings.GetStatus();
    // Write stopped a long error page on purpose. The status tells more than the write error, so
    // this case goes on to the last test.
    const bool isPageCutOff = result == CURLE_WRITE_ERROR && status >= 300;
    if (result != CURLE_OK && !isPageCutOff) {
        // The text for a missing file can be of a step before, which did no harm.
        const bool hasText = *m_error && result != CURLE_REMOTE_FILE_NOT_FOUND;
        const QString reason = QString::fromUtf8(hasText ? m_error : curl_easy_strerror(result));
        throw CVException(url + u": "_s +
                          (IsServerSilent(result)
                               ? TranslateText(u"!!Der Server antwortet nicht"_s) + u" ("_s + reason + u')'
                               : reason));
    }
    // 0 means that no HTTP answer came, as with FTP, where the result of libcurl alone decides.
    if (status != 0 && (status < 200 || status >= 300))
        throw CVException(u"%1: %2 %3"_s.arg(url, QString::number(status), m_settings.GetStatusText()));
}

void FileTransfer::Get(const QString &url, QIODevice &target, RunReport &report)
{
    RunningTransfer transfer(*this, url, report);
    transfer.Receive(target);
    transfer.Run();
}

// Receive is not called, so the server's answer to the form is dropped and only its status counts.
void FileTransfer::PostFile(const QString &url, const QString &field, const QString &fileName, RunReport &report)
{
    RunningTransfer transfer(*this, url, report);
    transfer.SendForm(field, fileName);
    transfer.Run();
}

void FileTransfer::PutFile(const QString &url, const QString &fileName, RunReport &report)
{
    // Declared before the transfer, which keeps a bare pointer to it, and so destroyed after it.
    const std::unique_ptr<QFile> source = OpenFileForReading(fileName);
    RunningTransfer transfer(*this, url, report);
    transfer.Send(*source);
    transfer.Run();
}
