/*
 * Moves tiles between slots and cells so that both sides of a link agree: a tile names its place
 * and the place names its tile. An assignment first settles who is already there, then clears the
 * old links, sets the tile's record and view, and writes the link of the place. Swaps and slides
 * are built from such assignments. Those that move a tile end in updateTiles, which gathers them
 * into one onTilePlayed; ClearTile alone gives no notice.
 */
#include "club_board/board/ClubMediator.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "club_board/board/ClubBoard.h"
#include "club_board/board/ClubBoardCell.h"
#include "club_board/board/ClubBoardManager.h"
#include "club_board/board/ClubBoardSlots.h"
#include "club_board/board/ClubTile.h"
#include "engine/scene/App.h"

static ClubBoardSlots& clubHand() { return *ClubBoardManager::Board()->slots; }

// A tile that was there takes the other's slot, or the nearest free one when this tile comes from
// the board.
void ClubMediator::AssignTileToSlot(ClubTile& tile, ClubTileSlot& slot, TileAnimation anim,
                                    bool playSound) {
  if (ClubTile* occupant = slot.tile.get(); occupant && occupant != &tile) {
    const TileAnimation swap = anim == TileAnimation::Shuffle ? anim : TileAnimation::Normal;
    if (tile.slot) return SwapTiles(*occupant, tile, swap, playSound);
    ClearTile(*occupant);
    slot.tile = tile;  // so that the search passes it over
    AssignTileToSlot(*occupant, clubHand().getClosestSlot(*occupant), TileAnimation::Shuffle,
                     playSound);
  }
  // Clearing comes before setSlot, since it wipes both of the tile's links and would erase the new
  // one.
  ClearTile(tile);
  tile.setSlot(slot, anim, playSound);
  slot.tile = tile;
  updateTiles();
}

void ClubMediator::AssignTileToCell(ClubTile& tile, ClubBoardCell& cell, TileAnimation anim,
                                    float animationDelay) {
  if (cell.holdsLockedTile() || cell.tile == &tile) return tile.sendHome();
  if (cell.tile) return SwapTiles(tile, *cell.tile, TileAnimation::Normal, true);
  ClearTile(tile);
  tile.setCell(cell, anim, animationDelay);
  cell.tile = tile;
  updateTiles();
}

void ClubMediator::SwapTiles(ClubTile& tile1, ClubTile& tile2, TileAnimation anim, bool playSound) {
  auto put = [&](ClubTile& tile, ClubBoardCell* cell, ClubTileSlot* slot) {
    if (cell)
      AssignTileToCell(tile, *cell, anim, 0);
    else
      AssignTileToSlot(tile, *slot, anim, playSound);
  };
  ClubBoardCell *cell1 = tile1.cell.get(), *cell2 = tile2.cell.get();
  ClubTileSlot *slot1 = tile1.slot.get(), *slot2 = tile2.slot.get();
  // Both places were read before this, as clearing forgets them. With both empty, the assignments
  // below find no occupant and don't lead back into a swap.
  ClearTile(tile1);
  ClearTile(tile2);
  put(tile2, cell1, slot1);
  put(tile1, cell2, slot2);
}

void ClubMediator::MakeRoom(ClubTile& held, ClubTileSlot& wanted) {
  auto& slots = clubHand().slots;
  const auto to =
      std::ranges::find_if(slots, [&](const ClubTileSlot& slot) { return &slot == &wanted; });
  // The free slot nearest to it, which may be the one that the held tile still has.
  auto gap = slots.end();
  for (auto slot = slots.begin(); slot != slots.end(); ++slot) {
    const bool free = !slot->full() || slot->tile == &held;
    if (free && (gap == slots.end() || std::abs(slot - to) < std::abs(gap - to))) gap = slot;
  }
  if (gap == slots.end()) return;

  const bool losesSlot = gap->full();
  if (losesSlot) ClearTile(held);
  // With slot 1 wanted and slot 4 free, the tiles of 3, 2 and 1 move one place to the right in
  // that order, so each lands in a slot that has just become empty.
  for (const int step = gap < to ? 1 : -1; gap != to; gap += step)
    AssignTileToSlot(*gap[step].tile, *gap, TileAnimation::Slide, true);
  if (!losesSlot) return;
  held.slot = wanted;  // its view stays with the finger
  wanted.tile = held;
}

void ClubMediator::ClearTile(ClubTile& tile) {
  if (tile.slot) tile.slot->tile = nullptr;
  if (tile.cell) tile.cell->tile = nullptr;
  tile.slot = nullptr;
  tile.cell = nullptr;
}

void ClubMediator::DiscardTile(ClubTile& tile) {
  ClearTile(tile);
  updateTiles();
}

void ClubMediator::updateTiles() {
  if (std::exchange(_updateTiles.get(), true)) return;
  nextFrame([] {
    // Lowered before the event, so that a listener that moves tiles gets a notice of its own in a
    // later frame.
    _updateTiles = false;
    onTilePlayed();
  });
}
