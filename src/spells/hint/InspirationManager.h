#pragma once
#include "engine/scene/Component.h"

// The paid word hint. Not built yet.
class InspirationManager : public Component {
  DESCRIBED(InspirationManager, Component)
 public:
  void wasPaid() {}
};
