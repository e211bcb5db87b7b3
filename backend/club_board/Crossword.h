#pragma once
#include <map>
#include <optional>
#include <string>

#include "base/Value.h"

namespace backend {
// The rules of a club's board: where tiles may go, and what they spell and score.
class Crossword {
 public:
  struct Place {
    int col, row;  // from the lower left corner
    auto operator<=>(const Place&) const = default;
  };
  using Tiles = std::map<Place, int>;  // ids of "letter_tiles"

  struct Play {
    std::string word;  // the main one
    int longest = 0;   // letters of the longest word
    int points = 0;    // of all words, without bonuses
    bool isRude = false;
  };

  // A row of "gameboards_club", and all of "letter_tiles".
  Crossword(const Map& boardType, const Map& letters);

  Tiles locked;

  std::optional<Play> judge(const Tiles& laid) const;  // none: not allowed
  Place middleStart() const;                           // the start cell nearest to the centre

 private:
  struct Cell {
    bool start = false;
    int letterFactor = 1, wordFactor = 1;
  };
  struct Run {
    std::string text;
    int length = 0, points = 0;
    size_t newTiles = 0;
  };

  Cell cell(Place place) const;
  bool isFree(Place place) const;
  Run runThrough(Place place, Place step, const Tiles& laid) const;

  int _cols, _rows;
  std::map<Place, Cell> _specials;
  const Map& _letters;
};
}  // namespace backend
