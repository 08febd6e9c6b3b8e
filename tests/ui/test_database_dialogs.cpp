/*
 * Operates the login and settings dialogs of the database back ends as a user would and checks
 * which settings are stored and which database is open afterwards. The dialogs are modal: the
 * steps inside are handed to WhenModal first, and the call that opens the dialog, the login
 * function or Configure, follows and comes back when the dialog is closed. Return tries the new
 * settings, and the questions and errors that arise are answered through ScriptedUser. Escape, a
 * "no" or a failure must leave settings and connection as they were.
 */
#include "dbbackends/forms/h2_config_dialog.h"

#include "dbbackends/database_settings.h"
#include "dbbackends/forms/login_dialog.h"
#include "dbbackends/h2_backend.h"
#include "support/catalogue/maria_server.h"
#include "support/catalogue/test_catalogue.h"
#include "support/java_test.h"
#include "support/modal_window.h"
#include "support/scripted_user.h"
#include "ui/dialog_frame.h"
#include "ui/value_edits.h"

#include <QtTest/QTest>

namespace
{
struct DatabaseDialogWindows : testing::Test {
    DatabaseDialogWindows() { InstallDatabaseDialogs(); }
    // The installed dialogs are shared by the whole program, so they are removed again for the
    // tests that follow.
    ~DatabaseDialogWindows() override { GetDatabaseDialogs() = {}; }
};
} // namespace

TEST_F(DatabaseDialogWindows, RememberWhoLoggedIn)
{
    // No name is remembered at the start, so the dialog puts the cursor into the field for the
    // name.
    WriteLastLoginName({});
    QString user;
    QString password;
    // User and password are passed by reference and hold what was entered once the dialog is
    // accepted.
    const auto logIn = [&] { return GetDatabaseDialogs().login(u"MS-SQL"_s, u"SRV"_s, u"DB"_s, user, password); };
    WhenModal([](QDialog &window) {
        EXPECT_TRUE(Find<QLineEdit>(window, u"edtUser"_s).hasFocus());
        QTest::keyClicks(QApplication::focusWidget(), u"anna"_s);
        QTest::keyClick(&window, Qt::Key_Escape);
    });
    // Escape gives false, and the name typed before it must not be remembered.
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

    // Emptied so that the name found after the third login can only be the remembered one. As it
    // is already filled in, the cursor starts in the password.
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
        // An empty local folder falls back to the data folder, which is why both settings are
        // expected to hold the other folder below.
        Find<PathEdit>(window, u"DirectoryEditLocal"_s).SetValue({});
        Find<QSpinBox>(window, u"EditMaxTransaktion"_s).setValue(500);
        ScriptedUser user;
        user.Expect(u"keine Datenbank des Katalogs"_s, mbNo);
        // The other folder has no catalogue yet. After "no" the dialog stays open and the former
        // database still answers; the same key with "yes" makes the tables and closes the dialog.
        QTest::keyClick(&window, Qt::Key_Return);
        EXPECT_TRUE(window.isVisible());
        EXPECT_TRUE(catalogue.database.TableExists(u"MAT"_s));
        user.Expect(u"keine Datenbank des Katalogs"_s, mbYes);
        QTest::keyClick(&window, Qt::Key_Return);
    });
    catalogue.database.Configure();
    EXPECT_EQ(config.ReadFileName(section + u"Verzeichnis\\Data"_s), otherFolder);
    EXPECT_EQ(config.ReadFileName(section + u"Verzeichnis\\Local"_s), otherFolder);
    EXPECT_EQ(config.ReadInteger(section + u"MaxTransactionRows"_s, 0), 500);
    EXPECT_TRUE(catalogue.database.GetConnected());
    // No condition is given, so this asks for any record: the table is there, but new and empty.
    EXPECT_FALSE(catalogue.database.RecordExists(u"MAT"_s, {}, {}));
    EXPECT_TRUE(catalogue.database.TableExists(u"KATALOG"_s));

    WhenModal([](QDialog &window) {
        Find<QRadioButton>(window, u"cbxServerMode"_s).click();
        auto &name = Find<QLineEdit>(window, u"edtServerPath"_s);
        EXPECT_TRUE(name.isEnabled());
        name.setText(u"Katalog-2;x-"_s);
        ScriptedUser user;
        // The message lists each forbidden character once, though the name has "-" twice.
        user.Expect(u"\r\n- ;"_s);
        QTest::keyClick(&window, Qt::Key_Return);
        EXPECT_TRUE(window.isVisible());
        QTest::keyClick(&window, Qt::Key_Escape);
    });
    catalogue.database.Configure();
    // The radio button was clicked, but after Escape nothing of it is stored.
    EXPECT_FALSE(config.ReadBool(section + u"ServerMode"_s, false));
}

TEST_F(DatabaseDialogWindows, MakeTablesOnlyWhereThereAreNone)
{
    TestCatalogue catalogue;
    TVakRecord part;
    part.SetValue(u"M_MATNR"_s, u"1"_s);
    // Marks the existing table: if the tables of the data folder were made anew, this record would
    // be gone.
    catalogue.database.InsertRecord(u"MAT"_s, part, nullptr);
    WhenModal([&](QDialog &window) {
        // Only the local folder changes. Its tables, such as BESTELL, have to be made there, while
        // MAT stays with its record.
        Find<PathEdit>(window, u"DirectoryEditLocal"_s).SetValue(catalogue.folder.Path(u"Own"_s));
        ScriptedUser user;
        user.Expect(u"keine Datenbank des Katalogs"_s, mbYes);
        QTest::keyClick(&window, Qt::Key_Return);
    });
    catalogue.database.Configure();
    EXPECT_EQ(catalogue.config.Read(Settings::h2LocalFolder), catalogue.folder.Path(u"Own"_s));
    EXPECT_TRUE(catalogue.database.TableExists(u"BESTELL"_s));
    EXPECT_TRUE(catalogue.database.RecordExists(u"MAT"_s, {u"M_MATNR"_s}, {u"1"_s}));
}

TEST_F(DatabaseDialogWindows, AskBeforeTheyMakeTablesOnAServer)
{
    TestCatalogue catalogue(u"MySQLNative"_s);
    TVakConfig &config = catalogue.config;
    const QString former = config.Read(Settings::mySqlDatabase);
    const QString empty = MariaServer::Get().UseNewDatabase(config);
    // Puts the former name back, so that the dialog starts from the database in use and the new
    // one is known only by its name.
    config.Write(Settings::mySqlDatabase, former);
    TVakRecord part;
    part.SetValue(u"M_MATNR"_s, u"1"_s);
    // Tells the two databases apart: the record exists in the former one and not in the new one.
    catalogue.database.InsertRecord(u"MAT"_s, part, nullptr);
    WhenModal([&](QDialog &window) {
        Find<QComboBox>(window, u"edtDatabase"_s).setEditText(empty);
        ScriptedUser user;
        user.Expect(u"keine Datenbank des Katalogs"_s, mbNo);
        QTest::keyClick(&window, Qt::Key_Return);
        EXPECT_TRUE(window.isVisible());
        // After "no" both have to be unchanged, the stored name and the open connection, which
        // still finds the record.
        EXPECT_EQ(config.Read(Settings::mySqlDatabase), former);
        EXPECT_TRUE(catalogue.database.RecordExists(u"MAT"_s, {u"M_MATNR"_s}, {u"1"_s}));
        user.Expect(u"keine Datenbank des Katalogs"_s, mbYes);
        QTest::keyClick(&window, Qt::Key_Return);
    });
    catalogue.database.Configure();
    EXPECT_EQ(config.Read(Settings::mySqlDatabase), empty);
    EXPECT_TRUE(catalogue.database.TableExists(u"KATALOG"_s));
    EXPECT_FALSE(catalogue.database.RecordExists(u"MAT"_s, {u"M_MATNR"_s}, {u"1"_s}));
}

TEST_F(DatabaseDialogWindows, KeepTheSettingsThatWorkWhenNewOnesDoNot)
{
    TestCatalogue catalogue;
    TVakConfig &config = catalogue.config;
    const QString section = u"DATABASE\\H2Database\\"_s;
    // A value that was there before the attempt shows whether the failed settings were written
    // over it. The port has no entry, so it must not get one either.
    config.WriteString(section + u"Server"_s, u"former"_s);
    WhenModal([](QDialog &window) {
        Find<QRadioButton>(window, u"cbxServerMode"_s).click();
        Find<QLineEdit>(window, u"edtServer"_s).setText(u"localhost"_s);
        Find<QSpinBox>(window, u"edtPort"_s).setValue(1); // nobody answers there
        Find<QLineEdit>(window, u"edtServerPath"_s).setText(u"machines"_s);
        ScriptedUser user;
        user.Expect(u"Der Server der Datenbank antwortet nicht: localhost/machines"_s);
        const ExpectedJavaErrors expected;
        QTest::keyClick(&window, Qt::Key_Return);
        EXPECT_TRUE(window.isVisible());
        QTest::keyClick(&window, Qt::Key_Escape);
    });
    catalogue.database.Configure();
    EXPECT_FALSE(config.ReadBool(section + u"ServerMode"_s, false));
    EXPECT_EQ(config.ReadString(section + u"Server"_s), u"former"_s);
    EXPECT_FALSE(config.KeyExists(section + u"Port"_s));
    // The former database is connected again, or still, after the failure.
    EXPECT_TRUE(catalogue.database.TableExists(u"MAT"_s));
}

TEST_F(DatabaseDialogWindows, FindTheDatabasesOfAServerAndKeepItsLogin)
{
    TestCatalogue catalogue(u"MySQLNative"_s);
    const QString name = catalogue.config.Read(Settings::mySqlDatabase);
    WhenModal([&](QDialog &window) {
        auto &database = Find<QComboBox>(window, u"edtDatabase"_s);
        // Opening the list asks the server for its databases. findText() gives -1 if the name is
        // missing.
        database.showPopup();
        EXPECT_GE(database.findText(name), 0);
        EXPECT_EQ(database.currentText(), name);
        database.hidePopup();
        Find<QComboBox>(window, u"edtServer"_s).setEditText(u"localhost"_s);
        // Has to be set up before the list is opened, as the login window appears during
        // showPopup(), inside the settings dialog.
        WhenModal([](QDialog &login) { // another server may have another
            Find<QLineEdit>(login, u"edtUser"_s).setText(MariaServer::user);
            Find<QLineEdit>(login, u"edtPassword"_s).setText(u"wrong"_s);
            QTest::keyClick(&login, Qt::Key_Return);
        });
        {
            // The block limits the expected errors to this one attempt.
            const ExpectedJavaErrors expected;
            database.showPopup();
        }
        // A failed login leaves a placeholder in the list, and the dialog can still be used.
        EXPECT_EQ(database.itemText(0), u"<Datenbanken nicht bestimmbar>"_s);
        database.hidePopup();
        // Back to the first server: its database is still entered, and the wrong password given
        // for "localhost" must not have replaced its login.
        Find<QComboBox>(window, u"edtServer"_s).setEditText(u"127.0.0.1"_s);
        EXPECT_EQ(database.currentText(), name);
        Find<QSpinBox>(window, u"EditMaxTransaktion"_s).setValue(500);
        QTest::keyClick(&window, Qt::Key_Return); // nobody is asked for the login again
    });
    catalogue.database.Configure();
    EXPECT_EQ(catalogue.config.ReadInteger(u"DATABASE\\MySQLNative\\MaxTransactionRows"_s, 0), 500);
    EXPECT_TRUE(catalogue.database.TableExists(u"MAT"_s));
}

TEST_F(DatabaseDialogWindows, LendTheirControlsToOtherForms)
{
    TestCatalogue catalogue;
    auto *backEnd = dynamic_cast<TVakDbsDataBaseH2 *>(catalogue.database.GetVakDbsDataBase());
    // The cast gives null for any other back end; the test ends here before the pointer is used.
    ASSERT_TRUE(backEnd);
    TDialogH2Config dialog(*backEnd, nullptr);
    // Looked up while both still belong to the dialog; once embedded elsewhere, the folder would
    // not be found from there.
    const QWidget *folder = dialog.findChild<PathEdit *>(u"DirectoryEditData"_s);
    const QWidget *buttons = dialog.findChild<TCVButtonPanel *>();
    QWidget page;
    dialog.EmbedInto(&page);
    EXPECT_TRUE(page.isAncestorOf(folder));
    EXPECT_FALSE(page.isAncestorOf(buttons));
    // Null takes the controls back into the dialog. That has to happen before the page is
    // destroyed, which would delete them as its children.
    dialog.EmbedInto(nullptr);
    dialog.show();
    // mapTo() needs a widget inside the dialog, so the controls must be back by then. They have to
    // return to their place above the buttons, not below them.
    const auto top = [&](const QWidget *widget) { return widget->mapTo(&dialog, QPoint()).y(); };
    EXPECT_TRUE(dialog.isAncestorOf(folder));
    EXPECT_LT(top(folder), top(buttons));
}
