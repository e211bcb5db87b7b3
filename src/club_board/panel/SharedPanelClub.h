#pragma once
#include "main_screen/shell/Panel.h"

// Not built yet.
class SharedPanelClub : public Panel {
  DESCRIBED(SharedPanelClub, Panel)
 public:
  static Ref<SharedPanelClub> Make();
  static void ClubJoined() {}
  static void ClubLeft() {}
  void start() override { placeOnScreen(); }
};
