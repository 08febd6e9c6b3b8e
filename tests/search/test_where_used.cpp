/*
 * Checks the where-used search against a sample catalogue and against a small cyclic structure
 * written by hand, then the reading of substitution chains. A calculation is built from a search
 * kind, the numbers sought and the machines, and Execute runs until it returns true before the
 * result is read from the top modules downwards. That result is compared as one line of text, so
 * order and nesting are tested together. The substitution test passes one record set through
 * successive calls and inserts links between them, so its later expectations depend on the links
 * added before.
 */
#include "search/substitution.h"
#include "search/where_used.h"

#include "support/catalogue/test_catalogue.h"

namespace
{
using Calculation = TSearchPartVerwendungCalcObject;

// As "A(B(C) D)".
QString Tree(const Calculation &calculation, const QList<VersionedKey> &modules, const QList<VersionedKey> &path = {})
{
    // The recursion ends where GetChildren returns an empty list. Nothing here stops a cycle, so
    // the calculation itself has to give finite paths.
    QStringList texts;
    for (const VersionedKey &module : modules) {
        // GetChildren gets the whole path from the top, not just the module, because the children
        // of a module may depend on the way that led to it.
        const QString below = Tree(calculation, calculation.GetChildren(path + QList{module}), path + QList{module});
        texts << module.number + (below.isEmpty() ? below : u'(' + below + u')');
    }
    return texts.join(u' ');
}

} // namespace

TEST(WhereUsed, LeadsFromTheTopModulesToThePart)
{
    SampleCatalogue catalogue;
    // The expected trees name their top modules in this order. A machine that does not contain the
    // part is missing from them, as KM.10 is for 2050100.
    const QList<VersionedKey> machines = {{u"HL.20"_s}, {u"HL.25"_s}, {u"KM.10"_s}, {u"RL.40"_s}};
    const struct {
        Calculation::Kind kind;
        QString number;
        QString tree;
    } cases[] = {
        {Calculation::wuPart, u"2050100"_s,
         u"HL.20(HU-100(HY-130(HY-131))) HL.25(HU-100(HY-130(HY-131))) RL.40(HU-100(HY-130(HY-131)))"_s},
        {Calculation::wuPart, u"1010090"_s, u"HL.20(MO-100) HL.25(MO-100) KM.10(MO-100)"_s},
        {Calculation::wuPart, u"unknown"_s, {}},
        {Calculation::wuSubstitute, u"1010100"_s, u"HL.20(MO-100) HL.25(MO-100) KM.10(MO-100)"_s},
        {Calculation::wuSubstitute, u"1010200"_s, {}},
        {Calculation::wuAssembly, u"KA-100"_s, u"HL.25 KM.10 RL.40"_s},
    };
    for (const auto &[kind, number, tree] : cases) {
        Calculation calculation(catalogue.database, kind, {number}, machines);
        // No OnCancelQuery is set here, so a single call has to finish the work.
        EXPECT_TRUE(calculation.Execute(0));
        EXPECT_EQ(Tree(calculation, calculation.GetTopModules()), tree) << number.toStdString();
    }

    // The row of a part leads nobody on, though it names an assembly.
    catalogue.database.UpdateRecord(RowTable, {u"K_VARI"_s, u"K_SACH"_s}, {u"HL.20"_s, u"HU-100"_s},
                                    {{u"K_ART"_s, u"1"_s}}, nullptr);
    // HL.20 stays a top module because its row still names HU-100, but the changed K_ART closes
    // the way down. The row of HL.25 was not touched and still opens, which shows that opening is
    // decided per parent and not per child.
    Calculation closed(catalogue.database, Calculation::wuAssembly, {u"HU-100"_s}, machines);
    closed.Execute(0);
    EXPECT_TRUE(closed.GetTopModules().contains({u"HL.20"_s}));
    EXPECT_FALSE(closed.IsOpened({u"HL.20"_s}, {u"HU-100"_s}));
    EXPECT_TRUE(closed.IsOpened({u"HL.25"_s}, {u"HU-100"_s}));

    Calculation filtered(catalogue.database, Calculation::wuPart, {u"2050100"_s}, machines);
    // Rejects the rows whose parent is HL.20, so this top module must vanish from the tree below
    // while HL.25 and RL.40 keep their full paths.
    filtered.OnRecordFilter = [](const TVakRecord &row) { return row.Value(u"K_VARI"_s) != "HL.20"_L1; };
    int asked = 0;
    // The answers alternate and begin with true: queries 1, 3 and 5 ask for a stop, 2 and 4 let
    // the work go on. The loop below ends only if a new call of Execute continues where the last
    // one stopped.
    filtered.OnCancelQuery = [&] { return ++asked % 2 == 1; };
    // Starts at 1 for the final call, which returns true and is not counted in the loop. More than
    // 3 slices thus means at least three interrupted calls.
    int slices = 1;
    while (!filtered.Execute(0))
        ++slices;
    EXPECT_GT(slices, 3);
    EXPECT_EQ(Tree(filtered, filtered.GetTopModules()),
              u"HL.25(HU-100(HY-130(HY-131))) RL.40(HU-100(HY-130(HY-131)))"_s);
}

TEST(WhereUsed, EndsWhereAssembliesContainEachOther)
{
    TestCatalogue catalogue;
    // The counter gives each row its own K_LFDNR. Without it the two rows that put B into A would
    // be identical.
    int number = 0;
    for (const auto &[parent, child] :
         {std::pair{u"TOP"_s, u"A"_s}, {u"A"_s, u"B"_s}, {u"B"_s, u"A"_s}, {u"A"_s, u"A"_s}, {u"A"_s, u"B"_s}}) {
        catalogue.database.InsertRecord(u"KATALOG"_s,
                                        {{u"K_VARI"_s, parent},
                                         {u"K_VER"_s, {}},
                                         {u"K_SACH"_s, child},
                                         {u"K_SVER"_s, {}},
                                         {u"K_LFDNR"_s, QString::number(++number)}},
                                        nullptr);
    }
    // The part hangs in B alone, so each way to it has to pass through the cycle of A and B.
    catalogue.database.InsertRecord(
        u"KATALOG"_s,
        {{u"K_VARI"_s, u"B"_s}, {u"K_VER"_s, {}}, {u"K_MATNR"_s, u"x"_s}, {u"K_MVER"_s, {}}, {u"K_LFDNR"_s, u"9"_s}},
        nullptr);
    // The ways back from B to A and from A to itself must be missing from the result; otherwise
    // Tree would never return.
    Calculation calculation(catalogue.database, Calculation::wuPart, {u"x"_s}, {{u"TOP"_s}});
    EXPECT_TRUE(calculation.Execute(0));
    EXPECT_EQ(Tree(calculation, calculation.GetTopModules()), u"TOP(A(B B))"_s); // A holds B twice
}

TEST(Substitution, FollowsChainsOfSets)
{
    SampleCatalogue catalogue;
    TVakRecords records;
    // All calls share one record set. The empty result for 1010200 shows that a call replaces what
    // the former one left there.
    const auto places = [&](const QString &part, bool skipSelf = true) {
        FindSubstituteUsages(catalogue.database, records, {part}, skipSelf);
        QStringList texts;
        for (const TVakRecord &row : records)
            texts << row.Value(u"K_VARI"_s) + u':' + row.Value(u"K_MATNR"_s);
        return texts.join(u' ');
    };
    EXPECT_EQ(places(u"1010110"_s), u"MO-100:1010100 MO-100:1010090"_s); // by way of the filter between them
    EXPECT_EQ(places(u"2050300"_s), u"HY-131:2050190"_s);
    EXPECT_EQ(places(u"1010200"_s), QString());

    // Fills the fields of a chain row with defaults, then writes the given ones over them.
    // SC_ST_DEST has no default, so each caller must name it.
    const auto link = [&](const TVakRecord &row) {
        TVakRecord record = {{u"SC_VARI"_s, {}},          {u"SC_VER"_s, {}},
                             {u"SC_LFDNR"_s, {}},         {u"SC_MATNR"_s, {}},
                             {u"SC_MVER"_s, {}},          {u"SC_ST_SOURCE"_s, {}},
                             {u"SC_ST_SOURCE_VER"_s, {}}, {u"SC_BACKFLAG"_s, u"0"_s},
                             {u"SC_ST_DEST_VER"_s, {}},   {u"SC_ST_DEST_SORT"_s, u"1"_s}};
        for (int i = 0; i < row.FieldCount(); ++i)
            record.SetValue(row.GetField(i).GetName(), row.GetField(i).GetAsString());
        catalogue.database.InsertRecord(u"S_CHAIN"_s, record, nullptr);
    };
    link({{u"SC_ST_SOURCE"_s, u"FILTER-2"_s}, {u"SC_ST_DEST"_s, u"FILTER-1"_s}}); // a cycle
    // This link leads from FILTER-2 to itself. It changes nothing while skipSelf is true and adds
    // MO-200:1010200 when it is false.
    link({{u"SC_VARI"_s, u"MO-200"_s},
          {u"SC_LFDNR"_s, u"00004"_s},
          {u"SC_ST_SOURCE"_s, u"FILTER-2"_s},
          {u"SC_ST_DEST"_s, u"FILTER-2"_s}});
    EXPECT_EQ(places(u"1010110"_s), u"MO-100:1010100 MO-100:1010090"_s);
    EXPECT_EQ(places(u"1010110"_s, false), u"MO-100:1010100 MO-100:1010090 MO-200:1010200"_s);

    EXPECT_EQ(ReadPartChains(catalogue.database, records, {u"1010090"_s}), 1);
    // An empty list of parts gives no chains, rather than all of them.
    EXPECT_EQ(ReadPartChains(catalogue.database, records, {}), 0);
    // The link with sort 10 is inserted before the one with 9, and as text "10" would also come
    // first. KOLBEN-1 as the last of three records therefore shows that the numbers are compared
    // by value.
    link({{u"SC_ST_SOURCE"_s, u"FILTER-1"_s}, {u"SC_ST_DEST"_s, u"KOLBEN-1"_s}, {u"SC_ST_DEST_SORT"_s, u"10"_s}});
    link({{u"SC_ST_SOURCE"_s, u"FILTER-1"_s}, {u"SC_ST_DEST"_s, u"FILTER-3"_s}, {u"SC_ST_DEST_SORT"_s, u"9"_s}});
    ASSERT_TRUE(ReadSetChains(catalogue.database, records, {u"FILTER-1"_s}, false));
    ASSERT_EQ(records.Count(), 3);
    EXPECT_EQ(records.GetRecord(2).Value(u"SC_ST_DEST"_s), u"KOLBEN-1"_s);
    EXPECT_FALSE(ReadSetChains(catalogue.database, records, {u"FILTER-1"_s}, true));
}
