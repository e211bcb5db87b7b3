#pragma once
#include <string>
#include <vector>

#include "base/Vector.h"
#include "engine/scene/Component.h"

// Trails that follow a moving node and go back to the pool once it has rested.
class MotionEmitters : public Component {
  DESCRIBED(MotionEmitters, Component)
 public:
  void addEmitter(const std::string& path);

  void create() override;
  void frame() override;

 private:
  Ref<Node> _effectContainer;
  Vector _pos;  // in the last frame
  std::vector<Ref<Node>> _emitters;
  float _alive = 0.25f;  // seconds of rest that are left
  bool _active = true;
};
