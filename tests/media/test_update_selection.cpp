/*
 * Checks which updates are offered and chosen from the start, and which choices are refused. A
 * temporary folder plays the server: the fixture saves a list of five updates there and enters one
 * of them as installed in the catalogue. Load writes the settings, lets the importer fetch that
 * list and only then fills the selection from it. The last two tests need no selection and ask
 * HasNewUpdates, which depends on the connection in the configuration.
 */
#include "media/updates/update_selection.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "config/program_settings.h"
#include "dbbackends/database_settings.h"
#include "support/catalogue/test_catalogue.h"
#include "support/test_report.h"

#include <QElapsedTimer>
#include <QTcpServer>

namespace
{
const QString catalogueName = u"HL"_s;

// A catalogue for which updates 5 to 9 are published; the fifth is installed.
class UpdateSelectionTest : public testing::Test
{
protected:
    UpdateSelectionTest()
    {
        config.WriteString(u"VIEWER\\Kennung"_s, catalogueName);
        config.Write(Settings::mediumStart, true);
        QStringList numbers{u"00005"_s};
        WriteUpdateList(config, numbers);
        TVakUpdates updates;
        updates.Folder = server.Path();
        for (int number = 5; number <= 9; ++number) {
            TVakUpdateItem &update = updates.Add();
            // The number has the same five digits as the installed one above, "00005", so the two
            // can be compared as text.
            update.UpdNr = IntToStr5(number);
            update.Katalogkennung = catalogueName;
        }
        updates.Save();
    }
    // The rules: no update may be left out, and, if so, whether the user may stop before the last.
    void Load(bool isFixed = false, bool isFree = false)
    {
        // Both settings are written each time, so a second call within a test also takes back what
        // the first has set.
        config.WriteBool(u"PELMAR\\Update\\Fixed"_s, isFixed);
        config.WriteBool(u"PELMAR\\Update\\UpdateSelSingle"_s, isFree);
        importer.OfflineFolder = server.Path();
        importer.Batch = true;
        // A failed ASSERT leaves only this method. The test that called it goes on, with a
        // selection that was not loaded.
        ASSERT_EQ(importer.FetchUpdateList(), UpdateListState::Read);
        selection.Load();
    }
    bool CanInstall(const QStringList &numbers)
    {
        // Replaces the former choice, so calls within one test do not add up. An empty text means
        // that nothing speaks against the order.
        selection.Choose(numbers);
        return selection.FindOrderProblem().isEmpty();
    }

    // The members are built in this order: the importer needs the database and the report, and the
    // selection needs the importer and the configuration.
    SampleCatalogue installed;
    TVakConfig &config = installed.config;
    StoredTempDir server;
    TestReport report;
    TBrannokUpdateImporter importer{installed.database, report};
    UpdateSelection selection{importer, config};
};
} // namespace

TEST_F(UpdateSelectionTest, WhatMustBeInstalledIsChosenAlready)
{
    const struct {
        bool isFixed;
        bool isFree;
        qsizetype chosen;
        qsizetype chosenAfterClick;
    } cases[] = {{false, false, 0, 1}, {true, false, 4, 4}, {true, true, 4, 3}};
    // Four of the five updates are not installed yet. If none may be left out, all four are
    // chosen; the click on the last one takes it away only if the user is free to stop earlier,
    // which leaves 3. Without the rule the same click chooses the first one.
    for (const auto &[isFixed, isFree, chosen, chosenAfterClick] : cases) {
        Load(isFixed, isFree);
        EXPECT_EQ(selection.GetChosenNumbers().size(), chosen);
        selection.Toggle(0); // it is installed
        selection.Toggle(4);
        EXPECT_EQ(selection.GetChosenNumbers().size(), chosenAfterClick);
    }
}

TEST_F(UpdateSelectionTest, OnlyTheNextUpdatesCanBeInstalledWhereNoneMayBeMissing)
{
    Load(true, true);
    EXPECT_TRUE(CanInstall({u"00006"_s, u"00007"_s}));
    EXPECT_FALSE(CanInstall({u"00007"_s}));
    // Number 5 is installed, so 6 is the next one; here 7 would be left out.
    EXPECT_FALSE(CanInstall({u"00006"_s, u"00008"_s}));
    EXPECT_FALSE(CanInstall({}));
    Load(true, false);
    // The gap does no harm with this setting, under which a click could not take an update away
    // either. An empty choice is still refused.
    EXPECT_TRUE(CanInstall({u"00006"_s, u"00009"_s}));
    EXPECT_FALSE(CanInstall({}));
    Load();
    EXPECT_TRUE(CanInstall({u"00009"_s}));
}

// They come with their update, or later when they did not arrive or another language is wanted.
TEST_F(UpdateSelectionTest, PackagesOfDocumentsHaveNoOrder)
{
    config.Write(Settings::documentLanguage, u"DE"_s);
    TVakUpdates updates;
    updates.Folder = server.Path();
    // The list of the fixture's constructor is gone, so it is read again from the folder, which
    // must be set before.
    ASSERT_TRUE(updates.Load());
    for (const int index : {0, 2})
        updates.Items(index).ExtCols = {u"DE"_s, u"[1 KByte]"_s};
    updates.Save();
    for (const bool isFree : {false, true}) {
        Load(true, isFree);
        // The number of a package is that of its update and the language. Update 5 is installed
        // already, so its documents can come alone.
        EXPECT_TRUE(CanInstall({u"00005DE"_s})) << isFree;
        EXPECT_TRUE(CanInstall({u"00005DE"_s, u"00006"_s})) << isFree;
        EXPECT_TRUE(CanInstall({u"00006"_s})) << isFree;
    }
    QStringList numbers{u"00005"_s, u"00007"_s, u"00007DE"_s};
    WriteUpdateList(config, numbers);
    Load(true);
    // With 5 and 7 installed, 6, 8 and 9 are all that is missing, although 6 is older than 7.
    EXPECT_TRUE(CanInstall({u"00006"_s, u"00008"_s, u"00009"_s})) << "the sixth was published late";
}

// They are newer than what updates bring.
TEST_F(UpdateSelectionTest, TheDataOfTheAuthorsTakeNone)
{
    TVakUpdates updates;
    updates.Folder = server.Path();
    updates.Load();
    TVakUpdateItem &settings = updates.Add();
    settings.Typ = UpdateTypes::configuration;
    settings.Katalogkennung = catalogueName;
    updates.Save();
    // The test sets no number itself and takes the one that the list has given.
    const QString number = settings.UpdNr;

    // A medium for an intranet shows them; its settings are its own.
    const StoredTempDir authors;
    config.WriteString(Settings::h2DataFolder.key, authors.Path());
    Load();
    selection.ChooseAll();
    EXPECT_EQ(selection.GetChosenNumbers(), QStringList(number));

    config.DeleteKey(Settings::h2DataFolder.key);
    config.DeleteKey(Settings::mediumStart.key);
    Load();
    selection.ChooseAll();
    // The five updates and the settings are still published, but without the two keys even
    // ChooseAll finds nothing.
    EXPECT_EQ(selection.GetChosenNumbers(), QStringList());
}

// It would only keep him from his work.
TEST_F(UpdateSelectionTest, WhoCannotInstallUpdatesIsNotToldOfThem)
{
    TConnectionConfig connection;
    connection.Protocol = wpFile;
    connection.FileFolder = server.Path();
    connection.SaveToConfig(config, updateConnectionKey, umDownload);
    EXPECT_TRUE(HasNewUpdates(installed.database));
    // The server offers the same as before. Only the configuration file can no longer be written,
    // and that alone must change the answer.
    QFile::setPermissions(PathMap::ToNative(config.GetMainConfigFile()), QFile::ReadOwner);
    EXPECT_FALSE(HasNewUpdates(installed.database));
}

// A user who starts the program waits for it.
TEST_F(UpdateSelectionTest, AServerThatIsSilentHoldsNobodyUp)
{
    // It hides the folder of the fixture. The system accepts connections for a listening socket,
    // but nobody answers here, so the client waits for a reply and is not simply turned away.
    QTcpServer server;
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    config.WriteString(u"USER\\Update\\Download\\Http\\URL"_s, u"http://127.0.0.1:%1/"_s.arg(server.serverPort()));
    QElapsedTimer time;
    time.start();
    EXPECT_FALSE(HasNewUpdates(installed.database));
    // The time is in milliseconds, so the program may wait for less than six seconds.
    EXPECT_LT(time.elapsed(), 6000);
}
