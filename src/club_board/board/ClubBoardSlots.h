#pragma once
#include <deque>

#include "club_board/board/ClubTile.h"

class SharedClubBoardTiles;
class SharedClubTileSlot;

// One place in the hand.
class ClubTileSlot : public Object {
 public:
  Ref<ClubTile> tile;  // written by the ClubMediator alone
  Ref<SharedClubTileSlot> sharedSlot;

  bool full() const { return bool(tile); }
};

// The player's hand: one tile for each unit of the rows "letter_tiles". Units beyond the slots wait
// without a tile.
class ClubBoardSlots {
 public:
  explicit ClubBoardSlots(ClubBoard& board);

  static int HandMaximum();
  static int HandTotal();  // of the rows

  std::deque<ClubTileSlot> slots;  // from the left
  Ref<SharedClubBoardTiles> sharedSlots;

  ClubTileSlot* getEmptySlot();
  ClubTileSlot& getClosestSlot(const ClubTile& tile);  // that is empty or holds this tile
  bool pendingTilesOnBoard() const;

  void fill();         // for the first time: from the left, without a flight
  void addNewTiles();  // brings the hand in line with the rows
  void recall();
  void shuffle();
  void tapShuffle() { pendingTilesOnBoard() ? recall() : shuffle(); }

 private:
  std::vector<ClubTileSlot*> centreOut();
  void reconcile(const std::vector<ClubTileSlot*>& order, TileAnimation animation);

  ClubBoard& _board;
};
