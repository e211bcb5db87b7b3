#include "server/transport/ServerTime.h"

#include "base/Clock.h"

constexpr int day = 86400;

void ServerTime::set(int64_t time) {
  _setTo = time;
  _setAt = Clock::App().utc;
}

int64_t ServerTime::Now() { return _setTo.get() + int64_t(Clock::App().utc - _setAt.get()); }
double ServerTime::NowAccurate() { return Clock::App().utc - _setAt.get() + double(_setTo.get()); }
int ServerTime::getDay() { return int(Now() / day); }
int ServerTime::TimeToEndOfDay() { return day - int(Now() % day); }
