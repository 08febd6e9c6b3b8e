/*
 * Builds condition trees by hand and checks what they say about a row that has already been
 * fetched, without a database. Evaluate gets the column names and the values as two parallel lists
 * and answers false just when the row surely fails, so a comparison that the client cannot decide
 * lets the row through. The second test covers the select around such a tree: finding a condition
 * inside it, changing it there, and copying the whole or a part.
 */
#include "db/model/sql_select.h"

TEST(SqlSelect, DropsARowOnlyWhenTheConditionSurelyFails)
{
    const QStringList names = {u"K.POS"_s, u"K.NAME"_s, u"K.PREIS"_s};
    const QStringList row = {u"10"_s, u"abcd"_s, u"7"_s};
    // PREIS > 5 passes because it stays undecided, while NAME <> ab fails: the unquoted ab matches
    // the beginning of abcd, so the two do not count as different. An empty value and a column
    // missing from the names must not drop the row either.
    const struct {
        QString field;
        QString operatorText;
        QString value;
        bool passes;
    } comparisons[] = {
        {u"NAME"_s, u"="_s, u"'abc'"_s, false},    {u"NAME"_s, u"="_s, u"' abcd '"_s, true},
        {u"NAME"_s, u"like"_s, u"ab"_s, true}, // unquoted values match the beginning
        {u"NAME"_s, u"like"_s, u"a?c*"_s, true},   {u"NAME"_s, u"like"_s, u"b*"_s, false},
        {u"NAME"_s, u"<>"_s, u"ab"_s, false},      {u"PREIS"_s, u">"_s, u"5"_s, true}, // only the database can tell
        {u"PREIS"_s, u"not like"_s, u"5"_s, true}, {u"NAME"_s, u"="_s, u""_s, true},
        {u"FEHLT"_s, u"="_s, u"x"_s, true},
    };
    for (const auto &test : comparisons) {
        TSqlCondition where;
        where.AddValueCompare({}, u"K"_s, test.field, test.operatorText, test.value);
        EXPECT_EQ(where.Evaluate(names, row), test.passes) << test.field.toStdString() << test.value.toStdString();
    }

    TSqlCondition upper;
    // With upper on both sides, abcd and ABc become ABCD and ABC, and the second begins the first.
    upper.AddFunctionCompare({}, u"upper"_s, u"K"_s, u"NAME"_s, u"like"_s, u"upper"_s, u"ABc"_s);
    EXPECT_TRUE(upper.Evaluate(names, row));

    // Each letter is a comparison: t holds, f fails, u is unknown to the client.
    const struct {
        QString conditions;
        bool negated;
        bool passes;
    } groups[] = {
        {u"t and f"_s, false, false},
        {u"t or f"_s, false, true},
        {u"t or f and f"_s, false, true},
        {u"f and t or t"_s, false, true},
        {u"t or f"_s, true, false},
        {u"f"_s, true, true},
        {u"u"_s, true, true},
        {u"u and f"_s, false, false},
        {u"u and t"_s, true, true},
        {u"u or t"_s, true, false},
    };
    // "t or f and f" passes only if "and" binds tighter than "or"; read from left to right it
    // would fail. Negating an unknown leaves it unknown, so "not u" passes, but "u or t" holds
    // whatever u is, and its negation drops the row.
    for (const auto &test : groups) {
        TSqlCondition inner;
        QString link;
        for (const QString &word : test.conditions.split(u' ')) {
            if (word.size() > 1)
                link = word;
            else
                inner.AddValueCompare(link, u"K"_s, u"POS"_s, word == u"u" ? u">"_s : u"="_s,
                                      word == u"t" ? u"'10'"_s : u"'11'"_s);
        }
        if (test.negated)
            inner.ToggleNot();
        TSqlCondition where;
        where.AddCondition({}, inner);
        EXPECT_EQ(where.Evaluate(names, row), test.passes) << test.conditions.toStdString() << test.negated;
    }
}

TEST(SqlSelect, FindsConditionsAndCopiesTrees)
{
    TSqlCondition a;
    a.AddValueCompare(u"and"_s, u"K"_s, u"A"_s, u"="_s, u"1"_s);
    TSqlCondition b;
    b.AddValueCompare(u"and"_s, u"K"_s, u"B"_s, u"like"_s, u"2"_s);
    TSqlSelect select;
    select.SetMainTable(u"KATALOG"_s);
    select.where.AddCondition(u"and"_s, a);
    select.where.AddCondition(u"and"_s, b);
    select.orderBy.AddOrderField(u"K"_s, u"A"_s, omDescending);
    select.Limit = 5;
    select.CheckRowsInClient = false;
    EXPECT_EQ(select.where.GetLinkOperator(0), QString());
    EXPECT_EQ(select.where.GetLinkOperator(1), u"and"_s);

    // This copy must own its tree. The pointer found below leads into select, so the comparison
    // added there may not appear in before.
    const TSqlSelect before = select;
    TSqlCondition *found = select.where.FindConditionOfField(u"K"_s, u"B"_s);
    ASSERT_TRUE(found);
    found->AddValueCompare(u"or"_s, u"K"_s, u"B"_s, u"like"_s, u"3"_s);
    EXPECT_EQ(select.GetValueFields(), QStringList({u"K.A"_s, u"K.B"_s, u"K.B"_s}));
    EXPECT_EQ(before.GetValueFields(), QStringList({u"K.A"_s, u"K.B"_s}));
    EXPECT_EQ(before.orderBy.GetOrderMode(0), omDescending);
    EXPECT_FALSE(select.where.FindConditionOfField(u"K"_s, u"C"_s));

    TSqlSelect check;
    // Unlike the copy above, Assign takes over the table, the conditions and CheckRowsInClient,
    // but neither the order nor the limit of 5.
    check.Assign(select);
    EXPECT_EQ(check.GetMainTable(), u"KATALOG"_s);
    EXPECT_EQ(check.GetValueFields().size(), 3);
    EXPECT_FALSE(check.CheckRowsInClient);
    EXPECT_EQ(check.orderBy.Count(), 0);
    EXPECT_EQ(check.Limit, -1);
}
