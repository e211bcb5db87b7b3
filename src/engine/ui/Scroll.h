#pragma once
#include "engine/ui/Control.h"

// Moves its content inside the content's parent: with the finger, gliding on after a flick, springing back into its bounds
// after a release. Where code puts it, it stays.
class Scroll : public Component {
  DESCRIBED(Scroll, Component)
 public:
  Ref<Node> content;
  bool horizontal = false, vertical = true;
  float sensitivity = 60;  // reference units per wheel step

  Event<> moved;

  Vector normalised() const;  // 0: left, bottom
  void setNormalised(Vector place);
  void stop();  // glides no further

  bool touch(const TouchEvent& event) override;
  void frame() override;
  void hidden() override;

 private:
  Vector excess() const;  // how far it lies out of its bounds
  void moveBy(Vector by);

  Vector _speed;  // reference units per second
  Vector _grip;   // where the finger holds it, in the viewport
  Vector _springFrom;
  float _spring = -1;  // seconds since it began to spring back
  bool _held = false, _glides = false;
};
