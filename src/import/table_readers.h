#pragma once

#include "base/text_table.h"

class TCVIntBase;

// How a text file is divided into cells.
struct TCVAsciiImportOptions {
    QString Separator = u"\t"_s;
    bool RemoveQuotes = false; // cells may stand in double quotes, and then hold separators and line breaks
    bool MultiLine = false;    // \n stands for a line break, \\n for \n
    bool AnsiAsUtf8 = false;   // a file without a mark of its encoding is UTF-8

    bool operator==(const TCVAsciiImportOptions &) const = default;
};

// Reads tables from spreadsheets and text files; the name or the content tells them apart. Columns and rows count
// from 0. A spreadsheet begins at its first used row and column and ends with an empty row. Text files of any size can
// be read: only the current row is held in memory, and going on to the next one is fastest. All failures raise
// CVException.
//
//     TCVExcel table;
//     table.SetAsciiOptions({.Separator = u";"_s});
//     table.Open(fileName);
//     QStringList cells;
//     for (int row = 1; table.GetRow(row, columns, cells); ++row)
//         ...
//     run.ReportReaderErrors(table.TakeErrors());
class TCVExcel
{
public:
    TCVExcel();
    ~TCVExcel();

    // Whether cells lose white space at their ends.
    bool TrimLeft = true;
    bool TrimRight = true;

    // Spreadsheets begin at column A, also where that is empty. Holds for the files opened afterwards, as do these two.
    bool FromColumnA = false;
    void SetAsciiOptions(const TCVAsciiImportOptions &options) { m_options = options; }
    void SetMaxRows(int count) { m_maxRows = count; } // 0: all

    void Open(const QString &fileName);
    void Close();

    // That of a text file is the largest among its first 31 rows.
    int ColCount() const;
    // Reads a text file to its end.
    int RowCount() const;
    // Empty outside the table.
    QString GetCell(int col, int row) const;
    // Reads a text file only so far.
    bool HasRow(int row) const;
    // The first cells of a row; false when all of them are empty, which ends a table. A row with a cell that cannot be
    // read is none of these.
    bool GetRow(int row, int count, QStringList &cells) const;
    // Of a spreadsheet the first column that has something, from 1. Text files have all their columns.
    int FirstUsedColumn() const;

    // Cells without a sound text: errors and formulas without a result in spreadsheets; in text files what is no valid
    // UTF-8, and a quotation that never ends. All but the last are empty.
    bool IsUnreadable(int col, int row) const;
    // Those found since the last call, each as its column, ":" and its row, counted from 1 as people see them. A text
    // file has them once it is read.
    QStringList TakeErrors();

    // Writes a new spreadsheet, in the old format unless the name ends with ".xlsx". All cells are texts, also those
    // that look like numbers. False when it failed; the user has then been told why.
    static bool SaveToExcel(const QString &fileName, const T2DStringArray &table);

private:
    TCVAsciiImportOptions m_options;
    int m_maxRows = 0;
    std::unique_ptr<TCVIntBase> m_reader;
    std::pair<int, int> m_lastError; // row and column of the last one taken
};
