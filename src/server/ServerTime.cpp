/*
 * Keeps server time by adding what the local clock has advanced since set: 1000 set at clock 50
 * reads 1007 at 57.5.
 */
#include "server/ServerTime.h"

#include "engine/scene/Clock.h"

constexpr int day = 86400;

void ServerTime::set(int64_t time) {
  _setTo = time;
  _setAt = Clock::App().utc;
}

int ServerTime::get() { return int(_setTo.get() + int64_t(Clock::App().utc - _setAt.get())); }
double ServerTime::getAccurate() { return Clock::App().utc - _setAt.get() + double(_setTo.get()); }
int ServerTime::getDay() { return get() / day; }
// Exactly at midnight this is 86400, not 0.
int ServerTime::TimeToEndOfDay() { return day - get() % day; }
