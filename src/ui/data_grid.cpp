/*
 * Shows rows that belong to the owner of the grid: the grid knows their number and the columns and
 * asks for texts, styles and hints through callbacks such as OnCellText. Model hands these to Qt,
 * and the delegate reports selections, checks, links and edits, which go on to the owner. The
 * owner changes its data and tells the new number with SetRowCount, which also repaints; the rows
 * below that number must exist whenever a cell is drawn. For sorting, too, the owner rearranges
 * its own rows. TCVStringGrid keeps the rows itself and fills the callback for the texts.
 */
#include "ui/data_grid.h"

#include "ui/guarded.h"
#include "ui/row_order.h"
#include "ui/value_edits.h"

#include "base/html_snippets.h"

#include <QDeadlineTimer>

// Keeps no cells. The number of rows lives in the grid, but it changes only between the begin and
// end calls here, without which the selection and the view would go out of step with it.
class DataGrid::Model : public QAbstractTableModel
{
public:
    explicit Model(DataGrid &grid) : QAbstractTableModel(&grid), m_grid(grid) {}

    int rowCount(const QModelIndex &parent) const override { return parent.isValid() ? 0 : m_grid.m_rowCount; }
    int columnCount(const QModelIndex &parent) const override { return parent.isValid() ? 0 : m_grid.ColumnCount(); }

    void SetColumns(const QList<TListViewColDesc> &columns)
    {
        beginResetModel();
        m_grid.m_columns = columns;
        endResetModel();
    }

    void SetRowCount(int count)
    {
        // Rows come and go at the end, so selected rows before it stay selected: from 5 to 3, rows
        // 3 and 4 are removed. Which record the owner really deleted is unknown here.
        const int former = m_grid.m_rowCount;
        if (former == 0 && count > 0) { // far quicker than inserting them
            beginResetModel();
            m_grid.m_rowCount = count;
            endResetModel();
        } else if (count > former) {
            beginInsertRows({}, former, count - 1);
            m_grid.m_rowCount = count;
            endInsertRows();
        } else if (count < former) {
            beginRemoveRows({}, count, former - 1);
            m_grid.m_rowCount = count;
            endRemoveRows();
        }
    }

    void Reorder(const std::vector<int> &order)
    {
        Q_EMIT layoutAboutToBeChanged({}, VerticalSortHint);
        // Stands between the two signals because the owner's data and the indexes have to change
        // together.
        m_grid.m_reorder(order);
        // The inverse of order, which tells the former row for each place: for {2, 0, 1} places
        // becomes {1, 2, 0}, as row 0 goes to place 1. So order must contain each row once.
        std::vector<int> places(order.size());
        for (size_t place = 0; place < order.size(); ++place)
            places[size_t(order[place])] = int(place);
        // Selection and current cell are kept as persistent indexes; moving them makes them follow
        // their records.
        const QModelIndexList former = persistentIndexList();
        QModelIndexList moved;
        for (const QModelIndex &cell : former)
            moved << index(places[size_t(cell.row())], cell.column());
        changePersistentIndexList(former, moved);
        Q_EMIT layoutChanged({}, VerticalSortHint);
    }

    QVariant data(const QModelIndex &index, int role) const override
    {
        QModelRoleData data(role);
        multiData(index, data);
        return data.data();
    }

    // The delegate asks for all that it needs at once.
    void multiData(const QModelIndex &index, QModelRoleDataSpan roles) const override
    {
        const int row = index.row();
        const int column = index.column();
        // One call of OnCellStyle serves all roles. No exception may pass through Qt's painting,
        // so its text takes the place of the cell's.
        CellStyle style;
        try {
            if (m_grid.OnCellStyle)
                m_grid.OnCellStyle(row, column, style);
            for (QModelRoleData &role : roles)
                SetRole(role, row, column, style);
        } catch (const std::exception &e) {
            for (QModelRoleData &role : roles) {
                role.clearData();
                if (role.role() == Qt::DisplayRole)
                    role.setData(GetExceptionTextW(e));
            }
        }
    }

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        if (orientation == Qt::Vertical && role == Qt::DisplayRole)
            return m_rowCaptions.value(section);
        if (orientation != Qt::Horizontal || section >= m_grid.m_columns.size())
            return {};
        const TListViewColDesc &column = m_grid.m_columns[section];
        return role == Qt::DisplayRole         ? QVariant(column.caption)
               : role == Qt::TextAlignmentRole ? QVariant(int(column.alignment | Qt::AlignVCenter))
                                               : QVariant();
    }

    bool setHeaderData(int section, Qt::Orientation orientation, const QVariant &value, int) override
    {
        if (orientation == Qt::Vertical)
            m_rowCaptions[section] = value.toString();
        else
            m_grid.m_columns[section].caption = value.toString();
        Q_EMIT headerDataChanged(orientation, section, section);
        return true;
    }

    Qt::ItemFlags flags(const QModelIndex &index) const override
    {
        Qt::ItemFlags flags = Qt::ItemIsSelectable | Qt::ItemIsEnabled | Qt::ItemNeverHasChildren;
        CellStyle style;
        if (m_grid.OnCellStyle)
            Guarded([&] { m_grid.OnCellStyle(index.row(), index.column(), style); })();
        // A cell with a check box is never edited as text, and editing also needs an editor for
        // the column.
        if (style.enabled && style.check)
            flags |= Qt::ItemIsUserCheckable;
        if (style.enabled && style.editable && !style.check && m_grid.m_editors.contains(index.column()))
            flags |= Qt::ItemIsEditable;
        return flags;
    }

    // People type what they read: in the current column or, when it has no such text, in the next one that has. Texts
    // may have to be read for it; no key waits long for those, and the next one goes on.
    QModelIndexList match(const QModelIndex &start, int role, const QVariant &value, int hits,
                          Qt::MatchFlags flags) const override
    {
        if (role != Qt::DisplayRole)
            return QAbstractTableModel::match(start, role, value, hits, flags);
        for (int i = 0; i < m_grid.ColumnCount(); ++i) {
            // Goes round from the current cell: with three columns, from column 1 through 2 to 0;
            // with ten rows, from row 8 through 9 to 0.
            const int column = (start.column() + i) % m_grid.ColumnCount();
            // Milliseconds: two seconds for the current column, a tenth of one for each other. The
            // time is looked at after a row was read, so one is read in any case, and when it is
            // up the whole search ends without a hit.
            const QDeadlineTimer end(i == 0 ? 2000 : 100);
            for (int j = 0; j < m_grid.m_rowCount && !m_grid.isColumnHidden(column); ++j) {
                const QModelIndex cell = index((start.row() + j) % m_grid.m_rowCount, column);
                if (data(cell, Qt::AccessibleTextRole).toString().startsWith(value.toString(), Qt::CaseInsensitive))
                    return {cell};
                if (end.hasExpired())
                    return {};
            }
        }
        return {};
    }

    // The owner of the grid changes its data when the delegate reports what the user did.
    bool setData(const QModelIndex &, const QVariant &, int) override { return true; }

private:
    void SetRole(QModelRoleData &role, int row, int column, const CellStyle &style) const
    {
        role.clearData();
        switch (role.role()) {
        case Qt::DisplayRole:
            role.setData(m_grid.GetCellText(row, column));
            break;
        case Qt::AccessibleTextRole:
            role.setData(HtmlSnippetToText(m_grid.GetCellText(row, column), false));
            break;
        case Qt::TextAlignmentRole:
            role.setData(int(m_grid.m_columns[column].alignment | Qt::AlignVCenter));
            break;
        case Qt::CheckStateRole:
            if (style.check)
                role.setData(int(*style.check));
            break;
        case Qt::DecorationRole:
            if (!style.picture.IsEmpty())
                role.setData(style.picture.Icon());
            break;
        case Qt::FontRole:
            if (style.bold) {
                QFont font = m_grid.font();
                font.setBold(true);
                role.setData(font);
            }
            break;
        case Qt::BackgroundRole:
            if (style.background.isValid())
                role.setData(QBrush(style.background));
            break;
        case Qt::ForegroundRole:
            if (!style.enabled)
                role.setData(m_grid.palette().brush(QPalette::Disabled, QPalette::Text));
            else if (style.textColor.isValid())
                role.setData(QBrush(style.textColor));
            break;
        }
    }

    DataGrid &m_grid;
    QMap<int, QString> m_rowCaptions; // of grids that show the vertical header
};

DataGrid::DataGrid(QWidget *parent) : QTableView(parent), m_model(new Model(*this)), m_delegate(UseModel())
{
    setSelectionBehavior(SelectRows);
    setEditTriggers(EditKeyPressed | SelectedClicked | DoubleClicked | AnyKeyPressed);
    // Tab goes through focusNextPrevChild instead, which knows the cells that can be edited.
    setTabKeyNavigation(false);
    setWordWrap(false);
    setCornerButtonEnabled(false);
    setVerticalScrollMode(ScrollPerItem);
    setHorizontalScrollMode(ScrollPerPixel);
    verticalHeader()->hide();
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setStretchLastSection(true);
    ScaleToFont();
    auto *menu = new QMenu(this);
    AddCopyMenu(*menu);
    SetPopupMenu(menu);

    // These functions look up the callbacks of the grid when they are called, so the owner can set
    // or replace them after the grid was made.
    m_delegate->OnSelect = [this] {
        // While rows are counted the selection is only remembered; SetRowCount reports it
        // afterwards.
        m_hasNewSelection = m_isCounting;
        UpdateRowCommands();
        if (OnSelect && !m_isCounting)
            OnSelect();
    };
    m_delegate->OnActivate = [this](const QModelIndex &index) {
        if (OnActivate)
            OnActivate(index.row());
        return bool(OnActivate);
    };
    m_delegate->OnCheck = [this](const QModelIndex &index) {
        if (OnCheck)
            OnCheck(index.row(), index.column());
    };
    m_delegate->OnLink = [this](const QModelIndex &index, const QString &link) {
        if (OnLink)
            OnLink(index.row(), index.column(), link);
    };
    m_delegate->OnEdit = [this](const QModelIndex &index, const QString &text) {
        if (OnEdit)
            OnEdit(index.row(), index.column(), text);
    };
    m_delegate->OnHint = [this](const QModelIndex &index, const QString &link) {
        TFlyer hint;
        if (OnCellHintNeeded)
            OnCellHintNeeded(hint, index.row(), index.column(), link);
        return hint.ToHtml();
    };
    m_delegate->OnCreateEditor = [this](QWidget *parent, const QModelIndex &index) -> QWidget * {
        const auto factory = m_editors.find(index.column());
        return factory == m_editors.end() ? nullptr : factory->second(parent, index.row(), index.column());
    };
}

DataGrid::~DataGrid()
{
    // Both would ask for what is gone while the view ends.
    delete m_delegate;
    delete m_model;
}

// Runs while m_delegate is initialised, so that the view has its model before the delegate is
// made.
CellDelegate *DataGrid::UseModel()
{
    setModel(m_model);
    return new CellDelegate(this);
}

void DataGrid::SetColumns(const QList<TListViewColDesc> &columns)
{
    m_model->SetColumns(columns);
    m_delegate->ShowColumns(columns);
}

void DataGrid::SetColumns(std::vector<GridColumn> columns, std::function<void(int row)> onTaken)
{
    QList<TListViewColDesc> descriptions;
    for (const GridColumn &column : columns) {
        // Only columns that take a text get an editor. The number of descriptions so far is the
        // index of this column.
        if (column.take)
            SetEditor(int(descriptions.size()), [length = column.maxLength](QWidget *parent, int, int) {
                auto *edit = new TextFieldEdit(parent);
                edit->SetMaxLength(length);
                return edit;
            });
        descriptions << column.description;
    }
    SetColumns(descriptions);
    // Both callbacks outlive this call and share the columns. The editors made above exist only
    // where take is set, so OnEdit can call it; onTaken must be given as soon as one column takes
    // texts.
    const auto shared = std::make_shared<const std::vector<GridColumn>>(std::move(columns));
    OnCellText = [shared](int row, int column) { return shared->at(size_t(column)).text(row); };
    OnEdit = [shared, onTaken = std::move(onTaken)](int row, int column, const QString &text) {
        shared->at(size_t(column)).take(row, text);
        onTaken(row);
    };
}

void DataGrid::FitColumns()
{
    resizeColumnsToContents();
    // The order matters: restored widths replace the fitted ones.
    m_delegate->RestoreWidths();
}

void DataGrid::WidenColumns()
{
    for (int column = 0; column < ColumnCount(); ++column)
        setColumnWidth(column, std::max(columnWidth(column), sizeHintForColumn(column)));
}

void DataGrid::SetRowCount(int count)
{
    {
        // The owner has other rows already: what is selected is told when the grid has them too.
        const QScopedValueRollback counting(m_isCounting, true);
        m_model->SetRowCount(count);
    }
    // Also with the same number, because the contents may have changed.
    Refresh();
    // m_isCounting is false again here, so OnSelect now reaches the owner, once for the whole
    // change.
    if (std::exchange(m_hasNewSelection, false))
        Guarded([this] { m_delegate->OnSelect(); })();
}

// A wanted row is selected in any case. Without one, a selection that survived stays; if none did,
// the former place is taken as far as it exists: former row 7 with five rows left gives row 4, and
// no former row gives row 0.
void DataGrid::ShowRows(int count, int selected)
{
    const int former = GetSelectedRow();
    SetRowCount(count);
    if (count > 0 && (selected >= 0 || GetSelectedRow() < 0))
        SelectRow(std::clamp(selected >= 0 ? selected : former, 0, count - 1));
}

void DataGrid::paintEvent(QPaintEvent *event)
{
    QTableView::paintEvent(event);
    if (m_rowCount > 0 || m_emptyText.isEmpty())
        return;
    QPainter painter(viewport());
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.drawText(viewport()->rect(), Qt::AlignCenter | Qt::TextWordWrap, m_emptyText);
}

void DataGrid::ScaleToFont()
{
    const int height = CalcGridRowHeight(font());
    verticalHeader()->setMinimumSectionSize(height / 2);
    verticalHeader()->setDefaultSectionSize(height);
    horizontalHeader()->setFixedHeight(height);
    m_delegate->ShowColumns(m_columns);
}

void DataGrid::changeEvent(QEvent *event)
{
    QTableView::changeEvent(event);
    if (event->type() == QEvent::FontChange || event->type() == QEvent::StyleChange)
        ScaleToFont();
}

bool DataGrid::IsEditable(const QModelIndex &cell) const
{
    // A hidden column keeps its flag, but nobody could see the editor.
    return cell.flags() & Qt::ItemIsEditable && !isColumnHidden(cell.column());
}

// The cell for what is typed: the current one, or the next one in its row, which goes on at its beginning.
void DataGrid::GoToEditable()
{
    const QHeaderView &header = *horizontalHeader();
    const QModelIndex current = currentIndex();
    // Goes by the places that people see, which differ from the column numbers once columns were
    // moved. From place 2 of four it looks at 2, 3, 0 and 1; without such a cell the current one
    // stays.
    for (int i = 0; current.isValid() && i < header.count(); ++i) {
        const int place = (header.visualIndex(current.column()) + i) % header.count();
        const QModelIndex cell = current.siblingAtColumn(header.logicalIndex(place));
        if (IsEditable(cell))
            return setCurrentIndex(cell);
    }
}

// Row by row; false behind the last one.
bool DataGrid::GoToNextEditable(bool forward)
{
    const QHeaderView &header = *horizontalHeader();
    const int step = forward ? 1 : -1;
    // Without a current cell the row is -1 and the loop does not run.
    int place = header.visualIndex(currentIndex().column());
    for (int row = currentIndex().row(); !m_editors.empty() && row >= 0 && row < m_rowCount; row += step) {
        // Starts beside the current cell. Forward from place 2 of three, the row is over at once,
        // place goes back to -1, and the next row begins with 0.
        for (place += step; place >= 0 && place < header.count(); place += step) {
            const QModelIndex cell = m_model->index(row, header.logicalIndex(place));
            if (IsEditable(cell)) {
                setCurrentIndex(cell);
                return true;
            }
        }
        place = forward ? -1 : header.count();
    }
    return false;
}

void DataGrid::keyPressEvent(QKeyEvent *event)
{
    // Shortcuts with Ctrl, Alt or Meta are no input, except for pasting. A space is input, as it
    // counts as printable.
    const bool hasCommandKey = event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    const bool isInput = event->matches(QKeySequence::Paste) ||
                         (!hasCommandKey && (event->key() == Qt::Key_Delete || event->key() == Qt::Key_Backspace ||
                                             (!event->text().isEmpty() && event->text().front().isPrint())));
    // What is neither input nor F2 is left to Qt, as is everything while an editor is open or in a
    // grid without editors.
    if (m_editors.empty() || state() == EditingState || (!isInput && event->key() != Qt::Key_F2))
        return QTableView::keyPressEvent(event);
    edit(currentIndex(), CurrentChanged, nullptr); // ends the wait for a double click, in which Qt would lose the key
    GoToEditable();
    // The key that opens the editor is handed on to it, so the first letter is not lost. F2 has
    // nothing to hand on, and Qt itself opens the editor for it.
    if (isInput)
        edit(currentIndex(), AnyKeyPressed, event);
    else
        QTableView::keyPressEvent(event);
}

// Letters with accents and those of other scripts come this way.
void DataGrid::inputMethodEvent(QInputMethodEvent *event)
{
    const bool isNew = state() != EditingState;
    if (isNew)
        GoToEditable();
    QTableView::inputMethodEvent(event);
    // Qt would open the editor and lose a letter that comes at once.
    if (isNew && event->preeditString().isEmpty() && !event->commitString().isEmpty() && state() == EditingState)
        QCoreApplication::sendEvent(window()->focusWidget(), event);
}

// Qt lets them come only while the current cell can be edited.
void DataGrid::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    QTableView::currentChanged(current, previous);
    // Qt looks only at the current cell; GoToEditable may find another one in the row, so it is
    // enough that the grid has an editor.
    setAttribute(Qt::WA_InputMethodEnabled, !m_editors.empty());
}

void DataGrid::focusInEvent(QFocusEvent *event)
{
    QTableView::focusInEvent(event);
    setAttribute(Qt::WA_InputMethodEnabled, !m_editors.empty());
}

void DataGrid::keyboardSearch(const QString &text)
{
    // It looks at every row. Where people enter something it would lead them to another one.
    if (m_rowCount <= 10000 && m_editors.empty())
        QTableView::keyboardSearch(text);
}

bool DataGrid::focusNextPrevChild(bool next)
{
    // Tab leaves the grid only when no further cell can be edited in that direction, with Shift
    // backwards.
    return (isVisible() && isEnabled() && GoToNextEditable(next)) || QTableView::focusNextPrevChild(next);
}

// Qt would open the next cell after Tab, also when the text was refused.
void DataGrid::closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint)
{
    // Without its hint Qt only closes the editor. The next cell becomes the current one but is not
    // opened, and after a refused text the current cell stays.
    QTableView::closeEditor(editor, QAbstractItemDelegate::NoHint);
    const bool isNext = hint == QAbstractItemDelegate::EditNextItem;
    if ((isNext || hint == QAbstractItemDelegate::EditPreviousItem) && !m_delegate->HasRefused())
        focusNextPrevChild(isNext);
}

// To the first and last row, not within the row.
QModelIndex DataGrid::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    if ((action != MoveHome && action != MoveEnd) || m_rowCount == 0)
        return QTableView::moveCursor(action, modifiers);
    return m_model->index(action == MoveHome ? 0 : m_rowCount - 1, std::max(0, currentIndex().column()));
}

// reorder gets the former row for each new place and has to rearrange the owner's rows that way
// before it returns.
void DataGrid::SetSortable(std::function<void(const std::vector<int> &order)> reorder)
{
    m_reorder = std::move(reorder);
    SortOnClick(*horizontalHeader(), [this] { SortAgain(); });
}

void DataGrid::SortAgain()
{
    const int column = horizontalHeader()->sortIndicatorSection();
    if (!m_reorder || column < 0 || column >= ColumnCount() || m_rowCount == 0)
        return;
    const WaitCursor waiting;
    // An editor that is open belongs to a row that is about to move.
    EndEditing();
    m_model->Reorder(GetRowOrder(*horizontalHeader(), m_rowCount, [&](int row) { return GetCellText(row, column); }));
    // The current cell has moved with its record, perhaps out of sight.
    scrollTo(currentIndex());
}

void DataGrid::SetMultiSelect(bool multiSelect)
{
    setSelectionMode(multiSelect ? ExtendedSelection : SingleSelection);
}

void DataGrid::SelectRow(int row)
{
    if (row < 0 || row >= m_rowCount)
        throw CVException(u"Row index out of bounds"_s);
    m_delegate->SelectRowOf(m_model->index(row, std::max(0, currentIndex().column())));
}

void DataGrid::SetRowCommands(const QObjectList &commands)
{
    // Weak pointers: a command may be freed before the grid.
    m_rowCommands = {commands.begin(), commands.end()};
    UpdateRowCommands();
}

void DataGrid::UpdateRowCommands()
{
    for (const QPointer<QObject> &command : std::as_const(m_rowCommands)) {
        // Set by name, as actions and widgets both have this property but no common class for it.
        if (command)
            command->setProperty("enabled", GetSelectedRow() >= 0);
    }
}

void DataGrid::SetSelectedRows(const QList<int> &rows)
{
    QItemSelection selection;
    for (const int row : rows) {
        if (row < 0 || row >= m_rowCount)
            continue;
        // The first row that exists becomes the current one. Rows outside the grid were skipped
        // above, since SelectRow would raise an exception for them.
        if (selection.isEmpty())
            SelectRow(row);
        // Neighbours become one range, so 2, 3, 4, 7 gives two: 2 to 4 and 7. For this they have
        // to come in ascending order.
        const bool isNext = !selection.isEmpty() && selection.last().bottom() + 1 == row;
        const QModelIndex first = isNext ? QModelIndex(selection.takeLast().topLeft()) : m_model->index(row, 0);
        selection << QItemSelectionRange(first, m_model->index(row, ColumnCount() - 1));
    }
    // Replaces what SelectRow selected; without valid rows nothing stays selected.
    selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect);
}

int DataGrid::GetSelectedCount() const
{
    int count = 0;
    for (const QItemSelectionRange &range : selectionModel()->selection())
        count += range.height();
    return count;
}

QList<int> DataGrid::GetSelectedRows() const
{
    QList<int> rows;
    for (const QItemSelectionRange &range : selectionModel()->selection()) {
        for (int row = range.top(); row <= range.bottom(); ++row)
            rows << row;
    }
    // The ranges need not come in the order of the rows.
    std::sort(rows.begin(), rows.end());
    return rows;
}

void DataGrid::CopySelectedRowsToClipboard(bool withHeader, bool plainText) const
{
    CopyTextToClipboard(GetGridText(*this, {withHeader, true, plainText}));
}

void DataGrid::CopyAllToClipboard(bool withHeader, bool plainText) const
{
    CopyTextToClipboard(GetGridText(*this, {withHeader, false, plainText}));
}

void DataGrid::CopyColumnToClipboard(int column, bool onlySelected, bool plainText) const
{
    CopyTextToClipboard(GetGridColumnText(*this, column, {false, onlySelected, plainText}));
}

void DataGrid::CopyFocusedCellToClipboard(int column, bool plainText) const
{
    const int row = GetSelectedRow();
    const QString text = row < 0 ? QString() : GetCellText(row, column);
    CopyTextToClipboard(plainText ? HtmlSnippetToText(text, true) : text);
}

QMenu *DataGrid::AddCopyMenu(QMenu &menu)
{
    QMenu *copy = menu.addMenu(GetNamedPicture(u"ImgToClipboard"_s).Icon(), u"!!Kopieren"_s);
    copy->setObjectName(u"miCopy"_s);
    // Shared because it outlives this function: update finds the column when the menu opens, and
    // the commands use it when one is chosen.
    const auto column = std::make_shared<int>(-1);
    const auto add = [&](const QString &text, auto call) {
        return copy->addAction(text, this, Guarded([this, column, call] { call(*this, *column); }));
    };
    QAction *cell = add(u"!!Zelle"_s, [](DataGrid &grid, int column) { grid.CopyFocusedCellToClipboard(column); });
    QAction *row = add(u"!!Zeile"_s, [](DataGrid &grid, int) { grid.CopySelectedRowsToClipboard(false); });
    QAction *whole = add(u"!!Spalte"_s, [](DataGrid &grid, int column) { grid.CopyColumnToClipboard(column, false); });
    QAction *all = add(u"!!Alles"_s, [](DataGrid &grid, int) { grid.CopyAllToClipboard(false); });
    const auto update = [=, this] {
        // The column under the mouse counts, or the current one when the mouse is elsewhere.
        // Beside the columns it is -1, and then the commands that need a column are off.
        const int clicked = columnAt(viewport()->mapFromGlobal(QCursor::pos()).x());
        *column = viewport()->underMouse() ? clicked : currentIndex().column();
        const bool hasRow = GetSelectedRow() >= 0;
        copy->setEnabled(m_rowCount > 0);
        cell->setEnabled(hasRow && *column >= 0);
        row->setEnabled(hasRow);
        whole->setEnabled(*column >= 0);
        all->setEnabled(m_rowCount > 0);
    };
    connect(&menu, &QMenu::aboutToShow, this, update);
    // Inside its parent menu the column is known already; by then the mouse stands on the menu and
    // could give another one.
    connect(copy, &QMenu::aboutToShow, this, [&menu, update] {
        if (!menu.isVisible()) // a tool bar opens it alone
            update();
    });
    return copy;
}

TCVStringGrid::TCVStringGrid(QWidget *parent) : DataGrid(parent)
{
    OnCellText = [this](int row, int column) { return m_rows[row].texts.value(column); };
}

void TCVStringGrid::SetSortable()
{
    DataGrid::SetSortable([this](const std::vector<int> &order) {
        // Each row comes once in order, so each can be moved instead of copied.
        std::vector<Row> rows;
        rows.reserve(order.size());
        for (const int row : order)
            rows.push_back(std::move(m_rows[size_t(row)]));
        m_rows = std::move(rows);
    });
}

void TCVStringGrid::Clear()
{
    // The number first, so that the grid does not ask for a row that is gone; AddRow does it the
    // other way round for the same reason.
    SetRowCount(0);
    m_rows.clear();
}

void TCVStringGrid::AddRow(const QStringList &texts, const QStringList &values)
{
    // Without values the texts are the values.
    m_rows.push_back({texts, values.isEmpty() ? texts : values});
    SetRowCount(int(m_rows.size()));
}

void TCVStringGrid::SetRow(int row, const QStringList &texts, const QStringList &values)
{
    // at() raises an exception for a row that does not exist.
    m_rows.at(row) = {texts, values.isEmpty() ? texts : values};
    Refresh();
}

void TCVStringGrid::DeleteRow(int row)
{
    // The row must exist. The grid drops its last row and repaints, so a selection keeps its
    // place: when row 1 of four was selected and is deleted, the former row 2 is selected in its
    // stead.
    m_rows.erase(m_rows.begin() + row);
    SetRowCount(int(m_rows.size()));
}

// Here the column comes first, unlike in the callbacks. A row outside the grid or a missing value
// gives an empty text.
QString TCVStringGrid::GetCellValue(int column, int row) const
{
    return row >= 0 && row < RowCount() ? m_rows[row].values.value(column) : QString();
}
