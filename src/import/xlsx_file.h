#pragma once

#include "base/text_table.h"

// Spreadsheets as they are stored today, for SheetFile.

// Row and column count from 1.
struct SheetCell {
    enum Kind : char { // in xls files too
        Formatted = ' ',
        Text = 's',
        Number = 'n',
        Date = 'd', // a number: days as in TDateTime but for the first two months of 1900, which are a day less
        Boolean = 'b',
        Unreadable = 'e'
    };

    int row = 0;
    int column = 0;
    Kind kind = Formatted;
    double number = 0;
    QString text = {};
};

constexpr int daysTo1904 = 1462; // where some files begin to count

// Gives all cells of the active sheet that hold something or have a format.
void ReadXlsxFile(const QString &fileName, const std::function<void(SheetCell &&cell)> &take);
// A file with one sheet, whose cells are texts.
void WriteXlsxFile(const QString &fileName, const T2DStringArray &table);
