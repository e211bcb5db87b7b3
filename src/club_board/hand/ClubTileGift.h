#pragma once

#include "data/Forward.h"
#include "data/rows/Held.h"

class ClubBoard;
class ClubTile;

// Gives a tile of the hand to a friend: asks, lets the player choose, and tells both how it went.
class ClubTileGift {
 public:
  static void Offer(ClubBoard& board, ClubTile& tile);
  // The tile leaves the hand at once.
  static void SendGift(Ref<ClubBoard> board, ClubTile& tile, Held<User> who);
};
