#pragma once
#include <functional>

#include "engine/scene/Node.h"

class SharedItemSwapper;

// A short notice that the opponent has given up.
class SharedOpponentSurrendered : public Component {
  DESCRIBED(SharedOpponentSurrendered, Component)
 public:
  // The callback runs when it has gone.
  static Ref<SharedOpponentSurrendered> Make(std::function<void()> callback);
  void start() override;

 private:
  void make(std::function<void()> callback);
  void cleanUp();

  Ref<SharedItemSwapper> _avater;
  std::function<void()> _callback;
};
