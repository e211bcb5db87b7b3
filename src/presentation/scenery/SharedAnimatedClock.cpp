/*
 * Fills two images in turn, one over the other, with two tweens that start each other at their
 * ends. make() builds both at rest and begins with pink.
 */
#include "presentation/scenery/SharedAnimatedClock.h"

#include "core/assets/FactoryHelpers.h"
#include "engine/names/Class.h"
#include "engine/ui/Image.h"

void SharedAnimatedClock::describe(Class<SharedAnimatedClock>& c) {
  c.field("_blue", &SharedAnimatedClock::_blue).field("_pink", &SharedAnimatedClock::_pink);
  c.global("Make", &SharedAnimatedClock::Make);
}

Ref<SharedAnimatedClock> SharedAnimatedClock::Make() {
  auto clock = FactoryHelpers::create<SharedAnimatedClock>("shared/sharedAnimatedClock");
  return clock ? clock->make() : nullptr;
}

SharedAnimatedClock* SharedAnimatedClock::make() {
  auto fill = [](Ref<Image> image) { return Tween::Fill(image, 1, 1).ease(Ease::Linear).pause(); };
  // The end of each tween restarts the other by its member, so both must be built before the first
  // sweep.
  _pinkAnim = fill(_pink).then(later(this, [this] { sweep(*_blue, *_pink, _blueAnim); }));
  _blueAnim = fill(_blue).then(later(this, [this] { sweep(*_pink, *_blue, _pinkAnim); }));
  sweep(*_pink, *_blue, _pinkAnim);
  return this;
}

void SharedAnimatedClock::start() {
  // A clock from Make() is running already and must not be built twice.
  if (!_pinkAnim) make();
}

void SharedAnimatedClock::sweep(Image& over, Image& under, Tween& animation) {
  // The last sibling is drawn on top, so the new colour covers the full one below.
  over.node().toLast();
  under.setFill(1);
  over.setFill(0);
  animation.restart();
}

void SharedAnimatedClock::destroyed() {
  Tween::Stop(_pink);
  Tween::Stop(_blue);
}
