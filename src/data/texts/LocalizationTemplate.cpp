/*
 * Puts texts into the player's language by two routes that both end in
 * LocalizationLoader::GetLocalized. create() looks up the stored key, whereas Translate walks a
 * whole node tree and takes each label's present text as the key. On both routes an empty result
 * leaves the label as it was, so the text from the template stays.
 */
#include "data/texts/LocalizationTemplate.h"

#include "base/Json.h"
#include "base/Log.h"
#include "data/texts/LocalizationLoader.h"
#include "engine/names/Class.h"
#include "engine/scene/Resources.h"
#include "engine/ui/Text.h"

using Exportability = LocalizationTemplate::Exportability;
static const Enumeration<Exportability> exportabilities{{"Export", Exportability::Export},
                                                        {"Exclude", Exportability::Exclude},
                                                        {"AutoDetect", Exportability::AutoDetect}};

void LocalizationTemplate::describe(Class<LocalizationTemplate>& c) {
  using T = LocalizationTemplate;
  c.field("typeKey", &T::_typeKey).field("typeId", &T::_typeId).field("hash", &T::_hash);
  c.field("exportability", &T::_exportability);
}

void LocalizationTemplate::Translate(Node& made) {
  const auto* own = made.get<LocalizationTemplate>();
  // Export and AutoDetect are treated alike here. Exclude spares only this label: the walk below
  // still goes on into its children.
  if (auto* label = made.get<Text>();
      label && !(own && own->_exportability == Exportability::Exclude)) {
    std::string text = label->text().empty() ? "" : LocalizationLoader::GetLocalized(label->text());
    if (!text.empty()) label->setText(std::move(text));
  }
  for (Node* child : made.children()) Translate(*child);
}

void LocalizationTemplate::create() {
  auto* label = node().get<Text>();
  if (!label || _exportability == Exportability::Exclude || _typeKey.empty()) return;
  std::string text = LocalizationLoader::GetLocalized(_typeKey);
  if (!text.empty()) label->setText(text);
}

bool LocalizationTemplate::findTypeMatch(const std::string& root) {
  Value exported = Json::ReadOrNone(Resources::Read("localization.json").value_or(""));
  for (auto [key, id] : exported.map()) Log::Debug(std::string(key));
  // Root "Shop", node "Title" and hash "a1" give "Shop.Title-a1".
  std::string key = root + "." + node().name + "-" + _hash;
  if (!exported.map().has(key)) return false;
  _typeKey = key;
  _typeId = exported[key].toInt().value_or(0);
  return true;
}
