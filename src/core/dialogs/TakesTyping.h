#pragma once
#include "engine/scene/Component.h"

// On the field that is the point of its dialog: what is typed goes there at once, and again when a
// message over the dialog has been closed.
class TakesTyping : public Component {
  DESCRIBED(TakesTyping, Component)
 public:
  void start() override;

 private:
  void focusAgain();
};
