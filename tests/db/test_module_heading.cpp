/*
 * Checks the heading of an assembly, built from a template per level in which %n stands for the
 * nth entry of a field list. One part and two assemblies that refer to it are stored, one at a
 * level without a template and one at a level with templates for two rows. The headings are then
 * compared by language, row, page options and plugin.
 */
#include "db/module_heading.h"

#include "db/field_types.h"
#include "db/plugin_hooks.h"
#include "support/catalogue/test_catalogue.h"

#include <gtest/gtest.h>

TEST(ModuleHeading, FillsTheTemplateOfTheLevel)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    TVakMultiSprache name;
    name.SetText(u"DE"_s, u"Motor %1"_s);
    name.SetText(u"EN"_s, u"Engine"_s);
    database.InsertRecord(u"MAT"_s, {{u"M_MATNR"_s, u"M-1"_s}, {u"M_VER"_s, u""_s}}, nullptr);
    database.StoreFieldMultiSprache(u"MAT"_s, {u"M_MATNR"_s, u"M_VER"_s}, {u"M-1"_s, u""_s}, u"M_TEXTNR"_s, name,
                                    nullptr);
    // Number and version are the same in K_VARI and K_SACH, K_VER and K_SVER, as in the row that
    // stands for the assembly itself.
    const auto addAssembly = [&](const QString &vari, const QString &level) {
        database.InsertRecord(u"KATALOG"_s,
                              {{u"K_VARI"_s, vari},
                               {u"K_VER"_s, u"A"_s},
                               {u"K_LFDNR"_s, u"00000"_s},
                               {u"K_SACH"_s, vari},
                               {u"K_SVER"_s, u"A"_s},
                               {u"K_EBENE"_s, level},
                               {u"K_MATNR"_s, u"M-1"_s},
                               {u"K_MVER"_s, u""_s}},
                              nullptr);
    };
    addAssembly(u"100"_s, u"PLAIN"_s);
    addAssembly(u"200"_s, u"FULL"_s);

    // "%10" is more than "%1", and what is inserted is not read again.
    const QString levels = u"DATABASE\\Stueckliste\\Ebenen\\"_s;
    // The key of a level is its K_EBENE value with a K in front, so FULL is looked up as KFULL.
    const QString level = levels + "KFULL\\"_L1;
    // This level is configured but has no heading, which leads to the built-in form of number and
    // description.
    catalogue.config.WriteString(levels + "KPLAIN\\SortFeld"_L1, u"KATALOG.K_POS"_s);
    const QString page = u"FUNCTION.PageNr"_s;
    TVakMultiSprache text;
    // %10 is the plugin's entry at the end of the list; the repeated page numbers only fill the
    // places before it. %4 is a function that is not known and gives no text.
    text.SetText(u"DE"_s, u"%10|%1\r\nSeite %2 von %3%4"_s);
    catalogue.config.WriteMultiSprache(level + "UeberschriftText"_L1, text);
    catalogue.config.WriteStringList(level + "UeberschriftFelder"_L1,
                                     {u"MAT.M_TEXTNR"_s, page, u"FUNCTION.PageCount"_s, u"FUNCTION.Other"_s, page, page,
                                      page, page, page, u"Brannok.HeaderText"_s});
    text.SetText(u"DE"_s, u"%1"_s);
    catalogue.config.WriteMultiSprache(level + "UeberschriftText2"_L1, text);
    catalogue.config.WriteStringList(level + "UeberschriftFelder2"_L1, {u"KATALOG.K_SACH"_s});

    TVisObject vis;
    vis.Init(&catalogue.config, &database);
    struct Customer : TPluginApiWrapper {
        QString GetHeaderText(const HeaderTextRequest &request) override
        {
            // Echoes the request, so the heading shows what the plugin was asked: table, field and
            // assembly number.
            return request.table + request.field + request.assembly.number;
        }
    } customer;
    const auto heading = [&](const QString &vari, const QString &language, const ModuleHeadingOptions &options = {}) {
        return BuildModuleHeading(database, vis, &customer, {}, {vari, u"A"_s}, language, language, false, options);
    };
    EXPECT_EQ(heading(u"100"_s, u"DE"_s), u"M-1 (Motor %1)"_s);
    EXPECT_EQ(heading(u"100"_s, u"EN"_s), u"M-1 (Engine)"_s);
    // The built-in form has one row only, and an assembly that does not exist gives no heading at
    // all.
    EXPECT_EQ(heading(u"100"_s, u"DE"_s, {.secondRow = true}), u""_s);
    EXPECT_EQ(heading(u"999"_s, u"DE"_s), u""_s);

    // %10 becomes BrannokHeaderText200, %1 the German description with its own %1 left alone, %2
    // the 7, %3 the 9 and %4 nothing.
    EXPECT_EQ(heading(u"200"_s, u"DE"_s, {.pageNr = u"7"_s, .pageCount = u"9"_s}),
              u"BrannokHeaderText200|Motor %1\r\nSeite 7 von 9"_s);
    EXPECT_EQ(heading(u"200"_s, u"DE"_s, {.secondRow = true}), u"200"_s);
    // The template has no English text, so the built-in form is used although the level has a
    // field list.
    EXPECT_EQ(heading(u"200"_s, u"EN"_s), u"M-1 (Engine)"_s);
    // Without plugin and page options their places stay empty, and the line break turns into one
    // space.
    EXPECT_EQ(GetModuleHeadingLine(database, vis, nullptr, {}, {u"200"_s, u"A"_s}, u"DE"_s, u"DE"_s, false),
              u"|Motor %1 Seite  von "_s);
}
