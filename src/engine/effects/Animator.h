#pragma once
#include <memory>
#include <string>
#include <vector>

#include "engine/effects/AnimationClip.h"
#include "engine/effects/Effect.h"

// Plays clips on its node.
class Animator : public Component, private Effect {
  DESCRIBED(Animator, Component)
 public:
  std::vector<std::shared_ptr<AnimationClip>> clips;  // the first one plays when the node is shown

  void play(std::shared_ptr<AnimationClip> clip);
  void trigger(const std::string& name);  // plays the clip of that name
  void stop() { _clip = nullptr; }        // everything stays as it is shown
  bool done() const { return !_clip; }    // a clip that loops never is

  void shown() override;
  void hidden() override { end(); }

 private:
  void step(float seconds) override;
  std::shared_ptr<AnimationClip> _clip;
  float _at = 0;
};
