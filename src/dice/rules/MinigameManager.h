#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/scene/Component.h"

class Minigame;

// The time bank of the dice game that follows a match:
// what the player does earns seconds to play it.
class MinigameManager : public Component {
  DESCRIBED(MinigameManager, Component)
 public:
  class Unlock;
  class SpellCounter;
  class InspireCounter;
  class AdCounter;
  using Unlocks = std::vector<std::shared_ptr<Unlock>>;

  Event<float> onTimeUpdated;

  static void CountThisMatch();  // where the settings allow, and never in a tutorial
  static void PlayThen(std::function<void()> then);  // at once when this match was not counted

  void addListeners();
  void startMinigame(std::function<void()> afterMinigame);

  float minigameTime() const { return _minigameTime; }
  float totalTime() const { return _totalTime; }  // that all unlocks together would earn
  bool minigameUnlocked() const { return _minigameTime > 0; }
  const Unlocks& unlocks() const { return _unlocks; }  // not reached yet
  const std::shared_ptr<Minigame>& minigame() const { return _minigame; }

 private:
  void addTime(Unlock& unlock);

  float _minigameTime = 0, _totalTime = 0;
  Unlocks _unlocks;
  bool _listeners = false;
  std::shared_ptr<Minigame> _minigame;
};

// Counts the uses of something up to the target of its row in "minigame_unlock_targets".
class MinigameManager::Unlock : public Object, public std::enable_shared_from_this<Unlock> {
 public:
  Event<Unlock&> onUnlocked;
  Event<> toUnlock;  // what the button of its row does; without a listener there is no button

  void initialize(int id);
  void used();

  const std::string& name() const { return _name; }
  const std::string& toUnlockText() const { return _toUnlockText; }
  float timeToAdd() const { return _timeToAdd; }
  int usedCount() const { return _used; }
  int target() const { return _target; }
  bool unlocked() const { return _unlocked; }

 protected:
  virtual void addListeners() = 0;
  void count(Event<>& uses);
  void removeListeners() { _counting.end(); }

  std::string _toUnlockText;

 private:
  std::string _name;
  float _timeToAdd = 0;
  int _used = 0, _target = 0;
  bool _unlocked = false;
  Subscription _counting;
};
