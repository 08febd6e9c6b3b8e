/*
 * Tests the tree of documentation chapters, first as a view by itself and then inside the start
 * page that shows it. The fixture writes rows of KAPITEL, sets a start chapter and reads the tree
 * back by expanding it, because children are read when an item is opened. Entries refer to other
 * chapters by K_VKNOTEN, so one chapter can appear in several places and even below itself. The
 * tests then select positions, start a document in the user's language and change the filter while
 * an item is selected.
 */
#include "serialstart/chapter_tree.h"

#include "support/sample_forms.h"

namespace
{
class ChapterTree : public SampleForms
{
protected:
    // An entry leads to a sub chapter, to a document or, when both are empty, nowhere. The number
    // fills K_LFDNR and K_SEQNR alike, so one value sets both the identity and the sequence of a
    // row.
    void InsertEntry(const QString &chapter, const QString &number, const QString &text, const QString &subChapter,
                     const QString &document = {})
    {
        Insert(u"KAPITEL"_s, {{u"K_SPRACH"_s, u"FR"_s},
                              {u"K_KNOTEN"_s, chapter},
                              {u"K_LFDNR"_s, number},
                              {u"K_SEQNR"_s, number},
                              {u"K_TEXT"_s, text},
                              {u"K_VSPRACH"_s, u"FR"_s},
                              {u"K_VKNOTEN"_s, subChapter},
                              {u"K_NR"_s, document}});
    }
    static TDokuKapitelPosition Chapter(const QString &node)
    {
        TDokuKapitelPosition position;
        position.SetNode(u"FR"_s, {node});
        return position;
    }
    // One line for each item that can be reached by opening, indented by its level.
    QString Texts(DataTreeItem &item, int level = 0)
    {
        QString texts = QString(level, u'-') + item.text(0) + u'\n';
        // Has to come before childCount, which is 0 for a chapter that has not been opened yet.
        item.setExpanded(true);
        for (int i = 0; i < item.childCount(); ++i)
            texts += Texts(*item.Child(i), level + 1);
        return texts;
    }

    // The view must be declared before the tree, since members are initialised in the order of
    // declaration and the tree is looked up inside the view.
    TVakKapitelTreeView view{&owner};
    DataTree &tree = *view.findChild<DataTree *>();
};
} // namespace

TEST_F(ChapterTree, ShowsWhatLeadsSomewhere)
{
    // X and Y refer to each other and Z has no rows. Nothing is left out because it has neither a
    // document nor a sub chapter, while Empty is shown without children, as its chapter is looked
    // into only on opening.
    InsertEntry(u"X"_s, u"1"_s, u"Manual"_s, {}, u"manual"_s);
    InsertEntry(u"X"_s, u"2"_s, u"Nothing"_s, {});
    InsertEntry(u"X"_s, u"3"_s, u"Sub"_s, u"Y"_s);
    InsertEntry(u"Y"_s, u"1"_s, u"Plan"_s, {}, u"plan"_s);
    InsertEntry(u"Y"_s, u"2"_s, u"Above"_s, u"X"_s);
    InsertEntry(u"Y"_s, u"3"_s, u"Empty"_s, u"Z"_s);
    view.SetStartPosition(Chapter(u"X"_s));
    // With Nothing left out, child 1 of the top is Sub, and child 1 of Sub is Above, which leads
    // back to X. They must not both be open at the start, or expanding by itself would run into
    // the cycle.
    EXPECT_FALSE(tree.TopItem(0)->Child(1)->isExpanded() && tree.TopItem(0)->Child(1)->Child(1)->isExpanded());
    EXPECT_EQ(Texts(*tree.TopItem(0)), u"gesamte Dokumentation\n"
                                       "-Manual\n"
                                       "-Sub\n"
                                       "--Plan\n"
                                       "--Above\n"
                                       "---Rekursion entdeckt!\n"
                                       "--Empty\n"_s);
    // A start chapter without rows still gets its top item, with a message in place of the
    // entries.
    view.SetStartPosition(Chapter(u"Z"_s));
    EXPECT_EQ(Texts(*tree.TopItem(0)), u"gesamte Dokumentation\n-In dieser Sprache gibt es keine Dokumentation.\n"_s);
}

TEST_F(ChapterTree, OpensOnlyTheTopWhenAskedTo)
{
    // Has to be written before the start position is set, because that is when the tree opens its
    // first levels.
    config.WriteBool(u"DATABASE\\Doku\\KapitelExpanded"_s, false);
    view.SetStartPosition(Chapter(u"0"_s));
    EXPECT_TRUE(tree.TopItem(0)->isExpanded());
    EXPECT_FALSE(tree.TopItem(0)->Child(0)->isExpanded());
    EXPECT_EQ(tree.TopItem(0)->Child(0)->childCount(), 0); // not read yet
}

TEST_F(ChapterTree, FindsAPositionNearTheSelection)
{
    view.SetStartPosition(Chapter(u"0"_s));
    // Walks from the selected item up to the top, putting each text in front. The first three
    // levels are cut off, so the expected paths begin with the product group.
    const auto path = [this] {
        QStringList texts;
        for (const DataTreeItem *item = tree.GetSelectedItem(); item; item = item->Parent())
            texts.prepend(item->text(0));
        return texts.mid(3).join(u'/');
    };
    TDokuKapitelPosition manuals;
    // The entry number is looked up by the document name, so the test does not depend on how the
    // sample rows are numbered.
    manuals.SetEntry(u"FR"_s, {u"LADER-SEU"_s},
                     Select(u"select K_LFDNR from KAPITEL where K_KNOTEN = 'LADER-SEU'"
                            " and K_SPRACH = 'FR' and K_NR = 'wartung-fr.pdf'"_s)
                         .value(0));
    view.SelectPosition(manuals);
    EXPECT_EQ(path(), u"Chargeurs de ferme/Chargeur de ferme HL 20/Documents de service/Plan d'entretien"_s);
    EXPECT_EQ(view.GetSelectedPosition(), manuals);
    // The chapter LADER-SEU lies below both HL 20 and HL 25. Once HL.25 is selected, the same
    // position is found below it, so the path changes although the two positions compare equal.
    view.SelectPosition(Chapter(u"HL.25"_s));
    EXPECT_EQ(view.GetSelectedPosition(), Chapter(u"HL.25"_s));
    view.SelectPosition(manuals);
    EXPECT_EQ(path(), u"Chargeurs de ferme/Chargeur de ferme HL 25/Documents de service/Plan d'entretien"_s);
    // A position that is not in the tree leaves the selection as it was.
    view.SelectPosition(Chapter(u"nowhere"_s));
    EXPECT_EQ(view.GetSelectedPosition(), manuals);

    tree.findChild<QAction *>(u"menuItemUpdate"_s)->trigger();
    EXPECT_EQ(view.GetSelectedPosition(), manuals);
}

TEST_F(ChapterTree, StartPageOpensEntriesOfTheUsersLanguage)
{
    TFormSerialStartShowKapitelTree page(&owner);
    auto &chapters = *page.GetMainPanel()->findChild<DataTree *>();
    page.SetStartParameters({}, {});
    EXPECT_EQ(chapters.topLevelItemCount(), 0); // nothing is read before the page is shown
    // Written after the start parameters but before the page becomes active. The English texts
    // below show that the language is taken at activation.
    config.WriteString(u"USER\\DokuSprache"_s, u"EN"_s);
    page.SetPageActive(true);
    ASSERT_EQ(chapters.TopItem(0)->childCount(), 2);
    EXPECT_EQ(chapters.TopItem(0)->Child(0)->text(0), u"Auental plant"_s);
    EXPECT_FALSE(page.IsEmpty());

    int starts = 0;
    page.OnStart = [&](auto &) { ++starts; };
    DataTreeItem *item = chapters.TopItem(0);
    // Activating a chapter opens it and so reads the child that the next line fetches. Six steps
    // lead down to an entry with a document, and none of them may call OnStart.
    for (int level = 0; level < 6; ++level) {
        chapters.OnActivate(*item);
        item = item->Child(0);
        ASSERT_TRUE(item);
    }
    EXPECT_EQ(starts, 0);
    chapters.OnActivate(*item);
    EXPECT_EQ(starts, 1);

    // StartSelected goes by the selection, so the item has to be made the current one first.
    chapters.Reveal(*item);
    QStringList commands;
    // Never used by name, but it must stay alive while StartSelected runs so that the command
    // reaches the list.
    const HostLog log(commands);
    EXPECT_TRUE(page.StartSelected());
    EXPECT_EQ(commands, QStringList(u"K3\tEN\tHOF-ANL\t\t00001"_s));
}

TEST_F(ChapterTree, StartPageFollowsTheFilter)
{
    TFormSerialStartShowKapitelTree page(&owner);
    page.SetApplyFilter(true);
    page.SetStartParameters({}, {});
    page.SetPageActive(true);
    auto &chapters = *page.GetMainPanel()->findChild<DataTree *>();
    const auto find = [&](const QString &text) {
        // Called for its side effect: it opens all items, and findItems can find only those that
        // have been read.
        Texts(*chapters.TopItem(0));
        return chapters.findItems(text, Qt::MatchExactly | Qt::MatchRecursive);
    };
    ASSERT_EQ(find(u"Druckbegrenzungsventil 210 bar"_s).size(), 3);
    chapters.Reveal(*static_cast<DataTreeItem *>(find(u"Wartungsplan"_s).last()));

    AddFilter(u"KAPITEL"_s, u"K_SERIEBIS"_s, u"500"_s);
    page.FilterChanged(&owner);
    // A rebuild may still be waiting in the event loop, and the tree would then be the former one.
    QApplication::processEvents();
    EXPECT_EQ(chapters.GetSelectedItem()->text(0), u"Wartungsplan"_s);
    EXPECT_EQ(find(u"Druckbegrenzungsventil 210 bar"_s).size(), 0);
}
