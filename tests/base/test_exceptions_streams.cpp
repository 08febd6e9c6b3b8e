#include "base/exceptions_streams.h"

#include <gtest/gtest.h>

TEST(ExceptionsStreams, ExceptionKeepsItsWholeText)
{
    const CVException own(u"Датеи ß"_s);
    EXPECT_EQ(GetExceptionTextW(own), u"Датеи ß"_s);
    EXPECT_EQ(GetExceptionTextW(std::runtime_error("größer")), u"größer"_s);
    EXPECT_FALSE(own.StackTrace().isEmpty());
}

TEST(ExceptionsStreams, MemoryStreamGrowsInSteps)
{
    TFastMemoryStream small;
    small.write("x", 1);
    EXPECT_EQ(small.Capacity(), 8192);
    small.write(QByteArray(8192, 'y'));
    EXPECT_EQ(small.Capacity(), 16384);
    EXPECT_EQ(small.size(), 8193);
    small.seek(0);
    EXPECT_EQ(small.read(3), "xyy");

    TFastMemoryStream sized;
    sized.SetSize(10000);
    EXPECT_EQ(sized.Capacity(), 16384);
    sized.SetCapacity(10000);
    EXPECT_EQ(sized.Capacity(), 10000);
    sized.SetSize(0);
    EXPECT_EQ(sized.Capacity(), 0);
}

TEST(ExceptionsStreams, TellsWhenAStreamCannotBeCut)
{
    QTemporaryFile file;
    ASSERT_TRUE(file.open());
    SetStreamSize(file, 10);
    EXPECT_EQ(file.size(), 10);
    EXPECT_THROW(SetStreamSize(*OpenFileForReading(file.fileName()), 0), EStreamError);
}

TEST(ExceptionsStreams, RoundsHalfAwayFromZero)
{
    EXPECT_EQ(RoundCommercial(0.5L), 1);
    EXPECT_EQ(RoundCommercial(-0.5L), -1);
    EXPECT_EQ(RoundCommercial(-0.4L), 0);
    EXPECT_EQ(RoundCommercial(2.4999L), 2);
}
