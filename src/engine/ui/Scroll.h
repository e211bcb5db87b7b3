#pragma once
#include <cmath>
#include <optional>

#include "base/Vector.h"
#include "engine/scene/Component.h"

// Moves its content inside the content's parent: with the finger, gliding on after a flick,
// springing back into its bounds after a release. Where code puts it, it stays.
class Scroll : public Component {
  DESCRIBED(Scroll, Component)
 public:
  Ref<Node> content;
  bool horizontal = false, vertical = true;
  float sensitivity = 60;  // reference units per wheel step

  Vector normalised() const;  // 0: left, bottom
  void setNormalised(Vector place);
  void stop();          // glides no further
  bool glides() const;  // so fast that a finger there means to hold it

  // How much of the content lies outside the viewport.
  struct Beyond {
    float above = 0, below = 0, left = 0, right = 0;
  };
  Beyond beyond() const;

  bool touch(const TouchEvent& event) override;
  void frame() override;
  void hidden() override;

 private:
  Vector excess() const;  // by how much the content has left its bounds
  void springBack();
  void moveBy(Vector by);
  Vector allowed(Vector by) const;
  Vector inViewport(Vector screenPoint) const;

  Vector _speed;               // reference units per second
  Vector _finger;              // where it was, in the viewport
  Vector _wanted;              // how far the finger has pulled since the last frame
  std::optional<int> _holder;  // the finger that drags it: the last one to begin
  float _spring = -1;          // seconds since it began to spring back; below 0: it does not
  Vector _sprungFrom;
  float _extent = -INFINITY;  // how much larger than its window the content was in the last frame
};
