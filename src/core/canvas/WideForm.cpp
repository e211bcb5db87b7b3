/*
 * Swaps nodes between two sets of places as its own width crosses _from, saving the narrow places
 * in _usual.
 */
#include "core/canvas/WideForm.h"

#include "engine/names/Class.h"
#include "engine/scene/Node.h"

void WideForm::describe(Class<WideForm>& c) {
  c.field("_from", &WideForm::_from).field("_places", &WideForm::_places);
  c.field("_wide", &WideForm::_wide).field("_narrow", &WideForm::_narrow);
}

void WideForm::resized() {
  const bool wide = node().width() > _from;
  // Saved places mean that the wide form holds. Wide with some, or narrow with none, is no change.
  if (wide != _usual.empty()) return;
  for (const Ref<Node>& only : _wide) only->show(wide);
  for (const Ref<Node>& only : _narrow) only->show(!wide);
  // Taking the saved places out also marks the form as narrow again.
  const std::vector<Place> taken = wide ? _places : std::exchange(_usual, {});
  for (const Place& place : taken) {
    if (!place.node) continue;
    if (wide) _usual.push_back({place.node, place.node->anchored(), place.node->sizeDelta()});
    place.node->setAnchored(place.at);
    place.node->setSizeDelta(place.size);
  }
}
