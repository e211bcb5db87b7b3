#pragma once
#include <memory>
#include <string>
#include <vector>

#include "base/Ref.h"
#include "engine/scene/Component.h"

struct Sprite;

// Placement, alpha and sprite of a node by time. Each key is [seconds, number ...]; between two
// keys the values lie in between. What has no keys stays as it is.
class AnimationClip : public Object {
  DESCRIBED(AnimationClip, Object)
 public:
  using Keys = std::vector<std::vector<float>>;

  std::string name;
  float length = 1;
  bool loops = false;
  Keys position, angles, scale;  // [seconds, x, y, z]
  Keys alpha;                    // [seconds, alpha], of the node's group or picture
  Keys sprite;                   // [seconds, place in `sprites`]
  std::vector<std::shared_ptr<Sprite>> sprites;

  void show(Node& node, float seconds) const;
};
