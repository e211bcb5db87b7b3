#include "base/Clock.h"

#include <algorithm>
#include <chrono>
#include <ctime>

#include "base/Global.h"
#include "base/SteadyTime.h"

Clock& Clock::App() {
  static Global<Clock> clock;
  return clock;
}

void Clock::advance(float seconds) {
  // Of two frames within the same tick of a coarse clock, rounding lets the second go back a little.
  seconds = std::max(0.0f, seconds);
  frame = std::min(seconds, longestFrame);
  now += frame;
  real += seconds;
  utc += seconds;
}

void Clock::readSystem(bool firstTime) {
  using namespace std::chrono;
  static const double begin = steadyTime();
  const double passed = steadyTime() - begin - real;
  advance(firstTime ? 0 : float(passed));
  utc = duration<double>(system_clock::now().time_since_epoch()).count();
  time_t seconds = time_t(utc);
  tm local{};
  localtime_r(&seconds, &local);
  zone = float(local.tm_gmtoff) / 3600;
}
