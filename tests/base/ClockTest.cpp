/*
 * Advances a clock by steps taken from whole milliseconds, two frames to each, and checks that no
 * frame lasts less than nothing.
 */
#include "base/Clock.h"

#include <gtest/gtest.h>

TEST(Clock, NeverGoesBackWhereTheDeviceCountsWholeMilliseconds) {
  Clock clock;
  for (int millisecond = 1; millisecond <= 10000; ++millisecond)
    for (int frame = 0; frame < 2; ++frame) {
      // The second frame finds the same millisecond, so rounding to float could make its step
      // negative.
      clock.advance(float(millisecond / 1000.0 - clock.real));
      ASSERT_GE(clock.frame, 0) << millisecond;
    }
  EXPECT_NEAR(clock.now, 10, 0.001);
}
