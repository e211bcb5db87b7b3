/*
 * Turns a template's JSON into a tree of nodes. First laidOut() fills parameters, fetches used
 * files through usedTemplate() and has lay() put each user's changes over what it uses, which
 * gives one plain description. Then build() makes nodes and components from it, but only queues
 * field values and events. read() works off these queues once the whole tree stands. Scope numbers
 * link both steps: each laid-out file gets one, its references carry it, and _roots leads from it
 * to the node where they begin.
 */
#include "engine/scene/TemplateReader.h"

#include <algorithm>

#include "base/Json.h"
#include "base/Log.h"
#include "engine/draw/Sprite.h"
#include "engine/names/Class.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/text/Theme.h"

// Written into texts that begin with "@" once it is known which file says them: reference mark,
// scope, ":", path.
static constexpr char referenceMark = '\1';
// Counts files nested in each other, not uses side by side. Without a limit a file that uses
// itself would recurse until the stack ends.
static constexpr int deepestUse = 32;

static const std::vector<std::string> nodeKeys{"name",   "use",   "place",      "rect",
                                               "hidden", "layer", "components", "children",
                                               "on",     "onTap", "slots",      "bind"};

static std::string noKey(const std::string& what, std::string_view key,
                         const std::vector<std::string>& known) {
  return what + " has no key \"" + std::string(key) +
         "\"; nearest: " + Registry::nearest(key, known);
}

// Outside Strict this returns, so callers must go on with something usable after it: a default, an
// empty map or the next item.
void TemplateReader::report(const std::string& text) const {
  std::string line = "Template " + _path + ": " + text;
  if (Template::Strict) throw std::runtime_error(line);
  Log::Error(line);
}

std::string TemplateReader::Nearest(std::string_view path) {
  const std::string folder(path.substr(0, std::min(path.rfind('/'), path.size())));
  return "; nearest: " + Registry::nearest(path, Resources::Paths(folder));
}

Node* TemplateReader::read(const Value& json) {
  Value description = laidOut(json, nullptr);
  // The last part of the path names the root: "ui/shop/Panel" gives "Panel". Without a slash,
  // rfind() gives npos, and npos + 1 is 0, so the whole path is the name.
  if (description["name"].isNone())
    description.editMap().set("name", _path.substr(_path.rfind('/') + 1));
  Node* root = build(description, nullptr);
  // Fields must be set before expectStates(), because resolving their references fills
  // _referenced. Checked earlier, a state node that its machine does name would be reported too.
  for (const Wanted& wanted : _fields) setField(wanted);
  expectStates(*root);
  for (const auto& [node, events] : _events) bindEvents(*node, events);
  return root;
}

// --- Laying templates over each other ---

// "$name" must be filled, "$name?" need not be, and "$name=text" has a value of its own.
struct Parameter {
  std::string_view name;
  char ending = 0;
  std::string_view otherwise;

  explicit Parameter(std::string_view text) {
    if (text.size() < 2 || text[0] != '$' || !isalpha(text[1])) return;
    size_t end = 1;
    while (end < text.size() && (isalnum(text[end]) || text[end] == '_')) ++end;
    ending = end < text.size() ? text[end] : 0;
    // Only a whole text counts as a parameter: "$size-1" and "$size?x" return here without a name
    // and stay plain text.
    if (ending && ending != '=' && (ending != '?' || end + 1 < text.size())) return;
    name = text.substr(1, end - 1);
    if (ending == '=') otherwise = text.substr(end + 1);
  }
};

// Puts in what "bind" gives for parameters and marks references with the file that says them.
// Without parameters the template stands alone: what nobody fills keeps its default. A component
// with an unfilled optional parameter is left out, and so is a node whose "needs" names one.
TemplateReader::Filled TemplateReader::filled(const Value& value, const Map* parameters,
                                              int scope) {
  std::string_view text = value.text();
  if (Parameter parameter(text); !parameter.name.empty()) {
    const Value* given = parameters ? parameters->find(parameter.name) : nullptr;
    // A bound value goes in untouched. Its references were marked when the binding file was
    // filled, so they still begin at that file's root and not at this one's. A bound null counts
    // as unfilled, and a default can still step in.
    if (given && !given->isNone()) return {Filled::Kept, *given};
    if (parameter.ending == '=') return {Filled::Kept, parameter.otherwise};
    // Reported only in a used file and only when the name was not bound at all; a bound null
    // passes silently.
    if (parameters && !given && !parameter.ending)
      report("nothing is bound to $" + std::string(parameter.name));
    return {parameter.ending ? Filled::MapLeftOut : Filled::KeyLeftOut, {}};
  }
  // What stands alone may be an inline template, in which the file around it has left its marks.
  if (text.starts_with('@') || (!parameters && text.starts_with(referenceMark))) {
    // In scope 3 "@panel/ok" becomes the mark followed by "3:panel/ok". A text that already has a
    // mark loses its old scope number and gets the new one.
    std::string path(text.substr(text[0] == '@' ? 1 : text.find(':') + 1));
    return {Filled::Kept, referenceMark + std::to_string(scope) + ":" + path};
  }
  if (value.isList()) {
    List list;
    // Whatever is left out, of either kind, just drops from the list. This is where a component or
    // child that came back as MapLeftOut disappears.
    for (const Value& item : value.list()) {
      Filled one = filled(item, parameters, scope);
      if (one.what == Filled::Kept) list.push_back(std::move(one.value));
    }
    return {Filled::Kept, std::move(list)};
  }
  if (value.isMap()) {
    Map map;
    for (auto [key, item] : value.map()) {
      Filled one = filled(item, parameters, scope);
      // With nothing bound to title, {"type": "Label", "text": "$title?"} is given up as a whole,
      // and the list around it drops it. In a map without "type" only the key goes, unless that
      // key is "needs". The key "needs" itself is never copied into the result.
      if (one.what == Filled::MapLeftOut && (value["type"].isText() || key == "needs")) return one;
      if (one.what == Filled::Kept && key != "needs") map.set(key, std::move(one.value));
      if (key != "bind" || parameters) continue;
      // What a part hands on may stay open while it stands alone.
      for (auto [name, inner] : item.map()) {
        const Parameter open(inner.text());
        // The null makes the name count as bound in the used file. For {"title": "$title"} the key
        // would otherwise be missing there, and its "$title" would be reported.
        if (!open.name.empty() && !open.ending) map.edit(key).editMap().set(name, {});
      }
    }
    return {Filled::Kept, std::move(map)};
  }
  return {Filled::Kept, value};
}

// Looks at the JSON before anything is filled, so names that are only handed on in a nested "bind"
// count as known too.
static void findParameters(const Value& value, std::vector<std::string>& names) {
  if (Parameter parameter(value.text()); !parameter.name.empty())
    names.emplace_back(parameter.name);
  for (const Value& item : value.list()) findParameters(item, names);
  for (auto [key, item] : value.map()) findParameters(item, names);
}

// The cache is shared by all readers and keeps the JSON as it was read, since filling it differs
// with each "bind". A file that cannot be read is not cached; its user gets an empty map and so
// keeps only what it says itself.
Value TemplateReader::usedTemplate(const Value& path, const Value& bind) {
  struct Used {
    Value json;
    std::vector<std::string> parameters;
  };
  static Global<std::map<std::string, Used, std::less<>>> read;
  auto known = read->find(path.text());
  if (known == read->end()) {
    auto text = Resources::Read(std::string(path.text()) + ".json");
    auto json = text ? Json::Read(*text) : std::nullopt;
    if (!json) {
      const std::string why = text ? "it is not JSON, " + Json::Problem(*text)
                                   : "there is no such file" + Nearest(path.text());
      report("cannot use " + std::string(path.text()) + ": " + why);
      return Map();
    }
    known = read->emplace(path.text(), Used{*json, {}}).first;
    findParameters(*json, known->second.parameters);
  }
  // These references stay valid although laidOut() may add further files to the cache, because a
  // std::map does not move its entries.
  const auto& [json, parameters] = known->second;
  for (auto [name, value] : bind.map())
    if (std::ranges::find(parameters, name) == parameters.end())
      report(std::string(path.text()) + " has no \"" + std::string(name) +
             "\" to bind; nearest: " + Registry::nearest(name, parameters));
  // The pointer is never null, even when nothing is bound. That is how filled() tells a used file
  // from one that stands alone.
  return laidOut(json, &bind.map());
}

// The node with everything it uses, children included. With parameters it is the
// root of a used file.
Value TemplateReader::laidOut(const Value& node, const Map* parameters) {
  if (++_depth > deepestUse) {
    report("uses itself");
    --_depth;
    return Map();
  }
  int scope = _scopes++;
  // Filling comes before any use is followed, so "use" and "bind" may themselves contain
  // parameters of this file.
  Value own = filled(node, parameters, scope).value;

  // Builds from the bottom up: the used file is the base, the children and slot contents of this
  // node get their own uses resolved, and only then is the node laid over the base. What the user
  // says therefore wins over what the file says.
  std::function<Value(const Value&)> withUses = [&](const Value& one) -> Value {
    Map result;
    if (one["use"].isText())
      result = usedTemplate(one["use"], one["bind"]).map();
    else if (!one["bind"].isNone())
      report("\"bind\" fills what its own node uses, and " + Json::Write(one["name"]) +
             " uses nothing");
    Map over = one.map();
    // A child is named like what it uses.
    auto child = [&](const Value& node) {
      Value made = withUses(node);
      std::string_view used = node["use"].text();
      if (made["name"].isNone() && !used.empty())
        made.editMap().set("name", used.substr(used.rfind('/') + 1));
      return made;
    };
    for (const char* key : {"children", "slots"}) {
      Value* content = over.find(key);
      if (!content) continue;
      if (content->isList()) {
        for (Value& node : content->editList()) node = child(node);
      } else if (content->isMap()) {
        // As a map, the content goes from a path or slot name to a map of changes or a list of
        // nodes. Null, which removes a child, and text, which declares a slot, pass through
        // unchanged.
        for (size_t i = 0; i < content->size(); ++i) {
          Value& changes = content->editMap().valueAt(i);
          if (changes.isMap()) changes = withUses(changes);
          if (changes.isList())
            for (Value& node : changes.editList()) node = child(node);
        }
      }
    }
    lay(result, over);
    return result;
  };
  Value result = withUses(own);
  // One node can be the root of several files. If the root of file 0 uses file 1, the inner call
  // leaves [1] here and this one makes it [1, 0], so references from both files begin at the same
  // node.
  result.editMap().edit("#scopes").editList().push_back(scope);
  --_depth;
  return result;
}

void TemplateReader::lay(Map& base, const Map& over) {
  for (auto [key, value] : over) {
    // Both were carried out in withUses() and mean nothing to the finished description.
    if (key == "use" || key == "bind") continue;
    if (key == "components")
      layComponents(base.edit(key), value);
    else if (key == "children")
      layChildren(base.edit(key), value);
    else if (key == "slots")
      fillSlots(base, value.map());
    else if (key == "rect" || key == "place" || key == "on") {
      Map& whole = base.edit(key).editMap();  // an empty rect also makes an element
      // These merge part by part: {"size": [20, 10]} over {"at": [5, 5], "size": [10, 10]} changes
      // the size and keeps "at". The keys that end in the plain set() below are replaced whole.
      for (auto [part, inner] : value.map()) whole.set(part, inner);
    } else if (key == "#scopes")
      for (const Value& scope : value.list()) base.edit(key).editList().push_back(scope);
    else if (std::find(nodeKeys.begin(), nodeKeys.end(), key) == nodeKeys.end())
      report(noKey("a node", key, nodeKeys));
    else
      base.set(key, value);
  }
}

// A list of {"type": ...}, or a map from type to fields, where null removes the component.
void TemplateReader::layComponents(Value& base, const Value& over) {
  List& parts = base.editList();
  auto layOne = [&](std::string_view type, const Value& fields) {
    auto isSame = [&](const Value& part) { return part["type"].text() == type; };
    auto same = std::ranges::find_if(parts, isSame);
    if (fields.isNone()) {
      if (same != parts.end()) parts.erase(same);
      return;
    }
    if (same == parts.end()) same = parts.insert(parts.end(), Map{{"type", type}});
    for (auto [name, value] : fields.map()) same->editMap().set(name, value);
  };
  // Over a base that already has components, a list is merged by type instead, and each entry
  // changes the first component of its type. A type that stands twice in the base can thus be
  // changed or removed only in its first place.
  if (base.list().empty() && over.isList()) {  // a type may stand there twice
    base = over;
    return;
  }
  for (const Value& part : over.list()) layOne(part["type"].text(), part);
  for (auto [type, fields] : over.map()) layOne(type, fields);
}

static std::vector<std::string> namesOf(const List& nodes) {
  std::vector<std::string> names;
  for (const Value& node : nodes) names.emplace_back(node["name"].text());
  return names;
}

// A list of further children, or a map from path to changes, where null removes the child and a new
// name adds one.
void TemplateReader::layChildren(Value& base, const Value& over) {
  List& children = base.editList();
  for (const Value& child : over.list()) children.push_back(child);
  if (over.isList()) return;
  for (auto [path, changes] : over.map()) {
    // The holder stands in for the node above these children, so that paths can be followed from
    // it. It has a copy, which is written back after each change; the next path then sees what the
    // last one added or removed.
    Map holder{{"children", base}};
    size_t slash = path.rfind('/');
    Value* parent = nullptr;
    // For "panel/ok" the parent is found by "panel" and the name is "ok". Without a slash the
    // parent stays null and the holder's own list is changed.
    if (slash != path.npos && !(parent = childAt(holder, path.substr(0, slash)))) {
      report("no child \"" + std::string(path.substr(0, slash)) + "\" to change");
      continue;
    }
    Value& siblings = parent ? parent->editMap().edit("children") : holder.edit("children");
    std::string_view name = path.substr(slash == path.npos ? 0 : slash + 1);
    List& list = siblings.editList();
    auto isSame = [&](const Value& child) { return child["name"].text() == name; };
    auto same = std::ranges::find_if(list, isSame);
    if (changes.isNone()) {
      if (same == list.end())
        report("no child \"" + std::string(path) + "\" to remove");
      else
        list.erase(same);
    } else {
      if (same == list.end()) {
        const Map& fresh = changes.map();
        // An unfound name with, say, only {"hidden": true} is taken for a misspelling. A child
        // that gets its content through "use" passes, because withUses() has already laid the
        // file's components and children into the changes.
        if (!fresh.has("components") && !fresh.has("children"))  // nobody adds what is empty
          report("no child \"" + std::string(path) +
                 "\" to change; nearest: " + Registry::nearest(name, namesOf(list)));
        same = list.insert(list.end(), Map{{"name", name}});
      }
      lay(same->editMap(), changes.map());
    }
    base = holder["children"];
  }
}

// Follows the first child of each name and does not try a second one of the same name if the rest
// of the path fails below it. The result points into the given node, so changes made through it
// land in the tree.
Value* TemplateReader::childAt(Map& node, std::string_view path) {
  size_t slash = path.find('/');
  Value* children = node.find("children");
  if (!children) return nullptr;
  for (Value& child : children->editList()) {
    if (child["name"].text() != path.substr(0, slash)) continue;
    return slash == path.npos ? &child : childAt(child.editMap(), path.substr(slash + 1));
  }
  return nullptr;
}

// A part says where its slots are: {"body": "panel/content"}; who uses it gives the nodes for them.
void TemplateReader::fillSlots(Map& base, const Map& over) {
  for (auto [name, content] : over) {
    // Text declares a slot or moves it to another path; anything else fills it. With {"body":
    // "panel/content"} in the part, a list given for "body" is appended to the children of
    // "content", and a map changes them by path.
    if (content.isText()) {
      base.edit("slots").editMap().set(name, content);
      continue;
    }
    std::vector<std::string> known;
    for (auto [slot, path] : base["slots"].map()) known.emplace_back(slot);
    const Value& path = base["slots"][name];
    Value* place = path.text().empty() ? nullptr : childAt(base, path.text());
    if (place)
      layChildren(place->editMap().edit("children"), content);
    else
      report("no slot \"" + std::string(name) + "\"; nearest: " + Registry::nearest(name, known));
  }
}

// --- Building the nodes ---

Node* TemplateReader::build(const Value& description, Node* parent) {
  Node* node = new Node;
  node->name = description["name"].text();
  node->_parent = parent;
  if (parent) parent->_children.push_back(node);
  // The numbers were put there by laidOut(), one for each file that has its root here.
  for (const Value& scope : description["#scopes"].list()) _roots[*scope.toInt()] = node;
  place(*node, description);
  addComponents(*node, description);
  for (const Value& child : description["children"].list()) build(child, node);

  Value events = description["on"];
  // "onTap" is short for the event "clicked" and replaces one that stands under "on".
  if (!description["onTap"].isNone()) events.editMap().set("clicked", description["onTap"]);
  if (events.size()) _events.emplace_back(node, events);
  return node;
}

// With the theme's names for spaces and times as numbers.
static Value measured(const Value& value) {
  const Theme& theme = Theme::App();
  if (auto space = theme.spaces.find(value.text()); space != theme.spaces.end())
    return space->second;
  if (auto time = theme.times.find(value.text()); time != theme.times.end()) return time->second;
  List list;
  for (const Value& item : value.list()) list.push_back(measured(item));
  return value.isList() ? Value(list) : value;
}

void TemplateReader::place(Node& node, const Value& description) {
  node._ownShown = !description["hidden"].toBool().value_or(false);
  node._layer = int8_t(description["layer"].toInt().value_or(0));
  // Tries the value as written, then with theme names as numbers. What fits neither way is
  // reported and gives the default, as a missing value does silently.
  auto vector = [&](const Value& value, Vector otherwise) {
    if (value.isNone()) return otherwise;
    auto converted = value.to<Vector>();
    if (!converted) converted = measured(value).to<Vector>();
    if (!converted) report(node.path() + ": " + Json::Write(value) + " is not a place");
    return converted.value_or(otherwise);
  };
  auto expectKeys = [&](const char* what, const Value& map, const std::vector<std::string>& known) {
    for (auto [key, value] : map.map())
      if (std::ranges::find(known, key) == known.end())
        report(node.path() + ": " + noKey(what, key, known));
  };
  if (const Value& rect = description["rect"]; !rect.isNone()) {
    expectKeys("a rect", rect, {"anchors", "pivot", "at", "size"});
    node.makeElement();
    const Value& anchors = rect["anchors"];
    // Takes two neighbours as one point: [0, 0, 1, 0.5] gives the corners (0, 0) and (1, 0.5).
    auto corner = [&](size_t i) { return vector(List{anchors.at(i), anchors.at(i + 1)}, {}); };
    if (anchors.size() == 4)
      node.setAnchors(corner(0), corner(2));
    else if (!anchors.isNone())
      report(node.path() + ": anchors are [left, bottom, right, top]");
    node.setPivot(vector(rect["pivot"], {0.5f, 0.5f}));
    node.setSizeDelta(vector(rect["size"], {100, 100}));
    node.setAnchored(vector(rect["at"], {}));
  }
  if (const Value& place = description["place"]; !place.isNone()) {
    expectKeys("a place", place, {"position", "angles", "scale"});
    // Angles and scale fall back to defaults, but a missing position is not set at all, so the
    // node keeps the one it has.
    if (!place["position"].isNone()) node.setPosition(vector(place["position"], {}));
    node.setAngles(vector(place["angles"], {}));
    node.setScale(vector(place["scale"], {1, 1, 1}));
  }
}

void TemplateReader::addComponents(Node& node, const Value& description) {
  for (const Value& fields : description["components"].list()) {
    std::string type(fields["type"].text());
    const ClassInfo* info = Registry::find(type);
    // The class must be known, able to be made and derived from Component; the static_cast below
    // does not check that itself.
    if (!info || !info->make || !info->is(Component::Info())) {
      report(node.path() + ": no component " + type + "; nearest: " + Registry::nearestClass(type));
      continue;
    }
    auto* part = static_cast<Component*>(info->make());
    part->_node = &node;
    node._components.push_back(part);
    // Values are only queued, with the path for later messages, since a reference may mean a node
    // that is built after this one.
    for (auto [name, value] : fields.map())
      if (name != "type") _fields.push_back({part, std::string(name), value, node.path()});
  }
}

// With the nodes that references mean. Each begins at the root of the file that says it.
Value TemplateReader::resolved(const Value& value) {
  if (std::string_view text = value.text(); text.starts_with(referenceMark)) {
    size_t colon = text.find(':');
    auto root = _roots.find(atoi(text.data() + 1));
    // atoi() stops at the colon, so it reads just the scope number. A scope whose root did not get
    // into the tree falls back to the lowest number, 0, which is the file being read.
    if (root == _roots.end()) root = _roots.begin();
    std::string_view path = text.substr(colon + 1);
    Node* node = root->second->find(path);
    if (!node) report("@" + std::string(path) + " points at nothing below " + root->second->path());
    // A reference that finds nothing is reported and goes on as a null node. Those that are found
    // are remembered for expectStates().
    _referenced.insert(node);
    return node;
  }
  if (value.isList()) {
    List list;
    for (const Value& item : value.list()) list.push_back(resolved(item));
    return list;
  }
  if (value.isMap()) {
    Map map;
    for (auto [key, item] : value.map()) map.set(key, resolved(item));
    return map;
  }
  return value;
}

static std::string asWritten(const Value& value) {
  const std::string_view text = value.text();
  const bool isReference = text.starts_with(referenceMark);
  return isReference ? "@" + std::string(text.substr(text.find(':') + 1)) : Json::Write(value);
}

void TemplateReader::setField(const Wanted& wanted) {
  const ClassInfo& info = wanted.part->info();
  const Field* field = info.field(wanted.field);
  std::string place = wanted.where + ": " + info.name + "." + wanted.field;
  if (!field) {
    std::vector<std::string> known;
    for (const Field* one : info.allFields()) known.push_back(one->name);
    return report(place + " does not exist; nearest: " + Registry::nearest(wanted.field, known));
  }
  // A map becomes a template of its own, read by a separate reader with its own scopes. Its path
  // is this one plus the field name, so messages show where it stands. Other values, such as a
  // path, are left for the field to convert.
  auto inlineNode = [&](const Value& node) {
    return node.isMap() ? Value(Template::FromJson(node, _path + "/" + wanted.field)) : node;
  };
  Value value = wanted.value;
  // Template fields skip resolved(): references inside an inline template belong to the tree it
  // will make, and its own reader marks them anew.
  if (field->type == &typeInfo<std::shared_ptr<Template>>())
    value = inlineNode(value);
  else if (field->type == &typeInfo<std::vector<std::shared_ptr<Template>>>())
    for (Value& node : value.editList()) node = inlineNode(node);
  else
    value = resolved(value);
  if (field->set(*wanted.part, value)) return;
  // Theme names are tried only after the field has refused the plain value. A text field therefore
  // keeps a word that happens to be the name of a space or time.
  if (Value numbers = measured(value); numbers != value && field->set(*wanted.part, numbers))
    return;
  report(place + " is a " + field->type->name + " and cannot be " + asWritten(wanted.value));
  if (field->type == &typeInfo<std::shared_ptr<Sprite>>())
    field->set(*wanted.part, Sprite::Missing());
}

// A node that is named like a state shows in all of them unless its machine knows it.
void TemplateReader::expectStates(const Node& node) const {
  // A reference from any component's field is enough to count as known. Otherwise the node and all
  // nodes above it are searched, base classes included, for a class that has a state of this name.
  const bool isUnknown = node.name.starts_with("State") && !_referenced.contains(&node);
  for (const Node* above = &node; above && isUnknown; above = above->parent())
    for (const Component* part : above->components())
      for (const ClassInfo* info = &part->info(); info; info = info->base)
        if (info->state(node.name))
          report(node.path() + ": it is a state of " + info->name +
                 ", whose fields do not name it");
  for (const Node* child : node.children()) expectStates(*child);
}

void TemplateReader::bindEvents(Node& node, const Value& events) {
  for (auto [name, texts] : events.map()) {
    // The first component with the event gets the binding, even if a later one has it too. The
    // binding keeps its index, so the order of the components must not change afterwards.
    size_t index = 0;
    while (index < node._components.size() && !node._components[index]->info().event(name)) ++index;
    if (index == node._components.size()) {
      std::vector<std::string> known;
      for (const Component* part : node._components)
        for (const ClassInfo* info = &part->info(); info; info = info->base)
          for (const EventInfo& event : info->events) known.push_back(event.name);
      report(node.path() + ": no component has the event " + std::string(name) +
             "; nearest: " + Registry::nearest(name, known));
      continue;
    }
    auto calls = std::make_shared<std::vector<NamedCall>>();
    for (const Value& text : texts.isText() ? List{texts} : texts.list()) {
      // One call that cannot be parsed is reported and skipped, and the others of the same event
      // stay. In Strict, report() throws out of this handler and ends the reading.
      try {
        calls->push_back(NamedCall::Parse(text.text()));
      } catch (const std::exception& problem) {
        report(node.path() + ": " + problem.what());
      }
    }
    node._bindings.push_back({index, node._components[index]->info().event(name), calls});
  }
}
