/*
 * Checks the description of database tables, their fields and indexes, and the type settings that
 * a field carries. Most tests start from the description that MakeDescription builds, and copy it
 * or ask for a mutable one when they change something. Names, logical names, lengths and keys are
 * looked up through the description, which reaches into its tables and fields. The last tests work
 * on single fields and type configurations, without any table.
 */
#include "db/model/database_description.h"

namespace
{
// The sizes are chosen to tell the length rules apart: 24 and 30 share ltMatNr, 90 is fixed, 80
// belongs to a multi-language field, and 10 is too long for a boolean. Tables must be added before
// their fields and indexes, because adding to an unknown table throws.
TVakDataBaseDescription MakeDescription()
{
    TVakDataBaseDescription description;
    description.AddTable(u"KATALOG"_s, u"!!Stücklistendaten"_s, dtfBuiltIn | dtfUseInFilter);
    description.AddField(u"KATALOG"_s, u"K_VARI"_s, {}, 24, dtString, dffBuiltIn, ltMatNr, false);
    description.AddField(u"KATALOG"_s, u"K_SACH"_s, {}, 30, dtString, dffBuiltIn, ltMatNr, false);
    description.AddField(u"KATALOG"_s, u"K_FIX"_s, {}, 90, dtString, dffFixedSize, ltMatNr, false);
    description.AddField(u"KATALOG"_s, u"K_NAME"_s, {}, 80, dtString, dffBuiltIn, ltMatNr, true);
    description.AddField(u"KATALOG"_s, u"K_FLAG"_s, {}, 10, dtBoolean, dffBuiltIn, ltTextKurz, false);
    description.AddField(u"KATALOG"_s, u"K_PREIS"_s, {}, 12, dtPrice, 0, ltUserDefined, false);
    description.AddIndex(u"KATALOG"_s, {u"K_SACH"_s}, false, false);
    description.AddIndex(u"KATALOG"_s, {u"K_VARI"_s, u"K_SACH"_s}, true, false);
    description.AddTable(u"SPRACHE"_s, {}, dtfBuiltIn);
    description.AddField(u"SPRACHE"_s, u"S_TEXTNR"_s, {}, 24, dtString, dffBuiltIn, ltMatNr, false);
    return description;
}
} // namespace

TEST(DatabaseDescription, FindsTablesAndFields)
{
    const TVakDataBaseDescription description = MakeDescription();
    // The letter case of the field may differ here, that of the table may not, and FindFieldExact
    // is strict about both.
    EXPECT_TRUE(description.FindField(u"KATALOG"_s, u"k_sach"_s));
    EXPECT_FALSE(description.FindFieldExact(u"KATALOG"_s, u"k_sach"_s));
    EXPECT_FALSE(description.FindField(u"katalog"_s, u"K_SACH"_s));
    EXPECT_TRUE(description.FindFieldByFullName(u"KATALOG.K_SACH"_s));
    EXPECT_FALSE(description.FindFieldByFullName(u"K_SACH"_s));
    EXPECT_TRUE(description.IsMultiLanguageField(u"KATALOG"_s, u"K_NAME"_s));

    // The changes go to a copy, since the description itself is const. MAT was never added, and
    // neither call may create it silently.
    TVakDataBaseDescription other = description;
    EXPECT_THROW(other.AddField(u"MAT"_s, u"M_MATNR"_s, {}, 24, dtString, 0, ltMatNr, false), CVException);
    EXPECT_THROW(other.AddIndex(u"MAT"_s, {u"M_MATNR"_s}, true, false), CVException);
}

TEST(DatabaseDescription, KnowsLogicalNames)
{
    const TVakDataBaseDescription description = MakeDescription();
    EXPECT_EQ(description.FindTable(u"KATALOG"_s)->GetAliasOrName(), u"TableModuleStruct"_s);
    EXPECT_EQ(description.FindField(u"KATALOG"_s, u"K_SACH"_s)->GetAlias(), u"ChildModule"_s);
    // A field without a logical name answers with its own name.
    EXPECT_EQ(description.FindField(u"KATALOG"_s, u"K_PREIS"_s)->GetAlias(), u"K_PREIS"_s);
    const std::array<QString, 3> cases[] = {{u"best_h"_s, u"b_empf1"_s, u"ReceiverName"_s},
                                            {u"BEST_H"_s, u"B_LIEF11"_s, u"ShipAddrwwww"_s},
                                            {u"BEST_H"_s, u"B_RECH13"_s, u"BillAddrField13"_s}};
    TVakDataBaseDescription customer;
    // The description starts empty, so the logical names must come from the table and field names
    // alone, in either letter case. BEST_H is added twice, and the second call must still return a
    // usable table.
    for (const auto &[table, field, alias] : cases) {
        EXPECT_EQ(customer.AddTable(table, {}, 0).GetAliasOrName(), u"TableOrderHeader"_s);
        EXPECT_EQ(customer.AddField(table, field, {}, 1, dtString, 0, ltUserDefined, false).GetAlias(), alias);
    }
}

TEST(DatabaseDescription, FindsTheLengthsOfFields)
{
    TVakDataBaseDescription description = MakeDescription();
    EXPECT_EQ(description.GetTypeLength(ltMatNr), 30); // neither the fixed field nor the text number counts
    // No field here has this type, so the length is a fixed one: 32 hexadecimal digits, four
    // hyphens and two braces make 38.
    EXPECT_EQ(description.GetTypeLength(ltGUID), 38);
    // This writes the type lengths back into the fields: K_VARI grows from 24 to 30 and K_FLAG
    // shrinks from 10 to 1, while the user-defined K_PREIS keeps its 12.
    description.NormalizeLengths();
    // The size is looked up anew on each call, so later changes are seen. The result of FindField
    // is not checked, so the field must exist.
    const auto sizeOf = [&](const QString &field) { return description.FindField(u"KATALOG"_s, field)->GetSize(); };
    EXPECT_EQ(sizeOf(u"K_VARI"_s), 30);
    EXPECT_EQ(sizeOf(u"K_FLAG"_s), 1);
    EXPECT_EQ(sizeOf(u"K_PREIS"_s), 12);
    // A text number fits into the field that refers to it.
    EXPECT_EQ(description.GetTextNrLength(), 30);
    // K_NAME is multi-language and holds a text number, so it drops from 80 to the text number
    // length.
    EXPECT_EQ(sizeOf(u"K_NAME"_s), 30);

    description.SetTypeLength(ltMatNr, 0); // counts as not configured
    // The new length reaches the fields at once, without another call of NormalizeLengths.
    description.SetTypeLength(ltMatNr, 40);
    EXPECT_EQ(sizeOf(u"K_SACH"_s), 40);
    EXPECT_EQ(description.GetTypeLength(ltMatNr), 40);
}

TEST(DatabaseDescription, KnowsIndexes)
{
    TVakDataBaseDescription description = MakeDescription();
    // The key fields come in the order of the index, and a table without an index gives an empty
    // list.
    EXPECT_EQ(description.GetPrimaryKeyFields(u"KATALOG"_s), QStringList({u"K_VARI"_s, u"K_SACH"_s}));
    EXPECT_EQ(description.GetPrimaryKeyFields(u"SPRACHE"_s), QStringList());

    TVakDataBaseTable &table = *description.FindTable(u"SPRACHE"_s);
    // An index in userIndexes can be the primary one too, although this table has none in its
    // built-in list.
    table.userIndexes.push_back({{u"S_TEXTNR"_s}, true, false, false});
    EXPECT_TRUE(table.userIndexes[0].IsPrimaryIndexOf(table));

    const TVakDataBaseTable &katalog = *description.FindTable(u"KATALOG"_s);
    // With the last argument false, the leading fields of a longer index are enough, and the
    // primary index also serves a request for an ordinary one. With true, both the field list and
    // the first flag must agree.
    EXPECT_TRUE(katalog.HasIndex({u"K_VARI"_s}, false, false, false, false));
    EXPECT_FALSE(katalog.HasIndex({u"K_VARI"_s}, true, false, false, true));
    EXPECT_TRUE(katalog.HasIndex({u"K_VARI"_s, u"K_SACH"_s}, true, false, false, true));
    EXPECT_FALSE(katalog.HasIndex({u"K_VARI"_s, u"K_SACH"_s}, false, false, false, true));
    // The order of the fields matters even in the lenient mode; the index on K_SACH alone does not
    // cover the pair.
    EXPECT_FALSE(katalog.HasIndex({u"K_SACH"_s, u"K_VARI"_s}, true, false, false, false));

    TVakDataBaseTable copy = katalog;
    EXPECT_TRUE(copy.SameDefinition(&katalog, false));
    // A changed caption counts as a difference unless the second argument is true. A changed index
    // counts in both cases.
    copy.GetField(0).captionKey = u"!!Baugruppe"_s;
    EXPECT_FALSE(copy.SameDefinition(&katalog, false));
    EXPECT_TRUE(copy.SameDefinition(&katalog, true));
    copy.indexes[0].Fields.append(u"K_VARI"_s);
    EXPECT_FALSE(copy.SameDefinition(&katalog, true));
}

TEST(DatabaseField, KeepsItsTypeSettings)
{
    TVakDataBaseField field(u"p_preis"_s);
    EXPECT_EQ(field.GetName(), u"P_PREIS"_s);
    field.SetFieldType(dtPrice);
    field.SetSize(12);
    dynamic_cast<TPriceTypeConfig &>(field.GetTypeConfig()).landCode = u"CH"_s;
    // Setting the type that the field already has must not replace its settings, or the CH entered
    // above would be lost.
    field.SetFieldType(dtPrice);

    TVakDataBaseField copy;
    copy = field;
    // The copy must own its settings: the original now switches to another type, and the price
    // settings read below have to survive that. The cast to a reference throws if they are of
    // another class.
    field.SetFieldType(dtEnum);
    const auto &price = dynamic_cast<const TPriceTypeConfig &>(copy.GetTypeConfig());
    EXPECT_EQ(price.landCode, u"CH"_s);
    EXPECT_EQ(price.integerWidth, 9);

    EXPECT_EQ(copy.GetDisplayText(u"DE"_s), u"P_PREIS"_s);
    copy.Bezeichnung.SetText(u"DE"_s, u"Preis"_s);
    TVakMultiSprache caption;
    // PL has no caption and receives the German one, but only in the target. The field itself
    // stays unchanged, so it still shows its name for PL.
    copy.FillDisplayTexts(caption, {u"DE"_s, u"PL"_s}, {});
    EXPECT_EQ(caption.GetTexts(), QStringList({u"Preis"_s, u"Preis"_s}));
    EXPECT_EQ(copy.GetDisplayText(u"PL"_s), u"P_PREIS"_s);
}

TEST(DateTypeConfig, ReadsFormats)
{
    TDateTypeConfig config;
    // Without this the formats set below would not be the ones in use. DE gets none and falls back
    // to day, month and four-digit year with dots.
    config.useSystemFormat = false;
    config.formats.SetText(u"EN"_s, u"yyyy\"-\"mm\"-\"dd"_s);
    config.formats.SetText(u"ES"_s, u"d\" de \"M\" de \"yy"_s);
    const struct {
        QString language, separator, mask, editMask, digits;
    } cases[] = {
        {u"DE"_s, u"."_s, u"day.month.year"_s, u"99\\.99\\.9999"_s, u"ddMMyyyy"_s},
        {u"en"_s, u"-"_s, u"year-month-day"_s, u"9999\\-99\\-99"_s, u"yyyyMMdd"_s},
        {u"ES"_s, u" de "_s, u"day de month de year"_s, u"99\\ \\d\\e\\ 99\\ \\d\\e\\ 99"_s, u"ddMMyy"_s},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(config.GetDateSeparator(c.language), c.separator);
        EXPECT_EQ(config.MaskTextWith(c.language, u"day"_s, u"year"_s, u"month"_s), c.mask);
        EXPECT_EQ(config.GetEditMask(c.language), c.editMask);
        EXPECT_EQ(config.GetDigitOrder(c.language), c.digits);
    }
    // The position counts from 1 within the digits alone: four for the year and two for the month
    // put the day at 7.
    EXPECT_EQ(config.DayPos(u"EN"_s), 7);
    EXPECT_EQ(config.GetDateFormatText(u"DE"_s, true), u"dd.MM.yyyy"_s);
}

TEST(TypeConfigs, OrderPicturesAndSeparateValues)
{
    TPicConfigs pictures;
    pictures.AddItem(u"B"_s, 1);
    pictures.AddItem(u"A"_s, 0);
    QStringList sorted;
    // Names without an entry go to the end, and repeated names are kept.
    EXPECT_TRUE(pictures.SortNames(sorted, {u"C"_s, u"A"_s, u"B"_s, u"A"_s}));
    EXPECT_EQ(sorted, QStringList({u"A"_s, u"A"_s, u"B"_s, u"C"_s}));
    pictures.AddItem(u"D"_s, 1);
    // B and D share the position 1, so their order is undecided and the result is false.
    EXPECT_FALSE(pictures.SortNames(sorted, {u"D"_s, u"B"_s}));

    TSoEnumTypeConfig set;
    EXPECT_EQ(set.GetSeparator(false, true), u", "_s);
    set.SetLineBreak(true);
    set.SetSeparator(u";"_s);
    // With line breaks on, the separator that was set is not used; the first argument chooses
    // between a blank and the HTML break.
    EXPECT_EQ(set.GetSeparator(true, true), u" "_s);
    EXPECT_EQ(set.GetSeparator(false, true), u"<br>"_s);
    set.SetLineBreak(false);
    // With the second argument false there is no separator, although the semicolon is still set.
    EXPECT_EQ(set.GetSeparator(false, false), u""_s);
}
