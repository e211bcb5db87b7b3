#include "server/transport/ServerTime.h"

#include "base/Clock.h"

constexpr int day = 86400;

void ServerTime::set(int64_t time) {
  _setTo = time;
  _setAt = Clock::App().real;
}

// A player may set his clock, and the network corrects it: that must not shorten a turn.
double ServerTime::sinceSet() {
  const Clock& clock = Clock::App();
  return _setTo ? clock.real - _setAt : clock.utc;
}

int64_t ServerTime::Now() { return _setTo + int64_t(sinceSet()); }
double ServerTime::NowAccurate() { return sinceSet() + double(_setTo.get()); }
int ServerTime::getDay() { return int(Now() / day); }
int ServerTime::TimeToEndOfDay() { return day - int(Now() % day); }
