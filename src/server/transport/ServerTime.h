#pragma once
#include <cstdint>

#include "base/Global.h"

// The one clock that both players of a match and the server share, in Unix seconds: the server's
// time at its last reply, carried on by the device, whatever happens to its own clock. Until the
// first reply it is the device's own. Days are UTC days.
class ServerTime {
 public:
  static void set(int64_t time, double took = 0);  // by every reply, which took so many seconds
  static int64_t Now();
  static double NowAccurate();  // with the fraction of the second
  // The former names of both.
  static int64_t get() { return Now(); }
  static double getAccurate() { return NowAccurate(); }
  static int getDay();
  static int TimeToEndOfDay();  // 86400 at midnight

 private:
  static double sinceSet();

  static inline Global<int64_t> _setTo{0};   // 0: not yet
  static inline Global<double> _setAt{0.0};  // Clock::real then
};
