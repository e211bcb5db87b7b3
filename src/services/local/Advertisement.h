#pragma once
#include <functional>

#include "engine/scene/Component.h"

// The sample advertisement: a card over the whole screen with a countdown. Whoever closes it early
// has not watched it.
class Advertisement : public Component {
  DESCRIBED(Advertisement, Component)
 public:
  static void Show(std::function<void()> watched, std::function<void()> closed);

  void start() override;
  void tapClose();

 private:
  void countDown();

  std::function<void()> _watched, _closed;
  int _secondsLeft = 3;
};
