/*
 * Builds the customer structure from the sample catalogue and compares what then stands in the
 * structure table. The fixture runs a creator made by a factory, collects its messages in a report
 * and prints the table as indented lines. Two tests work on bare node trees, where running numbers
 * and node keys are assigned before anything is stored. The others change the catalogue or the
 * configuration first, build, and then check rows, texts and messages, also for runs that fail,
 * are cancelled or are repeated on an existing structure.
 */
#include "catalog/customer_structure.h"

#include "support/catalogue/test_catalogue.h"
#include "support/test_report.h"

#include "db/field_types.h"

namespace
{
struct Structure : testing::Test, SampleCatalogue {
    // The database and the configuration belong to a base class, so they exist before this runs.
    Structure() { vis.Init(&config, &database); }

    // Makes a new creator for each run, which is gone when the run ends. What lasts between two
    // builds is the database, the configuration and the collected messages.
    bool Build(StructurCreatorFactory create, const StructureOptions &options)
    {
        return create(database, vis, report)->Execute(BrannokStructureKey, options);
    }
    // What stands in the table, in the order in which people see it.
    QStringList Rows(const QString &node = u"0"_s, const QString &indent = {})
    {
        TVakRecords rows;
        // The empty S_VER limits the result to nodes without a version.
        database.GetRecords(rows, StructureTable, {u"S_KNOTEN"_s, u"S_VER"_s}, {node, QString()});
        rows.SortByFieldKinds({u"S_LFDNR"_s}, {feAutomatic});
        QStringList lines;
        for (const TVakRecord &row : rows) {
            const QString opens = row.Value(u"S_VKNOTEN"_s);
            // A row that opens a node shows the key of that node, and a leaf shows the assembly or
            // document it leads to. Both share one place in the line, as in "B,HL.20" and
            // "K,HL.20".
            const QStringList parts = {
                row.Value(u"S_TYP"_s), opens + row.Value(u"S_KVARI"_s), row.Value(u"S_WERK"_s),
                database.GetLanguageText(u"STRUKT.S_TEXT"_s, u"EN"_s, row.Value(u"S_TEXT"_s), false)};
            lines << indent + parts.join(u',');
            // Goes one level deeper with one more blank of indent. The recursion ends at rows
            // without S_VKNOTEN, so no node in the table may lead back to one above it.
            if (!opens.isEmpty())
                lines += Rows(opens, indent + u' ');
        }
        return lines;
    }

    TVisObject vis;
    TestReport report;
};

std::unique_ptr<TVakStructurCreator> CreatePlain(TVakDbs &database, TVisObject &vis, RunReport &report)
{
    return std::make_unique<TVakStructurCreator>(database, vis, report);
}

// Options not named here keep their defaults; tests that need another value copy this and change
// it.
const StructureOptions everything = {.createWithDocuRoot = true,
                                     .createWithEDocuRoot = true,
                                     .documents = StructureLink::SameNumber,
                                     .diagrams = StructureLink::SameNumber};
} // namespace

// Running numbers have to rise in the order of the siblings and stay within the length. With
// length 5, "Getriebe" is cut to "Get", which leaves two bytes for a suffix such as " a" when the
// next sibling would get the same number. Digits are compared by value, so "10" may follow "2".
TEST(StructureKeys, NumbersRiseAndFit)
{
    struct {
        QStringList sortTexts;
        int length;
        QStringList numbers;
    } const cases[] = {
        {{u""_s, u""_s, u""_s, u""_s}, 5, {u""_s, u" a"_s, u" b"_s, u" c"_s}},
        {{u"1"_s, u"2"_s, u"10"_s}, 5, {u"1"_s, u"2"_s, u"10"_s}},
        {{u"7"_s, u"7"_s, u"7"_s, u"8"_s}, 5, {u"7"_s, u"7 a"_s, u"7 b"_s, u"8"_s}},
        {{u"Getriebe"_s, u"Getriebe2"_s, u"Motor"_s}, 5, {u"Get"_s, u"Get a"_s, u"Mot"_s}},
        {{u"äöü"_s, u"äöü"_s}, 5, {u"ä"_s, u"ä a"_s}}, // in bytes
        {{u"z"_s, u"a"_s}, 5, {u"z"_s, u"z a"_s}},     // out of order
    };
    for (const auto &[sortTexts, length, numbers] : cases) {
        TStructurCreatorNodeObject root;
        for (const QString &text : sortTexts)
            root.AddChild().sortText = text;
        // False means that all numbers fit.
        EXPECT_FALSE(AssignRunningNumbers(root.children, u"N"_s, length));
        QStringList found;
        for (const auto &child : root.children)
            found << child->number;
        EXPECT_EQ(found, numbers);
    }
    TStructurCreatorNodeObject root;
    for (int i = 0; i < 30; ++i)
        root.AddChild();
    // Thirty children without a text need 29 suffixes, but there are 26 single letters. Two
    // letters and the blank take three bytes, one more than allowed.
    EXPECT_TRUE(AssignRunningNumbers(root.children, u"N"_s, 2)); // no room for two letters
}

// Keys are at most six characters long and must not repeat among the siblings. "ABCDEFGH" is cut
// to "ABCDEF", so the real "ABCDEF" has to become "1_ABCD". DOKU gets a prefix although no sibling
// has that key. Nodes without a module get IMP and a number, and the last one skips IMP4 because a
// module already has that name.
TEST(StructureKeys, EveryNodeHasItsOwn)
{
    TStructurCreatorNodeObject root;
    root.opens = u"ALL"_s;
    const QList<VersionedKey> modules = {{u"HL.20"_s},    {u"HL.20"_s},  {u"HL.20"_s, u"2"_s}, {},          {},
                                         {u"ABCDEFGH"_s}, {u"ABCDEF"_s}, {u"DOKU"_s},          {u"IMP4"_s}, {}};
    for (const VersionedKey &module : modules) {
        TStructurCreatorNodeObject &item = root.AddChild();
        item.module = module;
        item.AddChild();
    }
    // This child has no children of its own, so it opens nothing and its key is emptied.
    root.AddChild().opens = u"unused"_s;
    // A child of type K that starts at KM.10 gives its parent the key KM.10 in place of HL.20, and
    // makes the parent a node of type B.
    root.children.front()->children.front()->start = {u"KM.10"_s};
    root.children.front()->children.front()->type = u"K"_s;
    AssignNodeKeys(root.children, 6);
    QStringList keys;
    for (const auto &child : root.children)
        keys << child->opens;
    EXPECT_EQ(keys, (QStringList{u"KM.10"_s, u"HL.20"_s, u"HL.20|"_s, u"IMP2"_s, u"IMP3"_s, u"ABCDEF"_s, u"1_ABCD"_s,
                                 u"1_DOKU"_s, u"IMP4"_s, u"IMP5"_s, QString()}));
    EXPECT_EQ(root.children.front()->type, u"B"_s);
}

// Updates would give the names of others to media that have only some of them.
TEST_F(Structure, MachinesKeepTheNumbersOfTheirNames)
{
    // Builds again and returns the text number that the node of KM.10 then has.
    const auto findNumber = [&] {
        EXPECT_TRUE(Build(CreateBrannokStructurCreator, {}));
        TVakRecord row;
        database.GetRecord(row, StructureTable, {u"S_VKNOTEN"_s}, {u"KM.10"_s});
        return row.ValueOrEmpty(u"S_TEXT"_s);
    };
    const QString number = findNumber();
    // Takes HL.20 out of LT, so that the second build has one machine fewer. If numbers were
    // simply counted through, that of KM.10 could move.
    database.DeleteRecords(RowTable, {u"K_VARI"_s, u"K_SACH"_s}, {u"LT"_s, u"HL.20"_s});
    EXPECT_EQ(findNumber(), number);
}

TEST_F(Structure, LeadsToMachinesWithTheirPlants)
{
    // The plant of a machine stands in the row that leads to it, or else in the one below the root on the way there.
    database.UpdateRecord(RowTable, {u"K_SACH"_s, u"K_VARI"_s}, {u"HL.25"_s, u"LT"_s}, {{u"K_WERK"_s, u"02"_s}},
                          nullptr);
    // RL.40 loses its own plant and is expected to show 01, the plant of LT above it.
    database.UpdateRecord(RowTable, {u"K_SACH"_s, u"K_VARI"_s}, {u"RL.40"_s, u"LT"_s}, {{u"K_WERK"_s, QString()}},
                          nullptr);
    // Neither KT nor KM.10 has a plant after these two changes. Both are then expected with KT,
    // the key of the assembly below the root.
    database.UpdateRecord(RowTable, {u"K_SACH"_s}, {u"KT"_s}, {{u"K_WERK"_s, QString()}}, nullptr);
    database.UpdateRecord(RowTable, {u"K_SACH"_s, u"K_VARI"_s}, {u"KM.10"_s, u"KT"_s}, {{u"K_WERK"_s, QString()}},
                          nullptr);
    // A diagram with a version has the usual name, unless its number is a kind of documents.
    database.UpdateRecord(u"ESTRUCT"_s, {u"ES_KEY"_s}, {u"RL.40"_s}, {{u"ES_KEYDESTVER"_s, u"A"_s}}, nullptr);
    ASSERT_TRUE(Build(CreateBrannokStructurCreator, everything));
    EXPECT_EQ(report.messages.last(), u"Die Struktur wurde mit 0 Warnungen/Fehlern erzeugt"_s);
    // Rows of type K repeat the plant of their machine, while those of type D and E have none.
    // HL.20 has no diagram and therefore no E row.
    EXPECT_EQ(Rows(), (QStringList{u"S,ALL,,ALL"_s,
                                   u" S,LT,01,Agricultural machines"_s,
                                   u"  B,HL.20,01,Yard loader HL 20"_s,
                                   u"   K,HL.20,01,&Parts catalogue"_s,
                                   u"   D,HL.20,,&Documentation"_s,
                                   u"  B,HL.25,02,Yard loader HL 25"_s,
                                   u"   K,HL.25,02,&Parts catalogue"_s,
                                   u"   E,STROM,,&Circuit diagram"_s,
                                   u"   D,HL.25,,&Documentation"_s,
                                   u"  B,RL.40,01,Wheel loader RL 40"_s,
                                   u"   K,RL.40,01,&Parts catalogue"_s,
                                   u"   E,STROM,,&Circuit diagram"_s,
                                   u"   D,RL.40,,&Documentation"_s,
                                   u" S,KT,KT,Municipal machines"_s,
                                   u"  B,KM.10,KT,Sweeper KM 10"_s,
                                   u"   K,KM.10,KT,&Parts catalogue"_s,
                                   u"   D,KM.10,,&Documentation"_s,
                                   u"B,Stuel,,Gesamter Katalog"_s,
                                   u" K,0,,&Parts catalogue"_s,
                                   u" E,HL.25,,&Circuit diagram"_s,
                                   u" E,RL.40,,&Circuit diagram"_s,
                                   u" D,0,,&Documentation"_s,
                                   u"B,EDOKU,,Schaltplan"_s,
                                   u" E,0,,&Circuit diagram"_s,
                                   u"B,DOKU,,Dokumentation"_s,
                                   u" D,0,,&Documentation"_s}));

    ASSERT_TRUE(Build(CreateBrannokStructurCreator, {.startModule = {u"LT"_s}}));
    EXPECT_TRUE(Rows().contains(u" K,LT,,&Parts catalogue"_s)); // all of it comes from no single plant
}

TEST_F(Structure, HoldsEveryAssemblyUnlessTheCatalogueSaysMore)
{
    // The kind of assembly and the mapping of K_WERK to S_WERK come from the configuration here,
    // because the plain creator is used.
    config.WriteStringList(BrannokStructureKey + u"\\EngineListTyps"_s, {u"BAUGRUPPE"_s});
    config.WriteString(BrannokStructureKey + u"\\DBFieldMapping\\Elem0\\OrgDBField"_s, u"K_WERK"_s);
    config.WriteString(BrannokStructureKey + u"\\DBFieldMapping\\Elem0\\DestDBField"_s, u"S_WERK"_s);
    // One version lies above the limits that are checked and one below. The same database is built
    // twice, with another name for the parts catalogue each time.
    for (const auto &[version, text] : {std::pair{5.9, u"&Parts catalogue"_s}, {4.7, u"Teile"_s}}) {
        config.SetDataBaseVersion(version);
        TVakMultiSprache texts;
        texts.SetText(u"EN"_s, text);
        config.WriteMultiSprache(u"VIEWER\\Optic\\Texte\\Teilekatalog"_s, texts);
        ASSERT_TRUE(Build(CreatePlain, {.startModule = {u"KT"_s},
                                        .createWithRoot = false,
                                        .createWithEDocuRoot = version > 5,
                                        .diagrams = StructureLink::Root}));
        const QStringList rows = Rows();
        // The mapping fills the plant of the machine from its row; the K row below it stays
        // without one.
        EXPECT_EQ(rows.value(1), u" B,KM.10,02,Sweeper KM 10"_s) << version;
        EXPECT_EQ(rows.value(2), u"  K,KM.10,,"_s + text) << version;
        // The diagram root is asked for with 5.9 but not with 4.7, so its row is missing in the
        // second round.
        EXPECT_EQ(rows.filter(u"E,0"_s).isEmpty(), version < 4.8);
        EXPECT_EQ(rows.filter(u"  K,"_s).size(), 6) << version;
    }
}

// The texts of the kinds of documents are only there from 5.4 on.
TEST_F(Structure, NamesDiagramsThatAreAKindOfDocuments)
{
    // Turns the diagram of RL.40 into one whose number, ANL, is also a kind of documents.
    database.UpdateRecord(u"ESTRUCT"_s, {u"ES_KEY"_s}, {u"RL.40"_s},
                          {{u"ES_KEYDEST"_s, u"ANL"_s}, {u"ES_KEYDESTVER"_s, u"A"_s}}, nullptr);
    for (const auto &[version, text] : {std::pair{5.9, u"Manuals"_s}, {5.3, u"&Schaltplan"_s}}) {
        config.SetDataBaseVersion(version);
        ASSERT_TRUE(Build(CreateBrannokStructurCreator, everything));
        // With 5.9 the row is called after that kind, and with 5.3 it falls back to the plain word
        // for a diagram.
        EXPECT_EQ(Rows().filter(u"E,ANL"_s), QStringList(u"   E,ANL,,"_s + text)) << version;
    }
}

// A run that throws or is cancelled must leave both the structure and the text table as they were.
// An error leaves Execute as an exception, whereas a cancelled run returns false.
TEST_F(Structure, StaysWholeWhenTheRunEndsEarly)
{
    struct Failing : TVakStructurCreator {
        using TVakStructurCreator::TVakStructurCreator;
        // Throws from the hook for the written structure, so that there are changes to take back.
        void StructureWritten() override { throw CVException(u"full"_s); }
    };
    const QStringList before = Rows();
    const int texts = database.GetTableRecordCount(TextTable);
    // Both ways of writing are tried, with the old rows deleted first and with the old rows
    // compared.
    for (const bool deleteOld : {true, false}) {
        EXPECT_THROW(
            Build(
                [](TVakDbs &database, TVisObject &vis, RunReport &report) -> std::unique_ptr<TVakStructurCreator> {
                    return std::make_unique<Failing>(database, vis, report);
                },
                {.deleteOld = deleteOld}),
            CVException);
        EXPECT_TRUE(report.messages.last().startsWith("[E] "_L1) && report.messages.last().endsWith(": full"_L1));
        EXPECT_EQ(Rows(), before);
    }
    EXPECT_THROW(Build(CreatePlain, {.startModule = {u"missing"_s}}), CVException);
    // Cancels as soon as the report shows this step, so the run stops at a known place.
    report.onShow = [this] {
        if (report.text == "Struktur wird in Datenbank eingelesen"_L1)
            report.Cancel();
    };
    EXPECT_FALSE(Build(CreatePlain, {}));
    EXPECT_EQ(report.messages.last(), u"[W] Die Erstellung der Stuktur wurde abgebrochen"_s);
    EXPECT_EQ(Rows(), before);
    // Counting the texts shows that none were left behind by the runs that ended early.
    EXPECT_EQ(database.GetTableRecordCount(TextTable), texts);
}

// "ZR10" and a number are typed to open ZR.10.
TEST_F(Structure, NamesMachinesThatNoSerialNumberOpens)
{
    for (const QString &machine : {u"ZR10"_s, u"ZR.10"_s}) {
        // The row opens the machine itself, and its level is that of HL.20, so that the new
        // assembly ranks as a machine.
        database.InsertRecord(RowTable,
                              {{u"K_VARI"_s, machine},
                               {u"K_LFDNR"_s, u"00000"_s},
                               {u"K_SACH"_s, machine},
                               {u"K_EBENE"_s, database.GetBaugruppenEbene({u"HL.20"_s})}},
                              nullptr);
    }
    ASSERT_TRUE(Build(CreateBrannokStructurCreator, everything));
    // The two names fail for different reasons: ZR10 lacks the point, and ZR.10 has the right form
    // but is not reached from the root of the catalogue.
    EXPECT_EQ(report.messages.filter(u"Keine Seriennummer"_s),
              QStringList(u"Keine Seriennummer öffnet diese Maschinen: ZR10 (die Nummer hat nicht die Form \"AB.10\"); "
                          "ZR.10 (nicht unter \"Gesamter Katalog\")"_s));
    // The message about serial numbers does not count as a warning.
    EXPECT_EQ(report.messages.last(), u"Die Struktur wurde mit 0 Warnungen/Fehlern erzeugt"_s);
}

TEST_F(Structure, KeepsRowsThatStayTheSame)
{
    ASSERT_TRUE(Build(CreateBrannokStructurCreator, everything));
    const QStringList before = Rows();
    const int texts = database.GetTableRecordCount(TextTable);
    const QStringList key = {u"S_VKNOTEN"_s};
    // A mark in a field that the build leaves alone. It survives if the row is kept and would be
    // lost if the row were deleted and written anew.
    database.UpdateRecord(StructureTable, key, {u"KM.10"_s}, {{u"S_SEQNR"_s, u"7"_s}}, nullptr);
    // A wrong plant, which the build has to correct, since the rows must equal those from before.
    database.UpdateRecord(StructureTable, key, {u"HL.20"_s}, {{u"S_WERK"_s, u"09"_s}}, nullptr);
    // Belongs to nothing in the catalogue and is the one row that the build deletes.
    database.InsertRecord(StructureTable, {{u"S_KNOTEN"_s, u"KT"_s}, {u"S_LFDNR"_s, u"old"_s}}, nullptr);
    StructureOptions options = everything;
    options.deleteOld = false;
    ASSERT_TRUE(Build(CreateBrannokStructurCreator, options));
    EXPECT_EQ(Rows(), before);
    EXPECT_EQ(database.GetTableRecordCount(TextTable), texts);
    TVakRecord row;
    database.GetRecord(row, StructureTable, key, {u"KM.10"_s});
    EXPECT_EQ(row.Value(u"S_SEQNR"_s), u"7"_s);
    EXPECT_TRUE(report.messages.contains(u"1 Datensätze wurden gelöscht"_s));
}

// KT holds KM.10, which now holds KT again, and KB-100 holds KM.10. The walk has to stop at both
// places and still finish, with one warning for each assembly that is met inside itself.
TEST_F(Structure, LeavesOutAssembliesThatLieInThemselves)
{
    config.WriteStringList(BrannokStructureKey + u"\\EngineListTyps"_s, {u"none"_s});
    for (const auto &[module, inner] : {std::pair{u"KB-100"_s, u"KM.10"_s}, {u"KM.10"_s, u"KT"_s}}) {
        database.InsertRecord(RowTable, {{u"K_VARI"_s, module}, {u"K_LFDNR"_s, u"99"_s}, {u"K_SACH"_s, inner}},
                              nullptr);
    }
    ASSERT_TRUE(Build(CreatePlain, {.startModule = {u"KT"_s}, .createWithRoot = false}));
    EXPECT_EQ(report.messages.filter(u"[W] "_s),
              (QStringList{u"[W] Rekursion entdeckt! (KT)"_s, u"[W] Rekursion entdeckt! (KM.10)"_s}));
    EXPECT_EQ(report.messages.last(), u"Die Struktur wurde mit 2 Warnungen/Fehlern erzeugt"_s);
}
