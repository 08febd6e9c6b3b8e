/*
 * Keeps copies of table cells and pastes them into other places. Copying first empties the store,
 * then records the kind and adds the cells; pasting does nothing unless the kind fits. Rows and
 * columns are inserted first and then filled from the copies.
 */
#include "print/table_clipboard.h"

TTableCopyObject &TTableCopyObject::Current()
{
    static TTableCopyObject clipboard;
    return clipboard;
}

void TTableCopyObject::Clear()
{
    // The kind goes back to Cell, but without cells Holds is false for every kind.
    m_cells.clear();
    m_rowProperties.reset();
    m_kind = Cell;
}

void TTableCopyObject::AddCell(const TPrintTableObjectCell &cell)
{
    // A copy of its own, so the original may be changed or deleted before pasting.
    m_cells.push_back(MakePrintObject<TPrintTableObjectCell>());
    m_cells.back()->Assign(cell);
}

void TTableCopyObject::CopyCell(const TPrintTableObjectCell &cell)
{
    Clear();
    AddCell(cell);
}

void TTableCopyObject::CopyRow(const TPrintTableObjectRow &row)
{
    Clear();
    // Must follow Clear, which resets the kind.
    m_kind = Row;
    m_rowProperties = MakePrintObject<TPrintTableObjectRow>();
    m_rowProperties->AssignProperties(row);
    for (int column = 0; column < row.GetCellCount(); ++column)
        AddCell(row.GetCell(column));
}

void TTableCopyObject::CopyColumn(const TPrintTableObjectRows &rows, int column)
{
    Clear();
    m_kind = Column;
    for (int row = 0; row < rows.GetRowCount(); ++row)
        AddCell(rows.GetCell(column, row));
}

void TTableCopyObject::PasteCell(TPrintTableObjectCell &cell) const
{
    if (Holds(Cell))
        cell.AssignKeepSize(*m_cells.front());
}

void TTableCopyObject::PasteRow(TPrintTableObjectRows &rows, int index) const
{
    if (!Holds(Row))
        return;
    rows.InsertRow(index);
    TPrintTableObjectRow &row = rows.GetRow(index);
    row.AssignProperties(*m_rowProperties);
    // With 3 copied cells and 5 columns the last 2 cells stay new; with 5 and 3 the surplus is
    // ignored.
    for (int column = 0; column < std::min(row.GetCellCount(), int(m_cells.size())); ++column)
        row.GetCell(column).AssignKeepSize(*m_cells[size_t(column)]);
}

void TTableCopyObject::PasteColumn(TPrintTableObject &table, const TPrintTableObjectRows &rows, int index) const
{
    if (!Holds(Column))
        return;
    table.InsertColumn(index);
    // Plain Assign, since the new column takes the copied width too.
    for (int row = 0; row < std::min(rows.GetRowCount(), int(m_cells.size())); ++row)
        rows.GetCell(index, row).Assign(*m_cells[size_t(row)]);
    // The rows of the other blocks have the column too.
    table.SetColumnInfo(index, m_cells.front()->GetColumnInfo());
}
