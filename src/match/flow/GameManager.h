#pragma once
#include <cstdint>

#include "core/machines/MonoStateMachine.h"
#include "match/flow/MatchState.h"

// Opens and closes a match around its turns: the deal and the results.
class GameManager : public MonoStateMachine {
  DESCRIBED(GameManager, MonoStateMachine)
 public:
  static constexpr int SpellSlots = 3;

  void preGame(Action afterPreGame, bool syncing);  // calls back when the game has started
  void startGame(int64_t startTime, bool syncing);  // the StartGame event has come
  void postGame(Action resumeLobby, Action resumePlay, MatchState::PostGameReason reason);
  void onRoomLost();

  int64_t startTime() const { return _startTime; }

  void create() override;

 private:
  class StateIdle;
  class StatePreGame;
  class StatePostGame;

  void dealSpells(const Player& player);

  int64_t _startTime = 0;
  Subscription _roomLost, _visualsCreated;
};
