#pragma once
#include <functional>

#include "match/computer/MoveFinder.h"

class Player;

// One request for a move of a player: copies the board and the player's free tiles at once, and
// searches on a thread of its own. It cannot be cancelled, so wrap the callback in later().
class AIMove {
 public:
  // Runs on the main thread, in a later frame. None: there is no move.
  // The move is good only during the call.
  using Callback = std::function<void(const MoveFinder::PossibleMove* move)>;
  static constexpr int BadMoves = -1;

  // As the computer plays: with the words that it knows and an eye for loot, the best of
  // `difficulty` random moves.
  static void Make(Player& player, int difficulty, Callback callback);
  // As a spell suggests: with all words, and loot does not count.
  static void Suggest(Player& player, MoveFinder::MoveType moveType, Callback callback);

  static void AwaitSearches();  // for a clock that is stepped by hand, and must not outrun them
};
