#pragma once
#include <memory>

#include "base/Event.h"

// A state machine for what is not a view. Its states derive from StateMachine::State.
class StateMachine : public Object {
 public:
  class State;
  template <class T>
  class StateOf;
  Event<State*, State*> onStateChanged;  // new, old

  ~StateMachine() override;  // ends the life of its state, without exit()

  // Leaves the current state and enters the given one, also when its enter() moves on at once.
  virtual std::shared_ptr<State> toState(std::shared_ptr<State> next);
  template <class T>
  std::shared_ptr<T> toState() {
    auto next = std::make_shared<T>();
    toState(next);
    return next;
  }
  // The current state when it is a T, else none.
  template <class T = State>
  T* state() const {
    return dynamic_cast<T*>(_state.get());
  }
  virtual void dispose();  // leaves the current state, raises nothing

 private:
  void leave();
  std::shared_ptr<State> _state;
};

// What later() and event subscriptions have as their owner ends when the state is left. The object
// itself stays until the next frame, so that code that runs in it stays safe.
class StateMachine::State : public Object, public std::enable_shared_from_this<State> {
 public:
  virtual void enter() {}
  virtual void exit() {}

  // Throws when the machine is no T; empty once it is gone or disposed of.
  template <class T>
  Ref<T> machine() const {
    return _machine ? Ref<T>(dynamic_cast<T&>(*_machine)) : Ref<T>();
  }
  template <class T>
  std::shared_ptr<T> toState() {
    return _machine->toState<T>();
  }
  void setMachine(StateMachine* machine) { _machine = machine; }

 private:
  friend StateMachine;
  Ref<StateMachine> _machine;
};

// A state of a machine of class T.
template <class T>
class StateMachine::StateOf : public State {
 protected:
  Ref<T> m() const { return machine<T>(); }
};
