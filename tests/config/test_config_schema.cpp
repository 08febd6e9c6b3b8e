/*
 * Checks the database description that TVakConfigExe builds from the tables of a database version
 * and from the settings below DATABASE\TABLES. Tests change settings and look at the tables,
 * fields, keys and indexes that result, or write a changed description and read it back. Describe
 * fills a separate description, while GetDataBaseDescription hands out a shared one that is
 * replaced when settings change. The last tests ask for display names, number limits, user tables
 * and price settings.
 */
#include "config/config_facade.h"

#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

namespace
{
class ConfigSchema : public testing::Test
{
protected:
    ConfigSchema() { config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true); }

    // Fills a new description from the present settings at each call, apart from the shared one of
    // GetDataBaseDescription.
    TVakDataBaseDescription Describe(double version = 0)
    {
        TVakDataBaseDescription description;
        config.FillDataBaseDescription(description, version);
        return description;
    }

    StoredTempDir folder;
    TVakConfigExe config;
    const QString tables = u"DATABASE\\TABLES\\"_s;
};

// The table has to be in the description. The names come in the order of the fields, which the
// tests compare as well.
QStringList FieldNames(const TVakDataBaseDescription &description, const QString &table)
{
    QStringList names;
    for (const TVakDataBaseField &field : description.FindTable(table)->fields)
        names << field.GetName();
    return names;
}
} // namespace

TEST_F(ConfigSchema, BuiltInTablesFollowTheDatabaseVersion)
{
    QStringList names;
    const TVakDataBaseDescription old = Describe(3.0);
    for (const TVakDataBaseTable &table : old)
        names << table.name;
    EXPECT_EQ(names.join(u' '), u"MAT KATALOG SPRACHE IMAGES POOL LINKS DOKU KAPITEL DOKULINK NOTIZ BEST_H BESTELL "
                                "PREISE HISTORY STRUKT ICONS"_s);
    EXPECT_EQ(Describe(5.9).TableCount(), 48);

    // The same table differs between versions: in 5.9 the fields P_SPRACH and P_USAGE join it and
    // its primary key, which grows from two fields to four, while P_DATAWEB, P_WEBINFO and P_BEM
    // are gone.
    EXPECT_EQ(FieldNames(old, u"POOL"_s).join(u' '),
              u"P_IMAGES P_VER P_DATA P_DATAWEB P_WEBINFO P_BEM P_IMGTYPE T_STAMP"_s);
    EXPECT_EQ(old.GetPrimaryKeyFields(u"POOL"_s).join(u' '), u"P_IMAGES P_VER"_s);
    const TVakDataBaseDescription current = Describe(5.9);
    EXPECT_EQ(FieldNames(current, u"POOL"_s).join(u' '), u"P_IMAGES P_VER P_SPRACH P_USAGE P_DATA P_IMGTYPE T_STAMP"_s);
    EXPECT_EQ(current.GetPrimaryKeyFields(u"POOL"_s).join(u' '), u"P_IMAGES P_VER P_SPRACH P_USAGE"_s);

    // B_ABS12 has a caption of its own and B_ABS20 a general one. In BESTELL the number of the
    // field goes into the caption, so B_FELD20 gives Spalte20; the numbers end there.
    EXPECT_EQ(old.FindField(u"BEST_H"_s, u"B_ABS12"_s)->captionKey, u"!!Kundennummer"_s);
    EXPECT_EQ(old.FindField(u"BEST_H"_s, u"B_ABS20"_s)->captionKey, u"!!Zusatzfeld"_s);
    EXPECT_EQ(old.FindField(u"BESTELL"_s, u"B_FELD20"_s)->captionKey, u"!!Bestellung Spalte20"_s);
    EXPECT_FALSE(old.FindField(u"BESTELL"_s, u"B_FELD21"_s));
    // The test has stored no type for P_PREIS. The default 0 would come back if the program had
    // not put the type there by itself.
    EXPECT_EQ(config.ReadInteger(tables + "PREISE\\Felder\\P_PREIS\\Typ"_L1, 0), dtPrice);
}

TEST_F(ConfigSchema, ConfiguredTablesAndFieldsComeOnTop)
{
    // One attribute for all tables sets the length of material numbers; K_MATNR gets its 30 from
    // here without a size of its own.
    config.WriteIntegerAttribute(u"DATABASE\\TABLES"_s, u"DefaultLenMatNr"_s, 30);
    config.WriteInteger(tables + "KATALOG\\Felder\\K_BESTFLAG\\Size"_L1, 7); // fixed
    config.WriteInteger(tables + "KATALOG\\Felder\\K_MENGEART\\Typ"_L1, dtEnum);
    config.WriteInteger(tables + "KATALOG\\Felder\\K_POS\\Typ"_L1, dtEnum); // fixed
    config.WriteInteger(tables + "KATALOG\\Felder\\K_FARBE\\Size"_L1, 12);
    config.WriteString(tables + "KATALOG\\Felder\\K_FARBE\\Bezeichnung\\DE"_L1, u"Farbe"_s);
    config.WriteStringList(tables + "KATALOG\\UserIndexe\\Index0\\Fields"_L1, {u"K_FARBE"_s});
    config.WriteBool(tables + "KATALOG\\UserIndexe\\Index1\\Unique"_L1, true); // has no fields
    // No built-in table is called INFO, so these settings alone create it. The length type makes
    // I_LFDNR the primary key, and T_STAMP is added with size 8 though nobody has configured it.
    config.WriteInteger(tables + "INFO\\Felder\\I_LFDNR\\LaengenTyp"_L1, ltLfdnr);
    config.WriteBool(tables + "INFO\\UserOptions\\UseInFilter"_L1, true);

    const TVakDataBaseDescription description = Describe();
    EXPECT_EQ(description.FindField(u"KATALOG"_s, u"K_MATNR"_s)->GetSize(), 30);
    EXPECT_EQ(description.FindField(u"KATALOG"_s, u"K_BESTFLAG"_s)->GetSize(), 1);
    EXPECT_TRUE(description.IsEnumField(u"KATALOG"_s, u"K_MENGEART"_s));
    EXPECT_FALSE(description.IsEnumField(u"KATALOG"_s, u"K_POS"_s));
    EXPECT_EQ(description.FindField(u"KATALOG"_s, u"K_FARBE"_s)->GetSize(), 12);
    EXPECT_EQ(config.GetFieldDisplayName(u"KATALOG"_s, u"K_FARBE"_s, u"DE"_s), u"Farbe"_s);
    // Two indexes are configured, but the one without fields is left out.
    ASSERT_EQ(description.FindTable(u"KATALOG"_s)->userIndexes.size(), 1u);

    const TVakDataBaseTable *info = description.FindTable(u"INFO"_s);
    ASSERT_TRUE(info && info->IsUserTable());
    EXPECT_EQ(info->flags & dtfUseInFilter, dtfUseInFilter);
    EXPECT_EQ(description.GetPrimaryKeyFields(u"INFO"_s), QStringList{u"I_LFDNR"_s});
    EXPECT_EQ(FieldNames(description, u"INFO"_s).join(u' '), u"I_LFDNR T_STAMP"_s);
    EXPECT_EQ(info->FindField(u"T_STAMP"_s)->GetSize(), 8);
}

TEST_F(ConfigSchema, WrittenDescriptionsReadBackEqual)
{
    TVakDataBaseDescription description = Describe();
    description.AddTable(u"EXTRA"_s, {}, 6);
    description.FindTable(u"EXTRA"_s)->userOptions = {false, false, false};
    // Returns the settings that AddField creates for the type. The casts to references below throw
    // if type and class don't belong together. Each reference is used up before the next field is
    // added, so it need not outlive a change of the table.
    const auto add = [&](const QString &name, quint8 type) -> TTypeConfig & {
        return description.AddField(u"EXTRA"_s, name, {}, 20, type, 0, ltUserDefined, false).GetTypeConfig();
    };
    TVakMultiSprache visual;
    visual.SetText(u"EN"_s, u"$1-$2"_s);
    auto &format = dynamic_cast<TFormatStringTypeConfig &>(add(u"X_TEXT"_s, dtString));
    format.SetCharsToRemove(u" |-"_s);
    format.AddFormat(u"(..)(..)"_s, visual);
    format.AddFormat(u"(.)(..)"_s, visual);
    dynamic_cast<TBooleanTypeConfig &>(add(u"X_FLAG"_s, dtBoolean)).visualVariant = 3;
    auto &price = dynamic_cast<TPriceTypeConfig &>(add(u"X_PRICE"_s, dtPrice));
    price.landCode = u"CH"_s;
    price.decimals = 3;
    price.bold = true;
    auto &picture = dynamic_cast<TPictureTypeConfig &>(add(u"X_PICTURE"_s, dtPicture));
    picture.useConfiguredOrder = true;
    // A picture with position -1 is dropped on the way through the file, so one of the two comes
    // back, with its position 4.
    picture.AddPicture(u"no place"_s, -1);
    picture.AddPicture(u"oil"_s, 4);
    dynamic_cast<TEnumTypeConfig &>(add(u"X_ENUM"_s, dtEnum)).listBox = true;
    dynamic_cast<TSoEnumTypeConfig &>(add(u"X_SET"_s, dtEnumSet)).SetSeparator(u" / "_s);
    dynamic_cast<TSoEnumTypeConfig &>(add(u"X_LINES"_s, dtEnumSet)).SetLineBreak(true);
    config.WriteDataBaseDescription(description);

    const auto read = config.GetDataBaseDescription();
    // User tables are left out here; EXTRA is compared piece by piece below.
    for (const TVakDataBaseTable &table : *read)
        EXPECT_TRUE(table.IsUserTable() || table.SameDefinition(description.FindTable(table.name), false))
            << table.name.toStdString();
    const TVakDataBaseTable *extra = read->FindTable(u"EXTRA"_s);
    ASSERT_EQ(FieldNames(*read, u"EXTRA"_s).join(u' '),
              u"X_TEXT X_FLAG X_PRICE X_PICTURE X_ENUM X_SET X_LINES T_STAMP"_s);
    EXPECT_FALSE(extra->userOptions.UseInUpdate || extra->userOptions.AllwaysCopy);
    // From here on config hides the member of the fixture and gives the type settings of a field
    // in EXTRA.
    const auto config = [&](const QString &name) { return &extra->FindField(name)->GetTypeConfig(); };
    const auto *readFormat = dynamic_cast<const TFormatStringTypeConfig *>(config(u"X_TEXT"_s));
    EXPECT_EQ(readFormat->charsToRemove, u" |-"_s);
    ASSERT_EQ(readFormat->FormatCount(), 2);
    EXPECT_EQ(readFormat->GetFormatInDb(1), u"(.)(..)"_s);
    EXPECT_EQ(readFormat->GetFormatVis(1)->GetText(u"EN"_s), u"$1-$2"_s);
    EXPECT_EQ(dynamic_cast<const TBooleanTypeConfig *>(config(u"X_FLAG"_s))->visualVariant, 3);
    const auto *readPrice = dynamic_cast<const TPriceTypeConfig *>(config(u"X_PRICE"_s));
    EXPECT_EQ(readPrice->landCode, u"CH"_s);
    EXPECT_EQ(readPrice->decimals, 3);
    EXPECT_TRUE(readPrice->bold);
    const auto *readPicture = dynamic_cast<const TPictureTypeConfig *>(config(u"X_PICTURE"_s));
    ASSERT_EQ(readPicture->pictures.Count(), 1);
    EXPECT_EQ(readPicture->pictures.PositionOfName(u"oil"_s), 4);
    EXPECT_TRUE(dynamic_cast<const TEnumTypeConfig *>(config(u"X_ENUM"_s))->listBox);
    EXPECT_EQ(dynamic_cast<const TSoEnumTypeConfig *>(config(u"X_SET"_s))->GetSeparator(true, false), u" / "_s);
    EXPECT_TRUE(dynamic_cast<const TSoEnumTypeConfig *>(config(u"X_LINES"_s))->GetLineBreak());
}

TEST_F(ConfigSchema, NamesThatNoKeyCanHaveChangeNothing)
{
    config.WriteInteger(tables + "EXTRA\\Felder\\X\\Size"_L1, 3);
    TVakDataBaseDescription description;
    description.AddTable(u"TWO WORDS"_s, {}, 6);
    // The name with a blank can't become a key. It has to be refused before the first setting is
    // touched, or EXTRA, which this description doesn't contain, could already be gone when the
    // exception comes.
    EXPECT_THROW(config.WriteDataBaseDescription(description), CVException);
    EXPECT_EQ(config.ReadInteger(tables + "EXTRA\\Felder\\X\\Size"_L1, 0), 3);
}

TEST_F(ConfigSchema, DescriptionsAreSharedUntilSettingsChange)
{
    const auto first = config.GetDataBaseDescription();
    EXPECT_EQ(config.GetDataBaseDescription(), first);
    config.NotifyChanged();
    const auto second = config.GetDataBaseDescription();
    EXPECT_NE(second, first);
    // Writing a setting is enough to get a new description; NotifyChanged isn't needed for it.
    // Version 3.0 has 16 tables, while the description handed out first keeps its 48.
    config.WriteString(u"DATABASE\\Version"_s, u"3.0"_s);
    EXPECT_EQ(config.GetDataBaseDescription()->TableCount(), 16);
    EXPECT_EQ(first->TableCount(), 48);
}

TEST_F(ConfigSchema, FieldsAndTablesAnswerForTheUser)
{
    config.WriteInteger(tables + "EXTRA\\Felder\\NINE\\Size"_L1, 9);
    config.WriteInteger(tables + "EXTRA\\Felder\\TEN\\Size"_L1, 10);
    config.WriteInteger(tables + "EXTRA\\Felder\\NONE\\Size"_L1, 0);
    // Nine digits allow 999999999. Ten would allow 9999999999, which is more than an int holds, so
    // the limit is 2147483647. Size 0 sets no limit and gives the same number, and a field that
    // doesn't exist counts as one with five digits.
    const std::pair<QString, int> numbers[] = {
        {u"NINE"_s, 999999999}, {u"TEN"_s, 2147483647}, {u"NONE"_s, 2147483647}, {u"MISSING"_s, 99999}};
    for (const auto &[field, number] : numbers)
        EXPECT_EQ(config.GetFieldMaxNumber(u"EXTRA"_s, field), number) << field.toStdString();
    // An unknown field is shown by its own name, but an unknown table gives an empty text.
    EXPECT_EQ(config.GetFieldDisplayName(u"EXTRA"_s, u"MISSING"_s), u"MISSING"_s);
    EXPECT_EQ(config.GetTableDisplayName(u"MAT"_s), u"Materialstamm"_s);
    EXPECT_EQ(config.GetTableDisplayName(u"MISSING"_s), QString());

    EXPECT_TRUE(config.IsUserDataTable(u"SBADR"_s));
    // The answer depends on the version in use: SBADR counts as user data before this call and not
    // in 4.8, whereas NOTIZ does in 4.8.
    config.SetDataBaseVersion(4.8);
    EXPECT_TRUE(config.IsUserDataTable(u"NOTIZ"_s));
    EXPECT_FALSE(config.IsUserDataTable(u"SBADR"_s));
    EXPECT_FALSE(config.IsUserDataTable(u"MAT"_s));
}

TEST_F(ConfigSchema, GlobalPriceSettingsMoveIntoThePriceFields)
{
    config.WriteBool(u"VIEWER\\Preis\\PreisGlobalVisConfig"_s, true);
    config.WriteBool(u"VIEWER\\Preis\\PreisMitWKZ"_s, true);
    // While prices are off, nothing is moved and the old keys stay. The second call, with prices
    // on, reports a change and removes the old switch.
    EXPECT_FALSE(config.ChangeGlobalPriceConfig(true, true)); // prices are off
    config.WriteBool(u"VIEWER\\Preis\\aktiv"_s, true);
    EXPECT_TRUE(config.ChangeGlobalPriceConfig(true, true));
    EXPECT_FALSE(config.KeyExists(u"VIEWER\\Preis\\PreisGlobalVisConfig"_s));

    // Deleted so that the next answer can't come from the old key.
    config.DeleteKey(u"VIEWER\\Preis\\PreisMitWKZ"_s);
    EXPECT_TRUE(config.GetShowCurrencySymbol());
    EXPECT_FALSE(config.GetShowAltPriceText());
    config.WriteBool(u"VIEWER\\Preis\\FillPreis"_s, true);
    EXPECT_TRUE(config.GetShowAltPriceText());
}
