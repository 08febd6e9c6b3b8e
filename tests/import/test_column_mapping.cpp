/*
 * Checks the mapping of import columns to fields: how it is kept in the settings, which mistakes
 * are reported before an import, and how a row's values reach the database by way of it. The
 * fixture's Map() builds a mapping with the system fields of the price import, and Stored() saves
 * one and reads it back. MappedTable then splits a row into plain values for the record and texts
 * stored by language. The reading of import modes is tested apart from that.
 */
#include "import/price_import.h"

#include "support/sample_forms.h"

namespace
{
const QString key = u"Import\\Felder"_s;

struct ColumnMapping : SampleForms {
    static TExcelUmsetzListe Map(const std::vector<TExcelUmsetzFeld> &columns)
    {
        TExcelUmsetzListe mapping;
        mapping.Columns = columns;
        mapping.SystemFieldDefs = PriceSystemFields();
        return mapping;
    }
    TExcelUmsetzListe Stored(const TExcelUmsetzListe &mapping)
    {
        mapping.SaveToConfig(config, key);
        // Loaded into a new object, so that nothing can be left over from the mapping that was
        // saved.
        TExcelUmsetzListe loaded;
        loaded.LoadFromConfig(config, key);
        return loaded;
    }
};
} // namespace

TEST_F(ColumnMapping, IsKeptInTheSettingsUpToTheLastColumnInUse)
{
    TExcelUmsetzFeld parts{.SystemFields = {u"DokuMat"_s}, .PropertyName = u"Farbe"_s, .PropertyLanguage = u"DE"_s};
    parts.EDocuMatFields.push_back({.FieldType = 2, .Languages = {u"DE"_s}});
    parts.EDocuMatFields.front().Texts.SetText(u"DE"_s, u"Rot"_s);
    const TExcelUmsetzListe loaded =
        Stored(Map({{.SystemFields = {u"P_KEY"_s}, .DatabaseFields = {{u" "_s, u"EN"_s}, {u"MAT.M_TEXTNR"_s, u"FR"_s}}},
                    {},
                    parts,
                    {},
                    {}}));
    // Of five columns three come back. The empty second one stays because a column's place is its
    // number in the file; the two empty ones at the end are dropped.
    ASSERT_EQ(loaded.Count(), 3);
    EXPECT_EQ(loaded.Columns[0].SystemFields, QStringList{u"P_KEY"_s});
    // The entry whose field name is a blank is left out, although it has a language.
    EXPECT_EQ(loaded.Columns[0].DatabaseFields, (std::vector<MappedField>{{u"MAT.M_TEXTNR"_s, u"FR"_s}}));
    EXPECT_TRUE(loaded.Columns[1].IsEmpty());
    EXPECT_EQ(loaded.Columns[2].PropertyName + loaded.Columns[2].PropertyLanguage, u"FarbeDE"_s);
    ASSERT_EQ(loaded.Columns[2].EDocuMatFields.size(), 1);
    EXPECT_EQ(loaded.Columns[2].EDocuMatFields.front().FieldType, 2);
    EXPECT_EQ(loaded.Columns[2].EDocuMatFields.front().Texts.GetText(u"DE"_s), u"Rot"_s);
    // Saved under the same key as the three columns above, so saving must also remove the entries
    // of a longer mapping.
    EXPECT_EQ(Stored(Map({{}, {}})).Count(), 0);
}

TEST_F(ColumnMapping, TakesOverWhatOlderProgramsStored)
{
    // Three of these names become the text field of MAT with EN, no language and FR, in the order
    // they have here. MaterialNr remains a system field.
    config.WriteStringList(key + u"\\Feld0\\SystemFelder"_s,
                           {u"BezfremdEN"_s, u"MaterialNr"_s, u"Bezeichnung"_s, u"BezfremdFR"_s});
    // Columns are read by their number, of which there are as many as there are keys.
    config.WriteStringList(key + u"\\Feld2\\SystemFelder"_s, {u"MaterialVer"_s});
    TExcelUmsetzListe mapping;
    mapping.LoadFromConfig(config, key);
    // The two keys Feld0 and Feld2 give a count of 2, so columns 0 and 1 are read: the second
    // finds nothing under Feld1 and MaterialVer is not reached.
    ASSERT_EQ(mapping.Count(), 2);
    EXPECT_EQ(mapping.Columns[0].SystemFields, QStringList{u"MaterialNr"_s});
    const QString text = u"MAT.M_TEXTNR"_s;
    EXPECT_EQ(mapping.Columns[0].DatabaseFields,
              (std::vector<MappedField>{{text, u"EN"_s}, {text, u""_s}, {text, u"FR"_s}}));
    EXPECT_TRUE(mapping.Columns[1].IsEmpty());
}

TEST_F(ColumnMapping, SaysWhatIsWrongBeforeAnImport)
{
    const TExcelUmsetzFeld text{.DatabaseFields = {{u"MAT.M_TEXTNR"_s, {}}}};
    struct {
        std::vector<TExcelUmsetzFeld> columns;
        QStringList problems;
    } const cases[] = {
        {{{.SystemFields = {u"Preis Preis"_s}}}, {}},
        {{{.DatabaseFields = {{u"PREISE.P_XY"_s, {}}}}, {.DatabaseFields = {{u"PREISE.P_XY"_s, u"EN"_s}}}},
         {u"Fehler in Preise: Das Feld \"Preis\" wurde nicht zugeordnet!"_s,
          u"Fehler in Preise: Folgende Felder sind nicht in Datenbank vorhanden"_s, u"PREISE.P_XY"_s}},
        {{{.SystemFields = {u"Preis Preis"_s}}, text, {.SystemFields = {u"Preis Preis"_s}}},
         {u"Fehler in Preise: Folgende Felder wurden mehrfach zugeordnet"_s, u"Preis (Spalte: 1,3)"_s,
          u"Fehler in Preise: Dem Feld MAT.M_TEXTNR muß eine Sprache zugeordnet werden"_s}},
        // A column says the language of each row.
        {{{.SystemFields = {u"Preis Preis"_s, LanguageColumn}}, text}, {}},
    };
    for (const auto &test : cases) {
        QStringList problems;
        // The result is true exactly when no problem is listed. The messages show the title
        // without its exclamation marks and number the columns from 1. A field unknown to the
        // database is listed once, even if two columns use it with different languages.
        EXPECT_EQ(CheckMapping(config, Map(test.columns), problems, {u"Preis Preis"_s}, u"!!Preise"_s),
                  test.problems.isEmpty());
        EXPECT_EQ(problems, test.problems) << qPrintable(problems.join(u'\n'));
    }
}

TEST_F(ColumnMapping, StoresTextsInTheLanguageOfTheColumnOrOfTheRow)
{
    const QString table = u"U_PRODTEXT"_s;
    // P_TEXT is mapped twice: one column is fixed to FR, the other takes the language from the
    // first cell of the row. P_PICTO holds no texts by language and needs none.
    const TExcelUmsetzListe mapping = Map({{.SystemFields = {LanguageColumn}},
                                           {.DatabaseFields = {{u"U_PRODTEXT.P_TEXT"_s, u"FR"_s}}},
                                           {.DatabaseFields = {{u"U_PRODTEXT.P_TEXT"_s, {}}}},
                                           {.DatabaseFields = {{u"U_PRODTEXT.P_PICTO"_s, {}}}}});
    const MappedTable mapped(config, mapping, table);
    TVakRecord record;
    mapped.FillRecord({u"DE"_s, u"Chargeur"_s, u"Lader"_s, u"HL"_s}, record);
    // Texts do not go into the record; StoreMappedTexts writes them separately.
    EXPECT_EQ(record.GetAsText(), u"P_PICTO = HL"_s);
    // A language is missing only if the column without one of its own has a text. Chargeur does
    // not count, as its column says FR.
    EXPECT_TRUE(mapped.NeedsLanguage({u""_s, u"Chargeur"_s, u"Lader"_s}));
    EXPECT_FALSE(mapped.NeedsLanguage({u""_s, u"Chargeur"_s, u""_s}));

    QStringList warnings;
    // The row ends before the P_PICTO column, so rows may have fewer cells than the mapping has
    // columns.
    mapped.StoreMappedTexts(database, {u"P_KEY"_s}, {u"LADER"_s}, {u"DE"_s, u"Chargeur"_s, u"Neue Lader"_s}, warnings);
    TVakRecord row;
    database.GetRecord(row, table, {u"P_KEY"_s}, {u"LADER"_s});
    const auto textIn = [&](const QString &language) {
        return database.GetFieldLanguageText(table, u"P_TEXT"_s, language, row.Value(u"P_TEXT"_s), false);
    };
    EXPECT_EQ(textIn(u"DE"_s), u"Neue Lader"_s);
    EXPECT_EQ(textIn(u"FR"_s), u"Chargeur"_s);
    EXPECT_EQ(textIn(u"EN"_s), u"Loaders"_s); // stays
}

TEST(ImportModes, AreReadWithoutRegardToCaseAndBlanks)
{
    // The whole word has to match: Delete-H is not taken for a delete because of its beginning.
    // Unknown and empty texts mean inserting, so a misspelt mode does not delete anything.
    const std::pair<QString, ImportMode> cases[] = {{u" update "_s, imUpdate},
                                                    {u"DELETE"_s, imDelete},
                                                    {u"Delete_H"_s, imDeleteHierarchy},
                                                    {u"Delete-H"_s, imInsert},
                                                    {u""_s, imInsert}};
    for (const auto &[text, mode] : cases)
        EXPECT_EQ(ParseImportMode(text), mode) << qPrintable(text);
}
