#pragma once
#include "base/Value.h"
#include "engine/scene/Component.h"

// Asks whether to swap hands with the opponent, after two seconds to look at theirs.
// It goes with the answer.
class SharedBestOfBoth : public Component {
  DESCRIBED(SharedBestOfBoth, Component)
 public:
  static Ref<SharedBestOfBoth> Make(Action callbackSwitch, Action callbackLeave);
  void tapSwitch();
  void tapKeep();

 private:
  Action _callbackSwitch, _callbackLeave;
};
