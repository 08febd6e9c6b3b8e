/*
 * Goes through the update window as an author does, from a new entry to the published file, and
 * then reads the lists from the disk. ShowUpdateDialog returns only when the window is closed, so
 * each test first hands its steps to WhenModal. In the same way the answers of the ScriptedUser
 * must be set before the click that leads to the question. The fixture has already built a medium,
 * which the updates of data take as their reference.
 */
#include "media/updates/forms/update_wizard.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "config/medium_files.h"
#include "import/price_import.h"
#include "import/saved_mapping.h"
#include "media/transfer/connection_settings.h"
#include "media/updates/update_list.h"
#include "media/updates/update_order.h"
#include "serialstart/structure_tree.h"
#include "ui/data_grid.h"
#include "ui/date_edits.h"
#include "ui/value_edits.h"
#include "wizard_test.h"

#include <QComboBox>
#include <QLabel>
#include <QTimer>

class UpdateWizard : public WizardTest
{
protected:
    UpdateWizard()
    {
        config.Write(Settings::updatesEnabled, true);
        // The catalogue and the medium get different identifiers, so a test can see from which of
        // the two an update has taken its own.
        config.Write(Settings::catalogueIdentifier, u"KAT"_s);
        MediaOrder medium{.targetFolder = folder.Path(u"medium"_s), .cdViewer = folder.Write(u"cd/Vak.exe"_s)};
        medium.nodes = {{u"0"_s}};
        medium.identifier = u"MEDIUM"_s;
        ChoosePath(medium.cdViewer);
        TestReport report;
        // The medium is really exported, as a wizard that builds an update needs its Vak.cvk.
        EXPECT_TRUE(TBrannokCDCreator(medium, database, report).ExportCD());
    }
};

TEST_F(UpdateWizard, KeepsTheListAndPublishesDataAndPrices)
{
    // The separator and the columns are saved beforehand. They come back below in the PriceFormat
    // of the update, by which receivers can read the file.
    config.WriteInteger(Settings::priceFiles.format + u"\\Trennzeichen"_s, 1);
    SaveMapping(config, Settings::priceFiles.mapping,
                {u"MaterialNr"_s, u"Preis Preis"_s, u"Preis WKZ"_s, u"Preis LKZ"_s});
    ScriptedUser user;
    WhenModal([&](QDialog &wizard) {
        // Without a folder for the list no update can be added, so the first click only brings the
        // message.
        user.Expect(u"Serververzeichnis nicht angegeben"_s);
        Click(wizard, u"miNew"_s);
        Type(wizard, u"edDir_Download"_s, folder.Native(u"updates"_s));
        // The answers stand in the order of the questions: the kind of update, its file and
        // whether it is a price list.
        user.Enter(u"Preisupdate"_s);
        user.Enter(folder.Write(u"prices.txt"_s));
        user.Expect(u"Preisliste"_s, mbYes);
        Click(wizard, u"miNew"_s);
        EXPECT_TRUE(Find<QAbstractButton>(wizard, u"btnOk"_s).isVisible()); // there is nothing to build
        EXPECT_FALSE(Find<QAbstractButton>(wizard, u"btnWeiter"_s).isVisible());

        // A new update is not available at first, and the label points that out until the column
        // is changed below.
        auto &unavailable = Find<QLabel>(wizard, u"lbUnavailable"_s);
        EXPECT_TRUE(unavailable.isVisible());
        auto &list = Find<DataGrid>(wizard, u"GridUpdate"_s);
        list.setFocus();
        const auto edit = [&](int column) {
            // A closed editor is deleted only later by the event loop. Without this line findChild
            // could still find the old one and not the one that is opened next.
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // the former editor
            list.setCurrentIndex(list.model()->index(0, column));
            list.edit(list.currentIndex());
            return &list;
        };
        edit(2)->findChild<TCVDateEdit *>()->SetValue(u"20260131"_s);
        list.EndEditing();
        edit(3)->findChild<TextFieldEdit *>()->SetText(u"Winter"_s);
        list.EndEditing();
        // The first entry of the box makes the update available, which the label and the saved
        // list confirm.
        edit(5)->findChild<QComboBox *>()->setCurrentIndex(0);
        list.EndEditing();
        EXPECT_FALSE(unavailable.isVisible());

        user.Enter(u"Datenupdate"_s);
        Click(wizard, u"miNew"_s);
        GoTo(wizard, u"tshMethode"_s);
        // The first start fails as no original medium is named. After the path has been typed, the
        // same button leads to the export.
        user.Expect(u"gültigen Dateinamen"_s);
        Click(wizard, u"btnStarten"_s);
        Type(wizard, u"edtOrgCD"_s, folder.Native(u"medium/Vak.cvk"_s));
        Click(wizard, u"btnStarten"_s);
        EXPECT_EQ(Page(wizard), u"tshExport"_s);
        Click(wizard, u"btnSchliessen"_s);
    });
    ShowUpdateDialog(&owner);

    EXPECT_EQ(ReadUpdateFolder(config), folder.Path(u"updates"_s));
    // The path was typed in the form of the system but is stored with a backslash.
    EXPECT_EQ(LoadUpdateOrder(config, {}).reference, folder.Path(u"medium\\Vak.cvk"_s));
    TVakUpdates updates;
    updates.Folder = folder.Path(u"updates"_s);
    ASSERT_TRUE(updates.Load());
    ASSERT_EQ(updates.Count(), 2);
    EXPECT_EQ(updates.Items(0).Zipdatei, u"prices.txt"_s);
    EXPECT_EQ(updates.Items(0).ExtCols,
              QStringList(u"PriceFormat=;/00011000/MaterialNr/Preis Preis/Preis WKZ/Preis LKZ"_s));
    EXPECT_EQ(updates.Items(0).Beschreibung, u"Winter"_s);
    EXPECT_EQ(updates.Items(0).Datum, CompactDateToDateTime(u"20260131"_s));
    EXPECT_TRUE(updates.Items(0).Verfuegbar);
    EXPECT_EQ(updates.Items(0).Katalogkennung, u"KAT"_s); // before a medium was named
    EXPECT_EQ(updates.Items(1).Katalogkennung, u"MEDIUM"_s);
    EXPECT_TRUE(updates.Items(1).Verfuegbar);
    EXPECT_GT(updates.GetZipFileSize(updates.Items(1).Zipdatei), 0);

    // Next month the window opens with this update. Who has it must get the new one, too.
    const QByteArray published = folder.Read(u"updates/update_00002.zip"_s);
    WriteStrukturRootNodes(config, {{u"HL.20"_s}}); // of a medium for one customer
    WhenModal([&](QDialog &wizard) {
        // The window offers node 0, with which the medium was built, and not HL.20, which now
        // stands in the configuration. Otherwise the update would lack data for the other
        // receivers.
        EXPECT_EQ(wizard.findChild<TVakStructTreeView *>()->GetSelectedNodes(), (QList<VersionedKey>{{u"0"_s}}));
        EXPECT_TRUE(Find<QLabel>(wizard, u"lbPublished"_s).isVisible());
        GoTo(wizard, u"tshMethode"_s);
        Click(wizard, u"btnStarten"_s);
        Click(wizard, u"btnSchliessen"_s);
    });
    ShowUpdateDialog(&owner);
    ASSERT_TRUE(updates.Load());
    ASSERT_EQ(updates.Count(), 3);
    EXPECT_EQ(updates.Items(2).UpdNr, u"00003"_s);
    EXPECT_TRUE(updates.Items(2).Verfuegbar);
    // The third update has its own file, so the one that is already published has not changed by a
    // single byte.
    EXPECT_EQ(folder.Read(u"updates/update_00002.zip"_s), published);
}

// Whoever updates meanwhile must not get a price list that was taken back.
TEST_F(UpdateWizard, TellsTheServerWhatIsAvailable)
{
    folder.Write(u"updates/prices.txt"_s);
    TVakUpdates updates, there;
    updates.Folder = folder.Path(u"updates"_s);
    there.Folder = folder.Path(u"server"_s);
    // Both updates use the same file, and neither is available, so at first nothing has to be on
    // the server.
    for (int i = 0; i < 2; ++i) {
        TVakUpdateItem &update = updates.Add();
        update.Typ = UpdateTypes::prices;
        update.Zipdatei = u"prices.txt"_s;
        update.Verfuegbar = false;
    }
    updates.Save();
    config.WriteFileName(Settings::updateFolderKey, updates.Folder);
    // The folder counts as chosen by the user. In the test below, where this is missing, the
    // window asks about it.
    ChoosePath(updates.Folder);
    TConnectionConfig connection;
    connection.Protocol = wpFile;
    connection.FileFolder = there.Folder;
    connection.SaveToConfig(config, updateConnectionKey, umUpload);
    ScriptedUser user;
    // Opens the window, makes one change, closes it with OK and reads the list of the server
    // again, so the checks that follow see what receivers would get.
    const auto change = [&](const std::function<void(QDialog & wizard)> &edit) {
        WhenModal([&](QDialog &wizard) {
            edit(wizard);
            Click(wizard, u"btnOk"_s);
            EXPECT_FALSE(wizard.isVisible());
        });
        ShowUpdateDialog(&owner);
        there.Load();
    };
    const auto setAvailable = [](bool isAvailable) {
        return [isAvailable](QDialog &wizard) {
            // Row 1 is the second update and column 5 tells whether it is available; the call
            // stands for typing into the grid.
            Find<DataGrid>(wizard, u"GridUpdate"_s).OnEdit(1, 5, isAvailable ? u"Ja"_s : u"Nein"_s);
        };
    };
    change([](QDialog &) {});
    EXPECT_EQ(there.Count(), 0) << "nothing was changed";
    change(setAvailable(true));
    EXPECT_TRUE(there.Items(1).Verfuegbar);
    EXPECT_TRUE(IsExistingFile(there.Folder + u"\\prices.txt"_s));
    change(setAvailable(false));
    EXPECT_FALSE(there.Items(1).Verfuegbar);
    change([&](QDialog &wizard) {
        // This update was published and taken back before, so making it available again needs a
        // confirmation.
        user.Expect(u"noch einmal"_s, mbYes);
        setAvailable(true)(wizard);
        QFile::rename(folder.Native(u"server"_s), folder.Native(u"away"_s));
        // A file now has the name of the server's folder, so nothing can be written there. The
        // window must stay open after the message, or the author would believe that the update had
        // arrived.
        folder.Write(u"server"_s);
        user.Expect(u"nicht bekommen"_s);
        Click(wizard, u"btnOk"_s);
        EXPECT_TRUE(wizard.isVisible());
        QFile::remove(folder.Native(u"server"_s));
        // The folder is put back because change() clicks OK once more, and this time it must
        // succeed.
        QFile::rename(folder.Native(u"away"_s), folder.Native(u"server"_s));
    });
    EXPECT_TRUE(there.Items(1).Verfuegbar);
    change([&](QDialog &wizard) {
        user.Expect(u"schon freigegebenes"_s, mbYes);
        Click(wizard, u"miDelete"_s);
    });
    EXPECT_EQ(there.Count(), 1);
}

TEST_F(UpdateWizard, AsksBeforeItStops)
{
    config.WriteFileName(Settings::updateFolderKey, folder.Path(u"updates"_s));
    // With a stored reference the wizard can start at once, without the question for the original
    // medium.
    SaveUpdateOrder({.reference = folder.Path(u"medium\\Vak.cvk"_s)}, config);
    ScriptedUser user;
    WhenModal([&](QDialog &wizard) {
        const QString named = u"Downloadverzeichnis: "_s + folder.Native(u"updates"_s);
        user.Expect(named, mbNo); // it stands in the project file, which can come from anybody
        Click(wizard, u"btnOk"_s);
        EXPECT_FALSE(QFile::exists(folder.Native(u"updates"_s)));
        user.Expect(named, mbYes);
        user.Enter(u"Datenupdate"_s);
        Click(wizard, u"miNew"_s);
        GoTo(wizard, u"tshMethode"_s);
        user.Expect(u"wirklich abbrechen"_s, mbYes);
        // Click on the start button returns only after the work is done. The timer therefore has
        // to be set before, and it fires as soon as the running export lets events through.
        QTimer::singleShot(0, &wizard, [&wizard] { Click(wizard, u"btnEnde"_s); });
        Click(wizard, u"btnStarten"_s);
        EXPECT_FALSE(wizard.isVisible());
    });
    ShowUpdateDialog(&owner);
    TVakUpdates updates;
    updates.Folder = folder.Path(u"updates"_s);
    ASSERT_TRUE(updates.Load());
    // The update stays in the list after the export was stopped, but nobody is offered it.
    EXPECT_FALSE(updates.Items(0).Verfuegbar);
}

// It would replace what the author has published.
TEST_F(UpdateWizard, LeavesAListThatItCannotRead)
{
    const QByteArray list = "<html>";
    folder.Write(u"updates/update.txt"_s, list);
    config.WriteFileName(Settings::updateFolderKey, folder.Path(u"updates"_s));
    ScriptedUser user;
    // This is expected before the window is used, as the list is already read when it opens.
    user.Expect(u"falsches Format"_s);
    WhenModal([&](QDialog &wizard) {
        // The folder with the unreadable list was not taken over, so OK asks for one and the
        // window has to be closed by reject().
        user.Expect(u"Serververzeichnis nicht angegeben"_s);
        Click(wizard, u"btnOk"_s);
        wizard.reject();
    });
    ShowUpdateDialog(&owner);
    EXPECT_EQ(folder.Read(u"updates/update.txt"_s), list);
}
