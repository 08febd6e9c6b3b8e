/*
 * Checks how the settings of a connection go into the configuration and come back, how they merge
 * with what others have saved, and how a user's copy stands against the catalogue. Each test gets
 * a new configuration file in a temporary folder. Load() always reads into a new object, so a
 * comparison shows what the configuration holds and not what an earlier object still remembers.
 */
#include "media/transfer/connection_settings.h"

#include "support/stored_temp_dir.h"

namespace
{
const QString root = u"USER\\Update"_s;

class ConnectionSettings : public testing::Test
{
protected:
    ConnectionSettings() { config.SetMainConfigFile(dir.Path(u"main.cvk"_s), true); }

    TConnectionConfig Load()
    {
        TConnectionConfig connection;
        connection.LoadFromConfig(config, root, umDownload);
        return connection;
    }

    // Declared before the configuration, so the folder is there before the file is set and is
    // removed only after the configuration is gone.
    const StoredTempDir dir;
    TVakConfigExe config;
};
} // namespace

TEST_F(ConnectionSettings, ComeBackAsTheyWereSavedAndHidePasswords)
{
    TConnectionConfig connection = Load();
    // Nothing has been stored yet, so these are the defaults.
    EXPECT_EQ(connection.Protocol, wpHttp);
    EXPECT_TRUE(connection.HttpWithCert && connection.FtpPassive);
    EXPECT_EQ(connection.FtpUserId + connection.FtpPort, u"anonymous21"_s);

    connection.Protocol = wpFtp;
    connection.HttpPassword = u"secret1"_s;
    connection.HttpProxy.Password = u"secret2"_s;
    connection.FtpPassword = u"secret3"_s;
    // The umlaut checks that a password outside ASCII survives too.
    connection.FtpProxy.Password = u"secret4ü"_s;
    connection.FtpPassive = false;
    connection.SaveToConfig(config, root, umDownload);
    // Looks into the file itself. The four passwords share the word "secret", so one search covers
    // them.
    EXPECT_FALSE(dir.Read(u"main.cvk"_s).contains("secret"));
    // Compares the stored number, so a changed order of the protocols would fail here.
    EXPECT_EQ(config.ReadInteger(u"USER\\Update\\Download\\Protocol"_s, 0), 1);
    connection = Load();
    EXPECT_EQ(connection.Protocol, wpFtp);
    EXPECT_EQ(connection.HttpPassword + connection.HttpProxy.Password + connection.FtpPassword +
                  connection.FtpProxy.Password,
              u"secret1secret2secret3secret4ü"_s);
    EXPECT_FALSE(connection.FtpPassive);
}

TEST_F(ConnectionSettings, KeepWhatSomebodyElseHasEnteredMeanwhile)
{
    // This is the common starting point: the merge can tell who has changed a field only by
    // comparing both sides with it.
    const TConnectionConfig loaded = Load();
    TConnectionConfig theirs = loaded;
    theirs.HttpUrl = u"http://theirs"_s;
    theirs.FtpFolder = u"theirs"_s;
    theirs.SaveToConfig(config, root, umDownload);
    TConnectionConfig mine = loaded;
    mine.FtpFolder = u"mine"_s;
    mine.FtpPassive = false;
    // Only a field that both sides have changed is reported, here the folder, and mine wins. The
    // address was changed by them alone and is taken over; FtpPassive was changed by me alone and
    // stays.
    EXPECT_EQ(mine.MergeOthersChanges(loaded, Load(), true), QStringList(u"theirs"_s));
    EXPECT_EQ(mine.HttpUrl + mine.FtpFolder, u"http://theirsmine"_s);
    EXPECT_FALSE(mine.FtpPassive);
}

TEST_F(ConnectionSettings, TurnAddressesOfFoldersIntoFolders)
{
    // Two or four slashes may stand before a server and two or three before a drive. A path from
    // the root gets the drive Z:. An address with nothing behind it, or with "file:" further
    // inside, is not turned into a folder.
    const struct {
        QString url;
        QString folder;
    } cases[] = {
        {u"FILE://server/share/upd/"_s, u"\\\\server\\share\\upd\\"_s},
        {u"file:////server/share"_s, u"\\\\server\\share"_s},
        {u"file://C:/upd"_s, u"C:\\upd"_s},
        {u"file:///C:/upd"_s, u"C:\\upd"_s},
        {u"file:///srv/upd"_s, u"Z:\\srv\\upd"_s},
        {u"file://"_s, {}},
        {u"http://server/file:/x"_s, {}},
    };
    for (const auto &[url, folder] : cases) {
        config.WriteInteger(u"USER\\Update\\Download\\Protocol"_s, wpHttp);
        config.WriteString(u"USER\\Update\\Download\\Http\\URL"_s, url);
        // Emptied each time, so the expected folder can only come from the address.
        config.WriteString(u"USER\\Update\\Download\\File\\Folder"_s, {});
        const TConnectionConfig connection = Load();
        EXPECT_EQ(connection.FileFolder, folder);
        // An address that became a folder also switches the protocol and is cleared; any other
        // leaves both as they were.
        EXPECT_EQ(connection.Protocol, folder.isEmpty() ? wpHttp : wpFile);
        EXPECT_EQ(connection.HttpUrl, folder.isEmpty() ? url : QString());
    }
}

// The user's own settings count until an update brings others.
TEST_F(ConnectionSettings, OfUsersGiveWayToNewOnesOfTheCatalogue)
{
    const QString user = u"USER\\Own"_s;
    TConnectionConfig connection;
    connection.HttpUrl = u"http://catalogue"_s;
    // The catalogue's settings must be there before the user's are saved, as later loads depend on
    // whether they have changed since.
    connection.SaveToConfig(config, u"VIEWER\\Update"_s, umDownload);
    connection.HttpUrl = u"http://user"_s;
    connection.FtpProxy.Password = u"secret"_s;
    connection.FtpPassive = true;
    connection.SaveToUser(config, u"VIEWER\\Update"_s, umDownload, user);

    TConnectionConfig loaded;
    loaded.LoadFromConfigOrUser(config, u"VIEWER\\Update"_s, umDownload, user);
    EXPECT_EQ(loaded.HttpUrl, u"http://user"_s);
    EXPECT_EQ(loaded.FtpProxy.Password, u"secret"_s);
    EXPECT_TRUE(loaded.FtpPassive);
    config.WriteString(u"VIEWER\\Update\\Download\\Http\\URL"_s, u"http://new"_s);
    loaded.LoadFromConfigOrUser(config, u"VIEWER\\Update"_s, umDownload, user);
    EXPECT_EQ(loaded.HttpUrl, u"http://new"_s);
}
