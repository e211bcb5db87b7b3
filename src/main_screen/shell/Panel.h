#pragma once
#include "core/machines/MonoStateMachine.h"

// One of the five pages of the main screen. The navigator makes it at the first visit and slides it
// in and out; while another is shown it stays, hidden. Its template fills the screen. Whoever
// overrides these calls them too.
class Panel : public MonoStateMachine {
  DESCRIBED(Panel, MonoStateMachine)
 public:
  bool focused() const { return _focused; }

  virtual void onFocus() { _focused = true; }  // it begins to slide in
  virtual void onCentered() {}                 // it has arrived
  virtual void onLeaveFocus() { _focused = false; }

 protected:
  void placeOnScreen();  // below the bars

 private:
  bool _focused = false;
};
