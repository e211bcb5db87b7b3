/*
 * Shows how far the running puzzle is and how much time it has left. load fetches the puzzle of
 * the moment and has the picture refreshed, then detectState sends the counts to the view and
 * picks the state. Changes in the player's rows call detectState again, and so does frame when the
 * time has run out. From then on the turn-over state calls load until another puzzle is there.
 */
#include "economy/puzzles/SharedPuzzleBadge.h"

#include "core/assets/FactoryHelpers.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "data/binding/TieInDispatcher.h"
#include "data/texts/Localization.h"
#include "economy/puzzles/ModalPuzzle.h"
#include "economy/puzzles/RunningPuzzle.h"
#include "economy/puzzles/SharedPuzzle.h"
#include "engine/names/Class.h"
#include "engine/ui/Text.h"

// Looks every three seconds whether the next one has begun.
struct SharedPuzzleBadge::StateTurnOver : MonoState {
  void enter(const Map&) override {
    Timer::After(this, 3, [this] { machine<SharedPuzzleBadge>()->load(); });
  }
};

void SharedPuzzleBadge::describe(Class<SharedPuzzleBadge>& c) {
  c.field("timeLeft", &SharedPuzzleBadge::_timeLeft);
  c.operation("tapMe", &SharedPuzzleBadge::tapMe)
      .operation("tapReady", &SharedPuzzleBadge::tapReady);
  c.states<StateInProgress, StateReady, StateComplete, StateTurnOver>();
}

Ref<SharedPuzzleBadge> SharedPuzzleBadge::Make() {
  return FactoryHelpers::create<SharedPuzzleBadge>("shared/SharedPuzzleBadge");
}

void SharedPuzzleBadge::start() {
  for (const char* rows : {"collection_pieces", "collections"})
    Game::Me->getRowSet(rows).OnFrameAfterChange.listen(this, [this] { detectState(); });
  load();
}

void SharedPuzzleBadge::load() {
  _puzzle = RunningPuzzle::Now();
  node().below<SharedPuzzle>()->hardRefresh();
  detectState();
}

void SharedPuzzleBadge::detectState() {
  // A puzzle that has run out stays in _puzzle until load replaces it, so its time is checked as
  // well as its presence.
  if (!_puzzle || _puzzle->event->timeLeft() <= 0) {
    toState<StateTurnOver>();
    return;
  }
  const int found = _puzzle->found(), all = _puzzle->pieceCount();
  // With 4 of 9 pieces found the view gets "4/9" and a share of about 0.44; as whole numbers the
  // division would give 0.
  node().need<TieInDispatcher>().dispatch(std::make_shared<TieInDataSource>(
      Map{{"found", std::to_string(found) + "/" + std::to_string(all)},
          {"share", float(found) / float(all)}}));
  // completed is asked first, so a puzzle that is both completed and ready shows as complete.
  if (_puzzle->completed())
    toState<StateComplete>();
  else if (_puzzle->ready())
    toState<StateReady>();
  else
    toState<StateInProgress>();
}

void SharedPuzzleBadge::frame() {
  MonoStateMachine::frame();
  if (!_puzzle || state<StateTurnOver>())
    _timeLeft->setText(localized("Puzzle"));
  else if (const int left = _puzzle->event->timeLeft(); left > 0)
    _countdown.show(*_timeLeft, left);
  else
    detectState();
}

void SharedPuzzleBadge::tapMe() { ModalPuzzle::Make(); }
