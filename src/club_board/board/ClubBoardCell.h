#pragma once
#include <vector>

#include "base/Value.h"

class ClubBoard;
class ClubTile;
class SharedClubBoardCell;

// One field of the club's board. Column 0 is at the left, row 0 at the bottom.
class ClubBoardCell : public Object {
 public:
  enum class ClubSpecial {  // the multipliers are read off their order
    None,
    Start,
    DoubleLetter,
    TripleLetter,
    QuadrupleLetter,
    DoubleWord,
    TripleWord,
    QuadrupleWord
  };

  // The kind by its name, or none.
  ClubBoardCell(ClubBoard& board, int col, int row, const Value& special);

  const int col, row;
  const ClubSpecial special;
  Ref<ClubTile> tile;  // written by the ClubMediator alone
  Ref<SharedClubBoardCell> sharedCell;

  void addCell(SharedClubBoardCell& view);
  std::vector<ClubBoardCell*> neighbors() const;  // left, right, below, above, as far as they exist
  bool holdsLockedTile() const;
  int letterMultiplier() const;  // both are 1 under a locked tile
  int wordMultiplier() const;

 private:
  ClubBoard& _board;
};
