#pragma once
#include "engine/scene/Component.h"
#include "engine/tween/Tween.h"

// Two colours that sweep over each other, once a second.
class SharedAnimatedClock : public Component {
  DESCRIBED(SharedAnimatedClock, Component)
 public:
  static Ref<SharedAnimatedClock> Make();
  SharedAnimatedClock* make();  // starts it

  void start() override;  // in a template it runs by itself
  void destroyed() override;

 private:
  void sweep(Image& over, Image& under, Tween& animation);

  Ref<Image> _blue, _pink;
  Tween _pinkAnim, _blueAnim;
};
