/*
 * Runs configured steps one after the other. The sequence gives a step a callback that moves on to
 * the next index, so a step may finish at once or later. Steps that work by name look their target
 * up in the class descriptions, and they throw when the configuration does not fit, in which case
 * the callback does not run. SetField and GetField give other code the same access to fields.
 */
#include "core/actions/ActionSequence.h"

#include "base/Log.h"
#include "engine/names/Class.h"

void ActionItem::describe(Class<ActionItem>& c) {
  c.field("args", &ActionItem::args).field("_choices", &ActionItem::_choices);
  c.field("_choiceIndex", &ActionItem::_choiceIndex);
}
void ActionSequence::describe(Class<ActionSequence>& c) {
  c.field("sequence", &ActionSequence::sequence)
      .field("_playOnStart", &ActionSequence::_playOnStart);
  c.operation("run", &ActionSequence::run).operation("doNext", &ActionSequence::doNext);
}
void CallComponentMethod::describe(Class<CallComponentMethod>& c) {
  c.field("_component", &CallComponentMethod::_component);
}
void CallStaticMethod::describe(Class<CallStaticMethod>& c) {
  c.field("_className", &CallStaticMethod::_className);
}
void InstantiateClass::describe(Class<InstantiateClass>& c) {
  c.field("_className", &InstantiateClass::_className);
}
void InstantiateServerCommand::describe(Class<InstantiateServerCommand>& c) {
  c.field("_className", &InstantiateServerCommand::_className);
  c.field("_callbackMethod", &InstantiateServerCommand::_callbackMethod);
  c.field("_callbackComponent", &InstantiateServerCommand::_callbackComponent);
}
void SetComponentValue::describe(Class<SetComponentValue>& c) {
  c.field("component", &SetComponentValue::component)
      .field("propertyName", &SetComponentValue::propertyName);
  c.field("_value", &SetComponentValue::_value);
}
void SetObjectValue::describe(Class<SetObjectValue>& c) {
  c.field("_target", &SetObjectValue::_target).field("active", &SetObjectValue::active);
}

void ActionSequence::start() {
  if (_playOnStart) run();
}

void ActionSequence::run() {
  _index = 0;
  runStep();
}

void ActionSequence::doNext() {
  ++_index;
  runStep();
}

void ActionSequence::runStep() {
  // Past the last step nothing is called, and the sequence ends. A step that calls back at once
  // runs the next one inside its own run.
  if (_index < sequence.size()) sequence[_index]->run(later(this, [this] { doNext(); }));
}

std::string ActionItem::choice() const {
  // With two choices, the indexes -1 and 2 both give an empty name, which callers take as nothing
  // to call.
  return _choiceIndex >= 0 && size_t(_choiceIndex) < _choices.size()
             ? _choices[size_t(_choiceIndex)]
             : "";
}

static bool open(std::string_view name) { return !name.starts_with('_'); }

static const Field* openField(const Object& object, std::string_view name) {
  // A closed name is treated like an unknown one, even when the field is described: "_playOnStart"
  // cannot be reached this way.
  return open(name) ? object.info().field(name) : nullptr;
}

void ActionSequence::SetField(Object& object, std::string_view name, const Value& value) {
  const Field* field = openField(object, name);
  // A missing field is passed over, but one that exists and refuses the value throws.
  if (field && !field->set(object, value))
    throw std::runtime_error(std::string(name) + " cannot take this value");
}

Value ActionSequence::GetField(const Object& object, std::string_view name) {
  const Field* field = openField(object, name);
  return field ? field->get(object) : Value();
}

// The object is null for static operations and constructors. An unknown operation and one that
// refuses the arguments end in the same error.
static void call(const Operation* operation, Object* object, const List& args,
                 const std::string& name) {
  if (!operation || !operation->call(object, args))
    throw std::runtime_error("Cannot call " + name + " as configured");
}

static const ClassInfo& known(const std::string& className) {
  if (const ClassInfo* info = Registry::find(className)) return *info;
  // Names the nearest class, which helps to find a misspelling in a template.
  throw std::runtime_error("No class " + className +
                           "; nearest: " + Registry::nearestClass(className));
}

void CallComponentMethod::run(std::function<void()> doNext) {
  std::string name = choice();
  // Without a usable choice the call is left out, but the sequence still goes on.
  if (!name.empty() && open(name)) {
    const ClassInfo& info = _component->info();
    call(info.operation(name), _component.get(), args, info.name + "." + name);
  }
  Log::Debug("CallComponentMethod doNext");
  doNext();
}

void CallStaticMethod::run(std::function<void()> doNext) {
  std::string name = choice();
  if (!name.empty() && open(name)) {
    const ClassInfo& info = known(_className);
    call(info.globalOperation(name), nullptr, args, info.name + "." + name);
  }
  doNext();
}

void InstantiateClass::run(std::function<void()> doNext) {
  // The class is looked up before the index is checked, so an unknown class throws even when no
  // constructor is chosen.
  const auto& constructors = known(_className).constructors;
  if (_choiceIndex >= 0 && size_t(_choiceIndex) < constructors.size())
    call(&constructors[size_t(_choiceIndex)], nullptr, args, "a constructor of " + _className);
  doNext();
}

void InstantiateServerCommand::run(std::function<void()> doNext) {
  const auto& constructors = known(_className).constructors;
  Value whenAnswered;
  // Without a method name the command gets an empty value in place of a callback.
  if (!_callbackMethod.empty())
    whenAnswered = Action(later(this, [this] {
      // The operation is looked up when the reply comes; if there is none by that name, the reply
      // is ignored.
      if (const Operation* operation = _callbackComponent->info().operation(_callbackMethod))
        operation->call(_callbackComponent.get(), {});
    }));
  // The first constructor is the one used, and it must accept a single argument. A class without
  // constructors throws here.
  call(constructors.empty() ? nullptr : &constructors.front(), nullptr, {whenAnswered}, _className);
  doNext();
}

void SetComponentValue::run(std::function<void()> doNext) {
  const Field* field = openField(*component, propertyName);
  if (!field) return Log::Error("Count not find property : " + propertyName);
  // The configured value is text, so the field has to accept it in that form; otherwise this
  // throws.
  if (!field->set(*component, _value))
    throw std::runtime_error(propertyName + " cannot be " + _value);
  doNext();
}

void SetObjectValue::run(std::function<void()> doNext) {
  _target->show(active);
  // Unlike the other steps, this one accepts an empty callback, so it can also run outside a
  // sequence.
  if (doNext) doNext();
}
