#pragma once
#include <memory>
#include <vector>

#include "core/machines/MonoStateMachine.h"
#include "engine/ui/Collider.h"

struct Finger;

// The base of what takes touches outside the controls: follows one finger (or the mouse) and a
// pinch of two. Samples before the current state's frame step. Screen points throughout, in pixels.
class BaseTouchManager : public MonoStateMachine {
  DESCRIBED(BaseTouchManager, MonoStateMachine)
 public:
  enum class TouchType { Tap, Drag };  // a drag from the first movement on, for good
  class Touch;

  const std::shared_ptr<Touch>& currentTouch() const { return _currentTouch; }  // or none
  // The last one that ended, or none.
  const std::shared_ptr<Touch>& lastTouch() const { return _lastTouch; }
  // Of this frame: how far two fingers moved apart, or the wheel.
  float zoomSpeed() const { return _zoomSpeed; }
  Vector zoomLocation() const { return _zoomLocation; }  // where the pinch began, else (0, 0, 0)

  static bool IsPointerOverView();  // the mouse or any finger is over the interface
  static bool IsPointerOverGameObject() { return IsPointerOverView(); }

  // What the main camera shows under the touch (none: the current one); nothing while its finger is
  // over the interface.
  Physics::Meeting raycast(const Touch* touch = nullptr, int layerMask = -1) const;
  // Whatever its depth.
  Physics::Meeting raycast2D(const Touch* touch = nullptr, int layerMask = -1) const;
  std::vector<Physics::Meeting> raycastAll(const Touch* touch = nullptr,
                                           const Camera* cam = nullptr) const;
  std::vector<Physics::Meeting> raycastAllZoomLocation() const;

  void frame() override;

 protected:
  // Whether two fingers mean something together. Else a thumb or the palm may rest on the glass:
  // the finger counts that has last landed on something to touch, and none takes it out of a drag.
  virtual bool pinches() const { return false; }
  virtual bool touchesSomething(const Finger&) const { return true; }

 private:
  void samplePinch();
  void sampleFingers();
  bool takesOver(const Finger& finger) const;
  void sampleMouse();
  void follow(Vector touchPos);
  void lift(Vector touchPos);
  void end();

  std::shared_ptr<Touch> _currentTouch, _lastTouch;
  int _finger = 0;              // whose touch that is; the mouse is finger 0
  bool _isOnSomething = false;  // where that touch began
  bool _isDragging = false;     // that
  float _zoomSpeed = 0;
  Vector _zoomLocation;
};

class BaseTouchManager::Touch {
 public:
  explicit Touch(Vector touchPos)
      : _touchOrigin(touchPos), _touchPosition(touchPos), _touchPositionPrev(touchPos) {}
  void UpdateTouch(float increment, Vector touchPos);  // once per frame

  Vector origin() const { return _touchOrigin; }
  Vector position() const { return _touchPosition; }
  Vector previousPosition() const { return _touchPositionPrev; }
  Vector delta() const { return _touchPosition - _touchOrigin; }
  Vector updateDelta() const { return _touchPosition - _touchPositionPrev; }
  Vector updateDeltaInches() const;
  float distance() const { return _distance; }  // along its path
  float duration() const { return _touchTime; }
  float movementSpeed() const { return _touchTime > 0 ? _distance / _touchTime : 0; }
  TouchType type() const { return _touchType; }
  bool cancelled() const { return _cancelled; }  // the system took the finger: nobody lifted it
  void cancel() { _cancelled = true; }

 private:
  Vector _touchOrigin, _touchPosition, _touchPositionPrev;
  float _touchTime = 0, _distance = 0;
  TouchType _touchType = TouchType::Tap;
  bool _cancelled = false;
};
