#include "match_screen/touch/WorldPin.h"

#include "core/canvas/CameraFinder.h"
#include "core/helpers/SceneHelpers.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"

void WorldPin::describe(Class<WorldPin>& c) {
  c.field("_point", &WorldPin::_point).field("_height", &WorldPin::_height);
}

void WorldPin::frame() {
  auto onCanvas = [](Vector place) {
    return SceneHelpers::PositionCameraRelative(place, *CameraFinder::Main(), *CameraFinder::UI());
  };
  const Vector up = onCanvas(_point + Vector{0, _height}) - onCanvas(_point);
  node().setWorldPosition(onCanvas(_point));
  node().setSize({node().width(), up.y / node().parent()->worldScale().y});
}
