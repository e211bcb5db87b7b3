#pragma once
#include <vector>

#include "engine/scene/Node.h"

// For a moment it dims everything but the tiles in the player's hand, and lets those pulse.
class SharedFocusMyTiles : public Component {
  DESCRIBED(SharedFocusMyTiles, Component)
 public:
  static Ref<SharedFocusMyTiles> Make();
  void start() override;

 private:
  void toOverlay();
  void toStandard();

  std::vector<Ref<Node>> _targets;
};
