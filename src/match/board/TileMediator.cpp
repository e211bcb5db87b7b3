/*
 * Changes both sides of each link between a tile and its slot or cell. Placing always empties the
 * old holder first, so a tile never has two. The tile's own onHolderChanged goes out during a
 * move, while OnTilePlacedInCellOrSlot waits until both sides are set.
 */
#include "match/board/TileMediator.h"

#include "match/board/GameBoardCell.h"
#include "match/board/Tile.h"
#include "match/board/TileSlot.h"
#include "match/players/Player.h"

void TileMediator::PlaceTileIn(Tile& tile, GameBoardCell* cell) {
  if (cell && cell->tile())
    throw std::runtime_error("CANNOT PLACE A TILE IN A CELL WITH A TILE ALREADY IN IT!");
  // Follows the check, so that a refused move leaves the tile where it was.
  RemoveTileFromHolder(tile);
  tile.setCellFromMediator(cell);
  if (cell) cell->setTileFromMediator(&tile);
  OnTilePlacedInCellOrSlot(tile);
}

void TileMediator::PlaceTileIn(Tile& tile, TileSlot* slot) {
  if (slot && slot->tile())
    throw std::runtime_error("CANNOT PLACE A TILE IN A SLOT WITH A TILE ALREADY IN IT!");
  RemoveTileFromHolder(tile);
  tile.setSlotFromMediator(slot);
  if (slot) slot->setTileFromMediator(&tile);
  OnTilePlacedInCellOrSlot(tile);
}

void TileMediator::Displace(Tile& tile, GameBoardCell& cell) {
  // Otherwise the tile would be taken out and laid back, with events for a move that changes
  // nothing.
  if (cell.tile() == &tile) return;
  if (cell.tile()) RemoveTileFromHolder(*cell.tile());
  PlaceTileIn(tile, &cell);
}

void TileMediator::Displace(Tile& tile, TileSlot& slot) {
  if (slot.tile() == &tile) return;
  if (slot.tile()) RemoveTileFromHolder(*slot.tile());
  PlaceTileIn(tile, &slot);
}

void TileMediator::RemoveTileFromHolder(Tile& tile) {
  if (TileSlot* slot = tile.slot()) {
    slot->setTileFromMediator(nullptr);
    tile.setSlotFromMediator(nullptr);
  }
  if (GameBoardCell* cell = tile.cell()) {
    cell->setTileFromMediator(nullptr);
    tile.setCellFromMediator(nullptr);
  }
}

void TileMediator::DiscardTile(Tile& tile, bool sendToGrave) {
  RemoveTileFromHolder(tile);
  tile.discardFromMediator(sendToGrave);
  OnTiledDiscarded();
}

void TileMediator::WasPlayed(Tile& tile) {
  // flagWasPlayedFromMediator uses the cell without asking whether there is one.
  if (tile.slot() || !tile.cell() || !tile.inHand())
    throw std::runtime_error(
        "You cannot play a tile that is in a slot, not in a cell or already played");
  tile.flagWasPlayedFromMediator();
}

void TileMediator::ChangeOwner(Tile& tile, Player& player) {
  Player& former = tile.player();
  if (&former == &player) return;
  // First: its id is its place in the list of its owner, and listeners ask for it.
  player._tiles.push_back(&tile);
  tile.setPlayerFromMediator(player);
  // Later tiles of the former owner move down by one: when tile 2 leaves, tile 5 becomes 4.
  std::erase(former._tiles, &tile);
}
