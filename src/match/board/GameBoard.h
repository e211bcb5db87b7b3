#pragma once
#include <deque>
#include <functional>
#include <vector>

#include "match/board/GameBoardCell.h"

class SharedGameBoard;

// The grid of a match. A cell's id is row x cols + col; rows count upwards.
class GameBoard : public Object {
 public:
  using Cells = std::vector<GameBoardCell*>;

  explicit GameBoard(int typeId);  // a row of "gameboards"
  GameBoard(const GameBoard&) = delete;

  Ref<SharedGameBoard> visual;

  int rows() const { return _rows; }
  int cols() const { return _cols; }
  const Cells& cells() const { return _byId; }
  GameBoardCell& getCell(int id) const;            // throws for an unknown one
  GameBoardCell* getCell(int col, int row) const;  // none outside

  // At random, and so different on the two devices: who asks sends the ids.
  // At least one, if any qualifies.
  // Without special, loot and played tile, off the middle row and column.
  Cells findCellsForHiding(int count) const;
  Cells findRandomCellsWithNoSpecial(int count) const;           // and without a tile
  Cells findRandomCellsWithNoSpecialOrLoot(int count) const;     // likewise
  GameBoardCell* findRandomCellWithNoSpecialOrAdjacent() const;  // empty, and beside no played tile

 private:
  Cells findPlain(int count, const std::function<bool(const GameBoardCell&)>& fits) const;

  int _rows = 0, _cols = 0;
  std::deque<GameBoardCell> _cells;
  Cells _byId;
};
