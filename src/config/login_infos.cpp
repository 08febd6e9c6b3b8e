#include "config/login_infos.h"

bool ReadLoginInfos(TVakConfig &config, const QString &databaseType, QString &user, QString &password,
                    bool &useNTSecurity)
{
    const QString key = "DATABASE\\"_L1 + databaseType + "\\LoginInfo\\"_L1;
    if (!config.ReadBool(key + "Auto"_L1, false))
        return false;
    user = config.ReadString(key + "User"_L1);
    password = config.ReadEncryptedString(key + "Password"_L1);
    useNTSecurity = config.ReadBool(key + "UseNTSecurity"_L1, false);
    return true;
}
