#include "engine/ui/Group.h"

#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "engine/ui/Painter.h"

void Group::describe(Class<Group>& c) {
  c.field("alpha", &Group::alpha).field("interactable", &Group::interactable).field("touchable", &Group::touchable);
  c.field("ignoreAbove", &Group::ignoreAbove);
}
void Crop::describe(Class<Crop>&) {}

Group::Effect Group::On(const Node& node) { return On(node, node.parent() ? On(*node.parent()) : Effect()); }

Group::Effect Group::On(const Node& node, Effect effect) {
  for (Component* part : node.components()) {
    if (!part->enabled || !part->info().is(Group::Info())) continue;
    const auto& group = *static_cast<Group*>(part);
    if (group.ignoreAbove) effect = {};
    effect.alpha *= group.alpha;
    effect.interactable &= group.interactable;
    effect.touchable &= group.touchable;
  }
  return effect;
}

void Crop::draw(Painter& painter) { painter.crop(node()); }
