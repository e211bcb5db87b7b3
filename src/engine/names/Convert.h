#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/Value.h"
#include "engine/names/ClassInfo.h"
#include "engine/scene/Node.h"
#include "engine/scene/Resources.h"

// Names of an enumeration's members: static Enumeration<Ease> eases{{"Linear", Ease::Linear}, ...};
template <class E>
class Enumeration {
 public:
  Enumeration(std::initializer_list<std::pair<const char*, E>> members) : _members(members) {
    Known = this;
  }
  static inline const Enumeration* Known = nullptr;

  std::optional<E> find(const Value& value) const {
    for (const auto& [name, member] : _members)
      if (value.text() == name || value.toInt() == int(member)) return member;
    return {};
  }
  std::string name(E member) const {
    for (const auto& [name, known] : _members)
      if (known == member) return name;
    return std::to_string(int(member));
  }

 private:
  std::vector<std::pair<const char*, E>> _members;
};

// How a C++ type comes out of a Value and goes into one.
template <class T>
struct Convert {
  static std::string name() { return Registry::dotted(Registry::compilerName<T>()); }
  static std::optional<T> from(const Value& value) requires std::is_enum_v<T> {
    if (Enumeration<T>::Known) return Enumeration<T>::Known->find(value);
    if (auto number = value.toInt()) return T(*number);
    if (value.isText()) throw std::runtime_error("The members of " + name() + " have no names");
    return {};
  }
  static Value to(T member) requires std::is_enum_v<T> {
    return Enumeration<T>::Known ? Value(Enumeration<T>::Known->name(member)) : Value(int(member));
  }
};

template <class T, std::optional<T> (Value::*conversion)() const>
struct ConvertPlain {
  static std::optional<T> from(const Value& value) { return (value.*conversion)(); }
  static Value to(const T& value) { return value; }
};
template <>
struct Convert<bool> : ConvertPlain<bool, &Value::toBool> {
  static std::string name() { return "Boolean"; }
};
template <>
struct Convert<int> : ConvertPlain<int, &Value::toInt> {
  static std::string name() { return "Int32"; }
};
template <>
struct Convert<int64_t> : ConvertPlain<int64_t, &Value::toLong> {
  static std::string name() { return "Int64"; }
};
template <>
struct Convert<float> : ConvertPlain<float, &Value::toFloat> {
  static std::string name() { return "Single"; }
};
template <>
struct Convert<double> : ConvertPlain<double, &Value::toDouble> {
  static std::string name() { return "Double"; }
};
template <>
struct Convert<std::string> : ConvertPlain<std::string, &Value::toText> {
  static std::string name() { return "System.String"; }
};

template <>
struct Convert<Value> {
  static std::string name() { return "System.Object"; }
  static std::optional<Value> from(const Value& value) { return value; }
  static Value to(const Value& value) { return value; }
};
template <>
struct Convert<Map> {
  static std::string name() { return "Map"; }
  static std::optional<Map> from(const Value& value) {
    return value.isMap() || value.isNone() ? std::optional(value.map()) : std::nullopt;
  }
  static Value to(const Map& map) { return map; }
};
// From a list [x, y] or [x, y, z], or from one number for all three.
template <>
struct Convert<Vector> {
  static std::string name() { return "Vector"; }
  static std::optional<Vector> from(const Value& value);
  static Value to(Vector vector) { return vector; }
};
// From a name of the theme or "#RRGGBB".
template <>
struct Convert<Colour> {
  static std::string name() { return "Colour"; }
  static std::optional<Colour> from(const Value& value);
  static Value to(Colour colour) { return colour; }
};
template <>
struct Convert<Action> {
  static std::string name() { return "System.Action"; }
  static std::optional<Action> from(const Value& value) {
    if (value.isNone()) return Action();
    return value.action() ? std::optional(*value.action()) : std::nullopt;
  }
  static Value to(const Action& action) { return action; }
};

template <class T>
struct Convert<T*> {
  static std::string name() { return Convert<T>::name(); }
  static std::optional<T*> from(const Value& value) {
    if (value.isNone()) return nullptr;
    if constexpr (requires { T::Info(); }) {
      Object* found = findTarget(value, T::Info());
      return found ? std::optional(static_cast<T*>(found)) : std::nullopt;
    } else {
      T* found = value.node() ? value.node()->template get<T>() : nullptr;  // an interface
      return found ? std::optional(found) : std::nullopt;
    }
  }
  static Value to(T* target) {
    if constexpr (std::is_constructible_v<Value, T*>)
      return Value(target);
    else if constexpr (std::is_base_of_v<Object, T>)
      return {};  // held by shared pointers, which alone may become values
    else
      return Value(dynamic_cast<Component*>(target));
  }
};
template <class T>
struct Convert<Ref<T>> {
  static std::string name() { return Convert<T>::name(); }
  static std::optional<Ref<T>> from(const Value& value) {
    auto target = Convert<T*>::from(value);
    return target ? std::optional(Ref<T>(*target)) : std::nullopt;
  }
  static Value to(const Ref<T>& ref) { return Convert<T*>::to(ref.get()); }
};

// A new object with these fields; none when it has no such field or cannot take the value.
std::shared_ptr<Object> fromFields(const ClassInfo& info, const Map& fields);

// Resources by path, and objects of described classes, which a map of their fields can give too.
template <class T>
struct Convert<std::shared_ptr<T>> {
  static std::string name() { return Convert<T>::name(); }
  static std::optional<std::shared_ptr<T>> from(const Value& value) {
    if (value.isNone()) return nullptr;
    std::shared_ptr<T> found;
    if constexpr (std::is_same_v<T, Sprite>)
      found = value.sprite();
    else if constexpr (std::is_same_v<T, Template>)
      found = value.made();
    else if constexpr (!Resources::File<T>)
      found = std::dynamic_pointer_cast<T>(value.object());
    if constexpr (Resources::Kind<T>)
      if (!found && value.isText()) found = Resources::Get<T>(value.text());
    if constexpr (std::is_base_of_v<Object, T>)
      if (!found && value.isMap())
        found = std::dynamic_pointer_cast<T>(fromFields(T::Info(), value.map()));
    return found ? std::optional(found) : std::nullopt;
  }
  static Value to(const std::shared_ptr<T>& object) {
    if constexpr (std::is_same_v<T, Texture> || std::is_same_v<T, Material> ||
                  std::is_same_v<T, SoundClip>)
      return {};  // files that no value holds
    else
      return object;
  }
};

template <class T>
struct Convert<std::optional<T>> {
  static std::string name() { return Convert<T>::name(); }
  static std::optional<std::optional<T>> from(const Value& value) {
    if (value.isNone()) return std::optional<T>();
    auto inner = Convert<T>::from(value);
    return inner ? std::optional(inner) : std::nullopt;
  }
  static Value to(const std::optional<T>& value) {
    return value ? Convert<T>::to(*value) : Value();
  }
};

template <class T>
struct Convert<std::vector<T>> {
  static std::string name() { return Convert<T>::name() + "[]"; }
  static std::optional<std::vector<T>> from(const Value& value) {
    if (!value.isList() && !value.isNone()) return {};
    std::vector<T> items;
    for (const Value& item : value.list()) {
      auto converted = Convert<T>::from(item);
      if (!converted) return {};
      items.push_back(std::move(*converted));
    }
    return items;
  }
  static Value to(const std::vector<T>& items) {
    List list;
    for (const auto& item : items) list.push_back(Convert<T>::to(item));
    return list;
  }
};

template <class T>
struct Convert<std::map<std::string, T>> {
  static std::string name() { return "Map"; }
  static std::optional<std::map<std::string, T>> from(const Value& value) {
    if (!value.isMap() && !value.isNone()) return {};
    std::map<std::string, T> items;
    for (auto [key, item] : value.map()) {
      auto converted = Convert<T>::from(item);
      if (!converted) return {};
      items.emplace(key, std::move(*converted));
    }
    return items;
  }
  static Value to(const std::map<std::string, T>& items) {
    Map map;
    for (const auto& [key, item] : items) map.set(key, Convert<T>::to(item));
    return map;
  }
};

template <class T>
std::optional<T> Value::to() const {
  return Convert<T>::from(*this);
}

// References in a copied tree follow into the copy; types without any need no look.
template <class T>
constexpr bool refers = false;
template <class T>
constexpr bool refers<Ref<T>> = true;
template <>
inline constexpr bool refers<Value> = true;
template <class T>
constexpr bool refers<std::vector<T>> = refers<T>;
template <class T>
constexpr bool refers<std::map<std::string, T>> = refers<T>;

void followCopy(Value& value);
template <class T>
void followCopy(Ref<T>& ref) {
  ref.followCopy();
}
template <class T>
void followCopy(std::vector<T>& items) {
  for (auto& item : items) followCopy(item);
}
template <class T>
void followCopy(std::map<std::string, T>& items) {
  for (auto& [key, item] : items) followCopy(item);
}

template <class T>
constexpr void (*follower())(void*) {
  if constexpr (refers<T>)
    return [](void* at) { followCopy(*static_cast<T*>(at)); };
  else
    return nullptr;
}

template <class T>
const TypeInfo& typeInfo() {
  static const TypeInfo& info = *new TypeInfo{
      Convert<T>::name(),
      [](const void* at) { return Convert<T>::to(*static_cast<const T*>(at)); },
      [](void* at, const Value& value) {
        auto converted = Convert<T>::from(value);
        if (converted) *static_cast<T*>(at) = std::move(*converted);
        return converted.has_value();
      },
      [](const void* from, void* to) { *static_cast<T*>(to) = *static_cast<const T*>(from); },
      follower<T>(),
  };
  return info;
}

extern template const TypeInfo& typeInfo<bool>();
extern template const TypeInfo& typeInfo<int>();
extern template const TypeInfo& typeInfo<int64_t>();
extern template const TypeInfo& typeInfo<float>();
extern template const TypeInfo& typeInfo<double>();
extern template const TypeInfo& typeInfo<std::string>();
extern template const TypeInfo& typeInfo<Value>();
extern template const TypeInfo& typeInfo<Vector>();
extern template const TypeInfo& typeInfo<Colour>();
extern template const TypeInfo& typeInfo<Ref<Node>>();
extern template const TypeInfo& typeInfo<std::vector<Ref<Node>>>();
extern template const TypeInfo& typeInfo<std::shared_ptr<Template>>();
extern template const TypeInfo& typeInfo<std::shared_ptr<Sprite>>();
