#pragma once
#include "engine/scene/Component.h"

// Carries the delayed callbacks of Game through every reload of the scene.
class DelayHost : public Component {
  DESCRIBED(DelayHost, Component)
};
