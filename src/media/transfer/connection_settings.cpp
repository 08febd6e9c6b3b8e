#include "media/transfer/connection_settings.h"

#include "base/merge.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "config/medium_files.h"
#include "config/user_settings.h"

#include <QNetworkProxy>

namespace
{
// Calls visit with the key, the field and the default of every setting.
template <typename Connection, typename Visit>
void ForEachSetting(Connection &connection, Visit visit)
{
    const auto visitProxy = [&](const QString &key, auto &proxy) {
        visit(key + "ProxyAutoDetect"_L1, proxy.AutoDetect, false);
        visit(key + "WithProxy"_L1, proxy.WithProxy, false);
        visit(key + "ProxyHost"_L1, proxy.Host, u""_s);
        visit(key + "ProxyPort"_L1, proxy.Port, u""_s);
        visit(key + "ProxyUserId"_L1, proxy.UserId, u""_s);
        visit(key + "ProxyPassword"_L1, proxy.Password, u""_s);
    };
    visit(u"Protocol"_s, connection.Protocol, wpHttp);
    visit(u"Http\\URL"_s, connection.HttpUrl, u""_s);
    visit(u"Http\\UserId"_s, connection.HttpUserId, u""_s);
    visit(u"Http\\Password"_s, connection.HttpPassword, u""_s);
    visit(u"Http\\WithCert"_s, connection.HttpWithCert, true);
    visitProxy(u"Http\\"_s, connection.HttpProxy);
    visit(u"Ftp\\Server"_s, connection.FtpServer, u""_s);
    visit(u"Ftp\\UserId"_s, connection.FtpUserId, u"anonymous"_s);
    visit(u"Ftp\\Password"_s, connection.FtpPassword, u""_s);
    visit(u"Ftp\\Port"_s, connection.FtpPort, u"21"_s);
    visit(u"Ftp\\Folder"_s, connection.FtpFolder, u""_s);
    visit(u"Ftp\\Passive"_s, connection.FtpPassive, true);
    visitProxy(u"Ftp\\"_s, connection.FtpProxy);
    visit(u"File\\Folder"_s, connection.FileFolder, u""_s);
}

QMap<QString, QVariant> ValuesOf(const TConnectionConfig &connection)
{
    QMap<QString, QVariant> values;
    ForEachSetting(connection, [&](const QString &name, const auto &value, const auto &) {
        values[name] = QVariant::fromValue(value);
    });
    return values;
}

bool IsPassword(const QString &key)
{
    return key.endsWith("Password"_L1);
}

QString KeyOfKind(const QString &rootKey, TConnectionConfigType kind)
{
    switch (kind) {
    case umDownload:
        return ChildKey(rootKey, u"Download"_s);
    case umUpload:
        return ChildKey(rootKey, u"Upload"_s);
    default:
        return rootKey;
    }
}

// Where updates come from is the medium's, by which proxy is its user's.
class ConnectionKeys
{
public:
    ConnectionKeys(TVakConfig &config, const QString &key)
        : m_key(key), m_mediumKey(key == UserSettings::downloadKey ? UserSettings::GetDownloadKey(config) : key)
    {
    }
    QString Of(const QString &name) const { return ChildKey(name.contains("Proxy"_L1) ? m_key : m_mediumKey, name); }

private:
    const QString m_key;
    const QString m_mediumKey;
};

void Load(TConnectionConfig &connection, TVakConfig &config, const ConnectionKeys &keys)
{
    ForEachSetting(connection, [&]<typename T>(const QString &name, T &value, const T &defaultValue) {
        if constexpr (std::is_same_v<T, QString>) {
            if (IsPassword(name)) {
                value = config.ReadEncryptedString(keys.Of(name));
                return;
            }
        }
        value = config.Read(Setting<T>{keys.Of(name), defaultValue});
    });
}

// The folder of an address such as "file://server/share/updates"; empty for all others.
QString FolderOfFileUrl(const QString &url)
{
    const auto scheme = "file:\\\\"_L1;
    QString folder = url.trimmed();
    folder.replace(u'/', u'\\');
    if (!folder.startsWith(scheme, Qt::CaseInsensitive))
        return {};
    folder.remove(0, scheme.size());
    const bool isLocal = folder.startsWith(u'\\') && !folder.startsWith("\\\\"_L1);
    if (isLocal)
        folder.remove(0, 1); // the server, which is empty
    if (folder.isEmpty() || folder.startsWith(u'\\') || folder.mid(1, 1) == u':')
        return folder;
    return isLocal ? PathMap::FromNative(u'/' + folder.replace(u'\\', u'/')) : "\\\\"_L1 + folder;
}

// Older versions had folders as such addresses.
void ConvertFileUrl(TVakConfig &config, const ConnectionKeys &keys)
{
    const QString folder = FolderOfFileUrl(config.ReadString(keys.Of(u"Http\\URL"_s)));
    if (folder.isEmpty())
        return;
    ConfigCache cache(config);
    config.WriteInteger(keys.Of(u"Protocol"_s), wpFile);
    config.WriteString(keys.Of(u"Http\\URL"_s), {});
    config.WriteString(keys.Of(u"File\\Folder"_s), folder);
    cache.Finish();
}
} // namespace

void TConnectionConfig::LoadFromConfig(TVakConfig &config, const QString &rootKey, TConnectionConfigType kind)
{
    Kind = kind;
    const ConnectionKeys keys(config, KeyOfKind(rootKey, kind));
    ConvertFileUrl(config, keys);
    Load(*this, config, keys);
}

void TConnectionConfig::SaveToConfig(TVakConfig &config, const QString &rootKey, TConnectionConfigType kind)
{
    Kind = kind;
    const ConnectionKeys keys(config, KeyOfKind(rootKey, kind));
    ConfigCache cache(config);
    ForEachSetting(*this, [&]<typename T>(const QString &name, const T &value, const T &) {
        if constexpr (std::is_same_v<T, QString>) {
            if (IsPassword(name)) {
                // One from another computer cannot be read here, but there.
                if (value != config.ReadEncryptedString(keys.Of(name)))
                    config.WriteEncryptedString(keys.Of(name), value);
                return;
            }
        }
        config.Write(Setting<T>{keys.Of(name)}, value);
    });
    cache.Finish();
}

QStringList TConnectionConfig::MergeOthersChanges(const TConnectionConfig &loaded, const TConnectionConfig &stored,
                                                  bool keepMine)
{
    QStringList both, lines;
    const auto merged = MergeChanges(ValuesOf(loaded), ValuesOf(*this), ValuesOf(stored), keepMine, both);
    ForEachSetting(*this,
                   [&]<typename T>(const QString &name, T &value, const T &) { value = merged[name].value<T>(); });
    const auto theirs = ValuesOf(stored);
    for (const QString &name : std::as_const(both))
        lines << (IsPassword(name)        ? TranslateWideText(u"!!Passwort"_s)
                  : name == "Protocol"_L1 ? TranslateWideText(u"!!Protokoll"_s)
                                          : theirs[name].toString());
    return lines;
}

void TConnectionConfig::LoadFromConfigOrUser(TVakConfig &config, const QString &rootKey, TConnectionConfigType kind,
                                             const QString &userRootKey)
{
    Kind = kind;
    const QString key = KeyOfKind(rootKey, kind);
    const bool isUnchanged = config.IsSubtreeEqual(key, ChildKey(u"USER\\CDORG"_s, key));
    Load(*this, config, {config, isUnchanged ? KeyOfKind(userRootKey, kind) : key});
}

void TConnectionConfig::SaveToUser(TVakConfig &config, const QString &rootKey, TConnectionConfigType kind,
                                   const QString &userRootKey)
{
    CopyToCDOrigin(config, KeyOfKind(rootKey, kind));
    SaveToConfig(config, userRootKey, kind);
}

ProxyServer GetSystemProxy(const QString &url)
{
    const QList<QNetworkProxy> proxies = QNetworkProxyFactory::systemProxyForQuery(QNetworkProxyQuery(QUrl(url)));
    const QNetworkProxy &proxy = proxies.constFirst();
    if (proxy.hostName().isEmpty())
        return {};
    const QString scheme = proxy.type() == QNetworkProxy::Socks5Proxy ? u"socks5h://"_s : QString();
    return {.host = scheme + proxy.hostName(),
            .port = proxy.port(),
            .user = proxy.user(),
            .password = proxy.password(),
            .tunnel = false};
}
