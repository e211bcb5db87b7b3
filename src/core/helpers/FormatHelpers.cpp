/*
 * Writes numbers, durations and moments as short texts. Large numbers are shortened in two
 * separate ways: NumberToHuman works on a string of digits and takes the group's name from a
 * table, while SigFigs reduces a float to three digits and a power of ten, which SigFigNumber
 * writes with a short suffix. Durations and moments use localized units.
 */
#include "core/helpers/FormatHelpers.h"

#include <cmath>

#include "base/Clock.h"
#include "base/Dates.h"
#include "base/Numbers.h"
#include "core/helpers/ConversionHelpers.h"
#include "data/tables/TypeSelect.h"
#include "data/texts/Localization.h"

static std::string groupName(int id) {
  // An unknown group gives an empty name, and the number then stands without one.
  auto group = TypeSelect::Select("number_groups", id);
  return group ? group->getString("name") : "";
}

// Takes digits as text, so a shortened number may be longer than any integer type holds. Up to
// cutOffLength digits it is written in full.
std::string FormatHelpers::NumberToHuman(const std::string& digits, NumberToHumanFormat format,
                                         int fontSize, int cutOffLength) {
  int length = int(digits.size());
  if (length <= cutOffLength)
    return length < 4 ? digits : Numbers::Grouped(ConversionHelpers::ToInt64(digits));
  // The first group of up to three digits stands before the point, the next one gives the tenth.
  int kept = length % 3 == 0 ? 6 : 3 + length % 3;
  // For "1234567" four digits are kept: 1234 / 100 rounds to 12 tenths, which gives 1.2. The three
  // digits left over make group 2. With "123456" all six are kept, giving 1235 tenths, 123.5 and
  // group 1.
  float tenths =
      std::nearbyint(float(ConversionHelpers::ToInt32(digits.substr(0, size_t(kept)))) / 100);
  std::string number = Numbers::Pointed(Numbers::Fixed(tenths / 10, 1));
  std::string name = groupName((length - kept) / 3 + 1);
  std::string small = "<size=" + std::to_string(fontSize) + ">" + name + "</size>";
  switch (format) {
    case NumberToHumanFormat::Standard:
      return number + " " + name;
    case NumberToHumanFormat::Condensed:
      return number + name;
    case NumberToHumanFormat::SmallWord:
      return number + " " + small;
    case NumberToHumanFormat::TwoLine:
    case NumberToHumanFormat::TwoLineSmallWord:
      return number + "\n" + small;
  }
  return number;
}

std::string FormatHelpers::TimeToHuman(const Value& seconds, int sigFigs) {
  const int time = ConversionHelpers::ToInt32(seconds);
  // Zero and negative times end here; in the loop below all units would be skipped and the text
  // would stay empty.
  if (time <= 0) return localized("{0}s", {0});
  const std::pair<int, const char*> units[] = {{time / 86400, "{0}d"},
                                               {time % 86400 / 3600, "{0}h"},
                                               {time % 3600 / 60, "{0}m"},
                                               {time % 60, "{0}s"}};
  std::string text;
  int written = 0;
  for (const auto& [count, unit] : units) {
    // Units that are zero are left out and do not count towards sigFigs: with 2, 86460 seconds
    // give "1d 1m" and 90061 give "1d 1h". The remainder is dropped, not rounded.
    if (count == 0 || written >= sigFigs) continue;
    text += (written++ ? " " : "") + localized(unit, {count});
  }
  return text;
}

std::string FormatHelpers::KiloFormat(int number) {
  const auto& [thousands, millions, billions] = Numbers::Reading->units;
  // Whole division cuts and does not round: 12,999 shows 12 thousands. Since millions start at
  // ten, 9,999,999 still shows 9,999 thousands.
  if (number >= 10'000'000) return Numbers::Grouped(number / 1'000'000) + millions;
  if (number >= 10'000) return Numbers::Grouped(number / 1000) + thousands;
  return Numbers::Grouped(number);
}

double FormatHelpers::UnixSystemTime() { return Clock::App().utc; }

std::string FormatHelpers::getTimeStamp(double unixTimeStamp) {
  // Counts full spans of 24 hours, not calendar days. Anything younger, or in the future, shows
  // its time of day.
  int days = int((UnixSystemTime() - unixTimeStamp) / 86400);
  return days >= 1 ? localized("{0}d", {days}) : Dates::Local(unixTimeStamp, DateForm::Time);
}

FormatHelpers::SigFigNumber FormatHelpers::SigFigs(float number) {
  std::string digits = Numbers::Fixed(std::nearbyint(number));
  // Up to three digits nothing needs shortening, so the power is 0.
  if (digits.size() < 4) return {std::nearbyint(number), 0};
  float significance =
      float(ConversionHelpers::ToInt32(digits.substr(0, 3))) + (digits[3] >= '5' ? 1 : 0);
  int dropped = int(digits.size()) - 3;
  // Moves on to the next power that is a multiple of three, as only those have a suffix. 12350
  // gives 124 with 2 digits dropped, then 12.4 with power 3.
  for (; dropped % 3 != 0; ++dropped) significance /= 10;
  return {significance, dropped};
}

static std::string magnitude(int power) {
  static constexpr const char* larger[] = {"T", "Q", "AA", "BB", "CC", "DD", "EE", "FF", "GG"};
  // Groups 1 to 3 come from the units of the number style, 4 to 12 from the table above: power 12
  // is group 4 and gives "T". Higher powers stay at the last entry, so the index remains inside
  // the table.
  const int group = std::clamp(power / 3, 0, 12);
  return group == 0 ? "" : group <= 3 ? Numbers::Reading->units[group - 1] : larger[group - 4];
}

std::string FormatHelpers::SigFigNumber::ToString() const {
  return Numbers::Pointed(Numbers::Shortest(significance)) + magnitude(power);
}
std::string FormatHelpers::SigFigNumber::ToStringPadded() const {
  // Keeps three digits in view, so the width hardly changes: 1.5 becomes 1.50, 12 becomes 12.0 and
  // 123 stays.
  std::string text = significance < 10    ? Numbers::Fixed(significance, 2)
                     : significance < 100 ? Numbers::Fixed(significance, 1)
                                          : Numbers::Shortest(significance);
  return Numbers::Pointed(text) + magnitude(power);
}
