#include "match/flow/MatchState.h"

#include "base/Log.h"
#include "core/root/Game.h"
#include "dice/rules/MinigameManager.h"
#include "engine/names/Class.h"
#include "match/computer/AITurnManager.h"
#include "match/flow/GameManager.h"
#include "match/flow/PlayState.h"
#include "match/players/LocalPlayerManager.h"
#include "match/turns/LocalTurnManager.h"
#include "match/turns/RemoteTurnManager.h"
#include "match/turns/RoundManager.h"
#include "match_screen/results/ModalLowSpells.h"
#include "match_screen/results/SharedOpponentSurrendered.h"
#include "match_screen/results/SharedPostGameSurrenedered.h"

// The way of a match: StatePreGame, then for each turn one of the three kinds of StateTurn and
// StateTurnOver; a round begins with StatePreRound and ends with StatePostRound. In a replay all of
// it runs within one call, so no state may wait for a frame there.
class MatchState::ParentState : public MonoState {
 protected:
  MatchState& m() const { return *machine<MatchState>(); }
  RoundManager& rounds() const { return node().need<RoundManager>(); }
  GameManager& game() const { return node().need<GameManager>(); }
};

class MatchState::StateIdle : public ParentState {};

class MatchState::StatePostGame : public ParentState {
 public:
  void with(PostGameReason reason) {
    m().onPostGame();
    game().postGame(leave, playAgain, reason);
  }

 private:
  static void leave() { Game::reloadScene("contextMain"); }
  static void playAgain() {
    auto play = [] { Game::reloadScene("contextPlay"); };
    if (ModalLowSpells::IsDue())
      ModalLowSpells::Make(play, leave);
    else
      play();
  }
};

// This player has given up, or the match has ended without him.
class MatchState::StateSurrendered : public ParentState {
 public:
  void with(PostGameReason reason) {
    using Reason = SharedPostGameSurrenedered::Reason;
    if (reason == PostGameReason::LostByServer) return PlayState::LeaveLostMatch();
    const bool byWill = reason == PostGameReason::ISurrendered;
    SharedPostGameSurrenedered::Make([] { Game::reloadScene("contextMain"); },
                                     byWill ? Reason::Surendered : Reason::Disconnected);
  }
};

// The news first, then the results.
class MatchState::StateOpponentSurendered : public ParentState {
 public:
  void with(PostGameReason reason) {
    m().onOpponentSurrender();
    SharedOpponentSurrendered::Make(
        later(this, [this, reason] { toState<StatePostGame>()->with(reason); }));
  }
};

class MatchState::StatePreRound : public ParentState {
 public:
  void with(Turn& turn) {
    rounds().preRound(later(this, [this, &turn] { m().playTurn(turn); }), turn.startedSyncing());
  }
};

class MatchState::StatePostRound : public ParentState {
 public:
  void with(Turn& turn) {
    rounds().postRound(later(this, [this, &turn] { toState<StatePreRound>()->with(turn); }));
  }
};

class MatchState::StatePreGame : public ParentState {
 public:
  void with(bool syncing) {
    Log::Debug("Pregame started");
    game().preGame(later(this, [this, syncing] { readyToStart(syncing); }), syncing);
  }

 private:
  void readyToStart(bool syncing) {
    Log::Debug("Ready to start");
    // Entered before it acts: who listens to the end of the opening asks for the match's state.
    Ref<StatePreRound> preRound = toState<StatePreRound>();
    m().onExitPreGame();
    m()._preGameDone = true;
    Log::Debug("Pregame done");
    preRound->with(m().makeTurn(1, game().startTime(), syncing));
  }
};

class MatchState::StateTurnOver : public ParentState {
 public:
  void with(Turn& ended) {
    rounds().turnOver(later(this, [this, &ended] { goOnAfter(ended); }));
  }

 private:
  void goOnAfter(const Turn& ended) {
    if (rounds().roundsRemaining() == 0)
      return toState<StatePostGame>()->with(PostGameReason::GameEnded);
    Turn& next = m().makeTurn(rounds().currentTurn(), ended.endtime(), ended.endedSyncing());
    if (rounds().currentTurn() == 1)
      toState<StatePostRound>()->with(next);
    else
      m().playTurn(next);
  }
};

class MatchState::StateTurn : public ParentState {
 public:
  virtual TurnManager* turnManager() const { return nullptr; }

  void with(Turn& played) {
    turn = &played;
    m().onPreTurn(played);
    turnManager()->turn(later(this, [this] { resume(); }), played);
  }

  // The turn manager decides when: who plays his own turn may finish it first.
  void interupt(PostGameReason reason) {
    _interupted = true;
    turnManager()->interupt(reason, later(this, [this, reason] { endEarly(reason); }));
  }

  Turn* turn = nullptr;

 private:
  void resume() {
    // The turn's end was being shown when the match ended.
    if (_interupted) return;
    m().onPostTurn(*turn);
    toState<StateTurnOver>()->with(*turn);
  }

  void endEarly(PostGameReason reason) {
    if (reason == PostGameReason::OpponentSurrendered)
      toState<StateOpponentSurendered>()->with(reason);
    else if (reason != PostGameReason::GameEnded)
      toState<StateSurrendered>()->with(reason);
  }

  bool _interupted = false;
};

class MatchState::StateLocalTurn : public StateTurn {
  TurnManager* turnManager() const override { return &node().need<LocalTurnManager>(); }
};

class MatchState::StateAITurn : public StateTurn {
  TurnManager* turnManager() const override { return &node().need<AITurnManager>(); }
};

class MatchState::StateRemoteTurn : public StateTurn {
  TurnManager* turnManager() const override { return &node().need<RemoteTurnManager>(); }
};

void MatchState::describe(Class<MatchState>& c) {
  c.property("preGameDone", &MatchState::preGameDone)
      .property("postGameDone", &MatchState::postGameDone);
  c.property("currentTurnActive", &MatchState::currentTurnActive);
  c.states<StateIdle, StatePreGame, StatePreRound, StateLocalTurn, StateAITurn, StateRemoteTurn,
           StateTurnOver, StatePostRound, StatePostGame, StateSurrendered,
           StateOpponentSurendered>();
}

void MatchState::create() {
  Super::create();
  toState<StateIdle>();
}

void MatchState::playMatch(bool syncing) {
  if (!started()) toState<StatePreGame>()->with(syncing);
}

// Turns are kept for good: views, effects and callbacks hold references to them.
Turn& MatchState::makeTurn(int playerId, int64_t previousEnd, bool syncing) {
  Player& player = node().need<LocalPlayerManager>().getPlayer(playerId);
  return *_turns.emplace_back(std::make_shared<Turn>(player, previousEnd, syncing));
}

void MatchState::playTurn(Turn& turn) {
  MinigameManager::CountThisMatch();
  switch (turn.player().controllability()) {
    case Player::Controllability::Local:
      return toState<StateLocalTurn>()->with(turn);
    case Player::Controllability::LocalAI:
      return toState<StateAITurn>()->with(turn);
    case Player::Controllability::Remote:
      return toState<StateRemoteTurn>()->with(turn);
  }
}

void MatchState::endTurn(Turn::EndTurnReason reason, int64_t endTime,
                         const std::vector<uint8_t>* placements, bool syncing) {
  if (TurnManager* manager = turnManager()) manager->endTurn(reason, endTime, placements, syncing);
}

void MatchState::skipToPostGame(PostGameReason reason) {
  if (auto* running = state<StateTurn>()) running->interupt(reason);
}

bool MatchState::started() const { return !state<StateIdle>(); }
TurnManager* MatchState::turnManager() const {
  return state<StateTurn>() ? state<StateTurn>()->turnManager() : nullptr;
}
Turn* MatchState::currentTurn() const {
  return state<StateTurn>() ? state<StateTurn>()->turn : nullptr;
}
bool MatchState::currentTurnActive() const {
  return turnManager() && turnManager()->currentTurnActive();
}
bool MatchState::betweenTurns() const { return _preGameDone && !over() && !currentTurnActive(); }

bool MatchState::over() const {
  return state<StatePostGame>() || state<StateSurrendered>() || state<StateOpponentSurendered>();
}
