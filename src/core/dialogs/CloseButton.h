#pragma once
#include "engine/scene/Component.h"

// On a button inside a dialog.
class CloseButton : public Component {
  DESCRIBED(CloseButton, Component)
 public:
  void tapClose();  // leaves the dialog around it, if any
};
