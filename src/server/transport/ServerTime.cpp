#include "server/transport/ServerTime.h"

#include "base/Clock.h"

constexpr int day = 86400;

void ServerTime::set(int64_t time, double took) {
  // One that was long on its way, or waited for the phone to wake up, only tells that it is no
  // earlier. Else turns would last longer here than for the opponent.
  constexpr double longestTrusted = 2;
  if (_setTo && took > longestTrusted && time < Now()) return;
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
