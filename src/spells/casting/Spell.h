#pragma once
#include <memory>

#include "base/Event.h"
#include "data/Forward.h"

class Player;
class SharedSpell;
class SpellImpact;
class SpellSlot;

// A card that its owner can cast once in a turn of their own. Both devices hold the same spells in
// the same order.
class Spell : public Object {
 public:
  enum class DrawReason { Default, Tutorial, Spell };  // Spell: dealt by the effect of another

  // Without a player it is only there to be looked at.
  Spell(int typeId, Player* player, bool freebie = false,
        DrawReason drawReason = DrawReason::Default);
  ~Spell() override;

  const int typeId;
  Player* const player;
  const bool freebie;  // needs none in stock, and the server does not hear of its cast
  const DrawReason drawReason;
  const Held<TypeRow> type;
  SpellSlot* slot = nullptr;  // written by SpellMediator alone
  Ref<SharedSpell> visual;
  bool casted = false;
  int lockedForTurns = 0;  // turns of its owner

  Event<> onCastingBegun;
  Event<int> onLockStatusChanged;

  int id() const;        // its place among all spells that its owner was ever given
  bool wasUsed() const;  // also when its cast was never ended
  bool isLocked() const { return lockedForTurns > 0; }
  void lockForTurns(int turns);
  bool inspectable() const;
  bool hasInventory() const;
  bool hasEnoughTimeToCast() const;
  SpellImpact* impact();  // made on first use; none when the design row is faulty

  // On the device that plays the owner. A card that cannot be cast now flies back to its slot.
  void cast();
  void doneCasting();
  void flagCasted();

 private:
  bool mayCast();  // else the player is told why, where that helps

  std::unique_ptr<SpellImpact> _impact;
  bool _impactAskedFor = false;  // a faulty row is logged once
};
