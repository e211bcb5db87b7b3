#pragma once

class Spell;
class SpellSlot;

// The one mover of cards: keeps a spell and its slot pointing at each other.
class SpellMediator {
 public:
  static void PlaceIn(Spell& spell, SpellSlot* slot);  // throws when that is taken; none: nowhere
  static void RemoveFromSlot(Spell& spell);            // throws when it is in none
  static void Discard(Spell& spell);                   // its card flies away
};
