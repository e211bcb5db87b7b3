#pragma once
#include "base/Global.h"
#include "core/machines/MonoStateMachine.h"

// Coaches a new player through his turns: names the first rule that his move breaks, and in the end
// suggests a word.
class SmartAssistant : public MonoStateMachine {
  DESCRIBED(SmartAssistant, MonoStateMachine)
 public:
  static inline Global<int> GamesActive{0};  // of the coming matches; tutorials set it

  void runForTurn();  // this turn or the next, and no further
  void runForGame();  // and all that follow
  void turnOff();

  void start() override;

 private:
  struct StateOff : MonoState {};
  struct StateWaiting;
  class StateMyTurn;

  bool _activeForGame = false, _isCounted = false;
};
