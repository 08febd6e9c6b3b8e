#pragma once

#include "base/number_date_text.h"
#include "base/text_table.h"

// Spreadsheets as they are stored today, for SheetFile.

// Row and column count from 1.
struct SheetCell {
    enum Kind : char { // in xls files too
        Formatted = ' ',
        Text = 's',
        Number = 'n',
        Date = 'd', // the number is a TDateTime
        Boolean = 'b',
        Unreadable = 'e'
    };

    int row = 0;
    int column = 0;
    Kind kind = Formatted;
    double number = 0;
    QString text = {};
};

// Files count days from the end of 1899 and believe in a 29 February 1900, or from 1904. Less than a day is a time.
inline TDateTime FromSheetDate(double value, bool from1904)
{
    constexpr int daysTo1904 = 1462;
    constexpr int missingLeapDay = 60;
    if (value >= 0 && value < 1)
        return value;
    if (from1904)
        return value + daysTo1904;
    return value > 0 && value < missingLeapDay ? value + 1 : value;
}

// Gives all cells of the active sheet that hold something or have a format.
void ReadXlsxFile(const QString &fileName, const std::function<void(SheetCell &&cell)> &take);
// A file with one sheet, whose cells are texts.
void WriteXlsxFile(const QString &fileName, const T2DStringArray &table);
