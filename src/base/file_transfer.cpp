#include "base/file_transfer.h"

#include "base/app_loop.h"
#include "base/translation.h"
#include "base/wide_text.h"

#include <curl/curl.h>

namespace
{
struct RunningTransfer {
    CURL *curl;
    QIODevice &target;
    RunReport &report;
    curl_off_t total = 0; // not known
    QString statusText;
    QString writeError;
};

size_t WriteReceived(char *data, size_t size, size_t count, void *context)
{
    auto &transfer = *static_cast<RunningTransfer *>(context);
    long status = 0;
    curl_easy_getinfo(transfer.curl, CURLINFO_RESPONSE_CODE, &status);
    if (status >= 300) // the page of an error
        return size * count;
    const qint64 written = transfer.target.write(data, qint64(size * count));
    if (written != qint64(size * count))
        transfer.writeError = transfer.target.errorString();
    return size_t(qMax(qint64(0), written));
}

size_t ReadHeader(char *data, size_t size, size_t count, void *context)
{
    const QByteArray line = QByteArray(data, qsizetype(size * count)).trimmed();
    if (line.startsWith("HTTP/"))
        static_cast<RunningTransfer *>(context)->statusText = QString::fromLatin1(line).section(u' ', 2);
    return size * count;
}

int TellProgress(void *context, curl_off_t total, curl_off_t done, curl_off_t, curl_off_t)
{
    auto &transfer = *static_cast<RunningTransfer *>(context);
    if (std::exchange(transfer.total, total) != total)
        transfer.report.Step({}, total);
    transfer.report.Position(done);
    return transfer.report.Cancelled();
}

// The windows live on between the pieces.
CURLcode Perform(CURL *curl)
{
    const std::unique_ptr<CURLM, decltype(&curl_multi_cleanup)> multi(curl_multi_init(), curl_multi_cleanup);
    curl_multi_add_handle(multi.get(), curl);
    const auto removed = qScopeGuard([&] { curl_multi_remove_handle(multi.get(), curl); });
    for (int running = 1; running;) {
        if (curl_multi_perform(multi.get(), &running) != CURLM_OK)
            return CURLE_FAILED_INIT;
        if (running)
            curl_multi_poll(multi.get(), nullptr, 0, 20, nullptr);
        AppLoop::ProcessMessages();
    }
    int left = 0;
    const CURLMsg *message = curl_multi_info_read(multi.get(), &left);
    return message ? message->data.result : CURLE_FAILED_INIT;
}
} // namespace

void FileTransfer::Get(const QString &url, QIODevice &target, RunReport &report)
{
    static const CURLcode initialized = curl_global_init(CURL_GLOBAL_DEFAULT);
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl(initialized == CURLE_OK ? curl_easy_init() : nullptr,
                                                                   curl_easy_cleanup);
    if (!curl)
        throw CVException(u"libcurl"_s);
    RunningTransfer transfer{
        .curl = curl.get(), .target = target, .report = report, .statusText = {}, .writeError = {}};
    char error[CURL_ERROR_SIZE] = "";
    const auto set = [&](CURLoption option, auto value) { curl_easy_setopt(curl.get(), option, value); };
    const QByteArray address = url.toUtf8();
    set(CURLOPT_URL, address.constData());
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    set(CURLOPT_FOLLOWLOCATION, 1L);
    set(CURLOPT_MAXREDIRS, 10L);
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_ERRORBUFFER, error);
    set(CURLOPT_CONNECTTIMEOUT, long(TimeoutSeconds));
    set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    set(CURLOPT_LOW_SPEED_TIME, long(TimeoutSeconds));
    set(CURLOPT_TIMEOUT, AbsoluteTimeout ? long(TimeoutSeconds) : 0L);
    set(CURLOPT_WRITEFUNCTION, WriteReceived);
    set(CURLOPT_WRITEDATA, &transfer);
    set(CURLOPT_HEADERFUNCTION, ReadHeader);
    set(CURLOPT_HEADERDATA, &transfer);
    set(CURLOPT_NOPROGRESS, 0L);
    set(CURLOPT_XFERINFOFUNCTION, TellProgress);
    set(CURLOPT_XFERINFODATA, &transfer);

    const CURLcode result = Perform(curl.get());
    long status = 0;
    curl_easy_getinfo(curl.get(), CURLINFO_RESPONSE_CODE, &status);
    m_status = int(status);
    m_statusText = transfer.statusText;
    if (!transfer.writeError.isEmpty())
        throw CVException(transfer.writeError);
    if (result == CURLE_ABORTED_BY_CALLBACK)
        throw CVException(TranslateText(u"!!Abbruch durch Benutzer!"_s));
    if (result != CURLE_OK)
        throw CVException(url + u": "_s + QString::fromUtf8(*error ? error : curl_easy_strerror(result)));
    if (m_status < 200 || m_status >= 300)
        throw CVException(u"%1: %2 %3"_s.arg(url).arg(m_status).arg(m_statusText));
}
