/*
 * Places a note with the data of a spell's type below its card. The card's world position goes
 * through the main camera to the screen and from there into the space of the note's parent, so
 * spell.visual must be set.
 */
#include "spells/cards/SharedSpellQuickInfo.h"

#include "core/assets/FactoryHelpers.h"
#include "core/canvas/CameraFinder.h"
#include "core/canvas/TransformExtensions.h"
#include "data/binding/TieInDispatcher.h"
#include "engine/names/Class.h"
#include "spells/cards/SharedSpell.h"
#include "spells/casting/Spell.h"

void SharedSpellQuickInfo::describe(Class<SharedSpellQuickInfo>&) {}

Ref<SharedSpellQuickInfo> SharedSpellQuickInfo::Make(const Spell& spell) {
  auto note = FactoryHelpers::create<SharedSpellQuickInfo>("shared/sharedSpellQuickInfo");
  Node& view = note->node();
  TransformExtensions::SetCanvasLayer(view, CanvasManager::Layer::UI);
  view.need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(spell.type));
  Vector card = CameraFinder::Main()->worldToScreen(spell.visual->node().worldPosition());
  // Without a local point the note falls back to the parent's origin, still 250 lower.
  view.setPosition(view.parent()->localAt(card).value_or(Vector()) + Vector{0, -250});
  return note;
}
