#pragma once
#include "engine/scene/Component.h"

// Pushes an element out of its layer's container, into the margin at an edge of the screen.
class ScreenAlignment : public Component {
  DESCRIBED(ScreenAlignment, Component)
 public:
  enum class AlignTo {
    TopLeft,
    TopMiddle,
    TopRight,
    MiddleLeft,
    MiddleRight,
    BottomLeft,
    BottomMiddle,
    BottomRight
  };

  void pin();
  void start() override { pin(); }

 private:
  AlignTo _alignTo = AlignTo::TopMiddle;
};
