#pragma once
#include "engine/scene/Component.h"

// Tells the server, at most once an hour, when the player is running out of things to do.
class ContentAlarms : public Component {
  DESCRIBED(ContentAlarms, Component)
 public:
  void start() override;
};
