/*
 * Keeps a button's on or off as the current state of its state machine, so there is no separate
 * flag to hold in step. The setters and the silent variant meet in toState, and the state that is
 * entered raises the event through tell unless the parameters ask for silence.
 */
#include "core/widgets/ToggleStateButton.h"

#include "engine/names/Class.h"

// Only the presence of this key counts, not the value under it.
static constexpr const char* silent = "silent";

class ToggleStateButton::ParentState : public MonoState {
 protected:
  void tell(bool on, const Map& parameters) {
    auto button = machine<ToggleStateButton>();
    if (!parameters.has(silent)) button->onToggleStateChanged(on, button.get());
  }
};
class ToggleStateButton::StateOn : public ParentState {
 public:
  void enter(const Map& parameters) override { tell(true, parameters); }
};
class ToggleStateButton::StateOff : public ParentState {
 public:
  void enter(const Map& parameters) override { tell(false, parameters); }
};

void ToggleStateButton::describe(Class<ToggleStateButton>& c) {
  c.property("toggleState", &ToggleStateButton::toggleState, &ToggleStateButton::setToggleState);
  c.operation("toggle", &ToggleStateButton::toggle)
      .operation("toggleStateOn", &ToggleStateButton::toggleStateOn);
  c.operation("toggleStateOff", &ToggleStateButton::toggleStateOff);
  c.event("onToggleStateChanged", &ToggleStateButton::onToggleStateChanged);
  c.states<StateOn, StateOff>();
}

bool ToggleStateButton::toggleState() const { return state<StateOn>(); }
// ToggleStateGroup sets its buttons this way, since their events would lead back into the group.
void ToggleStateButton::toggleStateSilent(bool on) { toState(on, {{silent, true}}); }

void ToggleStateButton::toState(bool on, const Map& parameters) {
  // The base is named because this class's own toState hides the template of the same name.
  if (on)
    MonoStateMachine::toState<StateOn>(parameters);
  else
    MonoStateMachine::toState<StateOff>(parameters);
}
