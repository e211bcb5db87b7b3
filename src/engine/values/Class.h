/*
 * Turns member pointers into entries that can be used by name, without knowing the C++ type.
 * Registry::describeClass makes a Class<T>, whose constructor hands itself to T::describe, and the
 * chained calls there append closures to the ClassInfo. Those for members take a plain Object and
 * cast it down to T without a check, so they may only be given a T or something derived from it.
 * Values pass through Convert both ways: from() may fail and gives an optional, to() gives the
 * Value that goes out.
 */
#pragma once
#include <memory>
#include <tuple>

#include "engine/scene/Event.h"
#include "engine/values/Convert.h"
#include "engine/values/Global.h"

// Handed to a class's describe(): what is named here can be reached by templates, action steps, tutorials and server
// overrides; everything else cannot. Names that begin with "_" stay out of reach of action steps.
template <class T>
class Class {
 public:
  // None of the closures recorded below captures this Class, which is gone once describeClass
  // returns. What has to last must go into the ClassInfo or be captured by value.
  explicit Class(ClassInfo& info) : _info(info) {
    // For an abstract class, or one without a default constructor, make stays null, and the branch
    // must be constexpr because "new T" would not compile there.
    if constexpr (std::is_default_constructible_v<T> && !std::is_abstract_v<T>)
      info.make = [] { return static_cast<Object*>(new T); };
    T::describe(*this);
  }

  // A pointer to a member function also fits "M Owner::*", with a function type as M. The requires
  // clause keeps those out, here and in the property that reads from a field.
  template <class M, class Owner>
  requires(!std::is_function_v<M>) Class& field(const char* name, M Owner::*member) {
    _info.fields.push_back({name, &typeInfo<M>(), placeOf(member), {}, {}});
    return *this;
  }
  // Read from the field, written through the setter, so that the engine knows what to redo.
  template <class M, class Owner, class R, class Setter, class Given>
  requires(!std::is_function_v<M>) Class& property(const char* name, M Owner::*member, R (Setter::*set)(Given)) {
    _info.fields.push_back({name, &typeInfo<M>(), placeOf(member), {}, writer(set)});
    return *this;
  }
  template <class M, class Owner, class R, class Setter, class Given>
  Class& property(const char* name, M (Owner::*get)() const, R (Setter::*set)(Given)) {
    using Plain = std::remove_cvref_t<M>;
    // A computed property has no place, as the getter may return a temporary. Plain drops const
    // and reference, so a getter that returns const std::string& is described as std::string.
    _info.fields.push_back({name, &typeInfo<Plain>(), {}, reader<Plain>(get), writer(set)});
    return *this;
  }
  template <class M, class Owner>
  Class& property(const char* name, M (Owner::*get)() const) {  // read only
    using Plain = std::remove_cvref_t<M>;
    // The writer refuses every value with false, the same answer as for a value that does not
    // convert.
    _info.fields.push_back(
        {name, &typeInfo<Plain>(), {}, reader<Plain>(get), [](Object&, const Value&) { return false; }});
    return *this;
  }

  template <class R, class Owner, class... Args>
  Class& operation(const char* name, R (Owner::*function)(Args...)) {
    return addOperation<R, Args...>(
        name, [function](T& object, Args... args) -> R { return (object.*function)(std::forward<Args>(args)...); });
  }
  template <class R, class Owner, class... Args>
  Class& operation(const char* name, R (Owner::*function)(Args...) const) {
    return addOperation<R, Args...>(
        name, [function](T& object, Args... args) -> R { return (object.*function)(std::forward<Args>(args)...); });
  }

  template <class Owner, class... Args>
  Class& event(const char* name, Event<Args...> Owner::*member) {
    // bind packs the event's arguments into a List for the handler; raise goes the other way and
    // unpacks a List into typed arguments. If one does not convert, raise returns false and the
    // event is not raised.
    _info.events.push_back(
        {name,
         [member](Object& object, Object* owner, EventInfo::Handler handler) {
           (static_cast<T&>(object).*member).bind(owner, [handler = std::move(handler)](Args... args) {
             handler(List{Convert<std::remove_cvref_t<Args>>::to(args)...});
           });
         },
         [member](Object& object, const List& arguments) {
           auto converted = convert<Args...>(arguments);
           if (converted) std::apply(static_cast<T&>(object).*member, *converted);
           return converted.has_value();
         }});
    return *this;
  }

  template <class M>
  requires(!std::is_function_v<M>) Class& global(const char* name, M* member) {
    _info.globals.push_back({name, &typeInfo<M>(), [member](Object&) -> void* { return member; }, {}, {}});
    return *this;
  }
  template <class M>
  Class& global(const char* name, Global<M>* member) {
    // get() is called at each use, not while the class is being described, so the address is not
    // fixed here.
    _info.globals.push_back({name, &typeInfo<M>(), [member](Object&) -> void* { return &member->get(); }, {}, {}});
    return *this;
  }
  template <class R, class... Args>
  Class& global(const char* name, R (*function)(Args...)) {
    _info.globalOperations.push_back(call<R, Args...>(
        name, [function](Object*, Args... args) -> R { return function(std::forward<Args>(args)...); }));
    return *this;
  }

  // Args cannot be deduced from anything, so describe() must spell them out. A class may call this
  // once for each set of arguments; all those entries bear its simple name.
  template <class... Args>
  Class& constructor() {
    _info.constructors.push_back(call<std::shared_ptr<T>, Args...>(
        std::string(_info.simpleName()),
        [](Object*, Args... args) { return std::make_shared<T>(std::forward<Args>(args)...); }));
    return *this;
  }
  template <class... States>
  Class& states() {
    (_info.states.push_back({lastName(Registry::compilerName<States>()),
                             []() -> std::shared_ptr<Object> { return std::make_shared<States>(); }}),
     ...);
    return *this;
  }
  Class& stage(FrameStage stage) {
    _info.stage = stage;
    return *this;
  }

 private:
  template <class M, class Owner>
  static std::function<void*(Object&)> placeOf(M Owner::*member) {
    return [member](Object& object) -> void* { return &(static_cast<T&>(object).*member); };
  }
  template <class M, class Getter>
  static std::function<Value(Object&)> reader(Getter get) {
    return [get](Object& object) { return Convert<M>::to((static_cast<T&>(object).*get)()); };
  }
  // The result tells only whether the value converted. If not, the setter is not called; whatever
  // the setter itself returns is dropped.
  template <class R, class Owner, class Given>
  static std::function<bool(Object&, const Value&)> writer(R (Owner::*set)(Given)) {
    return [set](Object& object, const Value& value) {
      auto converted = Convert<std::remove_cvref_t<Given>>::from(value);
      if (converted) (static_cast<T&>(object).*set)(std::move(*converted));
      return converted.has_value();
    };
  }
  // "A::B::Idle" has its last "::" at 4, so the text from 6 on, "Idle", is kept. A name without
  // "::" must be caught first: npos + 2 wraps round to 1 and would cut off its first letter.
  static std::string lastName(std::string_view name) {
    size_t colon = name.rfind("::");
    return std::string(colon == name.npos ? name : name.substr(colon + 2));
  }

  // All or nothing: one argument that does not convert spoils the whole tuple. For two parameters
  // a list of one gives none, and of a list of three the last is ignored. The size is checked
  // first because given[I] would otherwise reach past the end.
  template <class... Args>
  static std::optional<std::tuple<std::remove_cvref_t<Args>...>> convert(const List& given) {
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
  // Shared by operations, static functions and constructors; the last two ignore the object
  // pointer. A null result type stands for void.
  template <class R, class... Args, class F>
  static Operation call(std::string name, F function) {
    const TypeInfo* result = nullptr;
    if constexpr (!std::is_void_v<R>) result = &typeInfo<std::remove_cvref_t<R>>();
    return {std::move(name),
            result,
            {&typeInfo<std::remove_cvref_t<Args>>()...},
            [function](Object* object, const List& given) -> std::optional<Value> {
              auto arguments = convert<Args...>(given);
              if (!arguments) return {};
              // The outer optional tells whether the function ran. A void function returns an
              // empty Value inside a filled optional, which differs from the none for arguments
              // that do not fit.
              return std::apply(
                  [&](auto&... each) -> Value {
                    if constexpr (std::is_void_v<R>) {
                      // A parameter taken by reference is bound to the element in the local tuple,
                      // so the function must not keep that reference after it returns.
                      function(object, static_cast<Args>(each)...);
                      return {};
                    } else {
                      return Convert<std::remove_cvref_t<R>>::to(function(object, static_cast<Args>(each)...));
                    }
                  },
                  *arguments);
            }};
  }
  template <class R, class... Args, class F>
  Class& addOperation(const char* name, F function) {
    // The pointer is followed without a check: unlike a static function, an operation needs an
    // object.
    _info.operations.push_back(call<R, Args...>(name, [function](Object* object, Args... args) -> R {
      return function(static_cast<T&>(*object), std::forward<Args>(args)...);
    }));
    return *this;
  }

  ClassInfo& _info;
};

// Emitted where the class is described, even if nothing there refers to it: all other sources link against it.
template <class T>
[[gnu::used, gnu::noinline]] void Registry::describeClass(ClassInfo& info) {
  Class<T> description(info);
}
