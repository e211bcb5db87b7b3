#pragma once
#include <optional>

#include "backend/club_board/Crossword.h"
#include "backend/events/Events.h"

namespace backend {
// One of the boards that a club fills, numbered from 1 for each club. Kept in the tables clubBoards
// and clubWords.
class SharedBoard {
 public:
  struct Score {
    std::string word;
    int plain;          // without bonuses
    int lengthBonuses;  // how many
    float withLength;   // after them
    bool firstPlay;     // of this member on this board
    int64_t points;
  };

  // The one to play on; a new event begins a new board. None while no event runs.
  static std::optional<SharedBoard> Current(Call& call, int64_t club);
  static std::optional<SharedBoard> Find(Call& call, int64_t club, int64_t number);
  // Computer players lay what they have laid by now, so that there are rivals; to be called once a
  // minute.
  static void MoveInhabitants(World& world);

  int64_t club, number, event, type;

  bool cleared() const;
  List tiles() const;                 // col, row, letter and user of each
  Value stats() const;                // its awards; none while it is empty
  Value statsOf(int64_t user) const;  // none for who has not played on it

  // Locks the tiles and gives member and club their points; a full board makes way for the next.
  // None when the rules forbid it.
  std::optional<Score> play(int64_t user, const Crossword::Tiles& laid);

 private:
  struct Word {
    int64_t user, points;
    std::string text;
    Value tiles;  // [col, row, letter] of the new ones
  };

  SharedBoard(Call& call, int64_t club, int64_t number, int64_t event, int64_t type);
  static void Begin(Call& call, int64_t club, const LiveEvent& event);
  Crossword crossword() const;
  Score score(int64_t user, const Crossword::Play& play) const;
  void addClubPoints(int64_t points) const;
  static void LetInhabitantsGoOn(Call& call, int64_t club);
  bool playAnything(int64_t user);

  Call& _call;
  std::vector<Word> _words;
};
}  // namespace backend
