#pragma once
#include <map>
#include <set>
#include <string>
#include <vector>

#include "base/Value.h"
#include "engine/scene/Node.h"

// Reads the JSON of a template in two steps: what it uses is laid out into one description of the
// whole tree, then the nodes are built from that.
class TemplateReader {
 public:
  explicit TemplateReader(std::string path) : _path(std::move(path)) {}
  Node* read(const Value& json);  // a tree outside the scene
  // For a path without a file: "; nearest: " and one of its folder.
  static std::string Nearest(std::string_view path);

 private:
  struct Filled {
    enum { Kept, KeyLeftOut, MapLeftOut } what = Kept;
    Value value;
  };
  struct Wanted {  // set when the whole tree stands, since references may point anywhere in it
    Component* part;
    std::string field;
    Value value;
    std::string where;
  };

  Value laidOut(const Value& node, const Map* parameters);
  Value usedTemplate(const Value& path, const Value& bind);
  Filled filled(const Value& value, const Map* parameters, int scope);
  void lay(Map& base, const Map& over);
  void layComponents(Value& base, const Value& over);
  void layChildren(Value& base, const Value& over);
  void fillSlots(Map& base, const Map& over);
  Value* childAt(Map& node, std::string_view path);

  Node* build(const Value& description, Node* parent);
  void place(Node& node, const Value& description);
  void addComponents(Node& node, const Value& description);
  void bindEvents(Node& node, const Value& description);
  void setField(const Wanted& wanted);
  void expectStates(const Node& node) const;
  Value resolved(const Value& value);
  void report(const std::string& text) const;

  std::string _path;
  int _scopes = 0, _depth = 0;
  std::map<int, Node*> _roots;  // of each used file: its references begin there
  std::vector<Wanted> _fields;
  std::set<const Node*> _referenced;
  std::vector<std::pair<Node*, Value>> _events;
};
