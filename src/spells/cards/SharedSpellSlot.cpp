/*
 * Creates the visual of a slot and stores it in the slot, where SharedSpell::home() looks for it.
 */
#include "spells/cards/SharedSpellSlot.h"

#include "core/assets/FactoryHelpers.h"
#include "engine/names/Class.h"
#include "spells/casting/SpellSlot.h"

void SharedSpellSlot::describe(Class<SharedSpellSlot>&) {}

Ref<SharedSpellSlot> SharedSpellSlot::Make(SpellSlot& slot) {
  return slot.visual = FactoryHelpers::create<SharedSpellSlot>("shared/sharedSpellSlot");
}
