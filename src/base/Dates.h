#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "base/Global.h"

enum class DateForm {
  Short,  // "01/31/2024"
  Long,   // "Wednesday, January 31, 2024"
  Named,  // "January 31, 2024"
  Time    // "3:45 PM"
};

// Moments are Unix seconds; they may lie before 1970.
class Dates {
 public:
  // In the device's zone and the player's language. English comes in the
  // order that the device uses.
  static std::string Local(double unixSeconds, DateForm form);
  // Says names and patterns in the player's language, "January" and "%B %d, %Y"; "" for one that it
  // lacks. The game sets it.
  static inline Global<std::function<std::string(const std::string& english)>> Translate;
  static std::string Utc(double unixSeconds);  // "2024-01-31T15:45:00Z"
  // An ISO 8601 date and time; one without an offset is in UTC.
  static std::optional<double> Parse(std::string_view text);
  // How many hours the device's clocks are ahead of UTC at that moment, daylight saving included.
  static double Zone(double unixSeconds);

 private:
  // How the device's region writes dates and times.
  struct Region {
    char first = 'm';                          // day, month or year
    bool hasPoints = false, hasHalves = true;  // "31.01.2024", "3:45 PM"
  };
  static Region device();
  static const char* patternFor(DateForm form);
};
