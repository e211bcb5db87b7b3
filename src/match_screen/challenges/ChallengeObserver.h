#pragma once
#include "engine/scene/Component.h"

// On a context in which the player can be challenged.
class ChallengeObserver : public Component {
  DESCRIBED(ChallengeObserver, Component)
 public:
  void start() override;
};
