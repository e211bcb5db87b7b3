/*
 * Turns orders for cells and tiles into a queue of small steps and works them off in frame(), up
 * to a fixed effort each time. A step may put further steps at the head of the queue, so an order
 * is unfolded only when its turn comes and is finished before the callback queued behind it. Tiles
 * are compared with the loader's boardInfo as it is at that moment, and a board of another type
 * has its grid rebuilt first.
 */
#include "club_board/board/ClubBoardFactory.h"

#include <algorithm>
#include <map>
#include <set>

#include "club_board/board/ClubBoard.h"
#include "club_board/board/ClubBoardCell.h"
#include "club_board/board/ClubBoardLoader.h"
#include "club_board/board/ClubMediator.h"
#include "club_board/board/ClubTile.h"
#include "club_board/views/SharedClubBoard.h"
#include "club_board/views/SharedClubBoardBackground.h"
#include "club_board/views/SharedClubBoardCell.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"

// Counted, not timed: what a view costs is mostly spent later in the frame, when it is first laid
// out. The grid has hundreds of cells.
static constexpr int effortOfAFrame = 48, effortOfACell = 1, effortOfATile = 6;

static int wholeOf(const Value& map, const char* key) { return map[key].toInt().value_or(0); }

void ClubBoardFactory::describe(Class<ClubBoardFactory>&) {}

ClubBoard& ClubBoardFactory::board() const { return node().need<ClubBoard>(); }

void ClubBoardFactory::frame() {
  // A frame takes 48 cells or 8 tiles. The effort is checked before a step, not after, so a tile
  // begun at 47 brings it to 53. Steps of effort 0 only unfold others or call back.
  for (int spent = 0; spent < effortOfAFrame && working();) {
    // Taken out of the queue before it runs, because run() may insert at the front and would
    // invalidate a reference into it.
    const Step step = std::move(_steps.front());
    _steps.pop_front();
    spent += step.effort;
    step.run();
  }
}

// The new steps keep their own order and come before everything that already waits.
void ClubBoardFactory::doFirst(Steps steps) {
  _steps.insert(_steps.begin(), steps.begin(), steps.end());
}

// --- Cells ---

void ClubBoardFactory::populateCells(int boardType, Action callback) {
  _steps.push_back({0, [=, this] { doFirst(gridSteps(boardType)); }});
  _steps.push_back({0, std::move(callback)});
}

ClubBoardFactory::Steps ClubBoardFactory::gridSteps(int boardType) {
  auto type = TypeSelect::Select("gameboards_club", boardType);
  const Value specialCells = type->getJsonList("special_cells");
  // The table's "row" is the column, its "col" the row.
  std::map<std::pair<int, int>, Value> specials;
  for (const Value& cell : specialCells.list())
    specials[{wholeOf(cell, "row"), wholeOf(cell, "col")}] = cell["special"];

  // The old grid goes before the new measures are set. This happens in one go, while the new cells
  // are spread over the steps.
  clearGrid();
  _boardType = boardType;
  board().cols = type->getInt("col");
  board().rows = type->getInt("row");
  board().cells.resize(size_t(board().cols));
  Steps steps;
  for (int col = 0; col < board().cols; ++col)
    for (int row = 0; row < board().rows; ++row)
      steps.push_back({effortOfACell,
                       [=, this, special = specials[{col, row}]] { addCell(col, row, special); }});
  return steps;
}

// Tiles leave before the cells they lie on: those of the hand return to their slots, the locked
// ones are deleted. The loop ends only because deleteTile() takes the tile off `tilesBoard`.
void ClubBoardFactory::clearGrid() {
  board().slots->recall();
  while (!board().tilesBoard.empty()) board().tilesBoard.back()->deleteTile();
  for (Node* view : board().sharedClubBoard->node().children()) destroy(view);
  board().cells.clear();
}

void ClubBoardFactory::addCell(int col, int row, const Value& special) {
  auto cell = std::make_shared<ClubBoardCell>(board(), col, row, special);
  auto view = SharedClubBoardCell::Make(*cell);
  cell->addCell(*view);
  view->node().setParent(&board().sharedClubBoard->node());
  view->node().setPosition(getPhyiscalPosition(col, row));
  // The index in the column has to equal the row. It does, since gridSteps() queues the rows of
  // each column in rising order.
  board().cells[size_t(col)].push_back(std::move(cell));
}

Vector ClubBoardFactory::getPhyiscalPosition(int col, int row) const {
  // Centres the grid on the origin, with 1.2 from cell to cell: of 15 columns, column 0 lies at (0
  // - 7) * 1.2 = -8.4 and column 7 at 0.
  return Vector{float(col) - float(board().cols - 1) / 2,
                float(row) - float(board().rows - 1) / 2} *
         1.2f;
}

// --- Tiles ---

void ClubBoardFactory::addTiles(TileAnimation anim, float delay, float animationDelayTotal,
                                Action callback) {
  _steps.push_back({0, [=, this] {
                      // Read when the step runs, not when it was ordered, so a board that was
                      // loaded meanwhile is the one that gets shown.
                      const auto info = board().loader->boardInfo;
                      const Value tiles = info ? info->tiles : Value();
                      // With a delay of 0.1 and a total of 3, 20 tiles keep 0.1, while 60 come
                      // down to 3 / 60 = 0.05. Tiles that stand already are counted, too.
                      const float gap =
                          animationDelayTotal > 0 && tiles.size()
                              ? std::min(delay, animationDelayTotal / float(tiles.size()))
                              : delay;
                      // Wrapped in a step of its own, so that tileSteps() looks up its cells only
                      // after the grid steps, which are put in front of it next, have replaced the
                      // grid.
                      doFirst({{0, [=, this] { doFirst(tileSteps(tiles.list(), anim, gap)); }}});
                      if (info && info->boardType && info->boardType != _boardType)
                        doFirst(gridSteps(info->boardType));  // another week
                    }});
  if (callback) _steps.push_back({0, std::move(callback)});
  _steps.push_back({0, [this] { board().clubBoardBackground->loaded(); }});
}

// Tiles that the server does not tell go first, then the new ones come. Those that stand already
// stay as they are.
ClubBoardFactory::Steps ClubBoardFactory::tileSteps(const List& tiles, TileAnimation anim,
                                                    float delay) {
  std::set<const ClubTile*> confirmed;
  Steps steps;
  for (const Value& told : tiles) {
    const ClubBoardCell* cell = board().getCell(wholeOf(told, "col"), wholeOf(told, "row"));
    if (!cell) continue;
    // Another letter on the cell is not confirmed: its tile is deleted below, and the new one is
    // queued here.
    if (cell->holdsLockedTile() && cell->tile->letterId == wholeOf(told, "letter")) {
      cell->tile->userId = wholeOf(told, "user");
      confirmed.insert(cell->tile.get());
    } else {
      // The number of steps so far is the tile's place among the new ones, so the third waits
      // twice the gap. Deletions are added only after this loop and do not count.
      steps.push_back({effortOfATile, [=, this, wait = delay * float(steps.size())] {
                         addTile(told, anim, wait);
                       }});
    }
  }
  // Put in front, because addTile() gives up on a cell that still holds a locked tile.
  for (ClubTile* tile : board().tilesBoard)
    if (!confirmed.contains(tile))
      steps.push_front({effortOfACell, later(tile, [tile] { tile->deleteTile(); })});
  return steps;
}

// A letter that the player has laid there, but not submitted, goes back to the hand.
void ClubBoardFactory::addTile(const Value& told, TileAnimation anim, float delay) {
  // Not checked for null: tileSteps() has found the cell, and an order that rebuilds the grid
  // waits until these steps are done.
  ClubBoardCell& cell = *board().getCell(wholeOf(told, "col"), wholeOf(told, "row"));
  // A tile may have been locked here since the step was queued, such as one that the player
  // submitted between two frames.
  if (cell.holdsLockedTile()) return;
  if (ClubTile* pending = cell.tile.get())
    ClubMediator::AssignTileToSlot(*pending, board().slots->getClosestSlot(*pending),
                                   TileAnimation::Normal, false);
  ClubMediator::AssignTileToCell(
      board().addTileBoard(wholeOf(told, "letter"), wholeOf(told, "user")), cell, anim, delay);
}
