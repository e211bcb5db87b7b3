/*
 * Creates the lower player's area in the holder of the SharedBackground, which must be in the
 * scene already, and chooses how things come in. Tiles take the plain way home, cards the grand
 * one unless their drawReason is Default. Views appear only after setPlayer.
 */
#include "match_screen/racks/SharedPlayerArea.h"

#include "core/assets/FactoryHelpers.h"
#include "engine/names/Class.h"
#include "engine/scene/Scene.h"
#include "match_screen/assembly/SharedBackground.h"
#include "match_screen/board/SharedTile.h"
#include "spells/cards/SharedSpell.h"
#include "spells/casting/Spell.h"

void SharedPlayerArea::describe(Class<SharedPlayerArea>&) {}

Ref<SharedPlayerArea> SharedPlayerArea::Make() {
  auto area = FactoryHelpers::create<SharedPlayerArea>(
      SharedBackground::InLayout("shared/sharedPlayerArea"));
  area->node().setParent(Scene::First<SharedBackground>()->playerAreaHolder());
  return area;
}

void SharedPlayerArea::deal(SharedTile& tile) { tile.moveToHome(); }

void SharedPlayerArea::deal(SharedSpell& card) {
  if (card.spell().drawReason == Spell::DrawReason::Default)
    card.moveToHome();
  else
    card.moveToHomeGrand();  // a spell has brought it
}
