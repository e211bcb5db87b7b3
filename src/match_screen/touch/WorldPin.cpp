/*
 * Projects _point and the point _height above it onto the canvas in every frame, and takes the
 * element's place and height from them.
 */
#include "match_screen/touch/WorldPin.h"

#include "core/helpers/SceneHelpers.h"
#include "engine/names/Class.h"
#include "engine/scene/Node.h"

void WorldPin::describe(Class<WorldPin>& c) {
  c.field("_point", &WorldPin::_point).field("_height", &WorldPin::_height);
}

void WorldPin::frame() {
  const Vector place = SceneHelpers::OnCanvas(_point);
  const Vector up = SceneHelpers::OnCanvas(_point + Vector{0, _height}) - place;
  node().setWorldPosition(place);
  // Divided by the parent's scale because the size is local.
  node().setSize({node().width(), up.y / node().parent()->worldScale().y});
}
