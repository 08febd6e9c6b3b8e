#include "config/login_infos.h"

namespace
{
QString GetSection(const QString &databaseType)
{
    return "DATABASE\\"_L1 + databaseType + "\\LoginInfo\\"_L1;
}
} // namespace

bool ReadLoginInfos(TVakConfig &config, const QString &databaseType, QString &user, QString &password,
                    bool &useNTSecurity)
{
    const QString section = GetSection(databaseType);
    if (!config.ReadBool(section + "Auto"_L1, false))
        return false;
    user = config.ReadString(section + "User"_L1);
    password = config.ReadEncryptedString(section + "Password"_L1);
    useNTSecurity = config.ReadBool(section + "UseNTSecurity"_L1, false);
    return true;
}

void WriteLoginInfos(TVakConfig &config, const QString &databaseType, bool automatic, const QString &user,
                     const QString &password, bool useNTSecurity)
{
    const QString section = GetSection(databaseType);
    ConfigCache settings(config);
    config.WriteBool(section + "Auto"_L1, automatic);
    for (const auto name : {"User"_L1, "Password"_L1, "UseNTSecurity"_L1})
        config.DeleteKey(section + name);
    if (automatic) {
        config.WriteString(section + "User"_L1, user);
        config.WriteEncryptedString(section + "Password"_L1, password, 1);
        config.WriteBool(section + "UseNTSecurity"_L1, useNTSecurity);
    }
    settings.Finish();
}
