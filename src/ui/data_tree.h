#pragma once

#include "ui/cell_delegate.h"

#include <QTreeWidget>

// What an item stands for. It goes with the item.
struct TreeItemData {
    virtual ~TreeItemData() = default;
};

class DataTreeItem : public QTreeWidgetItem
{
public:
    using QTreeWidgetItem::QTreeWidgetItem;

    // Null when there is none of that class.
    template <typename Data>
    Data *Get() const
    {
        return dynamic_cast<Data *>(m_data.get());
    }
    void SetData(std::unique_ptr<TreeItemData> data) { m_data = std::move(data); }

    DataTreeItem *Parent() const { return static_cast<DataTreeItem *>(parent()); }
    DataTreeItem *Child(int index) const { return static_cast<DataTreeItem *>(child(index)); }
    void DeleteChildren() { qDeleteAll(takeChildren()); }

    // Shows the button that opens the item although there are no children yet; OnExpand makes them.
    void SetLazy(bool lazy);
    // The box of the first column. One that is disabled is grey and keeps its state.
    void SetCheck(Qt::CheckState state) { setCheckState(0, state); }
    void SetCheckEnabled(bool enabled);
    bool IsCheckEnabled() const { return flags() & Qt::ItemIsUserCheckable; }
    void SetBold(bool bold);
    // Lets OnLoad see the item again.
    void Reload() { m_loaded = false; }

    QVariant data(int column, int role) const override;
    bool operator<(const QTreeWidgetItem &other) const override;

private:
    friend class DataTree;

    std::unique_ptr<TreeItemData> m_data;
    bool m_loaded = false;
    int m_place = 0; // among sorted items
};

// The tree that shows all hierarchies, with or without columns.
//
// Where texts, icons or the question whether there are children need the database, OnLoad gets them in idle time for
// the items in view; an item without text shows "..." until then. Qt's own operations do the rest:
// QTreeWidgetItemIterator walks the items in their order, setItemsExpandable(false) keeps people from closing them, and
// a right click selects.
class DataTree : public QTreeWidget
{
    Q_OBJECT

public:
    explicit DataTree(QWidget *parent = nullptr);
    ~DataTree() override;

    // Without this the tree has one column and no header.
    void SetColumns(const QList<TListViewColDesc> &columns);

    // Without parent at the top; after a sibling, otherwise last.
    DataTreeItem *Add(DataTreeItem *parent, const QString &text = {}, const TPicture &icon = {},
                      std::unique_ptr<TreeItemData> data = {}, DataTreeItem *after = nullptr);

    // Makes the texts of items that have none of their own, when they are shown. Keep it quick.
    std::function<QString(const DataTreeItem &item, int column)> OnItemText;
    std::function<void(DataTreeItem &item)> OnLoad;
    // Before the children are shown; a lazy item gets them here.
    std::function<void(DataTreeItem &item)> OnExpand;
    std::function<void(DataTreeItem &item)> OnCollapse;

    // What the user did. What these raise is shown.
    std::function<void()> OnSelect;                     // the selection, which may have become empty, is another one
    std::function<void(DataTreeItem &item)> OnActivate; // double click or Enter
    std::function<void(DataTreeItem &item, int column)> OnCheck;
    std::function<void(DataTreeItem &item, int column, const QString &link)> OnLink;
    std::function<void(DataTreeItem &item, int column)> OnEdit; // the item has its new text

    // Makes the editor for a cell of the column, see cell_delegate.h. Null leaves the cell as it is.
    using EditorFactory = std::function<QWidget *(QWidget *parent, DataTreeItem &item, int column)>;
    void SetEditor(int column, EditorFactory factory) { m_editors[column] = std::move(factory); }
    // Takes over what is being entered. Call it before using what was edited.
    void EndEditing() { m_delegate->EndEditing(); }

    // Opens with a right click, which also selects, or with the menu key.
    void SetPopupMenu(QMenu *menu) { m_delegate->PopupMenu = menu; }

    // A click on a heading sorts the items at the top, see row_order.h.
    void SetSortable();
    // After new items came.
    void SortAgain();

    // Then a click beside the items keeps the selection, and every button of the mouse changes a box.
    void SetMultiSelect(bool multiSelect);
    // Null when there is none.
    DataTreeItem *GetSelectedItem() const { return ItemOf(m_delegate->SelectedIndex()); }
    // Selects the item alone, opens what it lies in and scrolls to it.
    void Reveal(DataTreeItem &item);
    DataTreeItem *TopItem(int index) const { return static_cast<DataTreeItem *>(topLevelItem(index)); }
    bool IsInView(const DataTreeItem &item) const;
    // From top to bottom.
    QList<DataTreeItem *> VisibleItems() const;

    CellDelegate &Delegate() const { return *m_delegate; }

protected:
    void changeEvent(QEvent *event) override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex &index, const QEvent *event) const override;

private:
    friend class DataTreeItem;

    QString TextOf(const DataTreeItem &item, int column) const;
    DataTreeItem *ItemOf(const QModelIndex &index) const { return static_cast<DataTreeItem *>(itemFromIndex(index)); }
    bool LoadItemsInView();
    void ScaleToFont();

    QList<TListViewColDesc> m_columns;
    CellDelegate *const m_delegate;
    std::map<int, EditorFactory> m_editors;
};
