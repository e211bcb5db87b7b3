#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/values/Described.h"
#include "engine/values/Value.h"

// How values of one C++ type are read, written and copied by name. "at" is the place of the value.
struct TypeInfo {
  std::string name;  // as signatures show it: "Int32", "System.String", "Button"
  Value (*get)(const void* at);
  bool (*set)(void* at, const Value& value);  // false: the value does not convert, nothing is changed
  void (*copy)(const void* from, void* to);
  void (*followCopy)(void* at);  // none for types without references
};

// A field, or a property when writing goes through a setter.
struct Field {
  std::string name;
  const TypeInfo* type;
  std::function<void*(Object&)> place;  // none for a property that is computed
  std::function<Value(Object&)> read;   // both none for a plain field
  std::function<bool(Object&, const Value&)> write;

  Value get(const Object& object) const;
  bool set(Object& object, const Value& value) const;
  std::string signature() const;
};

struct Operation {
  std::string name;
  const TypeInfo* result;  // none: Void
  std::vector<const TypeInfo*> parameters;
  // None when there are too few arguments or one does not convert; surplus ones are ignored.
  std::function<std::optional<Value>(Object*, const List& arguments)> call;

  std::string signature() const;  // "Void forceWord(System.String, Int32, Int32, Boolean)"
};

struct EventInfo {
  using Handler = std::function<void(const List& arguments)>;
  std::string name;
  std::function<void(Object&, Object* owner, Handler)> bind;
  std::function<bool(Object&, const List& arguments)> raise;
};

// The object itself, or the component of that class on the node that is given; none when there is none.
Object* findTarget(const Value& value, const ClassInfo& wanted);

struct StateInfo {
  std::string name;  // the class name without its outer class
  std::function<std::shared_ptr<Object>()> make;
};

// All that names can reach of one class. Searches by name look into the class first, then into its bases.
class ClassInfo {
 public:
  std::string name;  // with dots: "Tarnwell.Audio.SoundPlayer"
  const ClassInfo* base;
  Object* (*make)() = nullptr;  // none for what cannot be made without arguments
  std::vector<Field> fields;
  std::vector<Operation> operations;
  std::vector<EventInfo> events;
  std::vector<Field> globals;  // static fields, read and written with any object
  std::vector<Operation> globalOperations;
  std::vector<Operation> constructors;
  std::vector<StateInfo> states;  // of this class alone
  std::optional<FrameStage> stage;

  std::string_view simpleName() const;
  bool is(const ClassInfo& other) const {
    for (const ClassInfo* info = this; info; info = info->base)
      if (info == &other) return true;
    return false;
  }
  const Field* field(std::string_view name) const;
  const Operation* operation(std::string_view name) const;
  const EventInfo* event(std::string_view name) const;
  const Field* global(std::string_view name) const;
  const Operation* globalOperation(std::string_view name) const;
  const StateInfo* state(std::string_view name) const;  // of this class alone
  FrameStage frameStage() const;
  // Every field, in the order described, own ones before those of the bases.
  const std::vector<const Field*>& allFields() const;

 private:
  friend ClassInfo& Registry::add(std::string_view, const ClassInfo*, Registry::Describer);
  friend class RegistryList;
  const ClassInfo& described() const;  // descriptions are written at the first look
  mutable Registry::Describer _describe = nullptr;
  mutable std::vector<const Field*> _allFields;
};

namespace Registry {
// By full name, else by its last part when only one class has it. None when unknown.
const ClassInfo* find(std::string_view name);
std::vector<const ClassInfo*> all();
// The known text most like the one that was looked for, to help whoever misspelt it.
std::string nearest(std::string_view wanted, const std::vector<std::string>& known);
std::string nearestClass(std::string_view wanted);
}  // namespace Registry
