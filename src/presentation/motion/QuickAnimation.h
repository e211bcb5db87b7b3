#pragma once
#include "engine/scene/Component.h"
#include "engine/tween/Tween.h"

// One of six endless animations for what is at rest.
class QuickAnimation : public Component {
  DESCRIBED(QuickAnimation, Component)
 public:
  enum class AnimType { InfiniteRotate, InfiniteRotateReverse, FadeInOut, Pulse, ScaleInOut, Bob };

  void start() override;
  void destroyed() override { _seq.stop(); }

 private:
  Tween fadeInOut();

  AnimType _anim = AnimType::InfiniteRotate;
  float _duration = 1;
  float _delay = 0;  // of each round, for fading and scaling
  Tween _seq;
};
