#pragma once
#include "core/machines/MonoStateMachine.h"

class PolishingTextTween;

// The awards of a cleared board, and the player's own part in it.
class BoardStatsMachine : public MonoStateMachine {
  DESCRIBED(BoardStatsMachine, MonoStateMachine)
 public:
  class StateAwards : public MonoState {};
  class StateVacant : public MonoState {};

  void init(const Map& stats);  // "board" and "user"; either may be missing

  void tweenBestPlay() { count(*_bestPlayTween, "best_play_points"); }
  void tweenLongestWord() { count(*_longestWordTween, "longest_word_points"); }
  void tweenMostPoints() { count(*_mostPointsTween, "most_points"); }

 private:
  void count(PolishingTextTween& counter, const char* key) const;

  Ref<PolishingTextTween> _bestPlayTween, _longestWordTween, _mostPointsTween;
  Value _board;
};
