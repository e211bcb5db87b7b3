#pragma once
#include <vector>

#include "engine/scene/Component.h"
#include "match/board/Loot.h"

// Hides the loot with which a match begins, and counts what is found in a turn.
class LootManager : public Component {
  DESCRIBED(LootManager, Component)
 public:
  bool initialLootEnabled() const { return _initialLootEnabled; }
  void disableInitialLoot() { _initialLootEnabled = false; }

  void hideClubTile() { hideLoot(Loot::LootType::ClubTile); }
  void hidePuzzlePiece() { hideLoot(Loot::LootType::PuzzlePiece); }
  void hideLoot(Loot::LootType lootType);  // on both devices

  // 0, 1, 2: finds of one turn fly one after another.
  int lootThisTurn() { return _lootThisTurn++; }

  void create() override;

 private:
  bool _initialLootEnabled = true;
  int _lootThisTurn = 0;
  std::vector<int> _chosenCells;  // their loot may still be on its way through the room
};
