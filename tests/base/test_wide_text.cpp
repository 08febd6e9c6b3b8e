#include "base/wide_text.h"

#include <gtest/gtest.h>

TEST(WideText, MatchesWildcards)
{
    EXPECT_TRUE(MatchesWildcard(u"Motor.pdf", u"*.PDF", 1, true));
    EXPECT_FALSE(MatchesWildcard(u"Motor.pdf", u"*.PDF", 0, true));
}
