#pragma once
#include "base/Global.h"
#include "core/machines/BaseTouchManager.h"
#include "main_screen/shell/PanelSwipe.h"

// The touches of the main screen that no control takes: swipes between the panels, and on the
// club's board dragging tiles, panning and zooming.
class MainTouchManager : public BaseTouchManager {
  DESCRIBED(MainTouchManager, BaseTouchManager)
 public:
  class ParentState;
  class StateOutside;  // the board is not shown
  class StateDisabled;
  class StateIdle;
  class StatePress;
  class StateDragTile;
  class StateDragCell;

  static inline Global<bool> Locked{false};  // no swiping between the panels; for tutorials

  void setActive(bool active);   // the club panel shows the board
  void setEnabled(bool active);  // false: nothing on it may be touched for now
  std::vector<Physics::Meeting> raycastAllZoom() const { return raycastAllZoomLocation(); }

  void start() override;
  void frame() override;

 protected:
  bool pinches() const override { return _active; }

 private:
  void rest();

  bool _active = false, _enabled = true;
  PanelSwipe _swipe;
};
