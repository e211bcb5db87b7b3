#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "core/machines/MonoStateMachine.h"
#include "match/turns/Turn.h"

class TurnManager;

// Plays a match: the opening, five rounds of two turns, and one of the ways out.
class MatchState : public MonoStateMachine {
  DESCRIBED(MatchState, MonoStateMachine)
 public:
  // Disconnected: the room has waited in vain for this device.
  enum class PostGameReason {
    GameEnded,
    OpponentSurrendered,
    ISurrendered,
    Disconnected,
    LostByServer
  };

  Event<> onExitPreGame;
  Event<Turn&> onPreTurn;
  Event<Turn&> onPostTurn;  // when its scoring has been shown
  Event<> onOpponentSurrender, onPostGame;

  void playMatch(bool syncing);  // only the first call counts
  // These two act only during a turn, its scoring included.
  void endTurn(Turn::EndTurnReason reason, int64_t endTime, const std::vector<uint8_t>* placements,
               bool syncing);
  void skipToPostGame(PostGameReason reason);

  bool started() const;
  bool preGameDone() const { return _preGameDone; }
  TurnManager* turnManager() const;  // none outside a turn
  Turn* currentTurn() const;         // likewise
  bool currentTurnActive() const;    // its end has not come yet
  bool betweenTurns() const;         // the match goes on, but no turn is active
  bool over() const;

  void reportPostGameDone() { _postGameDone = true; }
  bool postGameDone() const { return _postGameDone; }

  void create() override;

 private:
  class ParentState;
  class StateIdle;
  class StatePreGame;
  class StatePreRound;
  class StateTurn;
  class StateLocalTurn;
  class StateAITurn;
  class StateRemoteTurn;
  class StateTurnOver;
  class StatePostRound;
  class StatePostGame;
  class StateSurrendered;
  class StateOpponentSurendered;

  Turn& makeTurn(int playerId, int64_t previousEnd, bool syncing);
  void playTurn(Turn& turn);

  std::vector<std::shared_ptr<Turn>> _turns;
  bool _preGameDone = false, _postGameDone = false;
};
