/*
 * Checks DataTree with a catalogue of a hundred lazy assemblies. OnExpand makes the children when
 * an item opens, OnLoad supplies the text when an item comes into view, and OnSelect and OnCheck
 * report what the user does. The parts count themselves, so a test sees when children are made and
 * when they are destroyed. Loading happens while events are processed, so the tests of it wait
 * with WaitUntil instead of looking at once.
 */
#include "ui/data_tree.h"

#include "support/event_loop.h"
#include "support/scripted_user.h"

#include <QtTest/QTest>

namespace
{
// Raises the given counter while it lives and lowers it when destroyed. It holds a reference, so
// the counter has to outlive all parts.
struct Part : TreeItemData {
    explicit Part(int &count) : count(count) { ++count; }
    ~Part() override { --count; }
    int &count;
};

// A hundred assemblies below the catalogue; each has as many parts as its number says.
struct Assemblies : testing::Test {
    Assemblies()
    {
        tree.OnExpand = [this](DataTreeItem &item) {
            // The catalogue has no parent and gets nothing here. An assembly gets as many parts as
            // its position says: number 3 gets "Teil 0" to "Teil 2", number 0 none.
            for (int i = 0; item.Parent() && i < item.Parent()->indexOfChild(&item); ++i)
                tree.Add(&item, u"Teil %1"_s.arg(i), {}, std::make_unique<Part>(parts));
        };
        top = tree.Add(nullptr, u"Katalog"_s);
        // They have neither text nor children yet; being lazy, they can be opened all the same.
        for (int i = 0; i < 100; ++i)
            tree.Add(top)->SetLazy(true);
        top->setExpanded(true);
        tree.resize(300, 400);
    }

    // Declared before the tree: the tree destroys its parts, and they still count down here.
    int parts = 0;
    DataTree tree;
    DataTreeItem *top = nullptr;
};
} // namespace

TEST_F(Assemblies, GetTheirChildrenWhenTheyOpen)
{
    // Asks the model, as the view does before it draws the arrow for opening. The catalogue is row
    // 0 at the top level.
    const auto canOpen = [this](int item) {
        return tree.model()->hasChildren(tree.model()->index(item, 0, tree.model()->index(0, 0)));
    };
    EXPECT_TRUE(canOpen(0));
    for (int i : {0, 3, 5})
        top->Child(i)->setExpanded(true);
    // 0 + 3 + 5 parts. Assembly 0 turned out to be empty on opening, so it can no longer be
    // opened.
    EXPECT_EQ(parts, 8);
    EXPECT_FALSE(canOpen(0));
    EXPECT_EQ(top->Child(3)->Child(2)->text(0), u"Teil 2"_s);
    EXPECT_TRUE(top->Child(3)->Child(2)->Get<Part>());
    // An item without data of this type gives null.
    EXPECT_FALSE(top->Child(3)->Get<Part>());
    // Destroys the five parts of this assembly together with their items; the three of assembly 3
    // are left.
    top->Child(5)->DeleteChildren();
    EXPECT_EQ(parts, 3);
    tree.clear();
    EXPECT_EQ(parts, 0);
}

TEST_F(Assemblies, LoadWhileTheyAreInView)
{
    QStringList loaded;
    tree.OnLoad = [&](DataTreeItem &item) {
        item.setText(0, u"Baugruppe %1"_s.arg(top->indexOfChild(&item)));
        loaded << item.text(0);
    };
    // Nothing is loaded before the tree is shown.
    EXPECT_EQ(top->Child(7)->text(0), u"..."_s);
    tree.show();
    EXPECT_TRUE(WaitUntil([&] { return top->Child(7)->text(0) == "Baugruppe 7"_L1; }));
    tree.Reveal(*top->Child(99));
    EXPECT_TRUE(WaitUntil([&] { return loaded.contains(u"Baugruppe 99"_s); }));
    // The tree is 400 pixels high and was looked at in two places, at the top and at the end, so
    // far fewer than all hundred may have been loaded, and none of them twice.
    EXPECT_LT(loaded.size(), 60);
    EXPECT_EQ(loaded.removeDuplicates(), 0);

    // One message for all.
    ScriptedUser user;
    user.Expect(u"Keine Verbindung"_s);
    // Fails for each item in view, but the user is to see a single message.
    tree.OnLoad = [&](DataTreeItem &) { throw CVException(u"Keine Verbindung"_s); };
    tree.Reveal(*top->Child(50));
    EXPECT_TRUE(WaitUntil([&] { return !user.shown.isEmpty(); }));
    // Leaves 20 ms of event processing in which a second message could appear; hiding the tree
    // marks the end of that time.
    QTimer::singleShot(20, [&] { tree.hide(); });
    EXPECT_TRUE(WaitUntil([&] { return tree.isHidden(); }));
}

TEST_F(Assemblies, TellWhatIsSelectedAndChecked)
{
    QStringList told;
    tree.OnSelect = [&] { told << (tree.GetSelectedItem() ? tree.GetSelectedItem()->text(0) : u"-"_s); };
    tree.OnCheck = [&](DataTreeItem &item, int) { told << (item.checkState(0) == Qt::Checked ? u"an"_s : u"aus"_s); };
    tree.show();
    top->Child(2)->setExpanded(true);
    DataTreeItem *part = top->Child(2)->Child(1);
    // A check mark set by code is not reported. Reveal selects the part ("Teil 1"), the first
    // Space removes the mark ("aus"), the second does nothing as the box is disabled, and clearing
    // the tree ends the selection ("-").
    part->SetCheck(Qt::Checked);
    tree.Reveal(*part);
    QTest::keyClick(&tree, Qt::Key_Space);
    part->SetCheckEnabled(false);
    QTest::keyClick(&tree, Qt::Key_Space);
    tree.clear();
    EXPECT_EQ(told, (QStringList{u"Teil 1"_s, u"aus"_s, u"-"_s}));
}

TEST_F(Assemblies, SeveralAreSelectedWithTheUsualKeys)
{
    tree.SetMultiSelect(true);
    // High enough that the clicks need no scrolling and that there is empty space below the last
    // item for one of them.
    tree.resize(300, 4000);
    tree.show();
    top->Child(4)->SetCheck(Qt::Unchecked);
    const auto selected = [this] {
        QList<int> numbers;
        for (QTreeWidgetItem *item : tree.selectedItems())
            numbers << top->indexOfChild(item);
        // selectedItems() promises no order, so the numbers are sorted before they are compared.
        std::sort(numbers.begin(), numbers.end());
        return numbers;
    };
    const auto click = [this](int item, Qt::KeyboardModifiers keys, Qt::MouseButton button = Qt::LeftButton) {
        QTest::mouseClick(tree.viewport(), button, keys, tree.visualItemRect(top->Child(item)).center());
    };
    click(1, {});
    click(3, Qt::ShiftModifier);
    click(7, Qt::ControlModifier);
    EXPECT_EQ(selected(), (QList<int>{1, 2, 3, 7}));
    click(2, {}, Qt::RightButton); // the menu is for all of them
    // A click into the empty space below the items leaves the selection as it is.
    QTest::mouseClick(tree.viewport(), Qt::LeftButton, {}, {50, tree.viewport()->height() - 5});
    EXPECT_EQ(selected(), (QList<int>{1, 2, 3, 7}));
    QTest::keyClick(&tree, Qt::Key_Down);
    // Down goes on from 2, not from 7: the right click made item 2 the current one without
    // touching the selection.
    EXPECT_EQ(selected(), QList<int>{3});
    QTest::keyClick(&tree, Qt::Key_Down, Qt::ShiftModifier);
    EXPECT_EQ(selected(), (QList<int>{3, 4}));

    // Where the box lies depends on the style, so the style is asked for it, with the same
    // rectangle that the view gives the item.
    QStyleOptionViewItem option;
    option.initFrom(&tree);
    option.rect = tree.visualItemRect(top->Child(4));
    option.features = QStyleOptionViewItem::HasCheckIndicator;
    const QRect box = tree.style()->subElementRect(QStyle::SE_ItemViewItemCheckIndicator, &option, &tree);
    QTest::mouseClick(tree.viewport(), Qt::RightButton, {}, box.center());
    EXPECT_EQ(top->Child(4)->checkState(0), Qt::Checked);
}
