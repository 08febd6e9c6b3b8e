/*
 * Checks the fields that a customer extension adds to prints: values found by climbing from an
 * assembly to those that contain it, logo files written for the print, and the wrapper through
 * which prints reach the fields. The tests insert their own rows into the sample catalogue to
 * build small hierarchies and then ask for one value at a time. The field object keeps the logo
 * files between requests and removes them when it is cleared.
 */
#include "catalogprint/customer_print_fields.h"

#include "base/file_system.h"
#include "db/field_types.h"
#include "db/model/navigation_path.h"
#include "support/catalogue/test_catalogue.h"

#include <gtest/gtest.h>

namespace
{
struct CustomerFields : testing::Test {
    CustomerFields() { vis.Init(&catalogue.config, &catalogue.database); }

    // Puts inner into assembly. If both are the same, the row describes the assembly itself. The
    // given values are set last, so they add to the fixed fields or replace them.
    void AddRow(const QString &assembly, const QString &inner, const TVakRecord &values = {})
    {
        TVakRecord row = {{u"K_VARI"_s, assembly},
                          {u"K_VER"_s, {}},
                          {u"K_SACH"_s, inner},
                          {u"K_SVER"_s, {}},
                          {u"K_LFDNR"_s, u"%1"_s.arg(++rows, 5, 10, QChar(u'0'))}};
        for (int i = 0; i < values.FieldCount(); ++i)
            row.SetValue(values.Names()[i], values.Values()[i]);
        catalogue.database.InsertRecord(u"KATALOG"_s, row, nullptr);
    }
    QString Value(const QString &field, const QString &assembly, int kind = 0)
    {
        // The record is the row being printed and need not be in the database; the extension gets
        // the assembly from it.
        const TVakRecord row = {{u"K_VARI"_s, assembly}, {u"K_VER"_s, {}}, {u"K_BAUREIHE"_s, u"ABCDE"_s}};
        return fields.GetValue(
            {.table = u"Brannok"_s, .field = field, .valueKind = kind, .record = row, .language = u"EN"_s});
    }

    SampleCatalogue catalogue;
    TVisObject vis;
    CustomerPrintFields fields{catalogue.database, vis};
    int rows = 500; // the sample has no numbers like these
};
} // namespace

TEST_F(CustomerFields, ComeFromTheAssemblyAndThoseAboveIt)
{
    // Builds the chain 0, W1, S, A from the top down. W1 stands directly below 0, which makes it
    // the plant, and the row that places S in it carries the series range. S gets its type from
    // its own row.
    AddRow(u"0"_s, u"W1"_s);
    AddRow(u"W1"_s, u"S"_s, {{u"K_SERIEVON"_s, u"100"_s}, {u"K_SERIEBIS"_s, u"200"_s}});
    AddRow(u"S"_s, u"S"_s, {{u"K_EBENE"_s, u"Serie"_s}});
    AddRow(u"S"_s, u"A"_s);
    AddRow(u"A"_s, u"A"_s);
    // These contain each other.
    AddRow(u"L1"_s, u"L2"_s);
    AddRow(u"L2"_s, u"L1"_s);
    const struct {
        QString field;
        QString assembly;
        // Werk for A climbs over S to W1, and K_SerieVon for A finds the 100 where S is placed in
        // W1. W1 is above the series and gets nothing. Starting from L1 the climb meets only L1
        // and L2 and must still end, with an empty value. Series drops the third character of
        // ABCDE.
        QString value;
    } cases[] = {{u"Series"_s, u"A"_s, u"ABDE"_s},
                 {u"Sprache"_s, u"A"_s, u"EN"_s},
                 {u"Werk"_s, u"A"_s, u"W1"_s},
                 {u"K_SerieVon"_s, u"A"_s, u"100"_s},
                 {u"K_SerieBis"_s, u"S"_s, u"200"_s},
                 {u"K_SerieVon"_s, u"W1"_s, {}},
                 {u"Werk"_s, u"L1"_s, {}},
                 {u"K_SerieVon"_s, u"L1"_s, {}}};
    for (const auto &test : cases)
        EXPECT_EQ(Value(test.field, test.assembly), test.value) << qPrintable(test.field + test.assembly);
}

TEST_F(CustomerFields, EachPlantHasItsLogoUntilThePrintEnds)
{
    QStringList logos;
    for (const QString &plant : {u"W1"_s, u"W2"_s}) {
        AddRow(u"0"_s, plant);
        AddRow(plant, u"A-"_s + plant);
        AddRow(plant, u"B-"_s + plant);
        TVakRecord row = {{u"E_NAME"_s, u"Werk"_s}, {u"E_TOKEN"_s, plant}};
        catalogue.database.InsertRecord(u"ENUM"_s, row, nullptr);
        // The picture holds just the name of its plant, so the content of the file tells which
        // logo was delivered.
        catalogue.database.WriteBlobFromFile(u"ENUM"_s, {u"E_NAME"_s, u"E_TOKEN"_s}, {u"Werk"_s, plant},
                                             u"E_ICONDATA"_s, catalogue.folder.Write(plant, plant.toLatin1()), nullptr);
        constexpr int picturesOnly = 1;
        const QString logo = Value(u"LogoWerk"_s, u"A-"_s + plant, picturesOnly);
        QByteArray shown;
        ReadFileToString(logo, shown);
        EXPECT_EQ(shown, plant.toLatin1());
        // A second assembly of the same plant gets the same path, so the logo is not written again
        // for each assembly.
        EXPECT_EQ(Value(u"LogoWerk"_s, u"B-"_s + plant, picturesOnly), logo);
        logos << logo;
    }
    // The files must last as long as the print may load them, so they go here and not after each
    // request.
    fields.Clear();
    for (const QString &logo : logos)
        EXPECT_FALSE(IsExistingFile(logo));
}

TEST_F(CustomerFields, AreOfferedToPrints)
{
    TBrannokApiWrapper wrapper(fields);
    EXPECT_TRUE(wrapper.IsPluginField(0, u"Brannok"_s, u"LogoWerk"_s));
    EXPECT_TRUE(wrapper.IsTableAvailable(0, 2, 0, 1, 1));
    EXPECT_FALSE(wrapper.IsTableAvailable(0, 0, 4, 0, 1));
    // The own row of the assembly has both ends of the range, and the header joins them to
    // 100-200.
    AddRow(u"A"_s, u"A"_s, {{u"K_SERIEVON"_s, u"100"_s}, {u"K_SERIEBIS"_s, u"200"_s}});
    EXPECT_EQ(wrapper.GetHeaderText({.field = u"HeaderText2"_s, .assembly = {u"A"_s}, .path = {}}), u"100-200"_s);
    QStringList languages;
    wrapper.AdjustPrintLanguages(languages);
    EXPECT_EQ(languages, QStringList({u"DE"_s, u"EN"_s, u"ES"_s, u"FR"_s}));
}
