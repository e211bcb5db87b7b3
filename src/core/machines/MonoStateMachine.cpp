/*
 * Keeps one state object current and shows the node that belongs to it. toState() first asks the
 * hook, if there is one; then change() lets the old state leave, makes the new one current, shows
 * its node, enters it and raises onStateChanged. A bound machine listens to that event of another
 * to follow it. Frame steps go to the current state.
 */
#include "core/machines/MonoStateMachine.h"

#include "base/Log.h"
#include "data/binding/TieInDispatcher.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"

void MonoStateMachine::describe(Class<MonoStateMachine>& c) {
  c.field("_stateObjects", &MonoStateMachine::_stateObjects);
  c.operation("toStateByName", &MonoStateMachine::toStateByName);
  c.operation("toStateByIndex", &MonoStateMachine::toStateByIndex);
}

// Keeps what follows the last colon, so "Shop::Open" gives "Open". Without a colon rfind() gives
// npos, and npos + 1 wraps round to 0, which keeps the whole name.
std::string MonoStateMachine::nameOf(std::string_view compilerName) {
  return std::string(compilerName.substr(compilerName.rfind(':') + 1));
}

// An object shows while its machine is in the state of its name: with a misspelt one, never.
// Classes whose states nobody reaches by name need not list them.
static void expectState(const MonoStateMachine& machine, const std::string& name) {
  std::vector<std::string> known;
  // States listed by a base class count here too, while toStateByName() asks only the machine's
  // own class.
  for (const ClassInfo* info = &machine.info(); info; info = info->base) {
    if (info->state(name)) return;
    for (const StateInfo& state : info->states) known.push_back(state.name);
  }
  if (!known.empty())
    Log::Error(machine.info().name + " of " + machine.node().path() + " has no " + name +
               "; nearest: " + Registry::nearest(name, known));
}

void MonoStateMachine::create() {
  for (const Ref<Node>& object : _stateObjects) {
    if (!object) {
      Log::Error((node().parent() ? node().parent()->name : "") + "." + node().name +
                 " HAS A MISSING STATE!");
      continue;
    }
    expectState(*this, object->name);
    if (!_state) object->hide();  // one that was entered on a hidden page has shown its own already
  }
}

void MonoStateMachine::frame() {
  if (_state) _state->frame();
}

void MonoStateMachine::fixedStep() {
  if (_state) _state->fixedStep();
}

void MonoStateMachine::destroyed() {
  _binding.end();
  if (!_state) return;
  // Emptied first, so state() gives none while exit() runs; the local pointer keeps the state
  // alive meanwhile. Its link to the machine is cut only afterwards, because exit() may still need
  // it. No onStateChanged is raised.
  auto left = std::exchange(_state, nullptr);
  left->leave();
  left->setMachine(nullptr);
}

MonoStateMachine::MonoState* MonoStateMachine::toState(const StateClass& next,
                                                       const Map& parameters) {
  if (!_beforeStateChange) return change(next, parameters);
  // Class and parameters are copied, since the hook may answer long after the caller has returned.
  // Another request made while the hook is waiting replaces this one.
  _beforeStateChange->run(later(this, [this, next, parameters](bool allowed) {
    if (allowed) change(next, parameters);
  }));
  return nullptr;
}

MonoStateMachine::MonoState* MonoStateMachine::change(const StateClass& next,
                                                      const Map& parameters) {
  auto old = _state;
  if (old) {
    nextFrame([old] {});  // whatever still runs in it can finish
    old->leave();
  }
  auto entered = next.make();
  // Current before enter() runs, since that may call toState() itself: the inner change then finds
  // this state as the old one and leaves it properly.
  _state = entered;
  entered->setMachine(this);
  showStateObject(next.name);
  entered->enter(parameters);
  // Passes _state, not `entered`, as enter() may have moved on. When A goes to B and B's enter()
  // goes straight to C, listeners hear (C, B) from the inner change and then (C, A) from this one.
  onStateChanged(_state.get(), old.get());
  return _state.get();
}

void MonoStateMachine::showStateObject(const std::string& className) {
  bool hasObjects = false, shows = false;
  for (const Ref<Node>& object : _stateObjects) {
    if (!object) continue;
    bool current = object->name == className;
    if (current) _currentStateObject = object;
    object->show(current);
    hasObjects = true;
    shows |= current;
  }
  // A machine without any state objects is fine; only one that has some and finds none of this
  // name is reported.
  if (hasObjects && !shows)
    Log::Error(info().name + " of " + node().path() + " shows nothing in " + className +
               ": it stands not among its _stateObjects");
}

MonoStateMachine::MonoState* MonoStateMachine::toStateByName(const std::string& className,
                                                             const Map& parameters) {
  const StateInfo* known = info().state(className);
  if (!known) throw std::runtime_error(info().name + " has no state " + className);
  auto make = [known] { return std::dynamic_pointer_cast<MonoState>(known->make()); };
  return toState(StateClass{className, make}, parameters);
}

MonoStateMachine::MonoState* MonoStateMachine::toStateByIndex(int index, const Map& parameters) {
  if (index < 0 || size_t(index) >= _stateObjects.size()) return nullptr;
  // The node's name has to be a listed state, else this throws as toStateByName() does.
  return toStateByName(_stateObjects[size_t(index)]->name, parameters);
}

void MonoStateMachine::toStateEditor(const std::string& className) {
  for (const Ref<Node>& object : _stateObjects)
    if (object) object->show(object->name == className);
}

Hook& MonoStateMachine::hookBeforeStateChange() {
  // From the first request on, toState() goes through the hook and returns null, even if no
  // callback is ever added.
  if (!_beforeStateChange) _beforeStateChange.emplace();
  return *_beforeStateChange;
}

void MonoStateMachine::bindToStateMachine(MonoStateMachine& other,
                                          std::optional<StateClass> defaultState, StateMap states) {
  _bindingDefaultState = std::move(defaultState);
  _bindingMap = std::move(states);
  _binding =
      other.onStateChanged.add(this, [this](MonoState* entered, MonoState*) { follow(entered); });
  // Catches up with a state that the other machine entered before the binding. Only a mapped one
  // counts here; the default state waits for the other's next change.
  if (other.state() && _bindingMap.contains(typeid(*other.state()))) follow(other.state());
}

void MonoStateMachine::follow(MonoState* followed) {
  // Goes by the exact class: a state derived from a mapped one is not found and leads to the
  // default. Without a default this machine stays where it is.
  auto found = _bindingMap.find(typeid(*followed));
  if (found != _bindingMap.end())
    toState(found->second);
  else if (_bindingDefaultState)
    toState(*_bindingDefaultState);
}

void MonoStateMachine::MonoState::leave() {
  // Set first, so that exited() is already true for whatever endLife() and exit() set off.
  _exited = true;
  endLife();
  exit();
}

Held<TieInDataSource> MonoStateMachine::lastDataSource() const {
  auto* dispatcher = node().get<TieInDispatcher>();
  return dispatcher ? dispatcher->lastDataSource() : nullptr;
}

Timer MonoStateMachine::MonoState::after(float seconds, std::function<void()> run) {
  return Timer::After(this, seconds, std::move(run));
}

TieInDispatcher* MonoStateMachine::MonoState::dispatcher() const {
  return node().get<TieInDispatcher>();
}
TieInDispatcher* MonoStateMachine::MonoState::stateDispatcher() const {
  Node* object = currentStateObject();
  return object ? object->get<TieInDispatcher>() : nullptr;
}
