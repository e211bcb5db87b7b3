#pragma once
#include "engine/scene/Node.h"
#include "engine/tween/Tween.h"

// Shakes an icon on which something has landed. However fast the landings follow, it ends where it
// stood.
class Jolt : public Component {
  DESCRIBED(Jolt, Component)
 public:
  static void Give(Node& icon, float seconds);

 private:
  Tween _place, _angles;
};
