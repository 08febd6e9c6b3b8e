/*
 * Two groups of checks run on a small catalogue database. One builds a family F with the products
 * A and B and checks the merged parts list together with the matrix that holds an amount per part
 * and product. The other stores custom properties for a part, for a part in an assembly and for a
 * single row, and checks which texts win for a language. Rows go in through the fixture before
 * anything is loaded.
 */
#include "catalog/custom_properties.h"
#include "catalog/product_family.h"
#include "support/catalogue/test_catalogue.h"

#include <gtest/gtest.h>

namespace
{
struct ProductFamily : testing::Test, TestCatalogue {
    void AddRow(const QString &assembly, const QString &number, const QString &part, const QString &quantity,
                const QString &opens = {}, const QString &position = {})
    {
        database.InsertRecord(RowTable,
                              {{u"K_VARI"_s, assembly},
                               {u"K_LFDNR"_s, number},
                               {u"K_MATNR"_s, part},
                               {u"K_MENGE"_s, quantity},
                               {u"K_SACH"_s, opens},
                               {u"K_POS"_s, position}},
                              nullptr);
    }
};
} // namespace

TEST_F(ProductFamily, MergesThePartsOfItsProducts)
{
    for (const QString &assembly : {u"F"_s, u"A"_s, u"B"_s})
        AddRow(assembly, u"00000"_s, assembly, {}, assembly);
    // Products are the assemblies that the rows of F open. A is opened twice but gets one column,
    // so column 0 is A, column 1 is B and there is no column 2.
    AddRow(u"F"_s, u"1"_s, {}, {}, u"A"_s);
    AddRow(u"F"_s, u"2"_s, {}, {}, u"B"_s);
    AddRow(u"F"_s, u"3"_s, {}, {}, u"A"_s); // again
    // SCREW lies in the family itself and opens nothing, so it is missing from the merged parts.
    AddRow(u"F"_s, u"4"_s, u"SCREW"_s, u"1"_s);
    // Amounts are read with a comma as well as with a point: "2,5" gives 2.5 here and "3.5" gives
    // 3.5 below.
    AddRow(u"A"_s, u"100"_s, u"OIL"_s, u"2,5"_s);
    // An empty quantity counts as 1. The rows 9, 10 and 100 are also expected in numeric order,
    // which puts both seals before the oil.
    AddRow(u"A"_s, u"9"_s, u"SEAL"_s, {});
    AddRow(u"A"_s, u"10"_s, u"SEAL"_s, u"1"_s, {}, u"7"_s); // in another position
    AddRow(u"B"_s, u"1"_s, u"OIL"_s, u"2"_s);
    AddRow(u"B"_s, u"2"_s, u"OIL"_s, u"3.5"_s); // the later one counts

    TProductFamily family;
    ASSERT_TRUE(family.Load(database, {u"F"_s}));
    TProductFamilyPartList &parts = family.GetMergedParts();
    const TPartProductMatrix &matrix = parts.GetMatrix();
    QStringList table;
    for (int i = 0; i < parts.Count(); ++i) {
        table << u"%1 %2 %3 %4 %5"_s.arg(parts.GetPart(i).GetKLfdNr(), parts.GetPart(i).GetRecord().Value(u"K_MATNR"_s))
                     .arg(matrix.GetAmount(i, 0))
                     .arg(matrix.GetAmount(i, 1))
                     .arg(parts.GetPart(i).originalKeys.size());
    }
    // The seals stay apart because their positions differ. OIL is one part with three original
    // keys: row 100 of A and the rows 1 and 2 of B.
    EXPECT_EQ(table, QStringList({u"00001 SEAL 1 0 1"_s, u"00002 SEAL 1 0 1"_s, u"00003 OIL 2.5 3.5 3"_s}));
    EXPECT_EQ(parts.GetPart(2).originalKeys.first(), (TModuleId{{u"A"_s}, u"100"_s}));
    EXPECT_EQ(matrix.GetAmount(0, 2), -1);
    TPartProductMatrix copy = matrix;
    // There are three rows, 0 to 2, so row 3 cannot be exchanged. Exchanging 0 and 2 brings the
    // 2.5 of OIL to the top.
    EXPECT_FALSE(copy.ExchangeRows(1, 3));
    EXPECT_TRUE(copy.ExchangeRows(0, 2));
    EXPECT_EQ(copy.GetAmount(0, 0), 2.5);
}

TEST_F(ProductFamily, PropertiesOfAPartComeFromThreePlaces)
{
    const auto add = [this](const QString &assembly, const QString &lfdNr, const QString &part, const QString &language,
                            const QString &text) {
        database.InsertRecord(u"CUSTPROP"_s,
                              {{u"C_KVARI"_s, assembly},
                               {u"C_KLFDNR"_s, lfdNr},
                               {u"C_MATNR"_s, part},
                               {u"C_KEY"_s, u"torque"_s},
                               {u"C_SPRACH"_s, language},
                               {u"C_TEXT"_s, text}},
                              nullptr);
    };
    // A property without a language is the fallback: "10" shows in English, while German has
    // "zehn" for the same place.
    add({}, {}, u"P"_s, {}, u"10"_s);
    add({}, {}, u"P"_s, u"DE"_s, u"zehn"_s);
    add(u"A"_s, {}, u"P"_s, u"EN"_s, u"eleven"_s);
    add(u"A"_s, u"00001"_s, {}, {}, u"12"_s);
    const auto values = [this](const QString &language) {
        QStringList texts;
        for (const TCustomProperty &property :
             GetCustomProperties(database, {{u"A"_s}, u"00001"_s, {u"P"_s}}, language))
            texts << property.value;
        return texts.join(u' ');
    };
    // The order is part in the assembly, row, part alone. "eleven" is English and has no neutral
    // text beside it, so German starts with the row.
    EXPECT_EQ(values(u"DE"_s), u"12 zehn"_s);
    EXPECT_EQ(values(u"EN"_s), u"eleven 12 10"_s);
}
