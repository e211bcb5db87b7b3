#pragma once
#include "base/Global.h"
#include "club_board/board/ClubTile.h"

// The one mover of club tiles: keeps the records of tiles, cells and slots in step.
class ClubMediator {
 public:
  static inline Global<Event<>> onTilePlayed;  // once, in the frame after any number of moves

  static void AssignTileToSlot(ClubTile& tile, ClubTileSlot& slot, TileAnimation anim,
                               bool playSound);
  static void AssignTileToCell(ClubTile& tile, ClubBoardCell& cell, TileAnimation anim,
                               float animationDelay);
  static void SwapTiles(ClubTile& tile1, ClubTile& tile2, TileAnimation anim, bool playSound);
  // For a tile that is held over a full slot: its neighbours slide towards the nearest free one.
  static void MakeRoom(ClubTile& held, ClubTileSlot& wanted);
  static void ClearTile(ClubTile& tile);
  static void DiscardTile(ClubTile& tile);

 private:
  static void updateTiles();

  static inline Global<bool> _updateTiles{false};
};
