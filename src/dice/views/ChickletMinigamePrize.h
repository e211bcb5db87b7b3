#pragma once
#include "core/lists/MonoChicklet.h"

class MLDisplay;

// A row of "bonus_game_prizes" above the dice. Its first child is what pulses and grows.
class ChickletMinigamePrize : public MonoChicklet {
  DESCRIBED(ChickletMinigamePrize, MonoChicklet)
 public:
  void animateSpecial();  // the largest
  void animateUnlock();
  void animateOut();  // its items fly to their counters

 private:
  Ref<MLDisplay> _display;
};
