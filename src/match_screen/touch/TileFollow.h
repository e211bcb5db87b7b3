#pragma once
#include "base/Vector.h"
#include "engine/scene/Component.h"

// Leans a lifted tile towards where it comes from, as if something heavy hung below it on a rubber
// band.
class TileFollow : public Component {
  DESCRIBED(TileFollow, Component)
 public:
  void frame() override;

 private:
  Vector _follow, _vel;  // of that weight, in the world
  bool _lifted = false;
};
