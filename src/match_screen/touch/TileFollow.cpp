/*
 * Lets an imagined weight trail below the lifted tile and turns the tile towards it in every
 * frame. Lifting or laying down resets weight, speed and rotation, so a resting tile lies
 * straight.
 */
#include "match_screen/touch/TileFollow.h"

#include "base/Clock.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"

void TileFollow::describe(Class<TileFollow>&) {}

void TileFollow::frame() {
  constexpr float liftedFrom = -0.7f, depth = 2;
  constexpr float band = 1.7f;  // its full length; a flat tile that leans further cannot be read
  const Vector place = node().worldPosition(), below{place.x, place.y, depth};
  const bool wasLifted = std::exchange(_lifted, place.z <= liftedFrom);
  if (_lifted != wasLifted) {
    _follow = below;
    _vel = {};
    node().setRotation({});
  }
  if (!_lifted) return;

  _vel = _vel * 0.7f + (below - _follow) * Clock::App().frame;
  _follow += _vel;
  // A weight 3 away is pulled back to 1.7 in the same direction.
  if (distance(_follow, below) > band) _follow = below + (_follow - below).normalised() * band;
  const Vector lean = Rotation::Look(_follow - place).angles();
  node().setAngles({lean.x, lean.y, 0});
}
