/*
 * Turns mouse, finger or pinch input into one current touch and then lets the state machine act on
 * it. The samplers call follow() while the pointer is down, and lift() or end() when it is gone,
 * which makes the touch the last one. The ray methods look up what lies under a touch in the scene
 * and find nothing where the interface covers it.
 */
#include "core/machines/BaseTouchManager.h"

#include <algorithm>

#include "base/Clock.h"
#include "core/canvas/CameraFinder.h"
#include "engine/names/Class.h"
#include "engine/system/Device.h"
#include "engine/system/Screen.h"
#include "engine/ui/Input.h"
#include "engine/ui/Interface.h"

static constexpr float reach = 1000;  // of a ray that sees only some layers

void BaseTouchManager::describe(Class<BaseTouchManager>& c) { c.stage(FrameStage::Touch); }

// --- Sampling ---

void BaseTouchManager::frame() {
  // Zoom counts for one frame only, so it starts from zero and a sampler sets it again.
  _zoomSpeed = 0;
  if (!Device::IsHandheld())
    sampleMouse();
  else if (pinches())
    samplePinch();
  else
    sampleFingers();
  MonoStateMachine::frame();
}

void BaseTouchManager::sampleFingers() {
  constexpr float slack = 10;  // pixels
  const auto& fingers = Input::Fingers();
  const auto followed = std::ranges::find(fingers, _finger, &Finger::id);
  if (followed == fingers.end()) {
    // A finger that is no longer listed ends the touch without a last movement.
    end();
  } else if (followed->phase == Finger::Ended) {
    if (followed->cancelled && _currentTouch) _currentTouch->cancel();
    return lift(followed->at);  // for a whole frame, so that what it held is let go
  } else if (_currentTouch) {
    follow(followed->at);
    // Past the slack, a touch that began on something is a drag until end(), and takesOver() then
    // refuses other fingers.
    if (_currentTouch->delta().length() > slack) _isDragging = _isOnSomething;
  }

  for (const Finger& finger : fingers) {
    if (!takesOver(finger)) continue;
    // The old touch must end first, or follow() would stretch it across to the new finger.
    end();
    _finger = finger.id;
    _isOnSomething = touchesSomething(finger);
    follow(finger.at);
  }
}

// One that has landed while another was busy gets its turn after that.
bool BaseTouchManager::takesOver(const Finger& finger) const {
  const bool lands = finger.phase == Finger::Began;
  if (finger.phase == Finger::Ended || _isDragging) return false;
  // With no touch, a finger is taken when it lands or is on something. Otherwise it must be
  // landing, and must be on something if the current touch is.
  if (!_currentTouch) return lands || touchesSomething(finger);
  return lands && (!_isOnSomething || touchesSomething(finger));
}

void BaseTouchManager::samplePinch() {
  const auto& fingers = Input::Fingers();
  if (fingers.empty()) return end();
  _finger = fingers[0].id;
  if (fingers[0].phase == Finger::Ended) return lift(fingers[0].at);
  if (fingers.size() != 2) {
    _zoomLocation = {};
    return follow(fingers[0].at);
  }
  const Finger &a = fingers[0], &b = fingers[1];
  // Taking off the last movement gives the distance before it: from 100 to 120 pixels makes 20,
  // and fingers that close in give a negative speed.
  _zoomSpeed = ::distance(a.at, b.at) - ::distance(a.at - a.moved, b.at - b.moved);
  // The middle is set once and kept for the whole pinch; a zero vector means that there is none
  // yet.
  if (_zoomLocation == Vector()) _zoomLocation = (a.at + b.at) / 2;
}

void BaseTouchManager::sampleMouse() {
  const auto& mouse = Input::Mouse();
  _zoomSpeed = mouse.wheel;
  // Without a held button lift() runs in each frame; when there is no touch it only resets the
  // state.
  if (mouse.held)
    follow(mouse.at);
  else
    lift(mouse.at);
}

void BaseTouchManager::follow(Vector touchPos) {
  if (_currentTouch)
    _currentTouch->UpdateTouch(Clock::App().frame, touchPos);
  else
    _currentTouch = std::make_shared<Touch>(touchPos);
}

// The last movement may come in the same frame as the lift. The state takes it like any other,
// before the touch is gone: what a quick finger lets go belongs to where it was lifted.
void BaseTouchManager::lift(Vector touchPos) {
  // A pinch doesn't update the touch, so the way to the lifted finger would count as one sudden
  // jump.
  const bool pinching = _zoomLocation != Vector();
  if (_currentTouch && !pinching && _currentTouch->position() != touchPos) {
    follow(touchPos);
    MonoStateMachine::frame();
  }
  end();
}

void BaseTouchManager::end() {
  _zoomLocation = {};
  _isDragging = false;
  // Idle frames leave _lastTouch as it is.
  if (_currentTouch) _lastTouch = std::exchange(_currentTouch, nullptr);
}

void BaseTouchManager::Touch::UpdateTouch(float increment, Vector touchPos) {
  _touchTime += increment;
  // Sums the path, not the straight line: 3 out and 3 back make 6.
  _distance += ::distance(_touchPosition, touchPos);
  _touchPositionPrev = std::exchange(_touchPosition, touchPos);
  // Not set back here when the touch returns to its origin.
  if (::distance(_touchOrigin, touchPos) > 0.1f) _touchType = TouchType::Drag;
}

Vector BaseTouchManager::Touch::updateDeltaInches() const {
  return updateDelta() / Screen::DotsPerInch;
}

// --- Rays ---

bool BaseTouchManager::IsPointerOverView() { return Interface::Covered(); }

Physics::Meeting BaseTouchManager::raycast(const Touch* touch, int layerMask) const {
  if (!touch) touch = _currentTouch.get();
  // Null means the current touch. The cover is tested for the followed finger, even when another
  // touch is given.
  if (!touch || Interface::Covered(_finger)) return {};
  return Physics::Hit(CameraFinder::Main()->ray(touch->position()),
                      layerMask == -1 ? Physics::Endless : reach, layerMask);
}

Physics::Meeting BaseTouchManager::raycast2D(const Touch* touch, int layerMask) const {
  if (!touch) touch = _currentTouch.get();
  if (!touch || Interface::Covered(_finger)) return {};
  Vector place = CameraFinder::Main()->screenToWorld(touch->position());
  // Starts 1000 units before the plane and runs along z, so the depth of what it meets hardly
  // matters.
  return Physics::Hit({{place.x, place.y, -reach}, {0, 0, 1}}, Physics::Endless, layerMask);
}

std::vector<Physics::Meeting> BaseTouchManager::raycastAll(const Touch* touch,
                                                           const Camera* cam) const {
  if (!touch) touch = _currentTouch.get();
  if (!touch || Interface::Covered(_finger)) return {};
  return Physics::Hits((cam ? *cam : *CameraFinder::Main()).ray(touch->position()));
}

std::vector<Physics::Meeting> BaseTouchManager::raycastAllZoomLocation() const {
  if (IsPointerOverView()) return {};
  // A handheld aims at the middle of the pinch, other devices at the mouse.
  return Physics::Hits(
      CameraFinder::Main()->ray(Device::IsHandheld() ? _zoomLocation : Input::Mouse().at));
}
