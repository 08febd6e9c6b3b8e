/*
 * Reads a tree piece by piece through OnChildren and keeps two flags per node: whether its
 * children were read, and whether they are out of date. Loading and expanding an item lead to
 * Fill, which reads new children or has Refresh merge them into the old ones. Collapsing marks a
 * branch as outdated when ReadsAgain is set. Select and Reload walk down the tree and fill what
 * they pass, so they also reach places that nobody has opened yet.
 */
#include "ui/tree_loader.h"

#include "base/translation.h"

namespace
{
// One of several items with the same key below the same parent.
struct PathStep {
    QString key;
    int number;
};

// Counts the siblings before the item that have its key. With children keyed A, B, A the last one
// gives the step A, 1.
PathStep StepTo(const DataTreeItem &item)
{
    PathStep step = {item.Get<TreeNode>() ? item.Get<TreeNode>()->key : QString(), 0};
    for (int i = 0; item.Parent() && item.Parent()->Child(i) != &item; ++i) {
        const auto *node = item.Parent()->Child(i)->Get<TreeNode>();
        step.number += node && node->key == step.key;
    }
    return step;
}

// Null when there is none with that key any more.
DataTreeItem *FollowStep(const DataTreeItem &parent, const PathStep &step)
{
    // Goes on until the step's number is reached and keeps the last match. For the step A, 1 it
    // returns the second A, or the first if just one is left.
    DataTreeItem *found = nullptr;
    int number = 0;
    for (int i = 0; i < parent.childCount() && number <= step.number; ++i) {
        const auto *node = parent.Child(i)->Get<TreeNode>();
        if (!node || node->key != step.key)
            continue;
        found = parent.Child(i);
        ++number;
    }
    return found;
}

void MoveChild(DataTreeItem &parent, int from, int to)
{
    // Taking an item out of a QTreeWidget loses its expanded state, also for what lies below. The
    // open items are therefore noted first and opened again once the child is back in the tree.
    QTreeWidgetItem *child = parent.child(from);
    QList<QTreeWidgetItem *> open;
    const std::function<void(QTreeWidgetItem *)> collect = [&](QTreeWidgetItem *item) {
        if (!item->isExpanded())
            return;
        open << item;
        for (int i = 0; i < item->childCount(); ++i)
            collect(item->child(i));
    };
    collect(child);
    parent.insertChild(to, parent.takeChild(from));
    for (QTreeWidgetItem *item : std::as_const(open))
        item->setExpanded(true);
}
} // namespace

// The callbacks hold a pointer to this loader and are not taken back, so the loader must live as
// long as the tree can call them.
TreeLoader::TreeLoader(DataTree &tree) : m_tree(tree)
{
    tree.OnLoad = [this](DataTreeItem &item) {
        Fill(item);
        if (OnShow && item.Get<TreeNode>())
            OnShow(item);
    };
    tree.OnExpand = [this](DataTreeItem &item) {
        Fill(item);
        if (OnUpdate && item.Get<TreeNode>())
            OnUpdate(item);
    };
    tree.OnCollapse = [this](DataTreeItem &item) {
        if (ReadsAgain)
            Close(item);
        if (OnUpdate && item.Get<TreeNode>())
            OnUpdate(item);
    };
}

DataTreeItem *TreeLoader::SetRoot(std::unique_ptr<TreeNode> root, const QString &outer)
{
    m_tree.clear();
    m_outer = outer;
    return Add(nullptr, std::move(root));
}

DataTreeItem *TreeLoader::Add(DataTreeItem *parent, std::unique_ptr<TreeNode> node)
{
    // Both values are copied before the node is handed over to the tree.
    const QString caption = node->caption;
    const bool canOpen = node->canOpen;
    DataTreeItem *item = m_tree.Add(parent, caption, {}, std::move(node));
    item->SetLazy(canOpen);
    if (OnUpdate)
        OnUpdate(*item);
    return item;
}

// With all below it, so that each is read again when it comes into view.
void TreeLoader::Close(DataTreeItem &item)
{
    // A node that was never filled needs no mark, since Fill reads it anyway.
    if (auto *node = item.Get<TreeNode>())
        node->m_isOutdated = node->m_isFilled;
    for (int i = 0; i < item.childCount(); ++i) {
        DataTreeItem &child = *item.Child(i);
        child.Reload();
        if (child.isExpanded())
            child.setExpanded(false); // closes it
        else
            Close(child);
    }
}

// The item and those above it must have a TreeNode. In A > B > A the lower A repeats the upper
// one. The outer key counts as if it lay above the root, so a root's descendant with that key is a
// repeat too.
bool TreeLoader::RepeatsOneAbove(const DataTreeItem &item) const
{
    const QString &key = item.Get<TreeNode>()->key;
    for (const DataTreeItem *above = item.Parent(); above; above = above->Parent()) {
        if (above->Get<TreeNode>()->key == key)
            return true;
    }
    return !m_outer.isEmpty() && key == m_outer;
}

void TreeLoader::Fill(DataTreeItem &item)
{
    auto *node = item.Get<TreeNode>();
    if (!node)
        return;
    const bool repeats = node->canOpen && RepeatsOneAbove(item);
    // The flag is cleared even for a repeating item, which has no children to merge.
    if (std::exchange(node->m_isOutdated, false) && !repeats)
        Refresh(item);
    if (node->m_isFilled)
        return;
    Nodes children;
    // When reading fails, the node stays unfilled and the next call tries again. Nodes that cannot
    // open or that repeat are not asked for children and count as filled.
    if (node->canOpen && !repeats && !OnChildren(*node, children))
        return;
    // Set before the children are added, so that a callback which calls Fill for this item again
    // does not read them twice.
    node->m_isFilled = true;
    if (repeats && NotesRepeats)
        m_tree.Add(&item, TranslateText(u"!!Rekursion entdeckt!"_s));
    for (std::unique_ptr<TreeNode> &child : children)
        Add(&item, std::move(child));
    item.SetLazy(false);
    if (OnUpdate)
        OnUpdate(item);
}

bool TreeLoader::IsLeaf(const DataTreeItem &item)
{
    const auto *node = item.Get<TreeNode>();
    // An unfilled node that can open is no leaf, because nobody knows yet whether something lies
    // below.
    return item.childCount() == 0 && (!node || node->m_isFilled || !node->canOpen);
}

QList<DataTreeItem *> TreeLoader::GetPath(DataTreeItem &item)
{
    QList<DataTreeItem *> path;
    for (DataTreeItem *step = &item; step; step = step->Parent())
        path.prepend(step);
    return path;
}

// Searches depth first and fills an item just when the target is reached there or may lie below.
// The root is searched whatever leadsThere says. A place that lies in itself does not make this
// endless: Fill gives the repeating item no children but a note, and a note returns null here.
DataTreeItem *TreeLoader::Find(DataTreeItem &item, const Target &target)
{
    const auto *node = item.Get<TreeNode>();
    if (!node)
        return nullptr;
    if (target.isReached(*node)) {
        Fill(item);
        return &item;
    }
    if (item.Parent() && !target.leadsThere(*node))
        return nullptr;
    Fill(item);
    for (int i = 0; i < item.childCount(); ++i) {
        if (DataTreeItem *found = Find(*item.Child(i), target))
            return found;
    }
    return nullptr;
}

bool TreeLoader::Select(const Target &target)
{
    DataTreeItem *start = m_tree.GetSelectedItem();
    // Widens the search step by step. With B selected in Root > A > B it looks below B, then A,
    // then Root, so the nearest place wins. An empty tree gives false at once.
    for (start = start ? start : m_tree.TopItem(0); start; start = start->Parent()) {
        if (DataTreeItem *found = Find(*start, target)) {
            m_tree.Reveal(*found);
            return true;
        }
    }
    return false;
}

void TreeLoader::Refresh(const QString &key)
{
    QList<DataTreeItem *> items;
    for (QTreeWidgetItemIterator it(&m_tree); *it; ++it) {
        auto *item = static_cast<DataTreeItem *>(*it);
        const auto *node = item->Get<TreeNode>();
        // Items are gathered first because refreshing moves and deletes items under the iterator.
        // As repeats are left out, no gathered item lies below another, and refreshing one cannot
        // delete the next.
        if (node && node->key == key && node->m_isFilled && !RepeatsOneAbove(*item))
            items << item;
    }
    for (DataTreeItem *item : std::as_const(items))
        Refresh(*item);
}

// Merges the new list into the children. From A, B, C to C, A, D: C moves to the front, A already
// stands second, D is added at the end and moved to third place, and B, now behind the last new
// one, is deleted. If reading fails, the old children stay.
void TreeLoader::Refresh(DataTreeItem &item)
{
    Nodes nodes;
    if (!OnChildren(*item.Get<TreeNode>(), nodes))
        return;
    const auto isFor = [](const DataTreeItem &child, const TreeNode &node) {
        const auto *former = child.Get<TreeNode>();
        return former && former->key == node.key;
    };
    const int count = int(nodes.size());
    for (int i = 0; i < count; ++i) {
        // Places before i are settled, so several children with the same key are matched in turn
        // and none is used twice.
        int from = i;
        while (from < item.childCount() && !isFor(*item.Child(from), *nodes[i]))
            ++from;
        if (from == item.childCount()) {
            Add(&item, std::move(nodes[i]));
        } else {
            DataTreeItem &child = *item.Child(from);
            // A new node starts unfilled. Without the old flags the next Fill would add the
            // children a second time. They must be copied before SetData replaces the old node.
            nodes[i]->m_isFilled = child.Get<TreeNode>()->m_isFilled;
            nodes[i]->m_isOutdated = child.Get<TreeNode>()->m_isOutdated;
            if (nodes[i]->caption.isNull()) { // OnShow sets it again
                child.setData(0, Qt::DisplayRole, {});
                child.Reload();
            } else {
                child.setText(0, nodes[i]->caption);
            }
            child.SetData(std::move(nodes[i]));
            if (OnUpdate)
                OnUpdate(child);
        }
        if (from != i)
            MoveChild(item, from, i);
    }
    while (item.childCount() > count)
        delete item.child(count);
    if (OnUpdate)
        OnUpdate(item);
}

void TreeLoader::Reload(const std::function<void()> &build)
{
    // The way is noted as keys and numbers, not as pointers, because build clears the tree and its
    // items are gone afterwards.
    std::vector<PathStep> steps;
    bool isExpanded = false;
    if (DataTreeItem *selected = m_tree.GetSelectedItem()) {
        isExpanded = selected->isExpanded();
        for (const DataTreeItem *item : GetPath(*selected))
            steps.push_back(StepTo(*item));
    }
    const ViewUpdate update(&m_tree);
    build();
    DataTreeItem *item = m_tree.TopItem(0);
    if (steps.empty() || !item)
        return;
    for (size_t i = 1; i < steps.size(); ++i) { // the root is the root, whatever it shows now
        Fill(*item);
        // If the selection was Root > A > B and B is gone, A is selected and opened instead.
        DataTreeItem *next = FollowStep(*item, steps[i]);
        if (!next) {
            isExpanded = true; // what was selected lay below
            break;
        }
        item = next;
    }
    m_tree.Reveal(*item);
    item->setExpanded(isExpanded);
}
