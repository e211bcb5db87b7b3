/*
 * Picks a cell for each piece of loot and sends the choice as a room event instead of changing the
 * cell here; the count of finds restarts before each turn.
 */
#include "match/board/LootManager.h"

#include <algorithm>

#include "engine/names/Class.h"
#include "match/board/GameBoardManager.h"
#include "match/events/SocketQueue.h"
#include "match/flow/MatchState.h"

void LootManager::describe(Class<LootManager>& c) {
  c.operation("disableInitialLoot", &LootManager::disableInitialLoot);
  c.operation("hideClubTile", &LootManager::hideClubTile)
      .operation("hidePuzzlePiece", &LootManager::hidePuzzlePiece);
}

void LootManager::create() {
  node().need<MatchState>().onPreTurn.listen(this, [this](Turn&) { _lootThisTurn = 0; });
}

void LootManager::hideLoot(Loot::LootType lootType) {
  const GameBoard& board = node().need<GameBoardManager>().gameBoard();
  // With two cells chosen it asks for three, so one is left even if both come back. When none is
  // left, nothing is sent.
  for (GameBoardCell* cell : board.findCellsForHiding(int(_chosenCells.size()) + 1)) {
    if (std::ranges::count(_chosenCells, cell->id())) continue;
    _chosenCells.push_back(cell->id());
    node().need<SocketQueue>().send(SocketQueue::EventCode::HideLoot,
                                    RoomValue::Ints{int(lootType), cell->id()}, true);
    return;
  }
}
