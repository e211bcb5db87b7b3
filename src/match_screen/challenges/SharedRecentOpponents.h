#pragma once
#include "core/lists/MonoChicklet.h"

class MonoTray;

// The players met lately, the latest first.
class SharedRecentOpponents : public MonoStateMachine {
  DESCRIBED(SharedRecentOpponents, MonoStateMachine)
 public:
  static Ref<SharedRecentOpponents> Make();

 private:
  struct StateLoading : MonoState {};
  struct StateLoaded : MonoState {};

  void loaded();

  Ref<MonoTray> _grid;
};

// A row of "recent_opponents".
class ChickletRecentOpponent : public MonoChicklet {
  DESCRIBED(ChickletRecentOpponent, MonoChicklet)
};
