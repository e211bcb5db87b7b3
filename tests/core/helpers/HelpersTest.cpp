/*
 * Checks the helpers that turn loose values into numbers, texts, colours, lists and settings, and
 * the user fields that fall back on defaults. Most tests walk through pairs of input and expected
 * result, so a new edge case is usually one more entry. Helpers that read a type table need a
 * Stage first and then a table registered under the name they look up. Many of the cases pin down
 * rounding, missing data, and the choice between a default and an exception.
 */
#include <numeric>

#include "base/Json.h"
#include "core/helpers/ConversionHelpers.h"
#include "core/helpers/FormatHelpers.h"
#include "core/helpers/SettingHelpers.h"
#include "core/helpers/TextHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/authorities/OstrandAuthorityServer.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Convert.h"
#include "support/Stage.h"

namespace {
using Format = FormatHelpers::NumberToHumanFormat;

// Registers a small table from JSON. A later call with the same name replaces the earlier table,
// which the settings test uses. The rows must be valid JSON, because the result is dereferenced
// without a check.
void table(const char* name, const char* rows) {
  TypeSelect::Register(std::make_shared<TypeTable>(name, *Json::Read(rows)));
}

TEST(HelpersTest, NumbersReadLikeWords) {
  Stage stage;
  table(
      "number_groups",
      R"({"1": {"id": 1, "name": "K"}, "2": {"id": 2, "name": "M"}, "3": {"id": 3, "name": "B"}})");
  // The group is chosen before rounding, so 999999 gives 1000.0K and does not move up to 1.0M. A
  // half goes to the even digit: 1250 is 1.25 thousand and reads 1.2K, while 1350 reads 1.4K.
  const std::pair<const char*, const char*> cases[] = {
      {"7", "7"},          {"999", "999"},          {"1234", "1.2K"},
      {"1250", "1.2K"},    {"1350", "1.4K"},        {"1999", "2.0K"},
      {"12345", "12.3K"},  {"99999", "100.0K"},     {"999999", "1000.0K"},
      {"1234567", "1.2M"}, {"123456789", "123.5M"}, {"1000000000", "1.0B"}};
  for (auto [digits, human] : cases)
    EXPECT_EQ(FormatHelpers::NumberToHuman(digits, Format::Condensed), human);
  EXPECT_EQ(FormatHelpers::NumberToHuman("1234", Format::Standard, 60, 5), "1,234");
  EXPECT_EQ(FormatHelpers::NumberToHuman("1234"), "1.2 K");
  // In this format the 40 is the size of the second line, which holds the group name.
  EXPECT_EQ(FormatHelpers::NumberToHuman("1234", Format::TwoLine, 40), "1.2\n<size=40>K</size>");

  // KiloFormat cuts off and never rounds up here: 99999 is 99K and 9999999 is 9,999K. Numbers of
  // four digits stay whole apart from the comma, with or without a minus sign.
  const std::pair<int, const char*> kilo[] = {
      {123456789, "123M"}, {1234567890, "1,234M"}, {12345678, "12M"}, {9999999, "9,999K"},
      {100000, "100K"},    {99999, "99K"},         {9999, "9,999"},   {-5000, "-5,000"}};
  for (auto [number, human] : kilo) EXPECT_EQ(FormatHelpers::KiloFormat(number), human);

  // SigFigs rounds to three figures, so 98765 becomes 98.8K. As above, 999999 rounds to 1000K
  // without changing group.
  const std::pair<float, const char*> figures[] = {
      {500, "500"}, {1234.5f, "1.23K"}, {98765, "98.8K"}, {999999, "1000K"}, {123456789, "123M"}};
  for (auto [number, human] : figures) EXPECT_EQ(FormatHelpers::SigFigs(number).ToString(), human);
  // Padding restores the zero that ToString would drop, so 1.2 is written with all three figures.
  EXPECT_EQ(FormatHelpers::SigFigs(1200).ToStringPadded(), "1.20K");
}

TEST(HelpersTest, DurationsDropWhatIsSmall) {
  Stage stage;
  // 90061 seconds are 86400 + 3600 + 60 + 1. Units that are zero are skipped and do not use up the
  // limit, so 259230 gives 3d 30s with two units. What does not fit is cut off: 7199 with one unit
  // is 1h. Negative times read 0s.
  const std::tuple<int, int, const char*> cases[] = {
      {90061, 2, "1d 1h"},   {90061, 4, "1d 1h 1m 1s"}, {3725, 2, "1h 2m"}, {3600, 2, "1h"},
      {259230, 2, "3d 30s"}, {7199, 1, "1h"},           {59, 2, "59s"},     {0, 2, "0s"},
      {-5, 2, "0s"}};
  for (auto [seconds, units, human] : cases) {
    EXPECT_EQ(FormatHelpers::TimeToHuman(seconds, units), human);
  }
  // 100000 seconds are a little over 27 hours, and a time stamp keeps only the largest unit.
  EXPECT_EQ(FormatHelpers::getTimeStamp(FormatHelpers::UnixSystemTime() - 100000), "1d");
}

TEST(HelpersTest, LooseValuesConvertOrThrow) {
  EXPECT_EQ(ConversionHelpers::ToInt32(" -12 "), -12);
  EXPECT_EQ(ConversionHelpers::ToInt32(2.5), 2);
  EXPECT_EQ(ConversionHelpers::ToInt32({}), 0);
  EXPECT_THROW(ConversionHelpers::ToInt32("12 apples"), std::runtime_error);
  // 3e9 is above the largest 32-bit integer, 2147483647, and must throw instead of wrapping round.
  EXPECT_THROW(ConversionHelpers::ToInt32(3e9), std::runtime_error);
  EXPECT_EQ(ConversionHelpers::intFromCommaList("4,5,6", 1), 5);
  // Positions count from zero, so three values end at index 2.
  EXPECT_THROW(ConversionHelpers::intFromCommaList("4,5,6", 3), std::runtime_error);
  EXPECT_EQ(ConversionHelpers::ToUpperFirstLetter("élan"), "Élan");
  EXPECT_EQ(ConversionHelpers::ToUpperFirstLetter(""), "");
  // Half of 255 is 127.5, which rounds up to 128, or 80 in hexadecimal.
  EXPECT_EQ(ConversionHelpers::colorToString({1, 0.5f, 0, 1}), "#FF8000FF");
  EXPECT_EQ(ConversionHelpers::stringToColor("#FF8000").hex(), "#FF8000FF");
  // Eight digits carry their own alpha. The shorter forms above and below get FF.
  EXPECT_EQ(ConversionHelpers::stringToColor("FF800080").hex(), "#FF800080");
  EXPECT_EQ(ConversionHelpers::stringToColor("255,128,0").hex(), "#FF8000FF");
  // Six characters are always digits.
  EXPECT_THROW(ConversionHelpers::stringToColor("10,0,0"), std::runtime_error);
  EXPECT_EQ(ConversionHelpers::listToVector3(List{1, "2.5", 3.0}), (Vector{1, 2.5f, 3}));
  EXPECT_THROW(ConversionHelpers::listToVector3(List{1, 2}), std::runtime_error);
  EXPECT_EQ(ConversionHelpers::ToList<int>(List{1, 2}), (std::vector{1, 2}));
  EXPECT_FALSE(ConversionHelpers::ToList<int>("1"));
}

TEST(HelpersTest, TextsAreComparedAndPacked) {
  // "a" and "abd" are both one letter away from "ab", and the longer one must win.
  EXPECT_EQ(TextHelpers::FindClosestMatchStringIndex("ab", {"a", "xyz", "abd"}), 2);
  EXPECT_EQ(TextHelpers::FindClosestMatchString("ab", {}), "");
  for (const char* version : {"1.1.3", "1.1", "1.0.9", "0.9", "1.1.3.9"})
    EXPECT_TRUE(TextHelpers::IsAtLeastVersion(version));
  for (const char* version : {"1.1.4", "1.2", "2", "1.x", ""})
    EXPECT_FALSE(TextHelpers::IsAtLeastVersion(version));
  for (const char* email : {"a@b.c", "a.b@c.d.e"}) EXPECT_TRUE(TextHelpers::isEmailValid(email));
  for (const char* email : {"", "a@b", "@b.c", "a@.c", "a@b.", "a@b@c.d", "a b@c.d"})
    EXPECT_FALSE(TextHelpers::isEmailValid(email)) << email;

  EXPECT_EQ(TextHelpers::DecompressString(TextHelpers::CompressString("Größe \x01 ÿ")),
            "Größe \x01 ÿ");
  // What a byte cannot hold survives as JSON.
  std::string saved =
      TextHelpers::DecompressString(TextHelpers::CompressString(R"({"name": "Łódź 中 😀"})"));
  EXPECT_EQ((*Json::Read(saved))["name"].text(), "Łódź 中 😀");
  EXPECT_THROW(TextHelpers::DecompressString("AAAA"), std::runtime_error);

  Stage stage;
  // After JSON is read, the text holds a backslash and an n, not a line break. Localize turns the
  // pair into a real one and fills {0} with the first argument.
  table("stringuistics", R"({"1": {"id": 1, "name": "won", "text": "{0} won\\nagain"}})");
  EXPECT_EQ(TextHelpers::Localize("won", {"Ann"}), "Ann won\nagain");
  // A name without a row comes back unchanged.
  EXPECT_EQ(TextHelpers::Localize("lost"), "lost");
}

TEST(HelpersTest, SettingsAreReadAsTheyStand) {
  Stage stage;
  // No settings table is registered yet, so the default is returned.
  EXPECT_EQ(SettingHelpers::settingInt("speed", 4), 4);
  table(
      "settings",
      R"json({"7": {"id": 7, "name": "speed", "value": "3"}, "8": {"id": 8, "name": "speed", "value": 9},
      "9": {"id": 9, "name": "off", "value": -1}, "10": {"id": 10, "name": "list", "value": "[1, 2]"},
      "11": {"id": 11, "name": "map", "value": {"a": 1}}, "12": {"id": 12, "name": "place", "value": "(1.5, 2,3)"}})json");
  EXPECT_EQ(SettingHelpers::settingInt("speed"), 3);  // the first of that name
  EXPECT_EQ(SettingHelpers::settingInt(8), 9);
  EXPECT_FLOAT_EQ(SettingHelpers::settingFloat(7), 3);
  EXPECT_TRUE(SettingHelpers::settingBool(99, true));
  // The stored -1 counts as false and wins over the default, which applies only when the row is
  // missing, as with 99 above.
  EXPECT_FALSE(SettingHelpers::settingBool("off", true));
  EXPECT_EQ(SettingHelpers::settingList("list"), (List{1, 2}));
  // A single value is not a list and gives an empty one, without an exception.
  EXPECT_TRUE(SettingHelpers::settingList(7).empty());
  EXPECT_EQ(SettingHelpers::settingVector3(12), (Vector{1.5f, 2, 3}));
  EXPECT_EQ(SettingHelpers::settingVector2(12), (Vector{1.5f, 2}));
  // A value that exists but cannot be read as a number throws, so a broken setting is not mistaken
  // for a missing one.
  EXPECT_THROW(SettingHelpers::settingInt("place"), std::runtime_error);
  EXPECT_FALSE(SettingHelpers::settingOML(99));
  // Replacing the table must show at once, so a value looked up by name may not be kept from the
  // earlier one.
  table("settings", R"({"7": {"id": 7, "name": "speed", "value": 5}})");
  EXPECT_EQ(SettingHelpers::settingInt("speed"), 5);
}

TEST(HelpersTest, ValuesSplitWithoutLoss) {
  Stage stage;
  // Whatever the input, the parts add up to the value, or to zero when it is negative, and there
  // are never more of them than groups asked for.
  for (auto [value, groups, softMin] :
       {std::tuple{7, 1, 0}, {10, 3, 5}, {100, 4, 3}, {9, 5, 0}, {0, 3, 0}, {-4, 2, 1}}) {
    std::vector<int> parts = SettingHelpers::distibuteValue(value, groups, softMin);
    EXPECT_EQ(std::accumulate(parts.begin(), parts.end(), 0), std::max(0, value));
    EXPECT_LE(int(parts.size()), groups);
  }
  // Three parts of 10 would fall below the soft minimum of 5, so only two are made.
  EXPECT_EQ(SettingHelpers::distibuteValue(10, 3, 5), (std::vector{5, 5}));
}

TEST(UserTest, ReadsTheRowOrItsDefaults) {
  Stage stage;
  table("elo_tiers", R"({"1": {"id": 1, "name": "Pebble"}, "2": {"id": 2, "name": "Shell"}})");
  auto& server = OstrandAuthorityServer::Singleton();
  // The user row has no key columns, which is why the updates below address it with an empty key.
  server.addDef("user", {{"users", List{}}});
  Game::Me = server.get<User>(5);
  // No row has been stored so far, so the region is "us" and the tier is the first one, Pebble.
  EXPECT_EQ(Game::Me->socketRegion(), "us");
  EXPECT_EQ(Game::Me->eloTier()->getString("name"), "Pebble");
  // Region codes that are empty or too short fall back to "us", while "eu" is taken as it is. Each
  // update is visible through Game::Me without fetching the user again.
  for (auto [stored, region] : {std::pair{"", "us"}, {"x", "us"}, {"eu", "eu"}}) {
    server.update({{"object", "user"}, {"object_id", 5}, {"row_set", "users"}, {"key", ""}},
                  {{"socket_region", stored}, {"elo_tier", 2}});
    EXPECT_EQ(Game::Me->socketRegion(), region);
  }
  EXPECT_EQ(Game::Me->eloTier()->getString("name"), "Shell");
}
}  // namespace
