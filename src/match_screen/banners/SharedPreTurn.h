#pragma once
#include <functional>

#include "engine/scene/Node.h"

class Text;

// Announces the second turn of a round.
class SharedPreTurn : public Component {
  DESCRIBED(SharedPreTurn, Component)
 public:
  // The callback runs at once: no turn waits for this.
  static Ref<SharedPreTurn> Make(std::function<void()> callback = {});

 private:
  void make();

  Ref<Node> _ambiance, _burst;
  Ref<Text> _text;
};
