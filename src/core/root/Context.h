#pragma once
#include "core/root/Game.h"

// Marks the node that carries the modules of a screen.
class Context : public Component {
  DESCRIBED(Context, Component)
 public:
  // The module of that class on the current context, or none.
  template <class T>
  static Ref<T> Get() {
    Ref<Node> context = Game::Context();
    return context ? context->get<T>() : nullptr;
  }
};
