#pragma once
#include <string>

#include "engine/scene/Component.h"

// Tells the player what a spell waits for. Whoever made it destroys its node.
class SharedPickATile : public Component {
  DESCRIBED(SharedPickATile, Component)
 public:
  static Ref<SharedPickATile> Make(const std::string& text = "");  // without a text it asks for a tile
};
