#pragma once
#include "engine/scene/Component.h"

// On a dialog's blocker, for the effects that belong to it.
class BlockerListeners : public Component {
  DESCRIBED(BlockerListeners, Component)
 public:
  Event<> onAnimateOut;  // the dialog has gone, the blocker fades
  void animateOut() { onAnimateOut(); }
};
