/*
 * Runs the catalogue queries on a test catalogue that each test fills with the few rows it needs.
 * Rows go in through InsertRecord, mostly by way of the fixture's helpers, and come back through
 * the reading methods of the database or through selects that Open runs and flattens to text.
 * Languages, price country, title templates and the document path are read from the config, so a
 * test has to write them before the call that depends on them.
 */
#include "db/catalogue_selects.h"
#include "db/model/chapter_position.h"
#include "db/model/partslist_columns.h"
#include "support/catalogue/test_catalogue.h"

namespace
{

struct Catalogue : testing::Test, TestCatalogue {
    TVakDbs &db = database;

    // Puts the row on a level named after its list: rows of A get the level LA. A row with the
    // number 00000 serves as the header of its list, the others are its entries.
    void AddRow(const QString &vari, const QString &lfdNr, const QString &sach, const QString &material = {})
    {
        db.InsertRecord(RowTable,
                        {{u"K_VARI"_s, vari},
                         {u"K_VER"_s, {}},
                         {u"K_LFDNR"_s, lfdNr},
                         {u"K_SACH"_s, sach},
                         {u"K_SVER"_s, {}},
                         {u"K_MATNR"_s, material},
                         {u"K_MVER"_s, {}},
                         {u"K_EBENE"_s, u"L"_s + vari}},
                        nullptr);
    }
    void AddMaterial(const QString &number, const QString &german, const QString &english)
    {
        TVakMultiSprache texts;
        texts.SetText(u"DE"_s, german);
        texts.SetText(u"EN"_s, english);
        // The text is stored first because the MAT row holds only the text number that this call
        // returns.
        const QString textNr = db.StoreMultiSprache(u"MAT.M_TEXTNR"_s, number, {}, texts, nullptr);
        db.InsertRecord(u"MAT"_s, {{u"M_MATNR"_s, number}, {u"M_VER"_s, {}}, {u"M_TEXTNR"_s, textNr}}, nullptr);
    }
    // Joins the values of each record with a bar, so a part and its text read as a1|Pump. Rows
    // keep the order of the query; a test that expects several rows therefore has to sort in its
    // select.
    QStringList Open(const TSqlSelect &select)
    {
        const OpenQuery query(db, db.OpenSqlSelect(select));
        TVakRecords records;
        db.FetchAllRecords(query, records);
        QStringList rows;
        for (const TVakRecord &record : records)
            rows << record.Values().join(u'|');
        return rows;
    }
};

// A language makes the column multilingual; without one it stays a plain field.
TStuecklistenFeld Column(const QString &name, const QString &language = {})
{
    TStuecklistenFeld column(name);
    column.Sprache = language;
    column.multiLanguage = !language.isEmpty();
    return column;
}
} // namespace

TEST_F(Catalogue, RunningNumbersFillUp)
{
    EXPECT_EQ(db.GetNextKatalogLfdNr({u"A"_s}), u"00001"_s);
    for (int i = 1; i <= 7; ++i)
        AddRow(u"A"_s, u"0000"_s + QString::number(i), {});
    // The next number follows the highest one, filled up to five digits: after 00007 comes 00008.
    // Once all rows are gone, counting starts again at 00001.
    EXPECT_EQ(db.GetNextKatalogLfdNr({u"A"_s}), u"00008"_s);
    db.DeleteAllRecords(RowTable);
    EXPECT_EQ(db.GetNextKatalogLfdNr({u"A"_s}), u"00001"_s);
}

TEST_F(Catalogue, PartsListsKnowTheirHeader)
{
    AddRow(u"A"_s, u"00000"_s, u"A"_s, u"1"_s);
    AddRow(u"A"_s, u"00001"_s, u"B"_s, u"1"_s);
    AddMaterial(u"1"_s, u"Pumpe"_s, u"Pump"_s);
    EXPECT_TRUE(db.BaugruppeExists({u"A"_s}));
    // The node 0 exists without a row of its own. B occurs only as an entry in the list of A, so
    // it is not an assembly, and neither is an empty key.
    EXPECT_TRUE(db.BaugruppeExists({u"0"_s}));
    EXPECT_FALSE(db.BaugruppeExists({u"B"_s}));
    EXPECT_FALSE(db.BaugruppeExists({}));

    QString level;
    TVakRecords rows;
    // Two rows are stored but one is returned, as the header 00000 is not an entry. Its level
    // still comes back in the first argument.
    EXPECT_EQ(db.ReadStuecklisteRecords(level, rows, false, false, {u"A"_s}), 1);
    EXPECT_EQ(level, u"LA"_s);
    db.ReadVerwendungen({u"1"_s}, rows);
    // The header carries material 1 as well, yet only one usage is reported.
    EXPECT_EQ(rows.Count(), 1);

    TStuecklistenFelder columns;
    for (const TStuecklistenFeld &column :
         {Column(u"KATALOG.K_SACH"_s), Column(u"MAT.M_TEXTNR"_s, u"EN"_s), Column(u"PREISE.P_PREIS"_s)})
        columns.AddFeld(std::make_unique<TStuecklistenFeld>(column));
    // The column's own language wins over the one passed in: the EN column gives Pump although DE
    // is asked for. There is no price for this part, so that column shows the replacement text.
    EXPECT_EQ(
        db.FillStuecklistenZeileTexts(columns, {.assembly = {u"A"_s}, .lfdNr = u"00001"_s}, u"-"_s, u"DE"_s, false),
        (QStringList{u"B"_s, u"Pump"_s, u"-"_s}));
}

TEST_F(Catalogue, TitlesFollowTheirTemplate)
{
    AddRow(u"A"_s, u"00000"_s, u"A"_s, u"1"_s);
    AddMaterial(u"1"_s, u"Pumpe"_s, u"Pump"_s);
    AddRow(u"B"_s, u"00000"_s, u"B"_s, u"1"_s);
    // The config key of a level is its name with a K in front, so LA is described under KLA.
    const QString level = u"DATABASE\\Stueckliste\\Ebenen\\KLA\\"_s;
    TVakMultiSprache text;
    // The placeholders count the fields listed below: %1 is K_VARI and %2 is the material text,
    // which makes "Pumpe in A". There is no English template, so EN falls back to the material
    // number with its text in brackets.
    text.SetText(u"DE"_s, u"%2 in %1"_s);
    config.WriteMultiSprache(level + u"UeberschriftText"_s, text);
    config.WriteStringList(level + u"UeberschriftFelder"_s, {u"KATALOG.K_VARI"_s, u"MAT.M_TEXTNR"_s});
    EXPECT_EQ(db.GetAssemblyTitles({u"A"_s}, {u"DE"_s, u"EN"_s}), (QStringList{u"Pumpe in A"_s, u"1 (Pump)"_s}));
    EXPECT_EQ(db.GetAssemblyTitles({u"B"_s}, {u"DE"_s}), QStringList()); // its level is not described
    // Here there is not even a header row; the result is again an empty list, not one with empty
    // titles.
    EXPECT_EQ(db.GetAssemblyTitles({u"C"_s}, {u"DE"_s}), QStringList());
}

TEST_F(Catalogue, PricesDependOnCurrencyAndCountry)
{
    AddRow(u"A"_s, u"00001"_s, {}, u"1"_s);
    // All prices belong to the same material, so only currency and country can tell them apart.
    const auto addPrice = [&](const QString &currency, const QString &country, const QString &price) {
        db.InsertRecord(u"PREISE"_s,
                        {{u"P_MATNR"_s, u"1"_s},
                         {u"P_MVER"_s, {}},
                         {u"P_WKZ"_s, currency},
                         {u"P_IDKEY"_s, country},
                         {u"P_PREIS"_s, price}},
                        nullptr);
    };
    addPrice(u"EUR"_s, u"DE"_s, u"12,5"_s);
    addPrice(u"EUR"_s, u"FR"_s, u"13"_s);
    // Without settings the price for EUR and DE is taken, and its decimal comma comes back as a
    // point.
    EXPECT_EQ(db.GetKatalogPrice({u"A"_s}, u"00001"_s), u"12.5"_s);
    config.WriteString(u"USER\\Preis\\aktlkz"_s, u"FR"_s);
    EXPECT_EQ(db.GetKatalogPrice({u"A"_s}, u"00001"_s), u"13"_s);
    config.WriteString(u"USER\\Preis\\aktwkz"_s, u"CHF"_s);
    // A currency without a price gives an empty text; the EUR price is not used in its place.
    EXPECT_EQ(db.GetKatalogPrice({u"A"_s}, u"00001"_s), QString());
}

TEST_F(Catalogue, DrawingsAreKeptByLanguageAndUsage)
{
    const QString source = folder.Write(u"a.jt"_s, "model");
    const QString target = folder.Path(u"b.jt"_s);
    QStringList warnings;
    EXPECT_TRUE(db.WritePoolImageFromFile({u"1"_s}, &warnings, source, u"3D"_s, u"DE"_s));
    EXPECT_TRUE(db.ReadPoolImageToFile({u"1"_s}, target, u"DE"_s, u"3D"_s));
    EXPECT_EQ(folder.Read(u"b.jt"_s), "model"_ba);
    // Stored for DE only; reading does not fall back to another language.
    EXPECT_FALSE(db.ReadPoolImageToFile({u"1"_s}, target, u"EN"_s, u"3D"_s));
    TVakRecord record;
    db.GetRecord(record, u"POOL"_s, {u"P_IMAGES"_s}, {u"1"_s});
    // The type comes from the file extension and is compared in lower case, so its stored spelling
    // does not matter.
    EXPECT_EQ(record.Value(u"P_IMGTYPE"_s).toLower(), u"jt"_s);

    // What cannot be read or is too large leaves the drawing alone, and its type.
    EXPECT_EQ(warnings, QStringList());
    // Both refused files end in .svg, so a type written before the file was checked would show up
    // below as svg.
    EXPECT_FALSE(db.WritePoolImageFromFile({u"1"_s}, &warnings, folder.Path(u"missing.svg"_s), u"3D"_s, u"DE"_s));
    const QString large = folder.Write(u"large.svg"_s);
    // One byte more than 32 MiB, that is 33554433 bytes. If resizing failed, the small file would
    // be accepted and the checks below would mislead, hence the assertion.
    ASSERT_TRUE(QFile::resize(folder.Native(u"large.svg"_s), (32 << 20) + 1));
    EXPECT_FALSE(db.WritePoolImageFromFile({u"1"_s}, &warnings, large, u"3D"_s, u"DE"_s));
    // Each refused file adds one warning; the list was still empty after the successful write.
    EXPECT_EQ(warnings.size(), 2);
    EXPECT_TRUE(db.ReadPoolImageToFile({u"1"_s}, target, u"DE"_s, u"3D"_s));
    EXPECT_EQ(folder.Read(u"b.jt"_s), "model"_ba);
    db.GetRecord(record, u"POOL"_s, {u"P_IMAGES"_s}, {u"1"_s});
    EXPECT_EQ(record.Value(u"P_IMGTYPE"_s).toLower(), u"jt"_s);
}

TEST_F(Catalogue, ChaptersLeadToDocuments)
{
    config.SetPdfPath(folder.Path(u"docs"_s));
    // One entry of chapter 0 that opens chapter 7 and names document D1. The reads below reach
    // this same row by its place, by the chapter it opens and by its document.
    db.InsertRecord(u"KAPITEL"_s,
                    {{u"K_SPRACH"_s, u"DE"_s},
                     {u"K_KNOTEN"_s, u"0"_s},
                     {u"K_KNVER"_s, {}},
                     {u"K_LFDNR"_s, u"00001"_s},
                     {u"K_VSPRACH"_s, u"DE"_s},
                     {u"K_VKNOTEN"_s, u"7"_s},
                     {u"K_VKNVER"_s, {}},
                     {u"K_TEXT"_s, u"Wartung"_s},
                     {u"K_DSPRACH"_s, u"DE"_s},
                     {u"K_NR"_s, u"D1"_s},
                     {u"K_NRVER"_s, {}}},
                    nullptr);
    db.InsertRecord(u"DOKU"_s,
                    {{u"D_SPRACH"_s, u"DE"_s}, {u"D_NR"_s, u"D1"_s}, {u"D_VER"_s, {}}, {u"D_FILE"_s, u"a.pdf"_s}},
                    nullptr);
    EXPECT_EQ(db.GetKapitelText(u"DE"_s, {u"0"_s}, u"00001"_s), u"Wartung"_s);
    EXPECT_EQ(db.GetKapitelTextByReference(u"DE"_s, {u"7"_s}), u"Wartung"_s);
    // The language is part of the reference: the same chapter has no entry in EN.
    EXPECT_EQ(db.GetKapitelTextByReference(u"EN"_s, {u"7"_s}), QString());
    TVakRecords rows;
    db.ReadKapitelRowsOfNode(rows, u"DE"_s, {u"0"_s});
    EXPECT_EQ(rows.Count(), 1);
    db.ReadKapitelRowsByReference(rows, u"DE"_s, {u"7"_s});
    EXPECT_EQ(rows.Count(), 1);
    db.ReadKapitelRowsOfDocument(rows, u"DE"_s, {u"D1"_s});
    EXPECT_EQ(rows.Count(), 1);
    EXPECT_EQ(db.GetNextKapitelLfdNr(u"DE"_s, {u"0"_s}), u"00002"_s);

    TDokuKapitelPosition place;
    // Checks the caption together with the existence, and names the caption on failure because
    // several positions pass through here.
    const auto expect = [&](const QString &caption, bool exists) {
        EXPECT_EQ(place.GetCaption(db), caption);
        EXPECT_EQ(place.ExistsInDatabase(db), exists) << qPrintable(caption);
    };
    // The root node has a fixed caption and exists even for FR, which has no chapters at all.
    place.SetRootNode(u"FR"_s);
    expect(u"gesamte Dokumentation"_s, true);
    // Goes through the same two positions in both languages: DE has the row and its caption, EN
    // has neither. A chapter is found through the entry that opens it, so node 7 needs no row of
    // its own.
    for (const auto &[language, caption] : {std::pair(u"DE"_s, u"Wartung"_s), {u"EN"_s, {}}}) {
        place.SetNode(language, {u"7"_s});
        expect(caption, !caption.isEmpty());
        place.SetEntry(language, {u"0"_s}, u"00001"_s);
        expect(caption, !caption.isEmpty());
    }

    QString path, stored;
    db.GetDokuFile(u"DE"_s, {u"D1"_s}, path, stored);
    // A bare file name is placed below the PDF path from the config, while a web address stays as
    // it is.
    EXPECT_EQ(path, folder.Path(u"docs\\a.pdf"_s));
    EXPECT_EQ(db.ExpandDokuFileName(u"https://x.org/a.pdf"_s), u"https://x.org/a.pdf"_s);
}

TEST_F(Catalogue, OrdersBelongToTheirUser)
{
    // Both users get a record with the same id, so only the user name keeps their orders apart.
    for (const QString &table : {u"BEST_H"_s, u"BESTELL"_s}) {
        for (const QString &user : {u"a"_s, u"b"_s})
            db.InsertRecord(table, {{u"B_USER"_s, user}, {u"B_SATZID"_s, u"1"_s}}, nullptr);
    }
    TVakRecords rows;
    db.ReadOrders(rows, false, {}, u"a"_s);
    EXPECT_EQ(rows.Count(), 1);
    db.ReadOrders(rows, true, u"2"_s, u"a"_s);
    EXPECT_EQ(rows.Count(), 0);
    TVakRecord header;
    EXPECT_TRUE(db.ReadOrderHeader(header, u"b"_s, u"1"_s));
}

TEST_F(Catalogue, SearchesFindTextsOfTheLanguage)
{
    // FR has no texts, so its column falls back to EN and then to DE. Material a1 shows Pump; A2
    // has no English text and shows Rad.
    config.WriteStringList(u"DATABASE\\LANGUAGESFALLBACK"_s, {u"EN"_s, u"DE"_s});
    AddMaterial(u"a1"_s, u"Pumpe"_s, u"Pump"_s);
    AddMaterial(u"A2"_s, u"Rad"_s, {});
    AddMaterial(u"50%"_s, {}, {});
    // Each word of the value becomes a condition of its own on the part number. With disjunctive
    // set it is enough that one of them matches, so "a1 50%" finds two parts; no single number
    // could match both words at once.
    const auto search = [&](const QString &value, bool disjunctive = false) {
        TPartsListSqlSelect select;
        select.SetMainTable(u"MAT"_s);
        TStuecklistenFeld number = Column(u"MAT.M_MATNR"_s);
        number.SearchDisjunctive = disjunctive;
        select.AddColumn(u"MAT"_s, number, db, false);
        select.AddColumn(u"MAT"_s, Column(u"MAT.M_TEXTNR"_s, u"FR"_s), db, false);
        for (const QString &one : value.split(u' '))
            select.AddFieldCondition(db, u"MAT"_s, one, number);
        // Makes the order of the result certain; the expected lists rely on it, with 50% ahead of
        // a1.
        select.orderBy.AddOrderField(u"MAT"_s, u"M_MATNR"_s, omAscending);
        return Open(select);
    };
    EXPECT_EQ(search(u"a*"_s).size(), 2); // whatever the case
    EXPECT_EQ(search(u"A1"_s), QStringList{u"a1|Pump"_s});
    EXPECT_EQ(search(u"a2"_s), QStringList{u"A2|Rad"_s}); // the next language that has a text
    EXPECT_EQ(search(u"a1 50%"_s, true), (QStringList{u"50%|"_s, u"a1|Pump"_s}));
    // Taken as a wildcard of SQL, the percent sign would have found all three materials.
    EXPECT_EQ(search(u"%"_s), QStringList()); // no wildcard of ours
}

TEST_F(Catalogue, SearchesInNumbersTakeAnyText)
{
    // The same number goes into a text field and into K_SEQNR, so a search in the one can be read
    // off the other. Sorted as text, the rows come as 5, 50, 7.
    for (const QString &number : {u"5"_s, u"50"_s, u"7"_s})
        db.InsertRecord(u"KATALOG"_s, {{u"K_VARI"_s, number}, {u"K_SEQNR"_s, number}}, nullptr);
    // Words, quoted text, a hexadecimal form and a number beyond 32 bits must find nothing, and
    // must not make the query fail either.
    const std::pair<QString, QStringList> cases[] = {
        {u"5"_s, {u"5"_s}},
        {u"5*"_s, {u"5"_s, u"50"_s}},
        {u"*"_s, {u"5"_s, u"50"_s, u"7"_s}},
        {u"abc"_s, {}},
        {u"'abc'"_s, {}},
        {u"0x5"_s, {}},
        {u"99999999999"_s, {}},
    };
    for (const bool exact : {false, true}) {
        for (const auto &[value, found] : cases) {
            TSqlDbsSelect select;
            select.SetMainTable(u"KATALOG"_s);
            select.fields.AddField(u"KATALOG"_s, u"K_VARI"_s);
            TStuecklistenFeld column = Column(u"KATALOG.K_SEQNR"_s);
            column.ExactSearch = exact;
            select.AddFieldCondition(db, u"KATALOG"_s, value, column);
            select.orderBy.AddOrderField(u"KATALOG"_s, u"K_VARI"_s, omAscending);
            // In an exact search the star is no wildcard, so the values that contain one find
            // nothing. All other cases have the same result in both modes.
            EXPECT_EQ(Open(select), exact && value.contains(u'*') ? QStringList() : found) << qPrintable(value);
        }
    }
}

TEST_F(Catalogue, UnreferencedChaptersAreFound)
{
    // Adds a chapter with one entry; the second argument is the chapter this entry opens, or empty
    // for none.
    const auto addEntry = [&](const QString &chapter, const QString &opens) {
        db.InsertRecord(u"KAPITEL"_s,
                        {{u"K_SPRACH"_s, u"DE"_s},
                         {u"K_KNOTEN"_s, chapter},
                         {u"K_KNVER"_s, {}},
                         {u"K_LFDNR"_s, u"1"_s},
                         {u"K_VSPRACH"_s, u"DE"_s},
                         {u"K_VKNOTEN"_s, opens},
                         {u"K_VKNVER"_s, {}}},
                        nullptr);
    };
    // Chapter 1 opens chapter 2 and nothing opens chapter 1, so only 1 is unreferenced.
    addEntry(u"1"_s, u"2"_s);
    addEntry(u"2"_s, {});
    TStuecklistenFelder columns;
    columns.AddFeld(std::make_unique<TStuecklistenFeld>(u"KAPITEL.K_KNOTEN"_s));
    TAtelionSqlSelect select;
    QStringList fields;
    select.BuildUnreferencedKapitelSelect(columns, fields, db);
    // The second value, K_VKNOTEN, is empty although the row of chapter 1 holds 2 there, so it
    // must not be read as the chapter that 1 opens. The select adds this field itself; the columns
    // ask only for K_KNOTEN.
    EXPECT_EQ(Open(select), QStringList{u"1|"_s});
    EXPECT_EQ(fields, (QStringList{u"K_KNOTEN"_s, u"K_VKNOTEN"_s}));

    TVakDokuSqlSelect documents;
    // The key consists of language, chapter and version, the last one empty here.
    documents.BuildKapitelDokuSelect(db, columns, {u"DE"_s, u"1"_s, {}});
    EXPECT_EQ(Open(documents).size(), 1);
    // Seven empty key values make a valid select that finds nothing.
    documents.BuildDokulinkDokuSelect(db, columns, QStringList(7));
    EXPECT_EQ(Open(documents).size(), 0);
}
