#pragma once
#include "engine/scene/Node.h"

class Particles;

// A trail of sparks that follows something until that is gone, and then dies away.
class SharedLeaderboardParticle : public Component {
  DESCRIBED(SharedLeaderboardParticle, Component)
 public:
  static Ref<SharedLeaderboardParticle> Make(Ref<Node> target);
  void stopEmmiter();
  void frame() override;

 private:
  Ref<Node> _renderer, _target;
  Ref<Particles> _ps;
};
