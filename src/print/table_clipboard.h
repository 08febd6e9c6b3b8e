#pragma once

#include "print/table_object.h"

// A cell, a row or a column that was copied. All tables of the program share it, so that it can go from one to another.
class TTableCopyObject
{
public:
    enum Kind : quint8 { Cell = 0, Row = 1, Column = 2 };

    static TTableCopyObject &Current();

    void Clear();
    bool Holds(Kind kind) const { return m_kind == kind && !m_cells.empty(); }

    void CopyCell(const TPrintTableObjectCell &cell);
    void CopyRow(const TPrintTableObjectRow &row);
    void CopyColumn(const TPrintTableObjectRows &rows, int column);

    // The cell keeps what belongs to its column.
    void PasteCell(TPrintTableObjectCell &cell) const;
    // A new row or column before the index. It takes as many cells as there are in both.
    void PasteRow(TPrintTableObjectRows &rows, int index) const;
    void PasteColumn(TPrintTableObject &table, const TPrintTableObjectRows &rows, int index) const;

private:
    void AddCell(const TPrintTableObjectCell &cell);

    Kind m_kind = Cell;
    std::vector<std::unique_ptr<TPrintTableObjectCell>> m_cells;
    std::unique_ptr<TPrintTableObjectRow> m_rowProperties;
};
