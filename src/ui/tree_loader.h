#pragma once

#include "ui/data_tree.h"

#include "db/model/versioned_key.h"

// A place in a hierarchy of the catalogue. The same chapter or assembly can lie in several others, and by mistake in
// itself.
struct TreeNode : TreeItemData {
    QString caption;     // null while it would take long to read: OnShow sets the text of the item
    QString key;         // of what the node opens, or else of the node itself
    bool canOpen = true; // when false there is never anything below

private:
    friend class TreeLoader;
    bool m_isFilled = false;
    bool m_isOutdated = false; // what it is filled with
};

// For TreeNode::key.
inline QString MakeTreeKey(const VersionedKey &key)
{
    return key.number + u'\t' + key.version;
}

// Fills a tree from the database as people open it. What lies below an item is read when the item opens or comes into
// view, once; an item that would repeat one above it shows a note in place of its children.
//
// The tree's OnLoad, OnExpand and OnCollapse belong to the loader. Items without a TreeNode are notes.
class TreeLoader
{
public:
    using Nodes = std::vector<std::unique_ptr<TreeNode>>;

    explicit TreeLoader(DataTree &tree);
    TreeLoader(const TreeLoader &) = delete;
    TreeLoader &operator=(const TreeLoader &) = delete;

    // Adds what lies directly below the node, in its order. False when that cannot be read now.
    std::function<bool(const TreeNode &node, Nodes &children)> OnChildren;
    // In idle time for items in view.
    std::function<void(DataTreeItem &item)> OnShow;
    // The item is new, has got its children, was opened or closed: the time to set its icon.
    std::function<void(DataTreeItem &item)> OnUpdate;

    // These hold for what is read from now on.
    bool NotesRepeats = true; // without the note an item that repeats one above it has nothing below it
    bool ReadsAgain = false;  // what was closed, when it opens again

    // Clears the tree. Outer is the key of what the root itself lies in.
    DataTreeItem *SetRoot(std::unique_ptr<TreeNode> root, const QString &outer = {});
    // Reads the children unless that was done.
    void Fill(DataTreeItem &item);
    // Whether nothing lies below the item, as far as is known.
    static bool IsLeaf(const DataTreeItem &item);
    // From the root to the item.
    static QList<DataTreeItem *> GetPath(DataTreeItem &item);

    // Selects a place. Only what leads there is read; of several such places the one nearest to the selection counts.
    // False, and nothing changed, when there is none.
    struct Target {
        std::function<bool(const TreeNode &node)> isReached;
        std::function<bool(const TreeNode &node)> leadsThere;
    };
    bool Select(const Target &target);

    // After what lies in the place with that key was changed: reads it again wherever it was read. Items of what is
    // still there stay, with what is open below them.
    void Refresh(const QString &key);

    // Calls build, which sets the root again, and selects what was selected, or what is left of the way there.
    void Reload(const std::function<void()> &build);

private:
    DataTreeItem *Add(DataTreeItem *parent, std::unique_ptr<TreeNode> node);
    void Close(DataTreeItem &item);
    void Refresh(DataTreeItem &item);
    bool RepeatsOneAbove(const DataTreeItem &item) const;
    DataTreeItem *Find(DataTreeItem &item, const Target &target);

    DataTree &m_tree;
    QString m_outer;
};
