#include "base/Dates.h"

#include <cmath>
#include <ctime>

// In the order of DateForm, as Americans have them.
static constexpr const char* patterns[] = {"%m/%d/%Y", "%A, %B %-d, %Y", "%B %d, %Y", "%-I:%M %p"};
static constexpr const char* days[] = {"Sunday",   "Monday", "Tuesday", "Wednesday",
                                       "Thursday", "Friday", "Saturday"};
static constexpr const char* months[] = {"January",   "February", "March",    "April",
                                         "May",       "June",     "July",     "August",
                                         "September", "October",  "November", "December"};

static std::string translated(const std::string& english, const std::string& otherwise) {
  const std::string text = Dates::Translate.get() ? Dates::Translate(english) : "";
  return text.empty() ? otherwise : text;
}
static std::string translated(const std::string& english) { return translated(english, english); }

// English in the order that the device's region uses.
const char* Dates::patternFor(DateForm form) {
  static const Region region = device();
  const char* american = patterns[size_t(form)];
  if (form == DateForm::Named) return american;
  if (form == DateForm::Time) return region.hasHalves ? american : "%H:%M";
  if (region.first == 'm') return american;
  if (region.first == 'y') return form == DateForm::Long ? "%A, %Y %B %-d" : "%Y-%m-%d";
  if (form == DateForm::Long) return "%A, %-d %B %Y";
  return region.hasPoints ? "%d.%m.%Y" : "%d/%m/%Y";
}

static tm localTime(double unixSeconds) {
  const time_t seconds = time_t(std::floor(unixSeconds));
  tm local{};
  localtime_r(&seconds, &local);
  return local;
}

std::string Dates::Local(double unixSeconds, DateForm form) {
  std::string text = translated(patterns[size_t(form)]);
  if (text == patterns[size_t(form)]) text = patternFor(form);

  const tm at = localTime(unixSeconds);
  auto put = [&text](std::string_view place, const std::string& value) {
    if (size_t from = text.find(place); from != text.npos) text.replace(from, place.size(), value);
  };
  auto putTwoDigits = [&put](std::string_view place, int number) {
    put(place, (number < 10 ? "0" : "") + std::to_string(number));
  };
  put("%Y", std::to_string(1900 + at.tm_year));
  putTwoDigits("%m", at.tm_mon + 1);
  putTwoDigits("%d", at.tm_mday);
  put("%-d", at.tm_mday == 1 ? translated("1st", "1") : std::to_string(at.tm_mday));
  putTwoDigits("%H", at.tm_hour);
  putTwoDigits("%M", at.tm_min);
  put("%-I", std::to_string((at.tm_hour + 11) % 12 + 1));
  put("%p", at.tm_hour < 12 ? "AM" : "PM");
  put("%A", translated(days[at.tm_wday]));
  put("%B", translated(months[at.tm_mon]));
  return text;
}

double Dates::Zone(double unixSeconds) { return double(localTime(unixSeconds).tm_gmtoff) / 3600; }

std::string Dates::Utc(double unixSeconds) {
  const time_t seconds = time_t(std::floor(unixSeconds));
  tm parts{};
  char text[40];
  return {text, strftime(text, sizeof text, "%FT%TZ", gmtime_r(&seconds, &parts))};
}
