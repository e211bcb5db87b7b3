/*
 * Builds the panel that describes a spell, filled from the spell's type row through the dispatcher
 * on its node. It fades in when made, and close() fades it out.
 */
#include "spells/cards/SharedSpellDescription.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/TransformExtensions.h"
#include "data/binding/TieInDispatcher.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Group.h"
#include "spells/casting/Spell.h"

void SharedSpellDescription::describe(Class<SharedSpellDescription>&) {}

Ref<SharedSpellDescription> SharedSpellDescription::Make(const Spell& spell) {
  auto panel = FactoryHelpers::create<SharedSpellDescription>("shared/sharedSpellDescription");
  Node& view = panel->node();
  TransformExtensions::SetCanvasLayer(view, CanvasManager::Layer::UI);
  view.need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(spell.type));
  // from() makes 0 the start and not the target, so the call that fades out in close() fades in
  // here.
  Tween::Fade(view.need<Group>(), 0, 0.25f).from();
  return panel;
}

void SharedSpellDescription::close() {
  Tween::Fade(node().need<Group>(), 0, 0.25f).then(later(this, [this] { destroy(node()); }));
}
