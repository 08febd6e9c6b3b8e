/*
 * Tests how a series and a serial number lead to a machine in the catalogue and what the user is
 * told when they do not. FindMachine starts from the number, while FindStructureNode tests just
 * the way from a module up to a start node. The answer carries the node and the module, or a
 * problem in words. Since the filter decides which rows are visible on the way, the tests change
 * rows and filters between calls and ask again. The serial number is finally tested as a filter
 * criterion of its own.
 */
#include "serialstart/machine_search.h"

#include "support/sample_forms.h"

using MachineSearch = SampleForms;

TEST_F(MachineSearch, AnswersWhatIsTyped)
{
    // A product that no node leads to, for the case that ends without a start node.
    Insert(u"U_PRODUCTS"_s, {{u"P_PARID"_s, u"3"_s}, {u"P_KEYID"_s, u"20"_s}, {u"P_MODNO"_s, u"HL.01"_s}});
    // The two inputs count as one number, so the border between them does not matter: "HL2" and
    // "00345" give HL200345 and are found. "HL2" and "345" leave the series a character short, and
    // five digits after a full series are too many.
    const struct {
        QString series, serialNumber;
        QString node;
        QString problem;
    } cases[] = {
        {u"HL20"_s, u"345"_s, u"HL.20"_s, {}},
        {u"HL20"_s, {}, u"HL.20"_s, {}},
        {u"HL2"_s, u"00345"_s, u"HL.20"_s, {}},
        {u"hl20"_s, u"1"_s, u"HL.20"_s, {}},
        {{}, {}, {}, u"zum Beispiel HL20 und 345"_s},
        {u"HL2"_s, u"345"_s, {}, u"vier Zeichen"_s},
        {u"HL20"_s, u"12345"_s, {}, u"höchstens vier Ziffern"_s},
        {u"hl30"_s, u"345"_s, {}, u"Ähnliche Baureihen: HL20, HL25"_s},
        {u"XX12"_s, u"345"_s, {}, u"Vorhandene Baureihen: HL20"_s},
        {u"HL01"_s, u"345"_s, {}, u"HL.01 hat keinen Startknoten"_s},
    };
    for (const auto &c : cases) {
        const MachineTarget target = FindMachine(database, MakeMachineNumber(c.series, c.serialNumber));
        EXPECT_EQ(target.isFound, !c.node.isEmpty()) << c.series.toStdString();
        EXPECT_EQ(target.node.number, c.node);
        // Holds for any text when no problem is expected, because every string contains the empty
        // one. The next check makes sure that there is none then.
        EXPECT_TRUE(target.problem.contains(c.problem)) << target.problem.toStdString();
        EXPECT_EQ(target.problem.isEmpty(), c.problem.isEmpty());
    }
}

TEST_F(MachineSearch, NamesTheOnlySeriesOfAMedium)
{
    database.DeleteAllRecords(u"U_PRODUCTS"_s);
    QStringList modules = {u"KM.10"_s};
    // Puts sixty modules, AB.10 to AB.69, in front of KM.10. The message has to give KM10 as its
    // example although its row is inserted last.
    for (int i = 10; i < 70; ++i) // which other media have
        modules.prepend(u"AB.%1"_s.arg(i));
    for (const QString &module : std::as_const(modules))
        Insert(u"U_PRODUCTS"_s, {{u"P_PARID"_s, u"1"_s}, {u"P_KEYID"_s, module}, {u"P_MODNO"_s, module}});
    EXPECT_TRUE(FindMachine(database, {}).problem.contains(u"zum Beispiel KM10 "_s));
}

TEST_F(MachineSearch, NeedsAVisibleWayToAStartNode)
{
    // A row lets a node open either another node or a module. Both go into S_LFDNR, so the rows of
    // one node stay distinct, such as 9M and 9N for KT.
    const auto insertNode = [this](const QString &node, const QString &opens, const QString &module,
                                   const QString &plant) {
        Insert(u"STRUKT"_s, {{u"S_KNOTEN"_s, node},
                             {u"S_LFDNR"_s, u"9"_s + opens + module},
                             {u"S_VKNOTEN"_s, opens},
                             {u"S_KVARI"_s, module},
                             {u"S_WERK"_s, plant}});
    };
    // Two ways lead up from M, one of them hidden.
    insertNode(u"M"_s, {}, u"M"_s, {});
    // Plant 02 does not pass the filter for 01 that is set below, while the empty plant in the
    // next row does.
    insertNode(u"KT"_s, u"M"_s, {}, u"02"_s);
    insertNode(u"LT"_s, u"M"_s, {}, {});
    // N lies in two nodes, the first of which is hidden.
    insertNode(u"KT"_s, {}, u"N"_s, {});
    insertNode(u"LT"_s, {}, u"N"_s, {});
    // Two nodes that contain each other.
    insertNode(u"A"_s, u"B"_s, {}, {});
    insertNode(u"B"_s, u"A"_s, {}, {});
    insertNode(u"B"_s, {}, u"C"_s, {});
    // K lies in KM.10 alone, so no other way is left once the filter hides that one.
    insertNode(u"KM.10"_s, {}, u"K"_s, {});

    const std::pair<QString, QString> cases[] = {
        {u"M"_s, {}},
        {u"N"_s, {}},
        {u"K"_s, u"K ist durch den eingestellten Filter ausgeblendet."_s},
        {u"C"_s, u"Der Weg von C zum Startknoten führt im Kreis."_s},
    };
    // Without a filter even C is found, although its way up runs in a circle.
    database.GetFilter().Clear();
    for (const auto &[module, problem] : cases)
        EXPECT_TRUE(FindStructureNode(database, {module}).isFound); // nobody looks at the way
    AddFilter(u"STRUKT"_s, u"S_WERK"_s, u"01"_s);
    for (const auto &[module, problem] : cases) {
        const MachineTarget target = FindStructureNode(database, {module});
        EXPECT_EQ(target.isFound, problem.isEmpty()) << module.toStdString();
        // Proves nothing for M and N, since every text ends with an empty one. For them the check
        // of isFound counts.
        EXPECT_TRUE(target.problem.endsWith(problem)) << target.problem.toStdString();
    }
    // The search must not stop at the hidden KT but go on to the second node.
    EXPECT_EQ(FindStructureNode(database, {u"N"_s}).node.number, u"LT"_s);

    // Now the product rows are filtered as well, which hides the HL20 but leaves the RL40 to be
    // found.
    AddFilter(u"U_PRODUCTS"_s, u"P_ANWENDUNG"_s, u"BA"_s);
    EXPECT_FALSE(FindMachine(database, u"HL200345"_s).isFound);
    EXPECT_TRUE(FindMachine(database, u"RL400345"_s).isFound);
}

TEST_F(MachineSearch, NeedsNoNodesWhereTheCatalogueBeginsWithItsPartsList)
{
    Insert(u"U_PRODUCTS"_s, {{u"P_PARID"_s, u"3"_s}, {u"P_KEYID"_s, u"20"_s}, {u"P_MODNO"_s, u"HL.99"_s}});
    database.DeleteAllRecords(u"STRUKT"_s);
    EXPECT_FALSE(FindMachine(database, u"HL200345"_s).isFound);
    // An empty list of root nodes says that the catalogue begins with its parts list. The same
    // number that failed just before is now found, with an empty node and the module HL.20.
    WriteStrukturRootNodes(config, {});
    const MachineTarget target = FindMachine(database, u"HL200345"_s);
    EXPECT_TRUE(target.isFound);
    EXPECT_TRUE(target.node.IsEmpty());
    EXPECT_EQ(target.module.number, u"HL.20"_s);
    EXPECT_FALSE(FindMachine(database, u"HL990345"_s).isFound); // has no parts list
    database.DeleteAllRecords(u"U_PRODUCTS"_s);                 // as for a machine that is newer than they
    EXPECT_TRUE(FindMachine(database, u"HL200345"_s).isFound);
}

TEST_F(MachineSearch, FiltersWithTheNumberAndTellsWhatItCannotTest)
{
    TVakFilter filter;
    filter.LoadFromConfig(config, nullptr);
    // An empty serial number switches the criterion off, and 345 switches it on with that one
    // value. The criterion Anwendung is left alone in both cases.
    ApplySerialNumber(filter, {});
    EXPECT_FALSE(filter.FindByName(u"Seriennummer"_s)->FilterAktiv);
    ApplySerialNumber(filter, u"345"_s);
    EXPECT_TRUE(filter.FindByName(u"Seriennummer"_s)->FilterAktiv);
    EXPECT_EQ(filter.FindByName(u"Seriennummer"_s)->FilterValue, QStringList(u"345"_s));
    EXPECT_TRUE(filter.FindByName(u"Anwendung"_s)->FilterValue.isEmpty());
    EXPECT_EQ(FindMissingFilterFields(config, filter), QStringList());

    config.DeleteKey(u"DATABASE\\TABLES\\KATALOG\\Felder\\K_SERIEBIS"_s);
    config.DeleteKey(u"DATABASE\\TABLES\\KATALOG\\Felder\\K_ANWENDUNG"_s); // no active criterion tests it
    // Announces the deleted field definitions before the filter is checked against them again.
    config.NotifyChanged();
    EXPECT_EQ(FindMissingFilterFields(config, filter), QStringList(u"KATALOG.K_SERIEBIS"_s));
}
