#pragma once
#include "core/machines/MonoStateMachine.h"

// Holds the views of all cells; it is what pans, zooms and tilts.
class SharedClubBoard : public MonoStateMachine {
  DESCRIBED(SharedClubBoard, MonoStateMachine)
 public:
  class StateAnimation;
  class StatePlay;

  static Ref<SharedClubBoard> Make();

  void fullScreenBoard();
  void toPostBoard();                    // small, tilted and swaying
  void afterPostBoard(Action callback);  // shrinks to nothing
  void slideToPosition(Vector position, Action callback);
};
