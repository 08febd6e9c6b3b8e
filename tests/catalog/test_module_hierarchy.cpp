/*
 * Checks the search through assemblies that open one another, both for the shortest way to one and
 * for everything below a root. The fixture writes the hierarchy from short strings, where "A (E)"
 * means an entry that opens A and one that opens E for other machines. Results come back as
 * strings of letters, so a whole path or set is compared at once. A filter set during a test hides
 * the bracketed entries. The last test builds a long chain and a search index that disagrees with
 * it.
 */
#include "catalog/module_hierarchy.h"
#include "support/catalogue/test_catalogue.h"

#include <gtest/gtest.h>

namespace
{
// Assemblies are single letters. An entry in brackets is for other machines.
struct Hierarchy : testing::Test, TestCatalogue {
    void Add(const QString &assembly, const QString &entries)
    {
        int number = 0;
        // Numbers the entries from 0 within one assembly. The machine goes into K_POS, the field
        // that the tests filter: "1" for plain entries and "2" for those in brackets.
        const auto add = [&](const QString &opens, const QString &machine) {
            database.InsertRecord(RowTable,
                                  {{u"K_VARI"_s, assembly},
                                   {u"K_LFDNR"_s, QString::number(number++)},
                                   {u"K_SACH"_s, opens},
                                   {u"K_POS"_s, machine}},
                                  nullptr);
        };
        // Except for the root, an assembly gets a first row that opens nothing. Thus Z exists in
        // the table although it has no entries.
        if (assembly != "0"_L1)
            add(assembly, {});
        for (const QString &entry : entries.split(u' ', Qt::SkipEmptyParts))
            add(entry.back() == u')' ? entry.mid(1, 1) : entry, entry.back() == u')' ? u"2"_s : u"1"_s);
    }
    // The path begins with the root and leaves out the target: "0E" means that 0 opens E and E
    // opens the target. Without a way it is empty.
    QString Path(const QString &root, const QString &target, bool useFilter = false)
    {
        QString path;
        for (const VersionedKey &module : FindModulePath(database, {root}, {target}, useFilter))
            path += module.number;
        return path;
    }
    // The assemblies among these that lie below the root.
    QString Below(TModuleSearchCache &cache, bool (TModuleSearchCache::*isBelow)(const VersionedKey &))
    {
        QString below;
        for (const QChar module : u"0ABCDEXYZ"_s)
            below += (cache.*isBelow)({module}) ? QString(module) : QString();
        return below;
    }
};
} // namespace

TEST_F(Hierarchy, TheShortestWayLeadsDownToAnAssembly)
{
    Add(u"0"_s, u"A (E)"_s);
    Add(u"A"_s, u"B C D"_s);
    Add(u"B"_s, u"X A"_s); // a cycle
    Add(u"C"_s, u"Z"_s);
    Add(u"D"_s, u"Z"_s);
    Add(u"E"_s, u"Z"_s);
    Add(u"X"_s, u"Y"_s);
    Add(u"Y"_s, u"Z"_s);
    Add(u"Z"_s, {});
    // That of a part, which opens nothing.
    database.InsertRecord(RowTable,
                          {{u"K_VARI"_s, u"0"_s}, {u"K_LFDNR"_s, u"9"_s}, {u"K_SACH"_s, u"Z"_s}, {u"K_ART"_s, u"1"_s}},
                          nullptr);
    EXPECT_EQ(Path(u"0"_s, u"Z"_s), u"0E"_s);
    // C and D both lead to Z in two steps. The one entered first wins.
    EXPECT_EQ(Path(u"A"_s, u"Z"_s), u"AC"_s);
    EXPECT_EQ(Path(u"0"_s, u"A"_s), u"0"_s);
    // These cannot be reached: 0 and E lie above or beside A, and the last does not exist. The
    // circle between A and B must not keep the search running.
    for (const QString &target : {u"0"_s, u"E"_s, u"missing"_s})
        EXPECT_EQ(Path(u"A"_s, target), QString()) << target.toStdString();
    AddFilter(RowTable, u"K_POS"_s, u"1"_s);
    // With the entry for E hidden, the way through A remains. C is shorter than B, X and Y.
    EXPECT_EQ(Path(u"0"_s, u"Z"_s, true), u"0AC"_s);

    // The same from above, where an assembly is used almost everywhere.
    Add(u"Q"_s, u"Z "_s.repeated(500));
    EXPECT_EQ(Path(u"0"_s, u"Z"_s), u"0E"_s);
    EXPECT_EQ(Path(u"0"_s, u"Z"_s, true), u"0AC"_s);
}

TEST_F(Hierarchy, TellsWhatLiesBelowARoot)
{
    Add(u"0"_s, u"A X"_s);
    Add(u"A"_s, u"B (C)"_s);
    Add(u"B"_s, u"D C"_s);
    Add(u"D"_s, u"B (E)"_s);
    Add(u"X"_s, u"Y D"_s);
    Add(u"Y"_s, u"X"_s);
    const auto below = &TModuleSearchCache::IsBelowRoot;
    {
        // While this pointer is held, asking again for the same root yields the same cache, and
        // another root yields a different one.
        const auto cache = GetModuleSearchCache(database, {u"A"_s});
        EXPECT_EQ(GetModuleSearchCache(database, {u"A"_s}), cache);
        EXPECT_NE(GetModuleSearchCache(database, {u"B"_s}), cache);
        // Known by looking up before all is known by looking down.
        EXPECT_FALSE(cache->IsBelowRoot({u"Y"_s}));
        EXPECT_TRUE(cache->IsBelowRoot({u"E"_s}));
        // The root counts as below itself. X, Y and 0 do not belong, although X also opens D.
        EXPECT_EQ(Below(*cache, below), u"ABCDE"_s);
        EXPECT_FALSE(cache->IsBelowRoot({}));
        // Exactly five assemblies lie below A, so the limit is strict: five is not smaller than
        // five.
        EXPECT_FALSE(cache->IsSmallerThan(5));
        EXPECT_TRUE(cache->IsSmallerThan(6));
        EXPECT_EQ(cache->GetModules(true).size(), 5);
        AddFilter(RowTable, u"K_POS"_s, u"1"_s);
        // The filter hides the entry for C in A and the one for E in D. C stays because B opens it
        // too, while E has no other way.
        EXPECT_EQ(Below(*cache, &TModuleSearchCache::IsBelowRootFiltered), u"ABCD"_s);
    }
}

TEST_F(Hierarchy, BelievesAValidIndexWhileThereIsMoreToRead)
{
    TVakRecords rows;
    // A chain in which each number opens the next, from 0 to 3000. That makes 3001 assemblies.
    for (int i = 0; i < 3000; ++i)
        rows.Add({{u"K_VARI"_s, QString::number(i)}, {u"K_LFDNR"_s, u"1"_s}, {u"K_SACH"_s, QString::number(i + 1)}});
    database.InsertRecords(RowTable, rows, nullptr);
    database.WriteKeyValue(u"SearchIndexKey"_s, u"Valid"_s);
    // The index knows only 0 and, below it, Z, which no row of the chain opens. So each answer
    // shows whether it came from the index or from the rows.
    database.InsertRecord(u"TREEID"_s, {{u"T_ID"_s, u"1"_s}, {u"T_VARI"_s, u"0"_s}}, nullptr);
    database.InsertRecord(u"TREEID"_s, {{u"T_ID"_s, u"2"_s}, {u"T_VARI"_s, u"Z"_s}}, nullptr);
    database.InsertRecord(u"TREEMOD"_s, {{u"T_PARENT"_s, u"1"_s}, {u"T_CHILD"_s, u"2"_s}}, nullptr);
    TModuleSearchCache cache(database, {u"0"_s});
    EXPECT_TRUE(cache.UsesSearchIndex());
    EXPECT_TRUE(cache.IsBelowRoot({u"Z"_s}));
    EXPECT_FALSE(cache.IsBelowRoot({u"2999"_s})); // which the index lacks
    // The index has answered, but the rows have not been read to the end.
    EXPECT_FALSE(cache.IsComplete());
    // Asking for all modules reads on and joins both sources: 3001 from the chain and Z from the
    // index.
    EXPECT_EQ(cache.GetModules(true).size(), 3002);
}
