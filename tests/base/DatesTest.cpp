/*
 * Checks how times are shown in the device's zone and how ISO texts are read. The zone and the
 * Translate hook belong to the whole process, so the tests set them first and put them back.
 */
#include "base/Dates.h"

#include <gtest/gtest.h>

#include <cstdlib>

struct DatesTest : testing::Test {
  void zone(const char* name) {
    // The C library takes over a changed TZ only with tzset().
    setenv("TZ", name, 1);
    tzset();
  }
  void TearDown() override { zone("UTC0"); }
};

TEST_F(DatesTest, ShowsTheDayOfTheDevicesZone) {
  zone("EST5EDT,M3.2.0,M11.1.0");
  EXPECT_EQ(Dates::Local(1706745600, DateForm::Named),
            "January 31, 2024");  // midnight in UTC is the evening before
  EXPECT_EQ(Dates::Local(0, DateForm::Named), "December 31, 1969");
  // Half a second before 1970 must be rounded down, not towards zero.
  EXPECT_EQ(Dates::Local(-0.5, DateForm::Named), "December 31, 1969");
  // In hours east of UTC: -5 in January, -4 in July with summer time.
  EXPECT_EQ(Dates::Zone(1706745600), -5);
  EXPECT_EQ(Dates::Zone(1720000000), -4);
  zone("UTC0");
  EXPECT_EQ(Dates::Local(0, DateForm::Named), "January 01, 1970");
  EXPECT_EQ(Dates::Local(-86400.0 * 365, DateForm::Named), "January 01, 1969");
  EXPECT_NE(Dates::Local(0, DateForm::Short).find("1970"), std::string::npos);
  EXPECT_NE(Dates::Local(0, DateForm::Long).find("1970"), std::string::npos);
  EXPECT_NE(Dates::Local(0, DateForm::Time).find(":00"), std::string::npos);
}

TEST_F(DatesTest, CountsTheHoursTwiceToTwelve) {
  zone("UTC0");
  // Translates only the pattern of the time; the dot shows that the translated one was used.
  Dates::Translate = [](const std::string& english) {
    return english == "%-I:%M %p" ? "%-I.%M %p" : "";  // also where the region has 24 hours
  };
  for (auto [minutes, text] : {std::pair(0, "12.00 AM"), std::pair(11 * 60 + 59, "11.59 AM"),
                               std::pair(12 * 60, "12.00 PM"), std::pair(13 * 60 + 5, "1.05 PM")})
    EXPECT_EQ(Dates::Local(60 * minutes, DateForm::Time), text);
  Dates::Translate = nullptr;
}

TEST_F(DatesTest, ReadsIsoTimes) {
  zone("EST5EDT");
  // The device's zone must not matter: a text without a zone counts as UTC, and +02:00 lies 7200
  // seconds earlier.
  EXPECT_EQ(Dates::Parse("2024-01-31T12:00:00Z"), 1706702400);
  EXPECT_EQ(Dates::Parse("2024-01-31T12:00:00+02:00"), 1706695200);
  EXPECT_EQ(Dates::Parse("2024-01-31T12:00:00.5Z"), 1706702400.5);
  EXPECT_EQ(Dates::Parse("2024-01-31 12:00:00"), 1706702400);
  // A valid time, so failure needs an empty result and not -1.
  EXPECT_EQ(Dates::Parse("1969-12-31T23:59:59Z"), -1);
  EXPECT_FALSE(Dates::Parse("2024-13-31T12:00:00Z"));
  EXPECT_FALSE(Dates::Parse("soon"));
  EXPECT_FALSE(Dates::Parse(""));
}
