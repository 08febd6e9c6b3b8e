/*
 * Two tests pin down how a parts list finds its columns and how it is read from the configuration.
 * The first builds the columns by hand and looks them up by key, by field name and as the quantity
 * column. The second writes configuration entries, loads them into a list and then checks the text
 * lookup for ways of shipping.
 */
#include "catalog/parts_list_type.h"

#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

TEST(PartsListType, FindsTheColumnThatWasMeant)
{
    TStuecklistenFelderTyp type;
    const auto add = [&](const QString &name, bool fromAbove) {
        TStuecklistenFeldTyp &column = type.Columns.emplace_back();
        column.TypNamen[lkMechanik].name = name;
        column.Verwendungsfeld = fromAbove;
        column.ExtendedBaugruppe.EbenenNo = 2;
    };
    add(u"KATALOG.K_POS"_s, true);
    add(u"KATALOG.K_MENGE"_s, false);
    EXPECT_EQ(type.Columns[0].GetKey(), u"KATALOG.K_POS.V&0200|"_s);
    // Other digits after the ampersand and another field behind the bar still lead to the column;
    // without the ".V" of a field from above, as in the next lookup, nothing is found.
    EXPECT_EQ(type.FindColumnByKey(u"KATALOG.K_POS.V&1100|EPARTLINK.EP_POS"_s), &type.Columns[0]);
    EXPECT_EQ(type.FindColumnByKey(u"KATALOG.K_POS|"_s), nullptr);
    EXPECT_EQ(type.IndexOfQuantityColumn(), 1);
    EXPECT_EQ(type.IndexOfKindFieldName(u"KATALOG.K_POS.V"_s, lkMechanik), 0);
}

TEST(PartsListType, IsReadWithTheDatabaseFields)
{
    const StoredTempDir folder;
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
    const QString key = u"DATABASE\\Korb"_s;
    config.WriteString(key + u"\\Felder\\Feld1\\TypName\\Mechanik"_s, u"MAT.M_TEXTNR"_s);
    // Feld2 is absent, so this setting lies behind a gap and must not reach the second column,
    // which is expected to be visible.
    config.WriteBool(key + u"\\Felder\\Feld3\\Visible"_s, false);
    config.WriteStringList(key + u"\\TypInfo\\Unbekannt\\Felder"_s, {u"MAT.M_MATNR"_s});
    TStuecklistenFelderTyp type;
    type.LoadFromConfig(config, key, true, false);
    ASSERT_EQ(type.Columns.size(), 2u);
    EXPECT_TRUE(type.Columns[0].TypNamen[lkMechanik].isMultiLanguage);
    EXPECT_FALSE(type.Columns[0].Text.AllTextsEmpty());
    EXPECT_TRUE(type.Columns[1].Visible);
    EXPECT_TRUE(type.AddDataInfos.FindByKind(lkMechanik));

    config.WriteStringList(u"DATABASE\\Bestellung\\Versandart\\DE"_s, {u"Post"_s, u"Spedition"_s});
    // Numbers count from 1, so "2" is the second text. "0" gives an empty text, and a number
    // beyond the list comes back unchanged.
    EXPECT_EQ(GetVersandartText(config, u"2"_s, u"DE"_s), u"Spedition"_s);
    EXPECT_EQ(GetVersandartText(config, u"0"_s, u"DE"_s), QString());
    EXPECT_EQ(GetVersandartText(config, u"7"_s, u"DE"_s), u"7"_s);
}
