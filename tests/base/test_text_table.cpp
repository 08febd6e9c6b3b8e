/*
 * Fills string tables by columns and rows and checks their order, growth and index errors.
 * SortTyped compares cells by the type given for their column, with later columns deciding where
 * earlier ones are equal. Cells are addressed by column first, then row.
 */
#include "base/text_table.h"

#include <gtest/gtest.h>

TEST(TextTable, SortsByTypedColumns)
{
    // As numbers, an empty cell counts like 0 and "5x" or "nan" come behind real numbers. The
    // binary order follows UTF-16 units, so the emoji, starting with D83D, precedes FF21. The
    // automatic order compares digits by value and takes a leading minus as a sign, but not the
    // one in "10-5".
    const struct {
        enFeldTyp type;
        QStringList cells;
        QStringList sorted;
    } cases[] = {
        {feZahl, {u"10"_s, u"9"_s, u""_s, u"-1"_s}, {u"-1"_s, u""_s, u"9"_s, u"10"_s}},
        {feZahl, {u"nan"_s, u"5x"_s, u"10"_s, u"-9"_s, u"-1.5"_s}, {u"-9"_s, u"-1.5"_s, u"10"_s, u"5x"_s, u"nan"_s}},
        {feNormal, {u"10"_s, u"9"_s, u""_s, u"-1"_s}, {u""_s, u"-1"_s, u"10"_s, u"9"_s}},
        {feNormal, {u"b"_s, u"Ab"_s, u"C"_s, u"a"_s}, {u"a"_s, u"Ab"_s, u"b"_s, u"C"_s}},
        {feBinary,
         {u"名"_s, u"\uFF21"_s, u"😀"_s, u"ä"_s, u"a"_s, u"C"_s},
         {u"C"_s, u"a"_s, u"ä"_s, u"名"_s, u"😀"_s, u"\uFF21"_s}},
        {feAutomatic, {u"Teil 10"_s, u"teil 9"_s, u"Teil 100"_s}, {u"teil 9"_s, u"Teil 10"_s, u"Teil 100"_s}},
        {feAutomatic, {u"2"_s, u"-3"_s, u"10-5"_s, u"-5"_s}, {u"-5"_s, u"-3"_s, u"2"_s, u"10-5"_s}},
    };
    for (const auto &c : cases) {
        T2DStringArray table;
        table.SetColumn(1, c.cells);
        // Column 7 does not exist and must be passed over without shifting the types: feNormal
        // belongs to 7, c.type to 1.
        table.SortTyped({7, 1}, {}, {feNormal, c.type});
        EXPECT_EQ(table.GetColumn(1), c.sorted);
        table.SortTyped({1}, {true}, {c.type});
        // No two cells of a case are equal, so the descending order is the exact reverse.
        EXPECT_EQ(table.GetColumn(1), QStringList(c.sorted.rbegin(), c.sorted.rend()));
        if (c.type == feAutomatic) {
            QStringList texts = c.cells;
            SortStringsNatural(texts);
            EXPECT_EQ(texts, c.sorted);
        }
    }
}

TEST(TextTable, SortsBySecondColumnWhereTheFirstIsEqual)
{
    T2DStringArray table;
    for (const auto &row : {QStringList{u"a"_s, u"2"_s}, {u"b"_s, u"1"_s}, {u"A"_s, u"1"_s}})
        table.AddRow(row);
    // The first column is descending, so b leads. "a" and "A" count as equal, and the second
    // column, ascending, puts 1 before 2.
    table.SortDirections({0, 1}, {true, false});
    EXPECT_EQ(table.GetColumn(0), (QStringList{u"b"_s, u"A"_s, u"a"_s}));
}

TEST(TextTable, GrowsWithItsContentAndChecksIndexes)
{
    T2DStringArray table;
    table.SetColumn(1, {u"a"_s, u"b"_s});
    // A third cell widens the table, and the rows before it get empty ones.
    table.AddRow({u"x"_s, u"y"_s, u"z"_s});
    EXPECT_EQ(table.ColCount(), 3);
    EXPECT_EQ(table.GetCell(2, 0), QString());
    // A shorter row is enough to find row 1, whose third cell is empty.
    EXPECT_EQ(table.FindRow({u""_s, u"b"_s}), 1);
    // Appending the table to itself must stop at the rows it had before: three become six.
    table.AppendRows(table);
    EXPECT_EQ(table.RowCount(), 6);
    table.DeleteRow(0);
    // A row that does not exist is ignored, whereas reading a cell outside the table throws and
    // names the valid range.
    table.DeleteRow(17);
    EXPECT_EQ(table.GetCell(1, 0), u"b"_s);
    try {
        table.GetCell(3, 0);
        FAIL();
    } catch (const CVException &e) {
        EXPECT_EQ(e.Message(), u"T2DStringArray, Indexfehler Col: Wert 3 liegt nicht zwischen 0 und 2"_s);
    }
}
