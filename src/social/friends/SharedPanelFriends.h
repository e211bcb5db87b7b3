#pragma once
#include "main_screen/shell/Panel.h"

// Not built yet.
class SharedPanelFriends : public Panel {
  DESCRIBED(SharedPanelFriends, Panel)
 public:
  static Ref<SharedPanelFriends> Make();
  void start() override { placeOnScreen(); }
};
