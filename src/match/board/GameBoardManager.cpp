/*
 * Packs the places of all tiles into bytes, moves tiles to match such bytes, and shows a suggested
 * word as ghost letters on the board. Reading is kept apart from moving: readPlaces checks the
 * whole list, and setTilePlacements touches a tile only once that has succeeded. The moves go
 * through TileMediator, so that tile, slot and cell stay in step. The ghost methods share
 * _ghostCells, which ghostWord refills and the counting and dragonator methods read. create has to
 * run before the board is used, as gameBoard throws until then.
 */
#include "match/board/GameBoardManager.h"

#include <algorithm>
#include <optional>

#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Stack.h"
#include "match/board/Letters.h"
#include "match/board/Tile.h"
#include "match/board/TileMediator.h"
#include "match/board/TileSlot.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/RoundManager.h"
#include "match/words/TurnValidation.h"
#include "match_screen/touch/SharedGhostDragonator.h"

namespace {

// Closes the block of one player. It stands where a tile id could stand, so 255 can't be an id.
constexpr uint8_t endOfPlayer = 255;

// Where a tile is to lie: in a slot, on a cell, or nowhere.
struct TilePlace {
  Tile* tile;
  TileSlot* slot = nullptr;
  GameBoardCell* cell = nullptr;

  bool holdsAlready() const { return tile->slot() == slot && tile->cell() == cell; }
};

// The entry is three bytes, which the caller has to make sure of: tile id, holder type, holder id.
// So 4, 2, 17 asks for tile 4 on cell 17. Each id is held against the size of its list before it
// is used as an index, and an unknown holder type ends in none.
std::optional<TilePlace> readPlace(const uint8_t* entry, const Player& player,
                                   const GameBoard& board) {
  size_t tileId = entry[0], holderId = entry[2];
  auto holder = Tile::Holder(entry[1]);
  if (tileId >= player.tiles().size()) return {};
  TilePlace place{player.tiles()[tileId]};
  if (holder == Tile::Holder::Slot && holderId < player.tileSlots().size())
    place.slot = player.tileSlots()[holderId];
  else if (holder == Tile::Holder::Cell && holderId < board.cells().size())
    place.cell = board.cells()[holderId];
  else if (holder != Tile::Holder::None)
    return {};
  // What is part of the board or discarded is named too, and has to be where it is.
  bool movable = place.tile->inHand() && !(place.cell && place.cell->hasPlayedTile());
  // A played tile passes when its entry names the cell it lies on and fails with any other place.
  // A tile in hand fails when it is sent to a cell whose tile has been played.
  return movable || place.holdsAlready() ? std::optional(place) : std::nullopt;
}

// None when anything is wrong with them.
std::optional<std::vector<TilePlace>> readPlaces(const GameBoardManager::Placements& bytes,
                                                 const Player* only, const Node& context) {
  const GameBoard& board = context.need<GameBoardManager>().gameBoard();
  std::vector<TilePlace> places;
  // Reading the player's id moves past it, and the loop's own step moves past the closing 255. An
  // empty list is valid and yields no places.
  for (size_t at = 0; at < bytes.size(); ++at) {
    const Player* player = context.need<LocalPlayerManager>().findPlayer(bytes[at++]);
    if (!player) return {};
    // A whole entry needs at least one more byte behind it, the end mark. In 7, 0, 1, 3, 255 the
    // entry at 1 is read since 1 + 3 < 5; then the 255 at 4 ends the block.
    for (; at + 3 < bytes.size() && bytes[at] != endOfPlayer; at += 3) {
      // Entries of the other player are stepped over unchecked, though that player's id and end
      // mark must still be right.
      if (only && only != player) continue;
      auto place = readPlace(&bytes[at], *player, board);
      if (!place) return {};
      places.push_back(*place);
    }
    if (at == bytes.size() || bytes[at] != endOfPlayer) return {};
  }
  return places;
}

}  // namespace

void GameBoardManager::describe(Class<GameBoardManager>& c) {
  c.operation("ghostWord", &GameBoardManager::ghostWord)
      .operation("clearGhost", &GameBoardManager::clearGhost);
  c.operation("ghostRequirementsMet", &GameBoardManager::ghostRequirementsMet);
  c.operation("hasGhostedLetters", &GameBoardManager::hasGhostedLetters);
  c.operation("highlightStartTile", &GameBoardManager::highlightStartTile);
  c.operation("highlightBonusCells", &GameBoardManager::highlightBonusCells);
  c.operation("ghostDragonator", &GameBoardManager::ghostDragonator);
  c.operation("ghostDragonatorAll", &GameBoardManager::ghostDragonatorAll);
  c.property("isGhosting", &GameBoardManager::isGhosting);
}

void GameBoardManager::create() {
  _gameBoard = std::make_shared<GameBoard>(1);
  node().need<RoundManager>().onPostTurnEntered.listen(this, [this](Turn&) { clearGhost(); });
}

GameBoard& GameBoardManager::gameBoard() const {
  if (!_gameBoard) throw std::runtime_error("There is no board");
  return *_gameBoard;
}

GameBoardManager::Placements GameBoardManager::serializeTilePlacements() const {
  Placements bytes;
  for (const Player* player : node().need<LocalPlayerManager>().players()) {
    bytes.push_back(uint8_t(player->playerId()));
    // Counting along gives the same number as the tile's own id(), without searching the list for
    // each tile.
    for (uint8_t id = 0; const Tile* tile : player->tiles()) {
      // Ids 0 to 254 fit; a tile after them would read as the end mark.
      if (id == endOfPlayer) break;
      for (uint8_t byte : {id++, uint8_t(tile->holderType()), tile->holderId()})
        bytes.push_back(byte);
    }
    bytes.push_back(endOfPlayer);
  }
  return bytes;
}

bool GameBoardManager::validTilePlacements(const Placements& placements, const Player* only) const {
  return readPlaces(placements, only, node()).has_value();
}

void GameBoardManager::setTilePlacements(const Placements& placements, const Player* only) {
  auto places = readPlaces(placements, only, node());
  if (!places) throw std::runtime_error("These placements do not fit the match");
  // A swap works in any order. If tiles A and B trade slots, placing A leaves B without a holder,
  // and B's own entry then puts it into the slot that A has left.
  for (const TilePlace& place : *places) {
    // Asked anew at this point, because an earlier entry may have pushed the tile out of a place
    // it held during the check. Tiles that stay don't fly.
    if (place.holdsAlready()) continue;
    if (place.cell)
      // Whatever lies there is named further on, or has no place any more.
      TileMediator::Displace(*place.tile, *place.cell);
    else if (place.slot)
      TileMediator::Displace(*place.tile, *place.slot);
    else
      TileMediator::RemoveTileFromHolder(*place.tile);
    place.tile->flyHome();
  }
}

void GameBoardManager::ghostWord(const std::string& word, int col, int row, bool horizontal,
                                 bool forced) {
  // Comes before the list is emptied, as it needs the old cells to take their letters away.
  clearGhost();
  _hasGhost = true;
  _forcedGhost = forced;
  _ghostCells.clear();
  for (char16_t letter : Letters::Of(word)) {
    GameBoardCell* cell = gameBoard().getCell(col, row);
    // The position moves on even when a letter is not shown, but seq counts only shown ones. If
    // the A of CAT is already played, C gets 0 and T gets 1.
    if (letter != ' ' && cell && !cell->hasPlayedTile()) {
      cell->setGhostLetter(letter, int(_ghostCells.size()));
      _ghostCells.push_back(cell);
    }
    // Row 0 is the lowest, so a word that runs down goes to smaller rows.
    if (horizontal)
      ++col;
    else
      --row;
  }
}

void GameBoardManager::clearGhost() {
  // A second call does nothing. _ghostCells stays filled until the next ghostWord, so the
  // dragonator methods still get the cells of the last word.
  if (!std::exchange(_hasGhost, false)) return;
  for (GameBoardCell* cell : _ghostCells) cell->clearGhostLetter();
}

// An empty ghostLetter equals no letter, so a cell without a ghost is not counted.
int GameBoardManager::ghostedLetters() const {
  return int(std::ranges::count_if(_ghostCells, [](GameBoardCell* cell) {
    return cell->tile() && cell->ghostLetter() == cell->tile()->letter();
  }));
}

bool GameBoardManager::ghostRequirementsMet() const {
  if (!isForceGhosting()) return true;
  // With three ghost cells and two of them filled this is false, however valid the placement is.
  return ghostedLetters() == int(_ghostCells.size()) &&
         node().need<TurnValidation>().validTilePlacement();
}

bool GameBoardManager::hasGhostedLetters(int count) const {
  // A count of 0 or less still asks for one letter.
  return ghostedLetters() >= std::max(count, 1);
}

void GameBoardManager::highlightStartTile() {
  const auto& cells = gameBoard().cells();
  auto start = std::ranges::find(cells, GameBoardCell::Special::Start, &GameBoardCell::special);
  if (start == cells.end() || !(*start)->visual) return;
  Ref<Node> view = (*start)->visual->transform();
  Ref<Stack> sorted = view->need<Stack>();
  // Above its neighbours while it is larger than its cell.
  int formerOrder = std::exchange(sorted->order, 100);
  Sequence show;
  show.append(Tween::Scale(view, 1.5f, 0.5f));
  // Full circles about one axis after another, so the view ends at the angle it began with.
  for (Vector turn : {Vector{0, 0, 360}, Vector{0, 360, 0}, Vector{360, 0, 0}})
    show.append(Tween::Turn(view, turn, 0.5f, Spin::Add));
  show.append(Tween::Scale(view, 1.f, 0.5f));
  show.then(later(sorted.get(), [sorted, formerOrder] { sorted->order = formerOrder; }));
}

void GameBoardManager::highlightBonusCells() {
  // Counts only cells that have a view, which leaves no gaps in the order of popping up.
  int seq = 0;
  for (GameBoardCell* cell : gameBoard().cells())
    if (cell->hasMultiplier() && cell->visual) cell->visual->popUp(seq++);
}

void GameBoardManager::ghostDragonator() { SharedGhostDragonator::Make(_ghostCells, false); }
void GameBoardManager::ghostDragonatorAll() { SharedGhostDragonator::Make(_ghostCells, true); }
