#pragma once
#include <vector>

#include "engine/scene/Component.h"

class Image;

// Glowing bursts that travel around the edge of a dialog's blocker until the dialog closes.
class BlockerBurstAnim : public Component {
  DESCRIBED(BlockerBurstAnim, Component)
 public:
  void animate(Ref<Node> burst);  // to the next corner, and on from there
  void animateOut();

  void start() override;

 private:
  std::vector<Ref<Node>> _bursts;  // elements whose anchors lie in one point
  std::vector<Ref<Image>> _burstImages;
  float _speed = 15;  // seconds for each side
  Subscription _blocker;
};
