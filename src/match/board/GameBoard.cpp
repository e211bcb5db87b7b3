/*
 * Builds the grid of a match from its row in the "gameboards" table and picks random cells from
 * it. The cells live in a deque, and a list of pointers in id order serves lookups and searches.
 * Each search gives findPlain its own condition, on top of the shared one that a cell has no
 * special and is not blocked.
 */
#include "match/board/GameBoard.h"

#include "core/helpers/ConversionHelpers.h"
#include "core/helpers/RandomHelpers.h"
#include "data/tables/TypeSelect.h"
#include "engine/names/Convert.h"

namespace {

using Special = GameBoardCell::Special;

const Enumeration<Special> specialNames{{"None", Special::None},
                                        {"Start", Special::Start},
                                        {"DoubleLetter", Special::DoubleLetter},
                                        {"TripleLetter", Special::TripleLetter},
                                        {"DoubleWord", Special::DoubleWord},
                                        {"TripleWord", Special::TripleWord}};

Special specialAt(const Value& specials, int col, int row) {
  Special special = Special::None;
  // Runs through the whole list, so of two entries for one cell the last one wins. Entries that
  // are not maps are passed over.
  for (const Value& entry : specials.list())
    if (entry.isMap() && entry["row"].toInt() == row && entry["col"].toInt() == col)
      special = ConversionHelpers::ParseEnum<Special>(entry["special"]);
  return special;
}

}  // namespace

GameBoard::GameBoard(int typeId) {
  Held<TypeRow> type = TypeSelect::Select("gameboards", typeId);
  _rows = type->getInt("rows");
  _cols = type->getInt("cols");
  // Ids start at 0, so 256 cells end at 255, the largest byte. The product is taken in 64 bits so
  // that it cannot overflow.
  if (int64_t(_rows) * _cols > 256)
    throw std::runtime_error("The id of a cell has to fit into one byte");
  Value specials = type->getJsonList("special_cells");
  // Going row by row makes the place in _byId equal to the id: with 15 columns, column 3 of row 2
  // gets 2 x 15 + 3 = 33. A deque does not move its elements when it grows at the end, so the
  // pointers stay valid.
  for (int row = 0; row < _rows; ++row)
    for (int col = 0; col < _cols; ++col)
      _byId.push_back(
          &_cells.emplace_back(*this, row * _cols + col, col, row, specialAt(specials, col, row)));
}

// A negative id becomes a huge size_t, so at() throws for it too.
GameBoardCell& GameBoard::getCell(int id) const { return *_byId.at(size_t(id)); }

// Both coordinates are tested because with 15 columns, column 15 of row 2 would otherwise give 45,
// the first cell of row 3.
GameBoardCell* GameBoard::getCell(int col, int row) const {
  return col >= 0 && col < _cols && row >= 0 && row < _rows ? &getCell(row * _cols + col) : nullptr;
}

GameBoard::Cells GameBoard::findPlain(int count,
                                      const std::function<bool(const GameBoardCell&)>& fits) const {
  // A copy, since erasing and shuffling would ruin the order by id.
  Cells found = _byId;
  std::erase_if(found, [&](GameBoardCell* cell) {
    return cell->special() != Special::None || cell->blocked() || !fits(*cell);
  });
  RandomHelpers::Shuffle(found);
  // Asked for 0 it still gives one cell; asked for 5 with 3 left it gives 3.
  found.resize(std::min(found.size(), size_t(std::max(count, 1))));
  return found;
}

GameBoard::Cells GameBoard::findCellsForHiding(int count) const {
  // With 15 rows the middle one is row 7. A tile laid but not yet played does not rule a cell out
  // here, whereas the searches below refuse any tile.
  return findPlain(count, [this](const GameBoardCell& cell) {
    return !cell.loot() && !cell.hasPlayedTile() && cell.row() != _rows / 2 &&
           cell.col() != _cols / 2;
  });
}

GameBoard::Cells GameBoard::findRandomCellsWithNoSpecial(int count) const {
  return findPlain(count, [](const GameBoardCell& cell) { return !cell.tile(); });
}

GameBoard::Cells GameBoard::findRandomCellsWithNoSpecialOrLoot(int count) const {
  return findPlain(count, [](const GameBoardCell& cell) { return !cell.tile() && !cell.loot(); });
}

GameBoardCell* GameBoard::findRandomCellWithNoSpecialOrAdjacent() const {
  Cells found = findPlain(
      1, [](const GameBoardCell& cell) { return !cell.tile() && !cell.touchesPlayedTile(); });
  return found.empty() ? nullptr : found.front();
}
