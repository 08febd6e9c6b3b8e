/*
 * Shows the node structure of the database as a tree and turns what is selected or ticked there
 * into a list of node keys. LoadStructure reads the start node and hands a root to the loader,
 * which asks ReadChildren for the entries below an item and lets ShowItem and ShowBox dress them.
 * Ticks spread down to the children and up to the parents in Tick, and GetSelectedNodes folds them
 * back to the topmost ticked nodes. The start key and the flag for a hidden root are shared by
 * these steps, so LoadStructure has to come before nodes are shown or selected.
 */
#include "serialstart/structure_tree.h"

#include "catalog/node_table.h"
#include "catalog/viewer_start.h"
#include "ui/form_helpers.h"

#include "base/translation.h"
#include "db/field_types.h"
#include "db/plugin_filter.h"

#include <QCheckBox>
#include <QLabel>
#include <QPainter>

namespace
{
const QString machineType = u"B"_s;

std::unique_ptr<TNodeObject> ReadNode(const TVakRecord &row)
{
    auto node = std::make_unique<TNodeObject>();
    node->node = row.GetKey(u"S_KNOTEN"_s, u"S_VER"_s);
    node->runningNumber = row.Value(u"S_LFDNR"_s);
    node->opens = row.GetKey(u"S_VKNOTEN"_s, u"S_VVER"_s);
    node->textNumber = row.Value(u"S_TEXT"_s);
    node->type = row.Value(u"S_TYP"_s);
    node->icon = row.Value(u"S_ICON"_s);
    node->canOpen = !node->opens.IsEmpty();
    // An entry that opens a node goes by the key of that node, wherever it lies. One that opens
    // nothing would have an empty key, so it goes by the node it lies in, a tab and its running
    // number, which tells it from its neighbours.
    node->key = node->canOpen ? MakeTreeKey(node->opens) : MakeTreeKey(node->node) + u'\t' + node->runningNumber;
    return node;
}

bool IsTicked(const DataTreeItem &item)
{
    return item.checkState(0) == Qt::Checked;
}

// Grey unless all are the same.
Qt::CheckState StateOfChildren(const DataTreeItem &item)
{
    // Needs at least one child. Tick calls it for parents of an existing item, where that holds.
    // Children that are all grey give grey again, and one ticked next to one unticked gives grey
    // at the first comparison.
    const Qt::CheckState first = item.Child(0)->checkState(0);
    for (int i = 1; i < item.childCount(); ++i) {
        if (item.Child(i)->checkState(0) != first)
            return Qt::PartiallyChecked;
    }
    return first;
}

// Side by side, none higher than a line of the view.
QPixmap JoinPictures(const TCVPngs &pictures, const QWidget &view)
{
    // There must be a picture, or the pixmap would have no width to paint on; ShowItem checks
    // that. Higher pictures shrink to the line and lower ones keep their size: with a line of 16,
    // a picture of 64 x 32 becomes 32 x 16 and takes 33 pixels with its gap.
    const int height = view.fontMetrics().height();
    QList<QSize> sizes;
    int width = 0;
    for (const TCVPng &picture : pictures.Items) {
        const QSize size(picture.Width(), picture.Height());
        sizes << (size.height() > height ? size.scaled(size.width(), height, Qt::KeepAspectRatio) : size);
        width += sizes.last().width() + 1;
    }
    // The pixmap is made in device pixels but painted in logical ones. On a screen with ratio 2,
    // an area of 33 x 16 gets 66 x 32 pixels and stays sharp.
    QPixmap joined(QSize(width, height) * view.devicePixelRatio());
    joined.setDevicePixelRatio(view.devicePixelRatio());
    joined.fill(Qt::transparent);
    QPainter canvas(&joined);
    canvas.setRenderHint(QPainter::SmoothPixmapTransform);
    QPoint place;
    for (qsizetype i = 0; i < sizes.size(); ++i) {
        place.setY((height - sizes[i].height()) / 2);
        canvas.drawImage(QRect(place, sizes[i]), pictures.Items[size_t(i)].ToImage());
        place.rx() += sizes[i].width() + 1;
    }
    return joined;
}

// For people; not more than they read.
QString ListNodes(const QList<VersionedKey> &nodes)
{
    constexpr int enough = 10;
    QStringList names;
    // The smaller of the two counts is taken because first() must not be asked for more than there
    // is. Twelve nodes give ten names and the dots.
    for (const VersionedKey &node : nodes.first(std::min<qsizetype>(enough, nodes.size())))
        names << (node.version.isEmpty() ? node.number : node.number + u' ' + node.version);
    return names.join(u", "_s) + (nodes.size() > enough ? u", ..."_s : QString());
}
} // namespace

TVakStructTreeView::TVakStructTreeView(QObject *owner)
    : TVakForm(owner), m_tree(Named(u"TreeView"_s, new DataTree)), m_loader(*m_tree),
      m_missing(Named(u"lblMissing"_s, new QLabel)), m_multiSelectPanel(Named(u"pnlMultiSelection"_s, new QWidget)),
      m_allowMultiSelect(Named(u"cbxAllowMultiselection"_s, new QCheckBox(u"!!Mehrfachselektion zulassen"_s)))
{
    setObjectName(u"VakStructTreeView"_s);
    m_missing->setWordWrap(true);
    m_missing->setTextFormat(Qt::PlainText);
    m_missing->hide();
    m_multiSelectPanel->hide();
    auto *option = new QVBoxLayout(m_multiSelectPanel);
    option->setContentsMargins({});
    option->addWidget(m_allowMultiSelect);

    auto *panel = Named(u"PanelMain"_s, new QWidget);
    auto *layout = new QVBoxLayout(panel);
    layout->setContentsMargins({});
    layout->addWidget(m_tree, 1);
    layout->addWidget(m_missing);
    layout->addWidget(m_multiSelectPanel);
    SetMainPanel(panel);
    PrepareLayout();

    m_loader.NotesRepeats = false;
    // The cast holds because the nodes given to this loader, the root in LoadStructure and those
    // of ReadNode, are all TNodeObject.
    m_loader.OnChildren = [this](const TreeNode &node, TreeLoader::Nodes &children) {
        return ReadChildren(static_cast<const TNodeObject &>(node), children);
    };
    m_loader.OnUpdate = [this](DataTreeItem &item) { ShowBox(item); };
    m_loader.OnShow = [this](DataTreeItem &item) { ShowItem(item); };
    // The callback is looked up when something changes, so the owner can set it after the
    // construction.
    const auto changed = [this] {
        if (OnSelectionChange)
            OnSelectionChange();
    };
    m_tree->OnSelect = changed;
    // The box already has its new state here. Tick carries it to the items below and above before
    // the owner is told, so that GetSelectedNodes gives the final choice.
    m_tree->OnCheck = [this, changed](DataTreeItem &item, int) {
        Tick(item, IsTicked(item));
        changed();
    };
    m_tree->OnActivate = [this](DataTreeItem &item) {
        // Filled first, so that the test for a leaf looks at an item whose children have been
        // read.
        m_loader.Fill(item);
        if (TreeLoader::IsLeaf(item) && OnLeafDblClick)
            OnLeafDblClick();
    };
    connect(m_allowMultiSelect, &QCheckBox::toggled, this, Guarded([this, changed](bool allow) {
                SetMultiSelect(allow);
                changed();
            }));
}

void TVakStructTreeView::LoadStructure(const VersionedKey &start, const Options &options)
{
    const WaitCursor waiting;
    const ViewUpdate update(m_tree);
    m_start = start;
    m_allTypes = options.allTypes;
    TVakRecord row;
    // A start node that is not in the database counts as no machine, and then the option alone
    // decides about the root.
    const bool isMachine = GetDbs().GetRecord(row, u"STRUKT"_s, GetStructureTable().opens, start.Values()) &&
                           row.Value(u"S_TYP"_s) == machineType;
    m_hasRoot = options.withRoot || isMachine;

    auto root = std::make_unique<TNodeObject>();
    root->opens = start;
    root->type = isMachine ? machineType : u"S"_s;
    root->key = MakeTreeKey(start);
    // With a caption of its own the root is skipped by the text lookup in ShowItem.
    root->caption = TranslateText(u"!!gesamte Struktur"_s, GetDataBaseLanguage());
    if (TPluginApiWrapper *plugins = GetFilterWrapper())
        root->isCheckable = plugins->IsStructNodeCheckable({}, {}, {u"0"_s}, root->hint);
    root->hint.clear(); // it is meant for entries
    DataTreeItem *item = m_loader.SetRoot(std::move(root));
    // Without a root the item still exists, and the view merely begins below it. ParentOf and
    // ForEachNode have to leave it out for the same reason.
    m_tree->setRootIndex(m_hasRoot ? QModelIndex() : m_tree->indexFromItem(item));
    m_loader.Fill(*item);
    item->setExpanded(true);
}

// False means that nothing could be read, as without a connection. That differs from true with an
// empty list, which means that nothing lies below.
bool TVakStructTreeView::ReadChildren(const TNodeObject &parent, TreeLoader::Nodes &children)
{
    if (!GetDbs().GetConnected())
        return false;
    for (const TVakRecord &row : ReadNodeEntries(GetDbs(), GetStructureTable(), parent.opens)) {
        std::unique_ptr<TNodeObject> node = ReadNode(row);
        // Types that start something else are dropped before the filter is asked, so it is not
        // called for entries that are not shown.
        if (!m_allTypes && IsStructureStartType(node->type))
            continue;
        if (TPluginApiWrapper *plugins = GetFilterWrapper())
            node->isCheckable =
                plugins->IsStructNodeCheckable(node->node, node->runningNumber, node->opens, node->hint);
        children.push_back(std::move(node));
    }
    return true;
}

void TVakStructTreeView::ShowItem(DataTreeItem &item)
{
    const auto &node = *item.Get<TNodeObject>();
    // Entries from ReadNode have no caption, so their text is looked up here by its number, in the
    // language of the database.
    if (node.caption.isNull())
        item.setText(0, GetDbs().GetLanguageText(u"STRUKT.S_TEXT"_s, GetDataBaseLanguage(), node.textNumber, true));
    TCVPngs pictures;
    GetVisObject().GetValuePngs(pictures, u"STRUKT"_s, u"S_ICON"_s, node.icon, GetConfig().GetPictureHeight(1), true);
    if (pictures.Count() > 0)
        item.setData(0, Qt::DecorationRole, JoinPictures(pictures, *m_tree));
}

// An item that is new gets the state of the one above it.
void TVakStructTreeView::ShowBox(DataTreeItem &item)
{
    const auto &node = *item.Get<TNodeObject>();
    item.SetCheckEnabled(node.isCheckable);
    item.setToolTip(0, node.hint);
    // Empty data removes the box and not just its tick. When boxes come back, the state is null
    // again and is taken from the parent, so earlier ticks do not survive switching off and on.
    if (!m_multiSelect)
        item.setData(0, Qt::CheckStateRole, {});
    else if (item.data(0, Qt::CheckStateRole).isNull())
        item.SetCheck(node.isCheckable && item.Parent() && IsTicked(*item.Parent()) ? Qt::Checked : Qt::Unchecked);
}

// Null for those at the top.
DataTreeItem *TVakStructTreeView::ParentOf(const DataTreeItem &item) const
{
    // With a hidden root, the items at the top do have a parent, but that one has none itself.
    // They are treated as if nothing were above them.
    DataTreeItem *parent = item.Parent();
    return parent && (m_hasRoot || parent->Parent()) ? parent : nullptr;
}

template <typename Visit>
void TVakStructTreeView::ForEachNode(Visit visit) const
{
    // Goes from parents to their children, which ShowBox needs to inherit a tick from above. Items
    // whose children have not been read yet are visited without them.
    for (QTreeWidgetItemIterator it(m_tree); *it; ++it) {
        auto &item = static_cast<DataTreeItem &>(**it);
        if (m_hasRoot || item.Parent())
            visit(item, *item.Get<TNodeObject>());
    }
}

// Sets the item and what lies below it, then corrects the parents. A child whose box is disabled
// keeps its state, as does everything below it. The item itself is not tested for that, on which
// SelectNode relies.
void TVakStructTreeView::Tick(DataTreeItem &item, bool checked)
{
    const std::function<void(DataTreeItem &)> tick = [&](DataTreeItem &ticked) {
        ticked.SetCheck(checked ? Qt::Checked : Qt::Unchecked);
        for (int i = 0; i < ticked.childCount(); ++i) {
            if (ticked.Child(i)->IsCheckEnabled())
                tick(*ticked.Child(i));
        }
    };
    tick(item);
    for (DataTreeItem *parent = ParentOf(item); parent; parent = ParentOf(*parent)) {
        const Qt::CheckState state = StateOfChildren(*parent);
        // A parent that already has the right state changes nothing further up, so the climb can
        // end. If the last of three children is ticked, a grey parent becomes ticked and its own
        // parent is looked at next.
        if (parent->checkState(0) == state)
            return;
        parent->SetCheck(state);
    }
}

void TVakStructTreeView::ShowRootNodes(const QList<VersionedKey> &nodes)
{
    const WaitCursor waiting;
    const ViewUpdate update(m_tree);
    m_tree->clearSelection();
    // Old ticks go first, or nodes chosen before would be added to the new ones.
    if (m_multiSelect)
        ForEachNode([](DataTreeItem &item, const TNodeObject &) { item.SetCheck(Qt::Unchecked); });
    QList<VersionedKey> missing;
    for (const VersionedKey &node : nodes) {
        // Without boxes each success replaces the selection, so of several nodes the last one
        // found is what GetSelectedNode returns.
        if (!SelectNode(node, true))
            missing << node;
    }
    m_missing->setText(TranslateText(u"!!Diese Startknoten gibt es nicht mehr, oder der Filter blendet sie aus: %1"_s)
                           .arg(ListNodes(missing)));
    m_missing->setVisible(!missing.isEmpty());
}

bool TVakStructTreeView::SelectNode(const VersionedKey &node, bool check)
{
    const WaitCursor waiting;
    if (node.IsEmpty()) {
        // Counted from the root index of the view: with a hidden root this is the first entry
        // below it and not the root.
        const QModelIndex first = m_tree->model()->index(0, 0, m_tree->rootIndex());
        if (!first.isValid())
            return false;
        m_tree->Delegate().SelectRowOf(first);
    } else {
        // The way is looked up in the database because the items on it may not have been read yet.
        // The loader is led by it and need not search other branches.
        const QList<VersionedKey> path = FindNodePath(GetDbs(), GetStructureTable(), m_start, node);
        const auto isNode = [&](const TreeNode &item) { return static_cast<const TNodeObject &>(item).opens == node; };
        const auto leadsThere = [&](const TreeNode &item) {
            return path.contains(static_cast<const TNodeObject &>(item).opens);
        };
        // The start node cannot be selected while its item is hidden.
        const bool isHidden = node == m_start && !m_hasRoot;
        if (path.isEmpty() || isHidden || !m_loader.Select({.isReached = isNode, .leadsThere = leadsThere}))
            return false;
    }
    DataTreeItem &item = *m_tree->GetSelectedItem();
    // A node that was asked for by its key is ticked even if people cannot tick it. For the first
    // item, taken for want of a key, the disabled box is respected.
    if (check && m_multiSelect && (item.IsCheckEnabled() || !node.IsEmpty()))
        Tick(item, true);
    return true;
}

const TNodeObject *TVakStructTreeView::GetSelectedNode() const
{
    const DataTreeItem *item = m_tree->GetSelectedItem();
    return item ? item->Get<TNodeObject>() : nullptr;
}

// With boxes, an item counts if it is ticked and its parent is not: a ticked A with B and C below
// gives A, and a grey A with a ticked B gives B. Without boxes it is the selected entry, and one
// that opens nothing gives an empty list.
QList<VersionedKey> TVakStructTreeView::GetSelectedNodes() const
{
    QList<VersionedKey> nodes;
    const auto add = [&nodes](const TNodeObject &node) {
        if (!node.opens.IsEmpty()) // which would mean the whole structure
            nodes << node.opens;
    };
    if (m_multiSelect) {
        ForEachNode([&](DataTreeItem &item, const TNodeObject &node) {
            const DataTreeItem *parent = ParentOf(item);
            if (IsTicked(item) && !(parent && IsTicked(*parent)))
                add(node);
        });
    } else if (const TNodeObject *node = GetSelectedNode()) {
        add(*node);
    }
    return nodes;
}

void TVakStructTreeView::SetMultiSelect(bool multiSelect)
{
    if (multiSelect == m_multiSelect)
        return;
    // Must be set before the check box, whose signal calls this method again. That call then finds
    // nothing to change and returns.
    m_multiSelect = multiSelect;
    m_allowMultiSelect->setChecked(multiSelect);
    // New boxes start from their parents, so the selected node is ticked afterwards to carry the
    // choice over.
    ForEachNode([this](DataTreeItem &item, const TNodeObject &) { ShowBox(item); });
    DataTreeItem *selected = m_tree->GetSelectedItem();
    if (multiSelect && selected && selected->IsCheckEnabled())
        Tick(*selected, true);
}

void TVakStructTreeView::SetMultiSelectOptionVisible(bool visible)
{
    m_multiSelectPanel->setVisible(visible);
    // Nobody could switch back without the option, so hiding it also ends the multiple selection.
    // Showing it leaves the mode as it is.
    if (!visible)
        SetMultiSelect(false);
}

#include "moc_structure_tree.cpp"
