#include "match/turns/RoundManager.h"

#include "data/tables/TypeSelect.h"
#include "engine/names/Class.h"
#include "match_screen/banners/SharedPreRound.h"
#include "server/commands/Server.h"

class RoundManager::StateIdle : public MonoState {};
class RoundManager::StateTurnOver : public MonoState {};
class RoundManager::StatePostRound : public MonoState {};

class RoundManager::StatePreRound : public MonoState {
 public:
  void with(Action afterPreRound, bool syncing) {
    // A tutorial has something to say first.
    if (!StartRounds) {
      after(0.1f, [=, this] { with(afterPreRound, syncing); });
      return;
    }
    if (!syncing) {
      SharedPreRound::Make();
      Server::GameStatusUpdate(machine<RoundManager>()->currentRound());
    }
    toState<StateIdle>();
    afterPreRound();
  }
};

void RoundManager::describe(Class<RoundManager>& c) {
  c.global("StartRounds", &RoundManager::StartRounds);
  c.property("currentRound", &RoundManager::currentRound)
      .property("currentTurn", &RoundManager::currentTurn);
  c.property("isFinalRound", &RoundManager::isFinalRound)
      .property("isVeryFirstTurn", &RoundManager::isVeryFirstTurn);
  c.property("postTurnEnteredForCurrentTurn", &RoundManager::postTurnEnteredForCurrentTurn);
  c.operation("isRound", &RoundManager::isRound)
      .operation("setBaseTurnDuration", &RoundManager::setBaseTurnDuration);
  c.states<StateIdle, StatePreRound, StateTurnOver, StatePostRound>();
}

void RoundManager::create() {
  Super::create();
  toState<StateIdle>();
  _baseTurnDuration = _originalTurnDuration =
      TypeSelect::Select("gameboards", 1)->getInt("turn_time");
}

void RoundManager::preRound(Action afterPreRound, bool syncing) {
  if (state<StateIdle>()) toState<StatePreRound>()->with(std::move(afterPreRound), syncing);
}

void RoundManager::reportPostTurnEntered(Turn& turn) {
  _postTurnEntered = true;
  onPostTurnEntered(turn);
}

void RoundManager::turnOver(Action resume) {
  if (!state<StateIdle>()) return;
  toState<StateTurnOver>();
  onTurnOver();
  _postTurnEntered = false;
  if (++_currentTurn > 2) {
    _currentTurn = 1;
    ++_currentRound;
  }
  toState<StateIdle>();
  resume();
}

void RoundManager::postRound(Action resume) {
  if (!state<StateIdle>()) return;
  toState<StatePostRound>();
  toState<StateIdle>();
  resume();
}
