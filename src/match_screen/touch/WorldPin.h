#pragma once
#include "base/Vector.h"
#include "engine/scene/Component.h"

// Keeps an element of the interface over what lies at a point of the match's world, whatever the
// shape of the screen.
class WorldPin : public Component {
  DESCRIBED(WorldPin, Component)
 public:
  void start() override { frame(); }
  void frame() override;

 private:
  Vector _point;
  float _height = 1;  // in the world
};
