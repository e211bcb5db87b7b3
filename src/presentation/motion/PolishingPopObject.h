/*
 * Collects the settings for a run of pops through setters that can be chained, and then plays it.
 * The object has to be owned by a shared pointer, as Make provides, because a running chain takes
 * a share in it.
 */
#pragma once
#include <memory>

#include "engine/scene/Node.h"

// Lets one object pop several times, with a pause between.
class PolishingPopObject : public std::enable_shared_from_this<PolishingPopObject> {
 public:
  static std::shared_ptr<PolishingPopObject> Make() {
    return std::make_shared<PolishingPopObject>();
  }

  PolishingPopObject& setTargetObj(Ref<Node> target) { return set(_targetObj, std::move(target)); }
  PolishingPopObject& setAmount(int amount) { return set(_amount, amount); }
  // Each way takes this long, so a pop with 0.5 lasts one second.
  PolishingPopObject& setDuration(float seconds) {  // up, and down again
    return set(_duration, seconds);
  }
  PolishingPopObject& setDelayBetweenSteps(float seconds) {
    return set(_delayBetweenSteps, seconds);
  }
  PolishingPopObject& setOnStepBeginCallback(Action run) {
    return set(_onStepBegin, std::move(run));
  }
  PolishingPopObject& setOnStepDoneCallback(Action run) { return set(_onStepDone, std::move(run)); }
  PolishingPopObject& setAllDoneCallback(Action run) { return set(_onAllDone, std::move(run)); }

  void play();

 private:
  // Returns a plain reference, which does not keep the object: hold on to the pointer from Make,
  // or call play in the same expression.
  PolishingPopObject& set(auto& field, auto value) {
    field = std::move(value);
    return *this;
  }
  void pop(int left);

  Ref<Node> _targetObj;
  // With 0 or less play does nothing, and no callback runs.
  int _amount = 1;
  float _duration = 0.5f, _delayBetweenSteps = 0.3f;
  Action _onStepBegin, _onStepDone, _onAllDone;
};
