#pragma once
#include "core/machines/MonoStateMachine.h"

class Image;

// In the last seconds of a turn a veil pulses over the screen, ever faster, and a bell rings ever
// higher.
class SharedTurnEnding : public MonoStateMachine {
  DESCRIBED(SharedTurnEnding, MonoStateMachine)
 public:
  class ParentState;
  class StateOff;
  class StateOffTurn;
  class StateOnTurn;
  class StateDangerZone;

  static Ref<SharedTurnEnding> Make();
  void start() override;

 private:
  Ref<Image> _art;
  int _threshold = 0;  // seconds
};
