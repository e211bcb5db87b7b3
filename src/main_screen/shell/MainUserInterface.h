#pragma once
#include "engine/scene/Component.h"

class SharedMainNavigator;
class SharedMetaTopBar;

// Makes what the main screen always shows: the top bar, and the navigator with its panels.
class MainUserInterface : public Component {
  DESCRIBED(MainUserInterface, Component)
 public:
  const Ref<SharedMainNavigator>& nav() const { return _nav; }
  static Ref<SharedMainNavigator> Navigator();  // of the current context; none on other screens

  void create() override;
  void destroyed() override;

 private:
  Ref<SharedMetaTopBar> _top;
  Ref<SharedMainNavigator> _nav;
};
