/*
 * Moves the target by the world distance between the last two screen points. panTo() takes in the
 * new point, finds what lies under both, scales each axis by its multiplier and keeps the result
 * for inertia().
 */
#include "core/canvas/PanCamera.h"

#include "core/canvas/CameraFinder.h"
#include "engine/ui/Collider.h"

static constexpr float reach = 10000;

PanCamera::PanCamera(int controlLayerMask, Vector initialPosition, DimensionMode dimensionMode,
                     Vector axisMultipler, Ref<Node> translationTarget)
    : _controlLayerMask(controlLayerMask),
      _p1(initialPosition),
      _p2(initialPosition),
      _dMode(dimensionMode),
      _target(translationTarget ? translationTarget : Ref<Node>(CameraFinder::Main()->node())),
      _muliplier(axisMultipler) {}

void PanCamera::addPosition(Vector v) { _p2 = std::exchange(_p1, v); }

Vector PanCamera::under(Vector screenPoint) const {
  Camera& camera = *CameraFinder::Main();
  if (_dMode == DimensionMode::ThreeD)
    return Physics::Hit(camera.ray(screenPoint), reach, _controlLayerMask).point;
  Vector place = camera.screenToWorld(screenPoint);
  return Physics::Hit({{place.x, place.y, -reach}, {0, 0, 1}}, Physics::Endless, _controlLayerMask)
      .point;
}

void PanCamera::panTo(Vector newPosition) {
  addPosition(newPosition);
  // Old less new, so a camera moves against the finger and the world follows it. Both points are
  // cast again because the last move may have shifted the camera.
  Vector by = under(_p2) - under(_p1);
  _delta = {by.x * _muliplier.x, by.y * _muliplier.y, by.z * _muliplier.z};
  _target->move(_delta);
}
