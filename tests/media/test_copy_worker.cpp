/*
 * Tests the worker that copies a chosen part of a catalogue into another database. A test
 * typically picks nodes, assemblies, chapters or diagrams in a CopySelection, calls Execute and
 * compares the target with the source through ReadTable or ReadKeys. With a reference the run is
 * an update: only differences from the reference reach the target, and NotedUpdate writes them
 * down as text in place of storing them. Warnings in the report begin with [W], and its last
 * message counts what was copied.
 */
#include "media/copy/customer_worker.h"

#include "base/number_date_text.h"
#include "catalog/module_hierarchy.h"
#include "copy_target.h"
#include "db/plugin_hooks.h"
#include "db/renames.h"
#include "read_table.h"
#include "search/fulltext_index.h"
#include "support/test_report.h"

static QStringList Sorted(QStringList list)
{
    list.sort();
    return list;
}

// With an entry in the documentation that shows it.
static void AddDocument(TVakDbsBase &database, const QString &key, const QString &file)
{
    // key is the number of the document and also the position of its entry, which hangs on the
    // root node 0. A selection of the chapters at the root therefore finds it.
    database.InsertRecord(u"DOKU"_s,
                          {{u"D_SPRACH"_s, u"DE"_s}, {u"D_NR"_s, key}, {u"D_VER"_s, {}}, {u"D_FILE"_s, file}}, nullptr);
    database.InsertRecord(u"KAPITEL"_s,
                          {{u"K_SPRACH"_s, u"DE"_s},
                           {u"K_KNOTEN"_s, u"0"_s},
                           {u"K_KNVER"_s, {}},
                           {u"K_LFDNR"_s, key},
                           {u"K_DSPRACH"_s, u"DE"_s},
                           {u"K_NR"_s, key},
                           {u"K_NRVER"_s, {}}},
                          nullptr);
}

TEST(CopyWorker, TablesForTheWholeCatalogueComeWithTheirTextsAndPictures)
{
    SampleCatalogue source;
    CopyTarget copy(source);
    TestReport report;
    // The selection is empty, so just the tables that belong to the catalogue as a whole may
    // arrive, with their texts.
    ASSERT_TRUE(TVakCopyDBWorker({source.database, copy.target}, {}, report).Execute());

    const QStringList whole = {u"ENUM"_s, u"ENUMLINK"_s, u"ICONS"_s};
    const QStringList allTexts = ReadTable(source.database, TextTable);
    QStringList texts;
    int rows = 0;
    for (const TVakDataBaseTable &table : *source.config.GetDataBaseDescription()) {
        if (table.name == TextTable)
            continue;
        const bool isCopied = table.IsUserTable() ? table.userOptions.AllwaysCopy : whole.contains(table.name);
        const QStringList expected = isCopied ? ReadTable(source.database, table.name) : QStringList();
        EXPECT_EQ(ReadTable(copy.Open(), table.name), expected) << table.name.toStdString();
        rows += int(expected.size());
        // Texts name their field as TABLE.FIELD, such as ENUM.E_TEXT. The dot keeps those of
        // ENUMLINK from counting as texts of ENUM.
        if (isCopied)
            texts += allTexts.filter(u"S_FELD = "_s + table.name + u'.');
    }
    EXPECT_GT(rows, 50);
    EXPECT_GT(texts.size(), 50);
    // They were gathered table by table, an order that the copy needn't have.
    texts.sort();
    EXPECT_EQ(Sorted(ReadTable(copy.Open(), TextTable)), texts);
    EXPECT_EQ(report.messages.constLast(),
              u"%1 Datensätze, 0 Zeichnung(en), 0 Dokument(e) wurden übernommen"_s.arg(rows));
}

TEST(CopyWorker, AnUpdateHoldsOnlyWhatHasChanged)
{
    SampleCatalogue source;
    SampleCatalogue reference;
    NotedUpdate update(source);
    CopySelection selection;
    selection.nodes << VersionedKey{u"0"_s};
    const auto run = [&] {
        TestReport report;
        // The rows would otherwise pile up over the runs. Close sorts them, so the order of
        // writing doesn't matter to the comparison.
        update.rows.clear();
        EXPECT_TRUE(TVakCopyDBWorker({.source = source.database, .target = update, .reference = &reference.database},
                                     selection, report)
                        .Execute());
        return update.rows;
    };
    EXPECT_EQ(run(), QStringList());

    TVakDbs &database = source.database;
    const QStringList rowKey = {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s};
    TVakRecords hotspots;
    database.GetAllRecords(hotspots, u"LINKS"_s);
    const TVakRecord hotspot = hotspots.GetRecord(0);
    const QStringList linkKey = source.config.GetDataBaseDescription()->GetPrimaryKeyFields(u"LINKS"_s);
    const auto icon = [](const QString &name) { return TVakRecord{{u"I_ICON"_s, name}}; };
    TFastMemoryStream picture;
    picture.write("another picture");
    // The values of HL stay as they are and only its picture differs, which must be enough to send
    // the row.
    database.WriteBlobFromStream(u"ICONS"_s, {u"I_ICON"_s}, {u"HL"_s}, u"I_DATA"_s, picture, nullptr);
    database.UpdateRecord(u"ICONS"_s, {u"I_ICON"_s}, {u"RL"_s}, icon(u"RL"_s), nullptr); // only its time stamp
    database.DeleteRecords(u"ICONS"_s, {u"I_ICON"_s}, {u"KM"_s});
    database.DeleteRecords(u"LINKS"_s, linkKey, hotspot.GetValueList(linkKey));
    database.UpdateRecord(RowTable, rowKey, {u"HY-131"_s, {}, u"00002"_s}, {{u"K_MENGE"_s, u"99"_s}}, nullptr);
    database.InsertRecord(u"ICONS"_s, icon(u"NEW"_s), nullptr);

    TVakRecord plant;
    database.GetRecord(plant, EnumTable, {u"E_NAME"_s, u"E_TOKEN"_s}, {u"Werk"_s, u"01"_s});
    // Field and text number are the first two parts of a text's key; the language, added below, is
    // the third.
    const QStringList text = {u"ENUM.E_TEXT"_s, plant.Value(u"E_TEXT"_s)};
    const QStringList textFields = {u"S_FELD"_s, u"S_TEXTNR"_s, u"S_SPRACH"_s};
    database.UpdateRecord(TextTable, textFields, text + QStringList{u"DE"_s}, {{u"S_BENENN"_s, u"Werk Neu"_s}},
                          nullptr);
    database.DeleteRecords(TextTable, textFields, text + QStringList{u"FR"_s});
    database.InsertRecord(
        TextTable, {{u"S_FELD"_s, text[0]}, {u"S_TEXTNR"_s, text[1]}, {u"S_SPRACH"_s, u"ES"_s}, {u"S_BENENN"_s, {}}},
        nullptr);
    // RL is absent, as a newer stamp alone is no change, and so is the Spanish text, which is
    // empty. The two commas in HY-131,,00002 enclose its empty version.
    EXPECT_EQ(
        run(),
        (QStringList{u"ICONS DEL KM"_s, u"ICONS UPD HL"_s, u"ICONS UPD NEW"_s, u"KATALOG UPD HY-131,,00002"_s,
                     u"LINKS DEL "_s + hotspot.GetValueList(linkKey).join(u','),
                     u"SPRACHE DEL "_s + text.join(u',') + u",FR"_s, u"SPRACHE UPD "_s + text.join(u',') + u",DE"_s}));
}

TEST(CopyWorker, AnUpdateIndexesOnlyTextsThatItsReceiversLack)
{
    SampleCatalogue source;
    SampleCatalogue reference;
    NotedUpdate update(source);
    const LocalizedKey missing = {u"DE"_s, {u"drehmomente-de.txt"_s}};
    TVakRecords documents;
    source.database.GetAllRecords(documents, u"DOKU"_s);
    // Plays the index that the receivers have: it lies in the folder of the reference and gets
    // each document except missing. It must be closed before the worker compares with it.
    TCVLucene known(reference.folder.Path(u"Lucene"_s));
    ASSERT_EQ(known.WriteOpen(true), 0);
    for (const TVakRecord &row : documents) {
        const LocalizedKey document = {row.Value(u"D_SPRACH"_s), row.GetKey(u"D_NR"_s, u"D_VER"_s)};
        if (document != missing) {
            // Dated later than now, so that no document looks newer than its entry.
            EXPECT_TRUE(known.AddTextFile(MakeDocumentKey(document), u"text"_s, Now() + 1));
        }
    }
    ASSERT_EQ(known.WriteClose(), 0);

    CopySelection selection;
    selection.chapters << CopyPlace{{u"0"_s}, {}};
    TestReport report;
    EXPECT_TRUE(
        TVakCopyDBWorker(
            {.source = source.database, .target = update, .reference = &reference.database, .updateFullText = true},
            selection, report)
            .Execute());
    TCVLucene texts(update.folder.Path(u"Lucene"_s));
    const TCVLucene::Reading reading(texts);
    EXPECT_EQ(texts.GetAllKeys(), QStringList(MakeDocumentKey(missing)));
}

TEST(CopyWorker, AFailureOrACancelLeavesNothingHalfDone)
{
    SampleCatalogue source;
    CopyTarget copy(source);
    class FailingWorker : public TVakCopyDBWorker
    {
        using TVakCopyDBWorker::TVakCopyDBWorker;
        void AfterCopy() override { throw CVException(u"disk full"_s); }
    };
    TestReport report;
    // The exception has to reach the caller, yet the target must have no icons afterwards and the
    // source configuration no ReadVariant.
    EXPECT_THROW(FailingWorker({source.database, copy.target}, {}, report).Execute(), CVException);
    EXPECT_EQ(ReadTable(copy.Open(), u"ICONS"_s), QStringList());
    EXPECT_EQ(source.config.ReadVariant, QString());

    TestReport cancelled;
    // Cancels at the first message shown. Unlike a failure this makes Execute return false, and
    // the closing message counts no records.
    cancelled.onShow = [&] { cancelled.Cancel(); };
    EXPECT_FALSE(TVakCopyDBWorker({source.database, copy.target}, {}, cancelled).Execute());
    EXPECT_EQ(cancelled.messages.constLast(), u"0 Datensätze, 0 Zeichnung(en), 0 Dokument(e) wurden übernommen"_s);
}

TEST(CopyWorker, WhatIsRenamedMeanwhileIsNamed)
{
    SampleCatalogue source;
    CopyTarget copy(source);
    NoteRename(source.database, PartTable, {u"A"_s, {}}, {u"before"_s, {}});
    TestReport report;
    // May run at several messages and note the same rename each time, but the warning must come
    // once. The percent sign has to reach the message unchanged.
    report.onShow = [&] { NoteRename(source.database, PartTable, {u"A"_s, {}}, {u"50 %"_s, {}}); };
    EXPECT_TRUE(TVakCopyDBWorker({source.database, copy.target}, {}, report).Execute());
    // The colon stands right before 50 % and the full stop right after it, so naming the rename
    // from before the run would break the match.
    EXPECT_EQ(report.messages.filter(u"[W] Inzwischen wurde umbenannt: 50 %."_s).size(), 1);
}

// The values of fields in all rows of a table, each once.
static QSet<VersionedKey> ReadKeys(TVakDbs &database, const QString &table, const QString &number,
                                   const QString &version)
{
    // As a set, it ignores order and repeats: three rows of one assembly give one key.
    QSet<VersionedKey> keys;
    TVakRecords rows;
    database.GetAllRecords(rows, table);
    for (const TVakRecord &row : rows)
        keys.insert(row.GetKey(number, version));
    return keys;
}

TEST(CopyWorker, TheWholePartsCatalogueIsCopiedFromTheRootOfTheStructure)
{
    SampleCatalogue source;
    CopyTarget copy(source);
    CopySelection selection;
    selection.nodes << VersionedKey{u"0"_s};
    TestReport report;
    // With allMaterials and prices set, MAT and PREISE must come whole. The copy of a single
    // machine below sets neither and gets fewer parts and no prices.
    ASSERT_TRUE(
        TVakCopyDBWorker({.source = source.database, .target = copy.target, .allMaterials = true, .prices = true},
                         selection, report)
            .Execute());
    for (const QString &table :
         {u"STRUKT"_s, u"KATALOG"_s, u"MAT"_s, u"IMAGES"_s, u"POOLENTRY"_s, u"POOL"_s, u"LINKS"_s, u"CUSTPROP"_s,
          u"DOKULINK"_s, u"PREISE"_s, u"S_SET"_s, u"S_ITEMS"_s, u"S_CHAIN"_s}) {
        const QStringList expected = ReadTable(source.database, table);
        EXPECT_FALSE(expected.isEmpty()) << table.toStdString();
        EXPECT_EQ(ReadTable(copy.Open(), table), expected) << table.toStdString();
    }
    EXPECT_TRUE(report.messages.constLast().contains(
        u" %1 Zeichnung(en)"_s.arg(source.database.GetTableRecordCount(u"POOL"_s))));
}

TEST(CopyWorker, AMachineComesWithAllThatItNeedsAndNothingElse)
{
    SampleCatalogue source;
    CopyTarget copy(source);
    CopySelection selection;
    selection.nodes << VersionedKey{u"KM.10"_s};
    TestReport report;
    ASSERT_TRUE(TVakCopyDBWorker({source.database, copy.target}, selection, report).Execute());
    TVakDbs &medium = copy.Open();

    const VersionedKey machine{u"KM.10"_s};
    const QList<VersionedKey> below = TModuleSearchCache(source.database, machine).GetModules(true);
    const QList<VersionedKey> above = FindModulePath(source.database, {u"0"_s}, machine, false);
    EXPECT_GT(below.size(), 3);
    // The assemblies on the way from the root to the machine come along too; without their rows
    // the path checked next couldn't be found in the copy.
    EXPECT_EQ(ReadKeys(medium, RowTable, u"K_VARI"_s, u"K_VER"_s),
              QSet<VersionedKey>(below.begin(), below.end()).unite({above.begin(), above.end()}));
    EXPECT_EQ(FindModulePath(medium, {u"0"_s}, machine, false), above);
    for (const VersionedKey &assembly : below) {
        TVakRecords rows[2];
        source.database.GetRecords(rows[0], RowTable, {u"K_VARI"_s, u"K_VER"_s}, assembly.Values());
        medium.GetRecords(rows[1], RowTable, {u"K_VARI"_s, u"K_VER"_s}, assembly.Values());
        EXPECT_EQ(rows[0].Count(), rows[1].Count()) << assembly.number.toStdString();
    }
    // No drawing comes without a use, and no use without its drawing.
    EXPECT_EQ(ReadKeys(medium, u"POOL"_s, u"P_IMAGES"_s, u"P_VER"_s),
              ReadKeys(medium, u"IMAGES"_s, u"I_IMAGES"_s, u"I_PVER"_s));
    const QSet<VersionedKey> parts = ReadKeys(medium, PartTable, PartNumber, u"M_VER"_s);
    // A row without a part has an empty key, which isn't a missing part.
    for (const VersionedKey &part : ReadKeys(medium, RowTable, u"K_MATNR"_s, u"K_MVER"_s))
        EXPECT_TRUE(part.IsEmpty() || parts.contains(part)) << part.number.toStdString();
    EXPECT_LT(parts.size(), source.database.GetTableRecordCount(PartTable));
    EXPECT_EQ(medium.GetTableRecordCount(u"PREISE"_s), 0); // nobody asked for them
    EXPECT_EQ(ReadKeys(medium, StructureTable, u"S_KNOTEN"_s, u"S_VER"_s), (QSet<VersionedKey>{{u"0"_s}, machine}));
}

// What the author sees comes along or is named.
TEST(CopyWorker, DocumentsThatAreNewerThanTheStructureComeAlong)
{
    // Makes one copy into a target of its own and returns whether a chapter entry hangs on the
    // machine's node. The warnings are replaced by those of this run.
    const auto copy = [](SampleCatalogue &source, const QString &machine, QStringList &warnings) {
        CopyTarget copy(source);
        CopySelection selection;
        selection.nodes << VersionedKey{machine};
        TestReport report;
        EXPECT_TRUE(TBrannokCopyDBWorker({}, {source.database, copy.target}, selection, report).Execute());
        warnings = report.messages.filter(u"[W] "_s);
        return ReadKeys(copy.Open(), u"KAPITEL"_s, u"K_KNOTEN"_s, u"K_KNVER"_s).contains({machine});
    };
    SampleCatalogue source;
    source.config.WriteStringList(u"DATABASE\\Doku\\LANGUAGES"_s, {u"DE"_s});
    QStringList warnings;
    // Takes the rows of type D for KM.10 out of the structure while other machines keep theirs.
    // The chapters must still come, without a warning.
    source.database.DeleteRecords(StructureTable, {u"S_TYP"_s, u"S_KVARI"_s}, {u"D"_s, u"KM.10"_s});
    EXPECT_TRUE(copy(source, u"KM.10"_s, warnings));
    EXPECT_EQ(warnings, QStringList());

    // Without any the author wants none.
    for (const char *machine : {"HL.20", "HL.25", "RL.40"})
        source.database.DeleteRecords(StructureTable, {u"S_TYP"_s, u"S_KVARI"_s}, {u"D"_s, QString(machine)});
    // Prepares the warnings expected below: RL.40 leaves the structure altogether, a chapter moves
    // from RAD-ANL to the root, which the choice of KM.10 doesn't cover, and the row that opens
    // MO-110 is marked as a part by K_ART.
    source.database.DeleteRecords(StructureTable, {u"S_KVARI"_s}, {u"RL.40"_s});
    source.database.UpdateRecord(u"KAPITEL"_s, {u"K_SPRACH"_s, u"K_KNOTEN"_s}, {u"DE"_s, u"RAD-ANL"_s},
                                 {{u"K_KNOTEN"_s, u"0"_s}, {u"K_LFDNR"_s, u"9"_s}}, nullptr);
    source.database.UpdateRecord(RowTable, {u"K_SACH"_s}, {u"MO-110"_s}, {{u"K_ART"_s, u"1"_s}}, nullptr);
    // The same call returned true above. Now HL.20, HL.25 and RL.40 have no rows of type D either,
    // so the gap at KM.10 counts as intended; its chapters stay out and are named.
    EXPECT_FALSE(copy(source, u"KM.10"_s, warnings));
    EXPECT_EQ(warnings,
              (QStringList{u"[W] Zu diesen Maschinen führt die Navigationsstruktur nicht: RL.40"_s,
                           u"[W] Zu diesen Kapiteln der Dokumentation führen die gewählten Knoten nicht: "
                           "Betriebsanleitung Radlader, KM.10"_s,
                           u"[W] Diese Zeilen nennen eine Baugruppe, öffnen sie aber nicht, weil sie als Teile "
                           "gekennzeichnet sind (K_ART): MO-100 > MO-110"_s}));
}

TEST(CopyWorker, TheCustomersRunsTakeTheNodeOfTheDocumentationAndAreLogged)
{
    SampleCatalogue source;
    CopyTarget copy(source);
    const QString logKey = u"Plugin\\BrannokStart\\CmdLineLogFile"_s;
    source.config.WriteFileName(logKey, source.folder.Path(u"logs\\copy.log"_s));
    TestReport report;
    const auto run = [&] {
        return TBrannokCopyDBWorker(u"ExportCD"_s, {source.database, copy.target}, {}, report).Execute();
    };
    ASSERT_TRUE(run());
    // The selection is empty, so the worker itself brings in the node DOKU.
    EXPECT_EQ(ReadKeys(copy.Open(), StructureTable, u"S_KNOTEN"_s, u"S_VER"_s), QSet<VersionedKey>{{u"DOKU"_s}});
    // The file is named but not yet active, so not even its folder is made.
    EXPECT_FALSE(QFile::exists(source.folder.Native(u"logs"_s)));

    source.config.WriteBoolAttribute(logKey, u"Active"_s, true);
    // Each run writes a line at its start and one at its end. Four line ends after two runs show
    // that the second appends.
    ASSERT_TRUE(run());
    ASSERT_TRUE(run());
    const QByteArray log = source.folder.Read(u"logs/copy.log"_s);
    EXPECT_TRUE(log.startsWith("Starte ExportCD (")) << log.constData();
    EXPECT_EQ(log.count("\r\n"), 4);
    EXPECT_EQ(log.count("Beende ExportCD ("), 2);
}

// Assemblies that contain each other, hidden parts, and blobs of the author's own.
class SmallCatalogue : public TestCatalogue
{
public:
    SmallCatalogue()
    {
        TVakDataBaseDescription description;
        config.AssignDataBaseDescription(description);
        for (const QString &table : {u"KATALOG"_s, u"IMAGES"_s, u"LINKS"_s})
            description.AddField(table, u"X_PHOTO"_s, {}, 0, dtBlob, 0, ltUserDefined, false);
        // Stored before CreateDatabase, so that the new tables get the field X_PHOTO.
        config.WriteDataBaseDescription(description);
        database.CreateDatabase(false);
        // Row 1 of each assembly names the assembly itself, and A and B open each other, so a copy
        // that followed rows blindly would never end. Row 3 of A is the one way to C.
        AddRow(u"A"_s, u"1"_s, u"A"_s, {});
        AddRow(u"A"_s, u"2"_s, u"B"_s, u"part"_s);
        AddRow(u"A"_s, u"3"_s, u"C"_s, u"hidden"_s);
        AddRow(u"A"_s, u"4"_s, {}, u"missing"_s);
        AddRow(u"B"_s, u"1"_s, u"B"_s, {});
        AddRow(u"B"_s, u"2"_s, u"A"_s, {});
        AddRow(u"C"_s, u"1"_s, u"C"_s, {});
        // The first letter serves as status, p or h, which the filter at the end tells apart.
        for (const QString &part : {u"part"_s, u"hidden"_s})
            database.InsertRecord(PartTable, {{PartNumber, part}, {u"M_VER"_s, {}}, {u"M_STATUS"_s, part.left(1)}},
                                  nullptr);
        database.InsertRecord(
            u"IMAGES"_s, {{u"I_TIFFNAME"_s, u"A"_s}, {u"I_VER"_s, {}}, {u"I_BLATT"_s, u"1"_s}, {u"I_IMAGES"_s, u"P"_s}},
            nullptr);
        database.InsertRecord(
            u"POOL"_s, {{u"P_IMAGES"_s, u"P"_s}, {u"P_VER"_s, {}}, {u"P_SPRACH"_s, {}}, {u"P_USAGE"_s, {}}}, nullptr);
        database.InsertRecord(u"LINKS"_s, {{u"L_IMAGES"_s, u"P"_s}, {u"L_VER"_s, {}}, {u"L_LFDNR"_s, u"1"_s}}, nullptr);
        AddPhoto(RowTable, u"K_VARI"_s, u"A"_s);
        AddPhoto(u"IMAGES"_s, u"I_TIFFNAME"_s, u"A"_s);
        AddPhoto(u"LINKS"_s, u"L_IMAGES"_s, u"P"_s);
        // Lets only parts with the status p through. The part missing has no record to be judged
        // by, and its row counts as visible.
        AddFilter(PartTable, u"M_STATUS"_s, u"p"_s);
    }

private:
    void AddRow(const QString &assembly, const QString &number, const QString &inner, const QString &part)
    {
        database.InsertRecord(RowTable,
                              {{u"K_VARI"_s, assembly},
                               {u"K_VER"_s, {}},
                               {u"K_LFDNR"_s, number},
                               {u"K_SACH"_s, inner},
                               {u"K_SVER"_s, {}},
                               {u"K_MATNR"_s, part},
                               {u"K_MVER"_s, {}}},
                              nullptr);
    }
    void AddPhoto(const QString &table, const QString &keyField, const QString &key)
    {
        TFastMemoryStream photo;
        photo.write("photo");
        database.WriteBlobFromStream(table, {keyField}, {key}, u"X_PHOTO"_s, photo, nullptr);
    }
};

TEST(CopyWorker, HiddenPartsStayOutAndTheAuthorsOwnPicturesComeAlong)
{
    SmallCatalogue source;
    CopyTarget copy(source);
    CopySelection selection;
    // A is chosen twice, and A and B also lead to each other, yet no row may come twice.
    selection.assemblies = {{u"A"_s}, {u"B"_s}, {u"A"_s}};
    TestReport report;
    ASSERT_TRUE(TVakCopyDBWorker({source.database, copy.target}, selection, report).Execute());
    QStringList expected = ReadTable(source.database, RowTable);
    // Of 7 rows, row 3 of A goes because its part is hidden, and the row of C because nothing else
    // leads there. That leaves 5.
    expected.removeIf(
        [](const QString &row) { return row.contains("K_MATNR = hidden"_L1) || row.contains("K_VARI = C"_L1); });
    EXPECT_EQ(expected.size(), 5);
    EXPECT_EQ(ReadTable(copy.Open(), RowTable), expected);
    EXPECT_EQ(ReadKeys(copy.Open(), PartTable, PartNumber, u"M_VER"_s), QSet<VersionedKey>{{u"part"_s}});
    for (const QString &table : {u"IMAGES"_s, u"POOL"_s, u"LINKS"_s})
        EXPECT_EQ(ReadTable(copy.Open(), table), ReadTable(source.database, table));
    TFastMemoryStream photo;
    EXPECT_TRUE(copy.Open().ReadBlob(u"LINKS"_s, {u"L_IMAGES"_s}, {u"P"_s}, u"X_PHOTO"_s, photo));
    // The drawing P was inserted without its data, which gives the one warning. Its ID lists the
    // four key values, the last three of them empty. The part without a record isn't mentioned.
    EXPECT_EQ(report.messages.filter(u"[W] "_s).join(u'|'),
              u"[W] "_s + Indented(u"Leeres BLOB-Feld erkannt für DB-Feld \"Zeichnungsdaten\", ID=\"P,,,\""_s));
}

TEST(CopyWorker, TheCustomersCodeAddsRecordsToTheCopy)
{
    // Wants a part and an assembly for each link of an enumeration, always the same, and the link itself again.
    class Customer : public TPluginApiWrapper
    {
    public:
        void SetCopyDBActive(bool active) override { calls += active ? u'+' : u'-'; }
        void GetCopyDBTables(QStringList &dependentTables, QStringList &wholeTables) override
        {
            dependentTables << u"ENUMLINK"_s;
            wholeTables << u"ICONS"_s;
        }
        bool CopyTableRecords(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                              QStringList &tables, TVakRecords &records) override
        {
            // Tables and records belong together by position: the part to PartTable, the assembly
            // to RowTable, the key to the link's own table. As each link asks for itself again,
            // the worker must not follow the same record without end.
            tables << PartTable << RowTable << table;
            records.Add({{PartNumber, u"1010200"_s}, {u"M_VER"_s, {}}});
            records.Add({{u"K_VARI"_s, u"KA-100"_s}, {u"K_VER"_s, {}}});
            records.Add({{keyFields[0], keyValues[0]}});
            return true;
        }
        bool FilterCopyRecords(const QString &table, QStringList &tables, TVakRecords &records) override
        {
            calls += table;
            tables << u"NOTIZ"_s;
            records.Add({{u"N_SPRACH"_s, u"DE"_s}, {u"N_TITEL"_s, u"Notiz"_s}});
            return true;
        }
        QString calls;
    };
    SampleCatalogue source;
    CopyTarget copy(source);
    Customer customer;
    TestReport report;
    ASSERT_TRUE(TVakCopyDBWorker({.source = source.database, .target = copy.target, .wrapper = &customer}, {}, report)
                    .Execute());
    // FilterCopyRecords ran once, for the whole table ICONS, between switching on and off, which
    // is also why there is one note. ENUMLINK is a dependent table and goes through
    // CopyTableRecords, which adds nothing to calls.
    EXPECT_EQ(customer.calls, u"+ICONS-"_s);
    EXPECT_EQ(ReadTable(copy.Open(), u"ENUMLINK"_s), ReadTable(source.database, u"ENUMLINK"_s));
    EXPECT_TRUE(ReadKeys(copy.Open(), PartTable, PartNumber, u"M_VER"_s).contains({u"1010200"_s}));
    EXPECT_TRUE(copy.Open().BaugruppeExists({u"KA-100"_s}));
    EXPECT_EQ(copy.Open().GetTableRecordCount(u"NOTIZ"_s), 1);
}

TEST(CopyWorker, ChaptersComeWithTheirDocumentsAndTheWayToThem)
{
    SampleCatalogue source;
    CopyTarget copy(source);
    // The settings were copied from the source, so the path is first turned to a folder of the
    // copy.
    copy.config.SetPdfPath(copy.folder.Path(u"Doku"_s));
    CopySelection selection;
    selection.chapters << CopyPlace{{u"KM.10"_s}, {}};
    TestReport report;
    ASSERT_TRUE(TVakCopyDBWorker({source.database, copy.target}, selection, report).Execute());
    TVakDbs &medium = copy.Open();
    TVakRecords entries;
    medium.GetAllRecords(entries, u"KAPITEL"_s);
    EXPECT_GT(entries.Count(), 3);
    EXPECT_LT(entries.Count(), source.database.GetTableRecordCount(u"KAPITEL"_s));
    // K_VKNOTEN is the node that an entry opens, K_KNOTEN the one it hangs on.
    QSet<VersionedKey> opened;
    for (const TVakRecord &entry : entries)
        opened.insert(entry.GetKey(u"K_VKNOTEN"_s, u"K_VKNVER"_s));
    TVakRecords documents;
    medium.GetAllRecords(documents, u"DOKU"_s);
    EXPECT_GT(documents.Count(), 0);
    for (const TVakRecord &entry : entries) {
        const VersionedKey node = entry.GetKey(u"K_KNOTEN"_s, u"K_KNVER"_s);
        // An entry must hang on the root or on a node opened by another copied entry, or no way
        // would lead to it.
        EXPECT_TRUE(node.IsRoot() || opened.contains(node)) << node.number.toStdString();
    }
    for (const TVakRecord &document : documents)
        EXPECT_TRUE(QFile::exists(copy.folder.Native(u"Doku/"_s + document.Value(u"D_FILE"_s))));
}

TEST(CopyWorker, FilesFromElsewhereGetAPlaceOfTheirOwnInTheCopy)
{
    TestCatalogue source;
    CopyTarget copy(source);
    source.config.SetPdfPath(source.folder.Path(u"Doku"_s));
    copy.config.SetPdfPath(copy.folder.Path(u"Doku"_s));
    // A second folder from which documents may be taken, beside the one set as the path above.
    source.config.WriteFileName(u"PELMAR\\IMPORT\\DokuExcel\\PDFPfad"_s, source.folder.Path(u"import"_s));
    source.folder.Write(u"Doku/a.txt"_s, "inner");
    const QString secret = copy.folder.Write(u".ssh/key"_s); // a stranger's catalogue names it
    // An a.txt from the import folder finds its name taken and becomes a_2.txt, while b.txt keeps
    // its place below that folder, sub\b.txt. A file outside both folders is not copied: its place
    // gets the text <missing>, under its path without the first three characters, the drive. Web
    // addresses are kept as they are.
    const struct {
        QString file;
        QString stored; // in the copy
        QByteArray content;
    } cases[] = {
        {u"a.txt"_s, u"a.txt"_s, "inner"},
        {source.folder.Write(u"import/a.txt"_s, "imported"), u"a_2.txt"_s, "imported"},
        {u"..\\import\\sub\\b.txt"_s, u"sub\\b.txt"_s, "outer"},
        {u"missing.txt"_s, u"missing.txt"_s, "<missing>"},
        {secret, secret.mid(3), "<missing>"},
        {u"http://127.0.0.1:3000/a.txt"_s, u"http://127.0.0.1:3000/a.txt"_s, "inner"},
        {u"http://127.0.0.10/a.txt"_s, u"http://127.0.0.10/a.txt"_s, {}},
    };
    source.folder.Write(u"import/sub/b.txt"_s, "outer");
    // Documents are numbered in the order of the cases, so the loop after the copy finds them by
    // counting again.
    int number = 0;
    for (const auto &[file, stored, content] : cases) {
        const QString key = QString::number(++number);
        AddDocument(source.database, key, file);
    }
    CopySelection selection;
    selection.chapters << CopyPlace{{u"0"_s}, {}};
    TestReport report;
    ASSERT_TRUE(TVakCopyDBWorker({source.database, copy.target}, selection, report).Execute());
    // As many as there are cases with the content <missing>.
    EXPECT_EQ(report.messages.filter(u"[W]"_s).size(), 2);
    number = 0;
    for (const auto &[file, stored, content] : cases) {
        TVakRecord document;
        ASSERT_TRUE(copy.Open().ReadDokuRecord(document, u"DE"_s, {QString::number(++number)}));
        EXPECT_EQ(document.Value(u"D_FILE"_s), stored);
        if (!content.isEmpty() && !stored.startsWith("http"_L1)) {
            // Stored names have backslashes, while the folder is read with slashes.
            EXPECT_EQ(copy.folder.Read(u"Doku/"_s + QString(stored).replace(u'\\', u'/')), content);
        }
    }
}

// A new document must not take the place that an older one has with the receivers.
TEST(CopyWorker, LongNamesFromElsewhereStayTheSameInUpdates)
{
    TestCatalogue source;
    CopyTarget copy(source);
    source.config.SetPdfPath(source.folder.Path(u"Doku"_s));
    copy.config.SetPdfPath(copy.folder.Path(u"Doku"_s));
    const auto add = [&](int number) {
        const QString key = QString::number(number);
        const QString file = QString(235, u'x') + key + u"/a.txt"_s; // with its whole path too long for the record
        source.folder.Write(file, key.toLatin1());
        AddDocument(source.database, key, u"..\\"_s + QString(file).replace(u'/', u'\\'));
    };
    const auto fileOf = [](TVakDbs &database, int number) {
        TVakRecord document;
        database.ReadDokuRecord(document, u"DE"_s, {QString::number(number)});
        return document.ValueOrEmpty(u"D_FILE"_s);
    };
    CopySelection selection;
    selection.chapters << CopyPlace{{u"0"_s}, {}};
    TestReport report;
    // Document 1 is held back: with the lowest number it would be the first to claim a.txt if an
    // update handed out names afresh.
    add(2);
    add(3);
    ASSERT_TRUE(TVakCopyDBWorker({source.database, copy.target}, selection, report).Execute());
    ASSERT_EQ(fileOf(copy.Open(), 2), u"a.txt"_s) << report.messages.join(u'\n').toStdString();
    EXPECT_EQ(fileOf(copy.Open(), 3), u"a_2.txt"_s);
    EXPECT_EQ(copy.folder.Read(u"Doku/a_2.txt"_s), "3");

    add(1);
    CopyTarget update(source);
    update.config.SetPdfPath(update.folder.Path(u"Doku"_s));
    // The target is new and its folder empty, but the reference already uses a.txt and a_2.txt, so
    // the new document has to become a_3.txt.
    ASSERT_TRUE(TVakCopyDBWorker({.source = source.database, .target = update.target, .reference = &copy.Open()},
                                 selection, report)
                    .Execute());
    EXPECT_EQ(fileOf(update.Open(), 1), u"a_3.txt"_s) << report.messages.join(u'\n').toStdString();
    // Documents 2 and 3 are the same in the reference and aren't sent again.
    EXPECT_EQ(update.Open().GetTableRecordCount(u"DOKU"_s), 1);
}

TEST(CopyWorker, CircuitDiagramsAreCopiedWhole)
{
    SampleCatalogue source;
    CopyTarget copy(source);
    CopySelection selection;
    selection.schematics << CopyPlace{{u"STROM"_s}, {}};
    TestReport report;
    ASSERT_TRUE(TVakCopyDBWorker({source.database, copy.target}, selection, report).Execute());
    for (const QString &table :
         {u"ESCHEMAENTRY"_s, u"ESCHEMAHEAD"_s, u"ETREE"_s, u"ESHEET"_s, u"EHOTSPOT"_s, u"EITEMS"_s, u"EITEMDATA"_s,
          u"ELINKS"_s, u"ECONNECTIONS"_s, u"EMECHLINK"_s, u"EPARTLINK"_s, u"EPARTS"_s, u"EPARTDATA"_s, u"ETRANS"_s})
        EXPECT_EQ(ReadTable(copy.Open(), table), ReadTable(source.database, table)) << table.toStdString();
    // Two empty tables would be equal as well.
    EXPECT_GT(copy.Open().GetTableRecordCount(u"ESHEET"_s), 0);
    EXPECT_EQ(copy.Open().GetTableRecordCount(u"ESTRUCT"_s), 3); // one of the two ways to the diagram
    // Its document, which no chapter has.
    TVakRecord document;
    ASSERT_TRUE(copy.Open().ReadDokuRecord(document, u"DE"_s, {u"SP-1"_s}));
    EXPECT_TRUE(QFile::exists(PathMap::ToNative(copy.config.GetPdfPath() + u'\\' + document.Value(u"D_FILE"_s))));

    // An update tells that there is none any more.
    source.database.DeleteRecords(u"ESTRUCT"_s, {}, {});
    // The first copy is the reference and still has the three rows that the source has just lost.
    // Each must be sent as a deletion, even though nothing is selected.
    NotedUpdate update(source);
    ASSERT_TRUE(TVakCopyDBWorker({.source = source.database, .target = update, .reference = &copy.Open()}, {}, report)
                    .Execute());
    EXPECT_EQ(update.rows.filter(u"ESTRUCT DEL"_s).size(), 3) << update.rows.join(u'\n').toStdString();
}
