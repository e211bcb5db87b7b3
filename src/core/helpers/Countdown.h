#pragma once
#include <cstdint>

class Text;

// Time that runs down in a text. Every frame may tell it: only a new second is written, since a new
// text costs a layout.
class Countdown {
 public:
  void show(Text& text, int64_t seconds, int sigFigs = 2);  // as FormatHelpers::TimeToHuman

 private:
  int64_t _shown = INT64_MIN;
};
