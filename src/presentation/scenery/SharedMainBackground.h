#pragma once
#include "core/machines/MonoStateMachine.h"

class Image;

// The backdrop of the main screen, with three looks.
class SharedMainBackground : public MonoStateMachine {
  DESCRIBED(SharedMainBackground, MonoStateMachine)
 public:
  class ParentState;
  class StateRegular;
  class StateDark;
  class StateHidden;

  static Ref<SharedMainBackground> Make();
  void toRegular();
  void toDark();
  void toHidden();

  void start() override;

 private:
  float _darkAlpha = 0;  // of the dimmer in the dark look
  Ref<Image> _dimmer, _art;
};
