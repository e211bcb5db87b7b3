#pragma once
#include <ctime>

#include "base/Clock.h"
#include "engine/scene/App.h"

inline void frame() {
  Clock::App().advance(1.0f / 60);
  App::Frame();
}

inline double workedMilliseconds() {  // by this thread
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}
