/*
 * Keeps the registered classes and finds them and their members by name. Registering only enters a
 * class under its names; its description runs when something first looks into it. Member searches
 * go from the class up through its bases, describing each on the way. Values are then read and
 * written either through a stored accessor or directly in memory by way of their TypeInfo.
 */
#include "engine/names/ClassInfo.h"

#include <map>

#include "base/Nearest.h"
#include "base/Utf8.h"
#include "engine/names/Convert.h"

Value Field::get(const Object& object) const {
  Object& target = const_cast<Object&>(object);
  return read ? read(target, getter) : type->get(place(target));
}
bool Field::set(Object& object, const Value& value) const {
  if (write) return write(object, setter, value);
  // False for a property without a setter, which has no place in memory, and for a value that does
  // not convert.
  return stored() && type->set(place(object), value);
}
std::string Field::signature() const { return type->name + " " + name; }

std::string Operation::signature() const {
  std::string text = (result ? result->name : "Void") + " " + name + "(";
  for (const TypeInfo* parameter : parameters)
    text += (text.back() == '(' ? "" : ", ") + parameter->name;
  return text + ")";
}

std::string_view ClassInfo::simpleName() const {
  std::string_view text = name;
  // Without a dot, rfind gives npos, and npos + 1 wraps to 0, so the whole name is returned.
  return text.substr(text.rfind('.') + 1);
}

// A description names types of other classes, which may not have been
// there when the program loaded.
const ClassInfo& ClassInfo::described() const {
  // The pointer is cleared before the call, so a description that leads back to its own class does
  // not start again. Until it returns, such a look finds the lists only partly filled.
  if (_describe) std::exchange(_describe, nullptr)(const_cast<ClassInfo&>(*this));
  return *this;
}

// The nearest class wins, so a member hides one of the same name in a base. described() is private
// and passed in by the members that call this.
template <class Member>
static const Member* search(const ClassInfo* info, std::vector<Member> ClassInfo::*list,
                            std::string_view name,
                            const ClassInfo& (ClassInfo::*described)() const) {
  for (; info; info = info->base)
    for (const Member& member : (info->*described)().*list)
      if (member.name == name) return &member;
  return nullptr;
}

const Field* ClassInfo::field(std::string_view name) const {
  return search(this, &ClassInfo::fields, name, &ClassInfo::described);
}
const Operation* ClassInfo::operation(std::string_view name) const {
  return search(this, &ClassInfo::operations, name, &ClassInfo::described);
}
const EventInfo* ClassInfo::event(std::string_view name) const {
  return search(this, &ClassInfo::events, name, &ClassInfo::described);
}
const Field* ClassInfo::global(std::string_view name) const {
  return search(this, &ClassInfo::globals, name, &ClassInfo::described);
}
const Operation* ClassInfo::globalOperation(std::string_view name) const {
  return search(this, &ClassInfo::globalOperations, name, &ClassInfo::described);
}

const StateInfo* ClassInfo::state(std::string_view name) const {
  for (const StateInfo& state : described().states)
    if (state.name == name) return &state;
  return nullptr;
}

FrameStage ClassInfo::frameStage() const {
  for (const ClassInfo* info = this; info; info = info->base)
    if (info->described().stage) return *info->stage;
  return FrameStage::Frame;
}

const std::vector<const Field*>& ClassInfo::allFields() const {
  // An empty list means not yet collected. The pointers lead into the fields vectors, which
  // therefore must not grow afterwards.
  if (_allFields.empty())
    for (const ClassInfo* info = this; info; info = info->base)
      for (const Field& field : info->described().fields) _allFields.push_back(&field);
  return _allFields;
}

// Filled while the program loads, hence made at the first use.
class RegistryList {
 public:
  static RegistryList& Get() {
    // Never destroyed, so it stays usable while other static objects are torn down.
    static RegistryList& list = *new RegistryList;
    return list;
  }
  // Under its full name and, for who writes only that, its last part.
  ClassInfo& add(ClassInfo& info) {
    _all.push_back(&info);
    // The keys are views into info.name, so the ClassInfo must stay where it is and keep its name.
    _byName[info.name].push_back(&info);
    if (info.simpleName() != info.name) _byName[info.simpleName()].push_back(&info);
    return info;
  }
  const ClassInfo* find(std::string_view name) const {
    auto found = _byName.find(name);
    if (found == _byName.end()) return nullptr;
    for (const ClassInfo* info : found->second)
      if (info->name == name) return &info->described();
    // With "Ui.Button" and "Game.Button" registered, "Button" is ambiguous and finds none; with
    // only one of them, it finds that one.
    return found->second.size() == 1 ? &found->second.front()->described() : nullptr;
  }
  const std::vector<const ClassInfo*>& all() const {
    // Described here because callers outside can read the lists directly, without a search that
    // would fill them.
    for (const ClassInfo* info : _all) info->described();
    return _all;
  }

 private:
  std::vector<const ClassInfo*> _all;
  std::map<std::string_view, std::vector<const ClassInfo*>> _byName;
};

std::string Registry::dotted(std::string_view compilerName) {
  return Utf8::Replace(std::string(compilerName), "::", ".");
}

ClassInfo& Registry::add(std::string_view name, const ClassInfo* base, Describer describe) {
  // Not freed, since the registry and derived classes keep pointers to it.
  ClassInfo& info = *new ClassInfo;
  info.name = dotted(name);
  info.base = base;
  info._describe = describe;
  return RegistryList::Get().add(info);
}

const ClassInfo* Registry::find(std::string_view name) { return RegistryList::Get().find(name); }
std::vector<const ClassInfo*> Registry::all() { return RegistryList::Get().all(); }

std::string Registry::nearest(std::string_view wanted, const std::vector<std::string>& known) {
  return nearestTo(wanted, known);
}

std::string Registry::nearestClass(std::string_view wanted) {
  std::vector<std::string> names;
  // Only last parts are compared, so a wanted name with dots is measured against names without
  // them.
  for (const ClassInfo* info : all()) names.emplace_back(info->simpleName());
  return nearest(wanted, names);
}

const ClassInfo& Object::Info() {
  // The null base ends every walk through the bases, and the null describer leaves nothing to run.
  static const ClassInfo& info = Registry::add("Object", nullptr, nullptr);
  return info;
}
