#pragma once
#include <string_view>

#include "engine/names/ClassInfo.h"

class Component;

// How scripts reach the game's code. Of the members whose signature contains a name, the most alike
// is meant. All of these throw when there is none.
namespace ByName {
const ClassInfo& classOf(std::string_view name);
const Operation& method(const ClassInfo& info, std::string_view name, bool isStatic);
const Field& variable(const ClassInfo& info, std::string_view name, bool isStatic);
Value call(const Operation& operation, Object* target, const Value& parameters);

// Those that are shown.
std::vector<Component*> components(const ClassInfo& info, std::string_view nodePath = "");
// Of the context, or none.
Component* findModuleByName(std::string_view name);
// What the entry's "memberName" is or answers, as its "memberType" says.
Value member(Component& target, const Value& entry);
}  // namespace ByName
