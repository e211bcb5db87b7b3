/*
 * Keeps data objects by type and id and the definitions of their row sets. Everything that names
 * an object goes through get, which makes it at first use: server updates, deletions and stored
 * text all find their object there and leave the rest to it. Definitions have to be added before
 * they are asked for, since getDef and getKeys throw without one.
 */
#include "data/authorities/OstrandAuthority.h"

#include "base/Json.h"
#include "data/authorities/OstrandWrite.h"

namespace Tarnwell::Ostrand {

static std::map<std::string, ObjectMaker, std::less<>>& objectClasses() {
  // Made at first use and never destroyed, so classes can register during static initialisation in
  // whatever order the files come, and lookups still work while the program exits.
  static auto& classes = *new std::map<std::string, ObjectMaker, std::less<>>;
  return classes;
}

void registerObjectClass(std::string type, ObjectMaker make) {
  objectClasses()[std::move(type)] = make;
}

OstrandAuthority::OstrandAuthority() : _write(std::make_unique<OstrandWrite>(*this)) {}
OstrandAuthority::~OstrandAuthority() = default;

Held<OstrandObject> OstrandAuthority::get(const Value& id, std::string_view type) {
  // Ids are kept as text, so 5 and "5" lead to the same object.
  std::string key = textForm(id);
  auto& objects = _objects.try_emplace(std::string(type)).first->second;
  // A reference into the map, which stays valid even if the maker asks for other objects
  // meanwhile. If making throws, the slot stays empty and the next request tries again.
  Held<OstrandObject>& object = objects[key];
  if (!object) {
    // Types without a registered class get a plain OstrandObject.
    auto known = objectClasses().find(type);
    if (known != objectClasses().end())
      object = known->second(key, std::string(type), *this);
    else
      object = std::make_shared<OstrandObject>(key, std::string(type), *this);
  }
  // This runs at each get, not just for a new object, so create must bear being called repeatedly.
  if (keepsFiles()) object->create();
  return object;
}

void OstrandAuthority::addDef(std::string_view type, const Map& definition) {
  Definition added{std::string(type), {}};
  for (auto [rowSet, columns] : definition) {
    std::vector<std::string> keys;
    for (const Value& column : columns.list()) keys.push_back(textForm(column));
    added.rowSets.emplace_back(rowSet, std::move(keys));
  }
  for (Definition& known : _definitions)
    if (known.type == type) {
      // A new definition replaces the old one as a whole, row sets it no longer names included.
      // References that getKeys gave out for this type end here.
      known = std::move(added);
      return;
    }
  _definitions.push_back(std::move(added));
}

const OstrandAuthority::Definition& OstrandAuthority::definition(std::string_view type) const {
  for (const Definition& known : _definitions)
    if (known.type == type) return known;
  throw std::runtime_error("No definition of object type " + std::string(type));
}

std::vector<std::string> OstrandAuthority::getDef(std::string_view type) const {
  std::vector<std::string> names;
  for (const auto& [name, keys] : definition(type).rowSets) names.push_back(name);
  return names;
}

const std::vector<std::string>& OstrandAuthority::getKeys(std::string_view type,
                                                          std::string_view rowSet) const {
  for (const auto& [name, keys] : definition(type).rowSets)
    if (name == rowSet) return keys;
  throw std::runtime_error("No definition of row set " + std::string(rowSet) + " of " +
                           std::string(type));
}

Map OstrandAuthority::rowSetDefs() const {
  Map all;
  for (const Definition& known : _definitions) {
    Map rowSets;
    for (const auto& [name, keys] : known.rowSets)
      rowSets.set(name, List(keys.begin(), keys.end()));
    all.set(known.type, std::move(rowSets));
  }
  return all;
}

void OstrandAuthority::update(const Map& meta, Map data) {
  get(meta["object_id"], meta["object"].text())->update(meta, std::move(data));
}

void OstrandAuthority::delete_(const Map& meta) {
  get(meta["object_id"], meta["object"].text())->delete_(meta);
}

void OstrandAuthority::flush() { _write->flush(); }

// Writes the three fields that deserialze reads back: the type and id to find the object, and its
// data.
std::string OstrandAuthority::serialize(const OstrandObject& object) const {
  return Json::Write(
      Map{{"type", object.type()}, {"id", object.id()}, {"data", object.nativeData()}});
}

Held<OstrandObject> OstrandAuthority::deserialze(std::string_view text, bool reset) {
  Value json = Json::ReadOrNone(text);
  // If an object with this type and id exists already, that very object is filled, so whoever
  // holds it sees the new data. With reset it is reset first; otherwise the data meets what is
  // there.
  auto object = get(json["id"], json["type"].text());
  if (reset) object->reset();
  object->setNativeData(json["data"].map());
  return object;
}

}  // namespace Tarnwell::Ostrand
