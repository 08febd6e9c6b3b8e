/*
 * Checks that the start settings of the viewer survive being saved and loaded, that lists of root
 * nodes replace one another completely, and that positions of diagrams are found with their
 * titles. The first two parts write to a configuration file in a temporary folder and read the
 * values back. Variants of the configuration are selected by setting the variant for reading and
 * the one for writing. The last part needs the sample catalogue.
 */
#include "catalog/viewer_start.h"

#include "support/catalogue/test_catalogue.h"

TEST(ViewerStart, ComesBackAsItWasSaved)
{
    StoredTempDir folder;
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"project.cvk"_s), true);

    // Nothing has been saved yet, so this shows the defaults: all three parts are enabled and
    // stand at their roots.
    TVakViewerStartPoint defaults;
    defaults.LoadFromConfig(config, u"DE"_s);
    EXPECT_TRUE(defaults.PartsEnabled && defaults.DokuEnabled && defaults.EDocuEnabled);
    EXPECT_FALSE(defaults.LanguageDependentDoku);
    EXPECT_TRUE(defaults.DokuPosition.IsRootNode() && defaults.EDocuPosition.IsRoot());

    TVakViewerStartPoint start;
    // The module is kept although the parts are disabled, and it must come back from the file.
    start.SetParts(false, {u"HL.20"_s, u"1"_s});
    TDokuKapitelPosition chapter;
    chapter.SetEntry(u"DE"_s, {u"LADER"_s, u"2"_s}, u"00003"_s);
    start.SetDoku(true, &chapter);
    start.LanguageDependentDoku = true;
    start.DokuRootData.SetStartPosition(u"DE"_s, false, chapter);
    TEDocuPosition diagram;
    diagram.SetToNode({u"STROM"_s, u"4"_s});
    start.SetEDocu(false, &diagram);
    // A null position changes the switch but keeps the diagram set in the line before, as the last
    // check shows.
    start.SetEDocu(true, nullptr);
    start.SaveToConfig(config);

    // Loads into a new object, so no value can be left over from the one that was saved.
    TVakViewerStartPoint loaded;
    loaded.LoadFromConfig(config, u"DE"_s);
    EXPECT_FALSE(loaded.PartsEnabled);
    EXPECT_EQ(loaded.Module, start.Module);
    EXPECT_EQ(loaded.DokuPosition, chapter);
    EXPECT_TRUE(loaded.LanguageDependentDoku);
    ASSERT_TRUE(loaded.DokuRootData.Find(u"DE"_s));
    EXPECT_FALSE(loaded.DokuRootData.Find(u"DE"_s)->Enabled);
    EXPECT_TRUE(loaded.EDocuEnabled);
    EXPECT_EQ(loaded.EDocuPosition, diagram);
}

TEST(ViewerStart, RootNodesReplaceFormerOnes)
{
    StoredTempDir folder;
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"project.cvk"_s), true);
    // Lists of two, one, two and no nodes follow each other, so a shorter list would show entries
    // left over from a longer one.
    const QList<VersionedKey> cases[] = {
        {{u"A"_s, u"1"_s}, {u"B"_s, {}}}, {{u"C"_s, {}}}, {{u"D"_s, {}}, {u"E"_s, u"2"_s}}, {}};
    for (const QList<VersionedKey> &nodes : cases) {
        WriteStrukturRootNodes(config, nodes);
        EXPECT_EQ(ReadStrukturRootNodes(config), nodes);
    }
    // A variant has its own, or none, whatever the standard configuration has.
    config.AddVariant(u"Nord"_s);
    for (const QList<VersionedKey> &standard : cases) {
        WriteStrukturRootNodes(config, standard);
        for (const QList<VersionedKey> &nodes : cases) {
            {
                // Both variants are switched, since writing and reading are directed separately.
                // They go back at the end of the block, and the check behind it reads the standard
                // configuration again.
                const QScopedValueRollback read(config.ReadVariant, u"Nord"_s);
                const QScopedValueRollback write(config.WriteVariant, u"Nord"_s);
                WriteStrukturRootNodes(config, nodes);
                // With an empty list the variant must report no nodes, and not those of the
                // standard configuration.
                EXPECT_EQ(ReadStrukturRootNodes(config), nodes);
            }
            EXPECT_EQ(ReadStrukturRootNodes(config), standard);
        }
    }

    // A single node without a name is none, and counts before lists.
    WriteStrukturRootNodes(config, cases[0]);
    // The list from the line before still has two nodes, but the empty single node is looked at
    // first.
    config.WriteString(u"DATABASE\\Rootknoten\\Struktur\\Knoten"_s, {});
    EXPECT_FALSE(HasStrukturRootNodes(config));
}

TEST(SchematicPosition, IsFoundWithItsTitle)
{
    SampleCatalogue sample;
    const struct {
        QString key, runningNumber;
        QString title; // empty: it does not exist
    } cases[] = {
        {u"0"_s, {}, u"Alle Schaltpläne"_s},
        {u"STROM"_s, {}, u"Electrical system"_s},
        {u"STROM"_s, u"00001"_s, u"Electrical system"_s},
        {u"STROM"_s, u"00009"_s, {}},
        {u"NONE"_s, {}, {}},
    };
    for (const auto &c : cases) {
        TEDocuPosition position;
        position.SetPosition({c.key}, c.runningNumber);
        // A running number makes the position an entry, whether or not it exists: "00009" is an
        // entry without a title.
        EXPECT_EQ(position.IsEntry(), !c.runningNumber.isEmpty());
        EXPECT_EQ(position.Exists(sample.database), !c.title.isEmpty());
        EXPECT_EQ(position.GetTitle(sample.database, u"EN"_s), c.title);
    }
}
