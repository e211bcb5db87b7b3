#pragma once
#include "engine/scene/Node.h"

namespace Tarnwell::Utils {

// Moves a node, as a rule the main camera, so that the world seems to hang on the finger.
class PanCamera {
 public:
  // The place under the finger: at any depth, or where a ray hits.
  enum class DimensionMode { TwoD, ThreeD };

  PanCamera(int controlLayerMask, Vector initialPosition,
            DimensionMode dimensionMode = DimensionMode::ThreeD, Vector axisMultipler = {1, 1, 1},
            Ref<Node> translationTarget = {});

  void addPosition(Vector v);      // without moving
  void panTo(Vector newPosition);  // screen points
  Vector inertia() const { return _delta; }

 private:
  Vector under(Vector screenPoint) const;

  int _controlLayerMask;
  Vector _p1, _p2;  // the latest screen point and the one before
  DimensionMode _dMode;
  Vector _delta;
  Ref<Node> _target;
  Vector _muliplier;
};

}  // namespace Tarnwell::Utils

using Tarnwell::Utils::PanCamera;
