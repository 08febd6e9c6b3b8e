#pragma once

#include "base/file_transfer.h"
#include "config/config_facade.h"

enum TConnectionConfigType { umNoDef = 0, umDownload = 1, umUpload = 2 };

// The numbers stand in stored settings.
enum TCVebCopyProtocol { wpHttp = 0, wpFtp = 1, wpFile = 2 };

// The way to a server through another one.
struct ConnectionProxy {
    bool AutoDetect = false; // the system's
    bool WithProxy = false;  // this one
    QString Host;
    QString Port;
    QString UserId;
    QString Password;
};

// How update files are fetched from a server or folder, or sent there: the protocol, and for each of them address,
// login and proxy. Ports are kept as they were typed.
class TConnectionConfig
{
public:
    // Whether the files go to the server or come from there. Loading and saving set it.
    TConnectionConfigType Kind = umNoDef;
    TCVebCopyProtocol Protocol = wpHttp;

    QString HttpUrl; // the names of files are added to it
    QString HttpUserId;
    QString HttpPassword;
    bool HttpWithCert = false; // whether the server has to prove who it is
    ConnectionProxy HttpProxy;

    QString FtpServer;
    QString FtpPort;
    QString FtpUserId;
    QString FtpPassword;
    QString FtpFolder;
    bool FtpPassive = false; // see FileTransfer
    ConnectionProxy FtpProxy;

    QString FileFolder;

    // The settings below rootKey, such as "USER\Update"; each kind has its own. An address of the web that only names a
    // folder becomes one for good.
    void LoadFromConfig(TVakConfig &config, const QString &rootKey, TConnectionConfigType kind);
    void SaveToConfig(TVakConfig &config, const QString &rootKey, TConnectionConfigType kind);
    // Before saving: what was not changed since it was loaded stays as it is stored. Returns, for people, what others
    // have changed to something else; there theirs counts, unless keepMine is set.
    QStringList MergeOthersChanges(const TConnectionConfig &loaded, const TConnectionConfig &stored, bool keepMine);
    // For settings of the catalogue that a user can replace by his own below userRootKey: these count until an update
    // changes those of the catalogue.
    void LoadFromConfigOrUser(TVakConfig &config, const QString &rootKey, TConnectionConfigType kind,
                              const QString &userRootKey);
    void SaveToUser(TVakConfig &config, const QString &rootKey, TConnectionConfigType kind, const QString &userRootKey);
};

// The proxy that the system has set for an address; one without host when there is none.
ProxyServer GetSystemProxy(const QString &url);
