#include "engine/ui/Group.h"

#include "engine/scene/Node.h"
#include "engine/ui/Painter.h"
#include "engine/values/Class.h"

void Group::describe(Class<Group>& c) {
  c.field("alpha", &Group::alpha).field("interactable", &Group::interactable).field("touchable", &Group::touchable);
  c.field("ignoreAbove", &Group::ignoreAbove);
}
void Crop::describe(Class<Crop>&) {}

void Group::applyTo(Effect& effect) const {
  if (ignoreAbove) effect = {};
  effect.alpha *= alpha;
  effect.interactable &= interactable;
  effect.touchable &= touchable;
}

Group::Effect Group::On(const Node& node) {
  Effect effect = node.parent() ? On(*node.parent()) : Effect();
  for (Component* part : node.components())
    if (part->enabled && part->info().is(Group::Info())) static_cast<Group*>(part)->applyTo(effect);
  return effect;
}

void Crop::draw(Painter& painter) { painter.crop(node()); }
