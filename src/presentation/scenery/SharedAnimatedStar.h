#pragma once
#include "base/Vector.h"
#include "engine/scene/Component.h"

// A star that flies from one place to another and is gone. In a template it flies when it is shown.
class SharedAnimatedStar : public Component {
  DESCRIBED(SharedAnimatedStar, Component)
 public:
  // Both places are in the world. The callback runs at the end.
  static Ref<SharedAnimatedStar> Make(Vector startPosition, Vector endPosition, float duration,
                                      std::function<void()> callback = {});
  void start() override;

 private:
  Vector _startPosition, _endPosition;
  float _duration = 1;
  std::function<void()> _callback;
};
