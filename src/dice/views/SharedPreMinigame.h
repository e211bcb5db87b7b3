#pragma once
#include <functional>

#include "core/machines/MonoStateMachine.h"

class MonoTray;
class Text;

// Before the dice game: the seconds earned, and what would earn more.
class SharedPreMinigame : public MonoStateMachine {
  DESCRIBED(SharedPreMinigame, MonoStateMachine)
 public:
  struct StatePlay : MonoState {};
  struct StateSkip : MonoState {};

  static Ref<SharedPreMinigame> Make(std::function<void()> afterPreGame, Node& parent);
  void tapPlay() { animateOut(); }
  void tapSkip();

 private:
  void make(std::function<void()> afterPreGame, Node& parent);
  void updateMinigameTime(float minigameTime);
  bool isFirstTap();  // both buttons lead on
  void animateOut();
  void done();

  Ref<MonoTray> _unlockTray;
  Ref<Text> _minigameTimeText;
  std::function<void()> _callback;
};
