/*
 * Runs one drag of a tile: with() picks it up, frame() follows the finger, and exit() sends the
 * view home. During the player's turn the cell under the finger is marked as the drop cell; away
 * from the board, the player's own rack is rearranged in the model while the drag still goes on.
 * On release letGo() turns the drop cell into a move, a refusal or a return to the rack. The
 * socket queue's tile moves are held from with() until exit().
 */
#include <cstdlib>

#include "club_board/hand/SharedClubMaxTiles.h"
#include "core/root/Context.h"
#include "data/texts/Localization.h"
#include "match/board/GameBoardManager.h"
#include "match/board/Tile.h"
#include "match/board/TileMediator.h"
#include "match/board/TileSlot.h"
#include "match/events/SocketQueue.h"
#include "match/players/Player.h"
#include "match/turns/LocalTurnManager.h"
#include "match_screen/board/SharedGameBoardCell.h"
#include "match_screen/board/SharedTile.h"
#include "match_screen/board/SharedTileSlot.h"
#include "match_screen/touch/PlayTouchStates.h"
#include "presentation/sound/SoundPlayer.h"

using StateDragTile = PlayTouchManager::StateDragTile;

static const LocalTurnManager& myTurns() { return *Context::Get<LocalTurnManager>(); }

// On both devices.
static void moveTile(Tile& tile, auto& slotOrCell) {
  TileMediator::Displace(tile, slotOrCell);
  Context::Get<SocketQueue>()->sendTileMove(tile);
}

bool StateDragTile::CanDrag(const Tile& tile) {
  // Restricted movement pins down only tiles on the board; those on the rack can still be sorted.
  const bool submitted = tile.cell() && myTurns().restrictTileMovement();
  return tile.inHand() && !tile.isLocked() && tile.player().isLocallyControlled() && !submitted;
}

void StateDragTile::with(SharedTile& view) {
  _sharedTile = view;
  _tile = view.tile();
  SoundPlayer::PlaySound("sfxTilePickup");
  Context::Get<SocketQueue>()->holdTileMoves();
  // Puts the tile under the finger at once. This may already end the drag, so nothing should
  // follow it here.
  frame();
}

void StateDragTile::frame() {
  const bool wasTaken = !CanDrag(*_tile);  // by a spell, out of the player's fingers
  if (wasTaken) return manager().toIdle();
  if (!finger()) {
    // Must come before toIdle(): exit() clears the drop cell and flies the view to wherever the
    // model has the tile by then.
    letGo();
    return manager().toIdle();
  }
  _sharedTile->pickUp();  // again and again: a recall at the end of the turn would fly it away
  _sharedTile->node().setWorldPosition(fingerAt(0));
  SharedGameBoardCell* over = nullptr;
  // Out of turn no cell is looked for, so the rack can still be sorted meanwhile.
  if (myTurns().isMyTurn())
    over = viewUnderFinger<SharedGameBoardCell>([](const auto&) { return true; });
  setDropCell(over ? over->cell() : nullptr);
  if (!over) checkSlotZone();
}

// However the drag ends, the tile goes to where the model has it.
void StateDragTile::exit() {
  if (node().dying()) return;
  Context::Get<SocketQueue>()->releaseTileMoves();
  if (!_sharedTile) return;
  setDropCell(nullptr);
  _sharedTile->fastToHome(false, true);
}

void StateDragTile::setDropCell(GameBoardCell* cell) {
  if (_dropCell == cell) return;
  if (_dropCell) _dropCell->disableDropZoneHighlight();
  _dropCell = cell;
  if (_dropCell) _dropCell->enabledDropZoneHighlight();
}

// The tiles between that slot and the nearest gap each move up by one.
static void vacate(const TileSlot& wanted) {
  const auto& slots = wanted.player().tileSlots();
  const TileSlot* gap = nullptr;
  // Ids also serve as indices into tileSlots() below, so both have to agree.
  auto away = [&](const TileSlot* slot) { return std::abs(slot->id() - wanted.id()); };
  for (const TileSlot* slot : slots)
    if (!slot->tile() && (!gap || away(slot) < away(gap))) gap = slot;
  if (!gap) return;
  const int step = gap->id() < wanted.id() ? 1 : -1;
  // Starts at the gap, so each target is empty when its tile arrives. With the gap at 2 and slot 5
  // wanted, 3 goes to 2, 4 to 3 and 5 to 4. The slots passed all hold a tile, or one of them would
  // be the nearer gap. If the wanted slot is itself empty, nothing moves.
  for (int id = gap->id(); id != wanted.id(); id += step) {
    Tile& neighbour = *slots[size_t(id + step)]->tile();
    moveTile(neighbour, *slots[size_t(id)]);
    neighbour.flyHome();
  }
}

void StateDragTile::checkSlotZone() {
  auto* over = viewUnderFinger<SharedTileSlot>(
      [&](const SharedTileSlot& view) { return &view.slot()->player() == &_tile->player(); });
  if (!over || over->slot() == _tile->slot()) return;
  // Taken out first so that its own old slot counts as a gap; on a full rack vacate() would
  // otherwise find none.
  TileMediator::RemoveTileFromHolder(*_tile);
  vacate(*over->slot());
  moveTile(*_tile, *over->slot());
}

void StateDragTile::letGo() {
  // The turn can end between the last marked cell and the release, so it is asked again.
  if (!_dropCell || !myTurns().isMyTurn()) return dropBesideTheBoard();
  if (_dropCell == _tile->cell()) return;
  if (accepts(*_dropCell))
    dropOn(*_dropCell);
  else
    _sharedTile->refuse();
}

bool StateDragTile::accepts(const GameBoardCell& cell) const {
  if (cell.hasPlayedTile() || cell.blocked() || myTurns().restrictTileMovement()) return false;
  // The player's own unplayed tile is no obstacle, since dropOn() can swap it.
  if (cell.tile() && &cell.tile()->player() != &_tile->player()) return false;
  return !Context::Get<GameBoardManager>()->isForceGhosting() ||
         cell.ghostLetter() == _tile->letter();
}

// A tile that lies there changes places with it, or goes back to the rack.
void StateDragTile::dropOn(GameBoardCell& cell) {
  Tile* other = cell.tile();
  // Read before the move, which changes the cell of the dragged tile.
  GameBoardCell* from = _tile->cell();
  moveTile(*_tile, cell);
  if (!other) return;
  if (from)
    moveTile(*other, *from);
  else if (TileSlot* slot = other->neareastEmptySlot())
    moveTile(*other, *slot);
  other->flyHome();
}

void StateDragTile::dropBesideTheBoard() {
  constexpr float aboveTheRack = -3.5f;  // a height in the world
  const Node& tile = _sharedTile->node();
  // Out of turn, a tile released at height -3 sets off the buzzer and the message, one at -4 does
  // not. Both go on to the slot search below.
  if (!myTurns().isMyTurn() && tile.worldPosition().y > aboveTheRack) {
    SoundPlayer::PlaySound("sfxClubTileBuzzer", 0.6f);
    SharedClubMaxTiles::Over(tile, {}, localized("It's not your turn!"));
  }
  TileSlot* slot = _tile->neareastEmptySlot();
  if (slot && slot != _tile->slot()) moveTile(*_tile, *slot);
}
