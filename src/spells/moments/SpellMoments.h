#pragma once
#include <string>
#include <vector>

#include "base/Value.h"

class GameBoardCell;
class Tile;

// What several effects show on the board and in the racks. None of it changes the match, and all of
// it is skipped for what has no view.
class SpellMoments {
 public:
  // Something falls from above onto the cell and shakes the board.
  struct Drop {
    float height = 25, delay = 0;
    Action landed, settled;
  };
  static void DropOn(GameBoardCell& cell, Drop drop);
  static void CarrySpecial(GameBoardCell& from, GameBoardCell& to, float delay);

  static std::vector<Tile*> LeftToRight(std::vector<Tile*> tiles);
  static void Pop(const Tile& tile, const std::string& text, float delay);
  // Above it, where the letter stays readable.
  static void Say(const Tile& tile, const std::string& text);
  // And off it goes, discarded as it is.
  static void Explode(const Tile& tile, float delay = 0, Action then = {});
  // Flies to its new owner's rack and turns that player's side up.
  static void HandOver(const Tile& tile);
};
