#pragma once
#include <functional>
#include <memory>

#include "engine/scene/Node.h"

// Lets one object pop several times, with a pause between.
class PolishingPopObject : public std::enable_shared_from_this<PolishingPopObject> {
 public:
  using Action = std::function<void()>;
  static std::shared_ptr<PolishingPopObject> Make() { return std::make_shared<PolishingPopObject>(); }

  PolishingPopObject& setTargetObj(Ref<Node> target) { return _targetObj = std::move(target), *this; }
  PolishingPopObject& setAmount(int amount) { return _amount = amount, *this; }
  PolishingPopObject& setDuration(float seconds) { return _duration = seconds, *this; }  // up, and down again
  PolishingPopObject& setDelayBetweenSteps(float seconds) { return _delayBetweenSteps = seconds, *this; }
  PolishingPopObject& setOnStepBeginCallback(Action run) { return _onStepBegin = std::move(run), *this; }
  PolishingPopObject& setOnStepDoneCallback(Action run) { return _onStepDone = std::move(run), *this; }
  PolishingPopObject& setAllDoneCallback(Action run) { return _onAllDone = std::move(run), *this; }

  void play();

 private:
  void pop(int left);

  Ref<Node> _targetObj;
  int _amount = 1;
  float _duration = 0.5f, _delayBetweenSteps = 0.3f;
  Action _onStepBegin, _onStepDone, _onAllDone;
};
