#pragma once

#include "base/text_table.h"

#include <set>

// The active sheet of a spreadsheet file, as texts: values without their format, numbers and dates as the user writes
// them. Reads xlsx, xlsm and xls, whatever the file is called. Failures raise CVException.
class SheetFile
{
public:
    struct Range { // from 1, as people count
        int firstColumn = 0;
        int firstRow = 0;
        int columns = 0;
        int rows = 0;
    };

    // By its content, also for the spreadsheets of other programs, which cannot be read.
    static bool IsSheet(const QString &fileName);

    // Keeps at most this many of the used rows; 0 keeps all.
    explicit SheetFile(const QString &fileName, int maxRows = 0, bool fromColumnA = false);

    // What holds something or has a format of its own, from column A on where that is asked for.
    const Range &UsedRange() const { return m_used; }
    int FirstUsedColumn() const { return m_firstUsedColumn; } // 1 is A
    // Column and row count from 0 within the used range. Empty where there is nothing; lines end with CR LF.
    QString GetText(int column, int row) const;
    // The cells with an error or a formula that has no result, as row and column from 0.
    const std::set<std::pair<int, int>> &Unreadable() const { return m_unreadable; }

    // A new file with one sheet whose cells are all texts: xlsx when the name says so, else xls.
    static void SaveTextTable(const QString &fileName, const T2DStringArray &table);

private:
    struct Cell { // counted from 1
        int row;
        int column;
        QString text;
    };
    void SortCells();

    Range m_used;
    int m_firstUsedColumn = 1;
    std::vector<Cell> m_cells;       // in the order of the sheet, without empty ones
    std::vector<size_t> m_rowStarts; // in them; one more than there are rows
    std::set<std::pair<int, int>> m_unreadable;
};
