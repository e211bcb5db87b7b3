#pragma once
#include <string>

#include "engine/scene/Component.h"

// Tells the player what a spell waits for. Whoever made it destroys its node.
class SharedPickATile : public Component {
  DESCRIBED(SharedPickATile, Component)
 public:
  // In the player's language. Without a text it asks for a tile.
  static Ref<SharedPickATile> Make(const std::string& text = "");
};
