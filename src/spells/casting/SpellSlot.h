#pragma once
#include "base/Ref.h"

class Player;
class SharedSpellSlot;
class Spell;

// The place of one card.
class SpellSlot : public Object {
 public:
  explicit SpellSlot(Player& owner) : player(&owner) {}

  Player* const player;
  Spell* spell = nullptr;  // written by SpellMediator alone
  Ref<SharedSpellSlot> visual;

  int id() const;  // its place among its owner's
};
