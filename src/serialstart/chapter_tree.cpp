/*
 * Shows the chapters of the documentation as a tree and puts this tree on a page of the start
 * dialog. Rows of the database become ChapterItems; the loader asks for the entries of a chapter
 * through OnChildren and has items drawn through OnUpdate. A new start position only marks the
 * tree as out of date, and it is rebuilt once updates are enabled or a position is to be selected.
 * The page has a pending flag of its own, which waits until the page is active, and it carries the
 * selection over from the old tree to the new one.
 */
#include "serialstart/chapter_tree.h"

#include "catalog/document_links.h"
#include "hostlink/app_events.h"

#include "base/app_loop.h"
#include "base/translation.h"
#include "db/field_types.h"

namespace
{
// The line break keeps neighbouring parts from running together: "1" and "23" give another key
// than "12" and "3".
QString KeyOf(const TDokuKapitelPosition &place)
{
    return QStringList{place.GetPositionSprache(), place.GetPositionKnoten(), place.GetPositionKnVer(),
                       place.GetEntryLfdNr()}
        .join(u'\n');
}

// A row has two addresses. K_KNOTEN, K_KNVER and K_LFDNR are its own place within a chapter, which
// Entry returns; K_VKNOTEN and K_VKNVER name the chapter that it opens, which Chapter returns.
// Without the latter two it opens none.
struct ChapterItem : TreeNode {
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
    bool isBold = false;
};

std::unique_ptr<ChapterItem> ReadItem(const TVakRecord &row, const QString &iconField)
{
    auto item = std::make_unique<ChapterItem>();
    TDokuKnotenObject &data = item->row;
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
    if (!iconField.isEmpty())
        data.furtherFieldValue = row.ValueOrEmpty(iconField);
    // The field may be missing; the item is then not bold.
    const TVakField bold = row.FieldByName(u"K_FETT"_s, false);
    item->isBold = bold && bold.GetAsBoolean();
    item->caption = data.K_TEXT;
    item->canOpen = item->HasChapter();
    // An item that opens a chapter is known by that chapter, so it has the same key wherever the
    // chapter is listed. Other entries are known by their own place.
    item->key = KeyOf(item->canOpen ? item->Chapter() : item->Entry());
    return item;
}

// Empty without a selection.
ChapterItem SelectedItem(const DataTree &tree)
{
    const DataTreeItem *item = tree.GetSelectedItem();
    const auto *data = item ? item->Get<ChapterItem>() : nullptr;
    return data ? *data : ChapterItem();
}
} // namespace

TPicture GetChapterPicture(const DataTreeItem &item, bool hasDocument)
{
    if (TreeLoader::IsLeaf(item))
        return GetNamedPicture(u"ImgBookLeaf"_s);
    // Leaves have already returned, so only books show whether they have a document: an open one
    // with a document gets ImgBookOpenWithLeaf.
    const QString leaf = hasDocument ? u"WithLeaf"_s : QString();
    return GetNamedPicture((item.isExpanded() ? u"ImgBookOpen"_s : u"ImgBookClose"_s) + leaf);
}

// The loader is built from the tree, so m_tree must stay declared before m_loader.
TVakKapitelTreeView::TVakKapitelTreeView(QObject *owner) : TVakForm(owner), m_tree(new DataTree), m_loader(*m_tree)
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

    // The casts to ChapterItem, here and in SelectPosition, hold because the nodes handed to the
    // loader come from ReadItem or BuildChapterTree. A node of another type would break them.
    m_loader.OnChildren = [this](const TreeNode &node, TreeLoader::Nodes &entries) {
        return ReadEntries(static_cast<const ChapterItem &>(node).Chapter(), entries);
    };
    m_loader.OnUpdate = [this](DataTreeItem &item) { ShowItem(item); };
    m_tree->OnSelect = [this] {
        const DataTreeItem *item = m_tree->GetSelectedItem();
        // Lines without chapter data are not reported, nor is a selection that changes while the
        // database is disconnected.
        if (item && item->Get<ChapterItem>() && GetDbs().GetConnected() && OnSelectionChange)
            OnSelectionChange();
    };
    m_tree->OnActivate = [this](DataTreeItem &item) {
        // Filled first, so that IsLeaf judges by entries that have really been read.
        m_loader.Fill(item);
        if (item.Get<ChapterItem>() && TreeLoader::IsLeaf(item) && OnItemStart)
            OnItemStart();
    };
    // Gives a refresh before the first SetStartPosition something to build from.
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
    // Keeps what follows the first dot: "KAPITEL.K_X" gives K_X. Without a dot, or when the
    // setting is not active, the field stays empty and all items get the usual books.
    if (config.ReadBoolAttribute(key, u"Active"_s, false))
        m_iconField = config.ReadString(key + "\\ChapterEnum"_L1).section(u'.', 1);
}

void TVakKapitelTreeView::BuildChapterTree(const QString &language)
{
    const WaitCursor waiting;
    m_rebuildPending = false;
    // Has to come before any row is read, because ReadItem takes the icon value from the field
    // named here.
    ReadTreeIconSettings();

    auto start = std::make_unique<ChapterItem>();
    start->caption = TranslateText(u"!!gesamte Dokumentation"_s, language);
    start->isBold = true;
    QString outer;
    // A whole chapter has no row of its own here, so its root is put together by hand with only
    // the address of the chapter. An entry as start gets its root from the database.
    if (m_start.IsNode()) {
        start->row.K_VSPRACH = m_start.GetPositionSprache();
        start->row.K_VKNOTEN = m_start.GetPositionKnoten();
        start->row.K_VKNVER = m_start.GetPositionKnVer();
        start->key = KeyOf(start->Chapter());
    } else {
        TVakRecord entry;
        GetDbs().ReadKapitelRecord(entry, m_start.GetPositionSprache(), m_start.GetPositionKey(),
                                   m_start.GetEntryLfdNr());
        // The row brings its own caption and boldness. If it is not found, the prepared item
        // stays, which has no chapter and cannot be opened.
        if (entry.FieldCount() > 0)
            start = ReadItem(entry, m_iconField);
        // The chapter around the entry is not in the tree, so its key is handed to the loader
        // separately.
        TDokuKapitelPosition chapter;
        chapter.SetNode(m_start.GetPositionSprache(), m_start.GetPositionKey());
        outer = KeyOf(chapter);
    }
    start->canOpen = start->HasChapter();
    DataTreeItem *root = m_loader.SetRoot(std::move(start), outer);
    m_loader.Fill(*root);
    // Only for a whole chapter: an entry as root may well have nothing below it.
    if (root->childCount() == 0 && m_start.IsNode())
        m_tree->Add(root, TranslateText(u"!!In dieser Sprache gibt es keine Dokumentation."_s));
    root->setExpanded(true);
    for (int i = 0; i < root->childCount() && GetConfig().ReadBool(u"DATABASE\\Doku\\KapitelExpanded"_s, true); ++i)
        root->Child(i)->setExpanded(true);
    m_tree->Reveal(*root);
}

bool TVakKapitelTreeView::ReadEntries(const TDokuKapitelPosition &chapter, TreeLoader::Nodes &entries)
{
    // False says that nothing could be read, which is different from a chapter without entries.
    if (!GetDbs().GetConnected())
        return false;
    const TVakRecords rows =
        ReadChapterEntries(GetDbs(), chapter.GetPositionSprache(), chapter.GetPositionKey(), m_applyFilter);
    for (const TVakRecord &row : rows) {
        std::unique_ptr<ChapterItem> item = ReadItem(row, m_iconField);
        // Such a row neither opens a chapter nor names anything in K_NR and K_NRVER, so there
        // would be nothing to show or start.
        const bool leadsNowhere = !item->canOpen && row.GetKey(u"K_NR"_s, u"K_NRVER"_s).IsEmpty();
        if (!leadsNowhere)
            entries.push_back(std::move(item));
    }
    return true;
}

void TVakKapitelTreeView::ShowItem(DataTreeItem &item)
{
    const auto &data = *item.Get<ChapterItem>();
    TPicture picture;
    // The picture of the value comes first; the book or leaf steps in when there is no value or no
    // picture for it.
    if (!data.row.furtherFieldValue.isEmpty())
        picture = GetVisObject().GetValuePicture(u"KAPITEL"_s, m_iconField, data.row.furtherFieldValue, -1, true);
    if (picture.IsEmpty())
        picture = GetChapterPicture(item, data.row.IsDocument());
    item.setIcon(0, picture.Icon());
    item.SetBold(data.isBold);
}

void TVakKapitelTreeView::SelectPosition(const TDokuKapitelPosition &position)
{
    // This happens even while updates are disabled: otherwise the selection would be made in items
    // that the later rebuild throws away.
    RebuildIfPending({});
    const TKapitelVerwendung usage = GetChapterUsage(GetDbs(), position, m_applyFilter);
    // The loader gets two questions for each node: whether it is the position, and whether the way
    // leads through it. The second is answered from the usages read beforehand, so branches that
    // cannot contain the position need not be searched.
    m_loader.Select(
        {.isReached =
             [&](const TreeNode &node) {
                 const auto &item = static_cast<const ChapterItem &>(node);
                 // An entry is compared with the item's own place, a chapter with the one that the
                 // item opens. The same chapter can therefore be reached at several places, an
                 // entry only at its own.
                 return position == (position.IsEntry() ? item.Entry() : item.Chapter());
             },
         .leadsThere =
             [&](const TreeNode &node) { return usage.Contains(static_cast<const ChapterItem &>(node).Entry()); }});
}

TDokuKapitelPosition TVakKapitelTreeView::GetSelectedPosition() const
{
    const DataTreeItem *item = m_tree->GetSelectedItem();
    const auto *data = item ? item->Get<ChapterItem>() : nullptr;
    if (!data)
        return {};
    // The root of a whole chapter has no place of its own, so its K_KNOTEN is empty and it gives
    // its chapter even when nothing lies below it.
    return TreeLoader::IsLeaf(*item) && !data->row.K_KNOTEN.isEmpty() ? data->Entry() : data->Chapter();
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
    const WaitCursor waiting;
    m_loader.Reload([this] { BuildChapterTree({}); });
}

TFormSerialStartShowKapitelTree::TFormSerialStartShowKapitelTree(QObject *owner)
    : TFormDetailStartFormBase(owner), m_chapters(new TVakKapitelTreeView(this))
{
    setObjectName(u"FormSerialStartShowKapitelTree"_s);
    auto *panel = new QWidget;
    panel->setObjectName(u"PanelMain"_s);
    // The layout installs itself in the panel, which then owns it.
    new QVBoxLayout(panel);
    m_chapters->EmbedInto(panel);
    SetMainPanel(panel);
    PrepareLayout();
    m_chapters->OnSelectionChange = [this] { DoSelectionChange(); };
    m_chapters->OnItemStart = [this] { DoStart(); };
}

void TFormSerialStartShowKapitelTree::SetApplyFilter(bool apply)
{
    // The value is kept twice: here for IsEmpty, in the tree view for reading entries. Neither
    // call rebuilds a tree that is already shown.
    m_applyFilter = apply;
    m_chapters->SetApplyFilter(apply);
}

void TFormSerialStartShowKapitelTree::SetStartParameters(const QString &, const QString &)
{
    // The parameters are not used; each call just makes the page read its tree again, at once if
    // it is active, else when it becomes so.
    m_refreshPending = true;
    Refresh();
}

void TFormSerialStartShowKapitelTree::SetPageActive(bool active)
{
    // The base class goes first, because Refresh asks GetPageActive and would otherwise still see
    // the old state.
    TFormDetailStartFormBase::SetPageActive(active);
    Refresh();
}

void TFormSerialStartShowKapitelTree::FilterChanged(QObject *)
{
    // Set at once, although the reading is posted: if the page becomes active before that, it
    // already refreshes, and the posted call then finds nothing to do.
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
    // Must be read before SetStartPosition, which can replace the items at once. If updates are
    // disabled, SelectPosition does the rebuild.
    const TDokuKapitelPosition former = m_chapters->GetSelectedPosition();
    m_chapters->SetStartPosition(root);
    m_chapters->SelectPosition(former);
    // Reported directly, so that the page is up to date even when restoring the selection has
    // triggered no event.
    DoSelectionChange();
}

bool TFormSerialStartShowKapitelTree::IsEmpty()
{
    // Asks the database and not the tree, which may not have been built yet while the page is
    // inactive.
    return ReadChapterEntries(GetDbs(), GetDokuLanguage(), {u"0"_s}, m_applyFilter).Count() == 0;
}

bool TFormSerialStartShowKapitelTree::StartSelected()
{
    // Starts the selected item's own entry, even if the item also opens a chapter.
    return gAppEvents.OnShowChapterEntry(this, m_chapters->GetSelectedEntry());
}

#include "moc_chapter_tree.cpp"
