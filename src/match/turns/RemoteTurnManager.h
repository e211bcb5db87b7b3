#pragma once
#include "match/turns/TurnManager.h"

// Follows the turns that the other device plays, and ends one that is overdue.
class RemoteTurnManager : public TurnManager {
  DESCRIBED(RemoteTurnManager, TurnManager)
 public:
  void endTurn(Turn::EndTurnReason reason, int64_t endTime, const Placements* placements,
               bool syncing) override;

 private:
  class StateTurn;

  void begin() override;
};
