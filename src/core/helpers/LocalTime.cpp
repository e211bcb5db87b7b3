/*
 * Adds the real time passed since the last set to the time given then.
 */
#include "core/helpers/LocalTime.h"

#include "base/Clock.h"

void LocalTime::set(int64_t time) {
  _setTo = time;
  _setAt = Clock::App().real;
}

int LocalTime::get() { return int(_setTo) + int(Clock::App().real - _setAt); }
double LocalTime::getAccurate() { return double(_setTo) + Clock::App().real - _setAt; }
