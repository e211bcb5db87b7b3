#pragma once
#include <utility>
#include <vector>

#include "base/Vector.h"
#include "engine/scene/Component.h"

// Layers of scenery that move by different shares: the child "layer_250" by -0.25 of every pan.
class Parallaxer : public Component {
  DESCRIBED(Parallaxer, Component)
 public:
  void pan(Vector by);
  void setPan(Vector to);
  void start() override;

 private:
  std::vector<std::pair<Ref<Node>, float>> _layers;
};
