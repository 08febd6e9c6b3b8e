#pragma once

#include "ui/tree_loader.h"
#include "ui/vak_form.h"

class QCheckBox;
class QLabel;

// An entry of the navigation structure: a row of the table STRUKT.
struct TNodeObject : TreeNode {
    VersionedKey node; // that it lies in
    QString runningNumber;
    VersionedKey opens; // names the node that people choose with it
    QString textNumber;
    QString type;
    QString icon;
    bool isCheckable = true;
    QString hint; // why it can or cannot be ticked
};

// The navigation structure as a tree in which authors choose one node or, with check boxes, several. It is shown inside
// another form. What lies below a node is read when it comes into view.
//
//     tree->EmbedInto(page);
//     tree->LoadStructure();
//     tree->SetMultiSelect(...);
//     tree->ShowRootNodes(ReadStrukturRootNodes(config));
//     ...
//     if (tree->HasSelection())
//         WriteStrukturRootNodes(config, tree->GetSelectedNodes());
class TVakStructTreeView : public TVakForm
{
    Q_OBJECT

public:
    explicit TVakStructTreeView(QObject *owner = nullptr);

    std::function<void()> OnSelectionChange; // other nodes are chosen, by selection or by their boxes
    std::function<void()> OnLeafDblClick;

    // Reads the tree again; nothing is selected then. The types K, E and D open parts catalogues, circuit diagrams and
    // documents. Without a root the tree begins with what lies in the node, unless that is a machine (type B).
    struct Options {
        bool allTypes = false;
        bool withRoot = true;
    };
    void LoadStructure(const VersionedKey &start, const Options &options);
    void LoadStructure() { LoadStructure({u"0"_s}, {}); }

    // Selects these nodes alone, and ticks them where there are boxes. Those that are missing or hidden by the record
    // filter are named below the tree.
    void ShowRootNodes(const QList<VersionedKey> &nodes);
    // An empty key is the first item. False, and nothing changed, when the tree does not lead to the node.
    bool SelectNode(const VersionedKey &node, bool check);

    // Null when none is selected.
    const TNodeObject *GetSelectedNode() const;
    // Of a ticked node and all below it only the node itself.
    QList<VersionedKey> GetSelectedNodes() const;
    bool HasSelection() const { return !GetSelectedNodes().isEmpty(); }

    bool GetMultiSelect() const { return m_multiSelect; }
    void SetMultiSelect(bool multiSelect);
    // Whether people can switch between one and several. Without it there is one.
    void SetMultiSelectOptionVisible(bool visible);

private:
    bool ReadChildren(const TNodeObject &parent, TreeLoader::Nodes &children);
    void ShowItem(DataTreeItem &item);
    void ShowBox(DataTreeItem &item);
    void Tick(DataTreeItem &item, bool checked);
    DataTreeItem *ParentOf(const DataTreeItem &item) const;
    template <typename Visit>
    void ForEachNode(Visit visit) const;

    DataTree *const m_tree;
    TreeLoader m_loader;
    QLabel *const m_missing;
    QWidget *const m_multiSelectPanel;
    QCheckBox *const m_allowMultiSelect;
    VersionedKey m_start;
    bool m_allTypes = false;
    bool m_hasRoot = true; // otherwise the root item is there and not shown
    bool m_multiSelect = false;
};
