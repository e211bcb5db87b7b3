#pragma once
#include "engine/scene/Component.h"

// Not built yet.
class SharedFocusMyTiles : public Component {
 public:
  static Ref<SharedFocusMyTiles> Make() { return {}; }
};
