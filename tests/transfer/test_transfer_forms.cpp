/*
 * Works the connection dialog as a user would and checks what is stored afterwards, then checks
 * whose open files are found in a folder. Edit() registers the user's steps first and then opens
 * the dialog, which runs them and is closed by a click on the given button. Each call opens the
 * dialog anew, so a later one shows what an earlier one has saved.
 */
#include "media/transfer/forms/connection_form.h"
#include "media/transfer/forms/database_in_use.h"

#include "support/modal_window.h"
#include "support/stored_temp_dir.h"
#include "ui/dialog_frame.h"

#include <QProcess>

namespace
{
class ConnectionForm : public testing::Test
{
protected:
    ConnectionForm()
    {
        config.SetMainConfigFile(dir.Path(u"main.cvk"_s), true);
        owner.SetConfig(&config);
    }

    bool Edit(TCVButtonType end, const std::function<void(QDialog &form)> &edit)
    {
        // Must be registered before the dialog opens, because ShowConnectionConfig() returns only
        // after it is closed. For the same reason the lambda may hold references to the arguments.
        WhenModal([&](QDialog &form) {
            edit(form);
            form.findChild<TCVButtonPanel *>()->GetButton(end)->click();
        });
        return ShowConnectionConfig(&owner, u"Title"_s, {.rootKey = u"USER\\Update"_s});
    }
    TConnectionConfig Load()
    {
        TConnectionConfig connection;
        connection.LoadFromConfig(config, u"USER\\Update"_s, umDownload);
        return connection;
    }

    const StoredTempDir dir;
    TVakConfigExe config;
    TVakForm owner;
};
} // namespace

TEST_F(ConnectionForm, SavesTheOpenPageAsProtocolAndKeepsWhatIsHidden)
{
    EXPECT_TRUE(Edit(btOK, [](QDialog &form) {
        Find<QLineEdit>(form, u"ed_BasisUrl"_s).setText(u"http://server"_s);
        Find<QGroupBox>(form, u"grp_FtpProxy"_s).setChecked(true);
        Find<QLineEdit>(form, u"ed_FtpProxySrv"_s).setText(u"proxy"_s);
        // The pages stand in the order of the protocol numbers, so the protocol serves as the
        // index.
        Find<QTabWidget>(form, u"PC_Protocol"_s).setCurrentIndex(wpFtp);
    }));
    EXPECT_EQ(Load().Protocol, wpFtp);
    // This was typed on a page that was no longer open at OK, and it is saved all the same.
    EXPECT_EQ(Load().HttpUrl, u"http://server"_s);

    // A proxy is always passive; the user's own choice comes back without it.
    EXPECT_TRUE(Edit(btOK, [](QDialog &form) {
        EXPECT_EQ(Find<QTabWidget>(form, u"PC_Protocol"_s).currentIndex(), wpFtp);
        auto &passive = Find<QCheckBox>(form, u"cb_FtpPassive"_s);
        EXPECT_FALSE(passive.isEnabled());
        Find<QCheckBox>(form, u"cbxAutoProxyFtp"_s).click();
        // The automatic proxy only empties the field on the screen; the name comes back below when
        // the proxy is switched on again.
        EXPECT_EQ(Find<QLineEdit>(form, u"ed_FtpProxySrv"_s).text(), QString());
        // Without the proxy the box can be used again, and this click turns passive off.
        passive.click();
        Find<QCheckBox>(form, u"cbxAutoProxyFtp"_s).click();
        Find<QGroupBox>(form, u"grp_FtpProxy"_s).setChecked(true);
        EXPECT_TRUE(passive.isChecked());
        EXPECT_EQ(Find<QLineEdit>(form, u"ed_FtpProxySrv"_s).text(), u"proxy"_s);
    }));
    // At OK the box was ticked because of the proxy, but the user's own choice is what gets
    // stored.
    EXPECT_FALSE(Load().FtpPassive);
    EXPECT_TRUE(Load().FtpProxy.WithProxy);

    EXPECT_FALSE(Edit(btAbbrechen, [](QDialog &form) { Find<QLineEdit>(form, u"ed_Ftpserver"_s).setText(u"x"_s); }));
    EXPECT_EQ(Load().FtpServer, QString());
}

TEST_F(ConnectionForm, ShowsWhatTheCatalogueCameWith)
{
    config.WriteString(u"USER\\Update\\Download\\Http\\URL"_s, u"http://catalogue"_s);
    // Set after the address was written, so that address counts as the catalogue's and what the
    // dialog saves from now on as the user's.
    config.SetFileForKey(u"USER"_s, dir.Path(u"user.cvk"_s), true);
    EXPECT_TRUE(Edit(btOK, [](QDialog &form) {
        Find<QLineEdit>(form, u"ed_BasisUrl"_s).setText(u"http://user"_s);
        Find<QTabWidget>(form, u"PC_Protocol"_s).setCurrentIndex(wpFile);
    }));
    // Runs twice: after Cancel the user's address is still stored, after OK the catalogue's is
    // back. The button alone changes only what the dialog shows.
    const auto reset = [](QDialog &form) {
        EXPECT_EQ(Find<QLineEdit>(form, u"ed_BasisUrl"_s).text(), u"http://user"_s);
        Find<QPushButton>(form, u"btnReset"_s).click();
        EXPECT_EQ(Find<QTabWidget>(form, u"PC_Protocol"_s).currentIndex(), wpHttp);
        EXPECT_EQ(Find<QLineEdit>(form, u"ed_BasisUrl"_s).text(), u"http://catalogue"_s);
    };
    EXPECT_FALSE(Edit(btAbbrechen, reset));
    EXPECT_EQ(Load().HttpUrl, u"http://user"_s);
    EXPECT_TRUE(Edit(btOK, reset));
    EXPECT_EQ(Load().HttpUrl, u"http://catalogue"_s);
    EXPECT_EQ(Load().Protocol, wpHttp);
}

TEST(DatabaseInUse, NamesUsersOfOtherPrograms)
{
    const StoredTempDir dir;
    dir.Write(u"data/table.adt"_s);
    QFile own(dir.Native(u"data/table.adt"_s));
    ASSERT_TRUE(own.open(QIODevice::ReadOnly));
    // The test itself has the file open and must not be named. The folder is called "data" on the
    // disk, so the search has to ignore case.
    EXPECT_EQ(GetUsersWithOpenFiles(dir.Path(u"DATA"_s)), QStringList());
    QProcess other;
    // The file is the standard input of the other program, which thus holds it open as long as it
    // sleeps, without ever reading it.
    other.setStandardInputFile(own.fileName());
    other.start(u"sleep"_s, {u"60"_s});
    ASSERT_TRUE(other.waitForStarted());
    // Both programs run as the same user, so it is the process and not the user that decides
    // whether a name is listed.
    EXPECT_EQ(GetUsersWithOpenFiles(dir.Path(u"DATA"_s)), QStringList{QFileInfo(own).owner()});
    other.kill();
    // A QProcess should not be destroyed while its program still runs.
    other.waitForFinished();
}
