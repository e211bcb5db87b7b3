/*
 * Waits for the earliest refill among the player's currencies and then asks the server for a sync.
 * Control goes round in a circle: tick sets the timer or calls sendSync, whose answer runs
 * afterSync, which calls tick again. `_syncing` lets one request run at a time, and `_lastSync`
 * spaces them.
 */
#include "main_screen/sync/CurrencySync.h"

#include <algorithm>

#include "core/root/Game.h"
#include "core/root/User.h"
#include "engine/names/Class.h"
#include "server/commands/ServerBase.h"
#include "server/transport/ServerTime.h"

constexpr int longestSleep = 60, shortestGap = 10;  // seconds

void CurrencySync::describe(Class<CurrencySync>&) {}

// Seconds; none for a currency that does not refill, or is full.
static std::optional<int> timeToRefill(const OstrandRow& currency) {
  const int frequency = currency.getInt("sync_frequency");
  if (frequency <= 0 || currency.getInt("amount") >= currency.getInt("sync_max")) return {};
  // Overdue counts as 0: with a last sync at 1000 and a frequency of 300, 20 seconds are left at
  // 1280 and 0 from 1300 on.
  return int(std::max<int64_t>(0, currency.getLong("sync_last") + frequency - ServerTime::Now()));
}

int CurrencySync::timeToNext() const {
  int next = -1;
  for (OstrandRow& currency : Game::Me->getRowSet("currencies"))
    if (auto due = timeToRefill(currency); due && (next < 0 || *due < next)) next = *due;
  return next;
}

int CurrencySync::timeToNext(int currencyId) const {
  auto currency = Game::Me->getRowSet("currencies").get(currencyId);
  return currency ? timeToRefill(*currency).value_or(0) : 0;
}

void CurrencySync::tick() {
  const int due = timeToNext();
  if (due == 0) return sendSync();
  _timer.cancel();
  // Even with nothing due the wait ends after 60 seconds, so that amounts that change meanwhile
  // are looked at again.
  _timer = after(float(due < 0 ? longestSleep : std::min(due, longestSleep)), [this] { tick(); });
}

void CurrencySync::sendSync() {
  if (std::exchange(_syncing, true)) return;
  auto send = [module = Ref(this)] {  // also when the screen has gone meanwhile
    if (module) module->_lastSync = ServerTime::Now();
    ServerBase::CurrencySync([module](const auto&) {
      if (module) module->afterSync();
    });
  };
  // After a sync at 100, one asked for at 109 waits 10 more seconds, and one at 110 goes out at
  // once.
  if (ServerTime::Now() - shortestGap < _lastSync)
    Game::DelayedCallback(send, shortestGap);
  else
    send();
}

void CurrencySync::afterSync() {
  _syncing = false;
  tick();
}
