/*
 * Works out how groups combine down the tree, and draws a crop with its soft edges. An effect is
 * folded through each node from the root down, while the shift starts anew at every node.
 */
#include "engine/ui/Group.h"

#include <algorithm>

#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/Painter.h"
#include "engine/ui/Scroll.h"

void Group::describe(Class<Group>& c) {
  c.field("alpha", &Group::alpha)
      .field("interactable", &Group::interactable)
      .field("touchable", &Group::touchable);
  c.field("ignoreAbove", &Group::ignoreAbove).field("shift", &Group::shift);
}
void Crop::describe(Class<Crop>& c) {
  c.field("softTop", &Crop::softTop).field("softBottom", &Crop::softBottom);
  c.field("softSides", &Crop::softSides);
}

// Climbs to the root first, then combines downwards: alpha 0.5 above and 0.5 here come to 0.25.
Group::Effect Group::On(const Node& node) {
  return On(node, node.parent() ? On(*node.parent()) : Effect());
}

Group::Effect Group::On(const Node& node, Effect effect) {
  effect.shift = {};
  for (Component* part : node.components()) {
    if (!part->enabled || !part->info().is(Group::Info())) continue;
    const auto& group = *static_cast<Group*>(part);
    // Drops what earlier groups of this same node added too, shift included, so their order among
    // the components counts.
    if (group.ignoreAbove) effect = {};
    effect.alpha *= group.alpha;
    effect.interactable &= group.interactable;
    effect.touchable &= group.touchable;
    effect.shift += group.shift;
  }
  return effect;
}

// An edge is soft only where something lies beyond it.
void Crop::draw(Painter& painter) {
  const auto* scroll = node().get<Scroll>();
  const Scroll::Beyond hidden = scroll ? scroll->beyond() : Scroll::Beyond();
  // With softTop 40 and 15 hidden above, the fade is 15 high.
  painter.crop(node(), {std::min(softTop, hidden.above), std::min(softBottom, hidden.below),
                        std::min(softSides, hidden.left), std::min(softSides, hidden.right)});
}
