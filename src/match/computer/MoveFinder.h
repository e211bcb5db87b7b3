#pragma once
#include <array>
#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "base/Random.h"

class WordIndex;

// Finds moves on a copy of the board, so that any thread can do it. Rows grow upwards: a vertical
// word reads from the higher row to the lower.
namespace MoveFinder {
struct Cell;

struct Tile {
  char16_t letter;
  int value;
  int reference;  // the id of the real tile; 0 on the board
  bool startedInHand;
  Cell* cell = nullptr;

  void setCellFromMediator(Cell* to) { cell = to; }
};

struct Cell {
  int col, row;
  Tile* tile = nullptr;
  float wordMult = 1, letterMult = 1;
  bool blocked = false;
  int pointBonus = 0;

  void addWordMult(float factor) { wordMult *= factor; }
  void addLetterMult(float factor) { letterMult *= factor; }
  void addPointBonus(int bonus) { pointBonus += bonus; }
  void setBlocked() { blocked = true; }
  void setTileFromMediator(Tile* to) { tile = to; }
};

// The copy of the board and of one hand.
class MoveFinderStruct {
 public:
  MoveFinderStruct(int cols, int rows);
  // Tiles and cells point at each other, so it is never copied.
  MoveFinderStruct(MoveFinderStruct&&) = default;

  void addTileToHand(char16_t letter, int value, int reference);
  void addTileToBoard(char16_t letter, int value, int col, int row);
  void addAvailableStartPosition(int col, int row);
  void addLetterMultiplier(int col, int row, float multiplier);
  void addWordMultiplier(int col, int row, float multiplier);
  void addPointBonus(int col, int row, int bonus);
  void addBlocked(int col, int row);

  // None outside the grid.
  Cell* cell(int col, int row) {
    if (col < 0 || col >= cols || row < 0 || row >= rows) return nullptr;
    return &cells[size_t(row * cols + col)];
  }
  // So many steps on in reading order.
  Cell* along(const Cell& from, bool vertical, int steps) {
    return vertical ? cell(from.col, from.row - steps) : cell(from.col + steps, from.row);
  }

  const int cols, rows;
  std::vector<Cell> cells;  // row by row
  std::deque<Tile> hand, board;
  std::vector<Cell*> startPositions;
};

// Points into the copy in which it was found.
struct PossibleMove {
  std::vector<std::pair<const Tile*, const Cell*>> data;  // in the order of the hand
  std::string word;                                       // the main word
  bool isVertical = false;
  int points = -1;                  // ranks moves and is not their score; -1 until valued
  const Cell* firstCell = nullptr;  // of the main word; none until valued

  // Takes the tiles of the hand that lie on a cell.
  void setValues(const std::deque<Tile>& handState, std::string word, bool isVertical);
  int placedtiles() const { return int(data.size()); }
  std::vector<int> serialize() const;  // reference, column and row of each tile
  std::optional<std::array<int, 2>> tileDestination(int tileReference) const;  // column and row
  bool isPartOfMove(int tileReference) const { return tileDestination(tileReference).has_value(); }
  std::string toString() const;
};

enum class MoveType {
  AbsoluteBest,
  Random,   // not valued
  BestOf,   // of so many that are drawn at random
  BadMove,  // worth little, but of more than one tile if that can be
};

class MoveFinder {
 public:
  // None when there is no move. The copy is left as it was given.
  static std::optional<PossibleMove> FindMoves(MoveFinderStruct& s, MoveType moveType, int bestOf,
                                               const WordIndex& words, Random& random);

  static void PutTileInCell(Tile& tile, Cell& cell);
  static void RemoveTileFromCell(Tile& tile);
};
}  // namespace MoveFinder
