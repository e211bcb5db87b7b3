/*
 * Moves a particle trail along with a target node, frame by frame. Once the target is gone,
 * emission stops and the node destroys itself after the last particle.
 */
#include "economy/leaderboard/SharedLeaderboardParticle.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/effects/Particles.h"
#include "engine/names/Class.h"

void SharedLeaderboardParticle::describe(Class<SharedLeaderboardParticle>& c) {
  using T = SharedLeaderboardParticle;
  c.field("renderer", &T::_renderer).field("ps", &T::_ps).operation("stopEmmiter", &T::stopEmmiter);
}

Ref<SharedLeaderboardParticle> SharedLeaderboardParticle::Make(Ref<Node> target) {
  auto trail =
      FactoryHelpers::create<SharedLeaderboardParticle>("shared/sharedLeaderboardParticle");
  TransformExtensions::SetCanvasLayer(trail->node(), CanvasManager::Layer::TopMost);
  trail->_target = std::move(target);
  return trail;
}

void SharedLeaderboardParticle::stopEmmiter() { _ps->stop(); }

void SharedLeaderboardParticle::frame() {
  // The target's world position is converted into this node's space before the offset of 30 is
  // applied.
  if (_target)
    return _renderer->setPosition(node().toLocal(_target->worldPosition()) + Vector{0, -30});
  stopEmmiter();
  // Stopping leaves existing particles alive, so destruction waits for their count to reach zero.
  if (_ps->alive() == 0) destroy(node());
}
