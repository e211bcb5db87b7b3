#pragma once
#include "engine/scene/Component.h"

// On the content of a list: its window is as high as that, up to a limit from where it scrolls.
class ListHeight : public Component {
  DESCRIBED(ListHeight, Component)
 public:
  void start() override { resized(); }
  void resized() override;

 private:
  float _most = 0;
};
