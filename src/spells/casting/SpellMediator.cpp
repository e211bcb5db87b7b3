/*
 * Keeps the link between a spell and its slot the same from both ends, with every move going
 * through PlaceIn.
 */
#include "spells/casting/SpellMediator.h"

#include <stdexcept>

#include "spells/cards/SharedSpell.h"
#include "spells/casting/Spell.h"
#include "spells/casting/SpellSlot.h"

void SpellMediator::PlaceIn(Spell& spell, SpellSlot* slot) {
  // Checked before anything changes, so a throw leaves both links intact. The spell's own current
  // slot counts as taken too.
  if (slot && slot->spell)
    throw std::runtime_error("CANNOT PLACE A SPELL IN A SLOT WITH A SPELL ALREADY IN IT!");
  if (spell.slot) spell.slot->spell = nullptr;
  spell.slot = slot;
  if (slot) slot->spell = &spell;
}

void SpellMediator::RemoveFromSlot(Spell& spell) {
  if (!spell.slot) throw std::runtime_error("NOT IN A SLOT TO BEGIN WITH!");
  PlaceIn(spell, nullptr);
}

void SpellMediator::Discard(Spell& spell) {
  // Unlike RemoveFromSlot, this accepts a spell that is in no slot.
  PlaceIn(spell, nullptr);
  if (spell.visual) spell.visual->sendToGrave();
}
