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

// The patterns that fit the device's region, read off its own ones, which have two-digit years and seconds.
static const char* patternFor(DateForm form, locale_t region) {
  if (form == DateForm::Named) return "%B %d, %Y";
  std::string_view date = nl_langinfo_l(D_FMT, region), time = nl_langinfo_l(T_FMT, region);
  if (form == DateForm::Time) {
    bool hasHalves = time.find_first_of("rpI") != time.npos || date == "%m/%d/%y";
    return hasHalves ? "%-I:%M %p" : "%H:%M";
  }
  bool isLong = form == DateForm::Long;
  char first = date.size() > 1 ? date[date.find_first_of("dmyYeF")] : 'm';
  if (first == 'd' || first == 'e') {
    bool hasPoints = date.find('.') != date.npos;
    return isLong ? (hasPoints ? "%A, %-d. %B %Y" : "%A, %-d %B %Y") : (hasPoints ? "%d.%m.%Y" : "%d/%m/%Y");
  }
  if (first == 'm') return isLong ? "%A, %B %-d, %Y" : "%m/%d/%Y";
  return isLong ? "%A, %Y %B %-d" : "%Y-%m-%d";
}

std::string Dates::Local(double unixSeconds, DateForm form) {
  static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
  static const locale_t device = newlocale(LC_ALL_MASK, "", nullptr);
  locale_t region = device && form != DateForm::Named ? device : plain;
  tm local = localTime(unixSeconds);
  char text[200];
  return {text, strftime_l(text, sizeof text, patternFor(form, region), &local, region)};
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
