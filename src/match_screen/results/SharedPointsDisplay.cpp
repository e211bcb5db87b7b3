/*
 * Shows a number at a place in the world, lets it rise and removes it. Make hands everything to
 * make, which picks one of two texts by the sign and starts the tweens. The last one destroys the
 * node, so the caller has nothing to clean up.
 */
#include "match_screen/results/SharedPointsDisplay.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "presentation/counters/PolishingTextTween.h"

void SharedPointsDisplay::describe(Class<SharedPointsDisplay>& c) {
  using T = SharedPointsDisplay;
  c.field("_container", &T::_container).field("_positiveText", &T::_positiveText);
  c.field("_negativeText", &T::_negativeText);
}

Ref<SharedPointsDisplay> SharedPointsDisplay::Make(int points, Vector position, float duration,
                                                   CanvasManager::Layer layer) {
  auto view = FactoryHelpers::create<SharedPointsDisplay>("shared/sharedPointsDisplay");
  view->make(points, position, duration, layer);
  return view;
}

void SharedPointsDisplay::make(int points, Vector position, float duration,
                               CanvasManager::Layer layer) {
  TransformExtensions::SetCanvasLayer(node(), layer);
  node().setWorldPosition(position);
  // Zero counts as positive, so one of the two texts is always visible.
  _negativeText->node().show(points < 0);
  _positiveText->node().show(points >= 0);
  (points < 0 ? _negativeText : _positiveText)->setValue(points);
  // Grows the container from 0 to its own scale while it rises. The shrinking at the end works on
  // the outer node, so the two do not disturb each other.
  Tween::Scale(_container, 0, 0.2f).from();
  Sequence()
      .append(Tween::AnchoredY(_container, 128, duration).by())
      .append(Tween::Scale(node(), 0, 0.25f))
      .then(later(this, [this] { destroy(node()); }));
}
