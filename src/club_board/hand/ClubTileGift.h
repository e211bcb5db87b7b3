#pragma once

class ClubBoard;
class ClubTile;

// Gives a tile of the hand to a friend: asks, lets the player choose, and tells both how it went.
class ClubTileGift {
 public:
  static void Offer(ClubBoard& board, ClubTile& tile);
};
