#include "serialstart/chapter_tree.h"

#include "catalog/document_links.h"

#include "base/app_loop.h"
#include "base/host_services.h"
#include "base/translation.h"
#include "db/field_types.h"

namespace
{
// Notes in place of entries have none.
struct ChapterItem : TreeItemData {
    TDokuKapitelPosition Entry() const
    {
        TDokuKapitelPosition position;
        position.SetEntry(row.K_SPRACH, {row.K_KNOTEN, row.K_KNVER}, row.K_LFDNR);
        return position;
    }
    TDokuKapitelPosition Chapter() const
    {
        TDokuKapitelPosition position;
        position.SetNode(row.K_VSPRACH, {row.K_VKNOTEN, row.K_VKNVER});
        return position;
    }
    bool HasChapter() const { return !row.K_VKNOTEN.isEmpty() || !row.K_VKNVER.isEmpty(); }

    TDokuKnotenObject row;
    bool isFilled = false;
};

// Whether the item or one above it lies in the chapter.
bool IsChapterKeyInPath(const DataTreeItem *item, const TDokuKapitelPosition &chapter)
{
    for (; item; item = item->Parent()) {
        const TDokuKapitelPosition entry = item->Get<ChapterItem>()->Entry();
        if (entry.GetSprache() == chapter.GetSprache() && entry.GetPositionKey() == chapter.GetPositionKey())
            return true;
    }
    return false;
}

// Whether nothing lies below it, also when its chapter was not read yet.
bool IsLeaf(const DataTreeItem &item)
{
    const auto *data = item.Get<ChapterItem>();
    return item.childCount() == 0 && (data->isFilled || !data->HasChapter());
}

// Empty without a selection.
ChapterItem SelectedItem(const DataTree &tree)
{
    const DataTreeItem *item = tree.GetSelectedItem();
    const auto *data = item ? item->Get<ChapterItem>() : nullptr;
    return data ? *data : ChapterItem();
}
} // namespace

TVakKapitelTreeView::TVakKapitelTreeView(QObject *owner) : TVakForm(owner), m_tree(new DataTree)
{
    setObjectName(u"VakKapitelTreeView"_s);
    m_tree->setObjectName(u"TreeViewKapitel"_s);
    auto *menu = new QMenu(m_tree);
    menu->setObjectName(u"PopupMenuTree"_s);
    QAction *refresh =
        menu->addAction(GetNamedPicture(u"ImgRefresh"_s).Icon(), u"!!Aktualisieren"_s, Guarded([this] { Refresh(); }));
    refresh->setObjectName(u"menuItemUpdate"_s);
    menu->addSeparator();
    QAction *copy = menu->addAction(GetNamedPicture(u"ImgToClipboard"_s).Icon(), u"!!Kopieren"_s, [this] {
        if (const DataTreeItem *item = m_tree->GetSelectedItem())
            CopyTextToClipboard(item->text(0));
    });
    copy->setObjectName(u"menuItemCopy"_s);
    m_tree->SetPopupMenu(menu);
    SetMainPanel(m_tree);
    PrepareLayout();

    m_tree->OnLoad = [this](DataTreeItem &item) { EnsureFilled(item); };
    m_tree->OnExpand = [this](DataTreeItem &item) {
        EnsureFilled(item);
        UpdateIcon(item);
    };
    m_tree->OnCollapse = [this](DataTreeItem &item) { UpdateIcon(item); };
    m_tree->OnSelect = [this] {
        const DataTreeItem *item = m_tree->GetSelectedItem();
        if (item && item->Get<ChapterItem>() && GetDbs().GetConnected() && OnSelectionChange)
            OnSelectionChange();
    };
    m_tree->OnActivate = [this](DataTreeItem &item) {
        EnsureFilled(item);
        if (item.Get<ChapterItem>() && IsLeaf(item) && OnItemStart)
            OnItemStart();
    };
    m_start.SetRootNode(u"DE"_s);
}

void TVakKapitelTreeView::SetStartPosition(const TDokuKapitelPosition &position, const QString &language)
{
    m_start = position;
    m_rebuildPending = true;
    if (GetUpdateEnabled())
        RebuildIfPending(language);
}

void TVakKapitelTreeView::RebuildIfPending(const QString &language)
{
    if (m_rebuildPending)
        BuildChapterTree(language);
}

void TVakKapitelTreeView::SetUpdateEnabled(bool enabled)
{
    TVakForm::SetUpdateEnabled(enabled);
    if (enabled)
        RebuildIfPending({});
}

void TVakKapitelTreeView::ReadTreeIconSettings()
{
    TVakConfig &config = GetConfig();
    const QString key = u"DATABASE\\Doku\\TreeIcon"_s;
    m_iconField.clear();
    if (config.ReadBoolAttribute(key, u"Active"_s, false))
        m_iconField = config.ReadString(key + "\\ChapterEnum"_L1).section(u'.', 1);
}

void TVakKapitelTreeView::BuildChapterTree(const QString &language)
{
    const WaitCursor waiting;
    m_rebuildPending = false;
    ReadTreeIconSettings();
    m_tree->clear();

    auto data = std::make_unique<ChapterItem>();
    TVakRecord entry;
    if (m_start.IsNode()) {
        data->row.K_VSPRACH = m_start.GetPositionSprache();
        data->row.K_VKNOTEN = m_start.GetPositionKnoten();
        data->row.K_VKNVER = m_start.GetPositionKnVer();
    } else {
        GetDbs().ReadKapitelRecord(entry, m_start.GetPositionSprache(), m_start.GetPositionKey(),
                                   m_start.GetEntryLfdNr());
    }
    DataTreeItem *root =
        m_tree->Add(nullptr, TranslateText(u"!!gesamte Dokumentation"_s, language), {}, std::move(data));
    root->SetBold(true);
    if (entry.FieldCount() > 0)
        FillItem(*root, entry);
    EnsureFilled(*root);
    if (root->childCount() == 0 && m_start.IsNode())
        m_tree->Add(root, TranslateText(u"!!In dieser Sprache gibt es keine Dokumentation."_s));
    root->setExpanded(true);
    for (int i = 0; i < root->childCount() && GetConfig().ReadBool(u"DATABASE\\Doku\\KapitelExpanded"_s, true); ++i)
        root->Child(i)->setExpanded(true);
    m_tree->Reveal(*root);
}

void TVakKapitelTreeView::FillItem(DataTreeItem &item, const TVakRecord &row)
{
    TDokuKnotenObject &data = item.Get<ChapterItem>()->row;
    data.K_TEXT = row.Value(u"K_TEXT"_s);
    data.K_NR = row.Value(u"K_NR"_s);
    data.K_SPRACH = row.Value(u"K_SPRACH"_s);
    data.K_KNOTEN = row.Value(u"K_KNOTEN"_s);
    data.K_KNVER = row.ValueOrEmpty(u"K_KNVER"_s);
    data.K_LFDNR = row.Value(u"K_LFDNR"_s);
    // Old catalogues keep every language to itself.
    data.K_VSPRACH = row.HasField(u"K_VSPRACH"_s) ? row.Value(u"K_VSPRACH"_s) : data.K_SPRACH;
    data.K_VKNOTEN = row.Value(u"K_VKNOTEN"_s);
    data.K_VKNVER = row.ValueOrEmpty(u"K_VKNVER"_s);
    if (!m_iconField.isEmpty())
        data.furtherFieldValue = row.ValueOrEmpty(m_iconField);
    item.setText(0, data.K_TEXT);
    const TVakField bold = row.FieldByName(u"K_FETT"_s, false);
    item.SetBold(bold && bold.GetAsBoolean());
    item.SetLazy(item.Get<ChapterItem>()->HasChapter());
    UpdateIcon(item);
}

void TVakKapitelTreeView::EnsureFilled(DataTreeItem &item)
{
    auto *data = item.Get<ChapterItem>();
    if (!data || data->isFilled || !GetDbs().GetConnected())
        return;
    data->isFilled = true;
    const TDokuKapitelPosition chapter = data->Chapter();
    if (data->HasChapter() && IsChapterKeyInPath(&item, chapter)) {
        m_tree->Add(&item, TranslateText(u"!!Rekursion entdeckt!"_s));
    } else if (data->HasChapter()) {
        const TVakRecords rows =
            ReadChapterEntries(GetDbs(), chapter.GetPositionSprache(), chapter.GetPositionKey(), m_applyFilter);
        for (const TVakRecord &row : rows) {
            const bool leadsNowhere =
                row.GetKey(u"K_VKNOTEN"_s, u"K_VKNVER"_s).IsEmpty() && row.GetKey(u"K_NR"_s, u"K_NRVER"_s).IsEmpty();
            if (!leadsNowhere)
                FillItem(*m_tree->Add(&item, {}, {}, std::make_unique<ChapterItem>()), row);
        }
    }
    item.SetLazy(false);
    UpdateIcon(item);
}

void TVakKapitelTreeView::UpdateIcon(DataTreeItem &item)
{
    const auto *data = item.Get<ChapterItem>();
    if (!data)
        return;
    TPicture picture;
    if (!data->row.furtherFieldValue.isEmpty())
        picture = GetVisObject().GetValuePicture(u"KAPITEL"_s, m_iconField, data->row.furtherFieldValue, -1, true);
    if (picture.IsEmpty()) {
        const QString leaf = data->row.IsDocument() ? u"WithLeaf"_s : QString();
        picture = GetNamedPicture(IsLeaf(item)        ? u"ImgBookLeaf"_s
                                  : item.isExpanded() ? "ImgBookOpen"_L1 + leaf
                                                      : "ImgBookClose"_L1 + leaf);
    }
    item.setIcon(0, picture.Icon());
}

DataTreeItem *TVakKapitelTreeView::Find(DataTreeItem &item, const TDokuKapitelPosition &position,
                                        const TKapitelVerwendung &usage)
{
    const auto *data = item.Get<ChapterItem>();
    if (!data)
        return nullptr;
    EnsureFilled(item);
    if (position == (position.IsEntry() ? data->Entry() : data->Chapter()))
        return &item;
    if (item.Parent() && !usage.Contains(data->Entry()))
        return nullptr;
    for (int i = 0; i < item.childCount(); ++i) {
        if (DataTreeItem *found = Find(*item.Child(i), position, usage))
            return found;
    }
    return nullptr;
}

void TVakKapitelTreeView::SelectPosition(const TDokuKapitelPosition &position)
{
    RebuildIfPending({});
    const TKapitelVerwendung usage = GetChapterUsage(GetDbs(), position, m_applyFilter);
    // A chapter can lie in several others: the one near to where the user is counts.
    DataTreeItem *start = m_tree->GetSelectedItem();
    for (start = start ? start : m_tree->TopItem(0); start; start = start->Parent()) {
        if (DataTreeItem *found = Find(*start, position, usage)) {
            m_tree->Reveal(*found);
            return;
        }
    }
}

TDokuKapitelPosition TVakKapitelTreeView::GetSelectedPosition() const
{
    const DataTreeItem *item = m_tree->GetSelectedItem();
    const auto *data = item ? item->Get<ChapterItem>() : nullptr;
    if (!data)
        return {};
    return IsLeaf(*item) && !data->row.K_KNOTEN.isEmpty() ? data->Entry() : data->Chapter();
}

TDokuKapitelPosition TVakKapitelTreeView::GetSelectedNode() const
{
    return SelectedItem(*m_tree).Chapter();
}

TDokuKapitelPosition TVakKapitelTreeView::GetSelectedEntry() const
{
    return SelectedItem(*m_tree).Entry();
}

void TVakKapitelTreeView::Refresh()
{
    const DataTreeItem *selected = m_tree->GetSelectedItem();
    if (!selected)
        return;
    const WaitCursor waiting;
    const ViewUpdate update(m_tree);
    const bool isExpanded = selected->isExpanded();
    const TDokuKapitelPosition position = GetSelectedPosition();
    m_rebuildPending = true;
    SelectPosition(position);
    if (DataTreeItem *item = m_tree->GetSelectedItem())
        item->setExpanded(isExpanded);
}

TFormSerialStartShowKapitelTree::TFormSerialStartShowKapitelTree(QObject *owner)
    : TFormDetailStartFormBase(owner), m_chapters(new TVakKapitelTreeView(this))
{
    setObjectName(u"FormSerialStartShowKapitelTree"_s);
    auto *panel = new QWidget;
    panel->setObjectName(u"PanelMain"_s);
    new QVBoxLayout(panel);
    m_chapters->EmbedInto(panel);
    SetMainPanel(panel);
    PrepareLayout();
    m_chapters->OnSelectionChange = [this] { DoSelectionChange(); };
    m_chapters->OnItemStart = [this] { DoStart(); };
}

void TFormSerialStartShowKapitelTree::SetApplyFilter(bool apply)
{
    m_applyFilter = apply;
    m_chapters->SetApplyFilter(apply);
}

void TFormSerialStartShowKapitelTree::SetStartParameters(const QString &, const QString &)
{
    m_refreshPending = true;
    Refresh();
}

void TFormSerialStartShowKapitelTree::SetPageActive(bool active)
{
    TFormDetailStartFormBase::SetPageActive(active);
    Refresh();
}

void TFormSerialStartShowKapitelTree::FilterChanged(QObject *)
{
    m_refreshPending = true;
    // Not while a start from this page changes the filter: it still needs the selection.
    AppLoop::Post(this, [this] { Refresh(); });
}

void TFormSerialStartShowKapitelTree::Refresh()
{
    if (!m_refreshPending || !GetPageActive())
        return;
    m_refreshPending = false;
    TDokuKapitelPosition root;
    root.SetRootNode(GetDokuLanguage());
    const TDokuKapitelPosition former = m_chapters->GetSelectedPosition();
    m_chapters->SetStartPosition(root);
    m_chapters->SelectPosition(former);
    DoSelectionChange();
}

bool TFormSerialStartShowKapitelTree::IsEmpty()
{
    return ReadChapterEntries(GetDbs(), GetDokuLanguage(), {u"0"_s}, m_applyFilter).Count() == 0;
}

bool TFormSerialStartShowKapitelTree::StartSelected()
{
    const TDokuKapitelPosition entry = m_chapters->GetSelectedEntry();
    return HostServices::Current().SendCommand(
        {u"K3"_s, entry.GetSprache(), entry.GetPositionKnoten(), entry.GetPositionKnVer(), entry.GetEntryLfdNr()});
}

#include "moc_chapter_tree.cpp"
