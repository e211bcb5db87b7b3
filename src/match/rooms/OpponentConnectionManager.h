#pragma once
#include "core/machines/MonoStateMachine.h"

struct RoomMember;

// Watches, once the match has begun, whether the opponent's device is in the room.
class OpponentConnectionManager : public MonoStateMachine {
  DESCRIBED(OpponentConnectionManager, MonoStateMachine)
 public:
  bool opponentAway() const;
  bool opponentTimedOut() const;  // away for so long that the match may be ended

  void start() override;

 private:
  class PreGame;
  class Local;
  class Watching;
  class OpponentConnected;
  class OpponentDisconnected;

  const RoomMember* opponent() const;  // none in a match on this device
  void decide();
};
