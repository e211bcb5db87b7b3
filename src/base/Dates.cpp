#include "base/Dates.h"

#include <glib.h>
#include <langinfo.h>
#include <locale.h>

#include <cmath>
#include <ctime>
#include <memory>

static tm localTime(double unixSeconds) {
  time_t seconds = time_t(std::floor(unixSeconds));
  tm local{};
  localtime_r(&seconds, &local);
  return local;
}

// English, in the order of DateForm.
static constexpr const char* patterns[] = {"%m/%d/%Y", "%A, %B %-d, %Y", "%B %d, %Y", "%-I:%M %p"};

// The patterns that fit the device's region, read off its own ones, which have two-digit years and seconds.
static const char* patternFor(DateForm form, locale_t region) {
  const char* english = patterns[size_t(form)];
  if (form == DateForm::Named) return english;
  std::string_view date = nl_langinfo_l(D_FMT, region), time = nl_langinfo_l(T_FMT, region);
  if (form == DateForm::Time) {
    bool hasHalves = time.find_first_of("rpI") != time.npos || date == "%m/%d/%y";
    return hasHalves ? english : "%H:%M";
  }
  bool isLong = form == DateForm::Long;
  char first = date.size() > 1 ? date[date.find_first_of("dmyYeF")] : 'm';
  if (first == 'd' || first == 'e')
    return isLong ? "%A, %-d %B %Y" : date.find('.') != date.npos ? "%d.%m.%Y" : "%d/%m/%Y";
  if (first == 'm') return english;
  return isLong ? "%A, %Y %B %-d" : "%Y-%m-%d";
}

static std::string translated(const std::string& english) {
  std::string text = Dates::Translate.get() ? Dates::Translate(english) : "";
  return text.empty() ? english : text;
}

std::string Dates::Local(double unixSeconds, DateForm form) {
  static constexpr const char *days[] = {"Sunday",   "Monday", "Tuesday", "Wednesday",
                                         "Thursday", "Friday", "Saturday"},
                              *months[] = {"January", "February", "March",     "April",   "May",      "June",
                                           "July",    "August",   "September", "October", "November", "December"};
  static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
  static const locale_t device = newlocale(LC_ALL_MASK, "", nullptr);
  std::string pattern = translated(patterns[size_t(form)]);
  if (pattern == patterns[size_t(form)]) pattern = patternFor(form, device ? device : plain);

  const tm local = localTime(unixSeconds);
  auto name = [&pattern](const char* place, const char* english) {
    if (size_t at = pattern.find(place); at != pattern.npos) pattern.replace(at, 2, translated(english));
  };
  name("%A", days[local.tm_wday]);
  name("%B", months[local.tm_mon]);
  char text[200];
  return {text, strftime_l(text, sizeof text, pattern.c_str(), &local, plain)};
}

std::optional<double> Dates::Parse(std::string_view text) {
  std::unique_ptr<GTimeZone, void (*)(GTimeZone*)> utc(g_time_zone_new_utc(), g_time_zone_unref);
  std::string iso(text);
  std::unique_ptr<GDateTime, void (*)(GDateTime*)> date(g_date_time_new_from_iso8601(iso.c_str(), utc.get()),
                                                        [](GDateTime* d) {
                                                          if (d) g_date_time_unref(d);
                                                        });
  if (!date) return {};
  return double(g_date_time_to_unix(date.get())) + g_date_time_get_microsecond(date.get()) / 1e6;
}

double Dates::Zone(double unixSeconds) { return double(localTime(unixSeconds).tm_gmtoff) / 3600; }

std::string Dates::Utc(double unixSeconds) {
  time_t seconds = time_t(std::floor(unixSeconds));
  tm parts{};
  char text[40];
  return {text, strftime(text, sizeof text, "%FT%TZ", gmtime_r(&seconds, &parts))};
}
