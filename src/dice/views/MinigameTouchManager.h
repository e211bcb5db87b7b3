#pragma once
#include "core/machines/BaseTouchManager.h"

class Minigame;
class SharedMinigameDie;

// Turns a finger's way over the dice into a word.
class MinigameTouchManager : public BaseTouchManager {
  DESCRIBED(MinigameTouchManager, BaseTouchManager)
 public:
  struct StateDisabled;
  struct StateIdle;
  struct StateDragDice;

  void activate(Minigame& m);
  void deactivate();  // a word under the finger is judged

  void create() override;

 protected:
  bool pinches() const override { return false; }

 private:
  SharedMinigameDie* touchedDie() const;

  Ref<Minigame> _minigame;
};
