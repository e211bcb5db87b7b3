#pragma once
#include "engine/scene/Node.h"

class Particles;
class SharedTile;

// A star that flies from a played tile into the points on the scoreboard.
class SharedTileToScore : public Component {
  DESCRIBED(SharedTileToScore, Component)
 public:
  enum class ScoreSide { Left, Right };  // the player on this device, the opponent

  static Ref<SharedTileToScore> Make(const SharedTile& tile, ScoreSide side);

 private:
  void make(const SharedTile& tile, ScoreSide side);

  Ref<Particles> _particleEmitter;
  Ref<Node> _star, _container;
};
