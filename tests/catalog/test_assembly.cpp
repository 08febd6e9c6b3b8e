/*
 * Edits assemblies, parts and drawings through the catalogue classes and then checks the stored
 * tables. Each test starts from the same small catalogue, in which assembly M opens assembly G.
 * The tests of Assemblies mostly cover renaming, deleting and the order and numbering of rows.
 * Those of AssembliesOfTwo run on two kinds of database and let somebody else save between loading
 * and saving, so that own changes have to be merged. A clash is reported as lines, which
 * EOthersChanges carries out of Save and which go back in as the answer.
 */
#include "catalog/catalogue_node.h"
#include "catalog/references.h"
#include "dbbackends/database_settings.h"
#include "dbbackends/jdbc.h"
#include "support/catalogue/maria_server.h"
#include "support/catalogue/test_catalogue.h"

namespace
{
// The starting catalogue: five parts, assembly G with the rows P1 and P2, and M with one row for
// the part GETRIEBE that opens G. Tests rely on these numbers and on that link from M to G.
struct AssemblyData : TestCatalogue {
    explicit AssemblyData(const QString &databaseType = qEnvironmentVariable("TEST_DATABASE"))
        : TestCatalogue(databaseType)
    {
        for (const QString &part : {u"P1"_s, u"P2"_s, u"P3"_s, u"GETRIEBE"_s, u"MOTOR"_s})
            database.InsertRecord(PartTable, {{PartNumber, part}}, nullptr);
        AddAssembly(u"G"_s, u"GETRIEBE"_s);
        AddAssembly(u"M"_s, u"MOTOR"_s);
        AddRow(u"G"_s, u"00001"_s, u"P1"_s);
        AddRow(u"G"_s, u"00002"_s, u"P2"_s);
        AddRow(u"M"_s, u"00001"_s, u"GETRIEBE"_s, u"G"_s);
    }

    // The header is a row in the row table too, with its own number in both K_VARI and K_SACH;
    // later checks look for such rows as M with M or G with G. The part has to be stored before,
    // since it is loaded by its number here.
    void AddAssembly(const QString &number, const QString &part)
    {
        TKnotenDaten header;
        header.InitEmpty(database);
        header.SetKVari(number);
        header.SetFieldValue(RowTable, u"K_MATNR"_s, part);
        header.GetMaterial().LoadByKey(database, {part, {}});
        header.Insert(database, nullptr);
    }
    // The sequence number is the row number times 1000, so 00002 gets 2000 and there is room
    // between two rows. Without the last argument the row is a plain part; with it, the row opens
    // that assembly.
    void AddRow(const QString &assembly, const QString &number, const QString &part, const QString &opens = {})
    {
        database.InsertRecord(RowTable,
                              {{u"K_VARI"_s, assembly},
                               {u"K_LFDNR"_s, number},
                               {u"K_SEQNR"_s, QString::number(number.toInt() * 1000)},
                               {u"K_MATNR"_s, part},
                               {u"K_SACH"_s, opens}},
                              nullptr);
    }
    // Loads the list afresh, so the tests compare what is stored and not what an object holds in
    // memory. An assembly without rows gives an empty text.
    QString Parts(const QString &assembly)
    {
        TStueckliste list;
        list.Init(database, {assembly});
        QStringList parts;
        for (int i = 0; i < list.Count(); ++i)
            parts << list.GetEntry(i).GetMaterial().GetKey().number;
        return parts.join(u' ');
    }
};

struct Assemblies : testing::Test, AssemblyData {
};

// In files and on a server.
struct AssembliesOfTwo : testing::TestWithParam<QString>, AssemblyData {
    AssembliesOfTwo() : AssemblyData(GetParam()) {}

    // Both authors have to see the list before anybody saves. Without the call of Count the list
    // would be read later and could already hold the other's changes.
    void Show(TKatalogKnoten &node)
    {
        node.Load(database, {u"G"_s});
        node.GetPartsList().Count(); // reads it
    }
};
} // namespace

INSTANTIATE_TEST_SUITE_P(Authors, AssembliesOfTwo, testing::Values(u"H2Database"_s, u"MySQLNative"_s));

TEST_F(Assemblies, TakeTheirPlacesAlongWhenTheyAreRenamed)
{
    database.InsertRecord(u"IMAGES"_s, {{u"I_TIFFNAME"_s, u"G"_s}, {u"I_BLATT"_s, u"1"_s}}, nullptr);
    TKnotenDaten header;
    ASSERT_TRUE(header.LoadAssembly(database, {u"G"_s}));
    EXPECT_TRUE(header.IsConsistent());
    header.SetKVari(u"G2"_s);
    header.Update(database, nullptr);
    EXPECT_TRUE(database.RecordExists(RowTable, {u"K_VARI"_s, u"K_SACH"_s}, {u"M"_s, u"G2"_s}));
    EXPECT_FALSE(database.RecordExists(RowTable, {u"K_SACH"_s}, {u"G"_s}));
    EXPECT_TRUE(database.RecordExists(u"IMAGES"_s, {u"I_TIFFNAME"_s}, {u"G2"_s}));

    // M is taken, so the update fails and the header goes on with the unsaved number M while the
    // database still has it as G2.
    header.SetKVari(u"M"_s);
    EXPECT_THROW(header.Update(database, nullptr), CVException);
    // What was not saved belongs to somebody else.
    header.Delete(database);
    // Deleting works on G2, the number last saved. M loses the row that opened it and so has no
    // rows left, but keeps its own header.
    EXPECT_EQ(Parts(u"M"_s), QString());
    EXPECT_TRUE(database.RecordExists(RowTable, {u"K_VARI"_s, u"K_SACH"_s}, {u"M"_s, u"M"_s}));
    EXPECT_FALSE(database.RecordExists(u"IMAGES"_s, {u"I_TIFFNAME"_s}, {u"G2"_s}));
}

TEST_F(Assemblies, KeepTheirPartsListsInOrder)
{
    // Each pass ends with P1 P2 as it began, so the second database version starts from the same
    // list.
    for (const double version : {5.9, 4.5}) {
        config.SetDataBaseVersion(version);
        TStueckliste list;
        list.Init(database, {u"G"_s});
        // P1 P2 becomes P2 P1 here, and with P3 put at index 1 the list is P2 P3 P1.
        list.MoveEntry(1, 0);
        TStueckListenEntry &entry = list.InsertEntry(1);
        entry.SetFieldValue(RowTable, u"K_MATNR"_s, u"P3"_s);
        entry.SetFieldValue(RowTable, u"K_MENGE"_s, u"2,5"_s);
        EXPECT_EQ(entry.GetQuantity(), 2.5);
        list.Save(nullptr);
        EXPECT_FALSE(list.IsModified());
        EXPECT_TRUE(list.IsValid());
        EXPECT_EQ(Parts(u"G"_s), u"P2 P3 P1"_s) << version;

        list.RemoveEntry(1);
        list.MoveEntry(1, 0);
        list.Save(nullptr);
        EXPECT_EQ(Parts(u"G"_s), u"P1 P2"_s) << version;
        // Saving the list writes and deletes rows of G but must spare the header row, which lies
        // in the same table.
        EXPECT_TRUE(database.RecordExists(RowTable, {u"K_VARI"_s, u"K_SACH"_s}, {u"G"_s, u"G"_s}));
    }
}

TEST_F(Assemblies, PartsAreFoundAgainUnderTheNumbersThatOthersGiveThem)
{
    const auto rename = [&](const QString &from, const QString &to) {
        TMaterial part;
        part.LoadByKey(database, {from, {}});
        part.SetMaterialNumber(to);
        part.Update(database, nullptr);
    };
    const QString longNumber(24, u'Ä'); // takes several rows of the table
    TMaterial mine;
    mine.LoadByKey(database, {u"P1"_s, {}});
    rename(u"P1"_s, u"P8"_s);
    rename(u"P8"_s, longNumber);
    // mine still knows the part as P1 and has to follow two steps, from P1 to P8 and on to the
    // long number.
    mine.MergeOthersChanges(database);
    EXPECT_EQ(mine.GetKey(), VersionedKey{longNumber});

    // Going back to P8 closes a circle, since P8 was renamed to the long number before. The search
    // must come to an end, and as the part is then deleted it ends in an exception.
    rename(longNumber, u"P8"_s);
    TMaterial deleted;
    deleted.LoadByKey(database, {u"P8"_s, {}});
    deleted.Delete(database);
    EXPECT_THROW(mine.MergeOthersChanges(database), CVException);
}

TEST_F(Assemblies, PartsAreRenamedWhereverTheyAreUsed)
{
    // A row outside the assemblies that uses P1; it must be renamed along with the row of G.
    database.InsertRecord(u"S_ITEMS"_s, {{u"SI_ST_NR"_s, u"1"_s}, {u"SI_LFDNR"_s, u"1"_s}, {u"SI_MATNR"_s, u"P1"_s}},
                          nullptr);
    TMaterial part;
    ASSERT_TRUE(part.LoadByKey(database, {u"P1"_s, {}}));
    EXPECT_TRUE(part.IsReferenced(database));
    part.SetMaterialNumber(u"P9"_s);
    part.Update(database, nullptr);
    EXPECT_EQ(Parts(u"G"_s), u"P9 P2"_s);
    EXPECT_TRUE(database.RecordExists(u"S_ITEMS"_s, {u"SI_MATNR"_s}, {u"P9"_s}));
    EXPECT_FALSE(part.IsValidKeyValue(PartNumber, u"  "_s));
}

// On a server that takes "p1" for "P1".
TEST(AssembliesOnServers, KeepPricesAndDocumentsWhenOnlyCapitalsAreCorrected)
{
    AssemblyData data(u"MySQLNative"_s);
    TVakDbsExe &database = data.database;
    const struct {
        QString table;
        QString field;
    } places[] = {{PartTable, PartNumber}, {u"PREISE"_s, u"P_MATNR"_s}, {u"DOKULINK"_s, u"D_MATNR"_s}};
    TJDBCConnection session(u"jdbc:mariadb://127.0.0.1:%1/%2"_s.arg(MariaServer::Get().Port())
                                .arg(data.config.Read(Settings::mySqlDatabase)),
                            MariaServer::user, MariaServer::password);
    for (const auto &[table, field] : places) {
        // A collation ending in _ci compares without regard to case. The rename from P1 to p1 then
        // meets its own row as if the new number were taken.
        session.Execute(u"alter table %1 convert to character set utf8mb4 collate utf8mb4_general_ci"_s.arg(
            database.GetSqlTableName(table)));
        if (table != PartTable)
            database.InsertRecord(table, {{field, u"P1"_s}}, nullptr);
    }
    TMaterial part;
    ASSERT_TRUE(part.LoadByKey(database, {u"P1"_s, {}}));
    part.SetMaterialNumber(u"p1"_s);
    part.Update(database, nullptr);
    for (const auto &[table, field] : places) {
        TVakRecord row;
        // Asking for P1 also finds p1 under this collation, so the value found is compared as
        // well. A missing row would mean that the rename had removed it.
        EXPECT_TRUE(database.GetRecord(row, table, {field}, {u"P1"_s}));
        EXPECT_EQ(row.ValueOrEmpty(field), u"p1"_s) << qPrintable(table);
    }
}

TEST_F(Assemblies, AreSavedAsAWholeUnderANewKey)
{
    database.InsertRecord(u"POOLENTRY"_s, {{u"PE_IMAGES"_s, u"Z"_s}}, nullptr);
    TKatalogKnoten node;
    ASSERT_TRUE(node.Load(database, {u"G"_s}));
    TKnotenZeichnung &sheet = node.GetSheets().AddSheet();
    sheet.SetFieldValue(u"IMAGES"_s, u"I_IMAGES"_s, u"Z"_s);
    node.GetPartsList().RemoveEntry(0);
    node.Save(nullptr);
    EXPECT_EQ(Parts(u"G"_s), u"P2"_s);

    // The copy has to be independent: its list takes over the number H from its own header, and
    // the list of the original stays with G.
    TKatalogKnoten copy = node;
    copy.GetHeader().SetFieldValue(RowTable, u"K_VARI"_s, u"H"_s);
    EXPECT_EQ(copy.GetPartsList().GetAssembly(), (VersionedKey{u"H"_s}));
    EXPECT_EQ(node.GetPartsList().GetAssembly(), (VersionedKey{u"G"_s}));

    // Rename and Save move the assembly: rows and sheet go to G2, nothing stays under G, and the
    // row in M opens G2.
    node.Rename({u"G2"_s});
    node.Save(nullptr);
    EXPECT_EQ(Parts(u"G2"_s), u"P2"_s);
    EXPECT_EQ(Parts(u"G"_s), QString());
    EXPECT_TRUE(database.RecordExists(u"IMAGES"_s, {u"I_TIFFNAME"_s, u"I_IMAGES"_s}, {u"G2"_s, u"Z"_s}));
    TKatalogKnoten above;
    above.Load(database, {u"M"_s});
    ASSERT_EQ(above.GetChildNodes(true).size(), 1u);
    EXPECT_EQ(above.GetChildNodes(true)[0].GetKey(), (VersionedKey{u"G2"_s}));
}

TEST_F(Assemblies, DrawingsTakeTheirHotspotsAlong)
{
    // Replaces the reading of hotspots with three fixed texts. One is blank, and ImportFile leaves
    // two hotspots.
    GetDrawingServices().readHotspots = [](TVakDbs &, const QString &, T2DStringArray &links) {
        for (const QString &text : {u"10"_s, u" "_s, u"20"_s})
            links.AddRow({text});
        return true;
    };
    TPoolEntry entry;
    entry.InitEmpty(database);
    entry.SetFieldValue(u"POOLENTRY"_s, u"PE_IMAGES"_s, u"Z"_s);
    entry.GetDrawings().emplace_back().InitEmpty(database);
    entry.Insert(database, nullptr);
    TPoolZeichnung &drawing = entry.GetDrawings()[0];
    QStringList messages;
    EXPECT_FALSE(drawing.ImportFile(database, folder.Path(u"none.png"_s), messages));
    EXPECT_EQ(messages.size(), 1);
    ASSERT_TRUE(drawing.ImportFile(database, folder.Write(u"a.png"_s), messages));
    EXPECT_EQ(drawing.GetHotSpots().Count(), 2);

    // Renaming the entry and dropping a hotspot go into the same update, so the one row left has
    // to carry the new number Y.
    entry.SetFieldValue(u"POOLENTRY"_s, u"PE_IMAGES"_s, u"Y"_s);
    drawing.GetHotSpots().Remove(0);
    entry.Update(database, nullptr);
    TVakRecords rows;
    EXPECT_EQ(database.GetAllRecords(rows, u"LINKS"_s), 1);
    EXPECT_EQ(rows.GetRecord(0).Value(u"L_IMAGES"_s), u"Y"_s);

    // No new one is stored without text, but what a catalogue has stays.
    rows.GetRecord(0).SetValue(u"L_LFDNR"_s, u"00001"_s);
    rows.GetRecord(0).SetValue(u"L_TEXT"_s, {});
    database.InsertRecord(u"LINKS"_s, rows.GetRecord(0), nullptr);
    entry.LoadByKey(database, {u"Y"_s, {}});
    THotSpot hotspot;
    hotspot.InitEmpty(database);
    entry.GetDrawings()[0].GetHotSpots().Add(hotspot);
    messages.clear();
    // Drops the new blank hotspot and tells the user. The two stored rows remain, one with text
    // and one without.
    entry.GetDrawings()[0].GetHotSpots().RemoveBlank(messages);
    entry.Update(database, nullptr);
    EXPECT_EQ(messages, QStringList(u"Zeichnung \"Y\": Hotspots ohne Text wurden nicht gespeichert."_s));
    EXPECT_EQ(database.GetTableRecordCount(u"LINKS"_s), 2);
    entry.Delete(database);
    EXPECT_EQ(database.GetTableRecordCount(u"LINKS"_s), 0);
}

TEST_F(Assemblies, DrawingsKeepTheHotspotsOfTwoAuthors)
{
    const auto add = [&](TPoolEntry &entry, const QString &text) {
        THotSpot hotspot;
        hotspot.InitEmpty(database);
        hotspot.SetFieldValue(u"LINKS"_s, u"L_TEXT"_s, text);
        entry.GetDrawings()[0].GetHotSpots().Add(hotspot);
    };
    TPoolEntry entry, mine, others;
    entry.InitEmpty(database);
    entry.SetFieldValue(u"POOLENTRY"_s, u"PE_IMAGES"_s, u"Z"_s);
    entry.GetDrawings().emplace_back().InitEmpty(database);
    for (const QString &text : {u"10"_s, u"20"_s, u"30"_s})
        add(entry, text);
    entry.Insert(database, nullptr);
    // From 10 20 30, mine takes out 10 and adds 40, others takes out 20 and adds 50. Both removals
    // and both additions must survive, which leaves 30 40 50.
    for (TPoolEntry *copy : {&mine, &others}) {
        copy->LoadByKey(database, {u"Z"_s, {}});
        copy->GetDrawings()[0].GetHotSpots().Remove(copy == &mine ? 0 : 1);
        add(*copy, copy == &mine ? u"40"_s : u"50"_s);
    }
    others.Update(database, nullptr);
    mine.GetDrawings()[0].MergeOthersChanges(database);
    mine.Update(database, nullptr);
    TVakRecords rows;
    database.GetAllRecords(rows, u"LINKS"_s);
    rows.SortByFields({u"L_TEXT"_s});
    QStringList texts;
    for (const TVakRecord &row : rows)
        texts << row.Value(u"L_TEXT"_s);
    EXPECT_EQ(texts.join(u' '), u"30 40 50"_s);

    for (TPoolEntry *copy : {&mine, &others}) {
        copy->LoadByKey(database, {u"Z"_s, {}});
        THotSpot &hotspot = copy->GetDrawings()[0].GetHotSpots().GetHotSpot(0);
        hotspot.SetFieldValue(u"LINKS"_s, u"L_TEXT"_s, copy == &mine ? u"33"_s : u"34"_s);
    }
    // Loaded before others saves and without a change of its own. When its entry is renamed, the
    // hotspots get the new number, and the text 34 must not be overwritten with the 30 read here.
    TPoolEntry renamed;
    renamed.LoadByKey(database, {u"Z"_s, {}});
    EXPECT_EQ(renamed.GetDrawings()[0].GetHotSpots().Count(), 3);
    others.Update(database, nullptr);
    // Both changed the hotspot that was 30. The line names it by the former text and gives the
    // other's new one; no second hotspot comes of it.
    EXPECT_EQ(mine.GetDrawings()[0].MergeOthersChanges(database), QStringList(u"Hotspot \"30\": Text \"34\""_s));
    EXPECT_EQ(mine.GetDrawings()[0].GetHotSpots().Count(), 3);

    renamed.GetDrawings()[0].MergeOthersChanges(database);
    renamed.SetFieldValue(u"POOLENTRY"_s, u"PE_IMAGES"_s, u"Y"_s);
    renamed.Update(database, nullptr);
    EXPECT_TRUE(database.RecordExists(u"LINKS"_s, {u"L_IMAGES"_s, u"L_TEXT"_s}, {u"Y"_s, u"34"_s}));
}

TEST_F(Assemblies, AreNamedAnewWhereverTheCatalogueNamesThem)
{
    // field is the column to look at and renamed what it should hold afterwards. Whether a number
    // means an assembly or a part depends on the type beside it: the STRUKT row of type D keeps G,
    // the note of type S follows the assembly and the one of type M the part.
    const struct {
        QString table;
        TVakRecord row;
        QString field;
        QString renamed;
    } rows[] = {
        {u"STRUKT"_s, {{u"S_KNOTEN"_s, u"1"_s}, {u"S_TYP"_s, u"K"_s}, {u"S_KVARI"_s, u"G"_s}}, u"S_KVARI"_s, u"G2"_s},
        {u"STRUKT"_s, {{u"S_KNOTEN"_s, u"2"_s}, {u"S_TYP"_s, u"D"_s}, {u"S_KVARI"_s, u"G"_s}}, u"S_KVARI"_s, u"G"_s},
        {u"NOTIZ"_s, {{u"N_TYP"_s, u"S"_s}, {u"N_KVARI"_s, u"G"_s}}, u"N_KVARI"_s, u"G2"_s},
        {u"NOTIZ"_s, {{u"N_TYP"_s, u"M"_s}, {u"N_KVARI"_s, u"P1"_s}}, u"N_KVARI"_s, u"P9"_s},
        {u"PREISE"_s, {{u"P_MATNR"_s, u"P1"_s}, {u"P_WKZ"_s, u"EUR"_s}}, u"P_MATNR"_s, u"P9"_s},
        {u"HISTORY"_s, {{u"H_MATNR_A"_s, u"P0"_s}, {u"H_MATNR_N"_s, u"P1"_s}}, u"H_MATNR_N"_s, u"P9"_s},
    };
    for (const auto &row : rows)
        database.InsertRecord(row.table, row.row, nullptr);
    TKatalogKnoten node;
    node.Load(database, {u"G"_s});
    node.Rename({u"G2"_s});
    node.Save(nullptr);
    TMaterial part;
    part.LoadByKey(database, {u"P1"_s, {}});
    part.SetMaterialNumber(u"P9"_s);
    part.Update(database, nullptr);
    for (const auto &row : rows) {
        // Comparing the whole row shows that the other columns stay, such as P0 in H_MATNR_A.
        TVakRecord expected = row.row;
        expected.SetValue(row.field, row.renamed);
        EXPECT_TRUE(database.RecordExists(row.table, expected.Names(), expected.Values()))
            << qPrintable(row.table + u' ' + row.renamed);
    }
}

TEST_F(Assemblies, TakeTheirChapterAlongAlsoWhenCircuitDiagramsHaveTheNewNumber)
{
    for (const QString &machine : {u"M"_s, u"M2"_s})
        database.InsertRecord(u"ESTRUCT"_s, {{u"ES_KEY"_s, machine}, {u"ES_KEYDEST"_s, u"of "_s + machine}}, nullptr);
    database.InsertRecord(u"KAPITEL"_s, {{u"K_SPRACH"_s, u"DE"_s}, {u"K_KNOTEN"_s, u"M"_s}}, nullptr);
    // M2 has circuit diagrams already, so those of M stay where they are and the call returns
    // false. The chapter is moved by a call of its own and is not held back by that.
    EXPECT_FALSE(MoveMachineDocument(database, MachineDocument::Schematics, {u"M"_s}, {u"M2"_s}));
    EXPECT_TRUE(MoveMachineDocument(database, MachineDocument::Chapter, {u"M"_s}, {u"M2"_s}));
    EXPECT_TRUE(database.RecordExists(u"KAPITEL"_s, {u"K_KNOTEN"_s}, {u"M2"_s}));
    EXPECT_TRUE(database.RecordExists(u"ESTRUCT"_s, {u"ES_KEY"_s, u"ES_KEYDEST"_s}, {u"M"_s, u"of M"_s}));
}

TEST_F(Assemblies, TakePricesAndNotesOfTheirOwnAlongWhenTheyAreDeleted)
{
    // The same number may belong to a part and to an assembly, so the type decides: deleting part
    // P3 takes its note of type M, deleting assembly G its note of type S.
    const TVakRecord stay[] = {{{u"N_TYP"_s, u"D"_s}, {u"N_KVARI"_s, u"P3"_s}},
                               {{u"N_TYP"_s, u"S"_s}, {u"N_KVARI"_s, u"P3"_s}},
                               {{u"N_TYP"_s, u"M"_s}, {u"N_KVARI"_s, u"G"_s}}};
    const TVakRecord go[] = {{{u"N_TYP"_s, u"M"_s}, {u"N_KVARI"_s, u"P3"_s}},
                             {{u"N_TYP"_s, u"S"_s}, {u"N_KVARI"_s, u"G"_s}}};
    for (const TVakRecord &note : stay)
        database.InsertRecord(u"NOTIZ"_s, note, nullptr);
    for (const TVakRecord &note : go)
        database.InsertRecord(u"NOTIZ"_s, note, nullptr);
    for (const auto &[part, price] : {std::pair(u"P2"_s, u"2.00"_s), {u"P3"_s, u"3.00"_s}, {u"NEW"_s, u"4.00"_s}})
        database.InsertRecord(u"PREISE"_s, {{u"P_MATNR"_s, part}, {u"P_WKZ"_s, u"EUR"_s}, {u"P_PREIS"_s, price}},
                              nullptr);
    TMaterial part;
    part.LoadByKey(database, {u"P3"_s, {}});
    part.Delete(database);
    TKnotenDaten header;
    header.LoadAssembly(database, {u"G"_s});
    header.Delete(database);
    for (const TVakRecord &note : stay)
        EXPECT_TRUE(database.RecordExists(u"NOTIZ"_s, note.Names(), note.Values()));
    for (const TVakRecord &note : go)
        EXPECT_FALSE(database.RecordExists(u"NOTIZ"_s, note.Names(), note.Values()));

    part.LoadByKey(database, {u"P2"_s, {}});
    part.SetMaterialNumber(u"P3"_s);
    part.Update(database, nullptr);
    // P2 brings its 2.00 along. The 3.00 went when part P3 was deleted and must not turn up under
    // the reused number.
    EXPECT_TRUE(database.RecordExists(u"PREISE"_s, {u"P_MATNR"_s, u"P_PREIS"_s}, {u"P3"_s, u"2.00"_s}));
    EXPECT_EQ(database.GetTableRecordCount(u"PREISE"_s), 2) << "a price can be there before its part";
    // A price that the list has for the new number counts. The next part with the former number gets none.
    database.InsertRecord(u"PREISE"_s, {{u"P_MATNR"_s, u"P3"_s}, {u"P_WKZ"_s, u"USD"_s}, {u"P_PREIS"_s, u"5.00"_s}},
                          nullptr);
    part.SetMaterialNumber(u"NEW"_s);
    part.Update(database, nullptr);
    EXPECT_FALSE(database.RecordExists(u"PREISE"_s, {u"P_MATNR"_s}, {u"P3"_s}));
    // In EUR, NEW already has 4.00, so the part's 2.00 gives way; in USD it has nothing, so 5.00
    // moves along.
    for (const QString &price : {u"4.00"_s, u"5.00"_s})
        EXPECT_TRUE(database.RecordExists(u"PREISE"_s, {u"P_MATNR"_s, u"P_PREIS"_s}, {u"NEW"_s, price}));
}

TEST_F(Assemblies, KeepTheirWaysInUnderTheNumberOfADeletedOne)
{
    // A way in is a structure node that opens the assembly, together with a document link. D_NR
    // names the assembly it was made for, so the origin of a row can still be told after the
    // rename.
    const auto addWay = [&](const QString &node, const QString &assembly) {
        database.InsertRecord(u"STRUKT"_s, {{u"S_KNOTEN"_s, node}, {u"S_TYP"_s, u"K"_s}, {u"S_KVARI"_s, assembly}},
                              nullptr);
        database.InsertRecord(u"DOKULINK"_s,
                              {{u"D_KVARI"_s, assembly},
                               {u"D_SPRACH"_s, u"DE"_s},
                               {u"D_KNOTEN"_s, u"0"_s},
                               {u"D_LFDNR"_s, u"1"_s},
                               {u"D_NR"_s, u"of "_s + assembly}},
                              nullptr);
    };
    addWay(u"1"_s, u"M"_s);
    addWay(u"2"_s, u"G"_s);
    TKnotenDaten deleted;
    deleted.LoadAssembly(database, {u"M"_s});
    deleted.Delete(database);
    TKatalogKnoten node;
    node.Load(database, {u"G"_s});
    node.Rename({u"M"_s});
    node.Save(nullptr);
    // Both structure nodes remain and the second now leads to M. Of the document links only the
    // one that came from G is left, so the renamed assembly does not inherit what belonged to the
    // deleted M.
    EXPECT_EQ(database.GetTableRecordCount(u"STRUKT"_s), 2);
    EXPECT_TRUE(database.RecordExists(u"STRUKT"_s, {u"S_KNOTEN"_s, u"S_KVARI"_s}, {u"2"_s, u"M"_s}));
    EXPECT_EQ(database.GetTableRecordCount(u"DOKULINK"_s), 1);
    EXPECT_TRUE(database.RecordExists(u"DOKULINK"_s, {u"D_KVARI"_s, u"D_NR"_s}, {u"M"_s, u"of G"_s}));
}

TEST_F(Assemblies, NumberNewEntriesBehindAllOthers)
{
    AddRow(u"G"_s, u"00003"_s, u"P3"_s);
    TKatalogKnoten node;
    node.Load(database, {u"G"_s});
    // Leaves the numbers 00001 and 00003, so the next new row must come after 00003 and not be
    // counted from the two rows there.
    node.GetPartsList().RemoveEntry(1);
    node.Save(nullptr);
    node.Load(database, {u"G"_s});
    for (const QString &part : {u"P2"_s, u"P1"_s})
        node.GetPartsList().InsertEntry(0).SetFieldValue(RowTable, u"K_MATNR"_s, part);
    node.GetPartsList().RemoveEntry(3);
    node.Rename({u"G2"_s});
    node.Save(nullptr);
    EXPECT_EQ(Parts(u"G2"_s), u"P1 P2 P1"_s);

    // The last number of all: then those that are free.
    AddRow(u"M"_s, u"99999"_s, u"P1"_s);
    // The list now has GETRIEBE with 00001 and P1 with 99999, which leaves no number behind the
    // last one. The two new entries must still come out in front, where they were inserted.
    node.Load(database, {u"M"_s});
    for (const QString &part : {u"P3"_s, u"P2"_s})
        node.GetPartsList().InsertEntry(0).SetFieldValue(RowTable, u"K_MATNR"_s, part);
    node.Save(nullptr);
    EXPECT_EQ(Parts(u"M"_s), u"P2 P3 GETRIEBE P1"_s);
}

TEST_P(AssembliesOfTwo, TakeWhatBothHaveEntered)
{
    AddRow(u"G"_s, u"00003"_s, u"P3"_s);
    AddRow(u"G"_s, u"00004"_s, u"P3"_s);
    TKatalogKnoten mine, others;
    for (TKatalogKnoten *node : {&mine, &others})
        Show(*node);
    const auto set = [](TKatalogKnoten &node, int entry, const QString &field, const QString &value) {
        node.GetPartsList().GetEntry(entry).SetFieldValue(RowTable, field, value);
    };
    set(others, 0, u"K_MENGE"_s, u"3"_s);
    set(others, 2, u"K_POS"_s, u"old"_s);
    others.GetPartsList().RemoveEntry(3);
    // others goes from P1 P2 P3 over P1 MOTOR P2 P3 to P3 P1 MOTOR P2.
    others.GetPartsList().InsertEntry(1).SetFieldValue(RowTable, u"K_MATNR"_s, u"MOTOR"_s);
    others.GetPartsList().MoveEntry(3, 0); // P3 MOTOR's P1 ...
    others.GetHeader().SetFieldValue(PartTable, u"M_BESTNR"_s, u"1"_s);
    others.Save(nullptr);
    EXPECT_EQ(Parts(u"G"_s), u"P3 P1 MOTOR P2"_s);

    set(mine, 0, u"K_POS"_s, u"7"_s);
    // Both have removed the second P3, which is no clash.
    mine.GetPartsList().RemoveEntry(3);
    mine.GetPartsList().InsertEntry(2).SetFieldValue(RowTable, u"K_MATNR"_s, u"GETRIEBE"_s); // behind P2
    mine.GetHeader().SetFieldValue(PartTable, u"M_STATUS"_s, u"N"_s);
    mine.Rename({u"G2"_s});
    mine.Save(nullptr);
    // The order is that of others, since mine moved nothing. GETRIEBE has no place there and goes
    // behind P2, which it followed in mine.
    EXPECT_EQ(Parts(u"G2"_s), u"P3 P1 MOTOR P2 GETRIEBE"_s);
    EXPECT_EQ(Parts(u"G"_s), QString());
    // One row and one part now hold fields from both authors: K_POS 7 from mine with K_MENGE 3
    // from others, and M_STATUS from mine with M_BESTNR from others.
    EXPECT_TRUE(database.RecordExists(RowTable, {u"K_MATNR"_s, u"K_POS"_s, u"K_MENGE"_s}, {u"P1"_s, u"7"_s, u"3"_s}));
    EXPECT_TRUE(database.RecordExists(PartTable, {u"M_BESTNR"_s, u"M_STATUS"_s}, {u"1"_s, u"N"_s}));
}

TEST_P(AssembliesOfTwo, AskWhereBothHaveChangedTheSame)
{
    TKatalogKnoten mine, others;
    for (TKatalogKnoten *node : {&mine, &others})
        Show(*node);
    // Saves a copy, so that each attempt starts from the same unsaved changes in mine. Returned
    // are the lines of the refusal, or an empty list when the save went through.
    const auto save = [&](const QStringList &answered) {
        TKatalogKnoten copy = mine;
        try {
            copy.Save(nullptr, {answered});
            return QStringList();
        } catch (const EOthersChanges &e) {
            return e.Lines;
        }
    };
    others.GetPartsList().GetEntry(0).SetFieldValue(RowTable, u"K_MENGE"_s, u"2"_s);
    others.GetPartsList().GetEntry(1).SetFieldValue(RowTable, u"K_MENGE"_s, u"5"_s);
    others.GetHeader().SetFieldValue(PartTable, u"M_BESTNR"_s, u"8"_s);
    others.Save(nullptr);
    mine.GetPartsList().GetEntry(0).SetFieldValue(RowTable, u"K_MENGE"_s, u"4"_s);
    mine.GetPartsList().GetEntry(0).SetFieldValue(RowTable, u"K_POS"_s, u"7"_s);
    mine.GetPartsList().RemoveEntry(1);
    mine.GetHeader().SetFieldValue(PartTable, u"M_BESTNR"_s, u"9"_s);
    // Three clashes: the quantity of P1, the quantity of P2, which mine removes, and M_BESTNR in
    // the header. K_POS of P1 was changed by mine alone and needs no question.
    const QStringList lines = save({});
    EXPECT_EQ(lines.size(), 3) << qPrintable(lines.join(u'\n'));
    EXPECT_TRUE(lines.contains(u"P1: Menge \"2\""_s) && lines.contains(u"P2: Menge \"5\""_s));
    EXPECT_TRUE(database.RecordExists(RowTable, {u"K_MATNR"_s, u"K_POS"_s}, {u"P1"_s, QString()})) << "all or nothing";

    // While the user reads that, one more is saved.
    others.GetPartsList().RemoveEntry(0);
    others.Save(nullptr);
    // The lines answered so far do not speak of the removal of P1, so the save is refused again.
    // It goes through once the new lines are answered too.
    EXPECT_EQ(save(lines).size(), 3);
    EXPECT_TRUE(save(lines + save(lines)).isEmpty());
    // Answering without keepMine accepts what the others saved: P1 is gone, P2 stays although mine
    // removed it, and M_BESTNR is 8.
    EXPECT_EQ(Parts(u"G"_s), u"P2"_s);
    EXPECT_TRUE(database.RecordExists(PartTable, {u"M_BESTNR"_s}, {u"8"_s}));
}

TEST_P(AssembliesOfTwo, ChangePartsAlsoUnderTheNumberThatOthersHaveGiven)
{
    TMaterial mine, others;
    others.LoadByKey(database, {u"P1"_s, {}});
    others.SetTextValue(u"DE"_s, PartTable, u"M_TEXTNR"_s, u"Schraube"_s);
    others.Update(database, nullptr);
    const auto saveMine = [&](const QString &orderNumber) {
        mine.SetFieldValue(PartTable, u"M_BESTNR"_s, orderNumber);
        // Merging and writing belong in one transaction, so that nobody can save in between. When
        // the merge throws, Commit is not reached.
        DbTransaction transaction(database);
        mine.MergeOthersChanges(database);
        mine.Update(database, nullptr);
        transaction.Commit();
    };
    mine.LoadByKey(database, {u"P1"_s, {}});
    others.SetMaterialNumber(u"P9"_s);
    others.Update(database, nullptr);
    // mine still carries P1. The change has to land on the renamed record P9, and no record P1 may
    // come into being again.
    saveMine(u"7"_s);
    EXPECT_TRUE(database.RecordExists(PartTable, {PartNumber, u"M_BESTNR"_s}, {u"P9"_s, u"7"_s}));
    EXPECT_FALSE(database.RecordExists(PartTable, {PartNumber}, {u"P1"_s}));

    mine.LoadByKey(database, {u"P9"_s, {}});
    // A deleted part has no new number to follow, so the save has to throw instead of storing the
    // part again.
    others.Delete(database);
    EXPECT_THROW(saveMine(u"8"_s), CVException);
}

TEST_P(AssembliesOfTwo, PutTheirOwnInPlaceOfWhatOthersHaveSaved)
{
    const QString name = u"M_TEXTNR"_s;
    AddRow(u"G"_s, u"00003"_s, u"P3"_s);
    TKatalogKnoten mine, others;
    for (TKatalogKnoten *node : {&mine, &others}) {
        Show(*node);
        const QString value = node == &mine ? u"4"_s : u"3"_s;
        node->GetPartsList().GetEntry(0).SetFieldValue(RowTable, u"K_MENGE"_s, value);
        node->GetHeader().SetTextValue(u"DE"_s, PartTable, name, value);
    }
    others.GetPartsList().GetEntry(0).SetFieldValue(RowTable, u"K_POS"_s, u"8"_s);
    others.GetPartsList().GetEntry(1).SetFieldValue(RowTable, u"K_MENGE"_s, u"5"_s);
    others.GetPartsList().RemoveEntry(2);
    others.Save(nullptr);
    mine.GetPartsList().RemoveEntry(1);
    mine.GetPartsList().GetEntry(1).SetFieldValue(RowTable, u"K_MENGE"_s, u"7"_s); // P3
    QStringList lines;
    try {
        // A copy is saved, since mine is needed unchanged for the second attempt.
        TKatalogKnoten(mine).Save(nullptr);
    } catch (const EOthersChanges &e) {
        lines = e.Lines;
    }
    // One line each for the quantity of P1, the text of the header, P2, which others changed and
    // mine removed, and P3, where it is the other way round.
    EXPECT_EQ(lines.size(), 4) << qPrintable(lines.join(u'\n'));
    mine.Save(nullptr, {.lines = lines, .keepMine = true});
    EXPECT_EQ(Parts(u"G"_s), u"P1 P3"_s);
    // keepMine settles the clashes only: K_MENGE is 4 from mine, but K_POS 8 was changed by others
    // alone and stays.
    EXPECT_TRUE(database.RecordExists(RowTable, {u"K_MATNR"_s, u"K_POS"_s, u"K_MENGE"_s}, {u"P1"_s, u"8"_s, u"4"_s}));
    EXPECT_TRUE(database.RecordExists(RowTable, {u"K_MATNR"_s, u"K_MENGE"_s}, {u"P3"_s, u"7"_s}));
    TKatalogKnoten saved;
    saved.Load(database, {u"G"_s});
    EXPECT_EQ(saved.GetHeader().GetValue(PartTable, name, u"DE"_s), u"4"_s);
}

TEST_P(AssembliesOfTwo, SpareANewEntryWithTheNumberOfADeletedOne)
{
    TKatalogKnoten mine, others;
    Show(mine);
    Show(others);
    others.GetPartsList().RemoveEntry(1);
    others.Save(nullptr);
    Show(others);
    TStueckListenEntry &added = others.GetPartsList().InsertEntry(1);
    added.SetFieldValue(RowTable, u"K_MATNR"_s, u"P3"_s);
    added.SetFieldValue(RowTable, u"K_MENGE"_s, u"6"_s);
    others.Save(nullptr);
    // mine removes the P2 it loaded. The new P3 has taken the number that became free, so a
    // comparison of numbers alone would delete it.
    mine.GetPartsList().RemoveEntry(1);
    mine.Save(nullptr);
    EXPECT_EQ(Parts(u"G"_s), u"P1 P3"_s);
}

TEST_P(AssembliesOfTwo, MoveAndDeleteSheetsAtTheSameTime)
{
    constexpr int moved = -1;
    struct Case {
        int others, mine; // the first of two sheets that change places
        int removedByOthers = moved, removed = moved;
        // The sheets expected when the other's version is accepted and when keepMine is set. From
        // A B C, an exchange at 0 gives B A C, one at 1 gives A C B and removing 0 gives B C.
        const char *theirs, *kept;
    };
    const Case cases[] = {
        {.others = 0, .mine = 0, .theirs = "B A C", .kept = "B A C"}, // both wanted the same
        {.others = 0, .mine = 1, .theirs = "B A C", .kept = "A C B"},
        {.others = 0, .mine = 0, .removedByOthers = 0, .theirs = "B C", .kept = "B A C"},
        {.others = 0, .mine = 0, .removed = 0, .theirs = "B A C", .kept = "B C"},
    };
    for (const Case &test : cases) {
        for (const bool keepMine : {false, true}) {
            // Each run starts with sheets 1 to 3 holding A, B and C, whatever the run before has
            // left.
            database.DeleteRecordsWithTexts(u"IMAGES"_s, {u"I_TIFFNAME"_s}, {u"G"_s});
            for (int i = 0; i < 3; ++i)
                database.InsertRecord(u"IMAGES"_s,
                                      {{u"I_TIFFNAME"_s, u"G"_s},
                                       {u"I_BLATT"_s, QString::number(i + 1)},
                                       {u"I_IMAGES"_s, QString(QChar(u'A' + i))}},
                                      nullptr);
            TKatalogKnoten mine, others;
            const auto change = [&](TKatalogKnoten &node, int exchanged, int removed) {
                Show(node);
                if (removed == moved)
                    node.GetSheets().Exchange(exchanged, exchanged + 1);
                else
                    node.GetSheets().RemoveSheet(removed);
            };
            change(mine, test.mine, test.removed);
            change(others, test.others, test.removedByOthers);
            others.Save(nullptr);
            try {
                TKatalogKnoten(mine).Save(nullptr);
            } catch (const EOthersChanges &e) {
                // However many sheets have moved, the question is a single line. In the first case
                // both did the same, so there is nothing to choose.
                EXPECT_EQ(e.Lines.size(), 1);
                mine.Save(nullptr, {e.Lines, keepMine});
            }
            TKatalogKnoten saved;
            saved.Load(database, {u"G"_s});
            QStringList names;
            for (int i = 0; i < saved.GetSheets().Count(); ++i)
                names << saved.GetSheets().GetDrawing(i).GetImage().number;
            EXPECT_EQ(names.join(u' '), QLatin1String(keepMine ? test.kept : test.theirs));
        }
    }
}

TEST_P(AssembliesOfTwo, AddSheetsAtTheSameTime)
{
    database.InsertRecord(u"IMAGES"_s, {{u"I_TIFFNAME"_s, u"G"_s}, {u"I_BLATT"_s, u"1"_s}}, nullptr);
    TKatalogKnoten mine, others;
    for (TKatalogKnoten *node : {&mine, &others}) {
        Show(*node);
        // Both replace the only sheet with a new one. The two new sheets must both survive, the
        // one saved first in front, and the removal that both made must not be reported.
        node->GetSheets().AddSheet().SetImage({node == &mine ? u"MINE"_s : u"THEIRS"_s});
        node->GetSheets().RemoveSheet(0);
    }
    others.Save(nullptr);
    mine.Save(nullptr);
    TKnotenZeichnungen sheets;
    sheets.Init(database, {u"G"_s});
    ASSERT_EQ(sheets.Count(), 2);
    EXPECT_EQ(sheets.GetDrawing(0).GetImage().number, u"THEIRS"_s);
    EXPECT_EQ(sheets.GetDrawing(1).GetImage().number, u"MINE"_s);
}

TEST_P(AssembliesOfTwo, KeepTextsThatOthersHaveChanged)
{
    const QString name = u"M_TEXTNR"_s;
    TMaterial part;
    part.LoadByKey(database, {u"P1"_s, {}});
    part.SetTextValue(u"DE"_s, PartTable, name, u"Rad"_s);
    part.SetTextValue(u"EN"_s, PartTable, name, u"Wheel"_s);
    part.Update(database, nullptr);
    TMaterial mine, others;
    for (TMaterial *copy : {&mine, &others})
        copy->LoadByKey(database, {u"P1"_s, {}});
    // Reading the German text puts Rad into mine, which does not make it a change; saving must not
    // write it back over Vorderrad.
    EXPECT_EQ(mine.GetValue(PartTable, name, u"DE"_s), u"Rad"_s); // it is shown
    others.SetTextValue(u"DE"_s, PartTable, name, u"Vorderrad"_s);
    others.Update(database, nullptr);
    mine.SetTextValue(u"EN"_s, PartTable, name, u"Front wheel"_s);
    TMaterial second = mine;
    EXPECT_TRUE(mine.MergeOthersChanges(database).isEmpty());
    mine.Update(database, nullptr);
    part.LoadByKey(database, {u"P1"_s, {}});
    EXPECT_EQ(part.GetValue(PartTable, name, u"DE"_s), u"Vorderrad"_s);
    EXPECT_EQ(part.GetValue(PartTable, name, u"EN"_s), u"Front wheel"_s);

    // By now Front wheel is stored for EN and this copy, made before the merge, wants another
    // text. So this time there is one line, with the language and the stored text.
    second.SetTextValue(u"EN"_s, PartTable, name, u"Left wheel"_s);
    const QStringList lines = second.MergeOthersChanges(database);
    ASSERT_EQ(lines.size(), 1);
    EXPECT_TRUE(lines.first().endsWith("(EN) \"Front wheel\""_L1)) << qPrintable(lines.first());
}

TEST_P(AssembliesOfTwo, FollowAPartThatIsRenamedMeanwhile)
{
    TKatalogKnoten mine;
    Show(mine);
    mine.GetPartsList().GetEntry(0).SetFieldValue(RowTable, u"K_MENGE"_s, u"4"_s);
    mine.GetHeader().SetFieldValue(PartTable, u"M_BESTNR"_s, u"9"_s);
    for (const QString &number : {u"P1"_s, u"GETRIEBE"_s}) {
        TMaterial part;
        part.LoadByKey(database, {number, {}});
        part.SetMaterialNumber(number + u'X');
        part.Update(database, nullptr);
    }
    int refused = -1;
    // P1 no longer exists under this number, but the check must see where it went and not throw.
    mine.CheckEntries(refused);
    mine.Save(nullptr);
    EXPECT_TRUE(database.RecordExists(RowTable, {u"K_MATNR"_s, u"K_MENGE"_s}, {u"P1X"_s, u"4"_s}));
    EXPECT_TRUE(database.RecordExists(PartTable, {PartNumber, u"M_BESTNR"_s}, {u"GETRIEBEX"_s, u"9"_s}));
    // Still the five parts from the start: saving must not create P1 or GETRIEBE a second time.
    EXPECT_EQ(database.GetTableRecordCount(PartTable), 5);
}

TEST_F(Assemblies, TakeOnlyPartsAndAssembliesThatThereAre)
{
    const struct {
        QString field;
        QString value;
        // An empty text means that the entry is accepted. The last row fails because M already
        // opens G, so putting M into G would close a circle.
        const char *error;
    } cases[] = {{u"K_MATNR"_s, u"P2"_s, ""},
                 {u"K_MATNR"_s, u"P7"_s, "Das Material \"P7\" gibt es nicht."},
                 {u"K_SACH"_s, u"X"_s, "Die Baugruppe \"X\" gibt es nicht."},
                 {u"K_SACH"_s, u"G"_s, "Die Baugruppe \"G\" kann nicht in sich selbst liegen."},
                 {u"K_SACH"_s, u"M"_s, "Die Baugruppe \"M\" kann nicht in sich selbst liegen."}};
    for (const auto &[field, value, error] : cases) {
        TKatalogKnoten node;
        node.Load(database, {u"G"_s});
        node.GetPartsList().InsertEntry(0).SetFieldValue(RowTable, field, value);
        QString message;
        int refused = -1;
        try {
            node.CheckEntries(refused);
        } catch (const CVException &e) {
            message = e.Message();
        }
        EXPECT_EQ(message, QString::fromUtf8(error));
        // The index of the refused entry comes back in this argument; the new entry is at 0, and
        // -1 is left when all are accepted.
        EXPECT_EQ(refused, message.isEmpty() ? -1 : 0);
    }
}
