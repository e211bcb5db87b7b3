#pragma once
#include <string>

#include "base/Value.h"

// Numbers and times as players read them.
class FormatHelpers {
 public:
  enum class NumberToHumanFormat { Standard, TwoLine, SmallWord, TwoLineSmallWord, Condensed };

  // "1234567" as "1.2 M": for a text of digits longer than cutOffLength. The font size is that of
  // the group's name where the format has a smaller one.
  static std::string NumberToHuman(const std::string& digits,
                                   NumberToHumanFormat format = NumberToHumanFormat::Standard,
                                   int fontSize = 60, int cutOffLength = 3);
  // Seconds as at most sigFigs units, largest first: "1d 5h".
  static std::string TimeToHuman(const Value& seconds, int sigFigs = 2);
  static std::string KiloFormat(int number);  // "12K", "1,234M"
  static double UnixSystemTime();             // the device's; what players share is ServerTime
  // The local time of day, or "3d" when the moment is whole days ago. For dates there is
  // Dates::Local.
  static std::string getTimeStamp(double unixTimeStamp);

  // Three significant digits and a power of ten that is a multiple of 3.
  struct SigFigNumber {
    float significance;
    int power;
    std::string ToString() const;        // "1.23K"
    std::string ToStringPadded() const;  // always three digits: "1.20K"
  };
  static SigFigNumber SigFigs(float number);
};
