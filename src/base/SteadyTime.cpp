#include "base/SteadyTime.h"

#include <ctime>

double steadyTime() {
  timespec time{};
  clock_gettime(CLOCK_BOOTTIME, &time);  // std::chrono::steady_clock stands still in sleep
  return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}
