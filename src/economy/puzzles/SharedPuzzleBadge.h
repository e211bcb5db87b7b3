#pragma once
#include <optional>

#include "core/helpers/Countdown.h"
#include "core/machines/MonoStateMachine.h"
#include "economy/puzzles/RunningPuzzle.h"

class Text;

// The running puzzle on the main screen: how far it is, and how long it lasts.
class SharedPuzzleBadge : public MonoStateMachine {
  DESCRIBED(SharedPuzzleBadge, MonoStateMachine)
 public:
  struct StateInProgress : MonoState {};
  struct StateReady : MonoState {};
  struct StateComplete : MonoState {};
  struct StateTurnOver;  // between two puzzles

  static Ref<SharedPuzzleBadge> Make();
  void tapMe();
  void tapReady() { tapMe(); }

  void start() override;
  void frame() override;

 private:
  void load();
  void detectState();

  Ref<Text> _timeLeft;
  std::optional<RunningPuzzle> _puzzle;
  Countdown _countdown;
};
