#pragma once
#include "core/machines/MonoStateMachine.h"

class Collider;
class SpriteRenderer;

// The lamp beside the opponent's rack. It burns while the opponent reads the list of words.
class OpponentInspire : public MonoStateMachine {
  DESCRIBED(OpponentInspire, MonoStateMachine)
 public:
  class StateDisabled;
  class StateActive;

  void setActive(bool active);

 private:
  Ref<Collider> hitCollider;
  Ref<SpriteRenderer> image, glow;
  Ref<Node> emmiters;
};

// Takes the taps on that lamp.
class InspirationIcon : public Component {
  DESCRIBED(InspirationIcon, Component)
 public:
  bool touch(const TouchEvent& event) override;
};
