/*
 * Merges two sets of changes made to the same loaded state, first for maps of values, then for
 * ordered lists. Each row gives the loaded, the own and the stored state, followed by the result
 * that prefers the stored side and the one that prefers the own. Both results are checked, along
 * with the names reported as changed on both sides.
 */
#include "base/merge.h"

#include <gtest/gtest.h>

TEST(Merge, TakesOnlyWhatWasChangedHere)
{
    using Values = QMap<QString, QString>;
    const QString name = QStringLiteral("a");
    // A conflict needs two changes that differ. With 1 loaded, 2 here and 3 stored, the result is
    // 3 or 2, depending on keepMine, and the name is reported; with 2 on both sides there is
    // nothing to decide. A deletion counts as a change too.
    const struct {
        const char *loaded, *mine, *stored; // null: there is none
        const char *merged, *withMine;
        bool isBoth;
    } cases[] = {
        {"1", "1", "1", "1", "1", false},
        {"1", "2", "1", "2", "2", false},
        {"1", "1", "2", "2", "2", false},
        {"1", "2", "2", "2", "2", false},
        {"1", "2", "3", "3", "2", true},
        {"1", nullptr, "1", nullptr, nullptr, false},
        {"1", "1", nullptr, nullptr, nullptr, false},
        {"1", nullptr, "2", "2", nullptr, true},
        {"1", "2", nullptr, nullptr, "2", true},
        {nullptr, "1", nullptr, "1", "1", false},
        {nullptr, nullptr, "1", "1", "1", false},
        {nullptr, "1", "2", "2", "1", true},
    };
    const auto map = [&](const char *value) { return value ? Values{{name, QLatin1String(value)}} : Values(); };
    for (const auto &row : cases) {
        for (const bool keepMine : {false, true}) {
            SCOPED_TRACE(&row - cases);
            QStringList both;
            EXPECT_EQ(MergeChanges(map(row.loaded), map(row.mine), map(row.stored), keepMine, both),
                      map(keepMine ? row.withMine : row.merged));
            EXPECT_EQ(both, row.isBoth ? QStringList(name) : QStringList());
        }
    }
}

// Rows are letters with a value; "2 1" is another order.
TEST(Merge, KeepsTheOrderOfLists)
{
    // An added row follows its neighbour: c was moved to the front here and t was added behind c
    // there, which gives c t a b. Two different new orders are a conflict of their own, reported
    // under the word passed for it. Equal names may occur more than once.
    const struct {
        const char *loaded, *mine, *stored;
        const char *merged, *withMine;
        const char *both;
    } cases[] = {
        {"a b", "a b m", "a b t", "a b t m", "a b t m", ""},
        {"a b", "a m b", "t a b", "t a m b", "t a m b", ""},
        {"", "m", "t", "t m", "t m", ""},
        {"a b c", "c a b", "a b c t", "c t a b", "c t a b", ""},
        {"a b c", "a c", "c b a", "c a", "c a", ""},
        {"a b c", "b a c", "a c b", "a c b", "b a c", "order"},
        {"a b c", "b a c", "b a c", "b a c", "b a c", ""},
        {"a b", "a1 b", "a b2", "a1 b2", "a1 b2", ""},
        {"a b", "a1 b", "a2 b t", "a2 b t", "a1 b t", "a"},
        {"a b", "a1 b", "b t", "b t", "a1 b t", "a"},
        {"a a", "a a a", "a a t", "a a t a", "a a t a", ""},
    };
    const auto list = [](const char *text) {
        return QString::fromLatin1(text).split(QLatin1Char(' '), Qt::SkipEmptyParts);
    };
    for (const auto &row : cases) {
        for (const bool keepMine : {false, true}) {
            SCOPED_TRACE(&row - cases);
            QStringList both;
            // The letter identifies the row, so a1 and a2 are two states of the same row a.
            const auto nameOf = [](const QString &text) { return text.left(1); };
            EXPECT_EQ(MergeLists(list(row.loaded), list(row.mine), list(row.stored), nameOf, QStringLiteral("order"),
                                 keepMine, both),
                      list(keepMine ? row.withMine : row.merged));
            EXPECT_EQ(both.join(QLatin1Char(' ')), QLatin1String(row.both));
        }
    }
}
