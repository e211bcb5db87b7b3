#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <typeindex>
#include <vector>

#include "base/Value.h"
#include "core/machines/Hook.h"
#include "data/Forward.h"
#include "engine/scene/Node.h"

class TieInDispatcher;

// The component that almost every view and manager derives from. Its states are classes nested in
// its own, which its describe() lists with c.states<...>(). Each transition makes a fresh state
// object, shows the child named like the state's class, hides the others and enters the state. The
// first state is entered by the view itself.
class MonoStateMachine : public Component {
  DESCRIBED(MonoStateMachine, Component)
 public:
  class MonoState;

  // A state class as a value.
  struct StateClass {
    std::string name;
    std::function<std::shared_ptr<MonoState>()> make;

    template <class T>
    static const StateClass& Of() {
      static const StateClass& known =
          *new StateClass{nameOf(Registry::compilerName<T>()), std::make_shared<T>};
      return known;
    }
  };
  using StateMap = std::map<std::type_index, StateClass>;

  Event<MonoState*, MonoState*> onStateChanged;  // new, old; after the new state was entered

  // The entered state. None when a hook has to let the change through first, or when enter() moved
  // on at once.
  template <class T>
  Ref<T> toState(const Map& parameters = {}) {
    return dynamic_cast<T*>(toState(StateClass::Of<T>(), parameters));
  }
  virtual MonoState* toState(const StateClass& next, const Map& parameters = {});
  // Of the states that this very class lists, not those of its bases. An unknown name throws and
  // changes nothing.
  MonoState* toStateByName(const std::string& className, const Map& parameters = {});
  // The state named like the state object at that place; none past the end.
  MonoState* toStateByIndex(int index, const Map& parameters = {});

  // The current state when it is a T, else none.
  template <class T = MonoState>
  T* state() const {
    return dynamic_cast<T*>(_state.get());
  }
  Node* currentStateObject() const { return _currentStateObject.get(); }
  Node* stateGameObject() const { return currentStateObject(); }
  // Shows that state object and hides the others, nothing more.
  void toStateEditor(const std::string& className);

  Hook& hookBeforeStateChange();  // its callbacks may hold or veto every change of state
  // Follows another machine: into the state that the map gives for the other's, else into the
  // default one, if any.
  void bindToStateMachine(MonoStateMachine& other, std::optional<StateClass> defaultState,
                          StateMap states);

  Held<TieInDataSource> lastDataSource() const;  // of the dispatcher on this node, if any

  // Whoever overrides these calls them too; only dialogs leave their state objects as the template
  // has them.
  void create() override;  // hides the state objects
  void frame() override;
  void destroyed() override;
  // For whoever steps a machine at a rate of their own; the engine does not.
  virtual void fixedStep();

 private:
  static std::string nameOf(std::string_view compilerName);
  MonoState* change(const StateClass& next, const Map& parameters);
  void showStateObject(const std::string& className);
  void follow(MonoState* followed);

  std::vector<Ref<Node>> _stateObjects;
  std::shared_ptr<MonoState> _state;
  Ref<Node> _currentStateObject;
  std::optional<Hook> _beforeStateChange;
  Subscription _binding;
  std::optional<StateClass> _bindingDefaultState;
  StateMap _bindingMap;
};

// later(this, ...) and event subscriptions of a state end when it is left; always(this, ...) runs
// even then. The object itself stays until the next frame, so that code that runs in it stays safe.
class MonoStateMachine::MonoState : public Object, public std::enable_shared_from_this<MonoState> {
 public:
  virtual void enter(const Map& /*parameters*/) {}
  virtual void frame() {}
  virtual void fixedStep() {}
  virtual void exit() {}

  // For the machine: ends what the state listens to and waits for, then calls its exit().
  void leave();
  bool exited() const { return _exited; }
  Timer after(float seconds, std::function<void()> run);  // ends when the state is left
  // Throws when the machine is no T; empty once it is gone.
  template <class T>
  Ref<T> machine() const {
    return _machine ? Ref<T>(dynamic_cast<T&>(*_machine)) : Ref<T>();
  }
  template <class T>
  Ref<T> toState(const Map& parameters = {}) {
    return _machine->toState<T>(parameters);
  }
  Node& node() const { return _machine->node(); }  // the machine's
  template <class T>
  T* GetComponent() const {
    return node().get<T>();
  }
  Node* currentStateObject() const { return _machine->currentStateObject(); }
  Node* stateGameObject() const { return currentStateObject(); }
  TieInDispatcher* dispatcher() const;       // of the machine's node
  TieInDispatcher* stateDispatcher() const;  // of the current state object
  void setMachine(MonoStateMachine* machine) { _machine = machine; }

 private:
  bool _exited = false;
  Ref<MonoStateMachine> _machine;
};
