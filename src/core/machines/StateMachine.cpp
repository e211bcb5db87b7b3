#include "core/machines/StateMachine.h"

#include "engine/scene/App.h"

// A state may drop its machine, and is then still running.
StateMachine::~StateMachine() {
  if (!_state) return;
  _state->endLife();
  nextFrame([left = _state] {});
}

void StateMachine::leave() {
  auto left = _state;
  if (!left) return;
  left->exit();
  left->endLife();
  nextFrame([left] {});
}

std::shared_ptr<StateMachine::State> StateMachine::toState(std::shared_ptr<State> next) {
  auto old = _state;
  const Ref<StateMachine> self(this);
  leave();
  if (!self) return next;
  _state = next;
  next->beginLife();  // it may have been left before
  next->setMachine(this);
  next->enter();
  if (self) onStateChanged(_state.get(), old.get());
  return next;
}

void StateMachine::dispose() {
  const Ref<StateMachine> self(this);
  leave();
  if (!self) return;
  if (_state) _state->setMachine(nullptr);
  _state = nullptr;
}
