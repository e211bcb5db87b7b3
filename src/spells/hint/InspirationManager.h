#pragma once
#include "engine/scene/Component.h"

// The paid word hint. Not built yet.
class InspirationManager : public Component {
  DESCRIBED(InspirationManager, Component)
 public:
  Event<> onInspiredUsed;
  Event<> onBecamePaid, onBecameUnpaid;
  bool isPaid() const { return false; }
  void wasPaid() {}
};
