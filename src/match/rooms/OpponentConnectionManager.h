#pragma once
#include "core/machines/MonoStateMachine.h"

// Watches, once the match has begun, whether the opponent's device is in the room, and since when it is not.
class OpponentConnectionManager : public MonoStateMachine {
  DESCRIBED(OpponentConnectionManager, MonoStateMachine)
 public:
  bool opponentTimedOut() const;  // away for so long that the match may be ended

  void start() override;

 private:
  class PreGame;
  class Local;
  class Watching;
  class OpponentConnected;
  class OpponentDisconnected;

  void decide();
};
