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
  bool touchesSomething(const Finger& finger) const override;

 private:
  SharedMinigameDie* touchedDie() const;
  SharedMinigameDie* dieAt(Vector at) const;

  Ref<Minigame> _minigame;
};
