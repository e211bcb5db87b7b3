/*
 * Turns the names in a script into classes, members, components and values at run time. A class
 * comes from the registry, a member from the class and its bases by likeness of signature, and a
 * component from the scene or the game's context. A step usually resolves the class first, then a
 * target, then the member, and calls or reads it last. Failed lookups of classes and members
 * throw, while those of components answer with nothing, so that a step can wait for them.
 */
#include "tutorial/steps/ByName.h"

#include "base/Utf8.h"
#include "core/helpers/TextHelpers.h"
#include "core/root/Game.h"
#include "engine/scene/Scene.h"

namespace ByName {
// The pointer to a member chooses which list of the class is searched, so methods and variables
// share this search. The two vectors grow together: the index of the best signature is also that
// of its member. The answer refers into the ClassInfo, not into these vectors, and so outlives the
// call.
template <class Member>
static const Member& closest(const ClassInfo& info, std::vector<Member> ClassInfo::*sort,
                             std::string_view name, const char* what) {
  info.allFields();  // a class is described at the first look
  std::vector<const Member*> found;
  std::vector<std::string> signatures;
  for (const ClassInfo* level = &info; level; level = level->base)
    for (const Member& member : level->*sort) {
      const std::string signature = member.signature();
      // Lets a script write Show(String) where the signature has Show(System.String).
      if (signature.find(name) == signature.npos &&
          Utf8::Replace(signature, "System.String", "String").find(name) == signature.npos)
        continue;
      found.push_back(&member);
      signatures.push_back(signature);
    }
  if (found.empty())
    throw std::runtime_error("Couldn't find " + std::string(what) + " " + std::string(name) +
                             " on " + info.name);
  return *found[size_t(TextHelpers::FindClosestMatchStringIndex(name, signatures))];
}

const ClassInfo& classOf(std::string_view name) {
  const ClassInfo* info = Registry::find(name);
  if (!info) throw std::runtime_error("Couldn't find class " + std::string(name));
  return *info;
}

const Operation& method(const ClassInfo& info, std::string_view name, bool isStatic) {
  return closest(info, isStatic ? &ClassInfo::globalOperations : &ClassInfo::operations, name,
                 "method");
}

const Field& variable(const ClassInfo& info, std::string_view name, bool isStatic) {
  return closest(info, isStatic ? &ClassInfo::globals : &ClassInfo::fields, name, "variable");
}

Value call(const Operation& operation, Object* target, const Value& parameters) {
  auto result = operation.call(target, parameters.list());
  // An empty result means that the parameters did not fit, not that the method returned nothing.
  if (!result) throw std::runtime_error("The parameters do not fit " + operation.signature());
  return *result;
}

// Without a path the whole scene is searched, with one just the components of the node itself. A
// path that leads nowhere gives an empty list.
std::vector<Component*> components(const ClassInfo& info, std::string_view nodePath) {
  const Node* named = nodePath.empty() ? nullptr : Scene::Find(nodePath);
  std::vector<Component*> found = nodePath.empty() ? Scene::All<Component>()
                                  : named          ? named->components()
                                                   : std::vector<Component*>();
  // The views of an interrupted script stay to the end of the frame in which the next one begins.
  std::erase_if(found,
                [&](Component* part) { return part->node().dying() || !part->info().is(info); });
  return found;
}

Component* findModuleByName(std::string_view name) {
  if (Ref<Node> context = Game::Context())
    for (Component* module : context->components())
      if (module->info().simpleName() == name) return module;
  return nullptr;
}

// A member type other than "Method", or none, reads a variable. Static members are not found here.
Value member(Component& target, const Value& entry) {
  const std::string_view name = entry["memberName"].text();
  if (entry["memberType"] == "Method")
    return call(method(target.info(), name, false), &target, entry["parameters"]);
  return variable(target.info(), name, false).get(target);
}
}  // namespace ByName
