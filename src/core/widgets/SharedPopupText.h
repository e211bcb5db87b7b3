#pragma once
#include "core/machines/MonoStateMachine.h"

// A few words that pop up over the screen and go by themselves.
class SharedPopupText : public MonoStateMachine {
  DESCRIBED(SharedPopupText, MonoStateMachine)
 public:
  class StatePositive;
  class StateNegative;

  static Ref<SharedPopupText> Make(const std::string& text, bool negative = false);
  void make(const std::string& text, bool negative);
  void start() override;
};
