/*
 * Pins down the exact texts that Numbers makes: grouped, with fixed decimals, general, brief and
 * shortest.
 */
#include "base/Numbers.h"

#include <gtest/gtest.h>

TEST(Numbers, Grouped) {
  EXPECT_EQ(Numbers::Grouped(0), "0");
  EXPECT_EQ(Numbers::Grouped(999), "999");
  EXPECT_EQ(Numbers::Grouped(-1234), "-1,234");
  // The smallest int64 has no positive counterpart, so its sign cannot simply be turned before the
  // digits are written.
  EXPECT_EQ(Numbers::Grouped(INT64_MIN), "-9,223,372,036,854,775,808");
  EXPECT_EQ(Numbers::Grouped(1234567.891, 2), "1,234,567.89");
  // Rounding comes before grouping, so 999.9 gains a digit and a comma. By the same order -0.4
  // becomes 0 and loses its sign.
  EXPECT_EQ(Numbers::Grouped(999.9), "1,000");
  EXPECT_EQ(Numbers::Grouped(-0.4), "0");
}

TEST(Numbers, HalvesGoToTheEvenNeighbour) {
  // These numbers are exact in binary and thus true halves: 0.125 lies between 0.12 and 0.13 and
  // goes to the even 2.
  EXPECT_EQ(Numbers::Fixed(2.5), "2");
  EXPECT_EQ(Numbers::Fixed(3.5), "4");
  EXPECT_EQ(Numbers::Fixed(0.125, 2), "0.12");
  EXPECT_EQ(Numbers::Fixed(1234.5, 2), "1234.50");
  EXPECT_EQ(Numbers::Fixed(1e300).size(), 301u);
}

TEST(Numbers, General) {
  // The sum 0.1 + 0.2 is really 0.30000000000000004, which rounding to fifteen digits hides.
  // Exponents appear from 1e16 upwards and below 0.0001, with at least two digits.
  for (auto [x, text] :
       std::vector<std::pair<double, std::string>>{{1.5, "1.5"},
                                                   {0.25, "0.25"},
                                                   {-0.0, "0"},
                                                   {3, "3"},
                                                   {0.1 + 0.2, "0.3"},
                                                   {1e16, "1E+16"},
                                                   {123456789012345, "123456789012345"},
                                                   {0.00001, "1E-05"},
                                                   {0.0001, "0.0001"}}) {
    EXPECT_EQ(Numbers::General(x), text);
  }
}

TEST(Numbers, Brief) {
  // Digits are cut off, not rounded: 12480 gives 12.4K and 999999 stays at 999K. Shortening begins
  // at 10,000, and beyond B there is no larger unit.
  const std::pair<double, const char*> cases[] = {
      {9999, "9,999"},   {12480, "12.4K"},   {10000, "10K"}, {999999, "999K"},
      {1234567, "1.2M"}, {-15500, "-15.5K"}, {3e12, "3000B"}};
  for (auto [number, text] : cases) EXPECT_EQ(Numbers::Brief(number), text);
}

TEST(Numbers, Shortest) {
  // As a double 12.3f is about 12.30000019; the shortest text that means the same float is wanted.
  EXPECT_EQ(Numbers::Shortest(12.3f), "12.3");
  EXPECT_EQ(Numbers::Shortest(1000000), "1000000");
  EXPECT_EQ(Numbers::Shortest(0), "0");
  EXPECT_EQ(Numbers::Shortest(0.1f), "0.1");
}
