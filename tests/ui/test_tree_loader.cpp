/*
 * Checks a tree that reads the children of a node when it is opened, on data in which chapters
 * occur several times or contain themselves. The loader asks OnChildren, which answers from the
 * table in below and notes each key in read, so the tests can see what was fetched and when.
 * Changing below or isConnected between steps plays a changed or unreachable database.
 */
#include "ui/tree_loader.h"

#include <gtest/gtest.h>

namespace
{
// Chapters that lie in several others, and one that lies in itself.
struct Chapters : testing::Test {
    Chapters()
    {
        // The result tells whether reading worked. Children are handed over even when it is false,
        // and the loader has to drop them.
        loader.OnChildren = [this](const TreeNode &node, TreeLoader::Nodes &children) {
            read << node.key;
            for (const QString &key : below.value(node.key))
                children.push_back(Node(key));
            return isConnected;
        };
        Build();
    }

    std::unique_ptr<TreeNode> Node(const QString &key) const
    {
        auto node = std::make_unique<TreeNode>();
        node->caption = key;
        node->key = key;
        // Lets a node be opened before its children have been read.
        node->canOpen = below.contains(key);
        return node;
    }
    void Build() { loader.SetRoot(Node(u"Alles"_s), u"Regal"_s)->setExpanded(true); }
    bool Select(const QString &key, const QSet<QString> &way)
    {
        return loader.Select({.isReached = [&](const TreeNode &node) { return node.key == key; },
                              .leadsThere = [&](const TreeNode &node) { return way.contains(node.key); }});
    }
    QString SelectedPath()
    {
        QStringList texts;
        for (const DataTreeItem *item : TreeLoader::GetPath(*tree.GetSelectedItem()))
            texts << item->text(0);
        return texts.join(u'/');
    }

    QHash<QString, QStringList> below = {{u"Alles"_s, {u"Motor"_s, u"Achse"_s, u"Motor"_s, u"Regal"_s}},
                                         {u"Motor"_s, {u"Plan"_s, u"Öl"_s}},
                                         {u"Achse"_s, {u"Öl"_s, u"Achse"_s}},
                                         {u"Öl"_s, {u"Tabelle"_s}},
                                         {u"Regal"_s, {u"Alles"_s}}};
    bool isConnected = true;
    QStringList read;
    DataTree tree;
    // Holds on to the tree and so has to be declared after it.
    TreeLoader loader{tree};
};
} // namespace

TEST_F(Chapters, AreReadOnceWhenTheyOpen)
{
    // Opening the root read its children but not theirs.
    EXPECT_EQ(read, QStringList(u"Alles"_s));
    DataTreeItem *axle = tree.TopItem(0)->Child(1);
    axle->setExpanded(true);
    axle->setExpanded(false);
    axle->setExpanded(true);
    EXPECT_EQ(read, (QStringList{u"Alles"_s, u"Achse"_s}));
    // The inner Achse lies under itself, and Regal is the key that was given to SetRoot along with
    // the root. Both get a single child with a notice instead of their contents, which stops an
    // endless descent.
    for (DataTreeItem *repeated : {axle->Child(1), tree.TopItem(0)->Child(3)}) {
        repeated->setExpanded(true);
        ASSERT_EQ(repeated->childCount(), 1);
        EXPECT_EQ(repeated->Child(0)->text(0), u"Rekursion entdeckt!"_s);
    }

    // A failed reading must not count as done: the item stays empty, and Fill can try again once
    // the connection is back.
    isConnected = false;
    DataTreeItem *engine = tree.TopItem(0)->Child(0);
    engine->setExpanded(true);
    EXPECT_EQ(engine->childCount(), 0);
    isConnected = true;
    loader.Fill(*engine);
    EXPECT_EQ(engine->childCount(), 2);
}

TEST_F(Chapters, AreFoundNearTheSelection)
{
    const QSet<QString> way = {u"Motor"_s, u"Achse"_s, u"Öl"_s};
    EXPECT_TRUE(Select(u"Achse"_s, way));
    EXPECT_TRUE(Select(u"Tabelle"_s, way));
    // Öl lies under Motor as well, and Motor comes first, but the search begins near the selected
    // Achse.
    EXPECT_EQ(SelectedPath(), u"Alles/Achse/Öl/Tabelle"_s);
    EXPECT_FALSE(Select(u"Bremse"_s, way));
    EXPECT_EQ(SelectedPath(), u"Alles/Achse/Öl/Tabelle"_s);
    // Regal is not on the way, so it was not read at all.
    EXPECT_FALSE(read.contains(u"Regal"_s));
}

TEST_F(Chapters, StaySelectedWhenTheTreeIsReadAgain)
{
    // Motor occurs at 0 and 2, and the second one is chosen. With "Neu" in front it moves to 3,
    // where the selection must be found again.
    DataTreeItem *second = tree.TopItem(0)->Child(2);
    second->setExpanded(true);
    tree.Reveal(*second->Child(1));
    below[u"Alles"_s].prepend(u"Neu"_s);
    loader.Reload([this] { Build(); });
    EXPECT_EQ(SelectedPath(), u"Alles/Motor/Öl"_s);
    EXPECT_EQ(tree.GetSelectedItem()->Parent(), tree.TopItem(0)->Child(3)); // not the first of the two

    // Öl is gone from Motor now, so the selection falls back to the nearest parent that is left.
    below[u"Motor"_s].removeLast();
    loader.Reload([this] { Build(); });
    EXPECT_EQ(SelectedPath(), u"Alles/Motor"_s);
}

TEST_F(Chapters, KeepTheirItemsWhenOneIsReadAgain)
{
    DataTreeItem &root = *tree.TopItem(0);
    for (int i : {0, 2})
        root.Child(i)->setExpanded(true);
    root.Child(0)->Child(1)->setExpanded(true);
    const DataTreeItem *oil = root.Child(0)->Child(1);
    below[u"Motor"_s] = {u"Öl"_s, u"Neu"_s};
    // Works by key and so updates both places where Motor stands.
    loader.Refresh(u"Motor"_s);
    for (int i : {0, 2}) {
        ASSERT_EQ(root.Child(i)->childCount(), 2);
        EXPECT_EQ(root.Child(i)->Child(1)->text(0), u"Neu"_s);
    }
    // Plan went and Öl moved from 1 to 0, yet it is the same item as before, still open and with
    // its child.
    EXPECT_EQ(root.Child(0)->Child(0), oil);
    EXPECT_TRUE(oil->isExpanded());
    EXPECT_EQ(oil->childCount(), 1);
}
