/*
 * Exports media from a sample catalogue, changes the catalogue, builds an update against one of
 * those media, and installs it to see what arrives. The tests share one source database, one
 * temporary folder, one list of updates and one order, which the export and the build both read at
 * the moment they are called. A medium has to exist before an update is built, because the build
 * compares the catalogue with it. Changes belong between these two steps. Afterwards the updated
 * medium is compared with a fresh export, or single rows, files and messages are looked up.
 */
#include "media_test.h"

#include "base/file_system.h"
#include "base/host_services.h"
#include "base/installation_keys.h"
#include "base/number_date_text.h"
#include "base/zip_files.h"
#include "catalog/document_record.h"
#include "config/documentation_start.h"
#include "config/program_settings.h"
#include "config/user_folder.h"
#include "db/record_filter.h"
#include "import/price_import.h"
#include "import/saved_mapping.h"
#include "media/cd/external_installers.h"
#include "media/updates/update_creator.h"
#include "media/updates/update_editing.h"
#include "media/updates/update_importer.h"
#include "media/updates/update_report.h"
#include "read_table.h"
#include "support/scripted_user.h"

namespace
{
// A catalogue, the medium that its users have, and the folder of its updates.
class UpdateCreator : public testing::Test
{
protected:
    // Fixes the reference to the folder "medium", which is also the default name in MakeMedium().
    // Exporting without a name therefore renews the reference, while any other name puts a medium
    // beside it that later builds do not compare with.
    UpdateCreator()
    {
        source.config.Write(Settings::updatesEnabled, true);
        source.config.Write(Settings::pricesEnabled, true);
        source.config.Write(Settings::updateProtection, 1);
        order.medium = {.nodes = {{u"0"_s}}, .cdViewer = folder.Write(u"viewer/Vak.exe"_s), .allMaterials = true};
        order.reference = folder.Path(u"medium\\Vak.cvk"_s);
        updates.Folder = folder.Path(u"updates"_s);
        ChoosePath(order.medium.cdViewer);
    }

    // Works on a copy of the medium's order, so the target folder and identifier set here do not
    // reach later builds. Nodes, password and the other choices are taken as they stand at the
    // call. The export has its own report, which keeps its messages out of Messages(). A failed
    // assertion leaves just this helper, and the test goes on after it.
    void MakeMedium(const QString &name = u"medium"_s)
    {
        MediaOrder medium = order.medium;
        medium.targetFolder = folder.Path(name);
        medium.identifier = u"KAT"_s;
        TestReport media;
        ASSERT_TRUE(TBrannokCDCreator(medium, source.database, media).ExportCD())
            << media.messages.join(u'\n').toStdString();
    }

    // Appends a row that is not yet available and returns its index, which counts from 0 while the
    // numbers of updates count from 1: index 0 is update 00001. The index is what Build() and
    // Install() take.
    int Add(const QString &type = UpdateTypes::data)
    {
        TVakUpdateItem &update = updates.Add();
        update.Verfuegbar = false;
        update.Typ = type;
        return updates.Count() - 1;
    }
    // Clears the messages first, so tests that count warnings see those of this build alone. It
    // also expects that the row is available exactly when the build succeeded. A row that is
    // available already and whose rebuilding fails does not fit that, so such tests call the
    // creator directly.
    bool Build(int index)
    {
        report.messages.clear();
        const bool isBuilt = TBrannokUpdateCreator(order, source.database, report).BuildUpdate(updates, index);
        EXPECT_EQ(isBuilt, updates.Items(index).Verfuegbar);
        return isBuilt;
    }
    // Reads the list from the folder of updates and not from memory, so the row must have been
    // saved there with its archive. The update is chosen by its number, and the importer's state
    // has to name it as installed afterwards. Messages of the installation are added to those of
    // the last build.
    void Install(Medium &medium, int index)
    {
        TBrannokUpdateImporter importer(medium.database, report);
        importer.OfflineFolder = updates.Folder;
        importer.Batch = true;
        ASSERT_EQ(importer.FetchUpdateList(), UpdateListState::Read) << Messages();
        importer.RunUpdates({updates.Items(index).UpdNr});
        EXPECT_TRUE(importer.GetState().installed.contains(updates.Items(index).UpdNr)) << Messages();
    }
    // As another medium that is made now.
    void ExpectAsNew(Medium &medium)
    {
        // Exports the catalogue with the order as it is at this moment. The comparison makes sense
        // just when the order still chooses the same nodes and parts that the tested medium should
        // have by now.
        MakeMedium(u"new"_s);
        Medium expected(folder.Path(u"new"_s));
        // Goes by the catalogue's own table description, so a table that is added there is
        // compared without a change here.
        for (const TVakDataBaseTable &table : *source.config.GetDataBaseDescription()) {
            if (table.name == "KEYVALUE"_L1) // tells that the search index is another one now
                continue;
            EXPECT_EQ(ReadTable(medium.database, table.name, false), ReadTable(expected.database, table.name, false))
                << table.name.toStdString();
        }
    }
    // Stores which columns a price list has, in their order. Without this mapping AddUpdate()
    // refuses a price list, as NewUpdatesAskForWhatIsMissing shows.
    void AssignPriceColumns()
    {
        SaveMapping(source.config, Settings::priceFiles.mapping,
                    {u"MaterialNr"_s, u"Preis Preis"_s, u"Preis WKZ"_s, u"Preis LKZ"_s});
    }
    std::string Messages() const { return report.messages.join(u'\n').toStdString(); }
    // Gives paths relative to the folder, with subfolders. Entries that begin with a dot are left
    // out, since the making of updates can leave notes such as ".update_00004.zip.job" beside the
    // archives.
    QStringList List(const QString &name)
    {
        QStringList files;
        FindFilesToList(files, folder.Path(name), u"*.*"_s, false, true);
        files.removeIf([](const QString &file) { return file.startsWith(u'.'); });
        return files;
    }

    SampleCatalogue source;
    StoredTempDir folder;
    // Tests change this between the steps. What MakeMedium() read from it is not what a later
    // Build() reads, and several tests rely on such a difference.
    UpdateOrder order;
    TVakUpdates updates;
    TestReport report;
};

// Makes one change of each kind that an update has to carry: a new value in a row, a deleted row,
// a deleted picture, a new price and other bytes in an existing picture. A second call writes the
// same values and finds the rows gone, so it leaves the content as it was after the first.
void ChangeData(TVakDbs &database)
{
    const QStringList rowKey = {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s};
    database.UpdateRecord(RowTable, rowKey, {u"HY-131"_s, {}, u"00002"_s}, {{u"K_MENGE"_s, u"99"_s}}, nullptr);
    database.DeleteRecords(RowTable, rowKey, {u"HY-131"_s, {}, u"00003"_s});
    database.DeleteRecords(u"ICONS"_s, {u"I_ICON"_s}, {u"KM"_s});
    database.UpdateRecord(u"PREISE"_s, {u"P_MATNR"_s}, {u"1010200"_s}, {{u"P_PREIS"_s, u"7.50"_s}}, nullptr);
    TFastMemoryStream picture;
    picture.write("another picture");
    database.WriteBlobFromStream(u"ICONS"_s, {u"I_ICON"_s}, {u"HL"_s}, u"I_DATA"_s, picture, nullptr);
}
} // namespace

// One archive must fit media that were made with different key folders. In the first round the
// reference is made with the folder that was set before, and "other" with "computer". In the
// second round the reference gets "computer" and "other" gets "computerZugang". The build runs
// after the switch in both rounds, so it works under other keys than those current when its
// reference was made.
TEST_F(UpdateCreator, BringsAMediumToTheStateOfTheCatalogue)
{
    // The key folder is set for the whole program. The guard puts it back even when an assertion
    // leaves the test early; otherwise later tests would go on with a folder that belongs to this
    // one.
    const auto restore = qScopeGuard([] { InstallationKeys::SetFolder(PathMap::DataFolder()); });
    for (const QString &password : {QString(), u"Zugang"_s}) {
        order.medium.password = password;
        MakeMedium();
        InstallationKeys::SetFolder(folder.Native(u"computer"_s + password)); // a new one, or that of a colleague
        MakeMedium(u"other"_s);
        ChangeData(source.database);
        const int index = Add();
        ASSERT_TRUE(Build(index)) << Messages();
        const QString archive = updates.Folder + u'\\' + updates.Items(index).Zipdatei;
        // The bound is there to notice an archive that carries far more than the handful of
        // changed rows.
        EXPECT_LT(QueryFileSize(archive), 100'000);
        EXPECT_EQ(GetPackageLanguages(updates.Items(index)), QStringList()) << "no document is new";

        for (const QString &name : {u"medium"_s, u"other"_s}) {
            Medium medium(folder.Path(name));
            Install(medium, index);
            ExpectAsNew(medium);
        }
    }
}

// Changes rows that lie around the chosen machines and not in their own lists: the text and icon
// of a node, the rows of LT that lead to them, and a chapter. An update that looked just at the
// rows of HL.20 and RL.40 would miss these.
TEST_F(UpdateCreator, BringsWhatLiesAboveAMachine)
{
    TVakDbs &database = source.database;
    order.medium.allMaterials = false;
    order.medium.nodes = {{u"HL.20"_s}, {u"RL.40"_s}};
    MakeMedium();
    TVakRecord node;
    ASSERT_TRUE(database.GetRecord(node, StructureTable, {u"S_VKNOTEN"_s}, {u"RL.40"_s}));
    database.UpdateRecord(TextTable, {u"S_FELD"_s, u"S_TEXTNR"_s}, {u"STRUKT.S_TEXT"_s, node.Value(u"S_TEXT"_s)},
                          {{u"S_BENENN"_s, u"neu"_s}}, nullptr);
    database.UpdateRecord(StructureTable, {u"S_VKNOTEN"_s}, {u"RL.40"_s}, {{u"S_ICON"_s, u"KM"_s}}, nullptr);
    database.UpdateRecord(RowTable, {u"K_VARI"_s, u"K_SACH"_s}, {u"LT"_s, u"HL.20"_s}, {{u"K_MENGE"_s, u"7"_s}},
                          nullptr);
    database.UpdateRecord(u"KAPITEL"_s, {u"K_VKNOTEN"_s}, {u"HL.20"_s}, {{u"K_SEQNR"_s, u"7"_s}}, nullptr);
    TVakRecord row; // which moves
    ASSERT_TRUE(database.GetRecord(row, RowTable, {u"K_VARI"_s, u"K_SACH"_s}, {u"LT"_s, u"RL.40"_s}));
    // The number K_LFDNR is part of a row's key, so a move is a deletion under the old key and an
    // insertion under 00077. An installation that did just the second would leave the row twice.
    // The record has to be read before the deletion, as it is the source of the new row.
    database.DeleteRecords(RowTable, {u"K_VARI"_s, u"K_SACH"_s}, {u"LT"_s, u"RL.40"_s});
    row.SetValue(u"K_LFDNR"_s, u"00077"_s);
    database.InsertRecord(RowTable, row, nullptr);
    // KM.10 joins after the reference was made, so the update has to bring it whole. The order
    // keeps all three nodes, which lets ExpectAsNew() export the same choice for its comparison.
    order.medium.nodes << VersionedKey{u"KM.10"_s};
    const int index = Add();
    ASSERT_TRUE(Build(index)) << Messages();
    Medium medium(folder.Path(u"medium"_s));
    Install(medium, index);
    // Its number is none that another update could use.
    medium.database.UpdateRecord(StructureTable, {u"S_VKNOTEN"_s}, {u"KM.10"_s}, {{u"S_LFDNR"_s, u"00003"_s}}, nullptr);
    ExpectAsNew(medium);
}

// Else they could still be found and ordered.
TEST_F(UpdateCreator, DeletedPartsAndMachinesGoEverywhere)
{
    order.medium.allMaterials = false;
    order.medium.nodes = {{u"ALL"_s}};
    MakeMedium();
    TVakRecord row;
    ASSERT_TRUE(source.database.GetRecord(row, RowTable, {u"K_VARI"_s, u"K_LFDNR"_s}, {u"HY-131"_s, u"00002"_s}));
    // The part number is taken before the rows are deleted, because nothing else in the test knows
    // it.
    const QString part = row.Value(u"K_MATNR"_s);
    source.database.DeleteRecords(RowTable, {u"K_MATNR"_s}, {part});
    source.database.DeleteRecords(PartTable, {PartNumber}, {part});
    source.database.DeleteRecords(RowTable, {u"K_VARI"_s}, {u"HL.25"_s});
    TVakRecord node;
    // Read before the deletion for the place number, which RL.40 takes over below. Two structure
    // deletions follow: one for the row that leads to HL.25 and one for the rows beneath it.
    ASSERT_TRUE(source.database.GetRecord(node, StructureTable, {u"S_VKNOTEN"_s}, {u"HL.25"_s}));
    source.database.DeleteRecords(StructureTable, {u"S_VKNOTEN"_s}, {u"HL.25"_s});
    source.database.DeleteRecords(StructureTable, {u"S_KNOTEN"_s}, {u"HL.25"_s});
    // RL.40 now stands where HL.25 stood. An installation that removed the old row by its place
    // after writing the new one would lose RL.40, which is why that machine is looked up at the
    // end.
    source.database.UpdateRecord(StructureTable, {u"S_VKNOTEN"_s}, {u"RL.40"_s}, // which takes its place
                                 {{u"S_LFDNR"_s, node.Value(u"S_LFDNR"_s)}}, nullptr);
    ASSERT_TRUE(Build(Add())) << Messages();
    Medium medium(folder.Path(u"medium"_s));
    Install(medium, 0);
    EXPECT_FALSE(medium.database.RecordExists(PartTable, {PartNumber}, {part}));
    EXPECT_FALSE(medium.database.RecordExists(RowTable, {u"K_VARI"_s}, {u"HL.25"_s}));
    // HL.20 is the counter-check: deleting one machine must not take its neighbour along.
    EXPECT_TRUE(medium.database.RecordExists(RowTable, {u"K_VARI"_s}, {u"HL.20"_s}));
    EXPECT_TRUE(medium.database.RecordExists(StructureTable, {u"S_VKNOTEN"_s}, {u"RL.40"_s}));
    EXPECT_FALSE(medium.database.RecordExists(StructureTable, {u"S_KVARI"_s}, {u"HL.25"_s}));
}

// Both updates are built before either is installed, so each is compared with a medium that has
// neither machine and knows nothing of the other. Installing the second must not treat the machine
// from the first as one to be removed.
TEST_F(UpdateCreator, MachinesOfSeveralUpdatesStayBesideEachOther)
{
    order.medium.nodes = {{u"KM.10"_s}};
    MakeMedium();
    const QStringList machines = {u"HL.20"_s, u"HL.25"_s};
    for (const QString &machine : machines) { // of the medium as it was
        order.medium.nodes = {{machine}};
        ASSERT_TRUE(Build(Add())) << Messages();
    }
    Medium medium(folder.Path(u"medium"_s));
    for (int i = 0; i < machines.size(); ++i)
        Install(medium, i);
    for (const QString &machine : machines)
        EXPECT_TRUE(medium.database.RecordExists(StructureTable, {u"S_VKNOTEN"_s}, {machine})) << machine.toStdString();
}

// Whatever the medium had that its author made last.
TEST_F(UpdateCreator, AnUpdateHoldsNoMoreThanItsReference)
{
    const auto hasPart = [](Medium &medium, const QString &number) {
        return medium.database.RecordExists(PartTable, {PartNumber}, {number});
    };
    // The order is turned round after the export, so that reference and order contradict each
    // other in both rounds. In the first the medium lacks loose parts while the order wants them,
    // and none may come. In the second the medium has them while the order does not ask for them,
    // and the new one must come.
    for (const bool hasAllParts : {false, true}) {
        order.medium.allMaterials = hasAllParts;
        order.medium.nodes = {{u"KM.10"_s}, {u"HL.20"_s}};
        MakeMedium();
        order.medium.allMaterials = !hasAllParts;
        // The name serves as part number and as K_LFDNR of the new rows. L0 and L1 differ so that
        // the rows of the second round do not collide with those that the first left in the
        // catalogue.
        const QString loose = hasAllParts ? u"L1"_s : u"L0"_s; // in no list
        source.database.InsertRecord(PartTable, {{PartNumber, loose}}, nullptr);
        for (const QString &machine : {u"KM.10"_s, u"HL.20"_s, u"HL.25"_s})
            source.database.InsertRecord(
                RowTable, {{u"K_VARI"_s, machine}, {u"K_LFDNR"_s, loose}, {u"K_MATNR"_s, u"1010090"_s}}, nullptr);
        // The cases run one after another on the same medium, so the narrowest has to come first.
        // After KM.10 the row of HL.20 must still be missing; after ALL it must be there. HL.25 is
        // in none of the lists, because the medium was exported without it and choosing a wider
        // node for the update does not change that.
        const std::pair<QString, QStringList> cases[] = {
            {u"KM.10"_s, {u"KM.10"_s}}, {u"ALL"_s, {u"KM.10"_s, u"HL.20"_s}}, {u"0"_s, {u"KM.10"_s, u"HL.20"_s}}};
        for (const auto &[chosen, machines] : cases) {
            order.medium.nodes = {{chosen}};
            const int index = Add();
            ASSERT_TRUE(Build(index)) << Messages();
            Medium medium(folder.Path(u"medium"_s));
            Install(medium, index);
            EXPECT_EQ(hasPart(medium, loose), hasAllParts);
            for (const QString &machine : {u"KM.10"_s, u"HL.20"_s, u"HL.25"_s})
                EXPECT_EQ(medium.database.RecordExists(RowTable, {u"K_VARI"_s, u"K_LFDNR"_s}, {machine, loose}),
                          machines.contains(machine))
                    << chosen.toStdString() << ", " << machine.toStdString();
        }
    }
}

// Updates 00001 and 00002 each bring one machine, and 00003 brings the whole tree. After the first
// two the group must hold every machine, even if the places are not yet right. After the third the
// medium must equal a new one.
TEST_F(UpdateCreator, NewMachinesComeIntoTheirGroupAlsoAlone)
{
    order.medium.nodes = {{u"Stuel"_s}};
    order.medium.allMaterials = false;
    MakeMedium();
    // Clones KM.10 with two rows: the one that puts the machine into a group at place 00002, and
    // one of type K beneath it. The place is fixed, so a machine added earlier to the same group
    // has to be moved away before the next call.
    const auto add = [&](const QString &machine, const QString &group = u"KT"_s) {
        TVakRecord row;
        ASSERT_TRUE(source.database.GetRecord(row, StructureTable, {u"S_VKNOTEN"_s}, {u"KM.10"_s}));
        row.SetValue(u"S_KNOTEN"_s, group);
        row.SetValue(u"S_LFDNR"_s, u"00002"_s);
        row.SetValue(u"S_VKNOTEN"_s, machine);
        source.database.InsertRecord(StructureTable, row, nullptr);
        ASSERT_TRUE(source.database.GetRecord(row, StructureTable, {u"S_KNOTEN"_s, u"S_TYP"_s}, {u"KM.10"_s, u"K"_s}));
        row.SetValue(u"S_KNOTEN"_s, machine);
        source.database.InsertRecord(StructureTable, row, nullptr);
    };
    // Leaves the chosen node in the order. The last call before ExpectAsNew() has to be the one
    // for the whole tree, or the new medium would hold a single machine.
    const auto build = [&](const QString &node) {
        order.medium.nodes = {{node}};
        ASSERT_TRUE(Build(Add())) << Messages();
    };
    add(u"KM.20"_s);
    build(u"KM.20"_s);
    // In the catalogue KM.20 goes to 00003 and KM.15 takes 00002. The first update was built
    // before that and still puts KM.20 at 00002, so on the medium the second finds its place
    // taken.
    source.database.UpdateRecord(StructureTable, {u"S_VKNOTEN"_s}, {u"KM.20"_s}, {{u"S_LFDNR"_s, u"00003"_s}}, nullptr);
    add(u"KM.15"_s); // takes its number
    build(u"KM.15"_s);
    build(u"Stuel"_s);
    Medium medium(folder.Path(u"medium"_s));
    Install(medium, 0);
    Install(medium, 1);
    TVakRecords group;
    // The machine that the group had before, KM.20 and KM.15. A count of 2 would mean that KM.15
    // has overwritten KM.20 at place 00002.
    EXPECT_EQ(medium.database.GetRecords(group, StructureTable, {u"S_KNOTEN"_s}, {u"KT"_s}), 3);
    Install(medium, 2);
    ExpectAsNew(medium);

    // One comes before its group, and the reference is brought up to date between them.
    TVakRecord newGroup;
    ASSERT_TRUE(source.database.GetRecord(newGroup, StructureTable, {u"S_VKNOTEN"_s}, {u"KT"_s}));
    newGroup.SetValue(u"S_LFDNR"_s, u"00003"_s);
    newGroup.SetValue(u"S_VKNOTEN"_s, u"KN"_s);
    source.database.InsertRecord(StructureTable, newGroup, nullptr);
    add(u"KM.30"_s, u"KN"_s);
    // The opened medium is the reference itself. Installing KM.30 before the next build means that
    // the whole tree is compared with a medium that has the machine already but not yet its group,
    // and the update must still bring the group.
    build(u"KM.30"_s);
    Install(medium, 3);
    build(u"Stuel"_s);
    Install(medium, 4);
    ExpectAsNew(medium);
}

TEST_F(UpdateCreator, DocumentsHaveAnArchiveForEachLanguage)
{
    MakeMedium();
    const int index = Add();
    const QString name = updates.Items(index).GetZipFileName();
    const QString documents = source.config.GetPdfPath() + u'\\';
    // Adds one byte and then sets the time. The file is closed before that, as a write that is
    // still pending could renew the time afterwards. Negative seconds give a document that differs
    // but is dated before the export.
    const auto change = [&](const QString &name, int seconds) { // also to a former edition
        QFile file(PathMap::ToNative(documents + name));
        ASSERT_TRUE(file.open(QIODevice::Append) && file.write(" ") == 1);
        file.close();
        ASSERT_EQ(SetFileAgeByName(documents + name, DosDateTime(QDateTime::currentDateTime().addSecs(seconds))), 0);
    };
    // Ten seconds ahead keeps the new time apart from that of the export even when the test runs
    // within one second. The English page goes about three years back, so a comparison that takes
    // just later files would miss it.
    change(u"ba-radlader-de.html"_s, 10);
    change(u"ba-radlader-en.html"_s, -100'000'000);
    ASSERT_TRUE(Build(index)) << Messages();
    // The first extra column lists the languages that have an archive of their own. These archives
    // lie in a folder named after the main archive without its ending.
    EXPECT_EQ(updates.Items(index).ExtCols.value(0), u"DE,EN"_s);
    EXPECT_EQ(List(u"updates"_s),
              QStringList({u"update.txt"_s, name, u"update_00001\\DE.zip"_s, u"update_00001\\EN.zip"_s}));
    StoredTempDir content;
    EXPECT_TRUE(UnzipAllWithProgress(updates.Folder + u"\\update_00001\\DE.zip"_s, content.Path()));
    EXPECT_EQ(QDir(content.Native()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot), QStringList(u"Doku"_s));

    // A picture comes with its pages. A file that is missing is told, as for a medium.
    change(u"hoflader.png"_s, 10);
    ASSERT_TRUE(UniDeleteFile(documents + u"ba-radlader-de.html"_s));
    ASSERT_TRUE(Build(Add())) << Messages();
    EXPECT_EQ(updates.Items(1).ExtCols.value(0), u"DE,EN,FR"_s);
    EXPECT_EQ(report.messages.filter(u"[W]"_s).filter(u"ba-radlader-de.html"_s).size(), 1) << Messages();
}

// The rows are neither built nor saved. Whether a medium has an update is decided here from the
// row's type and content time and from the state that the medium was exported with. The fifth row
// is dated 2099, after any of these exports, and must be missing from every answer.
TEST_F(UpdateCreator, NewMediaHaveWhatWasPublishedBefore)
{
    for (const QString &type : {UpdateTypes::data, UpdateTypes::prices, UpdateTypes::program,
                                UpdateTypes::configuration, UpdateTypes::data}) {
        TVakUpdateItem &update = updates.Items(Add(type));
        update.ContentTime = u"20200101"_s;
    }
    updates.Items(4).ContentTime = u"20990101"_s;
    // Exports anew at each call, so that changes to the order or the prices take effect, and
    // returns the numbers that the medium counts as present.
    const auto contained = [&] {
        MakeMedium();
        Medium medium(folder.Path(u"medium"_s));
        const UpdateState state = ReadUpdateState(medium.config);
        QStringList numbers;
        for (int i = 0; i < updates.Count(); ++i) {
            if (state.Has(updates.Items(i)))
                numbers << updates.Items(i).UpdNr;
        }
        return numbers;
    };
    const QStringList allButPrices = {u"00001"_s, u"00003"_s, u"00004"_s};
    const QStringList all = {u"00001"_s, u"00002"_s, u"00003"_s, u"00004"_s};
    EXPECT_EQ(contained(), all) << "nobody knows since when the catalogue has its prices";
    WritePriceImportStamp(source.database);
    EXPECT_EQ(contained(), all);
    // Without prices a medium cannot claim update 00002, whatever its date, and the same holds
    // once the price table is empty. The other types do not depend on prices and stay.
    order.medium.withoutPrices = true;
    EXPECT_EQ(contained(), allButPrices);
    order.medium.withoutPrices = false;
    source.database.DeleteAllRecords(u"PREISE"_s);
    EXPECT_EQ(contained(), allButPrices);
}

// The catalogue notes a content time one day ahead, and the medium is exported with it. An update
// stamped with the present time would look older than the medium and be taken for one it already
// has, so the build has to go beyond the noted time.
TEST_F(UpdateCreator, ReachesMediaThatWereMadeWithAClockAhead)
{
    source.database.WriteKeyValue(u"ContentTime"_s, ContentTime::Of(QDateTime::currentDateTime().addDays(1)));
    MakeMedium();
    Medium medium(folder.Path(u"medium"_s));
    // In the second round the catalogue's table of key values is emptied, so its own note of the
    // later time is gone. The build must still produce an update that the medium lacks, while a
    // medium exported after it has that update.
    for (const bool isSameDatabase : {true, false}) {
        if (!isSameDatabase)
            source.database.DeleteAllRecords(u"KEYVALUE"_s);
        ChangeData(source.database);
        const int index = Add();
        ASSERT_TRUE(Build(index)) << Messages();
        EXPECT_FALSE(ReadUpdateState(medium.config).Has(updates.Items(index)));
        MakeMedium(u"next"_s);
        Medium next(folder.Path(u"next"_s));
        EXPECT_TRUE(ReadUpdateState(next.config).Has(updates.Items(index)));
    }
}

// Follows price lists through publishing, taking back and releasing again. Two questions are asked
// throughout: which updates a medium made now would still take, and whether the last release in
// the list has the latest content time, as the prices installed last are those that stay.
TEST_F(UpdateCreator, PriceListsReachAllMediaThatWereMadeBeforeTheirRelease)
{
    TVakConfig &config = source.config;
    ScriptedUser user;
    // The content is the file's own name, and the age is given in seconds: the first list is 3000
    // seconds old and the second 2000, so the second is the newer one.
    const auto makeList = [&](const QString &name, int age) {
        const QString file = folder.Write(name, name.toUtf8());
        EXPECT_EQ(SetFileAgeByName(file, DosDateTime(QDateTime::currentDateTime().addSecs(-age))), 0);
        return file;
    };
    // The answers are put in before AddUpdate() asks, in the order of its questions: kind, file,
    // the doubt about the rows and, if a file of that name lies in the folder, whether to
    // overwrite it. The new row is then released together with the list.
    const auto publish = [&](const QString &file) {
        user.Enter(u"Preisupdate"_s);
        user.Enter(file);
        user.Expect(u"Preisliste"_s, mbYes); // its rows are none
        if (QFile::exists(folder.Native(u"updates/"_s + UniExtractFileName(file))))
            user.Expect(u"Datei ist bereits vorhanden! Überschreiben?"_s, mbYes);
        AddUpdate(updates, source.database);
        updates.Items(updates.Count() - 1).Verfuegbar = true;
        SaveAndRelease(updates, source.database);
    };
    // Returns the numbers that a fresh medium does not have, so an empty text means that it needs
    // nothing.
    const auto takes = [&] { // a medium that is made now
        MakeMedium();
        Medium medium(folder.Path(u"medium"_s));
        const UpdateState state = ReadUpdateState(medium.config);
        QStringList numbers;
        for (int i = 0; i < updates.Count(); ++i) {
            if (!state.Has(updates.Items(i)))
                numbers << updates.Items(i).UpdNr;
        }
        return numbers.join(u' ');
    };
    config.Write(Settings::catalogueIdentifier, u"KAT"_s);
    AssignPriceColumns();
    const QString first = makeList(u"first.txt"_s, 3000), second = makeList(u"second.txt"_s, 2000);
    // Notes that the catalogue has the first list. The medium "earlier" is exported before that
    // list is published and must still take it; one exported afterwards must not.
    NotePriceTime(source.database, {first});
    MakeMedium(u"earlier"_s);
    publish(first);
    Medium earlier(folder.Path(u"earlier"_s)); // its author can have imported the former list again
    EXPECT_FALSE(ReadUpdateState(earlier.config).Has(updates.Items(0)));
    EXPECT_EQ(takes(), QString()) << "the catalogue has it";
    folder.Write(u"updates/second.txt"_s, "of a colleague whose window is open");
    publish(second); // of the same day, and the author does not have it
    // The overwriting was answered with yes, and yet this file has to stay as it is.
    EXPECT_EQ(folder.Read(u"updates/second.txt"_s), "of a colleague whose window is open");
    // The note names the first list alone, so a new medium lacks update 00002. Once
    // NotePriceTime() is called without files, the catalogue counts as having that one as well.
    EXPECT_EQ(takes(), u"00002"_s);
    NotePriceTime(source.database); // with whole tables
    EXPECT_EQ(takes(), QString());
    updates.Save();
    // The same file with another separator has to be read differently. The settings travel in the
    // extra columns of the row, which must therefore differ from those of update 00001.
    config.WriteInteger(Settings::priceFiles.format + u"\\Trennzeichen"_s, 1);
    publish(first); // takes the second back
    EXPECT_GT(updates.Items(2).ContentTime, updates.Items(1).ContentTime);
    EXPECT_NE(updates.Items(2).ExtCols, updates.Items(0).ExtCols);
    updates.Items(2).Verfuegbar = false;
    publish(first);
    EXPECT_EQ(updates.Items(2).Zipdatei, u"first_2.txt"_s); // each brings its own
    EXPECT_EQ(updates.Items(3).Zipdatei, u"first_3.txt"_s);
    updates.Save();
    user.Enter(u"Preisupdate"_s);
    user.Enter(second);
    user.Expect(u"Preisliste"_s, mbYes);
    user.Expect(u"Überschreiben?"_s, mbYes);
    // This row, 00005, is added but not released, while the next publish() releases 00006. It is
    // the one that has waited when releaseAgain() takes it up below.
    AddUpdate(updates, source.database);
    publish(first);
    updates.Save();
    // Saves the row as unavailable and then makes it available in memory alone, so that the
    // release itself happens in SaveAndRelease(). Meanwhile a second list adds a row to the same
    // file. The released row has to go behind that one: the colleague gets 00007 and 00005 becomes
    // 00008, then 00009 and 00010, then 00011 and 00012.
    const auto releaseAgain = [&](const QString &number) {
        const int index = updates.IndexOfUpdNr(number);
        updates.Items(index).Verfuegbar = false;
        updates.Save();
        updates.Items(index).Verfuegbar = true;
        TVakUpdates ofColleague; // what he publishes meanwhile would come once more behind it
        ofColleague.Folder = updates.Folder;
        ofColleague.Load();
        ofColleague.Add();
        ofColleague.Save();
        const TVakUpdateItem &update = updates.Items(index);
        // A copy, since the row itself gets a later time in SaveAndRelease().
        const QString former = update.ContentTime;
        SaveAndRelease(updates, source.database);
        EXPECT_GT(update.ContentTime, former);
        return update.UpdNr;
    };
    EXPECT_EQ(releaseAgain(u"00005"_s), u"00008"_s) << "it has waited";
    EXPECT_EQ(releaseAgain(u"00008"_s), u"00010"_s) << "it was taken back";
    EXPECT_EQ(releaseAgain(u"00006"_s), u"00012"_s) << "an older one is sent, too";
    // An old row is released again in the same save as a new list. The test wants the new one at
    // the end, because the old prices would otherwise be installed over it.
    updates.Items(0).Verfuegbar = false;
    updates.Save();
    updates.Items(0).Verfuegbar = true;
    publish(second); // both in one go: the new prices must come last
    EXPECT_TRUE(updates.Items(updates.Count() - 1).Zipdatei.startsWith("second"_L1));
}

// Who keeps a former medium would never get them, once the next one is the reference.
TEST_F(UpdateCreator, ChangesAfterTheLastUpdateAreKnown)
{
    TVakDataBaseDescription description;
    source.config.AssignDataBaseDescription(description);
    description.AddTable(u"PLANNED"_s, {}, 0);
    description.AddField(u"PLANNED"_s, u"T_STAMP"_s, {}, 8, dtString, 0, ltUserDefined, false);
    source.config.WriteDataBaseDescription(description); // the database has no such table yet
    source.config.WriteFileName(Settings::updateFolderKey, updates.Folder);
    ChangeData(source.database);
    // The catalogue was changed just now, but with an empty list nobody is waiting for a further
    // update.
    EXPECT_FALSE(HasUnsentChanges(source.database, source.config)) << "there are no updates";
    Add();
    updates.Items(0).Verfuegbar = true;
    updates.Items(0).Katalogkennung = source.config.GetKennung(false);
    // The changes lie between the two times. An update dated 60 seconds ahead covers them; one
    // dated 60 seconds back does not. The list is saved in each round, because the function gets
    // the database and settings and reads the list from the folder named there.
    for (const int seconds : {60, -60}) {
        updates.Items(0).ContentTime = ContentTime::Of(QDateTime::currentDateTime().addSecs(seconds));
        updates.Save();
        EXPECT_EQ(HasUnsentChanges(source.database, source.config), seconds < 0);
    }
    // Stands in for a list that cannot be read. The export must succeed all the same. The pointer
    // is shared by the whole program, so the guard resets it and later tests do not get the
    // exception.
    TVakStandardCDCreator::HasUnsentChanges = [](TVakDbs &, TVakConfig &) -> bool {
        throw CVException(u"update.txt"_s);
    };
    const auto restore = qScopeGuard([] { TVakStandardCDCreator::HasUnsentChanges = nullptr; });
    MakeMedium(); // needs no list of updates
}

// What the author has taken back would stay with them.
TEST_F(UpdateCreator, AReferenceThatLacksUpdatesOfItsReceiversIsTold)
{
    MakeMedium();
    // In the first round no update came before. In the second the reference lacks update 00001,
    // which gives one warning. Both updates are then installed in the reference, and the third
    // round is quiet again.
    for (const qsizetype warnings : {0, 1, 0}) {
        ChangeData(source.database);
        const int index = Add();
        ASSERT_TRUE(Build(index)) << Messages();
        EXPECT_EQ(report.messages.filter(u"[W]"_s).size(), warnings) << Messages();
        if (warnings == 0)
            continue;
        Medium reference(folder.Path(u"medium"_s));
        Install(reference, 0);
        Install(reference, 1);
    }
}

// Its machines would get the names of others, and people the documents that were kept from them.
TEST_F(UpdateCreator, MediaOfAPartGetNoneOfTheWholeCatalogue)
{
    // The names steer the test: their endings choose the documents, and the beginning "part "
    // marks media of a part. The blank counts, because "parts" is a medium of the whole catalogue
    // and must not match.
    const QMap<QString, QList<VersionedKey>> media = {{u"medium"_s, {{u"0"_s}}},
                                                      {u"top"_s, {{u"ALL"_s}, {u"DOKU"_s}}},
                                                      {u"parts"_s, {}},
                                                      {u"part without documents"_s, {}},
                                                      {u"part with a machine"_s, {{u"HL.20"_s}}},
                                                      {u"part beside the whole"_s, {{u"Stuel"_s}, {u"HL.20"_s}}},
                                                      {u"part with all documents"_s, {}}};
    LoadDokuRootKnotenData(source.config, order.medium.start.DokuRootData);
    for (const auto &[name, nodes] : media.asKeyValueRange()) {
        order.medium.nodes = nodes;
        order.medium.start.Module = {name.endsWith("all documents"_L1) ? u"HL.20"_s : u"0"_s};
        order.medium.start.DokuEnabled = !name.endsWith("without documents"_L1);
        order.medium.start.LanguageDependentDoku = name == "parts"_L1;
        MakeMedium(name);
    }
    ChangeData(source.database);
    // Each of the seven media serves once as reference and is then offered to all seven, which
    // makes 49 pairs. Accepted are the nine pairs among the three whole media, each of the four
    // parts with itself, and the medium with all documents for updates made against the one with a
    // machine: 14 in all.
    for (const QString &reference : media.keys()) {
        order.reference = folder.Path(reference + u"\\Vak.cvk"_s);
        order.medium.nodes = {{u"HL.20"_s}};
        int index = Add();
        ASSERT_TRUE(Build(index)) << Messages();
        EXPECT_EQ(GetPackageLanguages(updates.Items(index)), QStringList()) << "no document is new";
        order.medium.nodes = {{u"0"_s}};
        // The first build checks a single machine for documents. The acceptance below concerns
        // just this second update, whose index replaces the first.
        index = Add();
        ASSERT_TRUE(Build(index)) << Messages();
        EXPECT_EQ(GetPackageLanguages(updates.Items(index)), QStringList());
        for (const QString &name : media.keys()) {
            Medium medium(folder.Path(name));
            const bool isWhole = !name.startsWith("part "_L1) && !reference.startsWith("part "_L1);
            const bool hasMore = name.endsWith("all documents"_L1) && reference.endsWith("a machine"_L1);
            EXPECT_EQ(ReadUpdateState(medium.config).Accepts(updates.Items(index)),
                      isWhole || hasMore || name == reference)
                << name.toStdString() << ", " << reference.toStdString();
        }
    }
    // A single machine comes alone.
    const TVakRecord row{{u"K_VARI"_s, u"HL.25"_s}, {u"K_LFDNR"_s, u"N"_s}, {u"K_MATNR"_s, u"1010090"_s}};
    source.database.InsertRecord(RowTable, row, nullptr);
    order.reference = folder.Path(u"part without documents\\Vak.cvk"_s);
    // The round without the machine comes first, since both install into the same medium. HL.20
    // must not bring the new row of HL.25; once HL.25 is chosen, the row must be there.
    for (const bool isChosen : {false, true}) {
        order.medium.nodes = {{isChosen ? u"HL.25"_s : u"HL.20"_s}};
        const int index = Add();
        ASSERT_TRUE(Build(index)) << Messages();
        Medium medium(folder.Path(u"part without documents"_s));
        Install(medium, index);
        EXPECT_EQ(medium.database.RecordExists(RowTable, {u"K_VARI"_s, u"K_LFDNR"_s}, {u"HL.25"_s, u"N"_s}), isChosen);
    }
}

// People open them through the structure, which media that begin with the parts lists lack.
TEST_F(UpdateCreator, EachReferenceOfTheWholeCatalogueBringsNewMachines)
{
    order.medium.nodes = {{u"ALL"_s}};
    MakeMedium(u"other"_s);
    // The nodes stay empty for the export of the reference and for the build. The update is thus
    // made against a medium that has no structure of its own, and it must carry the new row for
    // "other" nonetheless.
    order.medium.nodes.clear();
    MakeMedium();
    const TVakRecord machine = {{u"S_KNOTEN"_s, u"ALL"_s}, {u"S_LFDNR"_s, u"9"_s}, {u"S_KVARI"_s, u"HL.20"_s}};
    source.database.InsertRecord(StructureTable, machine, nullptr);
    const int index = Add();
    ASSERT_TRUE(Build(index)) << Messages();
    for (const QString &name : {u"other"_s, u"medium"_s}) { // where a few rows of it would hide the rest
        Medium medium(folder.Path(name));
        Install(medium, index);
        EXPECT_EQ(medium.database.RecordExists(StructureTable, {u"S_KNOTEN"_s, u"S_LFDNR"_s}, {u"ALL"_s, u"9"_s}),
                  name == "other"_L1);
    }
}

// The order asks for prices again before the build, so it is the state of the media that must keep
// them away. First the reference itself has none; then the reference has prices, while the medium
// that installs the update has none.
TEST_F(UpdateCreator, MediaWithoutPricesGetNone)
{
    MakeMedium(u"other"_s);
    order.medium.withoutPrices = true;
    MakeMedium();
    order.medium.withoutPrices = false;
    ChangeData(source.database);
    Medium medium(folder.Path(u"medium"_s));
    ASSERT_TRUE(Build(Add())) << Messages();
    Install(medium, 0);
    EXPECT_EQ(medium.database.GetTableRecordCount(u"PREISE"_s), 0);
    order.reference = folder.Path(u"other\\Vak.cvk"_s); // nor from updates for others
    // With no listed row the count must stay at 0. In the second round one row is put in, and an
    // installation must then raise the count above 1, because a medium that has prices by now is
    // to get them.
    for (const int listed : {0, 1}) {
        if (listed > 0) // a price list has come
            medium.database.InsertRecord(u"PREISE"_s, {{u"P_MATNR"_s, u"4711"_s}}, nullptr);
        const int next = Add();
        ASSERT_TRUE(Build(next)) << Messages();
        Install(medium, next);
        EXPECT_EQ(medium.database.GetTableRecordCount(u"PREISE"_s) > listed, listed > 0);
    }
}

// In a fixed order an update that nobody can install keeps away all that follow.
TEST_F(UpdateCreator, WhatCannotBeBuiltAgainLeavesTheListAsItWas)
{
    MakeMedium();
    ChangeData(source.database);
    ASSERT_TRUE(Build(Add())) << Messages();
    for (const bool isAvailable : {true, false}) { // one that was taken back can still be released again
        updates.Items(0).Verfuegbar = isAvailable;
        updates.Save();
        const QByteArray list = folder.Read(u"updates/update.txt"_s);
        // Breaks the build off as soon as the report is shown. The helper Build() cannot be used,
        // because in the first round the row is available and has to stay so after the failure.
        // The list is compared byte by byte.
        report.onShow = [&] { report.Cancel(); };
        EXPECT_FALSE(TBrannokUpdateCreator(order, source.database, report).BuildUpdate(updates, 0));
        EXPECT_EQ(folder.Read(u"updates/update.txt"_s), list);
    }
    // A report of its own, since the other one still cancels whenever it is shown.
    TestReport next;
    EXPECT_TRUE(TBrannokUpdateCreator(order, source.database, next).BuildUpdate(updates, 0));
    EXPECT_EQ(updates.Count(), 1); // in place of the one that was taken back
    // The row is available again after the rebuilding above. Although its archive is gone from the
    // folder, it counts as published, so the next build has to add a second row and not replace
    // the first.
    ASSERT_TRUE(UniDeleteFile(updates.Folder + u'\\' + updates.Items(0).GetZipFileName())); // a server has it
    EXPECT_TRUE(TBrannokUpdateCreator(order, source.database, next).BuildUpdate(updates, 0));
    EXPECT_EQ(updates.Count(), 2);
}

// The medium starts without prices and without the settings for country and currency. The same
// part then gets a price for AT and one for IT. AT is inserted first, so a choice by the first row
// would give AT, while the author's setting is IT.
TEST_F(UpdateCreator, FirstPricesAreThoseThatTheirAuthorSees)
{
    source.database.DeleteAllRecords(u"PREISE"_s);
    for (const QString &key : {Settings::priceCountry.key, Settings::currency.key})
        source.config.DeleteKey(key);
    MakeMedium();
    for (const QString &country : {u"AT"_s, u"IT"_s})
        source.database.InsertRecord(
            u"PREISE"_s,
            {{u"P_MATNR"_s, u"1010200"_s}, {u"P_WKZ"_s, u"EUR"_s}, {u"P_IDKEY"_s, country}, {u"P_PREIS"_s, u"5"_s}},
            nullptr);
    source.config.Write(Settings::priceCountry, u"IT"_s);
    ASSERT_TRUE(Build(Add())) << Messages();
    Medium medium(folder.Path(u"medium"_s));
    Install(medium, 0);
    EXPECT_EQ(medium.config.Read(Settings::priceCountry), u"IT"_s);
}

// An archive named like the one to be built and a saved list are there beforehand. Whatever makes
// the build fail, both must have the same bytes afterwards.
TEST_F(UpdateCreator, AFailureLeavesWhatWasPublished)
{
    MakeMedium();
    const int index = Add();
    updates.Save();
    folder.Write(u"updates/update_00001.zip"_s, "former");
    const QByteArray list = folder.Read(u"updates/update.txt"_s);
    const QString reference = order.reference;
    const struct {
        QString message;
        std::function<void()> prepare;
        // Each case breaks one condition and mends it again, so that the next fails for its own
        // reason alone. The last one leaves an additional column in the catalogue's description
        // and has nothing to restore, so it must remain at the end.
        std::function<void()> restore;
    } cases[] = {
        {u"nicht gefunden"_s, [&] { order.reference += u'x'; }, [&] { order.reference = reference; }},
        {u"Update Manager nicht aktiviert"_s,
         [&] { Medium(folder.Path(u"medium"_s)).config.Write(Settings::updatesEnabled, false); },
         [&] { Medium(folder.Path(u"medium"_s)).config.Write(Settings::updatesEnabled, true); }},
        {u"nicht vollständig"_s, [&] { folder.Write(u"medium/UNFERTIG.txt"_s); },
         [&] { QFile::remove(folder.Native(u"medium/UNFERTIG.txt"_s)); }},
        {u"  Stücklistendaten (KATALOG)"_s,
         [&] {
             TVakDataBaseDescription description;
             source.config.AssignDataBaseDescription(description);
             description.AddField(RowTable, u"X_NEW"_s, {}, 10, dtString, 0, ltUserDefined, false);
             source.config.WriteDataBaseDescription(description);
         },
         [&] {}},
    };
    for (const auto &[message, prepare, restore] : cases) {
        prepare();
        EXPECT_FALSE(Build(index));
        EXPECT_TRUE(Messages().find(message.toStdString()) != std::string::npos) << Messages();
        restore();
        EXPECT_EQ(folder.Read(u"updates/update_00001.zip"_s), "former");
        EXPECT_EQ(folder.Read(u"updates/update.txt"_s), list);
    }
    // The build path is a value of the whole program. It must be empty after failures too, or
    // later work would find the path of a build that is over.
    EXPECT_EQ(HostServices::Current().GetHostGlobalValue(u"UpdateBuildPath"_s), QString());
}

// A colleague, or whoever has sent the catalogue, can have written the row.
TEST_F(UpdateCreator, WritesNoArchiveOutsideOfTheFolder)
{
    MakeMedium();
    const int index = Add();
    // The name leads one level up, from the folder of updates into the test's folder, where the
    // file is looked for afterwards.
    updates.Items(index).Zipdatei = u"..\\.xsessionrc"_s;
    EXPECT_FALSE(Build(index));
    EXPECT_TRUE(Messages().find("führt aus dem Zielordner hinaus") != std::string::npos) << Messages();
    EXPECT_FALSE(QFile::exists(folder.Native(u".xsessionrc"_s)));
    folder.Write(u"updates/other.zip"_s);
    ASSERT_TRUE(QFile::link(folder.Native(u"medium"_s), folder.Native(u"updates/update_00009"_s))); // for documents
    Add();
    // The archives of the languages go into a folder named after the main archive, here
    // update_00009. That is a link to the medium, so a name that looks harmless would also lead
    // out of the folder.
    updates.Items(0).Zipdatei = u"update_00009.zip"_s;
    EXPECT_FALSE(Build(0));
}

// Compares the viewer's files with those of the reference. A new .deb package alone is no reason
// for an update, so the first build fails. Later the archive must leave out that package, the
// folder "adobe" and the users' entries.
TEST_F(UpdateCreator, ProgramUpdatesHoldWhatIsNewInTheViewer)
{
    folder.Write(u"viewer/lib/a.dll"_s);
    folder.Write(u"viewer/Entries/TSLocal.mv.db"_s, "of the users of another medium");
    TVakExtInstall installer;
    installer.InstallExe = source.folder.Write(u"tools/driver.exe"_s, "1");
    installer.NeedAdmin = true;
    TVakExtInstList installers;
    installers.Add(installer);
    installers.SaveToConfig(source.config);
    MakeMedium();
    EXPECT_FALSE(PathExists(UniExtractFileDir(order.reference) + UserFolder::sharedEntries));
    const int index = Add(UpdateTypes::program);
    folder.Write(u"viewer/machine-catalogue.deb"_s, "of another day");
    EXPECT_FALSE(Build(index)) << "nothing has changed that updates install";

    folder.Write(u"viewer/lib/a.dll"_s, "new");
    folder.Write(u"viewer/vak.cvk"_s, "of the viewer");
    folder.Write(u"viewer/adobe/b.dll"_s, "new");
    folder.Write(u"viewer/.runtime/c.conf"_s, "new");
    ASSERT_TRUE(Build(index)) << Messages();
    const auto unpacked = [&](const QString &archive) {
        StoredTempDir content;
        EXPECT_TRUE(UnzipAllWithProgress(updates.Folder + archive, content.Path()));
        QStringList files;
        FindFilesToList(files, content.Path(), u"*.*"_s, false, true);
        return files;
    };
    EXPECT_EQ(unpacked(u"\\progupd_00001.zip"_s), QStringList({u"Vak.cvk"_s, u".runtime\\c.conf"_s, u"lib\\a.dll"_s}));
    EXPECT_EQ(updates.Items(index).ExtCols, QStringList());

    // The medium still has the former driver and the former viewer files, so the second archive
    // repeats what the first held and adds the installer. As that installer needs administrator
    // rights, the row has to say so in its extra columns.
    source.folder.Write(u"tools/driver.exe"_s, "2");
    ASSERT_TRUE(Build(Add(UpdateTypes::program))) << Messages();
    EXPECT_EQ(unpacked(u"\\progupd_00002.zip"_s),
              QStringList({u"Vak.cvk"_s, u".runtime\\c.conf"_s, u"lib\\a.dll"_s, u"tools\\driver.exe"_s}));
    EXPECT_EQ(updates.Items(1).ExtCols, QStringList(u"NeedAdmin=True"_s));
}

// One archive has to serve media with different key folders and different starting nodes. What
// belongs to the single medium, its starting nodes and the path to its logo, must be right after
// the installation, and the encrypted password must be readable in each.
TEST_F(UpdateCreator, ConfigurationUpdatesHoldTheProjectFileAndNewPictures)
{
    const QString logo = u"VIEWER\\Icon"_s, password = u"USER\\Update\\Download\\Http\\Password"_s;
    source.config.WriteFileName(logo, folder.Write(u"a.png"_s));
    source.config.WriteEncryptedString(password, u"brot"_s);
    MakeMedium();
    InstallationKeys::SetFolder(folder.Native(u"colleague"_s));
    const auto restore = qScopeGuard([] { InstallationKeys::SetFolder(PathMap::DataFolder()); });
    MakeMedium(u"other"_s);
    const auto fileKey = [&](const QString &medium) {
        return InstallationKeys::OfCatalogue(folder.Native(medium)).Get(InstallationKeys::FileKey);
    };
    EXPECT_EQ(fileKey(u"medium"_s), fileKey(u"other"_s)) << "updates fit both";
    source.config.WriteFileName(logo, folder.Write(u"b.png"_s));
    // Keeps the former nodes for the comparison and leaves KM.10 in the order, also for the build.
    // The first two media must therefore hold on to nodes that differ from those the update was
    // made with.
    const QList<VersionedKey> start = std::exchange(order.medium.nodes, {{u"KM.10"_s}});
    MakeMedium(u"machine"_s); // keeps where it begins, as the others do
    const int index = Add(UpdateTypes::configuration);
    // MakeMedium() gives its media the identifier KAT. The row gets the same, and the project file
    // in the archive must carry it.
    updates.Items(index).Katalogkennung = u"KAT"_s;
    ASSERT_TRUE(Build(index)) << Messages();
    StoredTempDir content;
    EXPECT_TRUE(UnzipAllWithProgress(updates.Folder + u"\\configup_00001.zip"_s, content.Path()));
    EXPECT_TRUE(QFile::exists(content.Native(u"Logo/b.png"_s)));
    TVakConfigExe config;
    config.SetMainConfigFile(content.Path(u"Vak.cvk"_s), true);
    EXPECT_EQ(config.ReadString(u"VIEWER\\Kennung"_s), u"KAT"_s);

    // The standard creator has to refuse this protection level. It is called directly because the
    // row is already available. The installations that follow still use the archive built before,
    // so the refusal must leave it intact.
    source.config.Write(Settings::updateProtection, 2);
    EXPECT_FALSE(TVakStandardUpdateCreator(order, source.database, report).BuildUpdate(updates, index));

    for (const QString &name : {u"medium"_s, u"other"_s}) {
        Medium medium(folder.Path(name));
        Install(medium, index);
        // The path must point into each medium's own folder, not to where the author keeps the
        // picture.
        EXPECT_EQ(medium.config.ReadFileName(logo), folder.Path(name + "\\Logo\\b.png"_L1));
        EXPECT_TRUE(IsExistingFile(medium.config.ReadFileName(logo)));
        EXPECT_EQ(medium.config.ReadEncryptedString(password), u"brot"_s);
        EXPECT_EQ(ReadStrukturRootNodes(medium.config), start);
    }
    Medium machine(folder.Path(u"machine"_s));
    Install(machine, index);
    EXPECT_EQ(ReadStrukturRootNodes(machine.config), order.medium.nodes);
}

// A missing template costs the report but not the update. With a template the placeholder for the
// number must become 00002, since the build without a report already took 00001.
TEST_F(UpdateCreator, TheReportShowsWhatAnUpdateBrings)
{
    const QString key = u"PELMAR\\Update\\UpdateReport"_s;
    TStuecklistenFelder columns;
    for (const QString &name : {u"KATALOG.K_MENGE"_s, u"MAT.M_TEXTNR"_s}) {
        auto column = std::make_unique<TStuecklistenFeld>(name);
        column->StdText = false;
        column->Text.SetText(source.config.GetViewerLanguage(), u"<"_s + name);
        columns.AddFeld(std::move(column));
    }
    source.config.WriteStuecklistenFelder(key + u"\\KatFields"_s, columns);
    source.config.Write(Settings::updateReport, true);
    source.config.DeleteKey(Settings::updateReportTemplate.key);
    MakeMedium();
    ChangeData(source.database);
    ASSERT_TRUE(Build(Add())) << "without a template there is no report, but an update";
    EXPECT_TRUE(Messages().find("Keine HTML-Vorlage definiert") != std::string::npos);

    source.config.Write(Settings::updateReportTemplate,
                        folder.Write(u"report.html"_s, "<h1>##UPD.NO##</h1>\n<####TABLE_CATALOG>\n"));
    // Kept as a variable, because the report's path is asked of the creator after the build.
    // Build() would have discarded its creator by then.
    TBrannokUpdateCreator creator(order, source.database, report);
    ASSERT_TRUE(creator.BuildUpdate(updates, Add()));
    QByteArray page;
    ReadFileToString(creator.GetReportFile(), page);
    EXPECT_TRUE(page.startsWith("<h1>00002</h1>")) << page.constData();
    // 99 is the K_MENGE that ChangeData() writes, so the page must show the new value, and beside
    // it something struck out.
    EXPECT_TRUE(page.contains("<td>99</td>")) << page.constData();
    EXPECT_TRUE(page.contains("<td><del>")) << page.constData();
    EXPECT_TRUE(page.contains("KATALOG.K_MENGE")) << page.constData();
    StoredTempDir content;
    EXPECT_TRUE(UnzipAllWithProgress(updates.Folder + u"\\update_00002.zip"_s, content.Path()));
    EXPECT_EQ(content.Read(u"UpdateReport.html"_s), page);
}

// The batch works on the list in the folder, not on the one in memory, so each check needs a
// Load() first. A success adds one available row; a failure leaves the number of rows as it was.
TEST_F(UpdateCreator, ABatchAddsAnUpdateToTheListOrLeavesIt)
{
    MakeMedium();
    const QString log = folder.Native(u"log/update.log"_s);
    // The order of the texts counts: the reference comes first, then the node, the folder of
    // updates in fourth place and the log file in fifth. The empty ones stay as they are
    // throughout the test.
    QStringList texts = {PathMap::ToNative(order.reference), u"KM.10"_s, {}, folder.Native(u"updates"_s), log, {}};
    // Gives the icon HL another name, so that there is a difference to send.
    source.database.UpdateRecord(u"ICONS"_s, {u"I_ICON"_s}, {u"HL"_s}, {{u"I_ICON"_s, u"HX"_s}}, nullptr);
    EXPECT_TRUE(RunUpdateBatch(source.database, texts, report)) << Messages();
    // The two bytes are the byte order mark of UTF-16 in little-endian order.
    EXPECT_TRUE(folder.Read(u"log/update.log"_s).startsWith("\xFF\xFE"));
    ASSERT_TRUE(updates.Load());
    ASSERT_EQ(updates.Count(), 1);
    EXPECT_EQ(updates.Items(0).Katalogkennung, u"KAT"_s);
    EXPECT_TRUE(updates.Items(0).Verfuegbar);

    // Two at the same time: each has its own number and archive.
    bool isNested = false;
    // Starts a second batch from within the first, at the moment its report is shown. The exchange
    // lets this happen once; further calls find the flag set, otherwise they would nest without
    // end. With the row from before, the list then has 1 + 2 = 3.
    report.onShow = [&] {
        if (!std::exchange(isNested, true)) {
            TestReport other;
            EXPECT_TRUE(RunUpdateBatch(source.database, texts, other)) << other.messages.join(u'\n').toStdString();
        }
    };
    EXPECT_TRUE(RunUpdateBatch(source.database, texts, report)) << Messages();
    report.onShow = [] {};
    ASSERT_TRUE(updates.Load());
    EXPECT_EQ(updates.Count(), 3);

    const QString archive = folder.Native(u"updates/update_00001.zip"_s), larger = folder.Native(u"disk.zip"_s);
    ASSERT_TRUE(QFile::rename(archive, larger) && QFile::link(larger, archive)); // an old one can lie elsewhere

    // One that was killed leaves a row that nobody can install, and its note.
    updates.Add().Verfuegbar = false;
    updates.Save();
    folder.Write(u"updates/.update_00004.zip.job"_s);
    // The unfinished row 00004 must be used again and not followed by a fifth: the count stays at
    // 4, the row becomes available and its note is removed. It is deleted afterwards, so the
    // checks below start from 3.
    EXPECT_TRUE(RunUpdateBatch(source.database, texts, report)) << Messages();
    ASSERT_TRUE(updates.Load());
    ASSERT_EQ(updates.Count(), 4);
    EXPECT_TRUE(updates.Items(3).Verfuegbar);
    EXPECT_FALSE(QFile::exists(folder.Native(u"updates/.update_00004.zip.job"_s)));
    updates.Delete(3);
    updates.Save();

    texts[0] += u"x"_s;
    EXPECT_FALSE(RunUpdateBatch(source.database, texts, report));
    ASSERT_TRUE(updates.Load());
    EXPECT_EQ(updates.Count(), 3);
    texts[0].chop(1);
    // Something that is no list must lead to an exception and not to a new list, because saving
    // one would wipe out whatever the file held.
    folder.Write(u"updates/update.txt"_s, "<html>");
    EXPECT_THROW(RunUpdateBatch(source.database, texts, report), CVException);
    EXPECT_EQ(folder.Read(u"updates/update.txt"_s), "<html>");
}

// It would delete it from all media.
TEST_F(UpdateCreator, NoUpdateIsMadeForAMachineThatIsGone)
{
    order.medium.nodes = {{u"ALL"_s}};
    MakeMedium();
    source.database.DeleteRecords(RowTable, {u"K_VARI"_s}, {u"KM.10"_s});
    // Just the parts list was deleted. An order for KM.10 itself must be refused, while one for
    // ALL goes through, as the missing machine is then one change among others.
    for (const auto &[node, isMade] : {std::pair(u"KM.10"_s, false), std::pair(u"ALL"_s, true)}) {
        const QStringList texts = {PathMap::ToNative(order.reference), node, {}, folder.Native(u"updates"_s), {}, {}};
        EXPECT_EQ(RunUpdateBatch(source.database, texts, report), isMade) << Messages();
    }
}

// The filter is active when the medium is exported, and the batch has to apply it again. With the
// value 10 the row from 5 to 900 fits, while the one from 500 to 900 begins too late.
TEST_F(UpdateCreator, ABatchLeavesOutWhatTheMediumDoes)
{
    source.database.GetFilter().LoadFromConfig(source.config, nullptr);
    TVakFilterTyp &serialNumber = source.database.GetFilter().GetFilterTyp(0);
    serialNumber.FilterAktiv = true;
    serialNumber.FilterValue = {u"10"_s};
    MakeMedium();
    for (const QString &from : {u"5"_s, u"500"_s})
        source.database.InsertRecord(RowTable,
                                     {{u"K_VARI"_s, u"HL.20"_s},
                                      {u"K_VER"_s, {}},
                                      {u"K_LFDNR"_s, u"N"_s + from},
                                      {u"K_MATNR"_s, u"1010090"_s},
                                      {u"K_SERIEVON"_s, from},
                                      {u"K_SERIEBIS"_s, u"900"_s}},
                                     nullptr);
    ASSERT_TRUE(RunUpdateBatch(
        source.database, {PathMap::ToNative(order.reference), {}, {}, folder.Native(u"updates"_s), {}, {}}, report))
        << Messages();
    StoredTempDir content;
    EXPECT_TRUE(UnzipAllWithProgress(updates.Folder + u"\\update_00001.zip"_s, content.Path()));
    QByteArray rows;
    QStringList files;
    FindFilesToList(files, content.Path(), u"*.*"_s, true, true);
    // Collects the files whose path names the table, whatever the case of the letters.
    for (const QString &file : std::as_const(files))
        rows += UpperCaseText(file).contains(u"KATALOG"_s) ? OpenFileForReading(file)->readAll() : QByteArray();
    // The quotation marks are needed: without them N5 would also be found in N500.
    EXPECT_TRUE(rows.contains("\"N5\""));
    EXPECT_FALSE(rows.contains("\"N500\""));
}

// Goes through the questions that come before a new row, then those before deleting and taking
// back. AddUpdate() returns null when it adds nothing, so the three successful calls give the
// indexes 0, 1 and 2 used below.
TEST_F(UpdateCreator, NewUpdatesAskForWhatIsMissing)
{
    TVakConfig &config = source.config;
    config.DeleteKey(u"VIEWER\\Kennung"_s);
    ScriptedUser user;
    user.Enter(u"Datenupdate"_s);
    // The identifier is asked for once, with the first update. The slash is replaced by an
    // underscore, and the price update later takes over the same identifier without a question.
    user.Enter(u"a/b"_s);
    const TVakUpdateItem *data = AddUpdate(updates, source.database);
    ASSERT_TRUE(data);
    EXPECT_EQ(data->Katalogkennung, u"a_b"_s);
    EXPECT_FALSE(data->Verfuegbar);

    const QString list = folder.Write(u"Preise.TXT"_s, "prices");
    user.Enter(u"Preisupdate"_s);
    user.Enter(list);
    // Without assigned columns the list is refused before a row is added. After
    // AssignPriceColumns() the same file is accepted, and its copy in the folder gets a name in
    // small letters.
    user.Expect(u"\"Länderkürzel\" wurde nicht zugeordnet"_s);
    EXPECT_FALSE(AddUpdate(updates, source.database));
    AssignPriceColumns();
    user.Enter(u"Preisupdate"_s);
    user.Enter(list);
    user.Expect(u"Preisliste"_s, mbYes); // its rows are none
    const TVakUpdateItem *prices = AddUpdate(updates, source.database);
    ASSERT_TRUE(prices);
    EXPECT_EQ(prices->Katalogkennung, u"a_b"_s);
    EXPECT_EQ(prices->Zipdatei, u"preise.txt"_s);
    EXPECT_EQ(folder.Read(u"updates/preise.txt"_s), "prices");

    for (const bool isFirst : {true, false}) {
        user.Enter(u"Ostrel abgleichen"_s);
        if (!isFirst)
            user.Expect(u"Einstellung bereits vorhanden!"_s);
        EXPECT_EQ(AddUpdate(updates, source.database) != nullptr, isFirst);
    }
    // In a fixed order the last row can go without a question while it is not released; the first
    // cannot, as others come after it. The function just asks, so the list keeps its three rows
    // through these checks.
    config.Write(Settings::updatesFixed, true);
    EXPECT_TRUE(ConfirmDeletion(updates, 2, config));
    user.Expect(u"weitere Updates"_s, mbNo);
    EXPECT_FALSE(ConfirmDeletion(updates, 0, config));
    updates.Items(2).Verfuegbar = true;
    user.Expect(u"freigegebenes Update"_s, mbYes);
    EXPECT_TRUE(ConfirmDeletion(updates, 2, config));
    for (const int index : {0, 1})
        updates.Items(index).Verfuegbar = true;
    // The row is available in memory but not yet saved, so taking it back needs no question. After
    // SaveAndRelease() the same call has to ask.
    EXPECT_TRUE(ConfirmAvailability(updates, 0, false)); // nobody can have it yet
    SaveAndRelease(updates, source.database);
    user.Expect(u"senden Sie ein weiteres Update"_s, mbNo);
    EXPECT_FALSE(ConfirmAvailability(updates, 0, false));
    EXPECT_TRUE(ConfirmAvailability(updates, 1, false)); // a corrected price list reaches everybody
    // Saved as taken back. Making it available again is the opposite direction, chosen by the last
    // argument, and has its own question.
    updates.Items(1).Verfuegbar = false;
    updates.Save();
    user.Expect(u"noch einmal"_s, mbNo);
    EXPECT_FALSE(ConfirmAvailability(updates, 1, true));
}
