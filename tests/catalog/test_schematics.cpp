/*
 * Diagrams and references are checked against the sample catalogue. Titles and translated texts
 * are read first, then changed in the database to reach the fallbacks. After that come the main
 * position of an item, the items that a reference leads to along a navigation path, and the
 * assemblies that a function number leads to. Small helpers build the paths and turn results into
 * sorted lists, so that the expectations do not depend on the order of the results.
 */
#include "catalog/reference_targets.h"

#include "support/catalogue/test_catalogue.h"

namespace
{
// Adds the modules in the given order, the outermost first, with a number and no version.
TNavigationPath PathOf(const QStringList &modules)
{
    TNavigationPath path;
    for (const QString &module : modules)
        path.AddModuleId({module});
    return path;
}

// Sorted, because the order in which items are found is not part of what is checked.
QStringList ItemIds(const TEDocuFromMechanikLinks &items)
{
    QStringList ids;
    for (const TEDocuFromMechanikLink &item : items)
        ids << item.itemId;
    ids.sort();
    return ids;
}

QStringList Numbers(const TVakRecords &assemblies)
{
    QStringList numbers;
    for (const TVakRecord &assembly : assemblies)
        numbers << assembly.Value(u"K_VARI"_s);
    numbers.sort();
    return numbers;
}
} // namespace

TEST(Schematic, SpeaksTheLanguageOfTheUserOrAnotherThatItHas)
{
    SampleCatalogue sample;
    TEDocuSchematic schematic(sample.database, {u"SP-1"_s});
    EXPECT_EQ(schematic.GetSchematicTitle(u"DE"_s), u"Elektrische Anlage"_s);
    EXPECT_EQ(schematic.GetSheetTitle(u"2"_s, u"EN"_s), u"Lighting and horn"_s);
    EXPECT_EQ(schematic.GetSheetName(u"2"_s, u"DE"_s), u"2"_s);
    // Sheet 3 has no title to offer, and an unknown text has no translation. Both give an empty
    // string and not the key.
    EXPECT_EQ(schematic.GetSheetTitle(u"3"_s, u"EN"_s), QString());
    EXPECT_EQ(schematic.TranslateText(u"NO SUCH TEXT"_s, u"EN"_s), QString());
    for (int i = 0; i < 250; ++i) // more than it keeps
        schematic.TranslateText(QString::number(i), u"EN"_s);
    // Asked in Italian after many other texts went through, this one must still be translated.
    EXPECT_EQ(schematic.TranslateText(u"G2"_s, u"IT"_s), u"-G2"_s);

    // Older diagrams hold their texts themselves, as do older databases.
    sample.database.UpdateRecord(u"ESCHEMAHEAD"_s, {u"EH_SCHEMA"_s}, {u"SP-1"_s}, {{u"EH_DATAVER"_s, u"1"_s}}, nullptr);
    // The diagram is set again after the change of its header, before the title is read. With the
    // data version 1 the title is the raw text "TITLE" and no longer a translated one.
    schematic.SetSchema(sample.database, {u"SP-1"_s});
    EXPECT_EQ(schematic.GetSchematicTitle(u"DE"_s), u"TITLE"_s);

    // Without a title it is called as the structure does, where the path leads to it.
    sample.database.UpdateRecord(u"ESCHEMAHEAD"_s, {u"EH_SCHEMA"_s}, {u"SP-1"_s}, {{u"EH_TITLE"_s, {}}}, nullptr);
    EXPECT_EQ(schematic.GetSchematicTitle(u"FR"_s), u"Installation électrique"_s);
    const TNavigationPath linked = PathOf({u"HL.25"_s, u"MO-200"_s});
    EXPECT_EQ(schematic.GetSchematicTitle(u"FR"_s, &linked), u"Installation électrique"_s);
    // This path does not lead to the diagram, so the name from the structure is not used and the
    // title stays empty. Without a path, the name was found above.
    const TNavigationPath other = PathOf({u"HL.20"_s, u"MO-100"_s});
    EXPECT_EQ(schematic.GetSchematicTitle(u"FR"_s, &other), QString());
}

TEST(Schematic, KnowsTheMainPlaceOfAnItem)
{
    SampleCatalogue sample;
    QString sheet, id;
    // H2 lies on sheet 2, so both output values are filled: "2" and "H2".
    EXPECT_TRUE(FindItemMainPosition(sample.database, {{u"SP-1"_s}, u"I"_s, u"H2"_s}, sheet, id));
    EXPECT_EQ(sheet + u'/' + id, u"2/H2"_s);
    EXPECT_FALSE(FindItemMainPosition(sample.database, {{u"SP-1"_s}, u"I"_s, {}}, sheet, id));
    // An item that exists but names no main sheet has no main position either.
    sample.database.UpdateRecord(u"EITEMS"_s, {u"EI_ITEMID"_s}, {u"H2"_s}, {{u"EI_MAINSHEET"_s, {}}}, nullptr);
    EXPECT_FALSE(FindItemMainPosition(sample.database, {{u"SP-1"_s}, u"I"_s, u"H2"_s}, sheet, id));
}

TEST(Reference, LeadsToTheItemsOfTheDiagramsOnItsWay)
{
    SampleCatalogue sample;
    const TNavigationPath linked = PathOf({u"HL.25"_s, u"MO-200"_s});
    const struct {
        QString reference;
        TNavigationPath path;
        QStringList items;
    } cases[] = {
        {u"-M1"_s, linked, {u"M1"_s}},
        {u"-E1"_s, linked, {u"E1L"_s, u"E1R"_s}}, // "-E1 left" and "-E1 right", in three
                                                  // languages
        {u"-E"_s, linked, {}},
        {u"-M1"_s, PathOf({u"HL.20"_s, u"MO-100"_s}), {}},
        {u"-M1"_s, {}, {}},
    };
    for (const auto &c : cases)
        EXPECT_EQ(ItemIds(FindLinkedItems(sample.database, c.reference, c.path)), c.items) << qPrintable(c.reference);

    // Without an entry in the structure nothing leads there.
    sample.database.DeleteRecords(u"ESTRUCT"_s, {u"ES_DESTSCHEMAENTRY"_s}, {u"SP-1"_s});
    EXPECT_EQ(ItemIds(FindLinkedItems(sample.database, u"-M1"_s, linked)), QStringList());
}

// The number before the slash must match as written, so "1.0.0" does not find "01.00.00". The
// number behind the slash narrows the result, and there blanks and a leading zero do not matter:
// "/2" and " / 02" both leave MO-200.
TEST(Reference, LeadsToAssembliesByTheirFunctionNumbers)
{
    SampleCatalogue sample;
    const struct {
        QString assembly, reference;
        QStringList found;
    } cases[] = {
        {u"HY-110"_s, u"01.00.00"_s, {u"MO-100"_s, u"MO-200"_s}},
        {u"HY-110"_s, u"01.00.00/2"_s, {u"MO-200"_s}},
        {u"HY-110"_s, u"01.00.00 / 02"_s, {u"MO-200"_s}},
        {u"HY-110"_s, u"09.00.00"_s, {}},
        {u"HY-110"_s, u"1.0.0"_s, {}},
        {u"HY-110"_s, {}, {}},
        {u"HY-110"_s, u"-01.00.00"_s, {}}, // an item of a diagram
        {u"NONE"_s, u"01.00.00"_s, {}},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(Numbers(FindAssembliesByFunction(sample.database, {c.assembly}, c.reference)), c.found)
            << qPrintable(c.reference);
    }
}
