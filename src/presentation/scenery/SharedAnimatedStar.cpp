/*
 * Flies a star along a curve with three tweens of equal length, then runs the callback and
 * destroys the node. Make() only fills in the fields, and start() reads them, so they must be set
 * before it runs.
 */
#include "presentation/scenery/SharedAnimatedStar.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"

void SharedAnimatedStar::describe(Class<SharedAnimatedStar>& c) {
  c.field("_startPosition", &SharedAnimatedStar::_startPosition)
      .field("_endPosition", &SharedAnimatedStar::_endPosition);
  c.field("_duration", &SharedAnimatedStar::_duration).global("Make", &SharedAnimatedStar::Make);
}

Ref<SharedAnimatedStar> SharedAnimatedStar::Make(Vector startPosition, Vector endPosition,
                                                 float duration, std::function<void()> callback) {
  auto star = FactoryHelpers::create<SharedAnimatedStar>("shared/sharedAnimatedStar");
  // Without a star the callback is not kept and will not run.
  if (!star) return star;
  TransformExtensions::SetCanvasLayer(star->node(), CanvasManager::Layer::TopMost);
  star->_startPosition = startPosition;
  star->_endPosition = endPosition;
  star->_duration = duration;
  star->_callback = std::move(callback);
  return star;
}

void SharedAnimatedStar::start() {
  node().setWorldPosition(_startPosition);
  // The different eases bend the path: halfway through the time, the star has gone a quarter of
  // the way in y but three quarters in x.
  Tween::MoveY(node(), _endPosition.y, _duration).ease(Ease::InQuad);
  Tween::Turn(node(), {0, 0, 720}, _duration, Spin::Full);
  Tween::MoveX(node(), _endPosition.x, _duration).ease(Ease::OutQuad).then(later(this, [this] {
    // The callback comes first, while the star still exists.
    if (_callback) _callback();
    destroy(node());
  }));
}
