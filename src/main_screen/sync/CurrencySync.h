#pragma once
#include <cstdint>

#include "engine/scene/Component.h"

// Has the server top up the currencies that refill over time, whenever a refill is due.
class CurrencySync : public Component {
  DESCRIBED(CurrencySync, Component)
 public:
  // Of any currency: 0 when a refill is due, -1 when none is to come.
  int timeToNext() const;
  int timeToNext(int currencyId) const;  // 0 also when none is to come

  void start() override { tick(); }

 private:
  void tick();
  void sendSync();
  void afterSync();

  Timer _timer;
  bool _syncing = false;
  int64_t _lastSync = 0;
};
