/*
 * Declares a counter machine with two states, told apart by whether the laid tiles are worth any
 * points.
 */
#pragma once
#include "core/machines/MonoStateMachine.h"

class PolishingTextTween;

// Shows what the laid word would earn.
class ClubPointsMachine : public MonoStateMachine {
  DESCRIBED(ClubPointsMachine, MonoStateMachine)
 public:
  class StateIdle;
  class StatePoints;

  void start() override;

 private:
  void updatePoints();

  Ref<Node> _pointsArea;
  Ref<PolishingTextTween> _pointsTween;
};
