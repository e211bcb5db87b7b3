#pragma once
#include "base/Ref.h"

class SharedGameBoardLoot;

// Something hidden on a cell, for whoever plays a tile there.
class Loot : public Object {
 public:
  enum class LootType { ClubTile, PuzzlePiece };

  explicit Loot(LootType type) : _lootType(type) {}
  LootType lootType() const { return _lootType; }

  Ref<SharedGameBoardLoot> visual;

 private:
  LootType _lootType;
};
