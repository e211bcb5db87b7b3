#pragma once
#include "core/machines/MonoStateMachine.h"

// A button with two states, each with a child of that name that shows it.
class ToggleStateButton : public MonoStateMachine {
  DESCRIBED(ToggleStateButton, MonoStateMachine)
 public:
  class ParentState;
  class StateOn;
  class StateOff;

  Event<bool, ToggleStateButton*> onToggleStateChanged;  // also when it was in that state before

  bool toggleState() const;  // false before any state was entered
  void setToggleState(bool on) { toState(on, {}); }
  void toggleStateOn() { setToggleState(true); }
  void toggleStateOff() { setToggleState(false); }
  void toggle() { setToggleState(!toggleState()); }
  void toggleStateSilent(bool on);  // raises no event

 private:
  void toState(bool on, const Map& parameters);
};
