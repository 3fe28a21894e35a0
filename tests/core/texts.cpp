// Figures as the user reads them.
#include <gtest/gtest.h>

#include "core/numberText.h"

TEST(NumberTextTest, CountsAndSizesAreShort) {
    const std::pair<Int32, const char*> counts[] = {{0, "0"},         {999, "999"},      {1500, "1k"},
                                                    {999999, "999k"}, {2500000, "2.5m"}, {-1500, "-1500"}};
    for (const auto& [count, text] : counts) EXPECT_EQ(formatCount(count), text);
    const std::pair<UInt64, const char*> sizes[] = {{0, "0Kb"},
                                                    {1023, "0Kb"},
                                                    {1048575, "1023Kb"},
                                                    {1048576, "1Mb"},
                                                    {UInt64(3) << 30, "3Gb"},
                                                    {UInt64(5) << 29, "2.5Gb"}};
    for (const auto& [bytes, text] : sizes) EXPECT_EQ(formatBytes(bytes), text);
}

TEST(NumberTextTest, TimesAndVectors) {
    const std::pair<Float64, const char*> clocks[] = {{0, "00:00:00"}, {3725.9, "01:02:05"}, {100000, "27:46:40"}};
    for (const auto& [seconds, text] : clocks) EXPECT_EQ(secondsToClock(seconds), text);
    EXPECT_EQ(vectorToString(Vector(1, -2.5, 0.25)), "(1, -2.5, 0.25)");
}
