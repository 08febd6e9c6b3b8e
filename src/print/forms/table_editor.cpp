/*
 * Edits a table of a print form: its columns, the rows of one kind at a time, and the properties
 * of the selected cells. The grid holds no data of its own; a delegate paints each cell from the
 * table, and whatever the user does in the grid, its headers or the menu is written to the table
 * at once. After a change of structure TableChanged reads everything back into the controls, while
 * m_updating keeps the signals that this causes from being taken for input. OnPropertiesChanged
 * repaints the cells and informs the owner of the form. The chosen row type decides which block of
 * rows all of this refers to.
 */
#include "print/forms/table_editor.h"

#include "base/translation.h"
#include "base/wide_text.h"
#include "imaging/mixed_text.h"
#include "print/forms/filter_dialogs.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/guarded.h"

#include <QCheckBox>
#include <QComboBox>
#include <QElapsedTimer>
#include <QGroupBox>
#include <QHeaderView>
#include <QLabel>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QScopedValueRollback>
#include <QSplitter>
#include <QStyledItemDelegate>
#include <QTableWidget>

namespace
{
// Lengths of the table are tenths of a millimetre, so a pixel stands for 0.2 mm.
constexpr int UnitsPerPixel = 2;

// A column of 50 mm, 500 units, gets 250 pixels. Odd lengths are rounded, so the way back from
// pixels does not always give the same length.
int ToGridPixels(double length)
{
    return int(RoundCommercial(length / UnitsPerPixel));
}

// Shows each cell as it will look on paper.
class TableCellDelegate : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    // Has to be set before the first paint. It returns a reference, so the cell must exist while
    // it is painted.
    std::function<const TPrintTableObjectCell &(const QModelIndex &index)> OnCell;

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const TPrintTableObjectCell &cell = OnCell(index);
        painter->save();
        // Intersected with the clip of the view, so that a cell that is partly scrolled away does
        // not paint over its borders.
        painter->setClipRect(option.rect, Qt::IntersectClip);
        painter->fillRect(option.rect, Qt::white);
        painter->translate(option.rect.topLeft());
        // The cell paints in units of the table: 100 by 20 pixels are a box of 200 by 40. Its
        // corner is at zero because the painter was moved there.
        const QRectF box({}, QSizeF(option.rect.size()) * UnitsPerPixel);
        cell.PaintTextBox(PainterToScale(*painter), box, EscapeMixedStringText(cell.Text->GetDisplayText()));
        // The marks below use the coordinates of the view again, so the shift has to be undone
        // first.
        painter->restore();
        if (option.state & QStyle::State_Selected) {
            // The shade is laid over the finished cell, so that its own colours and text can still
            // be seen.
            constexpr double shade = 0.25;
            painter->setOpacity(shade);
            painter->fillRect(option.rect, option.palette.highlight());
            painter->setOpacity(1);
        }
        if (option.state & QStyle::State_HasFocus) {
            painter->setPen(option.palette.color(QPalette::Highlight));
            // The outline of drawRect reaches one pixel further to the right and down than the
            // rectangle.
            painter->drawRect(option.rect.adjusted(0, 0, -1, -1));
        }
    }

private:
    // The scale comes from a page that is made up: 500 pixels for 1000 units, which are the 2
    // units per pixel of the grid. The margin is added to the client size, so that these 500
    // pixels are left for the page. The result points to the canvas and must not outlive it.
    static TPrintPainter PainterToScale(QPainter &canvas)
    {
        constexpr int pixels = 500;
        TPrintPainter painter;
        painter.SetClientSize(pixels + painter.GetMargin().x(), pixels + painter.GetMargin().y());
        painter.SetPageSize(pixels * UnitsPerPixel, pixels * UnitsPerPixel);
        painter.Canvas = &canvas;
        return painter;
    }
};

// Edits width and flags of a column. The caller's data changes in GetInfo alone, which
// ShowColumnProperties calls after OK.
class TFormDlgColumnProperties : public TVakForm
{
public:
    TFormDlgColumnProperties(const TPrintTableColumnInfo &info, quint8 massSystem, bool showMatrix)
        : TVakForm(GetMainForm()),
          m_size(Named(u"EditSize"_s, new PrintLengthEdit(massSystem, {.largest = 5000, .step = 0.01}))),
          m_fixed(new QCheckBox(u"!!Fixe Spalte"_s)), m_dynamic(new QCheckBox(u"!!Spalte dynamisch vergrößern"_s)),
          m_matrix(new QCheckBox(u"!!Spalte für Variantenstückliste"_s))
    {
        setObjectName(u"FormDlgColumnProperties"_s);
        setWindowTitle(u"!!Zellenmaße"_s);
        m_size->SetLength(info.Width);
        auto *widthBox = new QGroupBox(u"!!Spaltenbreite"_s);
        (new QVBoxLayout(widthBox))->addWidget(m_size);
        QVBoxLayout *layout = LayOutDialog(this, nullptr, new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}));
        layout->addWidget(widthBox);
        const auto add = [&](QCheckBox *box, const QString &name, bool value) {
            box->setObjectName(name);
            box->setChecked(value);
            layout->addWidget(box);
        };
        add(m_fixed, u"cb_Fixed"_s, info.Fixed);
        add(m_dynamic, u"cb_Dynamic"_s, info.DynamicSize);
        // Where the table has no such columns, the hidden box stays unchecked, and GetInfo then
        // clears the flag.
        add(m_matrix, u"cb_Matrix"_s, showMatrix && info.Matrix);
        m_matrix->setVisible(showMatrix);
        PrepareLayout();
    }

    void GetInfo(TPrintTableColumnInfo &info) const
    {
        // Whole tenths of a millimetre are stored. What has no control here keeps the value that
        // the caller passed in.
        info.Width = RoundCommercial(m_size->GetLength());
        info.Fixed = m_fixed->isChecked();
        info.DynamicSize = m_dynamic->isChecked();
        info.Matrix = m_matrix->isChecked();
    }

private:
    PrintLengthEdit *const m_size;
    QCheckBox *const m_fixed;
    QCheckBox *const m_dynamic;
    QCheckBox *const m_matrix;
};

// Keeps it within the table: it gets the room that is left, or else half of the column before. Where columns go on on
// other pages there is always room.
void FitNewColumn(TPrintTableObject &table, int column)
{
    // 10 mm. With less than this left, the column before has to share.
    constexpr double smallest = 100;
    double room = table.Pos->Position.Width;
    for (int i = 0; i < column; ++i) {
        // One column before it that is not fixed is enough to leave the width as it is.
        if (!table.GetColumnInfo(i).Fixed)
            return;
        room -= table.GetColumnWidth(i);
    }
    // This needs a column before the new one. Example: a table of 1900 with columns of 1250 and
    // 600 has 50 left, so the second shrinks to 300 and the new one gets at most 300.
    if (room < smallest) {
        TPrintTableColumnInfo before = table.GetColumnInfo(column - 1);
        room = before.Width /= 2;
        table.SetColumnInfo(column - 1, before);
    }
    TPrintTableColumnInfo info = table.GetColumnInfo(column);
    // Makes the column narrower where needed, but not wider.
    info.Width = std::min(info.Width, room);
    table.SetColumnInfo(column, info);
}

void TakeFrameAndMargins(TPrintTableObjectCell &cell, const TPrintTableObjectCell &neighbour)
{
    cell.Frame->Assign(*neighbour.Frame);
    cell.Align->Margins = neighbour.Align->Margins;
}

// As the user has left them, for the next editor.
QList<int> PartHeights;

QWidget *NewCaptionedPanel(const QString &name, QLabel *caption, QWidget *panel)
{
    auto *part = new QWidget;
    part->setObjectName(name);
    auto *layout = new QVBoxLayout(part);
    layout->setContentsMargins({});
    layout->addWidget(caption);
    layout->addWidget(panel, 1);
    return part;
}
} // namespace

// Several cells are selected by dragging only after the button was held for a while, so that a hasty click takes one.
class TFormPrintPropertyDlgTableConfig::Grid : public QTableWidget
{
protected:
    void mousePressEvent(QMouseEvent *event) override
    {
        // Each press starts the time anew, so the delay holds for every drag.
        m_pressed.start();
        QTableWidget::mousePressEvent(event);
    }
    void mouseMoveEvent(QMouseEvent *event) override
    {
        constexpr int delay = 500; // milliseconds
        // Moves that come earlier are dropped, and the selection stays at the cell that was
        // pressed.
        if (m_pressed.isValid() && m_pressed.hasExpired(delay))
            QTableWidget::mouseMoveEvent(event);
    }

private:
    QElapsedTimer m_pressed;
};

TFormPrintPropertyDlgTableConfig::TFormPrintPropertyDlgTableConfig(QObject *owner)
    : TPrintPropertyForm(owner), m_parts(new QSplitter(Qt::Vertical)),
      m_tablePanel(Named(u"PanelMainOptions"_s, new QWidget)), m_rowType(new QComboBox), m_rowCount(new QSpinBox),
      m_columnCount(new QSpinBox), m_grid(new Grid), m_noRows(new QLabel(u"!!Keine Zeilen"_s)),
      m_cellCaption(Named(u"LabelEigenschaftText"_s, new QLabel)), m_cellPanel(Named(u"PanelOptions"_s, new QWidget)),
      m_tableProperties(new TFormPrintObjectProperties(this)), m_cellProperties(new TFormPrintObjectProperties(this)),
      m_menu(new QMenu(this))
{
    setObjectName(u"FormPrintPropertyDlgTableConfig"_s);
    setWindowTitle(u"!!Tabelle konfigurieren..."_s);
    m_cellCaption->setWordWrap(true);
    m_parts->setChildrenCollapsible(false);
    m_parts->addWidget(NewCaptionedPanel(u"PanelOben"_s, new QLabel(u"!!Eigenschaften der Tabelle"_s), m_tablePanel));
    m_parts->addWidget(NewGridPanel());
    m_parts->addWidget(NewCaptionedPanel(u"PanelUnten"_s, m_cellCaption, m_cellPanel));
    // PartHeights outlives the form: the first editor uses the ratio, later ones the heights at
    // which the user last left the splitter.
    if (PartHeights.isEmpty())
        m_parts->setSizes({1000, 1500, 1000}); // a ratio
    else
        m_parts->setSizes(PartHeights);
    connect(m_parts, &QSplitter::splitterMoved, this, [this] { PartHeights = m_parts->sizes(); });

    auto *panel = Named(u"PanelMain"_s, new QWidget);
    auto *layout = new QVBoxLayout(panel);
    layout->setContentsMargins({});
    layout->addWidget(m_parts);
    SetMainPanel(panel);
    AddMenuCommands();
    ResizeToText(90, 45);
    PrepareLayout();
}

// Builds the bar with row type and counts, and below it the grid. The label for a table without
// rows lies in the same place; GridFromTable shows one of the two.
QWidget *TFormPrintPropertyDlgTableConfig::NewGridPanel()
{
    constexpr int maxCount = 1000;
    auto *bar = new QHBoxLayout;
    bar->addWidget(m_rowType);
    const auto addCount = [&](const QString &caption, QSpinBox *edit) {
        auto *label = new QLabel(caption);
        label->setBuddy(edit);
        // The lower limit of the rows is set again in DataToGrid, as some kinds of rows may be
        // absent.
        edit->setRange(1, maxCount);
        // While "12" is typed, the columns behind the first one must not go.
        edit->setKeyboardTracking(false);
        bar->addWidget(label);
        bar->addWidget(edit);
    };
    m_rowType->setObjectName(u"ComboRowType"_s);
    m_rowCount->setObjectName(u"EditRowCount"_s);
    m_columnCount->setObjectName(u"EditColCount"_s);
    addCount(u"!!Anzahl Zeilen:"_s, m_rowCount);
    addCount(u"!!Anzahl Spalten:"_s, m_columnCount);
    bar->addStretch();
    m_grid->setObjectName(u"DataGrid"_s);
    m_noRows->setObjectName(u"PanelNoRows"_s);
    m_noRows->setAlignment(Qt::AlignCenter);

    auto *panel = Named(u"PanelMitte"_s, new QWidget);
    auto *layout = new QVBoxLayout(panel);
    layout->setContentsMargins({});
    layout->addLayout(bar);
    layout->addWidget(m_grid, 1);
    layout->addWidget(m_noRows, 1);
    return panel;
}

void TFormPrintPropertyDlgTableConfig::AddMenuCommands()
{
    const auto add = [this](const QString &name, const QString &caption, const std::function<void()> &command) {
        QAction *action = m_menu->addAction(caption, this, Guarded(command));
        action->setObjectName(name);
        return action;
    };
    m_menu->setObjectName(u"PopupMenuGrid"_s);
    add(u"Kopieren1"_s, u"!!Kopieren"_s, [this] { Copy(); });
    // Copies first, since Delete removes what Copy reads.
    m_cut = add(u"Ausschneiden1"_s, u"!!Ausschneiden"_s, [this] {
        Copy();
        Delete();
    });
    m_paste = add(u"Einfgen1"_s, u"!!Einfügen"_s, [this] { Paste(); });
    m_delete = add(u"Lschen1"_s, u"!!Löschen"_s, [this] { Delete(); });
}

// Connects the form with a table, which it does not own and which must outlive it. Meant for one
// call per form, as entries and connections are added to those that exist.
void TFormPrintPropertyDlgTableConfig::SetTable(TPrintTableObject &table)
{
    m_table = &table;
    for (int kind = 0; kind < table.GetChildCount(); ++kind) {
        // Each bit stands for a kind of rows: 5 would offer the kinds 0 and 2. The kind is stored
        // with its entry, since the index no longer matches it once a kind is left out.
        if (table.GetRowTypes() & 1 << kind)
            m_rowType->addItem(TranslateText(TPrintTableObjectRows::Captions.at(kind)), kind);
    }
    // Rows of data are shown first where the table has them, else the first kind on offer.
    m_rowType->setCurrentIndex(std::max(0, m_rowType->findData(TPrintTableObjectRows::Data)));
    m_tableProperties->SetObject(table);
    for (const auto &[form, panel] : {std::pair(m_tableProperties, m_tablePanel), {m_cellProperties, m_cellPanel}}) {
        form->EmbedInto(panel);
        form->OnPropertyChanged = [this] { OnPropertiesChanged(); };
    }
    // Connected after the row types are filled in, so that this does not refresh the grid for each
    // entry; the one call below does it.
    ConnectGrid();
    DataToGrid();
}

void TFormPrintPropertyDlgTableConfig::ConnectGrid()
{
    auto *delegate = new TableCellDelegate(m_grid);
    // Looks the cell up at each paint, so the grid follows a change of the row type by itself.
    // GetCell takes the column first.
    delegate->OnCell = [this](const QModelIndex &index) -> const TPrintTableObjectCell & {
        return GetRows().GetCell(index.column(), index.row());
    };
    m_grid->setItemDelegate(delegate);
    m_grid->setEditTriggers(QAbstractItemView::NoEditTriggers);
    m_grid->setSelectionMode(QAbstractItemView::ContiguousSelection);
    m_grid->setHorizontalScrollMode(QAbstractItemView::ScrollPerPixel);
    m_grid->setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
    m_grid->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(
        m_grid, &QWidget::customContextMenuRequested, this, Guarded([this](QPoint point) {
            // A click beside the cells opens no menu.
            if (const QModelIndex cell = m_grid->indexAt(point); cell.isValid())
                ShowMenu({TTableCopyObject::Cell, cell.column(), cell.row()}, m_grid->viewport()->mapToGlobal(point));
        }));
    connect(m_grid, &QTableWidget::itemSelectionChanged, this,
            Guarded(this, &TFormPrintPropertyDlgTableConfig::RefreshCellProperties));
    connect(m_rowType, &QComboBox::currentIndexChanged, this,
            Guarded(this, &TFormPrintPropertyDlgTableConfig::DataToGrid));
    for (QSpinBox *count : {m_rowCount, m_columnCount})
        connect(count, &QSpinBox::valueChanged, this, Guarded(this, &TFormPrintPropertyDlgTableConfig::SetCounts));

    for (QHeaderView *header : {m_grid->horizontalHeader(), m_grid->verticalHeader()}) {
        const bool isColumns = header == m_grid->horizontalHeader();
        // The usual smallest size would show narrow columns too wide, and their true widths could
        // not be seen.
        header->setMinimumSectionSize(1);
        header->setSectionsMovable(true);
        header->setContextMenuPolicy(Qt::CustomContextMenu);
        // It would take the width of a text that the grid does not have.
        disconnect(header, &QHeaderView::sectionHandleDoubleClicked, m_grid, nullptr);
        connect(header, &QWidget::customContextMenuRequested, this, Guarded([this, header, isColumns](QPoint point) {
                    const int section = header->logicalIndexAt(point);
                    // Behind the last section the index is -1. In a place, -1 marks the direction
                    // that does not count.
                    if (section >= 0)
                        ShowMenu(isColumns ? Place{TTableCopyObject::Column, section, -1}
                                           : Place{TTableCopyObject::Row, -1, section},
                                 header->viewport()->mapToGlobal(point));
                }));
        connect(header, &QHeaderView::sectionResized, this, Guarded([this, isColumns](int section, int, int pixels) {
                    // Setting the sizes from the table sends this signal too. Writing them back
                    // would change lengths by the rounding: 455 units are 227.5 pixels, which
                    // would return as 454 or 456.
                    if (m_updating)
                        return;
                    // Widths belong to the table and hold for all kinds of rows, heights belong to
                    // the shown block.
                    if (isColumns) {
                        TPrintTableColumnInfo info = m_table->GetColumnInfo(section);
                        info.Width = pixels * UnitsPerPixel;
                        m_table->SetColumnInfo(section, info);
                    } else {
                        GetRows().SetTableRowHeight(section, pixels * UnitsPerPixel);
                    }
                    // The grid already has the new size, so nothing is read back while the user
                    // drags.
                    OnPropertiesChanged();
                }));
        // The header is still busy with its own move.
        connect(header, &QHeaderView::sectionMoved, this, Guarded([this, header](int, int from, int to) {
                    if (!m_updating)
                        MoveSection(*header, from, to);
                }),
                Qt::QueuedConnection);
    }
    connect(m_grid->horizontalHeader(), &QHeaderView::sectionDoubleClicked, this,
            Guarded(this, &TFormPrintPropertyDlgTableConfig::EditColumn));
    connect(m_grid->verticalHeader(), &QHeaderView::sectionDoubleClicked, this,
            Guarded(this, &TFormPrintPropertyDlgTableConfig::EditRow));
}

int TFormPrintPropertyDlgTableConfig::GetRowType() const
{
    // While the list has no entry, the rows of data are meant.
    return m_rowType->currentIndex() < 0 ? int(TPrintTableObjectRows::Data) : m_rowType->currentData().toInt();
}

void TFormPrintPropertyDlgTableConfig::DataToGrid()
{
    {
        // Without this, setting the counts would call SetCounts, which would change the table
        // while its values are still being shown.
        const QScopedValueRollback updating(m_updating, true);
        m_tableProperties->RefreshProperties();
        // Set before the value, or a count of 0 would be raised to 1. Rows of data need at least
        // one.
        m_rowCount->setMinimum(GetRowType() == TPrintTableObjectRows::Data ? 1 : 0);
        m_rowCount->setValue(GetRows().GetRowCount());
        m_columnCount->setValue(m_table->GetColumnCount());
    }
    // Called after the block, when m_updating is back at its former value: it ends with
    // RefreshCellProperties, which does nothing while the flag is set.
    GridFromTable();
}

void TFormPrintPropertyDlgTableConfig::GridFromTable()
{
    {
        // Changing counts and the current cell also changes the selection. The cells are therefore
        // taken over once, at the end.
        const QScopedValueRollback updating(m_updating, true);
        const TPrintTableObjectRows &rows = GetRows();
        m_grid->setColumnCount(m_table->GetColumnCount());
        m_grid->setRowCount(rows.GetRowCount());
        for (int column = 0; column < m_grid->columnCount(); ++column)
            m_grid->setColumnWidth(column, ToGridPixels(m_table->GetColumnWidth(column)));
        for (int row = 0; row < m_grid->rowCount(); ++row) {
            m_grid->setRowHeight(row, ToGridPixels(rows.GetRowHeight(row)));
            // A row with a filter gets an F behind its number, as in "3 F".
            const bool isFiltered = !rows.GetRow(row).RowFilter->Items.empty();
            m_grid->setVerticalHeaderItem(
                row, new QTableWidgetItem(QString::number(row + 1) + (isFiltered ? " F"_L1 : ""_L1)));
        }
        m_grid->setVisible(rows.GetRowCount() > 0);
        m_noRows->setVisible(rows.GetRowCount() == 0);
        // Shrinking the grid can take the current cell away. A new one is chosen, so that the
        // lower panel has something to show.
        if (!m_grid->currentIndex().isValid())
            m_grid->setCurrentCell(0, 0);
    }
    // The view does not know that the cells look different, because their contents are not in its
    // items.
    m_grid->viewport()->update();
    RefreshCellProperties();
}

// Brings the table to the counts in the two edits and gives new cells the look of their
// neighbours. The rows come first, so that the new columns below also cover the new rows.
void TFormPrintPropertyDlgTableConfig::SetCounts()
{
    if (m_updating)
        return;
    m_cellProperties->SetObjects({}); // some of them may go
    TPrintTableObjectRows &rows = GetRows();
    const int oldRowCount = rows.GetRowCount();
    rows.SetRowCount(m_rowCount->value());
    // A new row takes after the one above it, which the first row lacks. From 2 to 4 rows, row 2
    // copies row 1 and then row 3 copies row 2, so the look is passed on; from 0 to 3 the copying
    // starts with row 1.
    for (int row = std::max(1, oldRowCount); row < rows.GetRowCount(); ++row) {
        for (int column = 0; column < rows.GetColumnCount(); ++column)
            TakeFrameAndMargins(rows.GetCell(column, row), rows.GetCell(column, row - 1));
    }
    const int oldCount = m_table->GetColumnCount();
    m_table->SetColumnCount(m_columnCount->value());
    // From left to right, because each new column needs the final width and look of the one
    // before.
    for (int column = oldCount; column < m_table->GetColumnCount(); ++column) {
        FitNewColumn(*m_table, column);
        // A column runs through all kinds of rows, so the blocks that are not shown need their
        // frames too.
        for (const TPrintTableObjectRows *block : m_table->ChildrenOfClass<TPrintTableObjectRows>()) {
            for (int row = 0; row < block->GetRowCount(); ++row)
                TakeFrameAndMargins(block->GetCell(column, row), block->GetCell(column - 1, row));
        }
    }
    TableChanged();
}

// Hands the selected cells to the lower panel, which edits them together, and names them in its
// caption. Without a selection the panel is emptied.
void TFormPrintPropertyDlgTableConfig::RefreshCellProperties()
{
    if (m_updating)
        return;
    std::vector<TPrintConfigBaseObject *> cells;
    QString places;
    for (const QTableWidgetSelectionRange &range : m_grid->selectedRanges()) {
        for (int column = range.leftColumn(); column <= range.rightColumn(); ++column) {
            for (int row = range.topRow(); row <= range.bottomRow(); ++row) {
                cells.push_back(&GetRows().GetCell(column, row));
                // Written as row and column from 1, column by column: two by two cells give (1,1)
                // (2,1) (1,2) (2,2).
                places += u" (%1,%2)"_s.arg(row + 1).arg(column + 1);
            }
        }
    }
    // In the order of the row types, whose number is the index.
    static const QStringList captions = {u"!!Überschrift (Zeile: %s, Spalte: %s)"_s,
                                         u"!!Datenzelle (Zeile: %s, Spalte: %s)"_s,
                                         u"!!Abschnittsverweis (Zeile: %s, Spalte: %s)"_s};
    // A single cell is described in words instead, with the kind of its row.
    if (cells.size() == 1)
        places = u' ' + WideFormatText(TranslateText(captions.at(GetRowType())),
                                       {QString::number(m_grid->selectedRanges().front().topRow() + 1),
                                        QString::number(m_grid->selectedRanges().front().leftColumn() + 1)});
    m_cellCaption->setText(TranslateText(u"!!Eigenschaften für Zelle:"_s) + places);
    m_cellProperties->SetObjects(cells);
}

// For changes that leave the counts and sizes in the grid right. The others go through
// TableChanged.
void TFormPrintPropertyDlgTableConfig::OnPropertiesChanged()
{
    m_grid->viewport()->update();
    if (OnPropertyChanged)
        OnPropertyChanged();
}

void TFormPrintPropertyDlgTableConfig::TableChanged()
{
    // First the controls, so that they agree with the table when the owner is told.
    DataToGrid();
    OnPropertiesChanged();
}

// The header gets its own order back, and the table the new one.
void TFormPrintPropertyDlgTableConfig::MoveSection(QHeaderView &header, int from, int to)
{
    {
        // The header moves the section back without a signal, or this move would be taken for
        // another one of the user. With its order restored, positions in the header and indexes in
        // the table stay the same.
        const QScopedValueRollback updating(m_updating, true);
        const QSignalBlocker blocker(header);
        header.moveSection(to, from);
    }
    // Neighbours are exchanged step by step, so that those in between keep their order. Moving A
    // in A B C from 0 to 2 gives B A C, then B C A.
    const int step = from < to ? 1 : -1;
    for (int section = from; section != to; section += step) {
        // Columns are exchanged in the whole table, rows within the shown block.
        if (&header == m_grid->horizontalHeader())
            m_table->ExchangeColumns(section, section + step);
        else
            GetRows().ExchangeRows(section, section + step);
    }
    TableChanged();
}

void TFormPrintPropertyDlgTableConfig::EditColumn(int column)
{
    // The dialog works on a copy, so Cancel leaves the table as it is.
    TPrintTableColumnInfo info = m_table->GetColumnInfo(column);
    if (!ShowColumnProperties(info, m_table->GetMassSystem(), m_table->SupportsMatrixColumns()))
        return;
    m_table->SetColumnInfo(column, info);
    TableChanged();
}

void TFormPrintPropertyDlgTableConfig::EditRow(int index)
{
    TPrintTableObjectRows &rows = GetRows();
    TPrintTableObjectRow &row = rows.GetRow(index);
    const TextFieldSources sources = {.higherLevel = rows.GetInheritedOption(),
                                      .fieldTypes = rows.GetTextDataCode({}),
                                      .level = rows.GetInheritedValue()};
    // Height and automatic height go through this structure and reach the row after OK alone. The
    // filter is passed to the dialog itself.
    PrintRowSettings settings = {.height = rows.GetRowHeight(index), .autoHeight = row.AutoHeight->Value};
    if (!ShowRowProperties(*row.RowFilter, sources, m_table->GetMassSystem(), &settings))
        return;
    rows.SetTableRowHeight(index, settings.height);
    row.AutoHeight->Value = settings.autoHeight;
    // Also renews the row's number, which shows whether it has a filter.
    TableChanged();
}

void TFormPrintPropertyDlgTableConfig::ShowMenu(const Place &place, QPoint screenPoint)
{
    // popup returns at once, and the commands run later, so they find here what was clicked.
    m_clicked = place;
    const bool isHeader = place.kind != TTableCopyObject::Cell;
    // The last column cannot be deleted; for rows the block decides.
    const bool canDelete =
        place.kind == TTableCopyObject::Row ? GetRows().CanDeleteRow() : m_table->GetColumnCount() > 1;
    for (QAction *action : {m_cut, m_delete}) {
        // Single cells can be copied and pasted, but not taken out of the table.
        action->setVisible(isHeader);
        action->setEnabled(canDelete);
    }
    // A copied row fits in the place of a row alone, and so on for columns and cells.
    m_paste->setEnabled(TTableCopyObject::Current().Holds(place.kind));
    m_menu->popup(screenPoint);
}

void TFormPrintPropertyDlgTableConfig::Copy()
{
    TTableCopyObject &clipboard = TTableCopyObject::Current();
    if (m_clicked.kind == TTableCopyObject::Row)
        clipboard.CopyRow(GetRows().GetRow(m_clicked.row));
    else if (m_clicked.kind == TTableCopyObject::Column)
        clipboard.CopyColumn(GetRows(), m_clicked.column);
    else
        clipboard.CopyCell(GetRows().GetCell(m_clicked.column, m_clicked.row));
}

void TFormPrintPropertyDlgTableConfig::Delete()
{
    // The panel must let go of its cells before they are deleted, or it would refer to freed ones.
    // TableChanged gives it the cells that are selected then.
    m_cellProperties->SetObjects({});
    if (m_clicked.kind == TTableCopyObject::Row)
        GetRows().DeleteRow(m_clicked.row);
    else if (m_clicked.kind == TTableCopyObject::Column)
        m_table->DeleteColumn(m_clicked.column);
    TableChanged();
}

void TFormPrintPropertyDlgTableConfig::Paste()
{
    const TTableCopyObject &clipboard = TTableCopyObject::Current();
    if (m_clicked.kind == TTableCopyObject::Row)
        clipboard.PasteRow(GetRows(), m_clicked.row);
    else if (m_clicked.kind == TTableCopyObject::Column)
        clipboard.PasteColumn(*m_table, GetRows(), m_clicked.column);
    else
        clipboard.PasteCell(GetRows().GetCell(m_clicked.column, m_clicked.row));
    TableChanged();
}

// Answers whether OK was chosen. After Cancel the info is unchanged.
bool ShowColumnProperties(TPrintTableColumnInfo &info, quint8 massSystem, bool showMatrix)
{
    TFormDlgColumnProperties dialog(info, massSystem, showMatrix);
    if (!dialog.ShowModal())
        return false;
    dialog.GetInfo(info);
    return true;
}

#include "moc_table_editor.cpp"
