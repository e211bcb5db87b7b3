#pragma once
#include "engine/scene/Component.h"

// Shows the kit inside the game.
class SharedStyleGuide : public Component {
  DESCRIBED(SharedStyleGuide, Component)
 public:
  static Ref<SharedStyleGuide> Make();
  void start() override;
};
