/*
 * Moves a node by the distance between successive hits under the finger, then lets it glide.
 * addPoint() records hit and time and derives the step, which panTo() applies at once.
 * applyMoment() turns the last step into a movement per stepSeconds and starts Glide(), which
 * books itself for the next frame.
 */
#include "core/canvas/PanObject.h"

#include <algorithm>
#include <cmath>

#include "base/Clock.h"
#include "core/canvas/CameraFinder.h"
#include "engine/scene/App.h"
#include "engine/ui/Collider.h"

// A glide keeps that share of its speed from step to step, and ends below so many units a step.
static constexpr float dragReach = 10000, momentKept = 0.9f, slow = 0.5f;
static constexpr double stepSeconds = 0.015;

PanObject::PanObject(int controlLayerMask, Ref<Node> panningTarget, Vector initialPosition)
    : _controlLayerMask(controlLayerMask),
      _panningTarget(std::move(panningTarget)),
      _lastTime(Clock::App().real),
      _secondLastTime(_lastTime) {
  addPoint(initialPosition);
}

void PanObject::addPoint(Vector point) {
  Vector under = Physics::Hit(CameraFinder::Main()->ray(point), dragReach, _controlLayerMask).point;
  // The constructor's point has none before it, so it only sets _last.
  if (std::exchange(_touched, true)) _step = under - _last;
  _last = under;
  _secondLastTime = std::exchange(_lastTime, Clock::App().real);
}

void PanObject::panTo(Vector position) {
  addPoint(position);
  _panningTarget->setPosition(_panningTarget->position() + _step);
}

void PanObject::applyMoment() {
  double seconds = _lastTime - _secondLastTime;
  if (_step == Vector() || seconds <= 0) return;
  // 30 units within 0.03 seconds become 30 * 0.015 / 0.03 = 15 a step.
  _moment = _step * float(stepSeconds / seconds);
  stepMoment();
}

void PanObject::stepMoment() { Glide(_panningTarget, _moment); }

void PanObject::Glide(Ref<Node> target, Vector moment) {
  if (!target) return;
  target->setPosition(target->position() + moment);
  moment *= momentKept;
  // The fastest axis decides: after a move of 0.55 the rest is 0.495, and the glide ends.
  if (std::max({std::abs(moment.x), std::abs(moment.y), std::abs(moment.z)}) > slow)
    nextFrame([=] { Glide(target, moment); });
}
