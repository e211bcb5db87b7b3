/*
 * Makes views by path and keeps changed copies of templates that stand in for the originals.
 * SetTemplateOverrides builds those copies from the prototypes; create(path) looks among them
 * first and loads the template itself only when there is none. The holder is both their parent and
 * the sign that overrides are in force.
 */
#include "core/assets/FactoryHelpers.h"

#include "base/Json.h"
#include "base/Log.h"
#include "core/helpers/TextHelpers.h"
#include "engine/names/ClassInfo.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"

// The changed copies, below a hidden node: there nothing of them runs. Like all prototypes they
// stay in English.
static Global<Ref<Node>> holder;
static Global<std::map<std::string, Ref<Node>>> overridden;  // by the path in lower case

// Cuts the seven characters of "(Clone)" off the end, so "Panel(Clone)" becomes "Panel". The name
// must have that ending already.
static void nameLikeTemplate(Node& made) {
  made.name.resize(made.name.size() - std::string_view("(Clone)").size());
}

// ["skins", "header"] gives the archive "skins" and the asset "header". Text that does not parse,
// or has fewer than two entries, gets an empty archive and is then looked up as a resource.
FactoryHelpers::Asset FactoryHelpers::inArchive(const std::string& path) {
  if (!path.starts_with('[')) return {};
  auto json = Json::Read(path);
  if (!json || json->size() < 2) return {"", path};
  return {json->at(0).toText().value_or(""), json->at(1).toText().value_or("")};
}

std::shared_ptr<Template> FactoryHelpers::resourceLoad(std::string_view path) {
  return ResourceLoad<Template>(path);
}

void FactoryHelpers::cannotLocate(const std::string& path) { Log::Error("Cannot locate " + path); }

Ref<Node> FactoryHelpers::create(const std::string& path) {
  if (holder)
    if (auto changed = overridden->find(TextHelpers::ToLower(path)); changed != overridden->end())
      return Template::Make(*changed->second, nullptr, nameLikeTemplate);
  auto found = create<Template>(path);
  return found ? found->make(nullptr, nameLikeTemplate) : nullptr;
}

Ref<Node> FactoryHelpers::create(const std::string& path, Vector worldPosition) {
  Ref<Node> made = create(path);
  if (made) made->setWorldPosition(worldPosition);
  return made;
}

// Types match by full or simple name, and only the first component that matches is changed.
// Unknown fields are passed over silently; a value that does not suit its field is logged.
static void change(Node& node, const Map& components) {
  for (auto [type, fields] : components) {
    for (Component* part : node.components()) {
      if (part->info().name != type && part->info().simpleName() != type) continue;
      for (auto [name, value] : fields.map())
        if (const Field* field = part->info().field(name); field && !field->set(*part, value))
          Log::Warning("Template override " + node.path() + ": " + std::string(name) +
                       " cannot be " + Json::Write(value));
      break;
    }
  }
}

void FactoryHelpers::SetTemplateOverrides(const Value& overrides) {
  destroy(holder.get());
  // The map refers to nodes below the holder, so both have to go together.
  holder = nullptr;
  overridden->clear();
  auto version = overrides["_version"].toFloat();
  // Without a readable version, or with one above 1, the former changes are gone and no new ones
  // come.
  if (overrides["_version"].isNone() || !version || *version > 1) return;

  holder = Node::Make("TemplateOverrides");
  holder->hide();
  Scene::Keep(*holder.get());
  for (auto [path, changes] : overrides.map()) {
    if (path == "_version") continue;
    auto found = resourceLoad(path);
    if (!found) continue;
    Node* copy = found->prototype().copy(holder.get().get(), nameLikeTemplate);
    for (auto [place, components] : changes.map())
      if (Node* node = copy->find(place)) change(*node, components.map());
    (*overridden)[TextHelpers::ToLower(path)] = copy;
  }
}
