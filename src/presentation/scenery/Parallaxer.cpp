/*
 * Collects the layers among its children by name at the start, then shifts each by its own share
 * of a pan.
 */
#include "presentation/scenery/Parallaxer.h"

#include "engine/names/Class.h"
#include "engine/scene/Node.h"

void Parallaxer::describe(Class<Parallaxer>& c) {
  c.operation("pan", &Parallaxer::pan).operation("setPan", &Parallaxer::setPan);
}

void Parallaxer::start() {
  for (Node* child : node().children()) {
    const std::string& name = child->name;
    size_t from = name.find('_');
    if (!name.starts_with("layer") || from == name.npos) continue;
    // "layer_250_far" gives "250", and so does "layer_250", where the missing second underscore
    // lets the rest of the name through.
    std::string number = name.substr(from + 1, name.find('_', from + 1) - from - 1);
    if (auto thousandths = Value(number).toFloat())
      _layers.emplace_back(child, *thousandths / -1000);
  }
}

void Parallaxer::pan(Vector by) {
  for (auto& [layer, factor] : _layers)
    if (layer) layer->move(by * factor);
}

void Parallaxer::setPan(Vector to) {
  // Sets places instead of adding to them: a pan to x 100 puts "layer_250" at x -25 in the world.
  for (auto& [layer, factor] : _layers)
    if (layer) layer->setWorldPosition(to * factor);
}
