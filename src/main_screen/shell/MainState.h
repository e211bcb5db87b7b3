#pragma once
#include "core/machines/MonoStateMachine.h"

class SharedMainBackground;

// The main screen as a whole: it waits while the arrival queue runs, and is idle from then on. Owns
// the backdrop.
class MainState : public MonoStateMachine {
  DESCRIBED(MainState, MonoStateMachine)
 public:
  class StateMainQueue;
  class StateIdle;

  const Ref<SharedMainBackground>& background() const { return _background; }
  static Ref<SharedMainBackground> Background();  // of the current context; none on other screens

  // For tutorials: the next match is one against the computer, which moves second; in V1 first.
  void triggerTutorial();
  static void TriggerTutorialV1();

  void create() override;

 private:
  Ref<SharedMainBackground> _background;
};
