/*
 * Plays the pops as a chain, in which the end of each one schedules the next with one fewer left.
 */
#include "presentation/motion/PolishingPopObject.h"

#include "core/root/Game.h"
#include "engine/tween/Tween.h"

void PolishingPopObject::play() {
  if (_amount > 0) pop(_amount);
}

void PolishingPopObject::pop(int left) {
  if (_onStepBegin) _onStepBegin();
  // Without a target the chain ends here, and neither of the done callbacks runs.
  if (!_targetObj) return;
  // Holding the object itself keeps it alive until the chain has ended.
  auto done = [self = shared_from_this(), left] {
    if (self->_onStepDone) self->_onStepDone();
    if (left > 1)
      Game::DelayedCallback([self, left] { self->pop(left - 1); }, self->_delayBetweenSteps);
    else if (self->_onAllDone)
      self->_onAllDone();
  };
  Sequence()
      .append(Tween::Scale(_targetObj, 1.2f, _duration))
      .append(Tween::Scale(_targetObj, 0.98f, _duration))
      .then(done);
}
