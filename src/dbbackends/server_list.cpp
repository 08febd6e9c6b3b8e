/*
 * Offers names of database servers and Oracle databases to choose from. Servers that were entered
 * are kept in the registry of the current user, one list for each database type, while the Oracle
 * aliases are read from tnsnames.ora in the folder that the environment names.
 */
#include "dbbackends/server_list.h"

#include "base/registry.h"
#include "config/program_settings.h"

#include <QFile>
#include <QRegularExpression>

static const QString serversKey = Settings::registryKey + u"\\DatabaseServers"_s;

QStringList LoadAvailableServerlist(const QString &databaseType)
{
    QStringList servers;
    RegReadMultiText(RegistryStore::CurrentUser, serversKey, databaseType, servers);
    return servers;
}

void RememberServer(const QString &databaseType, const QString &server)
{
    QStringList servers = LoadAvailableServerlist(databaseType);
    // Case does not count: after "db1", "DB1" adds nothing and the first spelling stays.
    if (server.isEmpty() || servers.contains(server, Qt::CaseInsensitive))
        return;
    servers << server;
    servers.sort(Qt::CaseInsensitive);
    RegistryStore::Instance().Write(RegistryStore::CurrentUser, serversKey, databaseType, servers);
}

QString GetOracleNamesFolder()
{
    // The first variable that is not blank wins, so the program's own two go before TNS_ADMIN.
    if (const QString folder = qEnvironmentVariable("CV_TNS_NAMES").trimmed(); !folder.isEmpty())
        return folder;
    if (const QString home = qEnvironmentVariable("CV_ORACLE_HOME").trimmed(); !home.isEmpty())
        return home + u"/network/admin"_s;
    return qEnvironmentVariable("TNS_ADMIN");
}

QStringList LoadOracleAliases()
{
    QFile file(GetOracleNamesFolder() + u"/tnsnames.ora"_s);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    // "name, other = (description...)": what stands in no parentheses, up to the equals sign.
    static const QRegularExpression otherLine(u"#[^\n]*|^\\s*IFILE\\s*=[^\n]*"_s,
                                              QRegularExpression::MultilineOption |
                                                  QRegularExpression::CaseInsensitiveOption);
    QStringList aliases;
    QString names;
    int depth = 0;
    // Removed first, because names or parentheses in a comment would upset the count of the depth.
    const QString text = QString::fromUtf8(file.readAll()).remove(otherLine);
    for (const QChar ch : text) {
        depth += (ch == u'(') - (ch == u')');
        // For "A, B = (X = (Y=1)) C = (...)", the first equals sign is met at depth 0 and gives A
        // and B. Everything inside the parentheses is dropped, and so is the last closing one,
        // which already brings the depth back to 0. Then C is gathered afresh.
        if (depth > 0 || ch == u')') {
            names.clear();
        } else if (ch == u'=') {
            for (const QString &name : names.split(u','))
                aliases << name.trimmed();
        } else {
            names += ch;
        }
    }
    aliases.sort(Qt::CaseInsensitive);
    return aliases;
}
