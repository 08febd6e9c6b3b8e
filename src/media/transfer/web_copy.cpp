/*
 * Moves one file at a time between a local folder and a web server, an FTP server or another
 * folder. Transfer picks Download or Upload by the connection's kind; for web and FTP, Prepare
 * first sets up m_transfer afresh from the connection and the public fields. Plain folders need no
 * m_transfer and are copied directly. GetErrorCode reads the status that m_transfer keeps, so it
 * has to be asked before the next transfer resets it.
 */
#include "media/transfer/web_copy.h"

#include "base/number_date_text.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/shared_file.h"
#include "base/translation.h"

#include <QBuffer>

namespace
{
bool IsAddress(const QString &url)
{
    return url.contains("://"_L1);
}

QString FileNameOf(const QString &url)
{
    const QString name = url.mid(std::max(url.lastIndexOf(u'/'), url.lastIndexOf(u'\\')) + 1);
    return IsAddress(url) ? QString::fromUtf8(QByteArray::fromPercentEncoding(name.toUtf8())) : name;
}

QString FolderOf(const QString &url)
{
    return StripTrailingDelimiters(url.left(std::max(url.lastIndexOf(u'/'), url.lastIndexOf(u'\\'))));
}
} // namespace

QString TCVCopyJobItem::GetTargetPath() const
{
    return StripTrailingDelimiters(TargetDir) + u'\\' + (TargetFilename.isEmpty() ? FileNameOf(URL) : TargetFilename);
}

// The system's proxy goes first if it is to be detected; the manual one steps in when none was
// found and WithProxy is set. An empty host in the result means that neither applies. A port that
// is no number becomes 80.
ProxyServer TCVVebCopy::GetProxy(const QString &url) const
{
    const ConnectionProxy &proxy = m_connection.Protocol == wpFtp ? m_connection.FtpProxy : m_connection.HttpProxy;
    const ProxyServer system = proxy.AutoDetect ? GetSystemProxy(url) : ProxyServer();
    if (!system.host.isEmpty() || !proxy.WithProxy)
        return system;
    return {.host = proxy.Host,
            .port = IsIntegerText(proxy.Port) ? proxy.Port.toInt() : 80,
            .user = proxy.UserId,
            .password = proxy.Password};
}

void TCVVebCopy::Prepare(const QString &url)
{
    const bool isFtp = m_connection.Protocol == wpFtp;
    const QSet<QByteArray> accepted = m_transfer.AcceptedCertificates;
    // Starting anew drops the status and settings of the transfer before, so each setting has to
    // be assigned again below. Only the accepted certificates are carried over, or the user would
    // be asked again for the next file.
    m_transfer = FileTransfer();
    m_transfer.AcceptedCertificates = accepted;
    m_transfer.TimeoutSeconds = TimeoutSeconds;
    m_transfer.User = isFtp ? m_connection.FtpUserId : m_connection.HttpUserId;
    m_transfer.Password = isFtp ? m_connection.FtpPassword : m_connection.HttpPassword;
    m_transfer.MaxSize = MaxSize;
    m_transfer.Cookies = Cookies;
    m_transfer.Proxy = GetProxy(url);
    m_transfer.FtpPassive = m_connection.FtpPassive;
    m_transfer.CheckCertificates = m_connection.HttpWithCert;
    m_transfer.OnCertificate = OnSSLAuthentication;
}

void TCVVebCopy::Transfer(const TCVCopyJobItem &item, RunReport &report)
{
    if (m_connection.Protocol != wpFile)
        Prepare(item.URL);
    if (m_connection.Kind == umDownload)
        Download(item, report);
    else if (m_connection.Kind == umUpload)
        Upload(item, report);
}

QByteArray TCVVebCopy::GetIntoMemory(const QString &url, RunReport &report)
{
    Prepare(url);
    // Has to follow Prepare, which sets the limit for files.
    m_transfer.MaxSize = maxShortAnswer;
    QBuffer answer;
    answer.open(QIODevice::WriteOnly);
    m_transfer.Get(url, answer, report);
    return answer.data();
}

void TCVVebCopy::Download(const TCVCopyJobItem &item, RunReport &report)
{
    const QString path = item.GetTargetPath();
    // A given name, or one decoded from the address, can contain separators or "..", so the
    // finished path is checked before anything is written.
    if (!PathMap::IsInside(item.TargetDir, path))
        throw CVException(item.TargetFilename + u": "_s +
                          TranslateText(u"!!Der Name führt aus dem Zielordner hinaus"_s));
    if (m_connection.Protocol != wpFile)
        ReplaceAtomically(path, [&](QIODevice &file) { m_transfer.Get(item.URL, file, report); });
    else if (QueryFileSize(item.URL) > MaxSize)
        throw CVException(PathMap::ToNative(item.URL) + u": "_s + TranslateText(u"!!Der Inhalt ist zu groß"_s));
    else
        CopyFileWithProgress(item.URL, path, report);
}

// The roles are swapped against a download: TargetDir is the local folder the file comes from, and
// URL says where it goes.
void TCVVebCopy::Upload(const TCVCopyJobItem &item, RunReport &report)
{
    const QString name = FileNameOf(item.URL);
    const QString folder = StripTrailingDelimiters(item.TargetDir) + u'\\';
    const QString newName = item.TargetFilename.isEmpty() ? name : item.TargetFilename;
    switch (m_connection.Protocol) {
    case wpHttp:
        m_transfer.PostFile(FolderOf(item.URL), u"UploadFile"_s, folder + newName, report);
        break;
    case wpFtp:
        // FileNameOf has decoded the name, so it is encoded again for the address, while the local
        // path takes it plain: "a b.pdf" is sent to .../a%20b.pdf.
        m_transfer.PutFile(FolderOf(item.URL) + u'/' + QString::fromLatin1(QUrl::toPercentEncoding(newName)),
                           folder + name, report);
        break;
    case wpFile:
        CopyFileWithProgress(folder + name, FolderOf(item.URL) + u'\\' + newName, report);
        break;
    }
}

int TCVVebCopy::GetErrorCode() const
{
    if (m_connection.Protocol == wpFile)
        return 2;
    const int status = m_transfer.GetStatus();
    // A transfer can fail although the server answered well, as when the content is too large. A
    // status of 200 would then look like success, so it becomes -1, as does 0; 404 stays 404.
    return status == 0 || (status >= 200 && status < 300) ? -1 : status;
}
