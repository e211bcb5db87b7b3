#pragma once
#include <memory>
#include <string>

#include "base/Event.h"
#include "data/Forward.h"

class ClubBoard;
class ClubBoardCell;
class ClubTileSlot;
class SharedClubTile;

enum class TileAnimation {
  Normal,
  Creation,
  Special /* of another member's word */,
  Shuffle,
  Slide
};

// A letter in the player's hand, or one that a member has locked on the board. The board owns it.
class ClubTile : public Object, public std::enable_shared_from_this<ClubTile> {
 public:
  // A row of "letter_tiles"; not yet placed.
  ClubTile(const TypeRow& type, int userId, ClubBoard& board, bool inHand);

  const int letterId;
  const std::string letter;
  const int value;
  int userId;         // who holds or laid it
  bool inHand;        // also while it lies on a cell and is not submitted
  bool busy = false;  // the server is asked to discard it
  Ref<ClubBoardCell> cell;
  Ref<ClubTileSlot> slot;
  Ref<SharedClubTile> sharedTile;
  Event<> onHandChange;

  int id() const { return inHand ? letterId : -1; }

  // These change the tile's own record and its view; the ClubMediator sees to cells and slots.
  void setSlot(ClubTileSlot& to, TileAnimation animation, bool playSound);
  void setCell(ClubBoardCell& to, TileAnimation animation, float delay);
  void sendHome();  // after a drop that came to nothing

  void submit();
  void discard();     // asks the server
  void deleteTile();  // the tile is gone afterwards

 private:
  void afterDiscard(bool refused);

  ClubBoard& _board;
};
