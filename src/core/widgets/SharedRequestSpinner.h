#pragma once
#include "core/machines/MonoStateMachine.h"

// Marks the sign of something that takes its time, so that the screen never shows a second one for
// the same wait.
class BusySign : public Component {
  DESCRIBED(BusySign, Component)
};

// Shows that the server takes its time, from a full second on. Made once; outlives the scenes.
class SharedRequestSpinner : public MonoStateMachine {
  DESCRIBED(SharedRequestSpinner, MonoStateMachine)
 public:
  class StateIdle;
  class StateDelay;
  class StateVisible;

  static Ref<SharedRequestSpinner> Make();
  void create() override;
  void start() override;

 private:
  void countChanged(int activeRequests);
  Ref<Node> _art;
};
