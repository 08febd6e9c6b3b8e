#include "serialstart/schematics_tree.h"

#include "catalog/node_table.h"

#include "base/translation.h"

namespace
{
TEDocuPosition PositionOf(const TEDocuStructRecord &entry)
{
    TEDocuPosition position;
    position.SetToEntry(entry.node, entry.runningNumber);
    return position;
}
} // namespace

void TEDocuStructRecord::Assign(const TVakRecord &record)
{
    for (const auto &field : {u"ES_KEY"_s, u"ES_KEYVER"_s, u"ES_LFDNR"_s, u"ES_KEYDEST"_s, u"ES_KEYDESTVER"_s,
                              u"ES_DESTSCHEMAENTRY"_s, u"ES_DESTSCHEMAENTRYVER"_s}) {
        if (!record.HasField(field))
            throw CVException(u"TEDocuStructRecord.Assign: wrong Data."_s);
    }
    node = record.GetKey(u"ES_KEY"_s, u"ES_KEYVER"_s);
    runningNumber = record.Value(u"ES_LFDNR"_s);
    opens = record.GetKey(u"ES_KEYDEST"_s, u"ES_KEYDESTVER"_s);
    schematic = record.GetKey(u"ES_DESTSCHEMAENTRY"_s, u"ES_DESTSCHEMAENTRYVER"_s);
    title = record.ValueOrEmpty(u"ES_TITLE"_s);
    canOpen = !opens.IsEmpty();
    key = canOpen ? MakeTreeKey(opens) : MakeTreeKey(node) + u'\t' + runningNumber;
}

TFormEDocuSchematicsTree::TFormEDocuSchematicsTree(QObject *owner)
    : TVakForm(owner), m_tree(new DataTree), m_loader(*m_tree)
{
    setObjectName(u"FormEDocuSchematicsTree"_s);
    m_tree->setObjectName(u"TreeView"_s);
    SetMainPanel(m_tree);
    PrepareLayout();

    m_loader.ReadsAgain = true;
    m_loader.OnChildren = [this](const TreeNode &node, TreeLoader::Nodes &children) {
        return ReadChildren(static_cast<const TEDocuStructRecord &>(node), children);
    };
    m_loader.OnShow = [this](DataTreeItem &item) {
        const auto &entry = *item.Get<TEDocuStructRecord>();
        if (entry.caption.isNull())
            item.setText(0, GetDbs().GetFieldLanguageText(u"ESTRUCT"_s, u"ES_TITLE"_s, GetDataBaseLanguage(),
                                                          entry.title, true));
    };
    m_tree->OnActivate = [this](DataTreeItem &) {
        if (OnDblClick)
            OnDblClick();
    };
}

void TFormEDocuSchematicsTree::SetRootPosition(const TEDocuPosition &position)
{
    m_root = position;
    ShowRoot();
}

void TFormEDocuSchematicsTree::ShowRoot()
{
    const WaitCursor waiting;
    auto root = std::make_unique<TEDocuStructRecord>();
    if (m_root.IsNode()) {
        root->opens = {m_root.GetKey(), m_root.GetVersion()};
        root->key = MakeTreeKey(root->opens);
    } else {
        root->node = {m_root.GetKey(), m_root.GetVersion()};
        root->runningNumber = m_root.GetEntryLfdNr();
        TVakRecord row;
        if (GetDbs().GetRecord(row, u"ESTRUCT"_s, {u"ES_KEY"_s, u"ES_KEYVER"_s, u"ES_LFDNR"_s},
                               root->node.Values() << root->runningNumber))
            root->schematic = row.GetKey(u"ES_DESTSCHEMAENTRY"_s, u"ES_DESTSCHEMAENTRYVER"_s);
        root->canOpen = false;
    }
    root->caption = m_root.GetTitle(GetDbs(), GetDataBaseLanguage());
    DataTreeItem *item = m_loader.SetRoot(std::move(root));
    item->setExpanded(true);
    m_tree->Reveal(*item);
}

bool TFormEDocuSchematicsTree::ReadChildren(const TEDocuStructRecord &parent, TreeLoader::Nodes &children)
{
    if (!GetDbs().GetConnected())
        return false;
    for (const TVakRecord &row : ReadNodeEntries(GetDbs(), GetSchematicTable(), parent.opens)) {
        auto entry = std::make_unique<TEDocuStructRecord>();
        entry->Assign(row);
        children.push_back(std::move(entry));
    }
    return true;
}

void TFormEDocuSchematicsTree::SelectPosition(const TEDocuPosition &position)
{
    const WaitCursor waiting;
    const DataTreeItem *root = m_tree->TopItem(0);
    if (!root)
        return;
    const VersionedKey node = {position.GetKey(), position.GetVersion()};
    const QList<VersionedKey> path =
        FindNodePath(GetDbs(), GetSchematicTable(), root->Get<TEDocuStructRecord>()->opens, node);
    m_loader.Select(
        {.isReached =
             [&](const TreeNode &item) {
                 const auto &entry = static_cast<const TEDocuStructRecord &>(item);
                 return position.IsEntry() ? PositionOf(entry) == position : entry.opens == node;
             },
         .leadsThere =
             [&](const TreeNode &item) { return path.contains(static_cast<const TEDocuStructRecord &>(item).opens); }});
}

std::optional<TEDocuPosition> TFormEDocuSchematicsTree::GetSelectedPosition()
{
    DataTreeItem *item = m_tree->GetSelectedItem();
    const auto *entry = item ? item->Get<TEDocuStructRecord>() : nullptr;
    if (!entry)
        return std::nullopt;
    m_loader.Fill(*item);
    if (TreeLoader::IsLeaf(*item) && !entry->node.IsEmpty())
        return PositionOf(*entry);
    TEDocuPosition position;
    position.SetToNode(entry->opens);
    return position;
}

VersionedKey TFormEDocuSchematicsTree::GetSelectedSchematic() const
{
    const DataTreeItem *item = m_tree->GetSelectedItem();
    const auto *entry = item ? item->Get<TEDocuStructRecord>() : nullptr;
    return entry ? entry->schematic : VersionedKey();
}

void TFormEDocuSchematicsTree::DatabaseChanged()
{
    if (!GetDbs().GetConnected())
        m_tree->clear();
    else if (m_tree->topLevelItemCount() == 0)
        ShowRoot();
}

#include "moc_schematics_tree.cpp"
