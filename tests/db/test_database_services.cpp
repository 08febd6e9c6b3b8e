/*
 * Exercises the database services on a catalogue that the fixture sets up anew for each test. The
 * structure tests change the description in the configuration, and the checks compare it with the
 * tables that really exist. The text tests store multilingual texts under a text number, and texts
 * with a common text id are kept equal across fields. The rest covers the form of stored values,
 * emptying tables inside a transaction, key values, blobs and the choice of a drawing variant.
 */
#include "db/database_setup.h"
#include "db/drawing_variants.h"
#include "support/catalogue/test_catalogue.h"
#include "support/test_report.h"

namespace
{
const QString partName = u"MAT.M_TEXTNR"_s;
const QString nodeName = u"STRUKT.S_TEXT"_s;

struct DatabaseServices : testing::Test, TestCatalogue {
    // A shorter name for the database of the base class, which is constructed before this
    // reference is bound.
    TVakDbs &db = database;

    // Sets both languages even if one is empty. That matters when storing: an empty text deletes
    // the language, while a language that was not set leaves the stored one alone.
    static TVakMultiSprache Texts(const QString &german, const QString &english, const QString &id = {})
    {
        TVakMultiSprache texts;
        texts.SetText(u"DE"_s, german);
        texts.SetText(u"EN"_s, english);
        texts.SetTextId(id);
        return texts;
    }
    QString Text(const QString &field, const QString &textNr, const QString &language)
    {
        // The last argument switches the fallback languages off, so a missing text comes back
        // empty and can't be hidden by another language.
        return db.GetLanguageText(field, language, textNr, false);
    }
    // The text table has a row for each language, so one text in German and English counts as two.
    int RowCount(const QString &field)
    {
        TVakRecords rows;
        return db.GetRecords(rows, TextTable, {u"S_FELD"_s}, {field});
    }
};
} // namespace

TEST_F(DatabaseServices, NewDatabasesMatchTheirDescription)
{
    QStringList messages;
    TestReport report;
    EXPECT_TRUE(db.CheckDatabaseStructure(&messages, false, report));
    const auto description = config.GetDataBaseDescription();
    // The progress moves on by one for each table of the description.
    EXPECT_EQ(report.position, description->TableCount());
    for (const TVakDataBaseTable &table : *description) {
        EXPECT_TRUE(db.CheckTableIndexes(table.name, &messages, true)) << qPrintable(table.name);
        EXPECT_TRUE(IsTableUpToDate(db, table.name)) << qPrintable(table.name);
    }
    // The list is shared by the structure check and all index checks, so one comparison at the end
    // covers them together.
    EXPECT_EQ(messages, QStringList());
}

TEST_F(DatabaseServices, DatabasesAreCreatedWholeOrInPart)
{
    db.InsertRecord(u"MAT"_s, {{u"M_MATNR"_s, u"1"_s}, {u"M_VER"_s, {}}}, nullptr);
    db.InsertRecord(u"ICONS"_s, {{u"I_ICON"_s, u"1"_s}}, nullptr);
    // Only the listed table is created anew and thereby emptied; the row in ICONS survives.
    EXPECT_TRUE(db.CreateDatabase(false, nullptr, 0, {u"MAT"_s}));
    EXPECT_TRUE(db.GetConnected());
    EXPECT_EQ(db.GetTableRecordCount(u"MAT"_s), 0);
    EXPECT_EQ(db.GetTableRecordCount(u"ICONS"_s), 1);

    // Without a list the whole database is made again, so the row in ICONS goes too. The version
    // passed in is also written to the configuration.
    EXPECT_TRUE(CreateDatabaseWithRetry(db, true, nullptr, 4.5));
    EXPECT_EQ(config.GetDataBaseVersion(), 4.5);
    EXPECT_EQ(db.GetTableRecordCount(u"ICONS"_s), 0);
    EXPECT_FALSE(db.TableExists(u"USERSETTINGS"_s)); // is younger
    // The expected structure follows the version: the missing USERSETTINGS is no difference at
    // 4.5.
    EXPECT_TRUE(db.CheckDatabaseStructure(nullptr, false));
    EXPECT_TRUE(db.CreateNewDatabase(true));
    EXPECT_EQ(config.GetDataBaseVersion(), 5.9);
    EXPECT_TRUE(db.TableExists(u"USERSETTINGS"_s));
}

TEST_F(DatabaseServices, DifferencesOfTheStructureAreNamed)
{
    TVakDataBaseDescription description;
    config.AssignDataBaseDescription(description);
    TVakDataBaseTable &mat = *description.FindTable(u"MAT"_s);
    mat.fields.emplace_back(u"M_NEW"_s);
    // Looked up only after M_NEW was appended, since a container that grows may move its elements
    // and leave older references dangling.
    TVakDataBaseField &orderNumber = *mat.FindField(u"M_BESTNR"_s);
    orderNumber.LaengenTyp = ltUserDefined;
    // Writes the changed description but leaves the table itself alone, so each call compares a
    // new size with the same column.
    const auto check = [&](int size, bool onlyLonger) {
        orderNumber.SetSize(size);
        config.WriteDataBaseDescription(description);
        QStringList messages;
        EXPECT_FALSE(db.CheckTableStructure(u"MAT"_s, &messages, onlyLonger));
        return messages.size();
    };
    // M_NEW is missing in each call and gives one message. Size 30 is longer than the column and
    // adds a second. Size 10 is shorter, which is reported only if onlyLonger is off, so the last
    // call leaves one.
    EXPECT_EQ(check(30, true), 2);
    EXPECT_EQ(check(10, false), 2);
    EXPECT_EQ(check(10, true), 1);
}

TEST_F(DatabaseServices, StructuresAreComparedToTheEnd)
{
    TVakDataBaseDescription description;
    config.AssignDataBaseDescription(description);
    for (const auto &[name, type] : {std::pair(u"M_WEIGHT"_s, dtFloat), {u"M_FILE"_s, dtPath}})
        description.AddField(u"MAT"_s, name, {}, 30, type, 0, ltUserDefined, false);
    config.WriteDataBaseDescription(description);
    // The table is created from the same description that was just written, so the check that
    // follows must find nothing to report.
    ASSERT_TRUE(db.CreateTables(description, {u"MAT"_s}, false, nullptr));
    QStringList messages;
    EXPECT_TRUE(db.CheckDatabaseStructure(&messages, false)) << qPrintable(messages.join(u'\n'));

    for (const QString &table : {u"MAT"_s, u"STRUKT"_s})
        description.FindTable(table)->fields.emplace_back(u"NEW"_s);
    config.WriteDataBaseDescription(description);
    EXPECT_FALSE(db.CheckDatabaseStructure(&messages, false));
    // One message for each of the two tables: the check goes on after the first difference.
    EXPECT_EQ(messages.size(), 2);
}

TEST_F(DatabaseServices, ValuesAreStoredInTheFormOfTheirField)
{
    struct Case {
        const char *table, *field, *value, *stored;
        bool warning;
    };
    // Words for yes and no become 1 and 0, and a decimal comma becomes a point. Text that is no
    // number is replaced by zero in the form of its field, 0 or 0.00, and only then is there a
    // warning.
    for (const Case &test : std::initializer_list<Case>{{"MAT", "M_BESTFLAG", "Ja", "1", false},
                                                        {"MAT", "M_BESTFLAG", "nein", "0", false},
                                                        {"KATALOG", "K_SEQNR", "12a", "0", true},
                                                        {"KATALOG", "K_SEQNR", "-7", "-7", false},
                                                        {"PREISE", "P_PREIS", "12,5", "12.5", false},
                                                        {"PREISE", "P_PREIS", "free", "0.00", true}}) {
        TVakRecord record = {{QLatin1StringView(test.field), QLatin1StringView(test.value)}};
        QStringList warnings;
        db.NormalizeRecordValues(QLatin1StringView(test.table), record, false, &warnings);
        EXPECT_EQ(record.Values().first(), QLatin1StringView(test.stored)) << test.value;
        EXPECT_EQ(!warnings.isEmpty(), test.warning) << test.value;
    }
}

TEST_F(DatabaseServices, TextsKeepTheirNumber)
{
    const QString textNr = db.StoreMultiSprache(partName, u"Ä1"_s, {}, Texts(u"Schraube"_s, u"Screw"_s), nullptr);
    // The number is made from the proposed key: Ä has the code C4 in hexadecimal and the 1 stays,
    // which gives C41.
    EXPECT_EQ(textNr, u"C41"_s);
    // The same key again, but without an existing number, so this is a new text. As C41 is taken,
    // it gets something put in front.
    const QString other = db.StoreMultiSprache(partName, u"Ä1"_s, {}, Texts(u"Mutter"_s, {}), nullptr);
    EXPECT_NE(other, textNr);
    EXPECT_TRUE(other.endsWith(u"_C41"_s));

    TVakMultiSprache english;
    english.SetText(u"EN"_s, u"Bolt"_s);
    // With an existing number only the languages given are replaced; the German text stays.
    EXPECT_EQ(db.StoreMultiSprache(partName, u"x"_s, textNr, english, nullptr), textNr);
    EXPECT_EQ(Text(partName, textNr, u"EN"_s), u"Bolt"_s);
    EXPECT_EQ(Text(partName, textNr, u"DE"_s), u"Schraube"_s);

    // When no language has a text left, the rows are removed and the empty result tells the caller
    // to drop the number.
    EXPECT_EQ(db.StoreMultiSprache(partName, u"x"_s, textNr, Texts({}, {}), nullptr), QString());
    EXPECT_EQ(Text(partName, textNr, u"DE"_s), QString());
    EXPECT_EQ(Text(partName, other, u"DE"_s), u"Mutter"_s);

    config.WriteStringList(u"DATABASE\\LANGUAGESFALLBACK"_s, {u"EN"_s, u"DE"_s});
    // There is no French text, and the English one is empty, so the search goes on to German, the
    // second fallback.
    EXPECT_EQ(db.GetLanguageText(partName, u"FR"_s, other, true), u"Mutter"_s);
}

TEST_F(DatabaseServices, SharedTextsStayEqual)
{
    const QString id = u"T1"_s;
    const QString part = db.StoreMultiSprache(partName, u"1"_s, {}, Texts(u"Schraube"_s, u"Screw"_s, id), nullptr);
    TVakMultiSprache french;
    french.SetText(u"FR"_s, u"Vis"_s);
    french.SetTextId(id);
    const QString node = db.StoreMultiSprache(nodeName, u"2"_s, {}, french, nullptr);
    // Only French was stored here; the German text came from the part, which has the same text id.
    EXPECT_EQ(Text(nodeName, node, u"DE"_s), u"Schraube"_s);

    // A language that one field lacks is no deletion in the others.
    db.StoreMultiSprache(partName, u"1"_s, part, Texts(u"Bolzen"_s, u"Bolt"_s, id), nullptr);
    EXPECT_EQ(Text(nodeName, node, u"DE"_s), u"Bolzen"_s);
    EXPECT_EQ(Text(nodeName, node, u"FR"_s), u"Vis"_s);
    // An empty text is one.
    db.StoreMultiSprache(partName, u"1"_s, part, Texts(u"Bolzen"_s, {}, id), nullptr);
    EXPECT_EQ(Text(nodeName, node, u"EN"_s), QString());

    db.DeleteFieldTexts(u"MAT"_s, u"M_TEXTNR"_s, part);
    EXPECT_EQ(Text(partName, part, u"DE"_s), u"Bolzen"_s); // others may use it
    // Changes the texts by their id alone and so reaches both fields, including the English text
    // that was deleted from the node before.
    StoreTextIdTexts(db, id, Texts(u"Stift"_s, u"Pin"_s, id), nullptr);
    EXPECT_EQ(Text(partName, part, u"DE"_s), u"Stift"_s);
    EXPECT_EQ(Text(nodeName, node, u"EN"_s), u"Pin"_s);
}

TEST_F(DatabaseServices, EmptyingATableLeavesOthersAlone)
{
    db.StoreMultiSprache(partName, u"1"_s, {}, Texts(u"a"_s, u"b"_s), nullptr);
    db.StoreMultiSprache(u"MATERIAL.M_TEXT"_s, u"1"_s, {}, Texts(u"a"_s, u"b"_s), nullptr);
    db.InsertRecord(u"MAT"_s, {{u"M_MATNR"_s, u"1"_s}, {u"M_VER"_s, {}}}, nullptr);
    db.InsertRecord(u"ICONS"_s, {{u"I_ICON"_s, u"1"_s}}, nullptr);
    {
        // Nothing confirms the transaction, so its destructor rolls back both the inserted icon
        // and the emptied table.
        const DbTransaction undone(db);
        db.InsertRecord(u"ICONS"_s, {{u"I_ICON"_s, u"2"_s}}, nullptr);
        db.ClearTables({u"MAT"_s});
        EXPECT_EQ(db.GetTableRecordCount(u"MAT"_s), 0);
    }
    EXPECT_EQ(db.GetTableRecordCount(u"MAT"_s), 1);
    EXPECT_EQ(RowCount(partName), 2);
    EXPECT_TRUE(DeleteTables(db, {u"MAT"_s}));
    EXPECT_EQ(db.GetTableRecordCount(u"MAT"_s), 0);
    EXPECT_EQ(db.GetTableRecordCount(u"ICONS"_s), 1);
    EXPECT_EQ(RowCount(partName), 0);
    // MATERIAL begins with MAT as well. Its texts must stay, so the match has to include the point
    // after the table name.
    EXPECT_EQ(RowCount(u"MATERIAL.M_TEXT"_s), 2);
}

TEST_F(DatabaseServices, KeyValues)
{
    const QString key = u"Key"_s;
    EXPECT_EQ(db.ReadKeyValue(key), QString());
    db.WriteKeyValue(key, u"a"_s);
    db.WriteKeyValue(key, u"b"_s);
    EXPECT_EQ(db.ReadKeyValue(key), u"b"_s);
    // A value that is too long is refused with an exception, and the earlier one stays in place.
    EXPECT_THROW(db.WriteKeyValue(key, QString(1000, u'x')), CVException);
    EXPECT_EQ(db.ReadKeyValue(key), u"b"_s);
}

TEST_F(DatabaseServices, RowsAreReadWithoutBlobs)
{
    const QStringList key = {u"I_ICON"_s};
    db.InsertOrUpdate(u"ICONS"_s, key, {u"a"_s}, {{u"I_ICON"_s, u"a"_s}}, nullptr);
    // The row exists by now, so this updates it; a second insert would make the count below 2.
    db.InsertOrUpdate(u"ICONS"_s, key, {u"a"_s}, {{u"I_HINT"_s, u"7"_s}}, nullptr);
    // The character lies outside the basic plane and takes two UTF-16 units, which must both
    // survive storing and reading.
    db.WriteBlobText(u"ICONS"_s, key, {u"a"_s}, u"I_DATA"_s, u"Text \U0001F529"_s, nullptr);
    EXPECT_EQ(db.ReadBlobText(u"ICONS"_s, key, {u"a"_s}, u"I_DATA"_s), u"Text \U0001F529"_s);
    TVakRecords records;
    db.GetRecordsWithoutBlobs(records, u"ICONS"_s, key, {u"a"_s}, true);
    ASSERT_EQ(records.Count(), 1);
    EXPECT_EQ(records.GetRecord(0).Value(u"I_HINT"_s), u"7"_s);
    EXPECT_EQ(records.GetRecord(0).Value(u"I_DATA"_s), QString());
}

TEST_F(DatabaseServices, TheBestVariantOfADrawingIsFound)
{
    struct Variant {
        QString usage, language, type;
    };
    // Three variants of one drawing: PR only in German, a plain one and a 3D one in English.
    for (const Variant &row :
         {Variant{u"PR"_s, u"DE"_s, u"tif"_s}, {{}, u"EN"_s, u"svg"_s}, {u"3D"_s, u"EN"_s, u"jt"_s}})
        db.InsertRecord(u"POOL"_s,
                        {{u"P_IMAGES"_s, u"1"_s},
                         {u"P_VER"_s, {}},
                         {u"P_SPRACH"_s, row.language},
                         {u"P_USAGE"_s, row.usage},
                         {u"P_IMGTYPE"_s, row.type}},
                        nullptr);
    const ImageVariant found = FindImageVariant(db, {u"1"_s}, u"PR"_s, u"EN"_s);
    // The language outweighs the usage: the plain English variant wins over the German PR one. The
    // kinds still name all three rows, with PR as ukOtherOtherLanguage because of its language.
    EXPECT_EQ(found.usage, QString());
    EXPECT_EQ(found.imageType, u"svg"_s);
    EXPECT_EQ(found.kinds, (std::set{uk3D, ukPlain, ukOtherOtherLanguage}));
    // A usage that no row has is an error and doesn't fall back to the plain variant.
    EXPECT_THROW(FindImageVariant(db, {u"1"_s}, u"XX"_s, {}), CVException);
    EXPECT_TRUE(MakeDrawingFileName(db, {u"1"_s}, u"3D"_s, u"EN"_s, {}, u"?"_s).endsWith(u".jt"_s));
}
