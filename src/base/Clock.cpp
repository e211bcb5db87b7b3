#include "base/Clock.h"

#include <algorithm>
#include <chrono>
#include <ctime>

#include "base/Global.h"

Clock& Clock::App() {
  static Global<Clock> clock;
  return clock;
}

void Clock::advance(float seconds) {
  frame = std::min(seconds, longestFrame);
  now += frame;
  real += seconds;
  utc += seconds;
}

// Steady, and it goes on while the device sleeps, which std::chrono::steady_clock does not everywhere.
static double sinceBoot() {
  timespec time{};
#ifdef CLOCK_BOOTTIME
  if (clock_gettime(CLOCK_BOOTTIME, &time) != 0)
#endif
    clock_gettime(CLOCK_MONOTONIC, &time);
  return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

void Clock::readSystem(bool firstTime) {
  using namespace std::chrono;
  static const double begin = sinceBoot();
  const double passed = sinceBoot() - begin - real;
  advance(firstTime ? 0 : float(passed));
  utc = duration<double>(system_clock::now().time_since_epoch()).count();
  time_t seconds = time_t(utc);
  tm local{};
  localtime_r(&seconds, &local);
  zone = float(local.tm_gmtoff) / 3600;
}
