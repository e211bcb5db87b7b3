#include "match/turns/RemoteTurnManager.h"

#include "base/Clock.h"
#include "engine/names/Class.h"
#include "match/rooms/RoomConnectionManager.h"
#include "match/turns/RoundManager.h"
#include "match_screen/banners/SharedPreTurn.h"
#include "services/rooms/RoomValue.h"

class RemoteTurnManager::StateTurn : public RunningTurn {
 public:
  void enter(const Map&) override {
    clock = TurnClock(*machine<RemoteTurnManager>()->_turn, false);
  }

  void frame() override {
    RunningTurn::frame();
    const bool mayForce = clock.overdue() && node().need<RoomConnectionManager>().hasCaughtUp();
    if (!mayForce || Clock::App().now < _nextForce) return;
    constexpr double untilItHasTakenEffect = 5;  // the room refuses what it finds too early
    _nextForce = Clock::App().now + untilItHasTakenEffect;
    machine<RemoteTurnManager>()->sendTurnEnd(InstructionProcessor::EventCode::ForceEndTurn,
                                              Turn::EndTurnReason::RemoteForce, {});
  }

 private:
  double _nextForce = 0;
};

void RemoteTurnManager::describe(Class<RemoteTurnManager>& c) {
  c.states<StateIdle, StatePreTurn, StateTurn, StatePostTurn>();
}

void RemoteTurnManager::begin() {
  toState<StatePreTurn>();
  if (needsTurnBanner(*_turn)) SharedPreTurn::Make();
  toState<StateTurn>();
}

void RemoteTurnManager::endTurn(Turn::EndTurnReason reason, int64_t endTime,
                                const Placements* placements, bool syncing) {
  if (!state<StateTurn>()) return;
  _turn->sentEndParameters(reason, endTime, layMove(*_turn, reason, placements), syncing, true);
  finish();
}
