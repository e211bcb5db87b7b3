/*
 * Turns typed C++ members into plain records that can be read, written and called with dynamic
 * values. A class's describe() receives a Class<T>, whose methods append to the lists of a
 * ClassInfo and store each pointer, stripped of its type, beside a Registry function instantiated
 * for that type. When the record is used, that function casts the pointer back, converts the
 * arguments, runs the member and converts the result. The casts hold only because pointer and
 * function come from the same template arguments, so the two must always be stored as a pair.
 */
#pragma once
#include <bit>
#include <memory>
#include <tuple>

#include "base/Event.h"
#include "base/Global.h"
#include "engine/names/Convert.h"

// What stands here is compiled once for each type of member, not for each class: hundreds of
// classes are described.
namespace Registry {

// Converts as many leading values as there are Args, and answers none if the list is shorter or a
// single value fails. For (int, float) a list of one is refused, while in a list of three the last
// is ignored. Without Args the result is an empty tuple, which still counts as success.
template <class... Args>
std::optional<std::tuple<std::remove_cvref_t<Args>...>> convert(const List& given) {
  if (given.size() < sizeof...(Args)) return {};
  auto all = [&]<size_t... I>(std::index_sequence<I...>) {
    return std::tuple(Convert<std::remove_cvref_t<Args>>::from(given[I])...);
  }
  (std::index_sequence_for<Args...>());
  return std::apply(
      [](auto&... each) -> std::optional<std::tuple<std::remove_cvref_t<Args>...>> {
        if (!(each.has_value() && ...)) return {};
        return std::tuple<std::remove_cvref_t<Args>...>(std::move(*each)...);
      },
      all);
}

// No result means that the arguments did not fit and the function was not run. A void function
// that did run gives an empty Value instead, so callers can tell the two apart.
template <class R, class... Args, class F>
Call::Result callWith(const List& given, F function) {
  auto arguments = convert<Args...>(given);
  if (!arguments) return {};
  return std::apply(
      [&](auto&... each) -> Value {
        if constexpr (std::is_void_v<R>) {
          function(static_cast<Args>(each)...);
          return {};
        } else {
          return Convert<std::remove_cvref_t<R>>::to(function(static_cast<Args>(each)...));
        }
      },
      *arguments);
}

// F is the member's type as a member of Object, and must be the one add() cast to. The object must
// really be of the described class, because the cast back checks nothing.
template <class F, class R, class... Args>
Call::Result callMember(const Call& call, Object* object, const List& given) {
  F function = reinterpret_cast<F>(call.member);
  return callWith<R, Args...>(
      given, [&](Args... args) -> R { return (object->*function)(std::forward<Args>(args)...); });
}

// The object is ignored, as a static function or a constructor needs none.
template <class R, class... Args>
Call::Result callStatic(const Call& call, Object*, const List& given) {
  return callWith<R, Args...>(given, reinterpret_cast<R (*)(Args...)>(call.function));
}

template <class M, class Getter>
Value readThrough(Object& object, AnyMember getter) {
  return Convert<M>::to((object.*reinterpret_cast<Getter>(getter))());
}

// If the value does not convert, the setter is not called and the answer is false. Whatever the
// setter itself returns is dropped.
template <class R, class Given>
bool writeThrough(Object& object, AnyMember setter, const Value& value) {
  auto converted = Convert<std::remove_cvref_t<Given>>::from(value);
  if (converted) (object.*reinterpret_cast<R (Object::*)(Given)>(setter))(std::move(*converted));
  return converted.has_value();
}

// The pointer must lead to an Event with exactly these Args. The wrapper packs them into a List,
// so the handler needs to know no C++ types.
template <class... Args>
void bindEvent(void* event, Object* owner, EventInfo::Handler handler) {
  static_cast<Event<Args...>*>(event)->bind(owner, [handler = std::move(handler)](Args... args) {
    handler(List{Convert<std::remove_cvref_t<Args>>::to(args)...});
  });
}

// False means that an argument was missing or did not convert, and the event was not raised.
template <class... Args>
bool raiseEvent(void* event, const List& given) {
  auto arguments = convert<Args...>(given);
  if (arguments) std::apply(*static_cast<Event<Args...>*>(event), *arguments);
  return arguments.has_value();
}

// Null stands for void; Operation::signature() prints it as "Void".
template <class R>
const TypeInfo* resultInfo() {
  if constexpr (std::is_void_v<R>)
    return nullptr;
  else
    return &typeInfo<std::remove_cvref_t<R>>();
}

// These common signatures are not instantiated in the sources that include this header. Each line
// needs its matching explicit instantiation in one source file, or linking fails.
extern template Call::Result callMember<void (Object::*)(), void>(const Call&, Object*,
                                                                  const List&);
extern template Call::Result callMember<void (Object::*)(int), void, int>(const Call&, Object*,
                                                                          const List&);
extern template Call::Result callMember<void (Object::*)(bool), void, bool>(const Call&, Object*,
                                                                            const List&);
extern template Call::Result callMember<void (Object::*)(float), void, float>(const Call&, Object*,
                                                                              const List&);
extern template Call::Result callMember<void (Object::*)(std::string), void, std::string>(
    const Call&, Object*, const List&);
extern template Call::Result callMember<void (Object::*)(const std::string&), void,
                                        const std::string&>(const Call&, Object*, const List&);
extern template void bindEvent<>(void*, Object*, EventInfo::Handler);
extern template bool raiseEvent<>(void*, const List&);
}  // namespace Registry

// Handed to a class's describe(): what is named here can be reached by templates, action steps,
// tutorials and server overrides; everything else cannot. Names that begin with "_" stay out of
// reach of action steps.
template <class T>
class Class {
 public:
  explicit Class(ClassInfo& info) : _info(info) {
    // Classes that are abstract or need arguments keep a null make. The object made is a bare
    // pointer that the caller has to own.
    if constexpr (std::is_default_constructible_v<T> && !std::is_abstract_v<T>)
      info.make = [] { return static_cast<Object*>(new T); };
    T::describe(*this);
  }

  // Records only type and offset, so a write goes straight to memory and no method of the class
  // hears of it. Where a change must have effects, use property() with a setter.
  template <class M, class Owner>
  requires(!std::is_function_v<M>) Class& field(const char* name, M Owner::*member) {
    _info.fields.push_back({.name = name, .type = &typeInfo<M>(), .offset = offset(member)});
    return *this;
  }
  // Read from the field, written through the setter, so that the engine knows what to redo.
  template <class M, class Owner, class R, class Setter, class Given>
  requires(!std::is_function_v<M>) Class& property(const char* name, M Owner::*member,
                                                   R (Setter::*set)(Given)) {
    // The order matters: field() appends the record and writtenBy() then completes the last one in
    // the list.
    field(name, member);
    return writtenBy(set);
  }
  template <class M, class Owner, class R, class Setter, class Given>
  Class& property(const char* name, M (Owner::*get)() const, R (Setter::*set)(Given)) {
    property(name, get);
    return writtenBy(set);
  }
  template <class M, class Owner>
  Class& property(const char* name, M (Owner::*get)() const) {  // read only
    using Plain = std::remove_cvref_t<M>;
    using Getter = M (Object::*)() const;
    // With neither an offset nor a write function, Field::set() answers false, which makes the
    // property read only until writtenBy() adds a setter.
    _info.fields.push_back({.name = name,
                            .type = &typeInfo<Plain>(),
                            .getter = reinterpret_cast<AnyMember>(
                                static_cast<Getter>(static_cast<M (T::*)() const>(get))),
                            .read = &Registry::readThrough<Plain, Getter>});
    return *this;
  }

  template <class R, class Owner, class... Args>
  Class& operation(const char* name, R (Owner::*function)(Args...)) {
    static_assert(std::is_base_of_v<Object, Owner>,
                  "A mix-in's operation needs an override in the class itself");
    // An inherited function is first cast to a member of T and then, in add(), to a member of
    // Object. The second cast requires Object to be a non-virtual base of T.
    return add<R (Object::*)(Args...), R, Args...>(name, static_cast<R (T::*)(Args...)>(function));
  }
  template <class R, class Owner, class... Args>
  Class& operation(const char* name, R (Owner::*function)(Args...) const) {
    return add<R (Object::*)(Args...) const, R, Args...>(
        name, static_cast<R (T::*)(Args...) const>(function));
  }

  template <class Owner, class... Args>
  Class& event(const char* name, Event<Args...> Owner::*member) {
    _info.events.push_back(
        {name, offset(member), &Registry::bindEvent<Args...>, &Registry::raiseEvent<Args...>});
    return *this;
  }

  template <class M>
  requires(!std::is_function_v<M>) Class& global(const char* name, M* member) {
    // The address is kept instead of an offset, so Field::place() does not use the object it is
    // given. Functions are left to the overload below.
    _info.globals.push_back({.name = name, .type = &typeInfo<M>(), .fixed = member});
    return *this;
  }
  template <class M>
  Class& global(const char* name, Global<M>* member) {
    // The address is taken once, while the class is described, and used for all later reads and
    // writes.
    return global(name, &member->get());
  }
  template <class R, class... Args>
  Class& global(const char* name, R (*function)(Args...)) {
    _info.globalOperations.push_back(
        {name,
         Registry::resultInfo<R>(),
         {&typeInfo<std::remove_cvref_t<Args>>()...},
         Call(reinterpret_cast<Call::AnyFunction>(function), &Registry::callStatic<R, Args...>)});
    return *this;
  }

  template <class... Args>
  Class& constructor() {
    // A lambda without captures converts to a plain function pointer, so a constructor can be
    // stored and called like a static function. Calling constructor() again with other Args adds
    // another entry under the same simple name.
    std::shared_ptr<T> (*make)(Args...) = [](Args... args) {
      return std::make_shared<T>(std::forward<Args>(args)...);
    };
    _info.constructors.push_back({std::string(_info.simpleName()),
                                  Registry::resultInfo<std::shared_ptr<T>>(),
                                  {&typeInfo<std::remove_cvref_t<Args>>()...},
                                  Call(reinterpret_cast<Call::AnyFunction>(make),
                                       &Registry::callStatic<std::shared_ptr<T>, Args...>)});
    return *this;
  }
  template <class... States>
  Class& states() {
    (_info.states.push_back(
         {lastName(Registry::compilerName<States>()),
          []() -> std::shared_ptr<Object> { return std::make_shared<States>(); }}),
     ...);
    return *this;
  }
  // Classes derived from this one inherit the stage unless they set their own; see
  // ClassInfo::frameStage().
  Class& stage(FrameStage stage) {
    _info.stage = stage;
    return *this;
  }

 private:
  // A pointer to a data member is its distance from the object's beginning.
  template <class M, class Owner>
  static ptrdiff_t offset(M Owner::*member) {
    // Casting to a member of Object makes the distance count from the Object part, which is where
    // Field::place() starts. If Object begins 16 bytes into T, a member at byte 40 of T yields 24.
    return std::bit_cast<ptrdiff_t>(static_cast<M Object::*>(static_cast<M T::*>(member)));
  }
  template <class R, class Owner, class Given>
  Class& writtenBy(R (Owner::*set)(Given)) {
    using Setter = R (Object::*)(Given);
    // Valid only directly after a record was appended, since it changes the last one. Once write
    // is set, Field::set() uses it even when the field also has an offset.
    Field& field = _info.fields.back();
    field.setter =
        reinterpret_cast<AnyMember>(static_cast<Setter>(static_cast<R (T::*)(Given)>(set)));
    field.write = &Registry::writeThrough<R, Given>;
    return *this;
  }
  template <class F, class R, class... Args, class Member>
  Class& add(const char* name, Member function) {
    _info.operations.push_back({name,
                                Registry::resultInfo<R>(),
                                {&typeInfo<std::remove_cvref_t<Args>>()...},
                                Call(reinterpret_cast<AnyMember>(static_cast<F>(function)),
                                     &Registry::callMember<F, R, Args...>)});
    return *this;
  }
  // In "Game::Door::Open" the last "::" is at 10, so the text from 12 on, "Open", remains. A name
  // without "::" is returned whole.
  static std::string lastName(std::string_view name) {
    size_t colon = name.rfind("::");
    return std::string(colon == name.npos ? name : name.substr(colon + 2));
  }

  ClassInfo& _info;
};

// Emitted where the class is described, even if nothing there refers to it: all
// other sources link against it.
template <class T>
[[gnu::used, gnu::noinline]] void Registry::describeClass(ClassInfo& info) {
  // The constructor does all the work by calling describe(); the object is not needed afterwards.
  Class<T> description(info);
}
