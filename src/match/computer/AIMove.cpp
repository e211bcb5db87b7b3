/*
 * Copies the board, the played tiles and one hand into a plain structure on the calling thread,
 * then searches that copy on a worker and hands the result back in a later frame. The two entry
 * points differ in loot value, move type, sample size and dictionary, and share the rest.
 * Ownership of the request moves from caller to worker to main thread, so the search itself
 * touches no live tile or cell.
 */
#include "match/computer/AIMove.h"

#include <algorithm>

#include "base/Log.h"
#include "base/Workers.h"
#include "core/helpers/SettingHelpers.h"
#include "core/root/Context.h"
#include "core/root/Game.h"
#include "engine/scene/App.h"
#include "match/board/GameBoardManager.h"
#include "match/board/Tile.h"
#include "match/players/LocalPlayerManager.h"
#include "match/words/TurnValidation.h"

namespace {
using MoveFinder::MoveFinderStruct;
using MoveFinder::MoveType;

Workers& searches = *new Workers;  // they may still run when the process ends

// A cell gives one premium at most: loot on a multiplier cell is not counted. The start mark
// stands outside that chain and can go with a premium.
void copyFreeCell(MoveFinderStruct& copy, const GameBoardCell& cell, int lootValue) {
  using enum GameBoardCell::Special;
  int col = cell.col(), row = cell.row();
  auto special = cell.special();
  if (special == Start) copy.addAvailableStartPosition(col, row);
  if (special == DoubleLetter || special == TripleLetter)
    copy.addLetterMultiplier(col, row, special == DoubleLetter ? 2 : 3);
  else if (special == DoubleWord || special == TripleWord)
    copy.addWordMultiplier(col, row, special == DoubleWord ? 2 : 3);
  else if (cell.loot())
    copy.addPointBonus(col, row, lootValue);
}

MoveFinderStruct snapshot(const Player& player, int lootValue) {
  const GameBoard& board = Context::Get<GameBoardManager>()->gameBoard();
  MoveFinderStruct copy(board.cols(), board.rows());
  for (Player* owner : Context::Get<LocalPlayerManager>()->players())
    for (Tile* tile : owner->tiles())
      if (tile->played())
        copy.addTileToBoard(tile->letter(), tile->value(), tile->cell()->col(),
                            tile->cell()->row());
  for (Tile* tile : player.tilesInHand())
    if (!tile->isLocked()) copy.addTileToHand(tile->letter(), tile->value(), tile->id());
  for (GameBoardCell* cell : board.cells()) {
    // Premiums and starts under a played tile are used up, so in later words that tile counts with
    // its bare value.
    if (!cell->hasPlayedTile()) copyFreeCell(copy, *cell, lootValue);
    if (cell->blocked()) copy.addBlocked(cell->col(), cell->row());
  }
  return copy;
}

struct MoveRequest {
  MoveFinderStruct copy;
  MoveType moveType;
  int bestOf;
  TurnValidation::Dictionaries list;
  AIMove::Callback callback;
  Random random;
  std::optional<MoveFinder::PossibleMove> move;

  void findWord() {
    // The move points into `copy`, so the request must live until the callback has returned.
    move = MoveFinder::MoveFinder::FindMoves(copy, moveType, bestOf, TurnValidation::Index(list),
                                             random);
  }
  void applyResults() { callback(move ? &*move : nullptr); }
};

void startSearch(MoveRequest made) {
  searches.startSteps([request = std::make_shared<MoveRequest>(std::move(made))]() mutable {
    // While the index still has to grow, the step ends here and asks for another; the search
    // starts only after that.
    if (TurnValidation::GrowIndex(request->list)) return true;
    request->findWord();
    // Handed over whole, so that what the callback holds is let go on the main thread.
    nextFrame([request = std::move(request)] { request->applyResults(); });
    return false;
  });
}
}  // namespace

void AIMove::Make(Player& player, int difficulty, Callback callback) {
  if (difficulty == BadMoves) Log::Debug("LOOKING FOR A BAD MOVE!");
  // The sample is capped by the setting: difficulty 5 with a setting of 3 draws 3 moves. BadMoves
  // gives 1, which that search ignores.
  startSearch(
      {snapshot(player, SettingHelpers::settingInt(Setting::ComputerLootValue)),
       difficulty == BadMoves ? MoveType::BadMove : MoveType::BestOf,
       std::max(1, std::min(difficulty, SettingHelpers::settingInt(Setting::ComputerMoveSample))),
       TurnValidation::Dictionaries::AI, std::move(callback)});
}

void AIMove::Suggest(Player& player, MoveType moveType, Callback callback) {
  startSearch({snapshot(player, 0), moveType, 1, TurnValidation::Dictionaries::SOWPODS,
               std::move(callback)});
}

void AIMove::AwaitSearches() { searches.wait(); }
