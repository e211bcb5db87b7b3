#include "match/turns/TurnTimeManager.h"

#include "engine/names/Class.h"
#include "engine/scene/Node.h"
#include "match_screen/assembly/HumanInterfaceManager.h"

void TurnTimeManager::describe(Class<TurnTimeManager>& c) {
  c.operation("stopTimers", &TurnTimeManager::stopTimers)
      .property("timersActive", &TurnTimeManager::timersActive);
  c.operation("startTimers", &TurnTimeManager::startTimers);
}

void TurnTimeManager::reportTimeLeft(double timeLeft, float originalTime) {
  _timeLeft = timeLeft;
  node().need<HumanInterfaceManager>().setTimeLeftPercent(float(timeLeft / originalTime));
  onTimeLeftChanged(timeLeft, originalTime);
}
