#include "core/machines/StateMachine.h"

#include "engine/scene/App.h"

void StateMachine::leave() {
  if (!_state) return;
  _state->exit();
  _state->endLife();
  nextFrame([left = _state] {});
}

std::shared_ptr<StateMachine::State> StateMachine::toState(std::shared_ptr<State> next) {
  auto old = _state;
  leave();
  _state = next;
  next->setMachine(this);
  next->enter();
  onStateChanged(_state.get(), old.get());
  return next;
}

void StateMachine::dispose() {
  leave();
  if (_state) _state->setMachine(nullptr);
  _state = nullptr;
}
