#pragma once
#include "engine/scene/Component.h"

// What a finger can work. One that is not interactable still takes the touch
// and does nothing with it.
class Control : public Component {
  DESCRIBED(Control, Component)
 public:
  bool interactable() const { return _interactable; }
  void setInteractable(bool interactable);
  bool usable() const;  // by itself and by all groups above

 private:
  virtual void showState() {}
  bool _interactable = true;
};
