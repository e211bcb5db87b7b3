/*
 * Derives a slot's index from its position in its owner's list.
 */
#include "spells/casting/SpellSlot.h"

#include <algorithm>

#include "match/players/Player.h"

int SpellSlot::id() const {
  const auto& slots = player->spellSlots();
  return int(std::ranges::find(slots, this) - slots.begin());
}
