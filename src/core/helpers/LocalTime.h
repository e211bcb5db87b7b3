#pragma once
#include <cstdint>

#include "base/Global.h"

// The clock of the device authority: set once, carried on by the time that really passes. 0 until
// then.
class LocalTime {
 public:
  static void set(int64_t time);  // Unix seconds
  static int get();
  static int Now() { return get(); }
  static double getAccurate();
  static int getDay() { return get() / 86400; }
  static int TimeToEndOfDay() { return 86400 - get() % 86400; }

 private:
  static inline Global<int64_t> _setTo{0};
  static inline Global<double> _setAt{0.0};
};
