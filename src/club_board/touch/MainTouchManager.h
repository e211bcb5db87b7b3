#pragma once
#include "base/Global.h"
#include "core/machines/BaseTouchManager.h"
#include "main_screen/shell/PanelSwipe.h"

// The touches of the main screen that no control takes. Not built yet: the states that work the club board.
class MainTouchManager : public BaseTouchManager {
  DESCRIBED(MainTouchManager, BaseTouchManager)
 public:
  static inline Global<bool> Locked{false};  // no swiping between the panels; for tutorials

  void frame() override;

 private:
  PanelSwipe _swipe;
};
