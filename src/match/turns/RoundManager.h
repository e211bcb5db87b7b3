#pragma once
#include "base/Global.h"
#include "base/MatchCodes.h"
#include "core/machines/MonoStateMachine.h"

class Turn;

// Counts the five rounds of two turns, and knows how long a turn is.
class RoundManager : public MonoStateMachine {
  DESCRIBED(RoundManager, MonoStateMachine)
 public:
  static constexpr int Rounds = MatchRules::Rounds;
  static inline Global<bool> StartRounds{true};  // a tutorial holds the next round with it

  Event<Turn&> onPostTurnEntered;  // a turn has ended; its scoring is about to be shown
  Event<> onTurnOver;              // after that, before the count moves on

  void preRound(Action afterPreRound, bool syncing);
  void reportPostTurnEntered(Turn& turn);
  void turnOver(Action resume);
  void postRound(Action resume);

  // From 1; one past the last when the match is over.
  int currentRound() const { return _currentRound; }
  int currentTurn() const { return _currentTurn; }  // the id of the player whose turn it is
  // Of both players. The room counts one as ended while its scoring is still shown, so do we.
  int turnsEnded() const { return 2 * (_currentRound - 1) + _currentTurn - 1 + _postTurnEntered; }
  bool isRound(int round, int turn) const { return round == _currentRound && turn == _currentTurn; }
  int roundsRemaining() const { return Rounds + 1 - _currentRound; }  // with the running one
  bool isFinalRound() const { return _currentRound == Rounds; }
  bool isVeryFirstTurn() const { return isRound(1, 1); }
  bool postTurnEntered() const { return _postTurnEntered; }
  bool postTurnEnteredForCurrentTurn() const { return _postTurnEntered; }

  int baseTurnDuration() const { return _baseTurnDuration; }  // seconds of the turns to come
  int originalTurnDuration() const { return _originalTurnDuration; }  // the scale of the timer bar
  void setBaseTurnDuration(int seconds) { _baseTurnDuration = seconds; }

  void create() override;

 private:
  class StateIdle;
  class StatePreRound;
  class StateTurnOver;
  class StatePostRound;

  int _currentRound = 1, _currentTurn = 1;
  int _baseTurnDuration = 0, _originalTurnDuration = 0;
  bool _postTurnEntered = false;
};
