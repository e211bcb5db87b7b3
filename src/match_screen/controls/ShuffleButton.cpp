/*
 * Shows one of two icons on the button, depending on whether tiles are laid and whose turn it is.
 * Moved tiles and ended turns both lead to checkPlacement, which puts off the decision to the next
 * frame. There check reads the match's state afresh and enters a state, and the state swaps the
 * icons by scaling them.
 */
#include "match_screen/controls/ShuffleButton.h"

#include "core/root/Context.h"
#include "engine/names/Class.h"
#include "engine/scene/App.h"
#include "engine/tween/Tween.h"
#include "match/board/TileMediator.h"
#include "match/turns/LocalTurnManager.h"
#include "match/words/TurnValidation.h"

class ShuffleButton::StateShuffle : public MonoState {
  void enter(const Map&) override {
    Tween::Scale(machine<ShuffleButton>()->_recall, 0, 0.1f);
    Tween::Scale(machine<ShuffleButton>()->_shuffle, 1, 0.01f);
  }
};

class ShuffleButton::StateRecall : public MonoState {
  void enter(const Map&) override {
    Tween::Stop(machine<ShuffleButton>()->_recall);  // it may still be shrinking
    Tween::Scale(machine<ShuffleButton>()->_shuffle, 0, 0.01f);
    Tween::Scale(machine<ShuffleButton>()->_recall, 1, 0.01f);
  }
};

void ShuffleButton::describe(Class<ShuffleButton>& c) {
  c.field("_recall", &ShuffleButton::_recall).field("_shuffle", &ShuffleButton::_shuffle);
  c.states<StateShuffle, StateRecall>();
}

void ShuffleButton::start() {
  TileMediator::OnTilePlacedInCellOrSlot->listen(this, [this](Tile&) { checkPlacement(); });
  Context::Get<LocalTurnManager>()->onEndedTurn.listen(this, [this] { checkPlacement(); });
  checkPlacement();
}

void ShuffleButton::checkPlacement() {
  // The flag is set here and cleared in check, so five tiles moved in one frame cause one check
  // and not five.
  if (!std::exchange(_check, true)) nextFrame(later(this, [this] { check(); }));
}

void ShuffleButton::check() {
  _check = false;
  const bool hasLaid = !Context::Get<TurnValidation>()->getPlacedTiles().empty();
  const bool recall = hasLaid && Context::Get<LocalTurnManager>()->isMyTurn();
  // A state is entered only on a change, or every moved tile would start the icon's tweens again.
  if (recall && !state<StateRecall>()) toState<StateRecall>();
  if (!recall && !state<StateShuffle>()) toState<StateShuffle>();
}
