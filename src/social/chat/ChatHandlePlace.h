#pragma once
#include "engine/scene/Component.h"

// Marks the height at which a screen has room for the chat's handle. The handle lies above
// everything, so it shows only while such a place is on the screen with nothing over it.
class ChatHandlePlace : public Component {
  DESCRIBED(ChatHandlePlace, Component)
 public:
  void frame() override;
};
