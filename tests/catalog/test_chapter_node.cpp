/*
 * Builds chapter trees in memory, saves them and checks the result through a freshly loaded tree
 * or direct table queries, because the tree being edited would also show what was not saved.
 * StoreChildren is called once for each level, the parent before its children, while moving,
 * renaming and hierarchic copying reach the tables without such a call. The fixture supplies the
 * configuration, the database, a folder for documents and an empty German root. Several tests let
 * two entries open one chapter or lead back to a chapter above, so that deleting and copying have
 * to cope with shared chapters and cycles.
 */
#include "catalog/chapter_node.h"

#include "support/catalogue/test_catalogue.h"

namespace
{
struct Chapters : testing::Test, TestCatalogue {
    Chapters()
    {
        config.WriteStringList(u"DATABASE\\LANGUAGES"_s, {u"DE"_s, u"EN"_s});
        config.SetPdfPath(folder.Path(u"Docu"_s));
        QDir().mkpath(folder.Native(u"Docu"_s));
        root.CreateRootNode(database, u"DE"_s);
    }
    // Lists the direct children in their order and does not descend, so tests of deeper levels
    // pass the node in question.
    QStringList Titles(TDokuKnoten &node)
    {
        QStringList titles;
        for (int i = 0; i < node.ChildCount(); ++i)
            titles << node.GetChild(i).GetChildTitle();
        return titles;
    }
    // Loads a new tree on each call, so unsaved changes in root do not show up. It sees the top
    // level of DE alone.
    QStringList StoredTitles()
    {
        TKapitelKnoten stored;
        stored.CreateRootNode(database, u"DE"_s);
        return Titles(stored);
    }

    TKapitelKnoten root;
};
} // namespace

TEST_F(Chapters, KeepTheirOrderAndWhatOthersChange)
{
    // The same steps have to work with both version settings. Rows and root are reset after the
    // switch; otherwise the second pass would start with the three entries left by the first.
    for (const double version : {5.9, 4.5}) {
        config.SetDataBaseVersion(version);
        database.DeleteAllRecords(u"KAPITEL"_s);
        root.CreateRootNode(database, u"DE"_s);
        for (const QString &title : {u"A"_s, u"C"_s})
            root.AddTitleChild(true, title);
        // Index 1 lies between A at 0 and C at 1, which gives A, B, C.
        root.AddTitleChild(true, u"B"_s, 1);
        root.StoreChildren(nullptr);
        EXPECT_EQ(StoredTitles(), (QStringList{u"A"_s, u"B"_s, u"C"_s})) << version;

        // A second tree works on the same rows. Its new title and its D are saved while root still
        // holds the state from before.
        TKapitelKnoten other;
        other.CreateRootNode(database, u"DE"_s);
        other.GetChild(0).SetChildTitle(u"A2"_s);
        other.AddTitleChild(true, u"D"_s);
        other.StoreChildren(nullptr);
        // In root, A, B, C becomes C, A, B, so index 2 is now B and that is the entry deleted.
        root.MoveChild(2, 0);
        root.DeleteChild(2);
        root.StoreChildren(nullptr);
        // C, the first entry and D remain. Saving root may remove what was deleted in root, but
        // not D, a row that root has never loaded.
        EXPECT_EQ(StoredTitles().count(), 3) << version;
        EXPECT_TRUE(StoredTitles().contains(u"D"_s)) << version;
        EXPECT_FALSE(StoredTitles().contains(u"B"_s)) << version;
    }
}

TEST_F(Chapters, AreDeletedWithWhatNothingElseOpens)
{
    TDokuKnoten &manual = root.AddTitleChild(true, u"Manual"_s);
    // AddTitleChild returns the new node, so the chained call puts "Filter" into the chapter of
    // "Oil", not beside it.
    manual.AddTitleChild(true, u"Oil"_s).AddTitleChild(true, u"Filter"_s);
    root.StoreChildren(nullptr);
    manual.StoreChildren(nullptr);
    manual.GetChild(0).StoreChildren(nullptr);
    // A second entry opens the chapter of "Oil", and one in it leads back to the manual.
    TDokuKnoten &again = root.AddTitleChild(true, u"Oil again"_s);
    again.SetChildChapter(manual.GetChild(0).GetChildChapter());
    root.StoreChildren(nullptr);
    TDokuKnoten &back = manual.GetChild(0).AddTitleChild(true, u"Back"_s);
    back.SetChildChapter(manual.GetChildChapter());
    manual.GetChild(0).StoreChildren(nullptr);

    TKapitelKnoten stored;
    stored.CreateRootNode(database, u"DE"_s);
    // The path is "Manual", "Oil", "Back", as "Filter" has index 0. "Back" opens a chapter that is
    // already above it and so counts as recursion. "Oil again" shares its chapter with another
    // entry, but not with one above it.
    EXPECT_TRUE(stored.GetChild(0).GetChild(0).GetChild(1).IsRecursion());
    EXPECT_FALSE(stored.GetChild(1).IsRecursion());
    // This title is not saved, and the check of the stored titles below shows that DeleteEntry
    // does not write it either.
    stored.GetChild(1).SetChildTitle(u"unsaved"_s);
    EXPECT_TRUE(stored.GetChild(1).DeleteEntry(false));
    // The results differ: true for "Oil again", whose row stays, and false for "Manual", whose row
    // goes.
    EXPECT_FALSE(stored.GetChild(0).DeleteEntry(false));
    EXPECT_EQ(StoredTitles(), QStringList(u"Oil again"_s));
    // "Oil again" still opens the chapter that holds "Filter", so deleting "Manual" must not take
    // it along.
    EXPECT_TRUE(database.RecordExists(u"KAPITEL"_s, {u"K_TEXT"_s}, {u"Filter"_s}));
}

TEST_F(Chapters, TakeFilesAsDocumentsOnce)
{
    // Adding the same file twice gives two entries for one document. The other file has the same
    // name but different content, so it is stored as a(1).txt: three entries, two documents. The
    // titles keep the name of the source file.
    const QString file = folder.Write(u"in/a.txt"_s, "one");
    root.AddDocumentChild(database, file, true);
    root.AddDocumentChild(database, file, true);
    root.AddDocumentChild(database, folder.Write(u"other/a.txt"_s, "two"), true);
    root.StoreChildren(nullptr);
    EXPECT_EQ(StoredTitles(), (QStringList{u"a.txt"_s, u"a.txt"_s, u"a.txt"_s}));
    EXPECT_EQ(folder.Read(u"Docu/a(1).txt"_s), "two");
    EXPECT_EQ(database.GetTableRecordCount(u"DOKU"_s), 2);

    // The document is loaded under its old key before it gets the new one. Update must then carry
    // the new number into both entries that open it; the third entry belongs to the other
    // document.
    TBasisDokument document;
    ASSERT_TRUE(document.LoadDocument(database, {u"DE"_s, {u"a.txt"_s}}));
    document.SetKey({u"DE"_s, {u"b.txt"_s}});
    document.Update(database, nullptr);
    TVakRecords rows;
    EXPECT_EQ(database.GetRecords(rows, u"KAPITEL"_s, {u"K_NR"_s}, {u"b.txt"_s}), 2);

    // An entry with a title of its own keeps that.
    database.UpdateRecord(u"KAPITEL"_s, {u"K_LFDNR"_s}, {rows.GetRecord(0).Value(u"K_LFDNR"_s)},
                          {{u"K_TEXT"_s, u"Own"_s}}, nullptr);
    document.SetTitel(u"New"_s);
    document.Update(database, nullptr);
    // The rows are read again because the old ones hold the titles from before the update. They
    // are compared as a set since the query asks for no order.
    database.GetRecords(rows, u"KAPITEL"_s, {u"K_NR"_s}, {u"b.txt"_s});
    EXPECT_EQ(QSet({rows.GetRecord(0).Value(u"K_TEXT"_s), rows.GetRecord(1).Value(u"K_TEXT"_s)}),
              QSet({u"Own"_s, u"New"_s}));
}

TEST_F(Chapters, AreCopiedWithAllBelowEvenIntoThemselves)
{
    // "Oil" and "Oil again" open the same chapter, in which "Back" leads to the manual again.
    TDokuKnoten &manual = root.AddTitleChild(true, u"Manual"_s);
    TDokuKnoten &oil = manual.AddTitleChild(true, u"Oil"_s);
    TDokuKnoten &back = oil.AddTitleChild(true, u"Back"_s);
    back.SetChildChapter(manual.GetChildChapter());
    manual.AddTitleChild(true, u"Oil again"_s).SetChildChapter(oil.GetChildChapter());
    // All three levels are saved before the copy is made, so the new tree below can load originals
    // and copy alike.
    root.StoreChildren(nullptr);
    manual.StoreChildren(nullptr);
    oil.StoreChildren(nullptr);

    // The target "Oil" lies inside the copied manual. The affix goes to titles and chapter
    // numbers.
    oil.AddHierarchicCopy(manual, {.affix = u"-B"_s, .decorateTitle = true});
    TKapitelKnoten stored;
    stored.CreateRootNode(database, u"DE"_s);
    TDokuKnoten &copy = stored.GetChild(0).GetChild(0).GetChild(1);
    EXPECT_EQ(copy.GetChildTitle(), u"Manual-B"_s);
    EXPECT_EQ(copy.GetChildChapter().key.number, manual.GetChildChapter().key.number + u"-B"_s);
    ASSERT_EQ(Titles(copy), (QStringList{u"Oil-B"_s, u"Oil again-B"_s}));
    // A shared chapter is copied once, and both copied entries open that one copy.
    EXPECT_EQ(copy.GetChild(0).GetChildChapter(), copy.GetChild(1).GetChildChapter());
    // "Oil" itself now holds "Back" and the copy, but its own copy has just "Back-B". Taking the
    // new copy along would nest it without end.
    ASSERT_EQ(Titles(copy.GetChild(0)), QStringList(u"Back-B"_s));
    // Links within the copied part lead to the copy, not back to the original.
    EXPECT_EQ(copy.GetChild(0).GetChild(0).GetChildChapter(), copy.GetChildChapter());

    TDokuLinkKnoten links;
    links.InitEmpty(database);
    links.SetOwner({u"G"_s}, {});
    links.CreateRootNode(database, u"DE"_s);
    links.AddChildAndStore(manual);
    EXPECT_EQ(Titles(links.GetChild(0)), (QStringList{u"Oil"_s, u"Oil again"_s}));
    // A chapter without entries must still arrive as a chapter.
    TDokuKnoten &empty = root.AddTitleChild(true, u"Empty"_s);
    root.StoreChildren(nullptr);
    EXPECT_TRUE(links.AddChildAndStore(empty).IsChapter());
}

TEST_F(Chapters, KeepNoOldNumberWhenTheyAreMovedOrRenamed)
{
    TDokuKnoten &manual = root.AddTitleChild(true, u"Manual"_s);
    manual.AddTitleChild(true, u"Oil"_s).AddTitleChild(false, u"Filter"_s);
    root.AddTitleChild(true, u"Archive"_s);
    root.StoreChildren(nullptr);
    manual.StoreChildren(nullptr);
    manual.GetChild(0).StoreChildren(nullptr);
    // The key is kept by value, because the rename below replaces it. The STRUKT row then gives
    // the rename a reference outside KAPITEL to update.
    const VersionedKey old = manual.GetChild(0).GetChildChapter().key;
    database.InsertRecord(u"STRUKT"_s, {{u"S_KNOTEN"_s, u"0"_s}, {u"S_TYP"_s, u"D"_s}, {u"S_KVARI"_s, old.number}},
                          nullptr);

    // A chapter cannot be moved into one of its own descendants.
    EXPECT_THROW(manual.GetChild(0).MoveHere(manual), CVException);
    TKapitelKnoten stored;
    stored.CreateRootNode(database, u"DE"_s);
    stored.GetChild(1).MoveHere(manual.GetChild(0));
    // "Oil" is now the first entry of "Archive". The number of the manual is taken, so this rename
    // fails and the next one still starts from the old number.
    EXPECT_THROW(stored.GetChild(1).GetChild(0).RenameChapter(manual.GetChildChapter().key), CVException);
    stored.GetChild(1).GetChild(0).RenameChapter({u"OIL"_s, u"2"_s});

    stored.CreateRootNode(database, u"DE"_s);
    EXPECT_EQ(stored.GetChild(0).ChildCount(), 0);
    EXPECT_EQ(Titles(stored.GetChild(1).GetChild(0)), QStringList(u"Filter"_s));
    // The old number has to vanish from the rows inside the chapter, from the entry that opens it
    // and from the structure.
    for (const auto &[table, field] :
         {std::pair(u"KAPITEL"_s, u"K_KNOTEN"_s), {u"KAPITEL"_s, u"K_VKNOTEN"_s}, {u"STRUKT"_s, u"S_KVARI"_s}})
        EXPECT_FALSE(database.RecordExists(table, {field}, {old.number})) << qPrintable(field);
    EXPECT_TRUE(database.RecordExists(u"STRUKT"_s, {u"S_KVARI"_s, u"S_KVER"_s}, {u"OIL"_s, u"2"_s}));
}

TEST_F(Chapters, HaveTheSameNumberInSeveralLanguages)
{
    const auto addChapter = [&](const QString &language, const QString &title) -> std::unique_ptr<TDokuKnoten> {
        TKapitelKnoten top;
        top.CreateRootNode(database, language);
        top.AddTitleChild(true, title);
        top.StoreChildren(nullptr);
        // The local tree ends with the call, so the caller gets a clone of the entry just
        // appended.
        return top.GetChild(top.ChildCount() - 1).Clone();
    };
    const auto manual = addChapter(u"EN"_s, u"Manual"_s);
    manual->RenameChapter({u"MO-1"_s});
    const auto german = addChapter(u"DE"_s, u"Handbuch"_s);
    german->RenameChapter({u"MO-1"_s});
    EXPECT_EQ(german->GetChildChapter(), (LocalizedKey{u"DE"_s, {u"MO-1"_s}}));
    // MO-1 may exist once in each language, and DE already has it.
    EXPECT_THROW(addChapter(u"DE"_s, u"Noch eins"_s)->RenameChapter({u"MO-1"_s}), CVException);

    // Both change together, so that neither language may have the new number.
    addChapter(u"EN"_s, u"Other"_s)->RenameChapter({u"MO-2"_s});
    // MO-2 is free in DE but taken in EN. MO-3 is free in both, and renaming the German chapter
    // changes the English entry too.
    EXPECT_THROW(german->RenameChapter({u"MO-2"_s}), CVException);
    german->RenameChapter({u"MO-3"_s});
    EXPECT_TRUE(database.RecordExists(u"KAPITEL"_s, {u"K_VSPRACH"_s, u"K_VKNOTEN"_s}, {u"EN"_s, u"MO-3"_s}));
}

TEST_F(Chapters, ThatNothingOpensAreFound)
{
    root.AddTitleChild(true, u"Manual"_s).AddTitleChild(false, u"Oil"_s);
    root.StoreChildren(nullptr);
    root.GetChild(0).StoreChildren(nullptr);
    // The row lies in chapter LOST, which no entry opens. It is in EN, so the search for orphans
    // has to look beyond DE.
    database.InsertRecord(u"KAPITEL"_s,
                          {{u"K_SPRACH"_s, u"EN"_s}, {u"K_KNOTEN"_s, u"LOST"_s}, {u"K_TEXT"_s, u"Lost"_s}}, nullptr);
    TKapitelKnoten orphans;
    orphans.CreateRootOfOrphans(database);
    EXPECT_EQ(Titles(orphans), QStringList(u"Lost"_s));
    root.GetChild(0).SetChildChapter({});
    root.StoreChildren(nullptr);
    // Without its link, the chapter of "Manual" is an orphan as well. The second call must replace
    // the earlier result, or there would be three titles instead of two.
    orphans.CreateRootOfOrphans(database);
    EXPECT_EQ(Titles(orphans).size(), 2);

    // A new chapter that gets their number has them in it.
    TKapitelKnoten english;
    english.CreateRootNode(database, u"EN"_s);
    TDokuKnoten &found = english.AddTitleChild(true, u"Found"_s);
    english.StoreChildren(nullptr);
    // Unlike a number that an entry already opens, that of an orphaned chapter can be taken over.
    // The node shows the new content without being loaded again.
    found.RenameChapter({u"LOST"_s});
    EXPECT_EQ(Titles(found), QStringList(u"Lost"_s));
}

TEST_F(Chapters, AreNotStoredInAnUnknownLanguage)
{
    TDokuKnoten &entry = root.AddTitleChild(false, u"Oil"_s);
    entry.SetDocuKey({u"??"_s, {u"oil.pdf"_s}});
    EXPECT_THROW(root.StoreChildren(nullptr), CVException);
    // The error is attached to the entry at fault and names the field and its value. No row may be
    // left behind by the failed save.
    EXPECT_EQ(entry.Errors.GetError(0).Details, QStringList(u" K_DSPRACH : ??"_s));
    EXPECT_EQ(database.GetTableRecordCount(u"KAPITEL"_s), 0);
}

TEST_F(Chapters, OfTwoOwnersNeverMix)
{
    for (const QString &module : {u"G"_s, u"M"_s}) {
        TDokuLinkKnoten links;
        links.InitEmpty(database);
        links.SetOwner({module}, {});
        links.CreateRootNode(database, u"DE"_s);
        // In the second pass the entry of G is already stored, yet M must start empty. Two rows at
        // the end show that M did not replace it either.
        EXPECT_EQ(links.ChildCount(), 0);
        links.AddTitleChild(false, module);
        links.StoreChildren(nullptr);
    }
    EXPECT_EQ(database.GetTableRecordCount(u"DOKULINK"_s), 2);
}
