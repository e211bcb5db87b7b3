#pragma once
#include "core/machines/MonoStateMachine.h"
#include "presentation/motion/StringAnimationDictionary.h"

class Animator;

// A machine whose states play clips on their state objects.
class MonoAnimStateMachine : public MonoStateMachine {
  DESCRIBED(MonoAnimStateMachine, MonoStateMachine)
 public:
  class MonoAnimState;

  void setupStateAnimations(Node& stateObject);  // takes the clips that are configured for its name
  // Plays a clip of the current state; the callback runs when it is over, never for one that loops.
  // Without such a clip it runs at once, and the answer is false.
  bool runStateAnim(const std::string& animType, std::function<void()> callback = {});
  void InvokeCallback();

 private:
  void endWhenDone();

  // By state name, in any letter case.
  std::map<std::string, StringAnimationDictionary> _stateAnimClips;
  StringAnimationDictionary _clips;
  Ref<Animator> _sharedAnimator;
  bool _playing = false;
  std::function<void()> _animCallback;
};

class MonoAnimStateMachine::MonoAnimState : public MonoState {
 public:
  void enter(const Map& parameters) override;
  void frame() override;
};
