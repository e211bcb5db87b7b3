#pragma once
#include "core/machines/MonoStateMachine.h"

// The icon of the rack's button: it recalls while the player has tiles on the board, and shuffles
// otherwise.
class ShuffleButton : public MonoStateMachine {
  DESCRIBED(ShuffleButton, MonoStateMachine)
 public:
  class StateShuffle;
  class StateRecall;

  void start() override;

 private:
  void checkPlacement();  // in the next frame, however many tiles move in this one
  void check();

  Ref<Node> _recall, _shuffle;
  bool _check = false;
};
