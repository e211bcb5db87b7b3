// What dates ask of the system.
#include <glib.h>
#include <langinfo.h>
#include <locale.h>

#include "base/Dates.h"

// Read off the region's own patterns, which have two-digit years and seconds.
Dates::Region Dates::device() {
  const locale_t region = newlocale(LC_ALL_MASK, "", nullptr);
  if (!region) return {};
  const std::string_view date = nl_langinfo_l(D_FMT, region), time = nl_langinfo_l(T_FMT, region);
  const size_t first = date.find_first_of("dmyYeF");
  Region found;
  found.hasPoints = date.find('.') != date.npos;
  found.hasHalves = time.find_first_of("rpI") != time.npos || date == "%m/%d/%y";
  if (first != date.npos) {
    const char letter = date[first];
    found.first = letter == 'm' ? 'm' : letter == 'd' || letter == 'e' ? 'd' : 'y';
  }
  freelocale(region);
  return found;
}

std::optional<double> Dates::Parse(std::string_view text) {
  GTimeZone* utc = g_time_zone_new_utc();
  GDateTime* date = g_date_time_new_from_iso8601(std::string(text).c_str(), utc);
  g_time_zone_unref(utc);
  if (!date) return {};
  const double moment = double(g_date_time_to_unix(date)) + g_date_time_get_microsecond(date) / 1e6;
  g_date_time_unref(date);
  return moment;
}
