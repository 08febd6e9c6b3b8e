#include "config/login_infos.h"

#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

TEST(LoginInfos, AreReadOnlyWhenTheViewerLogsInByItself)
{
    StoredTempDir folder;
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
    const QString key = u"DATABASE\\SQLServer\\LoginInfo\\"_s;
    config.WriteString(key + "User"_L1, u"reader"_s);
    config.WriteEncryptedString(key + "Password"_L1, u"pässword"_s);
    config.WriteBool(key + "UseNTSecurity"_L1, true);

    QString user = u"asked"_s, password;
    bool useNTSecurity = false;
    EXPECT_FALSE(ReadLoginInfos(config, u"SQLServer"_s, user, password, useNTSecurity));
    EXPECT_EQ(user, u"asked"_s);
    config.WriteBool(key + "Auto"_L1, true);
    EXPECT_TRUE(ReadLoginInfos(config, u"SQLServer"_s, user, password, useNTSecurity));
    EXPECT_EQ(user + u'/' + password, u"reader/pässword"_s);
    EXPECT_TRUE(useNTSecurity);
    EXPECT_FALSE(ReadLoginInfos(config, u"H2Database"_s, user, password, useNTSecurity));
}
