/*
 * Describes one field of the grid: its kind, the tile on it, its neighbours and what it
 * multiplies. The kind is fixed when the cell is made, and both multipliers are computed from its
 * place in the enumeration, so inserting or reordering kinds changes the scores.
 */
#include "club_board/board/ClubBoardCell.h"

#include "club_board/board/ClubBoard.h"
#include "club_board/views/SharedClubBoardCell.h"
#include "core/helpers/ConversionHelpers.h"
#include "engine/names/Convert.h"

using ClubSpecial = ClubBoardCell::ClubSpecial;

static Enumeration<ClubSpecial> clubSpecials{{"None", ClubSpecial::None},
                                             {"Start", ClubSpecial::Start},
                                             {"DoubleLetter", ClubSpecial::DoubleLetter},
                                             {"TripleLetter", ClubSpecial::TripleLetter},
                                             {"QuadrupleLetter", ClubSpecial::QuadrupleLetter},
                                             {"DoubleWord", ClubSpecial::DoubleWord},
                                             {"TripleWord", ClubSpecial::TripleWord},
                                             {"QuadrupleWord", ClubSpecial::QuadrupleWord}};

ClubBoardCell::ClubBoardCell(ClubBoard& board, int col, int row, const Value& special)
    : col(col),
      row(row),
      special(special.isNone() ? ClubSpecial::None
                               : ConversionHelpers::ParseEnum<ClubSpecial>(special)),
      _board(board) {}

void ClubBoardCell::addCell(SharedClubBoardCell& view) {
  sharedCell = view;
  view.showKind(special);
}

std::vector<ClubBoardCell*> ClubBoardCell::neighbors() const {
  // getCell() answers null outside the grid, and these are removed: the cell at 0, 0 keeps only
  // its right and upper neighbours.
  std::vector cells{_board.getCell(col - 1, row), _board.getCell(col + 1, row),
                    _board.getCell(col, row - 1), _board.getCell(col, row + 1)};
  std::erase(cells, nullptr);
  return cells;
}

bool ClubBoardCell::holdsLockedTile() const { return tile && !tile->inHand; }

int ClubBoardCell::letterMultiplier() const {
  const bool forLetter =
      special >= ClubSpecial::DoubleLetter && special <= ClubSpecial::QuadrupleLetter;
  // DoubleLetter is 2 in the enumeration and QuadrupleLetter 4, so the number is the factor
  // itself.
  return forLetter && !holdsLockedTile() ? int(special) : 1;
}

int ClubBoardCell::wordMultiplier() const {
  // DoubleWord is 5 and QuadrupleWord 7, so taking off 3 gives 2 to 4. Nothing may follow
  // QuadrupleWord without being taken for a word bonus.
  return special >= ClubSpecial::DoubleWord && !holdsLockedTile() ? int(special) - 3 : 1;
}
