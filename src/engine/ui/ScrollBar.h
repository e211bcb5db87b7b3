#pragma once
#include "engine/scene/Component.h"

class Scroll;

// The track of a thumb that shows which part of an upright list is in view. Where all of it is,
// there is no thumb.
class ScrollBar : public Component {
  DESCRIBED(ScrollBar, Component)
 public:
  Ref<Scroll> scroll;
  Ref<Node> thumb;  // a child

  void frame() override;
};
