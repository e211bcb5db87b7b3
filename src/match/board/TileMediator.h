#pragma once
#include "base/Event.h"
#include "base/Global.h"

class GameBoardCell;
class Player;
class Tile;
class TileSlot;

// The one mover of tiles: it keeps tile, slot and cell in agreement.
// It sends nothing to the other device.
class TileMediator {
 public:
  static inline Global<Event<Tile&>> OnTilePlacedInCellOrSlot;
  static inline Global<Event<>> OnTiledDiscarded;

  // Throws when a tile lies there, even this one. None leaves the tile without a holder.
  static void PlaceTileIn(Tile& tile, GameBoardCell* cell);
  static void PlaceTileIn(Tile& tile, TileSlot* slot);
  // As above, but another tile that lies there is taken out first and stays without a holder.
  static void Displace(Tile& tile, GameBoardCell& cell);
  static void Displace(Tile& tile, TileSlot& slot);
  static void RemoveTileFromHolder(Tile& tile);

  static void DiscardTile(Tile& tile, bool sendToGrave);  // it stays in its owner's list
  static void WasPlayed(Tile& tile);  // a laid tile becomes part of the board and collects its loot
  static void ChangeOwner(Tile& tile, Player& player);  // it keeps its holder
};
