#pragma once
#include <memory>

#include "base/Global.h"
#include "engine/scene/Component.h"

// Reports the milestones of a player's life in the game, one after the other, as they are reached.
// The first module starts that for the whole run.
class PlayerMilestonesSync : public Component {
  DESCRIBED(PlayerMilestonesSync, Component)
 public:
  void start() override;

 private:
  class Tracker;
  static inline Global<std::shared_ptr<Tracker>> _Active;
};
