#pragma once
#include "engine/scene/Component.h"

// Tells the match screen how much is left of the running turn, whoever plays it.
class TurnTimeManager : public Component {
  DESCRIBED(TurnTimeManager, Component)
 public:
  // Seconds left, seconds of the whole bar; in every frame of a turn.
  Event<double, float> onTimeLeftChanged;

  void reportTimeLeft(double timeLeft, float originalTime);
  // More than the whole before the clock starts, below 0 when overdue.
  double timeLeft() const { return _timeLeft; }

  void stopTimers() { _timersActive = false; }  // for the coming turns of this device
  void startTimers() { _timersActive = true; }
  bool timersActive() const { return _timersActive; }

 private:
  double _timeLeft = 0;
  bool _timersActive = true;
};
