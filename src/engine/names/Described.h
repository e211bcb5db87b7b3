#pragma once
#include <string_view>

enum class FrameStage { Net, Touch, Frame };  // when in a frame a component steps

class ClassInfo;
class Object;
template <class T>
class Class;

namespace Registry {
using Maker = Object* (*)();
using Describer = void (*)(ClassInfo&);

// The name as the compiler writes it, with :: between its parts.
template <class T>
constexpr std::string_view compilerName() {
  std::string_view text = __PRETTY_FUNCTION__;
  size_t from = text.find("T = ") + 4;
  return text.substr(from, text.find_first_of(";]", from) - from);
}

ClassInfo& add(std::string_view name, const ClassInfo* base, Describer describe);

// Defined in Class.h, so that only the source that describes a class compiles how it is made.
template <class T>
void describeClass(ClassInfo& info);
}  // namespace Registry

// Makes a class known by name; its source says what can be reached, in
// describe(). That source includes Class.h.
#define DESCRIBED(Type, Base)                                                                   \
 public:                                                                                        \
  using Super = Base;                                                                           \
  static const ClassInfo& Info() {                                                              \
    static const ClassInfo& info = Registry::add(Registry::compilerName<Type>(), &Base::Info(), \
                                                 &Registry::describeClass<Type>);               \
    return info;                                                                                \
  }                                                                                             \
  const ClassInfo& info() const override { return Info(); }                                     \
                                                                                                \
 private:                                                                                       \
  friend Class<Type>;                                                                           \
  static void describe(Class<Type>& c);                                                         \
  static inline const bool _registered = (Info(), true);
