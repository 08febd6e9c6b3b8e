/*
 * Tests Base64 in both directions with two, one and no padding characters, and how leniently
 * unusual texts are decoded.
 */
#include "base/base64.h"

#include "base/exceptions.h"

#include <gtest/gtest.h>

TEST(Base64, GoesThereAndBack)
{
    const std::pair<QByteArray, QByteArray> cases[] = {
        {"", ""}, {"a", "YQ=="}, {"ab", "YWI="}, {"abc", "YWJj"}, {"\xFB\xEF\xFF", "++//"}, {"abcd", "YWJjZA=="}};
    for (const auto &[data, text] : cases) {
        EXPECT_EQ(EncodeBase64(data), text);
        EXPECT_EQ(DecodeBase64(text), data);
    }
}

TEST(Base64, ReadsWhatOlderProgramsStored)
{
    EXPECT_EQ(DecodeBase64("YWJjZB=="), "abcd"); // other padding bits
    // Characters outside the alphabet count as "/" instead of being skipped, even a "=" in the
    // middle.
    EXPECT_EQ(DecodeBase64("-_\n="), DecodeBase64("///="));
    EXPECT_EQ(DecodeBase64("YW=jYWJj"), DecodeBase64("YW/jYWJj"));
    // A single character left over holds 6 bits, too few for a byte.
    EXPECT_THROW(DecodeBase64("YWJjZ"), CVException);
}
