/*
 * Turns JSON into a tree of nodes and back into plain values. Make() builds the root, and the
 * constructors of lists and maps pass each entry through ConvertToOstrandJSON(), which picks the
 * node class, so the whole tree stands when Make() returns. The nodes share one actor, which
 * expressions are made with. value() walks down again and builds its result from the present
 * children, so it includes what set() has replaced.
 */
#include "data/formats/OstrandJSON.h"

#include "base/Json.h"
#include "data/expressions/OstrandML.h"
#include "data/rows/OstrandObject.h"

Held<OstrandJSON> OstrandJSON::Make(const ::Value& json, Held<OstrandObject> actor) {
  ::Value decoded = json.isText() ? Json::ReadOrNone(json.text()) : json;
  if (decoded.isList()) return std::make_shared<Array>(decoded.list(), "", nullptr, actor);
  return std::make_shared<Object>(decoded.map(), "", nullptr, actor);
}

Held<OstrandJSON> OstrandJSON::ConvertToOstrandJSON(const ::Value& target, ::Value index,
                                                    OstrandJSON* parent,
                                                    Held<OstrandObject> actor) {
  if (target.isList()) return std::make_shared<Array>(target.list(), index, parent, actor);
  // Has to come before the plain map test, which such a map would pass as well.
  if (target.isMap() && target.map().has("$oml"))
    return std::make_shared<OML>(target.map(), index, parent, actor);
  if (target.isMap()) return std::make_shared<Object>(target.map(), index, parent, actor);
  return std::make_shared<Value>(target, index, parent, actor);
}

// Looks at itself, then at its children, then lets the parent do the same. In {"a": 1, "b": {"c":
// 2}}, node "b" asked for "a" is not it and has no such child, so the root answers with its child
// "a". Asked for "c", node "b" answers with its own child.
Held<OstrandJSON> OstrandJSON::getValueInParent(const ::Value& index) {
  if (_index.sameKind(index)) return shared_from_this();
  if (auto found = child(index)) return found;
  return _parent ? _parent->getValueInParent(index) : nullptr;
}

// Turns a failed look-up into an exception that names the index, for reading and for replacing in
// a list.
static Held<OstrandJSON> existing(Held<OstrandJSON> node, const Value& index) {
  if (!node) throw std::runtime_error("Nothing at " + textForm(index));
  return node;
}

// --- Lists ---

OstrandJSON::Array::Array(const List& items, ::Value index, OstrandJSON* parent,
                          Held<OstrandObject> actor)
    : OstrandJSON(std::move(index), parent, std::move(actor)), _original(items) {
  // The size before the push is the place of the new node: 0 for the first item, 1 for the second.
  for (const ::Value& item : items)
    _src.push_back(ConvertToOstrandJSON(item, int(_src.size()), this, _actor));
}

::Value OstrandJSON::Array::value() const {
  List list;
  for (const auto& node : _src) list.push_back(node->value());
  return list;
}

// Accepts nothing but ints, so that a search by name passes through a list without a match. A
// negative place becomes a huge size_t and fails the bounds check.
Held<OstrandJSON> OstrandJSON::Array::child(const ::Value& index) const {
  if (index.kind() != ::Value::Kind::Int) return nullptr;
  size_t place = size_t(*index.toInt());
  return place < _src.size() ? _src[place] : nullptr;
}

Held<OstrandJSON> OstrandJSON::Array::operator[](const ::Value& index) {
  // Takes whatever converts to an int, unlike set(). The rest becomes -1, which is never in the
  // list, and so throws.
  return existing(child(index.toInt().value_or(-1)), index);
}

void OstrandJSON::Array::set(const ::Value& index, Held<OstrandJSON> node) {
  if (index.kind() != ::Value::Kind::Int) throw std::runtime_error("Index must be an intereger");
  // Throws before anything is changed when the place does not exist: set() replaces items but
  // never makes the list longer. raw() goes on giving the items that the list was built from.
  existing(child(index), index);
  _src[size_t(*index.toInt())] = std::move(node);
}

// --- Maps ---

OstrandJSON::Object::Object(const Map& entries, ::Value index, OstrandJSON* parent,
                            Held<OstrandObject> actor)
    : OstrandJSON(std::move(index), parent, std::move(actor)) {
  for (auto [key, value] : entries)
    _src.emplace_back(key, ConvertToOstrandJSON(value, key, this, _actor));
}

::Value OstrandJSON::Object::value() const {
  Map map;
  for (const auto& [key, node] : _src) map.set(key, node->value());
  return map;
}

// Matches text keys only, so a search by position finds nothing in a map.
Held<OstrandJSON> OstrandJSON::Object::child(const ::Value& key) const {
  for (const auto& [name, node] : _src)
    if (key.isText() && name == key.text()) return node;
  return nullptr;
}

Held<OstrandJSON> OstrandJSON::Object::operator[](const ::Value& key) {
  // The key becomes text first, so the number 5 finds the entry "5", which child() alone would
  // pass over.
  return existing(child(textForm(key)), key);
}

// A known key keeps its place and gets the new node; an unknown one is added at the end, where a
// list would throw.
void OstrandJSON::Object::set(const ::Value& key, Held<OstrandJSON> node) {
  std::string name = textForm(key);
  for (auto& [known, old] : _src)
    if (known == name) {
      old = std::move(node);
      return;
    }
  _src.emplace_back(name, std::move(node));
}

// --- Expressions ---

OstrandJSON::OML::OML(const Map& source, ::Value index, OstrandJSON* parent,
                      Held<OstrandObject> actor)
    : OstrandJSON(std::move(index), parent, std::move(actor)),
      _oml(OstrandML::Make(source["$oml"], 1, _actor)) {}

::Value OstrandJSON::OML::value() const { return _oml->progress(); }
