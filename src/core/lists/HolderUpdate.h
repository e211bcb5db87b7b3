#pragma once
#include "core/lists/MonoTray.h"

// Stands at the end of a list that has more to show.
class MonoTray::HolderUpdate : public Component {
  DESCRIBED(HolderUpdate, Component)
 public:
  std::function<void()> callback;  // in every frame in which it is on the screen

  void create() override;
  void frame() override;
};
