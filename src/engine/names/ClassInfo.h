#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/Value.h"
#include "engine/names/Described.h"

// How values of one C++ type are read, written and copied by name. "at" is the place of the value.
struct TypeInfo {
  std::string name;  // as signatures show it: "Int32", "System.String", "Button"
  Value (*get)(const void* at);
  // False: the value does not convert, nothing is changed.
  bool (*set)(void* at, const Value& value);
  void (*copy)(const void* from, void* to);
  void (*followCopy)(void* at);  // none for types without references
};

// Any pointer to a member function, turned back into its own type where it is called.
// Members of all classes are kept as members of Object, so that one piece of code serves all
// that have the same type.
using AnyMember = void (Object::*)();

// A field, or a property when reading or writing goes through an operation.
struct Field {
  std::string name;
  const TypeInfo* type;
  ptrdiff_t offset = nowhere;  // in the object
  void* fixed = nullptr;       // of a static field
  AnyMember getter = nullptr, setter = nullptr;
  Value (*read)(Object&, AnyMember getter) = nullptr;
  bool (*write)(Object&, AnyMember setter, const Value&) = nullptr;

  static constexpr ptrdiff_t nowhere = PTRDIFF_MIN;  // computed, or static
  bool stored() const { return offset != nowhere || fixed; }
  void* place(Object& object) const {
    return fixed ? fixed : reinterpret_cast<char*>(&object) + offset;
  }
  Value get(const Object& object) const;
  bool set(Object& object, const Value& value) const;
  std::string signature() const;
};

// What runs behind an operation: a member, a static function, or any callable.
class Call {
 public:
  using Result = std::optional<Value>;
  using AnyFunction = void (*)();
  using Invoke = Result (*)(const Call&, Object*, const List&);

  Call(AnyMember member, Invoke invoke) : member(member), _invoke(invoke) {}
  Call(AnyFunction function, Invoke invoke) : function(function), _invoke(invoke) {}
  template <std::invocable<Object*, const List&> F>
  Call(F callable)
      : _other(std::move(callable)),
        _invoke([](const Call& call, Object* object, const List& arguments) {
          return call._other(object, arguments);
        }) {}
  Result operator()(Object* object, const List& arguments) const {
    return _invoke(*this, object, arguments);
  }

  AnyMember member = nullptr;
  AnyFunction function = nullptr;

 private:
  std::function<Result(Object*, const List&)> _other;
  Invoke _invoke;
};

struct Operation {
  std::string name;
  const TypeInfo* result;  // none: Void
  std::vector<const TypeInfo*> parameters;
  // Answers none when there are too few arguments or one does not
  // convert. Surplus ones are ignored.
  Call call;

  std::string signature() const;  // "Void forceWord(System.String, Int32, Int32, Boolean)"
};

struct EventInfo {
  using Handler = std::function<void(const List& arguments)>;
  std::string name;
  ptrdiff_t offset;
  void (*bindAt)(void* event, Object* owner, Handler);
  bool (*raiseAt)(void* event, const List& arguments);

  void bind(Object& object, Object* owner, Handler handler) const {
    bindAt(place(object), owner, std::move(handler));
  }
  bool raise(Object& object, const List& arguments) const {
    return raiseAt(place(object), arguments);
  }

 private:
  void* place(Object& object) const { return reinterpret_cast<char*>(&object) + offset; }
};

// The object itself, or the component of that class on the node that is given;
// none when there is none.
Object* findTarget(const Value& value, const ClassInfo& wanted);

struct StateInfo {
  std::string name;  // the class name without its outer class
  std::shared_ptr<Object> (*make)();
};

// All that names can reach of one class. Searches by name look into the class
// first, then into its bases.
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
std::string dotted(std::string_view compilerName);  // "Tarnwell::Audio" as "Tarnwell.Audio"
// The known text most like the one that was looked for, to help whoever misspelt it.
std::string nearest(std::string_view wanted, const std::vector<std::string>& known);
std::string nearestClass(std::string_view wanted);
}  // namespace Registry
