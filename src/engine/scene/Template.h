#pragma once
#include <functional>
#include <memory>
#include <string>

#include "base/Global.h"
#include "engine/scene/Node.h"

// A view that can be made again and again. The JSON is read once, into a tree that is not part of
// the scene; making a view copies that tree.
class Template {
 public:
  // What is wrong in it is reported with its path: as an exception when Strict, else as log lines,
  // and the piece is left out.
  static std::shared_ptr<Template> FromJson(const Value& json, const std::string& path);
  static inline Global<bool> Strict{false};
  // What the game does to each view that was just made, before anything of it runs: it says the
  // texts in the player's language. Not to the prototype, which outlives a change of the language.
  static inline Global<std::function<void(Node&)>> Made;

  // "before" runs when the tree exists and no create() has.
  Node* make(Node* parent = nullptr, const std::function<void(Node&)>& before = {}) const {
    return Make(*_prototype, parent, before);
  }
  static Node* Make(const Node& prototype, Node* parent, const std::function<void(Node&)>& before);
  // For overrides: what is changed here shows in all later copies.
  Node& prototype() const { return *_prototype; }

  const std::string path;

  Template(std::string path, Node* prototype) : path(std::move(path)), _prototype(prototype) {}
  ~Template();

 private:
  Node* _prototype;
};
