#pragma once
#include <string_view>

#include "base/Vector.h"
#include "engine/scene/Node.h"

class Camera;

// Where something flies from or to: a node, a point of the world, or the name of a shown object. A
// name may be a JSON list of names, of which the first one found counts. What is not found lies at
// the first shown one of the default receivers. Names are looked up once, here; the place is read
// anew each time.
class ScreenPosition {
 public:
  // With two cameras the place is the one that `output` shows where `seenBy` shows the target.
  ScreenPosition(Vector point, Ref<Camera> seenBy = {}, Ref<Camera> output = {})
      : _raw(point), _currentCam(seenBy), _targetCam(output) {}
  template <class Target>
  requires std::is_convertible_v<Target, Ref<Node>> ScreenPosition(Target&& node,
                                                                   Ref<Camera> seenBy = {},
                                                                   Ref<Camera> output = {})
      : ScreenPosition(Vector(), seenBy, output) {
    setNode(node);
  }
  template <class Target>
  requires(std::is_convertible_v<Target, std::string_view> &&
           !std::is_convertible_v<Target, Ref<Node>>)
      ScreenPosition(Target&& name, Ref<Camera> seenBy = {}, Ref<Camera> output = {})
      : ScreenPosition(Vector(), seenBy, output) {
    setNode(Named(name));
  }

  Vector position() const;

 private:
  static Ref<Node> Named(std::string_view name);
  void setNode(Ref<Node> node) {
    _useDefault = !node;
    _transform = std::move(node);
  }

  Ref<Node> _transform;
  Vector _raw;
  bool _useDefault = false;
  Ref<Camera> _currentCam, _targetCam;
};
