#include "match/turns/RemoteTurnManager.h"

#include "base/Clock.h"
#include "engine/names/Class.h"
#include "match/rooms/RoomConnectionManager.h"
#include "match/turns/RoundManager.h"
#include "match_screen/banners/SharedPreTurn.h"
#include "services/rooms/RoomValue.h"

class RemoteTurnManager::StateIdle : public MonoState {};
class RemoteTurnManager::StatePreTurn : public MonoState {};
class RemoteTurnManager::StatePostTurn : public MonoState {};

class RemoteTurnManager::StateTurn : public MonoState {
 public:
  void enter(const Map&) override { clock = TurnClock(*machine<RemoteTurnManager>()->_turn, false); }

  void frame() override {
    Ref<RemoteTurnManager> m = machine<RemoteTurnManager>();
    m->reportTimeLeft(clock.timeLeft(), clock.originalTime);
    if (!clock.overdue() || Clock::App().now < _nextForce || !node().need<RoomConnectionManager>().hasCaughtUp()) return;
    constexpr double untilItHasTakenEffect = 5;  // the room may find it too early
    _nextForce = Clock::App().now + untilItHasTakenEffect;
    m->sendTurnEnd(InstructionProcessor::EventCode::ForceEndTurn, Turn::EndTurnReason::RemoteForce, {});
  }

  TurnClock clock;

 private:
  double _nextForce = 0;
};

void RemoteTurnManager::describe(Class<RemoteTurnManager>& c) {
  c.states<StateIdle, StatePreTurn, StateTurn, StatePostTurn>();
}

void RemoteTurnManager::create() {
  Super::create();
  toState<StateIdle>();
}

void RemoteTurnManager::turn(Action resume, Turn& turn) {
  if (!state<StateIdle>()) return;
  _resume = std::move(resume);
  _turn = turn;
  toState<StatePreTurn>();
  if (needsTurnBanner(turn)) SharedPreTurn::Make();
  toState<StateTurn>();
}

void RemoteTurnManager::endTurn(Turn::EndTurnReason reason, int64_t endTime, const Placements* placements,
                                bool syncing) {
  if (!state<StateTurn>()) return;
  _turn->sentEndParameters(reason, endTime, layMove(*_turn, reason, placements), syncing, true);
  Ref<StatePostTurn> postTurn = toState<StatePostTurn>();
  node().need<RoundManager>().reportPostTurnEntered(*_turn);
  showTurnEnd(*_turn, later(postTurn.get(), [this] {
    toState<StateIdle>();
    std::exchange(_resume, {})();
  }));
}

void RemoteTurnManager::interupt(MatchState::PostGameReason, Action callback) {
  toState<StateIdle>();
  callback();
}

bool RemoteTurnManager::currentTurnActive() const { return state<StatePreTurn>() || state<StateTurn>(); }

bool RemoteTurnManager::ranOutBy(int64_t time) const {
  return state<StateTurn>() && state<StateTurn>()->clock.overdueAt(double(time));
}

void RemoteTurnManager::addTime(int seconds) {
  if (auto* running = state<StateTurn>()) running->clock.totalTime += seconds;
}
