#include "dbbackends/forms/configure_form.h"

#include "dbbackends/db_message_log.h"
#include "support/catalogue/test_catalogue.h"
#include "support/modal_window.h"
#include "support/scripted_user.h"
#include "ui/value_edits.h"

#include <QtTest/QTest>

namespace
{
struct DatabaseDialogWindows : testing::Test {
    DatabaseDialogWindows() { InstallDatabaseDialogs(); }
    ~DatabaseDialogWindows() override { GetDatabaseDialogs() = {}; }
};
} // namespace

TEST_F(DatabaseDialogWindows, RememberWhoLoggedIn)
{
    WriteLastLoginName({});
    QString user;
    QString password;
    const auto logIn = [&] { return GetDatabaseDialogs().login(u"MS-SQL"_s, u"SRV"_s, u"DB"_s, user, password); };
    WhenModal([](QDialog &window) {
        EXPECT_TRUE(Find<QLineEdit>(window, u"edtUser"_s).hasFocus());
        QTest::keyClicks(QApplication::focusWidget(), u"anna"_s);
        QTest::keyClick(&window, Qt::Key_Escape);
    });
    EXPECT_FALSE(logIn());
    EXPECT_EQ(ReadLastLoginName(), QString());
    WhenModal([](QDialog &window) {
        QTest::keyClicks(QApplication::focusWidget(), u"anna"_s);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        QTest::keyClicks(QApplication::focusWidget(), u"geheim"_s);
        QTest::keyClick(&window, Qt::Key_Return);
    });
    EXPECT_TRUE(logIn());
    EXPECT_EQ(user + u'/' + password, u"anna/geheim"_s);

    user.clear();
    password.clear();
    WhenModal([](QDialog &window) {
        EXPECT_TRUE(Find<QLineEdit>(window, u"edtPassword"_s).hasFocus());
        QTest::keyClick(&window, Qt::Key_Return);
    });
    EXPECT_TRUE(logIn());
    EXPECT_EQ(user, u"anna"_s);
}

TEST_F(DatabaseDialogWindows, StoreTheSettingsOfH2)
{
    TestCatalogue catalogue;
    TVakConfig &config = catalogue.config;
    const QString section = u"DATABASE\\H2Database\\"_s;
    const QString otherFolder = catalogue.folder.Path(u"Andere"_s);
    WhenModal([&](QDialog &window) {
        auto &data = Find<PathEdit>(window, u"DirectoryEditData"_s);
        EXPECT_EQ(data.GetValue(), catalogue.folder.Path(u"Data"_s));
        data.SetValue(otherFolder);
        Find<PathEdit>(window, u"DirectoryEditLocal"_s).SetValue({});
        Find<QSpinBox>(window, u"EditMaxTransaktion"_s).setValue(500);
        QTest::keyClick(&window, Qt::Key_Return);
    });
    catalogue.database.Configure();
    EXPECT_EQ(config.ReadFileName(section + u"Verzeichnis\\Data"_s), otherFolder);
    EXPECT_EQ(config.ReadFileName(section + u"Verzeichnis\\Local"_s), otherFolder);
    EXPECT_EQ(config.ReadInteger(section + u"MaxTransactionRows"_s, 0), 500);
    EXPECT_TRUE(catalogue.database.GetConnected());
    EXPECT_FALSE(catalogue.database.TableExists(u"MAT"_s)) << "the other folder has no tables yet";

    WhenModal([](QDialog &window) {
        Find<QRadioButton>(window, u"cbxServerMode"_s).click();
        auto &name = Find<QLineEdit>(window, u"edtServerPath"_s);
        EXPECT_TRUE(name.isEnabled());
        name.setText(u"Katalog-2;x-"_s);
        ScriptedUser user;
        user.Expect(u"\r\n- ;"_s);
        QTest::keyClick(&window, Qt::Key_Return);
        EXPECT_TRUE(window.isVisible());
        QTest::keyClick(&window, Qt::Key_Escape);
    });
    catalogue.database.Configure();
    EXPECT_FALSE(config.ReadBool(section + u"ServerMode"_s, false));
}
