/*
 * Sends one star from a tile to the points of one side, sets off a burst there and spins the
 * points. make looks both targets up by name, and the banner removes itself: at once if either is
 * absent, else when the star has shrunk.
 */
#include "match_screen/banners/SharedTileToScore.h"

#include "core/helpers/SceneHelpers.h"
#include "core/helpers/TweenHelpers.h"
#include "engine/effects/Particles.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "match_screen/banners/Banner.h"
#include "match_screen/board/SharedTile.h"
#include "presentation/flights/ABAnimation.h"

void SharedTileToScore::describe(Class<SharedTileToScore>& c) {
  c.field("_particleEmitter", &SharedTileToScore::_particleEmitter)
      .field("_star", &SharedTileToScore::_star);
  c.field("_container", &SharedTileToScore::_container);
}

Ref<SharedTileToScore> SharedTileToScore::Make(const SharedTile& tile, ScoreSide side) {
  auto star = Banner::Make<SharedTileToScore>("shared/sharedTileToScore");
  star->make(tile, side);
  return star;
}

void SharedTileToScore::make(const SharedTile& tile, ScoreSide side) {
  const std::string whose = side == ScoreSide::Left ? "left" : "right";
  // The left side, for one, looks for leftPointsRec and leftScoreBurst; renaming those nodes would
  // stop its stars.
  Ref<Node> points = Scene::Find(whose + "PointsRec"), burst = Scene::Find(whose + "ScoreBurst");
  if (!points || !burst) return destroy(node());  // a script has hidden the scoreboard
  _container->setWorldPosition(SceneHelpers::OnCanvas(tile.node().worldPosition()));
  _star->setScale(0);
  _particleEmitter->play();

  auto sparkle =
      later(burst.get(), [burst] { TweenHelpers::EmitFor(burst->below<Particles>(), 0.75f); });
  Sequence flight;
  flight.append(Tween::Scale(_star, 0.75f, 0.25f).ease(Ease::OutBack)).wait(0.2f);
  TweenHelpers::AppendSound(flight, "sfxRuneAllocation");
  // The star's own node goes before the last step, so that step touches only the scoreboard: a
  // full turn added to the parent of the points.
  ABAnimation::Anim_ArcUp(flight, _container, points, 0.3f)
      .call(sparkle)
      .append(Tween::Scale(_star, 0, 0.1f).ease(Ease::Linear))
      .call(later(this, [this] { destroy(node()); }))
      .append(Tween::Turn(points->parent(), {0, 0, 360}, 1, Spin::Add));
}
