/*
 * Shows assemblies as a tree whose levels are read from the database on demand. The loader asks
 * for the entries below a node through OnChildren, and OnShow gives an item its heading and icon.
 * A root has to be set before anything can be selected; it is remembered, so the tree can be built
 * again after the database was closed. Each node keeps both its own assembly and the parts list
 * entry that leads to it, and from these entries the way to an item is put together.
 */
#include "catalog/forms/module_tree.h"

#include "catalog/module_hierarchy.h"
#include "ui/form_helpers.h"
#include "ui/guarded.h"

#include "base/translation.h"
#include "config/level_icons.h"
#include "db/module_heading.h"
#include "db/parts_list_rows.h"
#include "db/plugin_filter.h"

namespace
{
// The key is made from the assembly alone and not from the entry, so an assembly that is used in
// two places has the same key in both.
struct ModuleNode : TreeNode {
    ModuleNode(const VersionedKey &module, const TModuleId &entry) : module(module), entry(entry)
    {
        key = MakeTreeKey(module);
    }

    VersionedKey module;
    TModuleId entry; // that opens it; empty for the root
};

const ModuleNode *SelectedNode(const DataTree &tree)
{
    const DataTreeItem *item = tree.GetSelectedItem();
    return item ? item->Get<ModuleNode>() : nullptr;
}

// Collects the entries that open each step and ends with the assembly of the item itself. For root
// R, in it A at entry 3, and in A the item B at entry 7, the steps add (R, 3) and (A, 7), and B
// comes last.
TNavigationPath PathTo(DataTreeItem &item)
{
    TNavigationPath path;
    for (const DataTreeItem *step : TreeLoader::GetPath(item)) {
        const TModuleId &entry = step->Get<ModuleNode>()->entry;
        // The root was not opened by an entry and adds nothing here. The path to the root itself
        // is therefore just its own assembly.
        if (!entry.module.IsEmpty())
            path.AddModuleId(entry.module, entry.runningNumber);
    }
    path.AddModuleId(item.Get<ModuleNode>()->module);
    return path;
}
} // namespace

TFormVakTreeView::TFormVakTreeView(QObject *owner) : TVakForm(owner), m_tree(new DataTree), m_loader(*m_tree)
{
    setObjectName(u"FormVakTreeView"_s);
    m_tree->setObjectName(u"TreeView"_s);
    auto *menu = new QMenu(m_tree);
    menu->setObjectName(u"PopupMenu"_s);
    QAction *refresh = menu->addAction(GetNamedPicture(u"ImgRefresh"_s).Icon(), u"!!Aktualisieren"_s, Guarded([this] {
                                           const WaitCursor waiting;
                                           if (const ModuleNode *node = SelectedNode(*m_tree))
                                               m_loader.Refresh(QString(node->key)); // the node goes
                                       }));
    refresh->setObjectName(u"menuItemUpdate"_s);
    QAction *copy = menu->addAction(GetNamedPicture(u"ImgToClipboard"_s).Icon(), u"!!Kopieren"_s,
                                    [this] { CopyTextToClipboard(GetSelectedCaption()); });
    copy->setObjectName(u"menuItemCopy"_s);
    // Decided each time the menu opens, as the selection may have changed since. Without a
    // selection, or on the root of the whole catalogue, there is nothing to copy.
    connect(menu, &QMenu::aboutToShow, this, [this, copy] {
        const ModuleNode *node = SelectedNode(*m_tree);
        copy->setEnabled(node && !node->module.IsRoot());
    });
    m_tree->SetPopupMenu(menu);
    SetMainPanel(m_tree);
    PrepareLayout();

    // Without a connection nothing can be read, and false reports that to the loader, as opposed
    // to an assembly that has no entries.
    m_loader.OnChildren = [this](const TreeNode &node, TreeLoader::Nodes &entries) {
        if (!GetDbs().GetConnected())
            return false;
        ReadEntries(static_cast<const ModuleNode &>(node).module, entries);
        return true;
    };
    m_loader.OnShow = [this](DataTreeItem &item) { ShowItem(item); };
    m_tree->OnSelect = [this] {
        if (OnSelectionChanged)
            OnSelectionChanged();
    };
}

void TFormVakTreeView::SetRoot(const VersionedKey &module, const QString &caption)
{
    m_root = module;
    m_rootCaption = caption;
    ShowRoot();
}

void TFormVakTreeView::ShowRoot()
{
    auto root = std::make_unique<ModuleNode>(m_root, TModuleId());
    // The root gets its caption here, because ShowItem works out a heading only for nodes whose
    // caption is null.
    root->caption = GetModuleHeadingLineIfHead(GetDbs(), GetVisObject(), GetFilterWrapper(), m_root,
                                               TranslateText(m_rootCaption), GetDataBaseLanguage(), {}, true);
    DataTreeItem *item = m_loader.SetRoot(std::move(root));
    item->setExpanded(true);
    m_tree->Reveal(*item);
}

// Keeps only the rows of the parts list that contain an assembly; ordinary parts do not appear in
// the tree. The level comes back from the reading and is needed for the sorting.
void TFormVakTreeView::ReadEntries(const VersionedKey &module, TreeLoader::Nodes &entries)
{
    QString level;
    TVakRecords rows;
    GetDbs().ReadStuecklisteRecords(level, rows, m_useFilter, false, module);
    TVakRecords modules;
    for (TVakRecord &row : rows) {
        // The row is moved out, so rows must not be used after this loop.
        if (!GetInnerAssembly(row).IsEmpty())
            modules.Add(std::move(row));
    }
    SortPartsList(GetDbs(), level, modules);
    for (const TVakRecord &row : modules) {
        // The entry names the assembly that contains the row and the running number in it, which
        // is what PathTo collects later.
        entries.push_back(
            std::make_unique<ModuleNode>(GetInnerAssembly(row), TModuleId{module, row.ValueOrEmpty(u"K_LFDNR"_s)}));
    }
}

// Can be called repeatedly for the same item. The heading goes into the item and not into the
// node, whose caption stays null, so every call reads it again.
void TFormVakTreeView::ShowItem(DataTreeItem &item)
{
    const auto &node = *item.Get<ModuleNode>();
    if (node.caption.isNull())
        item.setText(0, GetModuleHeadingLine(GetDbs(), GetVisObject(), GetFilterWrapper(), PathTo(item), node.module,
                                             GetDataBaseLanguage(), {}, true));
    TVakConfig &config = GetConfig();
    const QString level = GetDbs().GetBaugruppenEbene(node.module);
    const QString file = GetEbeneIconFile(config, level);
    if (file.isEmpty())
        return;
    // Pictures are kept by file name, so a file is loaded once however many items show it.
    if (m_icons.IndexOf(file) < 0)
        m_icons.Add(file, LoadIconFile(file, IsEbeneIconTransparent(config, level)));
    item.setIcon(0, m_icons.GetPicture(m_icons.IndexOf(file)).Icon());
}

// The path is worked out in the database first, with the same filter as the entries, and the
// loader then opens only nodes that lie on it. That avoids reading branches that do not lead to
// the assembly.
bool TFormVakTreeView::SelectModule(const VersionedKey &module)
{
    const WaitCursor waiting;
    const QList<VersionedKey> path = FindModulePath(GetDbs(), m_root, module, m_useFilter);
    return m_loader.Select(
        {.isReached = [&](const TreeNode &node) { return static_cast<const ModuleNode &>(node).module == module; },
         .leadsThere =
             [&](const TreeNode &node) { return path.contains(static_cast<const ModuleNode &>(node).module); }});
}

VersionedKey TFormVakTreeView::GetSelectedModule() const
{
    const ModuleNode *node = SelectedNode(*m_tree);
    return node ? node->module : VersionedKey();
}

QString TFormVakTreeView::GetSelectedCaption()
{
    if (!SelectedNode(*m_tree))
        return {};
    DataTreeItem &item = *m_tree->GetSelectedItem();
    ShowItem(item); // it may not have been in view yet
    return item.text(0);
}

// Without a connection the icons go along with the items, as both come from the database that was
// open. With a connection the tree is built only if it is empty and a root was set before; a tree
// that has items is left as it is, with its selection.
void TFormVakTreeView::DatabaseChanged()
{
    const bool connected = GetDbs().GetConnected();
    m_tree->setEnabled(connected);
    if (!connected) {
        m_icons.Clear();
        m_tree->clear();
    } else if (m_tree->topLevelItemCount() == 0 && !m_root.IsEmpty()) {
        ShowRoot();
    }
}

#include "moc_module_tree.cpp"
