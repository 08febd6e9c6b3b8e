#include "ui/data_tree.h"

#include "ui/guarded.h"
#include "ui/row_order.h"

#include "base/app_loop.h"
#include "base/html_snippets.h"
#include "base/logs.h"

void DataTreeItem::SetLazy(bool lazy)
{
    setChildIndicatorPolicy(lazy ? ShowIndicator : DontShowIndicatorWhenChildless);
}

void DataTreeItem::SetCheckEnabled(bool enabled)
{
    setFlags(flags().setFlag(Qt::ItemIsUserCheckable, enabled));
}

void DataTreeItem::SetBold(bool bold)
{
    for (int column = 0; column < std::max(1, columnCount()); ++column) {
        QFont font = this->font(column);
        font.setBold(bold);
        setFont(column, font);
    }
}

QVariant DataTreeItem::data(int column, int role) const
{
    const QVariant value = QTreeWidgetItem::data(column, role);
    const auto *tree = static_cast<DataTree *>(treeWidget());
    if (value.isValid() || !tree)
        return value;
    switch (role) {
    case Qt::DisplayRole:
        return tree->TextOf(*this, column);
    case Qt::AccessibleTextRole:
        return HtmlSnippetToText(text(column), false);
    case Qt::TextAlignmentRole:
        return tree->headerItem()->data(column, role);
    default:
        return {};
    }
}

bool DataTreeItem::operator<(const QTreeWidgetItem &other) const
{
    return m_place < static_cast<const DataTreeItem &>(other).m_place;
}

QString DataTree::TextOf(const DataTreeItem &item, int column) const
{
    QString text;
    if (OnItemText) {
        try {
            text = OnItemText(item, column);
        } catch (const std::exception &e) {
            text = GetExceptionTextW(e);
        }
    }
    return text.isEmpty() && column == 0 && OnLoad && !item.m_loaded ? u"..."_s : text;
}

DataTree::DataTree(QWidget *parent) : QTreeWidget(parent), m_delegate(new CellDelegate(this))
{
    setHeaderHidden(true);
    setEditTriggers(EditKeyPressed | SelectedClicked);
    setExpandsOnDoubleClick(true);
    setVerticalScrollMode(ScrollPerItem);
    setHorizontalScrollMode(ScrollPerPixel);
    ScaleToFont();

    connect(this, &QTreeView::expanded, this, Guarded([this](const QModelIndex &index) {
                DataTreeItem *item = ItemOf(index);
                if (OnExpand)
                    OnExpand(*item);
                item->SetLazy(false);
            }));
    connect(this, &QTreeView::collapsed, this, Guarded([this](const QModelIndex &index) {
                if (OnCollapse)
                    OnCollapse(*ItemOf(index));
            }));
    m_delegate->OnSelect = [this] {
        if (OnSelect)
            OnSelect();
    };
    m_delegate->OnActivate = [this](const QModelIndex &index) {
        if (OnActivate)
            OnActivate(*ItemOf(index));
        return bool(OnActivate);
    };
    m_delegate->OnCheck = [this](const QModelIndex &index) {
        if (OnCheck)
            OnCheck(*ItemOf(index), index.column());
    };
    m_delegate->OnLink = [this](const QModelIndex &index, const QString &link) {
        if (OnLink)
            OnLink(*ItemOf(index), index.column(), link);
    };
    m_delegate->OnEdit = [this](const QModelIndex &index, const QString &text) {
        ItemOf(index)->setText(index.column(), text);
        if (OnEdit)
            OnEdit(*ItemOf(index), index.column());
    };
    m_delegate->OnCreateEditor = [this](QWidget *parent, const QModelIndex &index) -> QWidget * {
        const auto factory = m_editors.find(index.column());
        return factory == m_editors.end() ? nullptr : factory->second(parent, *ItemOf(index), index.column());
    };
    AppLoop::AddIdleHandler(this, [this] { return LoadItemsInView(); });
}

DataTree::~DataTree()
{
    delete m_delegate; // it would tell of the selection that goes with the items
}

void DataTree::SetColumns(const QList<TListViewColDesc> &columns)
{
    m_columns = columns;
    setColumnCount(int(columns.size()));
    for (int i = 0; i < columns.size(); ++i) {
        headerItem()->setText(i, columns[i].caption);
        headerItem()->setTextAlignment(i, columns[i].alignment | Qt::AlignVCenter);
    }
    setHeaderHidden(false);
    m_delegate->ShowColumns(columns);
}

DataTreeItem *DataTree::Add(DataTreeItem *parent, const QString &text, const TPicture &icon,
                            std::unique_ptr<TreeItemData> data, DataTreeItem *after)
{
    auto item = std::make_unique<DataTreeItem>();
    item->setFlags(item->flags() | Qt::ItemIsEditable);
    item->SetData(std::move(data));
    if (!text.isNull())
        item->setText(0, text);
    if (!icon.IsEmpty())
        item->setIcon(0, icon.Icon());
    QTreeWidgetItem *const above = parent ? parent : invisibleRootItem();
    above->insertChild(after ? above->indexOfChild(after) + 1 : above->childCount(), item.get());
    return item.release();
}

void DataTree::SetSortable()
{
    SortOnClick(*header(), [this] { SortAgain(); });
}

void DataTree::SortAgain()
{
    const int column = header()->sortIndicatorSection();
    if (!header()->isSortIndicatorShown() || column < 0 || topLevelItemCount() == 0)
        return;
    const WaitCursor waiting;
    const std::vector<int> order =
        GetRowOrder(*header(), topLevelItemCount(), [&](int row) { return TopItem(row)->text(column); });
    for (size_t place = 0; place < order.size(); ++place)
        TopItem(order[place])->m_place = int(place);
    invisibleRootItem()->sortChildren(column, Qt::AscendingOrder);
    scrollTo(currentIndex());
}

void DataTree::SetMultiSelect(bool multiSelect)
{
    setSelectionMode(multiSelect ? ExtendedSelection : SingleSelection);
}

QItemSelectionModel::SelectionFlags DataTree::selectionCommand(const QModelIndex &index, const QEvent *event) const
{
    const bool isClick =
        event && (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonRelease);
    if (selectionMode() == ExtendedSelection && !index.isValid() && isClick)
        return QItemSelectionModel::NoUpdate;
    return QTreeWidget::selectionCommand(index, event);
}

void DataTree::Reveal(DataTreeItem &item)
{
    // From the top, for lazy items get their children when they open.
    QList<DataTreeItem *> above;
    for (DataTreeItem *parent = item.Parent(); parent; parent = parent->Parent())
        above.prepend(parent);
    for (DataTreeItem *parent : above)
        parent->setExpanded(true);
    m_delegate->SelectRowOf(indexFromItem(&item));
}

bool DataTree::IsInView(const DataTreeItem &item) const
{
    return isVisible() && viewport()->rect().intersects(visualItemRect(&item));
}

QList<DataTreeItem *> DataTree::VisibleItems() const
{
    QList<DataTreeItem *> items;
    for (QModelIndex index = indexAt({0, 0}); index.isValid() && isVisible(); index = indexBelow(index)) {
        if (visualRect(index).top() > viewport()->height())
            break;
        items << ItemOf(index);
    }
    return items;
}

// True while there are more.
bool DataTree::LoadItemsInView()
{
    QElapsedTimer time;
    time.start();
    while (OnLoad && time.elapsed() < 100) {
        const QList<DataTreeItem *> items = VisibleItems(); // loading one may remove others
        const auto next = std::find_if(items.begin(), items.end(), [](const auto *item) { return !item->m_loaded; });
        if (next == items.end())
            return false;
        (*next)->m_loaded = true;
        try {
            OnLoad(**next);
        } catch (const std::exception &e) {
            // What keeps one from loading usually concerns all; one message is enough.
            for (DataTreeItem *item : VisibleItems())
                item->m_loaded = true;
            ReportUnhandled(e);
        }
        viewport()->update();
    }
    return bool(OnLoad);
}

void DataTree::ScaleToFont()
{
    header()->setMinimumHeight(CalcGridRowHeight(font()));
    m_delegate->ShowColumns(m_columns);
}

void DataTree::changeEvent(QEvent *event)
{
    QTreeWidget::changeEvent(event);
    if (event->type() == QEvent::FontChange || event->type() == QEvent::StyleChange)
        ScaleToFont();
}
