/*
 * Turns file names relative to a connection into full addresses and runs them as a list of jobs,
 * with progress, error texts and an optional window. AddJob fixes the address through AddressOf;
 * RunJobs hands the settings to m_copy and lets it move one file after the other, while a ShownRun
 * passes the progress on to the caller's report and the window. Failures arrive as exceptions and
 * go through ReportError to OnError. RequestUrl takes the same way for a single answer, but
 * without jobs and window.
 */
#include "media/transfer/web_client.h"

#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/translation.h"
#include "base/user_interaction.h"

// Empty until the forms set it; RunJobs then works without a window.
std::function<std::unique_ptr<TransferDisplay>()> TransferDisplay::New;

namespace
{
// Shows a run in a window of its own too; both can cancel it.
class ShownRun : public RunReport
{
public:
    ShownRun(RunReport &report, RunReport *window) : m_report(report), m_window(window) {}

protected:
    void ShowPosition(const QString &, qint64, qint64) override
    {
        ShowIn(m_report);
        if (m_window)
            ShowIn(*m_window);
    }

private:
    RunReport &m_report;
    RunReport *const m_window;
};

// Encodes all but the slashes, so that folders stay folders: "Bilder\a b.pdf" becomes
// "Bilder/a%20b.pdf".
QString WebPath(QString path)
{
    return QString::fromLatin1(QUrl::toPercentEncoding(path.replace(u'\\', u'/'), "/"));
}

QString AddressOf(const TConnectionConfig &connection, const QString &fileName)
{
    switch (connection.Protocol) {
    case wpHttp: {
        QString url = StripTrailingDelimiters(connection.HttpUrl);
        // Only the file name is encoded. The configured URL is taken as it is, apart from its
        // backslashes, since encoding would spoil its "://".
        return url.isEmpty() ? QString() : url.replace(u'\\', u'/') + u'/' + WebPath(fileName);
    }
    case wpFtp: {
        const QString port = IsIntegerText(connection.FtpPort) ? u':' + connection.FtpPort : QString();
        QString folder = WebPath(StripTrailingDelimiters(connection.FtpFolder));
        if (folder.startsWith(u'/'))
            folder.replace(0, 1, u"%2F"_s); // from the root, not from the folder of the login
        if (!folder.isEmpty())
            folder += u'/';
        return "ftp://"_L1 + connection.FtpServer + port + u'/' + folder + WebPath(fileName);
    }
    case wpFile: {
        const QString folder = StripTrailingDelimiters(connection.FileFolder, true);
        return folder.isEmpty() ? QString() : PathMap::FromNative(folder) + u'\\' + fileName;
    }
    }
    return {};
}
} // namespace

// The reference points into m_jobs and holds only until the next AddJob or ClearJobs.
const TCVCopyJobItem &TCVWebClient::AddJob(const QString &fileName, const QString &newName)
{
    return m_jobs.emplace_back(
        TCVCopyJobItem{AddressOf(ConnectionConfig, fileName), StripTrailingDelimiters(DownloadFolder), newName});
}

// The settings are copied here, so changes to the public fields during a run do not reach it. The
// jobs stay in the list afterwards: a second run repeats them unless ClearJobs is called.
bool TCVWebClient::RunJobs(RunReport &report)
{
    m_copy.TimeoutSeconds = TimeoutSeconds;
    m_copy.MaxSize = MaxSize;
    m_copy.Cookies = Cookies;
    m_copy.OnSSLAuthentication = OnSSLAuth;
    const std::unique_ptr<TransferDisplay> window =
        WithProgressDlg && TransferDisplay::New ? TransferDisplay::New() : nullptr;
    bool isComplete = true;
    for (size_t i = 0; i < m_jobs.size(); ++i) {
        if (window)
            window->SetMode(ConnectionConfig.Kind, m_jobs[i].URL);
        ShownRun run(report, window.get());
        try {
            m_copy.Transfer(m_jobs[i], run);
            // After the first failure later files are still moved but no longer announced: if the
            // second of three fails, only index 0 is. An exception from OnFileDone itself also
            // counts as a failure, as the call lies within the try.
            if (isComplete && OnFileDone)
                OnFileDone(int(i));
        } catch (const std::exception &e) {
            isComplete = false;
            // Asked before the error is reported, because cancelling also arrives as an exception
            // and is no error to show.
            if (run.Cancelled())
                return false;
            ReportError(e);
        }
    }
    return isComplete;
}

std::optional<QByteArray> TCVWebClient::RequestUrl(const QString &url, RunReport &report)
{
    if (ConnectionConfig.Protocol != wpHttp)
        return std::nullopt;
    // MaxSize is not handed over, as GetIntoMemory sets a limit of its own.
    m_copy.TimeoutSeconds = TimeoutSeconds;
    m_copy.Cookies = Cookies;
    m_copy.OnSSLAuthentication = OnSSLAuth;
    try {
        return m_copy.GetIntoMemory(url, report);
    } catch (const std::exception &e) {
        ReportError(e);
        return std::nullopt;
    }
}

void TCVWebClient::ReportError(const std::exception &error)
{
    if (!OnError)
        return;
    const int code = m_copy.GetErrorCode();
    const QString message = GetExceptionTextW(error);
    switch (code) {
    // Code 2 stands for any failure with local files, so only the type of the exception tells a
    // missing file from, say, one that is too large.
    case 2:
        OnError(code, dynamic_cast<const EFOpenError *>(&error)
                          ? TranslateText(u"!!Datei wurde nicht gefunden:"_s) + u' ' + message
                          : message);
        break;
    case 401:
        OnError(code, TranslateText(u"!!Zugriff verweigert!"_s));
        break;
    case 403:
        OnError(code, TranslateText(u"!!Zugriff verboten!"_s));
        break;
    case 404:
        OnError(code, TranslateText(u"!!Datei/URL nicht gefunden!"_s));
        break;
    default:
        OnError(code, message);
    }
}
