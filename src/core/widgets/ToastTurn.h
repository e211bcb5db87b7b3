#pragma once
#include "base/Value.h"
#include "engine/scene/Component.h"

// All toasts come to one place, so each waits until those before it have gone.
class ToastTurn : public Component {
  DESCRIBED(ToastTurn, Component)
 public:
  void await(Action slide);
  void frame() override;

 private:
  Action _slide;  // none once it has begun
  bool _mightNot = false;  // in the last frame
};

// On what must be seen whole: toasts wait until it has gone.
class NoToasts : public Component {
  DESCRIBED(NoToasts, Component)
};
