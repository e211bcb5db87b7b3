/*
 * Plays the glint's move and then the sparkle's growing and shrinking as one sequence; either of
 * the two may be absent. At its end a looping one puts both back and waits for the next play, and
 * after that the callback runs. The glint's start is read in start, and each play aims at its
 * mirror image, so start has to come before the first play.
 */
#include "presentation/motion/GlintSparkleAnimation.h"

#include "base/Random.h"
#include "engine/names/Class.h"
#include "engine/tween/Ornament.h"

void GlintSparkleAnimation::describe(Class<GlintSparkleAnimation>& c) {
  using T = GlintSparkleAnimation;
  c.field("_randomizeDelay", &T::_randomizeDelay)
      .field("_delayRandomOffset", &T::_delayRandomOffset);
  c.field("_playAtStart", &T::_playAtStart)
      .field("_looping", &T::_looping)
      .field("_delay", &T::_delay);
  c.field("_glint", &T::_glint).field("_sparkle", &T::_sparkle);
  // The cast picks the overload without a callback, as the bare name would be ambiguous.
  c.operation("animate", static_cast<void (T::*)()>(&T::animate));
}

void GlintSparkleAnimation::start() {
  if (_playAtStart) playLater();
  if (!_glint) return;
  _glintPosX = _glint->position().x;
  _glintPosY = _glint->position().y;
}

void GlintSparkleAnimation::playLater() {
  after(delay(), [this] { animate(); });
}

float GlintSparkleAnimation::delay() const { return _randomizeDelay ? randomDelay() : _delay; }

// A delay of 1 with an offset of 0.25 gives 0.75 to 1.25 seconds.
float GlintSparkleAnimation::randomDelay() const {
  return float(Random::App().real(_delay - _delayRandomOffset, _delay + _delayRandomOffset));
}

// An empty callback leaves the earlier one in place.
void GlintSparkleAnimation::animate(std::function<void()> callback) {
  if (callback) _callback = std::move(callback);
  animate();
}

void GlintSparkleAnimation::animate() {
  Ornament sequence;
  if (_glint) sequence.append(Tween::LocalMove(_glint, {-_glintPosX, -_glintPosY}, 0.5f));
  if (_sparkle) {
    sequence.append(Tween::Scale(_sparkle, 1, 0.1f)).append(Tween::Scale(_sparkle, 2, 0.2f));
    sequence.append(Tween::Scale(_sparkle, 1, 0.2f)).append(Tween::Scale(_sparkle, 0, 0.1f));
    // Begins once the sparkle has reached scale 1: after 0.5 for the glint and 0.1 for the
    // growing, or after 0.1 alone. It lasts through the two middle steps of 0.2 each.
    sequence.insert(_glint ? 0.6f : 0.1f, Tween::Turn(_sparkle, {0, 0, 90}, 0.4f));
  }
  sequence.then(later(this, [this] {
    if (_looping) loop();
    if (_callback) _callback();
  }));
}

// Without this the next play would find the glint already at its end.
void GlintSparkleAnimation::loop() {
  if (_glint) _glint->setPosition({_glintPosX, _glintPosY});
  if (_sparkle) _sparkle->setAngles({});
  playLater();
}
