/*
 * Makes nodes from templates found by path. A path without a template is logged and gives an empty
 * reference, which the overload with a position passes on instead of placing it.
 */
#include "core/FactoryHelpers.h"

#include "engine/scene/Template.h"
#include "engine/system/Log.h"
#include "engine/values/ClassInfo.h"

Ref<Node> FactoryHelpers::create(const std::string& path) {
  auto found = Resources::Get<Template>(path);
  if (!found) {
    Log::Error("Cannot locate " + path);
    return {};
  }
  // Drops the last seven characters of the name, so it must have at least seven here: "abcdefghij"
  // becomes "abc".
  return found->make(nullptr, [](Node& made) { made.name.resize(made.name.size() - 7); });
}

Ref<Node> FactoryHelpers::create(const std::string& path, Vector worldPosition) {
  Ref<Node> made = create(path);
  if (made) made->setWorldPosition(worldPosition);
  return made;
}

void FactoryHelpers::noComponent(const std::string& path, const ClassInfo& wanted) {
  Log::Error("Cannot locate " + path + ": it has no " + wanted.name);
}

void FactoryHelpers::SetTemplateOverrides(const Value&) {}
