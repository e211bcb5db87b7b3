/*
 * Keeps the state of one cell, such as its tile, special, loot, trap and wall, and passes changes
 * on to its visual. The visual may be absent: the state then changes all the same and only the
 * display is skipped. Questions about cells nearby go through the board, which knows where the
 * grid ends.
 */
#include "match/board/GameBoardCell.h"

#include <algorithm>

#include "core/root/Context.h"
#include "match/board/GameBoard.h"
#include "match/board/Tile.h"
#include "match/turns/RoundManager.h"

GameBoardCell::GameBoardCell(GameBoard& board, int id, int col, int row, Special special)
    : _gameBoard(board), _id(id), _col(col), _row(row), _special(special) {}

GameBoardCell* GameBoardCell::beside(int cols, int rows) const {
  return _gameBoard.getCell(_col + cols, _row + rows);
}

std::vector<GameBoardCell*> GameBoardCell::neighbors() const {
  // Beyond the edge beside() gives null. Without those, a corner cell of a larger board has two
  // neighbors.
  std::vector<GameBoardCell*> cells{beside(-1, 0), beside(1, 0), beside(0, -1), beside(0, 1)};
  std::erase(cells, nullptr);
  return cells;
}

// A tile laid but not yet played does not count, and so not for touchesPlayedTile() either.
bool GameBoardCell::hasPlayedTile() const { return _tile && _tile->played(); }

bool GameBoardCell::touchesPlayedTile() const {
  return std::ranges::any_of(neighbors(), &GameBoardCell::hasPlayedTile);
}

void GameBoardCell::setTileFromMediator(Tile* tile) {
  _tile = tile;
  if (visual) visual->tileWasSet(tile);
}

void GameBoardCell::setSpecial(Special special, bool showAtOnce) {
  _special = special;
  // Told even when nothing is to be shown yet, and after the new value is in place.
  OnSpecialChanged(*this, special);
  if (showAtOnce && visual) visual->setSpecial(special);
}

int GameBoardCell::multiplier(Special doubling, Special tripling) const {
  // A bonus is used up by the first word across it.
  if (!_tile || !_tile->inHand()) return 1;
  // Asked with DoubleWord and TripleWord, a TripleWord cell gives 3; asked with the two letter
  // bonuses it gives 1.
  return _special == doubling ? 2 : _special == tripling ? 3 : 1;
}

void GameBoardCell::setLoot(std::shared_ptr<Loot> loot, bool showAtOnce) {
  _loot = std::move(loot);
  // Null empties the cell; the visual is told only of real loot.
  if (_loot && showAtOnce && visual) visual->addLoot(*_loot);
}

void GameBoardCell::hideTrap() {
  _trapped = true;
  if (visual) visual->hideTrap(false);
}

void GameBoardCell::trapTrigger() {
  // The flag falls with or without a visual, so a trap goes off once and a second call does
  // nothing.
  if (std::exchange(_trapped, false) && visual) visual->detonateTrap();
}

// Each device counts for itself, so no event needs to take the wall down.
void GameBoardCell::setBlockedTurns(int amount, std::string blockerTemplate) {
  _turnListener = Context::Get<RoundManager>()->onTurnOver.add(this, [this] {
    // With an amount of 2 the first turn leaves 1, and the second leaves 0 and removes the art.
    // The test for more than 0 keeps later turns from counting on below zero.
    if (_blocked > 0 && --_blocked == 0 && visual) visual->removeBlockerArt();
  });
  _blockerTemplate = std::move(blockerTemplate);
  if (visual) visual->setBlockerArt();
  _blocked = amount;
}

// Only the letter is kept; seq just goes on to the visual.
void GameBoardCell::setGhostLetter(char16_t letter, int seq) {
  _ghostLetter = letter;
  if (visual) visual->addGhost(letter, seq);
}

void GameBoardCell::clearGhostLetter() {
  _ghostLetter.reset();
  if (visual) visual->clearGhost();
}

// Asked for once the board stands: later it shakes, and tiles would miss their cells.
void GameBoardCell::setOrigin() {
  // Without a visual the origin keeps its former value.
  if (visual) _origin = visual->transform().worldPosition();
}

void GameBoardCell::enabledDropZoneHighlight() {
  if (visual) visual->enabledDropZoneHighlight();
}

void GameBoardCell::disableDropZoneHighlight() {
  if (visual) visual->disableDropZoneHighlight();
}
