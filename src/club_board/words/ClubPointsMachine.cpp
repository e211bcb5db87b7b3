/*
 * Swells a points area into view while the laid tiles are worth something and shrinks it away when
 * they are not. start() subscribes to play changes and sets the first state; from then on
 * updatePoints() reads the points afresh and picks the state, and the states do the scaling.
 */
#include "club_board/words/ClubPointsMachine.h"

#include "club_board/words/ClubTurnValidation.h"
#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "engine/tween/Tween.h"
#include "presentation/counters/PolishingTextTween.h"

class ClubPointsMachine::StateIdle : public MonoState {
  void enter(const Map&) override {
    machine<ClubPointsMachine>()->_pointsTween->setValue(0);
    Tween::Scale(machine<ClubPointsMachine>()->_pointsArea, 0, 0.5f);
  }
};

class ClubPointsMachine::StatePoints : public MonoState {
  void enter(const Map&) override {
    Tween::Scale(machine<ClubPointsMachine>()->_pointsArea, 1, 0.5f).ease(Ease::OutBack);
  }
};

void ClubPointsMachine::describe(Class<ClubPointsMachine>& c) {
  c.field("_pointsArea", &ClubPointsMachine::_pointsArea)
      .field("_pointsTween", &ClubPointsMachine::_pointsTween);
  c.states<StateIdle, StatePoints>();
}

void ClubPointsMachine::start() {
  auto validation = Context::Get<ClubTurnValidation>();
  if (!validation) return;
  validation->whenPlayChanges(later(this, [this] { updatePoints(); }));
  toState<StateIdle>();
  updatePoints();
}

void ClubPointsMachine::updatePoints() {
  auto validation = Context::Get<ClubTurnValidation>();
  const int points = validation ? validation->points() : 0;
  if (points > 0 && state<StateIdle>()) toState<StatePoints>();
  // Also runs while already in StatePoints, so a change from 12 to 18 updates the number without
  // popping the area again.
  if (points > 0) _pointsTween->setValue(points);
  if (points <= 0 && state<StatePoints>()) toState<StateIdle>();
}
