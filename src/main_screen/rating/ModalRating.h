#pragma once
#include "core/dialogs/MonoModal.h"

// Asks whether the player enjoys the game, then for stars. Happy players are sent to the store,
// others to the support. Each answer is told to the server at once, which decides where a later
// dialog goes on.
class ModalRating : public MonoModal {
  DESCRIBED(ModalRating, MonoModal)
 public:
  enum Answer {  // as the server keeps it in "rating_state"
    NeverAsked,
    NotEnjoying,
    Enjoying,  // or closed without a rating
    UpToFourStars,
    FiveStars,
    WentToStore,
    Never,
    Later,
    AlreadyDone
  };

  class ParentState;
  class StateEnjoyingGame;
  class StateGiveRating;
  class StateGiveFeedback;
  class StateShareRating;
  class StateThankYou;

  static Ref<ModalRating> Make();
  void make();

  // Each belongs to one state and does nothing in the others.
  void tapEnjoying();
  void tapNotEnjoying();
  void tapRating(int rating);  // 1 to 5 stars
  void tapGiveFeedback();
  void tapNoFeedback();
  void tapShareNow();
  void tapShareNever();
  void tapShareLater();
  void tapClose();

 private:
  template <class State>
  bool isIn() const {
    return state<State>() && !closing();
  }
  void thank();
  void share(Answer answer);

  Ref<Node> _buttonClose;
};
