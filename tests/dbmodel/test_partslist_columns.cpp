/*
 * Checks the columns of a parts list and the levels that group them. Column lists are searched by
 * table, field, language and use, and they own both their columns and a matrix with a product
 * dialog, which is a column list itself. The tests for copying therefore change one list and look
 * at the other. A level is a column list with a key, and the description falls back to another
 * level when a key is unknown.
 */
#include "db/model/partslist_columns.h"

namespace
{
void AddColumns(TStuecklistenFelder &felder, const QStringList &names)
{
    for (const QString &name : names)
        felder.AddFeld(std::make_unique<TStuecklistenFeld>(name));
}

QStringList Names(const TStuecklistenFelder &felder)
{
    QStringList names;
    for (int i = 0; i < felder.Count(); ++i)
        names.append(felder.GetFeld(i).GetName());
    return names;
}
} // namespace

TEST(PartsListColumns, FindColumns)
{
    TStuecklistenFelder felder;
    AddColumns(felder, {u"K_POS"_s, u"KATALOG.K_POS"_s, u"MAT.M_TEXTNR"_s, u"KATALOG.K_POS"_s, u"MAT.M_TEXTNR"_s});
    // The columns at 3 and 4 repeat the names at 1 and 2, so only the use mark and the language
    // tell them apart.
    felder.GetFeld(3).Verwendungsfeld = true;
    felder.GetFeld(4).Sprache = u"EN"_s;
    felder.GetFeld(1).Visible = false;

    EXPECT_EQ(felder.IndexOfFeldByParts(u"KATALOG"_s, u"K_POS"_s), 1);
    EXPECT_EQ(felder.IndexOfFeld(u"KATALOG.K_POS"_s, true), 3);
    EXPECT_EQ(felder.IndexOfFieldName(u"K_POS"_s), 1); // a name without a table has no parts
    EXPECT_EQ(felder.IndexOfTableField(u"MAT"_s, u"M_TEXTNR"_s, 3), 4);
    EXPECT_EQ(felder.IndexOfTableFieldSprache(u"MAT"_s, u"M_TEXTNR"_s, u"EN"_s), 4);
    EXPECT_EQ(felder.IndexOfFieldName(u"M_TEXTNR"_s, 9), -1);
    EXPECT_EQ(felder.VisibleCount(), 4);
    // Column 1 is hidden, so the second visible column is the one at index 2.
    EXPECT_EQ(felder.GetVisibleFeld(1), &felder.GetFeld(2));
    EXPECT_EQ(felder.GetVisibleFeld(4), nullptr);
}

TEST(PartsListColumns, ChangeAndCopy)
{
    TStuecklistenFelder felder;
    AddColumns(felder, {u"A.1"_s, u"A.2"_s, u"A.1"_s, u"A.3"_s});
    felder.ExchangeFelder(1, 3);
    // Index 4 lies behind the last column, so this call changes nothing.
    felder.ExchangeFelder(1, 4);
    EXPECT_EQ(Names(felder), QStringList({u"A.1"_s, u"A.3"_s, u"A.1"_s, u"A.2"_s}));
    felder.matrix.SetEnabled(true);
    AddColumns(*felder.matrix.GetProductDialog(), {u"B.1"_s});
    felder.matrix.Width = 7;

    TStuecklistenFelder copy = felder;
    felder.DeleteFeldByName(u"A.1"_s);
    // Clearing also puts the matrix back to its defaults, while the copy taken before keeps its
    // width and its own dialog columns.
    felder.Clear();
    EXPECT_FALSE(felder.matrix.GetEnabled());
    EXPECT_EQ(felder.matrix.Width, 3);
    EXPECT_EQ(copy.matrix.Width, 7);
    EXPECT_EQ(Names(*copy.matrix.GetProductDialog()), QStringList({u"B.1"_s}));

    // Both columns named A.1 go, which leaves A.3; after that only C.3 is missing.
    copy.DeleteFelderNamed({u"A.1"_s, u"A.2"_s});
    AddColumns(felder, {u"A.3"_s, u"C.3"_s});
    copy.AddMissingFelder(felder);
    EXPECT_EQ(Names(copy), QStringList({u"A.3"_s, u"C.3"_s}));
    copy.matrix.SetEnabled(false);
    // Switching the matrix off and on again starts with an empty dialog.
    copy.matrix.SetEnabled(true);
    EXPECT_EQ(copy.matrix.GetProductDialog()->Count(), 0);
}

TEST(PartsListDescription, FindsLevels)
{
    TStuecklistenDescription description;
    EXPECT_EQ(description.GetEbene(u"1"_s), nullptr);
    for (const auto &[key, sortField] : {std::pair(u"1"_s, u"a"_s), {u"2"_s, u"b"_s}, {u"2"_s, u"c"_s}}) {
        TEbenenDaten ebene;
        ebene.levelKey = key;
        ebene.SortFeld = sortField;
        AddColumns(ebene, {u"KATALOG.K_POS"_s});
        description.AddEbene(ebene);
    }
    // An unknown key leads to the default level, or to the first one while no default is set. The
    // second level with key 2 has replaced the earlier one, hence c and not b below. FindEbene has
    // no such fallback.
    EXPECT_EQ(description.GetEbene(u"9"_s)->SortFeld, u"a"_s);
    description.defaultLevelKey = u"2"_s;
    const TStuecklistenDescription copy = description;
    EXPECT_EQ(copy.GetEbene(u"9"_s)->SortFeld, u"c"_s);
    EXPECT_EQ(copy.GetEbene(u"9"_s)->Count(), 1);
    EXPECT_EQ(copy.FindEbene(u"9"_s), nullptr);
}
