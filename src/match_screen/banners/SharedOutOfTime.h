#pragma once
#include <functional>

#include "engine/scene/Component.h"

class Text;
class Turn;

// Takes the place of the scoring when the clock has ended a turn.
class SharedOutOfTime : public Component {
  DESCRIBED(SharedOutOfTime, Component)
 public:
  // The callback runs when it has gone.
  static Ref<SharedOutOfTime> Make(const Turn& turn, std::function<void()> callback);

 private:
  void make(const Turn& turn, std::function<void()> callback);

  Ref<Text> _text;
};
