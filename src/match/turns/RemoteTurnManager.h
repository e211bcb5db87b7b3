#pragma once
#include "match/turns/TurnManager.h"

// Follows the turns that the other device plays, and ends one that is overdue.
class RemoteTurnManager : public TurnManager {
  DESCRIBED(RemoteTurnManager, TurnManager)
 public:
  void turn(Action resume, Turn& turn) override;
  void interupt(MatchState::PostGameReason reason, Action callback) override;
  void endTurn(Turn::EndTurnReason reason, int64_t endTime, const Placements* placements, bool syncing) override;
  bool currentTurnActive() const override;
  void addTime(int seconds) override;
  bool ranOutBy(int64_t time) const override;

  void create() override;

 private:
  class StateIdle;
  class StatePreTurn;
  class StateTurn;
  class StatePostTurn;

  Action _resume;
  Ref<Turn> _turn;
};
