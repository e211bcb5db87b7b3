#include "match_screen/touch/WorldPin.h"

#include "core/canvas/CameraFinder.h"
#include "core/helpers/SceneHelpers.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"

void WorldPin::describe(Class<WorldPin>& c) { c.field("_point", &WorldPin::_point); }

void WorldPin::frame() {
  node().setWorldPosition(SceneHelpers::PositionCameraRelative(_point, *CameraFinder::Main(), *CameraFinder::UI()));
}
