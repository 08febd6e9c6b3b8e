/*
 * Checks how AssignSequenceNumbers fills gaps and mends disorder in a list of numbers, in place,
 * so that the list rises. One test runs a table of lists with both the narrow and the wide step,
 * the other goes to the upper limit of the numbers.
 */
#include "db/sequence_list.h"

#include <gtest/gtest.h>

namespace
{
struct Case {
    const char *name;
    TIntList values;
    TIntList narrow;
    TIntList wide;
};
} // namespace

TEST(SequenceNumbers, ChangeAsFewEntriesAsTheyCan)
{
    // The step is 10 or, if wide, 1000, so {10, 20, -1} ends in 30 or 1020. Between 10 and 11
    // nothing fits, so the 11 gives way too and both entries share the room up to 30.
    const Case cases[] = {
        {"nothing to do", {10, 20, 30}, {10, 20, 30}, {10, 20, 30}},
        {"at the end", {10, 20, -1}, {10, 20, 30}, {10, 20, 1020}},
        {"in a gap", {10, -1, 20}, {10, 14, 20}, {10, 14, 20}},
        {"the gap widens", {10, -1, 11, 30}, {10, 16, 22, 30}, {10, 16, 22, 30}},
        {"at the start", {-123, -1, 30}, {9, 18, 30}, {9, 18, 30}},
        {"two gaps", {10, -1, 20, -1, 30}, {10, 15, 20, 25, 30}, {10, 15, 20, 25, 30}},
        {"out of order", {10, 10}, {10, 20}, {10, 1010}},
        {"a single entry", {0}, {10}, {1000}},
    };
    for (const Case &test : cases) {
        for (const bool wide : {false, true}) {
            TIntList values = test.values;
            AssignSequenceNumbers(values, wide);
            EXPECT_EQ(values, wide ? test.wide : test.narrow) << test.name;
        }
    }
}

TEST(SequenceNumbers, NeverExceedTheirField)
{
    TIntList gap = {99'995, -1, -1};
    AssignSequenceNumbers(gap, false);
    EXPECT_EQ(gap, (TIntList{10, 20, 30}));
    TIntList disorder = {99'990, 5, 99'999, 7};
    AssignSequenceNumbers(disorder, false);
    EXPECT_EQ(disorder, (TIntList{10, 20, 30, 40}));

    const TIntList tooMany(100'000, -1);
    TIntList values = tooMany;
    EXPECT_THROW(AssignSequenceNumbers(values, false), CVException);
    // A list that cannot be numbered has to come back as it was, not half filled.
    EXPECT_EQ(values, tooMany);
}
