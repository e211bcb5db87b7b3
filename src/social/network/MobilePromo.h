#pragma once
#include "core/machines/MonoStateMachine.h"

class MLDisplay;

// In a browser: the bonus for playing on a phone too.
class MobilePromo : public MonoStateMachine {
  DESCRIBED(MobilePromo, MonoStateMachine)
 public:
  void tapPlayOnIOS() {}
  void tapPlayOnAndroid() {}
  void create() override;

 private:
  struct StateNone : MonoState {};
  struct StateNotClaimed : MonoState {};
  struct StateClaimed : MonoState {};

  Ref<MLDisplay> _prize;
};
