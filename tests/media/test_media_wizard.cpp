/*
 * Runs the export wizard through its real dialog and checks what it asks, what it stores in the
 * configuration and what it writes to disk. A dialog test first hands WhenModal a script and then
 * calls ShowMediaWizard, which opens the dialog that the script works in; the results are read
 * afterwards from the configuration, the database or the folders. Questions and messages go to a
 * ScriptedUser, whose Expect has to come before the click that raises them. The viewer and the two
 * root nodes of the fixture are the common starting point.
 */
#include "media/forms/media_wizard.h"
#include "media/forms/viewer_panel.h"

#include "read_table.h"
#include "wizard_test.h"

#include "base/file_system.h"
#include "base/paths.h"
#include "config/medium_files.h"
#include "config/program_settings.h"
#include "db/record_filter.h"
#include "serialstart/structure_tree.h"
#include "support/small_disk.h"

#include <QGroupBox>
#include <QTimer>

namespace
{
class MediaWizard : public WizardTest
{
protected:
    MediaWizard()
    {
        // The viewer lies in the folder cd, on which later tests build: one names that folder as a
        // forbidden target, another puts a large file beside the viewer.
        config.WriteFileName(Settings::cdViewerKey, folder.Write(u"cd/Vak.exe"_s));
        ChoosePath(folder.Path(u"cd\\Vak.exe"_s));
        config.Write(Settings::severalRootNodes, true);
        WriteStrukturRootNodes(config, {{u"HL.20"_s}, {u"HL.25"_s}});
    }
};
} // namespace

TEST_F(MediaWizard, MakesWhatTheAutomationCommandMakes)
{
    // The script captures locals by reference and runs while the dialog is open, so whatever it
    // uses has to live until ShowMediaWizard has returned.
    WhenModal([&](QDialog &wizard) {
        GoTo(wizard, u"tshDateiWahl"_s);
        Type(wizard, u"FilenameEditPfad"_s, folder.Native(u"wizard"_s));
        GoTo(wizard, u"tshOtherSettings"_s);
        Find<QGroupBox>(wizard, u"gbx_Kennung"_s).setChecked(true);
        Type(wizard, u"edt_Kennung"_s, u"KAT"_s);
        Click(wizard, u"btnStarten"_s);
        EXPECT_EQ(Page(wizard), u"tshExport"_s);
        Click(wizard, u"btnSchliessen"_s);
    });
    ShowMediaWizard(&owner);
    TestReport report;
    // The same order as in the script: the tab separates the two root nodes of the fixture, and
    // KAT is the identifier typed there.
    EXPECT_TRUE(ExportCDBatch(database, {folder.Native(u"batch"_s), u"HL.20\tHL.25"_s, {}, {}, u"KAT"_s, {}}, report));

    const auto settings = [&](const QString &medium) { // but for when it was made
        // Cuts the element Medium out: the first section is what stands before its opening tag,
        // the second what follows its closing one. With x before the element and y behind it the
        // result is xy.
        const QString text = QString::fromUtf8(folder.Read(medium + u"/Vak.cvk"_s));
        return text.section(u"<Medium>"_s, 0, 0) + text.section(u"</Medium>"_s, 1);
    };
    EXPECT_TRUE(settings(u"wizard"_s) == settings(u"batch"_s));
    Medium wizard(folder.Path(u"wizard"_s));
    Medium batch(folder.Path(u"batch"_s));
    for (const TVakDataBaseTable &table : *config.GetDataBaseDescription()) {
        EXPECT_TRUE(table.name == "KEYVALUE"_L1 || // when the search index was built
                    ReadTable(wizard.database, table.name) == ReadTable(batch.database, table.name))
            << table.name.toStdString();
    }
    // Equal media could both lack the second root node; this shows that it did arrive.
    EXPECT_TRUE(wizard.database.BaugruppeExists({u"HL.25"_s}));
}

TEST_F(MediaWizard, TellsWhatIsMissingBeforeAnythingIsWritten)
{
    config.Write(Settings::hasIdentifier, true);
    config.Write(Settings::catalogueIdentifier, u"A/B:/C"_s);
    WriteStrukturRootNodes(config, {});
    folder.Write(u"stick/Data/photo.jpg"_s);
    ScriptedUser user;
    WhenModal([&](QDialog &wizard) {
        GoTo(wizard, u"tshHauptauswahl"_s);
        Click(wizard, u"RadioStartTyp1"_s);
        Click(wizard, u"btnWeiter"_s);
        user.Expect(u"keine Selektion eines Knotens"_s);
        Click(wizard, u"btnWeiter"_s);
        wizard.findChild<TVakStructTreeView *>()->ShowRootNodes({{u"HL.20"_s}});
        Click(wizard, u"btnWeiter"_s);

        // Each target must be refused with its own message and leave the wizard on the page, so
        // the next one can be typed without navigating. The trailing slash of cd/ must not hide
        // that this is the viewer's folder.
        for (const auto &[target, message] : {std::pair(QString(), u"darf nicht leer sein"_s),
                                              std::pair(folder.Native(u"cd/"_s), u"gleich dem Viewerverzeichnis"_s),
                                              std::pair(folder.Native(u"stick"_s), u"zu keinem Medium"_s),
                                              std::pair(catalogue.folder.Native(), u"liegt der Katalog"_s)}) {
            Type(wizard, u"FilenameEditPfad"_s, target);
            user.Expect(message);
            Click(wizard, u"btnWeiter"_s);
            EXPECT_EQ(Page(wizard), u"tshDateiWahl"_s);
        }
        Type(wizard, u"FilenameEditPfad"_s, folder.Native(u"medium"_s));
        GoTo(wizard, u"tshOtherSettings"_s);
        Find<QGroupBox>(wizard, u"gbx_Encryption"_s).setChecked(true);
        user.Expect(u"konfigurieren Sie ein Passwort"_s);
        Click(wizard, u"btnStarten"_s);
        Find<QGroupBox>(wizard, u"gbx_Encryption"_s).setChecked(false);
        EXPECT_FALSE(QFile::exists(folder.Native(u"medium"_s)));

        // The identifier A/B:/C loses its two slashes and the colon and becomes ABC. The message
        // lists a removed character once, hence /: and not /:/.
        user.Expect(u"entfernt:\r\n/:"_s);
        Click(wizard, u"btnUebernehmen"_s);
        wizard.reject();
    });
    ShowMediaWizard(&owner);
    EXPECT_EQ(LoadMediaOrder(config, CD, {}).identifier, u"ABC"_s);
    EXPECT_EQ(ReadStrukturRootNodes(config), (QList<VersionedKey>{{u"HL.20"_s}}));
}

TEST_F(MediaWizard, AsksBeforeItReplacesOrStops)
{
    // The content serves as a marker: as long as the file reads "former", nothing has replaced it.
    folder.Write(u"medium/Vak.exe"_s, "former");
    config.Write(Settings::mediaFolder.Of(GetExportTypeKey(CD)), folder.Path(u"medium"_s));
    ScriptedUser user;
    WhenModal([&](QDialog &wizard) {
        GoTo(wizard, u"tshDateiWahl"_s);
        const QString named = u"Ausgabeverzeichnis: "_s + folder.Native(u"medium"_s);
        user.Expect(named, mbNo);
        Click(wizard, u"btnWeiter"_s);
        EXPECT_EQ(Page(wizard), u"tshDateiWahl"_s);
        user.Expect(named, mbYes);
        GoTo(wizard, u"tshOtherSettings"_s);
        // A no to overwriting leads back to the page with the target, where another folder can be
        // chosen, and leaves the old file alone.
        user.Expect(u"überschreiben"_s, mbNo);
        Click(wizard, u"btnStarten"_s);
        EXPECT_EQ(Page(wizard), u"tshDateiWahl"_s);
        EXPECT_EQ(folder.Read(u"medium/Vak.exe"_s), "former");

        GoTo(wizard, u"tshOtherSettings"_s);
        user.Expect(u"überschreiben"_s, mbYes);
        user.Expect(u"wirklich abbrechen"_s, mbYes);
        // The export runs within the click on btnStarten, so the click on btnEnde has to be queued
        // beforehand. It takes place once the event loop gets a turn, and the question about
        // stopping then finds its answer already waiting.
        QTimer::singleShot(0, &wizard, [&wizard] { Click(wizard, u"btnEnde"_s); });
        Click(wizard, u"btnStarten"_s);
        EXPECT_FALSE(wizard.isVisible());
    });
    ShowMediaWizard(&owner);
    // Overwriting was allowed, yet the stopped export must leave the former medium as it was.
    EXPECT_EQ(folder.Read(u"medium/Vak.exe"_s), "former");
}

TEST_F(MediaWizard, AsksBeforeTheNextMediaNoLongerBelongToTheEarlierOnes)
{
    config.Write(Settings::mediaFolder.Of(GetExportTypeKey(CD)), folder.Path(u"medium"_s));
    ChoosePath(folder.Path(u"medium"_s));
    ScriptedUser user;
    WhenModal([&](QDialog &wizard) {
        const QString question = u"Kennung trotzdem geändert"_s;
        // Enters an identifier, applies it and returns what is then stored, so a refused change
        // shows up as the old value. An empty one switches the group off.
        const auto keep = [&](const QString &identifier) { // none: without one
            Find<QGroupBox>(wizard, u"gbx_Kennung"_s).setChecked(!identifier.isEmpty());
            if (!identifier.isEmpty())
                Type(wizard, u"edt_Kennung"_s, identifier);
            Click(wizard, u"btnUebernehmen"_s);
            return LoadMediaOrder(config, CD, {}).identifier;
        };
        GoTo(wizard, u"tshOtherSettings"_s);
        EXPECT_EQ(keep(u"Pumps"_s), u"Pumps"_s); // nobody has any yet
        EXPECT_EQ(keep(u"PUMPS"_s), u"PUMPS"_s); // the same for all who compare it
        for (const QString &other : {u"Pumps 2028"_s, QString()}) {
            user.Expect(question, mbNo);
            EXPECT_EQ(keep(other), u"PUMPS"_s);
        }
        user.Expect(question, mbYes);
        EXPECT_EQ(keep(u"Presses"_s), u"Presses"_s);
        // No answer is queued here: what is already stored can be applied again without a
        // question.
        EXPECT_EQ(keep(u"Presses"_s), u"Presses"_s);
        // Typed but not applied, and the page left backwards: the question still comes with the
        // next btnUebernehmen, and a no keeps Presses.
        Type(wizard, u"edt_Kennung"_s, u"Pumps"_s);
        Click(wizard, u"btnZurueck"_s);
        user.Expect(question, mbNo);
        EXPECT_EQ(keep(u"Pumps"_s), u"Presses"_s);

        wizard.reject();
    });
    ShowMediaWizard(&owner);

    // The medium of one customer had its own. All others take the updates of the reference.
    const QString reference = folder.Path(u"reference\\Vak.cvk"_s);
    config.Write(Settings::updateReference, reference);
    config.Write(Settings::updatesEnabled, true);
    UniForceDirectories(UniExtractFileDir(reference));
    TVakConfigExe medium;
    medium.SetMainConfigFile(reference, true);
    medium.Write(Settings::catalogueIdentifier, u"Pumps"_s);
    WhenModal([&](QDialog &wizard) {
        GoTo(wizard, u"tshOtherSettings"_s);
        user.Expect(u"Kennung trotzdem geändert"_s, mbNo);
        Click(wizard, u"btnUebernehmen"_s);
        // The no has replaced Presses by Pumps, the identifier of the reference, so applying a
        // second time is expected to raise no question.
        Click(wizard, u"btnUebernehmen"_s);
        wizard.reject();
    });
    ShowMediaWizard(&owner);
    EXPECT_EQ(LoadMediaOrder(config, CD, {}).identifier, u"Pumps"_s);

    config.Write(Settings::dvdKind, DvdKind::Documentation); // the first ones have a name of their own
    WhenModal([&](QDialog &wizard) {
        GoTo(wizard, u"tshOtherSettings"_s);
        Click(wizard, u"btnUebernehmen"_s);
        wizard.reject();
    });
    ShowMediaWizard(&owner);
    EXPECT_EQ(LoadMediaOrder(config, CD, {}).identifier, u"Pumps"_s);

    config.Write(Settings::dvdKind, DvdKind::Training); // their names can have what no identifier may
    // Gives HL.20 a value with letters that an identifier may not have: Größe loses ö and ß, which
    // leaves Gre at the end of the identifier.
    database.UpdateRecord(RowTable, {u"K_VARI"_s, u"K_LFDNR"_s}, {u"HL.20"_s, u"00000"_s},
                          {{u"K_BAUREIHE"_s, u"Größe"_s}}, nullptr);
    WhenModal([&](QDialog &wizard) {
        GoTo(wizard, u"tshOtherSettings"_s);
        user.Expect(u"nicht erlaubt"_s);
        Click(wizard, u"btnUebernehmen"_s);
        wizard.reject();
    });
    ShowMediaWizard(&owner);
    EXPECT_EQ(LoadMediaOrder(config, CD, {}).identifier, u"KELDRIN Gre"_s);
}

// Else updates fit only some of them.
TEST_F(MediaWizard, AsksBeforeMediaGetAnotherPasswordThanTheEarlierOnes)
{
    ScriptedUser user;
    const auto open = [&](int type, const std::function<void(QDialog &)> &test) {
        const QString target = folder.Path(u"medium "_s + ExportTypes()[type].name);
        config.Write(Settings::mediaFolder.Of(GetExportTypeKey(type)), target);
        ChoosePath(target);
        WhenModal([&](QDialog &wizard) {
            Click(wizard, ExportTypes()[type].name);
            GoTo(wizard, u"tshOtherSettings"_s);
            test(wizard);
            wizard.reject();
        });
        ShowMediaWizard(&owner);
    };
    const auto keep = [&](QDialog &wizard) {
        Click(wizard, u"btnUebernehmen"_s);
        return LoadMediaOrder(config, GetLastExportType(config), {}).password;
    };
    open(CD, [&](QDialog &wizard) {
        Find<QGroupBox>(wizard, u"gbx_Encryption"_s).setChecked(true);
        Type(wizard, u"edt_Password"_s, u"Zugang"_s);
        EXPECT_EQ(keep(wizard), u"Zugang"_s) << "there are no others";
    });
    open(Intranet, [&](QDialog &wizard) { EXPECT_EQ(keep(wizard), QString()) << "it has no data"; });
    open(Stick, [&](QDialog &wizard) {
        EXPECT_EQ(keep(wizard), u"Zugang"_s) << "the first one begins with that of the others";
        auto &isEncrypted = Find<QGroupBox>(wizard, u"gbx_Encryption"_s);
        isEncrypted.setChecked(false);
        user.Expect(u"Schlüssel trotzdem geändert"_s, mbNo);
        // The no takes the change back by checking the box again and, although this button starts
        // the export, keeps the wizard on its page.
        Click(wizard, u"btnStarten"_s);
        EXPECT_EQ(Page(wizard), u"tshOtherSettings"_s) << "nothing is made that the author has not seen";
        EXPECT_TRUE(isEncrypted.isChecked());
        isEncrypted.setChecked(false);
        user.Expect(u"Schlüssel trotzdem geändert"_s, mbYes);
        EXPECT_EQ(keep(wizard), QString());
    });
    open(CDAndTablet, [&](QDialog &wizard) { keep(wizard); });
    EXPECT_TRUE(HasStrukturRootNodes(config)) << "tablets cannot choose where the next stick starts";
}

TEST_F(MediaWizard, OffersToDeleteTheFormerMediumWhereThereIsNoRoomForBoth)
{
    QDir().mkpath(folder.Native(u"medium"_s));
    // Mounted over the folder, which therefore has to exist first. Where mounting fails the object
    // tests as false and the test is skipped.
    const SmallDisk disk(folder.Native(u"medium"_s), 10'000);
    if (!disk)
        GTEST_SKIP() << "disks cannot be mounted here";
    // 5 shifted by 20 bits gives 5,242,880 bytes. The file lies beside the viewer, and two media
    // that both hold it need 10,485,760 bytes for it alone, so the former and the new one do not
    // fit together.
    folder.Write(u"cd/large.dat"_s, QByteArray(5 << 20, 'x'));
    const QString medium = folder.Path(u"medium"_s);
    TestReport report;
    ASSERT_TRUE(ExportCDBatch(database, {folder.Native(u"medium"_s), u"HL.20"_s, {}, {}, {}, {}}, report));
    // Put there after the export, this file tells the former medium from a new one: it survives a
    // no and is gone after a yes.
    folder.Write(u"medium/Doku/former"_s);
    config.Write(Settings::mediaFolder.Of(GetExportTypeKey(CD)), medium);
    ChoosePath(medium);
    ScriptedUser user;
    // The no comes first, because the second pass needs a former medium that still has its marker.
    // After either answer the folder must hold a complete medium, be it the old or the new one.
    for (const TMsgDlgBtn answer : {mbNo, mbYes}) {
        WhenModal([&](QDialog &wizard) {
            GoTo(wizard, u"tshOtherSettings"_s);
            user.Expect(u"überschreiben"_s, mbYes);
            user.Expect(u"kein Platz"_s, answer);
            Click(wizard, u"btnStarten"_s);
            wizard.reject();
        });
        ShowMediaWizard(&owner);
        CheckMediumIsComplete(medium);
        EXPECT_EQ(QFile::exists(folder.Native(u"medium/Doku/former"_s)), answer == mbNo);
    }
}

TEST_F(MediaWizard, KeepsItsFilterApartFromTheAuthorsOwn)
{
    const auto choose = [](TVakConfig &settings, const QString &serialNumber) {
        TVakFilter filter;
        filter.LoadFromConfig(settings, nullptr);
        filter.GetFilterTyp(0).FilterAktiv = true;
        filter.GetFilterTyp(0).FilterValue = {serialNumber};
        filter.SaveStateToConfig(settings);
    };
    const auto shown = [&] { return database.GetFilter().GetFilterTyp(0).FilterValue; };
    // This function is a static member and outlives the test, so the guard below puts the former
    // one back however the test ends.
    const auto formerDialog =
        std::exchange(TVakForm::ViewerFilterDialog,
                      [&](TVakForm &, TVakConfig &settings, const QString &) { choose(settings, u"200"_s); });
    const auto restore = qScopeGuard([&] { TVakForm::ViewerFilterDialog = formerDialog; });
    choose(config, u"100"_s);
    database.GetFilter().LoadFromConfig(config, nullptr);
    ScriptedUser user;
    // The first pass chooses a filter and discards it, the second applies it. Both must begin with
    // something other than 200 and, once the dialog is closed, find the author's own 100 in the
    // database again.
    for (const bool isKept : {false, true}) {
        WhenModal([&](QDialog &wizard) {
            GoTo(wizard, u"tshHauptauswahl"_s);
            EXPECT_NE(shown(), QStringList(u"200"_s));
            Click(wizard, u"sb_filter"_s);
            EXPECT_EQ(shown(), QStringList(u"200"_s));
            if (isKept)
                Click(wizard, u"btnUebernehmen"_s);
            wizard.reject();
        });
        ShowMediaWizard(&owner);
        EXPECT_EQ(shown(), QStringList(u"100"_s));
    }
    WhenModal([&](QDialog &wizard) {
        GoTo(wizard, u"tshHauptauswahl"_s);
        EXPECT_EQ(shown(), QStringList(u"200"_s));
        wizard.reject();
    });
    ShowMediaWizard(&owner);
}

TEST_F(MediaWizard, KeepsTheChoicesOfEachTypeAndVariant)
{
    config.AddVariant(u"Händler"_s);
    for (const QString &variant : {QString(), u"Händler"_s}) {
        for (const int type : {Stick, Intranet, CDAndTablet}) {
            const QString name = variant + ExportTypes()[type].name;
            const bool copiesData = ExportTypes()[type].copiesData;
            MediaOrder order{.exportType = type, .variant = variant, .targetFolder = folder.Path(name)};
            order.identifier = variant;
            order.password = copiesData ? name : QString();
            order.allMaterials = order.updateFullText = variant.isEmpty();
            order.log.fileName = folder.Path(name + u".log"_s);
            SaveMediaOrder(order, config);
        }
    }
    // Reading starts after all six orders are saved. Had two of them shared a key for the folder,
    // the later one would have overwritten the earlier, and the wrong name would show up here.
    for (const QString &variant : {QString(), u"Händler"_s}) {
        for (const int type : {Stick, Intranet, CDAndTablet}) {
            const QString name = variant + ExportTypes()[type].name;
            const MediaOrder order = LoadMediaOrder(config, type, variant);
            EXPECT_EQ(order.targetFolder, folder.Path(name));
            EXPECT_EQ(order.identifier, variant);
            EXPECT_EQ(order.password, ExportTypes()[type].copiesData ? name : QString());
            EXPECT_EQ(order.allMaterials && order.updateFullText, variant.isEmpty());
            EXPECT_EQ(order.log.fileName, folder.Path(name + u".log"_s));
        }
    }
}

TEST_F(MediaWizard, KeepsTheAuthorsOwnViewerWhileAnotherOneIsChosen)
{
    const QString key = u"PELMAR\\TestViewer"_s;
    const QString own = folder.Path(u"own\\Viewer.exe"_s);
    TFormDlgSelectViewerPanel panel(&owner);
    panel.OfferCDViewerModes(true);
    panel.LoadViewerSetting(key); // nobody has chosen yet
    EXPECT_EQ(panel.GetViewerProgram(), ViewerProgramByMode(vmDesktop, {}));
    const QWidget &window = *panel.GetMainPanel();
    Click(window, u"RadioButtonUserDefined"_s);
    Type(window, u"FilenameEditViewer"_s, PathMap::ToNative(own));
    EXPECT_EQ(panel.GetViewerProgram(), own);
    Click(window, u"RadioButtonJavaViewer"_s);
    panel.SaveViewerSetting(key);

    panel.OfferCDViewerModes(false); // for another medium
    panel.LoadViewerSetting(key);
    // The saved Java viewer is not among the modes offered now, so the desktop one takes its
    // place. The path of the own program was saved although it was not the chosen mode, and
    // returns with its radio button.
    EXPECT_EQ(panel.GetViewerProgram(), ViewerProgramByMode(vmDesktop, {}));
    Click(window, u"RadioButtonUserDefined"_s);
    EXPECT_EQ(panel.GetViewerProgram(), own);
}
