#pragma once
#include "engine/ui/Graphic.h"

// In the world, all that its node and those below show is sorted as one thing: by its sorting layer
// and order, at its node's distance, and among each other in tree order. So a letter stays on its
// tile however that is tilted. Of stacks inside each other the innermost counts.
class Stack : public Graphic {
  DESCRIBED(Stack, Graphic)
 public:
  void draw(Painter& painter) override;
};

// Its node and those below are not drawn while it is turned away. Two of them, back
// to back, make a card.
class OneSided : public Component {
  DESCRIBED(OneSided, Component)
 public:
  void draw(Painter& painter) override;
};
