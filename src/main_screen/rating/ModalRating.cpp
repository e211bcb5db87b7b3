/*
 * Leads the player through a short chain of questions, one state for each. The stored rating_state
 * picks the first state in make; from there a tap reports its answer where it has one, then moves
 * to the next state or closes the dialog. Taps check the current state first, so one that belongs
 * to another question has no effect. The states themselves decide whether the close button shows
 * and what closing does.
 */
#include "main_screen/rating/ModalRating.h"

#include "core/dialogs/OpenDialog.h"
#include "core/root/Game.h"
#include "core/root/User.h"
#include "engine/names/Class.h"
#include "main_screen/settings/ModalSupport.h"
#include "server/commands/ServerBase.h"
#include "server/platform/PlatformHelpers.h"
#include "server/start/Config.h"

// Answers without a star count go out with -1.
static void report(ModalRating::Answer answer, int stars = -1) {
  ServerBase::RatingStateUpdate(answer, stars);
}

class ModalRating::ParentState : public MonoState {
 public:
  // Runs on entering each state, so the button follows the closable of the new state; a state that
  // overrides nothing hides it.
  void enter(const Map&) override { machine<ModalRating>()->_buttonClose->show(closable()); }
  virtual bool closable() const { return false; }
  virtual void tapClose() { machine<ModalRating>()->close(); }
};
class ModalRating::StateEnjoyingGame : public ParentState {};
class ModalRating::StateGiveRating : public ParentState {
 public:
  bool closable() const override { return true; }
  void tapClose() override {
    // Leaving without stars keeps Enjoying as the answer, and with that value make opens a later
    // dialog at the stars again.
    report(Enjoying);
    ParentState::tapClose();
  }
};
class ModalRating::StateGiveFeedback : public ParentState {};
class ModalRating::StateShareRating : public ParentState {};
class ModalRating::StateThankYou : public ParentState {
 public:
  bool closable() const override { return true; }
};

void ModalRating::describe(Class<ModalRating>& c) {
  c.field("_buttonClose", &ModalRating::_buttonClose);
  c.operation("tapEnjoying", &ModalRating::tapEnjoying)
      .operation("tapNotEnjoying", &ModalRating::tapNotEnjoying);
  c.operation("tapRating", &ModalRating::tapRating);
  c.operation("tapGiveFeedback", &ModalRating::tapGiveFeedback)
      .operation("tapNoFeedback", &ModalRating::tapNoFeedback);
  c.operation("tapShareNow", &ModalRating::tapShareNow)
      .operation("tapShareNever", &ModalRating::tapShareNever);
  c.operation("tapShareLater", &ModalRating::tapShareLater)
      .operation("tapClose", &ModalRating::tapClose);
  c.states<StateEnjoyingGame, StateGiveRating, StateGiveFeedback, StateShareRating,
           StateThankYou>();
}

Ref<ModalRating> ModalRating::Make() {
  auto dialog = openDialog<ModalRating>("modal/modalRating");
  dialog->make();
  return dialog;
}

void ModalRating::make() {
  // Resumes where the last answer left off. A stored FiveStars, for example, means the share
  // question was still open, so it comes up without asking for stars again. NotEnjoying starts
  // over from the first question, and answers not listed here get just the thanks.
  switch (Game::Me->personal()->getInt("rating_state")) {
    case NeverAsked:
    case NotEnjoying:
      toState<StateEnjoyingGame>();
      break;
    case Enjoying:
      toState<StateGiveRating>();
      break;
    case FiveStars:
    case Later:
      thank();
      break;
    default:
      toState<StateThankYou>();
  }
}

void ModalRating::tapEnjoying() {
  if (!isIn<StateEnjoyingGame>()) return;
  report(Enjoying);
  toState<StateGiveRating>();
}

void ModalRating::tapNotEnjoying() {
  if (!isIn<StateEnjoyingGame>()) return;
  report(NotEnjoying);
  toState<StateGiveFeedback>();
}

void ModalRating::tapRating(int rating) {
  if (!isIn<StateGiveRating>()) return;
  // Four stars are reported as UpToFourStars with 4 and lead to the feedback question; five skip
  // that and go on to thank.
  report(rating == 5 ? FiveStars : UpToFourStars, rating);
  if (rating == 5)
    thank();
  else
    toState<StateGiveFeedback>();
}

// Only a store can be told, too.
void ModalRating::thank() {
  if (Config::StorePage->empty())
    toState<StateThankYou>();
  else
    toState<StateShareRating>();
}

void ModalRating::tapGiveFeedback() {
  if (!isIn<StateGiveFeedback>()) return;
  close();
  ModalSupport::Make();
}

void ModalRating::tapNoFeedback() {
  if (isIn<StateGiveFeedback>()) close();
}

void ModalRating::share(Answer answer) {
  // This also fails while the dialog is closing, so a quick second tap neither reports another
  // answer nor opens the store twice.
  if (!isIn<StateShareRating>()) return;
  report(answer);
  // Comes after the report, since opening the store may send the game to the background.
  if (answer == WentToStore) PlatformHelpers::OpenAppStore();
  close();
}
void ModalRating::tapShareNow() { share(WentToStore); }
void ModalRating::tapShareNever() { share(Never); }
void ModalRating::tapShareLater() { share(Later); }

void ModalRating::tapClose() {
  // The call is virtual: in StateGiveRating it reports before closing, in the other states it just
  // closes.
  if (isIn<ParentState>()) state<ParentState>()->tapClose();
}
