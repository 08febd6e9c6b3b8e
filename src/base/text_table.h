#pragma once

#include "base/wide_text.h"

#include <vector>

// How the texts of a column compare.
enum enFeldTyp : quint8 {
    feNormal = 0,      // without regard to case
    feZahl = 1,        // as numbers of the user's locale, an empty text as 0
    feAutomatic = 2,   // without regard to case, numbers inside the text by their value
    feSortPicture = 3, // these three as feAutomatic
    feSortBoolean = 4,
    feSortEnum = 5,
    feBinary = 6 // by code unit
};

// The text with every number of up to eight digits widened to eight, so that comparing the results orders numbers by
// value; negative ones, where a minus sign starts the text or a word, come first.
QString MakeNaturalSortKey(const QString &text);
int CompareNaturalNoCase(const QString &a, const QString &b);
// -1, 0 or 1. For feZahl, texts that are no numbers compare as feNormal.
int CompareValues(const QString &a, const QString &b, enFeldTyp type);

struct SortColumn {
    int column = 0;
    bool descending = false;
    enFeldTyp type = feNormal;
};
// The positions of the rows in sorted order; rows that compare equal keep theirs. Each cell is asked for once. Unlike
// CompareValues this gives every column one order: among numbers, what is no number comes last.
std::vector<int> SortedOrder(int rowCount, std::span<const SortColumn> columns,
                             const std::function<QString(int row, int column)> &cell);

// Puts the texts into the order of feAutomatic, such as names with numbers in them.
void SortStringsNatural(QStringList &texts);

// A table of texts, addressed by column and row, both from 0. Every row has all columns.
class T2DStringArray
{
public:
    int ColCount() const { return m_colCount; }
    int RowCount() const { return int(m_rows.size()); }
    // New cells are empty; cells and rows beyond the new count are dropped.
    void SetColCount(int count);
    void SetRowCount(int count);
    void Clear() { m_rows.clear(); } // the columns stay

    // A column or row outside the table raises CVException.
    const QString &GetCell(int col, int row) const;
    void SetCell(int col, int row, const QString &text);
    const QStringList &GetRow(int row) const;
    QStringList GetColumn(int col) const;
    // Grows the table to the column and gives it as many rows as the list has texts.
    void SetColumn(int col, const QStringList &texts);

    // The table grows to the columns of the new rows.
    void AddRow(const QStringList &texts);
    void AppendRows(const T2DStringArray &other);
    void DeleteRow(int row); // ignores one outside the table
    // The first row that begins with these texts; -1 when there is none.
    int FindRow(const QStringList &texts) const;

    void Assign(const T2DStringArray &other) { *this = other; }
    bool IsEqual(const T2DStringArray &other) const { return *this == other; }
    bool operator==(const T2DStringArray &) const = default;

    // By the columns in the given order. Columns outside the table are ignored.
    void Sort(const QList<int> &cols) { SortTyped(cols, {}, {}); }
    void SortDirections(const QList<int> &cols, const QList<bool> &descending) { SortTyped(cols, descending, {}); }
    // Missing flags mean ascending, missing types feNormal.
    void SortTyped(const QList<int> &cols, const QList<bool> &descending, const QList<enFeldTyp> &types);

private:
    void Check(const QString &what, int value, int count) const;

    std::vector<QStringList> m_rows;
    int m_colCount = 0;
};
