#include "engine/names/Class.h"

#include "engine/draw/Sprite.h"
#include "engine/scene/Node.h"
#include "engine/scene/Template.h"
#include "engine/text/Theme.h"

std::optional<Vector> Convert<Vector>::from(const Value& value) {
  if (value.kind() == Value::Kind::Vector) return value.vector();
  if (value.isNone()) return Vector();
  if (!value.isList()) {
    auto number = value.toFloat();
    return number ? std::optional(Vector{*number, *number, *number}) : std::nullopt;
  }
  auto x = value.at(0).toFloat(), y = value.at(1).toFloat(), z = value.at(2).toFloat();
  return x && y && z ? std::optional(Vector{*x, *y, *z}) : std::nullopt;
}

std::optional<Colour> Convert<Colour>::from(const Value& value) {
  if (value.colour()) return value.colour();
  if (value.text().starts_with('#')) return Colour::Hex(value.text());
  auto found = Theme::App().colours.find(value.text());
  return found == Theme::App().colours.end() ? std::nullopt : std::optional(found->second);
}

Object* findTarget(const Value& value, const ClassInfo& wanted) {
  if (Component* part = value.component(); part && part->info().is(wanted)) return part;
  Node* node = value.node();
  if (!node) return nullptr;
  if (node->info().is(wanted)) return node;
  for (Component* part : node->components())
    if (part->info().is(wanted)) return part;
  return nullptr;
}

std::shared_ptr<Object> fromFields(const ClassInfo& info, const Map& fields) {
  info.allFields();  // what can be made is known once the class is described
  std::shared_ptr<Object> made(info.make ? info.make() : nullptr);
  for (auto [name, value] : fields) {
    const Field* field = made ? info.field(name) : nullptr;
    if (!field || !field->set(*made, value)) return nullptr;
  }
  return made;
}

void followCopy(Value& value) {
  if (value.isList()) {
    for (Value& item : value.editList()) followCopy(item);
  } else if (value.isMap()) {
    for (size_t i = 0; i < value.size(); ++i) followCopy(value.editMap().valueAt(i));
  } else {
    value.followCopy();
  }
}

template const TypeInfo& typeInfo<bool>();
template const TypeInfo& typeInfo<int>();
template const TypeInfo& typeInfo<int64_t>();
template const TypeInfo& typeInfo<float>();
template const TypeInfo& typeInfo<double>();
template const TypeInfo& typeInfo<std::string>();
template const TypeInfo& typeInfo<Value>();
template const TypeInfo& typeInfo<Vector>();
template const TypeInfo& typeInfo<Colour>();
template const TypeInfo& typeInfo<Ref<Node>>();
template const TypeInfo& typeInfo<std::vector<Ref<Node>>>();
template const TypeInfo& typeInfo<std::shared_ptr<Template>>();
template const TypeInfo& typeInfo<std::shared_ptr<Sprite>>();

namespace Registry {
template Call::Result callMember<void (Object::*)(), void>(const Call&, Object*, const List&);
template Call::Result callMember<void (Object::*)(int), void, int>(const Call&, Object*,
                                                                   const List&);
template Call::Result callMember<void (Object::*)(bool), void, bool>(const Call&, Object*,
                                                                     const List&);
template Call::Result callMember<void (Object::*)(float), void, float>(const Call&, Object*,
                                                                       const List&);
template Call::Result callMember<void (Object::*)(std::string), void, std::string>(const Call&,
                                                                                   Object*,
                                                                                   const List&);
template Call::Result callMember<void (Object::*)(const std::string&), void, const std::string&>(
    const Call&, Object*, const List&);
template void bindEvent<>(void*, Object*, EventInfo::Handler);
template bool raiseEvent<>(void*, const List&);
}  // namespace Registry
