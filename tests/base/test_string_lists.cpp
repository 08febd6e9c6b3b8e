/*
 * Turns string lists into zero-terminated blocks and back, and splits texts at separators, quotes
 * and tabs. In a block each string is an 's', its text and a zero, and one more zero ends the
 * list; the 's' tells an empty string from the end. The tests write a block, look at its raw units
 * and read it again. Splitting is driven by a table of cases, whose flags decide about an empty
 * last part and about quoting.
 */
#include "base/string_lists.h"

#include <gtest/gtest.h>

TEST(StringLists, NullBasedStringsGoThereAndBack)
{
    const QStringList list = {u"ab"_s, u""_s, u"ä€"_s, u"cut\0here"_s};
    // A zero ends a string inside a block, so "cut\0here" comes back as "cut". The other strings
    // must survive unchanged.
    const QStringList read = {u"ab"_s, u""_s, u"ä€"_s, u"cut"_s};

    char16_t *wide = WideStringsToNullBasedStringW(list);
    // The six units are s, a, b, zero for "ab" and s, zero for the empty string.
    EXPECT_EQ(QStringView(wide, 6), QStringView(u"sab\0s\0", 6));
    EXPECT_EQ(NullBasedStringWToWideStrings(wide), read);
    FreeWideChars(wide);

    for (int mode : {0, 1}) {
        // The size is taken from the encoded strings, since ä and € can need more than one byte.
        // The mode must be the same for measuring, writing and reading.
        const qsizetype size = NullBasedStringSize(WideStringsToAnsiStrings(list, mode));
        // The byte behind the block holds a '#', which shows whether writing went past the given
        // size. One byte less than needed must throw instead of cutting the list.
        QByteArray block(size + 1, '#');
        WideStringsToNullBasedString(block.data(), size, list, mode);
        EXPECT_EQ(block.back(), '#');
        EXPECT_EQ(NullBasedStringToWideStrings(block.constData(), mode == 1), read);
        EXPECT_THROW(WideStringsToNullBasedString(block.data(), size - 1, list, mode), CVException);
    }
}

TEST(StringLists, NullBasedStringsCanBeEmptyOrDamaged)
{
    char block[2] = {'#', '#'};
    // An empty list still takes two zeros, so both marks are overwritten.
    AnsiStringsToNullBasedString(block, NullBasedStringSize({}), {});
    EXPECT_EQ(QByteArray(block, 2), QByteArray(2, '\0'));
    char16_t *wide = WideStringsToNullBasedStringW({});
    EXPECT_EQ(QStringView(wide, 2), QStringView(u"\0\0", 2));
    FreeWideChars(wide);
    EXPECT_TRUE(NullBasedStringWToWideStrings(nullptr).isEmpty());
    // After the zero of "A" comes an x, which neither starts a string nor ends the list.
    EXPECT_THROW(NullBasedStringToAnsiStrings("sA\0x"), CVException);
}

TEST(StringLists, Splits)
{
    // A null quote switches quoting off. Text ends at a zero character, so "a;\0b;c" gives just
    // "a". Quotes count where a part begins with one: blanks around it go and a doubled quote
    // becomes one, while y "z" keeps quotes and blanks. With addEmptyLast "a;b;" yields a third,
    // empty part, but "a--b--" with its longer separator does not.
    const struct {
        QString text;
        QString sep;
        bool addEmptyLast;
        QChar quote;
        QStringList parts;
    } cases[] = {
        {u"a;b;"_s, u";"_s, false, {}, {u"a"_s, u"b"_s}},
        {u"a;b;"_s, u";"_s, true, {}, {u"a"_s, u"b"_s, u""_s}},
        {u";a;;b"_s, u";"_s, false, {}, {u""_s, u"a"_s, u""_s, u"b"_s}},
        {u""_s, u";"_s, true, {}, {u""_s}},
        {u""_s, u";"_s, false, {}, {}},
        {u"a;\0b;c"_s, u";"_s, false, {}, {u"a"_s}},
        {u"a--b--"_s, u"--"_s, true, {}, {u"a"_s, u"b"_s}},
        {u"\"x;y\";\"a\"\"b\""_s, u";"_s, false, u'"', {u"x;y"_s, u"a\"b"_s}},
        {u" \"x\" ; y \"z\" ;5\""_s, u";"_s, false, u'"', {u"x"_s, u" y \"z\" "_s, u"5\""_s}},
        {u"\"a--b\"--c"_s, u"--"_s, false, u'"', {u"a--b"_s, u"c"_s}},
        {u"a;\"\""_s, u";"_s, false, u'"', {u"a"_s}},
        {u"a;\"\""_s, u";"_s, true, u'"', {u"a"_s, u""_s}},
        {u"\"a\";"_s, u";"_s, true, u'"', {u"a"_s, u""_s}},
        {u"a;"_s, u";"_s, true, u'"', {u"a"_s, u""_s}},
    };
    for (const auto &test : cases)
        EXPECT_EQ(SplitText(test.text, test.sep, test.addEmptyLast, test.quote), test.parts) << test.text.toStdString();

    bool closed;
    // The quote is never closed, so the rest stays one part with its opening quote and its
    // separator, and closed turns false.
    EXPECT_EQ(SplitTextCore(u"a;\"b;c"_s, u";"_s, closed, false, u'"'), QStringList({u"a"_s, u"\"b;c"_s}));
    EXPECT_FALSE(closed);
    SplitTextCore(u"a;\"b\""_s, u";"_s, closed, false, u'"');
    EXPECT_TRUE(closed);

    EXPECT_EQ(SplitTextMultiSep(u"a,b; c"_s, {u";"_s, u","_s}), QStringList({u"a"_s, u"b"_s, u" c"_s}));
    EXPECT_EQ(SplitAnsiText("a,,b,", ","), QByteArrayList({"a", "", "b"}));
}

TEST(StringLists, SplitsAtTabs)
{
    QString p1, p2, p3, p4;
    SplitAtTab4(u"a\tb"_s, p1, p2, p3, p4);
    // Missing parts get the text "Invalid String". If there are too many, the fourth takes the
    // rest with its tabs, as "d\te" below.
    EXPECT_EQ(QStringList({p1, p2, p3, p4}), QStringList({u"a"_s, u"b"_s, u"Invalid String"_s, u"Invalid String"_s}));
    SplitAtTab4(u"a\tb\tc\td\te"_s, p1, p2, p3, p4);
    EXPECT_EQ(QStringList({p1, p2, p3, p4}), QStringList({u"a"_s, u"b"_s, u"c"_s, u"d\te"_s}));
}

TEST(StringLists, RemovesDuplicates)
{
    QByteArrayList list = {"b", "a", "B", "b", "a"};
    // Without sorting the first of equal strings keeps its place. With sorting "b" comes before
    // "B", which is not the order of the bytes; the two are different strings either way.
    RemoveDuplicateAnsiStrings(list, false);
    EXPECT_EQ(list, QByteArrayList({"b", "a", "B"}));
    list = {"b", "a", "B", "b", "a"};
    RemoveDuplicateAnsiStrings(list, true);
    EXPECT_EQ(list, QByteArrayList({"a", "b", "B"}));
}
